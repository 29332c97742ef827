#include "Bedrock/Archive/Dictionary/ADDTable.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <algorithm>

namespace {

bool fitsSchema(const ADDUpgrader& upgrader, int schemaNumber) {
    if (schemaNumber < 0 || upgrader.lowestSchema > upgrader.highestSchema) return false;
    if (upgrader.highestSchema == ADDUpgrader::s_allSchemas) return upgrader.lowestSchema == 0;
    return upgrader.highestSchema < std::uint32_t(schemaNumber);
}

bool areValid(const std::vector<ADDUpgrader>& upgraders, int schemaNumber) {
    for (auto upgrader = upgraders.begin(); upgrader != upgraders.end(); ++upgrader) {
        const bool isRepeated =
            upgrader->function &&
            std::ranges::count(upgraders.begin(), upgrader, upgrader->function, &ADDUpgrader::function);
        if (isRepeated || !fitsSchema(*upgrader, schemaNumber)) return false;
    }
    return true;
}

} // namespace

ADDTable::ADDTable(std::size_t alignment, ADDEntry* entries, int count, int schemaNumber,
                   const ADetached* detached, ADDUpgraders upgraders)
    : m_alignment(alignment), m_schemaNumber(schemaNumber), m_detached(detached),
      m_upgraders(std::move(upgraders)), m_isPartOfAnalysis(true) {
    std::ranges::stable_sort(entries, entries + count, {}, &ADDEntry::getFieldOffset);
    setEntries(entries, count);
    if (!areValid(m_upgraders.upgraders, schemaNumber)) dbgAssertionFailed();
    DictionaryAnalysis::invalidate(/*mustNotBeInitialized=*/true);
}

ADDTable::~ADDTable() {
    if (m_isPartOfAnalysis) DictionaryAnalysis::invalidate(/*mustNotBeInitialized=*/false);
}

void ADDTable::setEntries(const ADDEntry* entries, int count) {
    m_entries = {count ? entries : nullptr, std::size_t(count)};
    m_refCountIndex = s_none;
    for (int i = 0; i < count; ++i) {
        if (!entries[i].getFieldDetails().hasFlag(FieldFlag::ReferenceCount)) continue;
        if (m_refCountIndex != s_none) return dbgAssertionFailed();
        m_refCountIndex = i;
    }
}

const ADDEntry* ADDTable::findDDEntry(const AString& name) const {
    for (const ADDEntry& entry : m_entries)
        if (entry.getName() == name) return &entry;
    return nullptr;
}

// These two are defined here, since the room of class records knows tables only by name.
const ADDEntry* ARuntimeClass::getDDEntry(const AString& name) const {
    for (const ARuntimeClass* cls = this; cls; cls = cls->getBaseClass())
        if (const ADDEntry* const entry = cls->m_ddTable ? cls->m_ddTable->findDDEntry(name) : nullptr)
            return entry;
    return nullptr;
}

int ARuntimeClass::getRefCountOffset() const {
    for (const ARuntimeClass* cls = this; cls; cls = cls->getBaseClass()) {
        const ADDTable* const table = cls->m_ddTable;
        if (table && table->getRefCountIndex() != ADDTable::s_none)
            return int(table->entries()[table->getRefCountIndex()].getFieldOffset());
    }
    return ADDTable::s_none;
}
