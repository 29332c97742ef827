#include "Bedrock/Journal/Records/JournalDataClass.h"

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"

#include <mutex>
#include <optional>

namespace {

using Registry = vmk::Map<AString, JournalDataClass*, AStringLessWithCase>;

constinit std::mutex g_lock; // libraries load in the background while a journal is played

Registry& registry() {
    static Registry classes; // made by the first class, so it outlives them all
    return classes;
}

// Puts a class, or none, in the place of the one that has the name, and returns that one. Nothing when the
// name is unknown.
std::optional<JournalDataClass*> replaceClass(const AString& name, JournalDataClass* replacement) {
    const std::lock_guard lock(g_lock);
    const auto found = registry().find(name);
    if (found == registry().end()) return {};
    return std::exchange(found->second, replacement);
}

void noteEntry(const AString& name, const char* what, const JournalDataClass* entry) {
    FYI::fyiComment(
        AString().format("JournalDataClass entry for %s %s to %s", name, what, entry ? "non-NULL" : "NULL"));
}

} // namespace

JournalDataClass::JournalDataClass(Factory factory, const char* externalName, const char* phaseInVersion,
                                   bool isBlocking, bool isDirective, bool thirdFlag)
    : m_factory(factory), m_externalName(externalName), m_phaseInVersion(phaseInVersion),
      m_isBlocking(isBlocking), m_isDirective(isDirective), m_thirdFlag(thirdFlag) {
    std::unique_lock lock(g_lock);
    const bool isNew = registry().insert({externalName, this}).second;
    lock.unlock();
    if (!isNew) dbgCrash("duplicate definition for JournalData %s", externalName);
}

JournalDataClass::~JournalDataClass() {
    const std::lock_guard lock(g_lock);
    const auto found = registry().find(m_externalName);
    if (found != registry().end() && found->second == this) registry().erase(found);
}

JournalDataClass* JournalDataClass::getClass(const AString& name) {
    const std::lock_guard lock(g_lock);
    const auto found = registry().find(name);
    return found == registry().end() ? nullptr : found->second;
}

JournalData* JournalDataClass::instantiate() {
    m_dataFromFile = m_factory();
    return m_dataFromFile.get();
}

bool JournalDataClass::filePlayingIsOlderThan() const {
    return JournalData::filePlayingIsOlderThan(m_phaseInVersion);
}

JournalDataClassRegistrySetter::JournalDataClassRegistrySetter(const char* name,
                                                               JournalDataClass* replacement) {
    const std::optional<JournalDataClass*> saved = replaceClass(name, replacement);
    if (!saved) return;
    m_name = name;
    m_saved = *saved;
    noteEntry(m_name, "changed", replacement);
}

JournalDataClassRegistrySetter::~JournalDataClassRegistrySetter() {
    if (!m_name.isEmpty() && replaceClass(m_name, m_saved)) noteEntry(m_name, "restored", m_saved);
}
