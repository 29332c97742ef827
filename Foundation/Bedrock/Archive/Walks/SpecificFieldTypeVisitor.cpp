#include "Bedrock/Archive/Walks/SpecificFieldTypeVisitor.h"

#include "Bedrock/Archive/ClassMaps/SchemaClasses.h"
#include "Bedrock/Archive/Dictionary/COWPtrFields.h"
#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Archive/Walks/KeyedElements.h"
#include "Bedrock/Archive/Walks/UnsharedObjects.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <ranges>

namespace {

[[noreturn]] void refuseDuplicates(const ADDEntry& entry) {
    constexpr int line = 86; // part of the identity of the exception
    throw InternalException(
        FunctionId("SpecificFieldTypeVisitor", line,
                   "void __cdecl SpecificFieldTypeVisitor::popContainer(void)"),
        AString().format("Container %s was found to contain duplicate entries!", entry.getName()));
}

void removeDuplicates(const ADDEntry& entry, void* container) {
    if (entry.getContainerManager()->fixOrderingHard(container)) return;
    dbgWarn("fixOrderingHard failed");
    refuseDuplicates(entry);
}

// The order of these sets and maps may depend on the objects that their pointers lead to.
class PointerContainerFinder : public StructureVisitor {
public:
    struct Found {
        const ADDEntry* entry;
        void* field;
    };

    bool pushBaseClass(const ARuntimeClass* cls, const ADetached*) override {
        return !dictionaryAnalysis().isComplete() || !cls->hasFlag(ClassFlag::PointerFree);
    }
    bool pushContainer(const ADDEntry* entry, bool, void* const* field, std::size_t count) override {
        if (count > 1 && Archive::isKeyedByPointers(*entry, *field)) found.push_back({entry, *field});
        return false;
    }

    std::vector<Found> found;
};

} // namespace

SpecificFieldTypeVisitor::SpecificFieldTypeVisitor(const ARuntimeClass* target, Access access)
    : m_filter(target), m_access(access) {}

bool SpecificFieldTypeVisitor::beginHeapObject(const Address* address, const ADDEntry*,
                                               const ARuntimeClass* cls) {
    if (!m_walk.rootClass) {
        m_walk.root = address->object;
        m_walk.rootClass = cls;
    }
    if (cls == m_filter.target()) changes(address->object);
    if (m_walk.levels.empty()) m_walk.waitingOfEarlierObjects = m_walk.waitingForRepair.size();
    m_walk.levels.emplace_back();
    return m_filter.mayHoldTarget(cls);
}

bool SpecificFieldTypeVisitor::pushBaseClass(const ARuntimeClass* cls, const ADetached*) {
    return m_filter.mayHoldTarget(cls);
}

bool SpecificFieldTypeVisitor::pushContainer(const ADDEntry* entry, bool, void* const* field, std::size_t) {
    if (entry->holdsCOWPtrs() && m_access == Access::Change && !m_walk.hasUnshared) unshare(*entry, *field);
    m_walk.levels.push_back({entry, *field, m_ownersQueued});
    return false;
}

void SpecificFieldTypeVisitor::popContainer() {
    const Level level = m_walk.levels.back();
    if (level.hasChanged) restoreOrder(level);
    m_walk.levels.pop_back();
    if (level.hasChanged && !m_walk.levels.empty()) m_walk.levels.back().hasChanged = true;
}

bool SpecificFieldTypeVisitor::pushObject(const ADDEntry* entry, void* const* object) {
    const ARuntimeClass* const cls = entry->GetRefClass();
    if (cls == m_filter.target() && changes(*object)) m_walk.levels.back().hasChanged = true;
    return m_filter.mayHoldTarget(cls);
}

bool SpecificFieldTypeVisitor::visitPointer(bool followed, const ADDEntry* entry, const ARuntimeClass*,
                                            AddressField* pointer) {
    if (!followed && entry->IsOwner() && *pointer->field) ++m_ownersQueued;
    const Archive::SchemaClasses& schemas = Archive::SchemaClasses::s_hooks;
    if (m_access == Access::Change && schemas.unshareBlock && *pointer->field && entry->IsOwner() &&
        schemas.isBlobClass(entry->GetRefClass()))
        schemas.unshareBlock(pointer->field);
    return true;
}

// Once for the walk, when the first object with several holders is met.
void SpecificFieldTypeVisitor::unshare(const ADDEntry& entry, const void* field) {
    entry.visitCOWPtrs(field, [this](void** pointer, const COWPtrType& type) {
        m_walk.hasUnshared |= *pointer && type.countReferences(*pointer) > 1;
    });
    if (!m_walk.hasUnshared) return;
    m_walk.hasChanged |=
        unshareObjects(m_walk.root, m_walk.rootClass, [this](void* object, const ARuntimeClass* cls) {
            return cls == m_filter.target() && wouldChange(object);
        });
}

void SpecificFieldTypeVisitor::beginWalk() {
    m_outerWalks.emplace_back();
    std::swap(m_walk, m_outerWalks.back());
}

void SpecificFieldTypeVisitor::endWalk() {
    const std::vector<Level> waiting = std::exchange(m_walk.waitingForRepair, {});
    for (const Level& level : waiting | std::views::reverse) removeDuplicates(*level.entry, level.container);
    if (m_walk.hasChanged && m_walk.rootClass) restoreOrderByTargets();
    if (!m_outerWalks.empty()) return; // leaveWalk does the rest, unless a visitor forwards no more than this
    m_walk.rootClass = nullptr;
    m_walk.hasChanged = m_walk.hasUnshared = false;
}

void SpecificFieldTypeVisitor::leaveWalk() {
    const bool hasChanged = m_walk.hasChanged;
    m_walk = std::move(m_outerWalks.back());
    m_outerWalks.pop_back();
    m_walk.hasChanged |= hasChanged && m_walk.rootClass; // its pointers may lead to what has changed
}

bool SpecificFieldTypeVisitor::changes(void* object) {
    const bool hasChanged = visitInstance(object);
    m_walk.hasChanged |= hasChanged;
    return hasChanged;
}

// Inner containers first, since they may be part of the keys of outer ones.
void SpecificFieldTypeVisitor::restoreOrderByTargets() {
    PointerContainerFinder finder;
    visitModelInMemory(m_walk.root, m_walk.rootClass, &finder,
                       StructureVisitingOptions().skipCharacters(true));
    for (const auto& [entry, field] : finder.found | std::views::reverse)
        if (!entry->getContainerManager()->checkOrdering(field)) restoreOrder({entry, field, m_ownersQueued});
}

void SpecificFieldTypeVisitor::restoreOrder(const Level& level) {
    const ADDEntry& entry = *level.entry;
    if (entry.getContainerManager()->fixOrdering(level.container)) return;
    if (!shouldRebuildCorruptedContainers(level.container, entry.getName()) &&
        !DebugModes::RepairMisorderedContainers.isSet())
        refuseDuplicates(entry);
    if (m_ownersQueued == level.ownersQueuedBefore)
        removeDuplicates(entry, level.container);
    else
        m_walk.waitingForRepair.insert(m_walk.waitingForRepair.begin() + m_walk.waitingOfEarlierObjects,
                                       level);
}
