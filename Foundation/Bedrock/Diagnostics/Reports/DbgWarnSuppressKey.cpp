/*
 * Keeps one process-wide register of key names under a lock, and for each thread a set of the
 * names that are suppressed now. Scopes change the set and restore it, and getKey reads it, so a
 * scope has no effect on other threads. Scopes must end on the thread that opened them, innermost
 * first.
 */
#include "Bedrock/Diagnostics/Reports/DbgWarnSuppressKey.h"

#include "Bedrock/Core/Life/ThreadLocal.h"
#include "Platform/Base/NeverDestroyed.h"

#include <mutex>

namespace {

constinit std::mutex g_lock;
vmk::Set<AString>& getRegisteredWarningSuppressKeys() {
    static NeverDestroyed<vmk::Set<AString>>
        keys; // keys of other libraries may be made and asked for at any time
    return *keys;
}

bool registerKey(const AString& name) {
    const std::lock_guard lock(g_lock);
    return getRegisteredWarningSuppressKeys().insert(name).second;
}

// Answers whether it was suppressed.
bool suppressKey(const AString& name, bool suppress) {
    vmk::Set<AString>& keys = JournalDiagnostics::getDbgState().suppressedKeys;
    // Both branches tell whether the name was in the set before: insert fails if it was, erase
    // then removes one.
    return suppress ? !keys.insert(name).second : keys.erase(name) != 0;
}

} // namespace

DbgWarnSuppressKeyAccess::DbgWarnSuppressKeyAccess(const AString& name) : m_name(name) {
    if (!registerKey(name))
        dbgWarn(142, u"dbg", u"Warning suppression key can be registered only once",
                DbgWarnSeverity::FatalError);
}

DbgWarnSuppressKey DbgWarnSuppressKeyAccess::getKey() const {
    return JournalDiagnostics::getDbgState().suppressedKeys.count(m_name) ? *getDbgWarnSuppress()
                                                                          : *getDbgWarnDontSuppress();
}

TempSuppressDbgWarnBase::TempSuppressDbgWarnBase(const AString& name, bool suppress)
    : m_name(name), m_before(suppressKey(name, suppress)) {}
TempSuppressDbgWarnBase::~TempSuppressDbgWarnBase() { suppressKey(m_name, m_before); }

JournalDiagnostics::DbgState& JournalDiagnostics::getDbgState() {
    return ThreadLocal<DbgState>::ofThisThread();
}
