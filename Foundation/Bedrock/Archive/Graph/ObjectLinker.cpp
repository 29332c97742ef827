/*
 * Resolves the pointers of a load in two stages. While records are read, links gather in a small
 * buffer, from which settleRecentLinks sets those whose target is sure to stay and defers the
 * rest. At the end, link checks all deferred links, finds the surviving groups if there are
 * orphans, and sets the pointers; the buffer must be settled before that, since link reads only
 * the deferred list.
 */
#include "Bedrock/Archive/Graph/ObjectLinker.h"

#include "Bedrock/Archive/Dictionary/ADDEntry.h"
#include "Bedrock/Archive/Graph/DynamicObject.h"

#include <algorithm>
#include <span>
#include <unordered_map>

using Role = LoadedObject::Role;

void ObjectLinker::refuseTag(std::uint32_t tag) const {
    m_archive.fail(Archive::CorruptData, AString().format("can't get loaded object with Tag=%ld", LONG(tag)));
}

void ObjectLinker::SkipLoadedObjects(std::uint32_t count) {
    m_objects.insert(m_objects.end(), count, {.role = Role::Embedded});
    m_nextTag += count;
}

void ObjectLinker::newRefCountOrphan(void* object, const ARuntimeClass* cls) {
    m_orphans.push_back({object, cls});
    Archive::referenceCountOf(object, cls)->addReference();
}

void ObjectLinker::releaseOrphans() noexcept {
    // The list is emptied first, so a second call, such as the destructor's, gives up no reference
    // twice.
    for (const auto& [object, cls] : std::exchange(m_orphans, {}))
        if (Archive::referenceCountOf(object, cls)->removeReference())
            Archive::destroyDynamicObject(object, cls);
}

bool ObjectLinker::hasUnresolved() const {
    // An owner may have defined the object since its tag was noted, so the role is looked up
    // again.
    return std::ranges::any_of(m_forwardTags,
                               [&](std::uint32_t tag) { return m_objects[tag].role == Role::Unowned; });
}

std::vector<void* const*> ObjectLinker::findUnresolved() const {
    std::vector<void* const*> pointers;
    for (const Link& link : m_links)
        if (m_objects[link.tag].role == Role::Unowned) pointers.push_back(link.pointer);
    return pointers;
}

bool ObjectLinker::check(const Link& link) const {
    const LoadedObject& target = m_objects[link.tag];
    if (target.role == Role::Embedded) refuseTag(link.tag);
    // A dropped or undefined target has no type to compare.
    if (!target.object) return true;
    const ARuntimeClass* const declared = link.entry->GetRefClass();
    if (target.cls && target.cls != declared && !target.cls->isDerivedFrom(declared)) {
        m_archive.refuseMisplaced(*link.entry, *target.cls);
        return false;
    }
    // A second owner is possible only if the owners count references; a sole object would
    // otherwise be destroyed twice.
    if (link.entry->IsOwner() && (target.role == Role::Sole || !Archive::isReferenceCounted(declared)))
        m_archive.fail(Archive::InvalidDD, link.entry->getName() + " shares an object that is not counted");
    return true;
}

void ObjectLinker::settleRecentLinks() {
    for (const Link& link : std::span(m_recentLinks, std::exchange(m_recentLinkCount, 0))) {
        const LoadedObject& target = m_objects[link.tag];
        // A sole object of the root group cannot die with an orphan. Shared or undefined targets
        // wait for link, and so do owning pointers, which must take a reference.
        if (target.object && target.role == Role::Sole && target.ownerGroup == s_rootGroup &&
            !link.entry->IsOwner() && check(link)) {
            *link.pointer = target.object;
        } else {
            m_links.push_back(link);
        }
    }
}

// Marks the groups that can be reached from the root group through owning pointers. If group 0
// owns shared object 5, and a pointer in group 5 shares orphan 7, then 0, 5 and 7 survive; without
// that pointer, 7 does not.
void ObjectLinker::findSurvivingGroups() {
    std::unordered_map<std::uint32_t, std::vector<std::uint32_t>>
        shares; // by the group that holds the pointers
    for (std::uint32_t tag = 1; tag < m_objects.size(); ++tag)
        if (m_objects[tag].role == Role::Shared) shares[m_objects[tag].ownerGroup].push_back(tag);
    for (const Link& link : m_links)
        if (link.entry->IsOwner()) shares[link.group].push_back(link.tag);

    m_survivingGroups.assign(m_objects.size(), false);
    std::vector<std::uint32_t> found = {s_rootGroup};
    while (!found.empty()) {
        const std::uint32_t group = found.back();
        found.pop_back();
        // Several owners or a cycle can find a group again; expanding it once lets the loop end.
        if (m_survivingGroups[group]) continue;
        m_survivingGroups[group] = true;
        found.insert(found.end(), shares[group].begin(), shares[group].end());
    }
}

std::vector<ObjectLinker::Link> ObjectLinker::link(std::vector<const void*>& dropped) {
    std::size_t countedLinks = 0;
    for (Link& link : m_links) {
        if (!check(link)) link.tag = Archive::Tag::Null; // whose target is null
        countedLinks += link.entry->IsOwner();
    }
    if (!m_orphans.empty()) findSurvivingGroups();

    std::vector<Link> counted;
    counted.reserve(countedLinks);
    for (const Link& link : m_links) {
        const LoadedObject& target = m_objects[link.tag];
        // A shared object is a group of its own, while a sole one shares the fate of its owner's
        // group.
        const std::uint32_t targetGroup = target.role == Role::Shared ? link.tag : target.ownerGroup;
        if (!survives(link.group)) continue;
        if (!target.object || !survives(targetGroup)) {
            dropped.push_back(link.pointer);
            continue;
        }
        *link.pointer = target.object;
        if (!link.entry->IsOwner()) continue;
        // This reference keeps a shared orphan alive when releaseOrphans gives up the load's own.
        Archive::referenceCountOf(target.object, link.entry->GetRefClass())->addReference();
        counted.push_back(link);
    }
    return counted;
}
