// How the sources of geometry and numerics report bad input. Not for callers.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Core/Values/Err.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

// Callers in the application dereference null pointers to pass them on as references. The library is built
// with -fno-delete-null-pointer-checks, which keeps this test alive.
template <class... T> bool isAnyNull(const T&... references) {
    const auto isNull = [](const void* address) { return address == nullptr; };
    return (isNull(&references) || ...);
}

// Warns at the caller's line and returns `result`.
template <class Result>
Result warnAndReturn(Result result, const char* message, DbgWarnSeverity severity = DbgWarnSeverity::Warn,
                     SourcePlace place = SourcePlace::current()) {
    dbgWarn(message, severity, place);
    return result;
}

// The same with the severity Info.
template <class Result>
Result informAndReturn(Result result, const char* message, SourcePlace place = SourcePlace::current()) {
    return warnAndReturn(result, message, DbgWarnSeverity::Info, place);
}

// Reports a failed assertion at the caller's line. Returns `result` if the diagnostic returns.
template <class Result> Result assertAndReturn(Result result, SourcePlace place = SourcePlace::current()) {
    dbgAssertionFailed(place);
    return result;
}

// A fatal diagnostic with a message. It may return.
inline void crashWithMessage(const char* message, SourcePlace place = SourcePlace::current()) {
    dbgCrash("%s at line %d of %s\n", message, place.line, place.unit());
}
