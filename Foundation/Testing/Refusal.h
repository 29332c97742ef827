// For tests of checked public operations: runs a call and describes the application exception that it throws.
#pragma once

#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Diagnostics/Exceptions/SafeAppExceptionScope.h"

struct Refusal {
    AString summary; // "Class(parameter): message" or "Class: message"; empty if the call returned
    FunctionId id;
};

template <class Call> Refusal refusalOf(const Call& call) {
    const IncrementSafeAppExceptionScope expected;
    try {
        call();
    } catch (const ArgumentException& caught) {
        return {caught.getClassName() + "(" + caught.getArgument() + "): " + caught.getMessage(),
                caught.getFunctionId()};
    } catch (const ApplicationException& caught) {
        return {caught.getClassName() + ": " + caught.getMessage(), caught.getFunctionId()};
    }
    return {};
}
