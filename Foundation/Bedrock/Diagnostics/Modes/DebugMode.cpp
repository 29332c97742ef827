/*
 * Keeps the process's table of debug modes and remembers requests for names that are not in it
 * yet. A mode enters the table in its constructor, where an earlier request is applied, and leaves
 * it in its destructor. doWarnings turns the requests still open into reports, and after its first
 * run setMode calls it for each unknown name that it is given. One mutex guards the tables. It is
 * not recursive, so reports are made after its release.
 */
#include "Bedrock/Diagnostics/Modes/DebugMode.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Platform/Base/NeverDestroyed.h"

#include <iterator>

namespace DebugModes {

namespace {

// The caller's line keeps the reports apart: of one place only the first may be heard.
void warnOfMissing(int line, const vmk::Set<AString>& names, DbgWarnSeverity severity) {
    if (names.empty() || !getMainThreadInfo().isMaster()) return;
    AString message = names.size() == 1 ? "The following debug mode was set but does not exist:"
                                        : "The following debug modes were set but do not exist:";
    for (const AString& name : names) message += u" " + name;
    dbgWarn(line, u"DebugMode", message, severity);
}

} // namespace

DebugMode::DebugMode(const AString& name, DebugModeCategory category, const AString& description)
    : m_name(name), m_description(description), m_category(category) {
    // The members are initialized by now, as registerMode needs: it reads the name and may switch
    // the mode on.
    DebugModeManager::getInstance().registerMode(this);
}

DebugMode::~DebugMode() { DebugModeManager::getInstance().unregisterMode(this); }

AString DebugMode::getCategoryString() const {
    static constexpr const char* names[] = {"Experimental",   "Prototype", "Tools",
                                            "TestPreserving", "Obsolete",  "Unspecified"};
    // The cast turns a negative value into a huge one, so one comparison guards both ends. The
    // names must stay in the order of the enumeration.
    if (unsigned(m_category) < std::size(names)) return names[unsigned(m_category)];
    dbgWarn("Should not happen");
    return {};
}

AString DebugMode::getTypeAndDescription() const {
    return u"[" + getCategoryString() + u"] " + m_description;
}

DebugModeManager& DebugModeManager::getInstance() {
    static NeverDestroyed<DebugModeManager> manager; // threads that outlive the program may ask it
    return *manager;
}

void DebugModeManager::registerMode(DebugMode* mode) {
    const std::lock_guard lock(m_lock);
    // The first object of a name keeps its place. A refused one is only remembered by name, and
    // doWarnings reports it later, without the lock.
    if (!m_modes.insert({mode->getName(), mode}).second) {
        m_duplicate = mode->getName();
        return;
    }
    // A request is used up here, so doWarnings will not call the name missing.
    if (m_requested.erase(mode->getName())) mode->set(true);
}

void DebugModeManager::unregisterMode(DebugMode* mode) {
    const std::lock_guard lock(m_lock);
    const auto found = m_modes.find(mode->getName());
    // A refused duplicate has the same name as the registered mode. Comparing the pointers keeps
    // its destructor from removing the other object.
    if (found != m_modes.end() && found->second == mode) m_modes.erase(found);
}

bool DebugModeManager::isSet(const AString& name) const {
    const std::lock_guard lock(m_lock);
    const auto found = m_modes.find(name);
    // A name that was requested but has no mode yet counts as off.
    return found != m_modes.end() && found->second->isSet();
}

vmk::Map<AString, DebugMode*> DebugModeManager::getAllModes() const {
    // The caller gets its own map and can walk it without the lock, but the pointers in it last
    // only as long as their modes.
    const std::lock_guard lock(m_lock);
    return m_modes;
}

vmk::Set<AString> DebugModeManager::getWarnableModes() const {
    const std::lock_guard lock(m_lock);
    return m_warnable;
}

void DebugModeManager::setMode(const AString& name, bool on) {
    {
        const std::lock_guard lock(m_lock);
        const auto found = m_modes.find(name);
        if (found != m_modes.end()) return found->second->set(on);
        // Switching an unknown name off withdraws an earlier request for it.
        if (on)
            m_requested.insert(name);
        else
            m_requested.erase(name);
        if (!m_warningsDone) return;
    }
    // Stands outside the block above because doWarnings takes the same mutex again.
    doWarnings();
}

void DebugModeManager::setModeFromStatement(const AString& statement) {
    const int equals = statement.find(u'=');
    const AString name = equals < 0 ? statement : statement.left(equals);
    // The value keeps its equals sign, which tells "name" from "name=". The first gives an empty
    // value and switches on; the second gives "=", matches neither branch and changes nothing.
    const AString value = equals < 0 ? AString() : statement.mid(equals);
    if (value.isEmpty() || value == u"=1")
        setMode(name, true);
    else if (value == u"=0")
        setMode(name, false);
}

void DebugModeManager::silenceMode(const AString& name) {
    const std::lock_guard lock(m_lock);
    m_silenced.insert(name);
}

void DebugModeManager::doWarnings() {
    vmk::Set<AString> warnable, silenced;
    AString duplicate;
    {
        const std::lock_guard lock(m_lock);
        m_warningsDone = true;
        // Taken out and cleared in one step, so a duplicate is reported once.
        duplicate = std::exchange(m_duplicate, {});
        for (const AString& name : m_requested) (m_silenced.count(name) ? silenced : m_warnable).insert(name);
        // The whole collection is reported when anything new was requested, earlier names
        // included: after Walls, a request for doors names both. Without a new request the local
        // set stays empty and nothing is said.
        if (!m_requested.empty()) warnable = m_warnable;
        m_requested.clear();
    }
    if (!duplicate.isEmpty())
        dbgWarn(AString().format(
            "Debug mode %s created multiple times. There should only be one DEPRECATED_CREATE_DEBUG_MODE "
            "per mode. Use EXPOSE_DEBUG_MODE to share a single mode across multiple files.",
            duplicate));
    warnOfMissing(__LINE__, warnable, DbgWarnSeverity::Warn);
    warnOfMissing(__LINE__, silenced, DbgWarnSeverity::Info);
}

void DebugModeManager::dumpStatus() const {
    bool any = false;
    for (const auto& [name, mode] : getAllModes()) {
        if (!mode->isSet()) continue;
        // The heading waits for the first mode that is on, so nothing is written when all are off.
        if (!std::exchange(any, true)) FYI::fyiComment("\nDebugModes:");
        FYI::fyiComment(u" " + name);
    }
    if (any) FYI::fyiComment("");
}

} // namespace DebugModes
