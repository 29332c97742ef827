#include "Bedrock/Archive/Graph/RemovedEntries.h"

#include "Bedrock/Archive/Dictionary/ADDEntry.h"
#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Archive/Walks/KeyedElements.h"
#include "Bedrock/Archive/Walks/StructureVisitor.h"

#include <algorithm>
#include <functional>
#include <set>
#include <unordered_set>

namespace {

using Objects = std::unordered_set<const void*>;

class OwnedObjectCollector final : public StructureVisitor {
public:
    explicit OwnedObjectCollector(Objects& objects) : m_objects(objects) {}

    bool visitPointer(bool, const ADDEntry* entry, const ARuntimeClass*, AddressField* pointer) override {
        if (entry->IsOwner() && *pointer->field) m_objects.insert(*pointer->field);
        return entry->IsOwner();
    }

private:
    Objects& m_objects;
};

// Leaves only those objects that the model does not own as well.
class PointerFinder final : public StructureVisitor {
public:
    explicit PointerFinder(Objects& objects) : m_objects(objects) {}

    bool visitPointer(bool, const ADDEntry* entry, const ARuntimeClass*, AddressField* pointer) override {
        if (entry->IsOwner())
            m_objects.erase(*pointer->field);
        else if (m_objects.contains(*pointer->field))
            found.push_back(pointer->field);
        return entry->IsOwner();
    }

    std::vector<void**> found;

private:
    Objects& m_objects;
};

StructureVisitingOptions breadthFirst() {
    return StructureVisitingOptions().setTraversal(StructureTraversal::BreadthFirst).skipCharacters(true);
}

} // namespace

bool RemovedEntries::take(const ADDEntry& entry, void* container, std::span<const void* const> pointers) {
    if (!Archive::isKeyedByPointers(entry, container)) return false;
    const auto holdsPointer = [&](const void* key, std::size_t size) {
        const auto next = std::ranges::lower_bound(pointers, key, std::less<>());
        bool isFound =
            next != pointers.end() && std::less<>()(*next, static_cast<const std::byte*>(key) + size);
        if (isFound) return true;
        // A key may also have them in a container.
        Archive::visitPointersInKey(entry, container, const_cast<void*>(key), [&](void* const* pointer) {
            isFound |= std::ranges::binary_search(pointers, pointer, std::less<const void*>());
        });
        return isFound;
    };
    std::shared_ptr<void> taken = entry.getContainerManager()->takeOut(container, holdsPointer);
    if (!taken) return false;
    m_removed.push_back({&entry, std::move(taken)});
    return true;
}

void RemovedEntries::takeKeysWith(const ADDEntry& entry, void* container,
                                  std::span<const void* const> places) {
    const std::set<const void*> sorted(places.begin(), places.end());
    const auto holdsPlace = [&](const void* key, std::size_t size) {
        const auto next = sorted.lower_bound(key);
        return next != sorted.end() && std::less<>()(*next, static_cast<const std::byte*>(key) + size);
    };
    if (std::shared_ptr<void> taken = entry.getContainerManager()->takeOut(container, holdsPlace))
        m_removed.push_back({&entry, std::move(taken)});
}

std::vector<const void*> RemovedEntries::clearPointersIn(void* root, const ARuntimeClass* rootClass,
                                                         const Arr<const void*>* externals) const {
    Objects objects;
    OwnedObjectCollector collector(objects);
    for (const auto& [entry, container] : m_removed) {
        if (!entry->IsEmbeddedObject()) continue;
        const ContainerManager& manager = *entry->getContainerManager();
        const SimpleFieldLocation<sizeof(void*)> holder(container.get());
        Polymorphic<FieldLocation> room;
        FieldLocation& element = *manager.begin_(holder, 0, /*lazy=*/false, &room);
        for (std::size_t left = manager.size(container.get()); left > 0; --left, ++element)
            visitModelInMemory(element.address(), entry->GetRefClass(), &collector, breadthFirst());
    }
    if (objects.empty()) return {};

    PointerFinder finder(objects);
    visitModelInMemory(root, rootClass, &finder, breadthFirst().pGivenExternalAddresses(externals));
    std::vector<const void*> cleared;
    for (void** const pointer : finder.found) {
        if (!objects.contains(*pointer)) continue;
        *pointer = nullptr;
        cleared.push_back(pointer);
    }
    return cleared;
}
