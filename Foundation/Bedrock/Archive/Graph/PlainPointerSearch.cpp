/*
 * Walks a model breadth-first along its owning pointers and hands each stored plain pointer it
 * meets to the caller, with a function that makes its path. The finder steers the walk by the
 * results of its callbacks, where false keeps it from going further, and remembers the tags of
 * owned objects so that a shared one is entered once.
 */
#include "Bedrock/Archive/Graph/PlainPointerSearch.h"

#include "Bedrock/Archive/Dictionary/ADDEntry.h"
#include "Bedrock/Archive/Graph/A3PartyObject.h"
#include "Bedrock/Archive/Walks/AccessPathMakingVisitor.h"

#include <unordered_set>

namespace {

using Visit = std::function<void(void* const*, const PathOfPointer&)>;

// Enters only what an archive stores.
class PlainPointerFinder final : public AccessPathMakingVisitor {
public:
    explicit PlainPointerFinder(const Visit& visit) : m_visit(visit) {}

    bool pushBaseClass(const ARuntimeClass* cls, const ADetached* detached) override {
        return AccessPathMakingVisitor::pushBaseClass(cls, detached) && !isA3PartyObjectClass(cls);
    }

    bool pushObject(const ADDEntry* entry, void* const* object) override {
        // Tested before the base call, which may move the current node.
        const bool isStored = isInStoredField();
        return AccessPathMakingVisitor::pushObject(entry, object) && isStored;
    }

    bool visitPointer(bool followed, const ADDEntry* entry, const ARuntimeClass* cls,
                      AddressField* pointer) override {
        if (!isInStoredField()) return false;
        // If owners at depths 2 and 5 lead to the same tag, the one at depth 2 is met first and
        // followed.
        if (entry->IsOwner() && !m_ownedTags.insert(pointer->tag).second)
            return false; // keeps the shortest path
        if (entry->IsOwner()) return AccessPathMakingVisitor::visitPointer(followed, entry, cls, pointer);
        // The path is made on demand from the walk's current node, so the visitor must ask for it
        // before it returns.
        m_visit(pointer->field, [&] { return Archive::AccessPath(getCurrentNode().get()).debugName(); });
        return false;
    }

private:
    bool isInStoredField() const {
        return getCurrentNode()->accessor().fieldAccessor().field()->IsStorable();
    }

    const Visit& m_visit;
    std::unordered_set<std::uint32_t> m_ownedTags;
};

} // namespace

void forEachPlainPointer(const void* root, const ARuntimeClass* cls, const Arr<const void*>* excluded,
                         const Visit& visit) {
    PlainPointerFinder finder(visit);
    visitModelInMemory(root, cls, &finder,
                       StructureVisitingOptions()
                           .setTraversal(StructureTraversal::BreadthFirst)
                           .skipCharacters(true)
                           .pGivenExternalAddresses(excluded));
}
