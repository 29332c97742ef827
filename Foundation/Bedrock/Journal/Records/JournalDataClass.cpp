#include "Bedrock/Journal/Records/JournalDataClass.h"

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"

namespace {

using Registry = vmk::Map<AString, JournalDataClass*, AStringLessWithCase>;

Registry& registry() {
    static Registry classes; // made by the first class, so it outlives them all
    return classes;
}

// The place of a registered class; null when there is none.
JournalDataClass** placeOf(const AString& name) {
    const auto found = registry().find(name);
    return found == registry().end() ? nullptr : &found->second;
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
    if (!registry().insert({externalName, this}).second)
        dbgCrash("duplicate definition for JournalData %s", externalName);
}

JournalDataClass::~JournalDataClass() {
    JournalDataClass** const place = placeOf(m_externalName);
    if (place && *place == this) registry().erase(m_externalName);
}

JournalDataClass* JournalDataClass::getClass(const AString& name) {
    JournalDataClass** const place = placeOf(name);
    return place ? *place : nullptr;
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
    JournalDataClass** const place = placeOf(name);
    if (!place) return;
    m_name = name;
    m_saved = std::exchange(*place, replacement);
    noteEntry(m_name, "changed", replacement);
}

JournalDataClassRegistrySetter::~JournalDataClassRegistrySetter() {
    JournalDataClass** const place = m_name.isEmpty() ? nullptr : placeOf(m_name);
    if (!place) return;
    *place = m_saved;
    noteEntry(m_name, "restored", m_saved);
}
