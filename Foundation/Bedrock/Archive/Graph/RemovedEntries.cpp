/*
 * Takes entries out of the sets and maps of a model and keeps them alive while plain pointers to
 * what they own are set to null. clearPointersIn drives this in rounds: OwnedObjectCollector
 * gathers what the entries in m_removed own, then PointerFinder walks the model, strikes out what
 * the model owns too and gathers the pointers that lead to the rest. A pointer set to null inside
 * a key changes that key, so take removes such entries as well. They add to what removed entries
 * own, so another round follows until take finds nothing.
 */
#include "Bedrock/Archive/Graph/RemovedEntries.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Graph/DynamicObject.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Archive/Walks/KeyedElements.h"
#include "Bedrock/Archive/Walks/StructureVisitor.h"
#include "Bedrock/Core/Ownership/RefPtr.h"

#include <algorithm>
#include <functional>
#include <set>
#include <unordered_map>
#include <unordered_set>

namespace {

using Container = RemovedEntries::Container;
using Objects = std::unordered_set<const void*>;

StructureVisitingOptions breadthFirst() {
    return StructureVisitingOptions().setTraversal(StructureTraversal::BreadthFirst).skipCharacters(true);
}

// Gathers the objects that the visited entries own. With `All`, leaveOutShared must follow after
// the last walk, because only then are the holders of a counted object complete.
class OwnedObjectCollector final : public StructureVisitor {
public:
    // `NotShared` passes over at once what anybody else holds, also if that is another removed entry.
    enum Choice { All, NotShared };

    OwnedObjectCollector(Objects& objects, Choice choice) : m_objects(objects), m_choice(choice) {}

    bool visitPointer(bool, const ADDEntry* entry, const ARuntimeClass*, AddressField* pointer) override {
        void* const object = *pointer->field;
        if (!entry->IsOwner() || !object) return false;
        const ARuntimeClass* const declared = entry->GetRefClass();
        if (m_choice == NotShared && Archive::isShared(*entry) &&
            Archive::referenceCountOf(object, declared)->get() > 1)
            return false;
        // Counts even an object that is already noted, since each owning pointer is a holder.
        // While leaving out, nothing is counted: that would falsify the numbers that
        // leaveOutShared compares as it iterates over this map.
        if (Archive::isReferenceCounted(declared) && !m_isLeavingOut) {
            Holders& holders = m_holders[object];
            holders.declared = declared;
            ++holders.count;
        }
        const bool mayBeReferredTo =
            !m_isAnalysed || Archive::actualClassOf(object, declared)->hasFlag(ClassFlag::Referenceable);
        // An object that is not noted is still walked into, as it may own others that are; a
        // shared one is noted in any case, so that it is walked into only once.
        if (!mayBeReferredTo && !Archive::isShared(*entry)) return true;
        return note(object);
    }
    bool pushObject(const ADDEntry* entry, void* const* object) override {
        // The result of note is ignored, because a first member can have the address of the object
        // around it and must still be walked into.
        if (!m_isAnalysed || entry->GetRefClass()->hasFlag(ClassFlag::Referenceable)) note(*object);
        return true;
    }

    // Leaves out the objects that have other holders than those visited, with all that they own.
    void leaveOutShared() {
        m_isLeavingOut = true;
        // Two removed entries that hold an object with a reference count of 2 make 2 > 2 false, so
        // it stays; with a third holder in the model, 3 > 2 drops it.
        for (const auto& [object, holders] : m_holders)
            if (Archive::referenceCountOf(object, holders.declared)->get() > holders.count &&
                m_objects.erase(object) > 0)
                visitModelInMemory(object, holders.declared, this, breadthFirst());
    }

private:
    struct Holders {
        const ARuntimeClass* declared = nullptr;
        int count = 0;
    };

    // Returns false for an object that has been visited.
    bool note(const void* object) {
        return m_isLeavingOut ? m_objects.erase(object) > 0 : m_objects.insert(object).second;
    }

    Objects& m_objects;
    const Choice m_choice;
    const bool m_isAnalysed = dictionaryAnalysis().isComplete();
    std::unordered_map<void*, Holders> m_holders; // of counted objects
    bool m_isLeavingOut = false;
};

// Leaves only those objects that the model does not own as well.
class PointerFinder final : public StructureVisitor {
public:
    explicit PointerFinder(Objects& objects) : m_objects(objects) {}

    bool pushContainer(const ADDEntry* entry, bool, void* const* field, std::size_t count) override {
        if (count > 0 && Archive::isKeyedByPointers(*entry, *field))
            keyedContainers.push_back({entry, *field});
        return false;
    }
    // Follows owning pointers only, so the walk covers just what the model owns. A plain pointer
    // may be gathered before the owner of its target is reached, hence the second test in
    // clearPointersIn.
    bool visitPointer(bool, const ADDEntry* entry, const ARuntimeClass*, AddressField* pointer) override {
        if (entry->IsOwner())
            m_objects.erase(*pointer->field);
        else if (m_objects.contains(*pointer->field))
            pointers.push_back(pointer->field);
        return entry->IsOwner();
    }

