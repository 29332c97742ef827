/*
 * Each variable object remembers the value it found when it was made and the value it last wrote.
 * Every change passes through `store()`, which writes to the environment first and records the
 * value only on success. A scope keeps one such object per name, made on first use, and its
 * destructor resets them all.
 */
#include "Bedrock/Storage/System/EnvironmentVariable.h"

#include "Platform/Files/Environment.h"

namespace SysUtil {

EnvironmentVariable::EnvironmentVariable(const AString& name) : m_name(name) {
    // When the read fails both values stay unset, and `reset()` will then delete the variable.
    if (AString value; value.getEnvironmentVariable(name)) m_initialValue = m_value = value;
}

bool EnvironmentVariable::get(AString& value) const {
    value = m_value.value_or(AString());
    return m_value.has_value();
}

bool EnvironmentVariable::store(const std::optional<AString>& value) {
    if (!SetEnvironmentVariableW(m_name, value ? value->astr() : nullptr)) return false;
    m_value = value;
    return true;
}

bool EnvironmentVariable::set(const TCHAR* value) {
    if (!value) return store(std::nullopt);
    // The limit is checked here and not in `store()`, so that `reset()` can put back a longer
    // value that was there before.
    return wcslen(value) <= LongestValue && store(AString(value));
}

bool EnvironmentVariable::addPath(const AString& path, bool append) {
    // An empty entry would stand for the current folder in a list of this system.
    if (!m_value || m_value->isEmpty()) return set(path);
    return set(append ? *m_value + m_delimiter + path : path + m_delimiter + *m_value);
}

bool EnvironmentVariable::reset() { return store(m_initialValue); }

EnvironmentVariableModScope::~EnvironmentVariableModScope() {
    for (auto& [name, variable] : m_variables) variable->reset();
}

EnvironmentVariable& EnvironmentVariableModScope::getScopeVariable(const AString& name) {
    // Made only once per name: a second object would take the scope's own change for the initial
    // value.
    if (m_variables.find(name) == m_variables.end()) m_variables[name] = makeOwner<EnvironmentVariable>(name);
    return *m_variables[name];
}

bool EnvironmentVariableModScope::setEnvironmentVariable(const AString& name, const TCHAR* value) {
    return getScopeVariable(name).set(value);
}

bool EnvironmentVariableModScope::addPathToEnvironmentVariable(const AString& name, const AString& path,
                                                               bool append) {
    return getScopeVariable(name).addPath(path, append);
}

bool ExpandEnvironmentStringsW(const TCHAR* text, AString& expanded) {
    if (text) expanded = ::ExpandEnvironmentStringsW(text);
    return text != nullptr;
}

bool ExpandEnvironmentStringsW(AString& text) { return ExpandEnvironmentStringsW(text, text); }

} // namespace SysUtil
