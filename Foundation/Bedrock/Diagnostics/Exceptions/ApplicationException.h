// The root of the exceptions that report misuse of the add-in interface. The classes are in
// ApplicationExceptions.h. They are thrown by value.
//
// Such an exception is expected while an add-in's call is being served. Elsewhere, constructing one writes a
// dump and warns, unless the thread is inside an `IncrementSafeAppExceptionScope`.
#pragma once

#include "Bedrock/Core/Text/AString.h"

// The operation on whose behalf an exception is thrown.
class FunctionId {
public:
    FunctionId() = default;
    // `function` is the full signature: pass __PRETTY_FUNCTION__.
    FunctionId(const AString& file, int line, const AString& function)
        : m_file(file), m_line(line), m_function(function) {}

    const AString& getFile() const { return m_file; }
    int getLine() const { return m_line; }
    const AString& getFunction() const { return m_function; }

    // Whether this is the private implementation, named with an underscore behind the operation's name, of
    // the operation with that signature. A constructor's implementation is `constructor_`.
    bool isImplementationOf(const char* signature) const;

private:
    AString m_file;
    int m_line = 0;
    AString m_function;
};

class ApplicationException {
public:
    virtual ~ApplicationException() = 0;
    virtual AString getClassName() const = 0;

    AString getMessage() const { return getMessageImpl(); }
    FunctionId getFunctionId() const { return m_functionId; }
    const AString& getDumpFile() const { return m_dumpFile; } // empty when none was written

protected:
    ApplicationException(const FunctionId& functionId, const AString& message, bool warnInApiMode,
                         bool warnOutsideApiMode);
    ApplicationException(const ApplicationException&) = default;
    ApplicationException& operator=(const ApplicationException&) = default;

    virtual AString getMessageImpl() const { return m_message; }

private:
    void reportUnexpected();

    FunctionId m_functionId;
    AString m_message;
    AString m_dumpFile;
};
