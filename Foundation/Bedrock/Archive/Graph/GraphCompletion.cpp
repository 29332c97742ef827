// The part of GraphLoader that completes the model when all records are read.
#include "Bedrock/Archive/ClassMaps/LoadedClass.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Archive/Graph/AddressFollower.h"
#include "Bedrock/Archive/Graph/ContainerSearch.h"
#include "Bedrock/Archive/Graph/DynamicObject.h"
#include "Bedrock/Archive/Graph/GraphLoader.h"
#include "Bedrock/Archive/Graph/PlainPointerSearch.h"
#include "Bedrock/Archive/Walks/KeyedElements.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <algorithm>
#include <ranges>
#include <unordered_set>

GenericOwner GraphLoader::finish() {
    if (!m_root) return {};
    if (m_linker.hasUnresolved()) {
        if (!DebugModes::DebugUnresolvedReferencesOnLoad.isSet()) m_archive.fail(Archive::BadLoadReference);
        warnOfUnresolved();
    }
    for (const ObjectLinker::Link& link : m_linker.link(m_droppedPointers))
        m_cuts.push_back({link.pointer, link.entry});
    forgetDroppedGroups();
    removeDroppedKeys();
    runUpgrades();
    orderContainers();
    m_cuts.clear(); // the load has succeeded

    m_linker.releaseOrphans(); // or they would count as shared by others than removed entries
    clearPointersToRemoved();  // an upgrade may have brought some back
    if (ThreadSafeReferenceCount* const count = Archive::referenceCountOf(m_root.get(), m_root.getClass()))
        count->removeReference();
    return std::move(m_root);
}

void GraphLoader::warnOfUnresolved() const {
    const std::vector<void* const*> unresolved = m_linker.findUnresolved();
    const std::unordered_set<void* const*> pointers(unresolved.begin(), unresolved.end());
    forEachPlainPointer(m_root.get(), m_root.getClass(), m_loadOptions.m_externals,
                        [&](void* const* pointer, const PathOfPointer& path) {
                            if (pointers.contains(pointer))
                                dbgWarn(AString().format("Unresolved reference at (%s)", path()));
                        });
}

void GraphLoader::forgetDroppedGroups() {
    const auto isDropped = [&](std::uint32_t group) { return !m_linker.survives(group); };
    std::erase_if(m_values, [&](const PendingUpgrade& value) { return isDropped(value.group); });
    std::erase_if(m_upgrades, [&](const PendingUpgrade& object) { return isDropped(object.group); });
    std::erase_if(m_containers,
                  [&](const PendingContainer& container) { return isDropped(container.group); });
}

void GraphLoader::removeDroppedKeys() {
    if (m_droppedPointers.empty()) return;
    std::vector<RemovedEntries::Container> containers;
    for (const PendingContainer& container : m_containers)
        containers.push_back({container.entry, container.field});
    std::ranges::sort(m_droppedPointers, std::less<>());
    if (m_removedEntries.take(containers, m_droppedPointers)) clearPointersToRemoved();
}

DocUpgradeKey GraphLoader::chooseUpgradeKey() const {
    if (m_loadOptions.m_upgradeKeyElement) return DocUpgradeKey(m_loadOptions.m_upgradeKeyElement);
    if (m_loadOptions.m_rootIsUpgradeKey) return DocUpgradeKey(static_cast<Element*>(m_root.get()));
    const Arr<const void*>* const externals = m_loadOptions.m_externals;
    if (!externals || externals->empty()) return {};
    if (externals->size() > 1) dbgWarn("More than one elems in pExternals");
    return DocUpgradeKey(static_cast<Element*>(const_cast<void*>((*externals)[0])));
}

// From the last object to the first, each completely. Values without pointers come before all of them:
// whatever uses them, be it as a key, finds them complete.
void GraphLoader::runUpgrades() {
    if (m_values.empty() && m_upgrades.empty()) return;
    m_cuts.clear(); // an upgrade may move or destroy any owner
    AddressFollower follower;
    for (PendingUpgrade& value : m_values) follower.follow(value.object.address());
    for (PendingUpgrade& pending : m_upgrades) follower.follow(pending.object.address());
    for (PendingContainer& container : m_containers) follower.follow(container.field);

    const bool isOutdated =
        !m_values.empty() || std::ranges::any_of(m_upgrades, [](const PendingUpgrade& pending) {
            return pending.object.loadedClass().isOutdated;
        });
    const UpgradableObject::Load load = {m_root.get(), m_root.getClass(),
                                         isOutdated ? chooseUpgradeKey() : DocUpgradeKey()};
    for (PendingUpgrade& value : m_values) value.object.upgrade(load);
    sortContainers();
    for (PendingUpgrade& pending : m_upgrades | std::views::reverse) {
        const LoadedClass& cls = pending.object.loadedClass();
        std::vector<UpgradableObject::DetachedBlock> rest = pending.object.upgrade(load);
        if (cls.detachesObjects) dropFields(std::move(rest));
    }
    if (isOutdated) findContainers();
}

// Others may still point to an object that an upgrade has left there.
void GraphLoader::dropFields(std::vector<UpgradableObject::DetachedBlock> blocks) {
    for (UpgradableObject::DetachedBlock& block : blocks) {
        BYTE* const start = static_cast<BYTE*>(block.get());
        std::shared_ptr<void> kept;
        for (const ADDEntry& entry : block.get_deleter().detached->getTable()->fields()) {
            void* const field = start + entry.getFieldOffset();
            if (!Archive::ownsObjects(entry, field)) continue;
            if (!kept) kept = std::move(block);
            m_removedEntries.add(entry, {kept, field});
        }
    }
}

// As far as possible: until all upgrades have run, keys may be equal that will not stay so.
void GraphLoader::sortContainers() {
    for (const PendingContainer& container : m_containers | std::views::reverse) {
        const ContainerManager& manager = *container.entry->getContainerManager();
        if (container.field && !manager.checkOrdering(container.field)) manager.fixOrdering(container.field);
    }
}

// Upgrades may have filled other containers than those that were loaded.
void GraphLoader::findContainers() {
    m_containers.clear();
    forEachOrderedContainer(m_root.get(), m_root.getClass(), m_loadOptions.m_externals,
                            [&](const ADDEntry& entry, void* field) {
                                m_containers.push_back({&entry, field, ObjectLinker::s_rootGroup});
                            });
}

// Inner containers first, since they may be part of the keys of outer ones.
void GraphLoader::orderContainers() {
    for (const PendingContainer& container : m_containers | std::views::reverse)
        if (container.field) orderContainer(*container.entry, container.field, /*containsPointers=*/true);
}
