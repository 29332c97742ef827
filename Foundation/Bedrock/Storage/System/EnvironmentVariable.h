// Changes variables of the environment and puts them back. Change them on the main thread, and not while
// other threads work: the C library, and libraries below this one, read the environment without a lock.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Text/AString.h"

#include <optional>

namespace SysUtil {

class EnvironmentVariable {
public:
    static constexpr int LongestValue = 32'766;

    explicit EnvironmentVariable(const AString& name);
    virtual ~EnvironmentVariable() = default; // leaves the variable as it is
    EnvironmentVariable(const EnvironmentVariable&) = delete;
    EnvironmentVariable& operator=(const EnvironmentVariable&) = delete;

    // Gives the value as this object last read or set it. Returns whether the variable exists.
    bool get(AString& value) const;
    // These return false when nothing was changed. Null deletes the variable.
    bool set(const TCHAR* value);
    bool addPath(const AString& path, bool append);
    bool reset(); // to what it was when this object was made

    TCHAR getDelimiter() const { return m_delimiter; }
    void setDelimiter(TCHAR delimiter) { m_delimiter = delimiter; }

private:
    bool store(const std::optional<AString>& value);

    AString m_name;
    std::optional<AString> m_value;
    std::optional<AString> m_initialValue;
    TCHAR m_delimiter = u';';
};

// Restores every variable that was changed through it when it ends.
class EnvironmentVariableModScope {
public:
    EnvironmentVariableModScope() = default;
    ~EnvironmentVariableModScope();
    EnvironmentVariableModScope(const EnvironmentVariableModScope&) = delete;
    EnvironmentVariableModScope& operator=(const EnvironmentVariableModScope&) = delete;

    bool setEnvironmentVariable(const AString& name, const TCHAR* value);
    bool addPathToEnvironmentVariable(const AString& name, const AString& path, bool append);

private:
    EnvironmentVariable& getScopeVariable(const AString& name);

    vmk::Map<AString, Owner<EnvironmentVariable>> m_variables;
};

// Replaces each %NAME% by the variable's value; that of an unknown variable stays. False for a null text.
bool ExpandEnvironmentStringsW(const TCHAR* text, AString& expanded);
bool ExpandEnvironmentStringsW(AString& text);

} // namespace SysUtil