    std::vector<void**> pointers;
    std::vector<Container> keyedContainers;

private:
    Objects& m_objects;
};

struct KeyedElement {
    // Points into the caller's span, which must outlive the element.
    const Container* container;
    void* address; // of its key as well
};

// Calls visit(element, pointer) for the places of the pointers in the keys.
template <class Visit> void visitKeys(std::span<const Container> containers, const Visit& visit) {
    for (const Container& container : containers) {
        const auto& [entry, field] = container;
        if (!Archive::isKeyedByPointers(*entry, field)) continue;
        std::size_t left = Archive::countOf(*entry, field);
        if (left == 0) continue;
        // The count ends the loop before the increment, so the cursor does not move beyond the
        // last element: with 2 elements it advances once.
        for (Archive::ElementCursor cursor(*entry, field);; ++cursor) {
            const KeyedElement element = {&container, cursor.address()};
            Archive::visitPointersInKey(*entry, field, element.address,
                                        [&](void* const* pointer) { visit(element, pointer); });
            if (--left == 0) break;
        }
    }
}

} // namespace

void RemovedEntries::takeDuplicates(const Container& container) {
    const auto& [entry, field] = container;
    if (std::shared_ptr<void> removed = entry->getContainerManager()->takeOut(field, /*test=*/{}))
        m_removed.emplace_back(entry, std::move(removed));
}

bool RemovedEntries::take(std::span<const Container> containers, std::span<const void* const> pointers) {
    Objects taken;
    std::vector<KeyedElement> elements;
    const auto add = [&](const KeyedElement& element) {
        if (taken.insert(element.address).second) elements.push_back(element);
    };
    visitKeys(containers, [&](const KeyedElement& element, void* const* pointer) {
        // Compares the place of the pointer, not its value, which clearPointersIn has set to null
        // by now.
        if (std::ranges::binary_search(pointers, pointer, std::less<const void*>())) add(element);
    });
    if (elements.empty()) return false;

    std::unordered_multimap<const void*, KeyedElement> elementsByTarget;
    visitKeys(containers, [&](const KeyedElement& element, void* const* pointer) {
        if (*pointer) elementsByTarget.emplace(*pointer, element);
    });
    // Goes by index and copies the element, because add appends to the vector and may move it. If
    // element A owns X and the key of B points to X, A adds B, and a later turn looks at what B
    // owns; `taken` keeps out repeats, so this ends.
    for (std::size_t i = 0; i < elements.size(); ++i) {
        const auto [container, address] = elements[i];
        if (!container->entry->IsEmbeddedObject()) continue;
        Objects owned;
        OwnedObjectCollector collector(owned, OwnedObjectCollector::NotShared);
        visitModelInMemory(address, container->entry->GetRefClass(), &collector, breadthFirst());
        for (const void* object : owned) {
            const auto [begin, end] = elementsByTarget.equal_range(object);
            std::for_each(begin, end, [&](const auto& target) { add(target.second); });
        }
    }
    for (const auto& [entry, field] : containers) {
        const auto isTaken = [&](const void* key, std::size_t) { return taken.contains(key); };
        if (std::shared_ptr<void> removed = entry->getContainerManager()->takeOut(field, isTaken))
            m_removed.emplace_back(entry, std::move(removed));
    }
    return true;
}

void RemovedEntries::takeKeysWith(const Container& container, std::span<const void* const> places) {
    const auto& [entry, field] = container;
    const std::set<const void*> sorted(places.begin(), places.end());
    const auto holdsPlace = [&](const void* key, std::size_t size) {
        // The first place at or after the key's start decides: for a key at 1000 of 16 bytes, 1008
        // lies inside, while 1016 is already behind it.
        const auto next = sorted.lower_bound(key);
        return next != sorted.end() && std::less<>()(*next, static_cast<const std::byte*>(key) + size);
    };
    if (std::shared_ptr<void> removed = entry->getContainerManager()->takeOut(field, holdsPlace))
        m_removed.emplace_back(entry, std::move(removed));
}

void RemovedEntries::clearPointersIn(void* root, const ARuntimeClass* rootClass,
                                     const Arr<const void*>* externals) {
    std::vector<const void*> cleared;
    std::vector<Container> keyedContainers;
    do {
        Objects objects;
        OwnedObjectCollector collector(objects, OwnedObjectCollector::All);
        for (const auto& [entry, container] : m_removed)
            visitFieldInMemory(*entry, container.get(), &collector, breadthFirst());
        collector.leaveOutShared();
        if (objects.empty()) return;

        PointerFinder finder(objects);
        visitModelInMemory(root, rootClass, &finder, breadthFirst().pGivenExternalAddresses(externals));
        cleared.clear();
        for (void** const pointer : finder.pointers) {
            // An owner in the model may have struck out the target after this pointer was
            // gathered; then the pointer stays as it is.
            if (!objects.contains(*pointer)) continue;
            *pointer = nullptr;
            cleared.push_back(pointer);
        }
        // take searches these places by bisection and needs them in this order.
        std::ranges::sort(cleared, std::less<>());
        keyedContainers = std::move(finder.keyedContainers);
    } while (take(keyedContainers, cleared));
}
