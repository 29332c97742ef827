#include "Bedrock/Archive/Walks/SpecificFieldTypeVisitor.h"

#include "Bedrock/Archive/ClassMaps/SchemaClasses.h"
#include "Bedrock/Archive/Dictionary/ADDEntry.h"
#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

SpecificFieldTypeVisitor::SpecificFieldTypeVisitor(const ARuntimeClass* target, Access access)
    : m_filter(target), m_access(access) {
    m_levels.reserve(DictionaryAnalysisDefs::maxNumNestedObjectLevels());
}

bool SpecificFieldTypeVisitor::beginHeapObject(const Address* address, const ADDEntry*,
                                               const ARuntimeClass* cls) {
    if (cls == m_filter.target()) visitInstance(address->object);
    m_levels.emplace_back();
    return m_filter.mayHoldTarget(cls);
}

bool SpecificFieldTypeVisitor::pushBaseClass(const ARuntimeClass* cls, const ADetached*) {
    return m_filter.mayHoldTarget(cls);
}

bool SpecificFieldTypeVisitor::pushContainer(const ADDEntry* entry, bool, void* const* field, std::size_t) {
    m_levels.push_back({entry, *field});
    return false;
}

void SpecificFieldTypeVisitor::popContainer() {
    const Level level = m_levels.back();
    if (level.hasChanged) restoreOrder(*level.entry, level.container);
    m_levels.pop_back();
    if (level.hasChanged && !m_levels.empty()) m_levels.back().hasChanged = true;
}

bool SpecificFieldTypeVisitor::pushObject(const ADDEntry* entry, void* const* object) {
    const ARuntimeClass* const cls = entry->GetRefClass();
    if (cls == m_filter.target() && visitInstance(*object)) m_levels.back().hasChanged = true;
    return m_filter.mayHoldTarget(cls);
}

bool SpecificFieldTypeVisitor::visitPointer(bool, const ADDEntry* entry, const ARuntimeClass*,
                                            AddressField* pointer) {
    const Archive::SchemaClasses& schemas = Archive::SchemaClasses::s_hooks;
    if (m_access == Access::Change && schemas.unshareBlock && *pointer->field && entry->IsOwner() &&
        schemas.isBlobClass(entry->GetRefClass()))
        schemas.unshareBlock(pointer->field);
    return true;
}

void SpecificFieldTypeVisitor::restoreOrder(const ADDEntry& entry, void* container) {
    const ContainerManager& manager = *entry.getContainerManager();
    if (manager.fixOrdering(container)) return;
    if (shouldRebuildCorruptedContainers(container, entry.getName()) ||
        DebugModes::RepairMisorderedContainers.isSet()) {
        if (manager.fixOrderingHard(container)) return;
        dbgWarn("fixOrderingHard failed");
    }
    constexpr int line = 86; // part of the identity of the exception
    throw InternalException(
        FunctionId("SpecificFieldTypeVisitor", line,
                   "void __cdecl SpecificFieldTypeVisitor::popContainer(void)"),
        AString().format("Container %s was found to contain duplicate entries!", entry.getName()));
}
