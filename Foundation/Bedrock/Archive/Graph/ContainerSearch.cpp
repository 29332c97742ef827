/*
 * Walks a model with a visitor that picks out filled, storable collections and hands each with its
 * field to the callback. The walk goes breadth first, which yields outer containers before inner
 * ones; GraphLoader relies on this when it goes through its list backwards to order inner
 * containers first.
 */
#include "Bedrock/Archive/Graph/ContainerSearch.h"

#include "Bedrock/Archive/Graph/A3PartyObject.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Archive/Walks/StructureVisitor.h"

namespace {

using Visit = std::function<void(const ADDEntry&, void*)>;

class ContainerFinder final : public StructureVisitor {
public:
    explicit ContainerFinder(const Visit& visit) : m_visit(visit) {}

    bool pushBaseClass(const ARuntimeClass* cls, const ADetached*) override {
        return !isA3PartyObjectClass(cls);
    }
    bool pushContainer(const ADDEntry* entry, bool, void* const* field, std::size_t count) override {
        // The count is tested first, so the manager is asked only about a container with elements.
        // Contiguous storage rules out arrays, which have no sorting to check.
        const bool hasOrder = count > 0 && entry->IsStorable() && Archive::isCollection(*entry) &&
                              !entry->getContainerManager()->contiguousStorage(*field);
        if (hasOrder) m_visit(*entry, *field);
        return false;
    }
    bool pushObject(const ADDEntry* entry, void* const*) override { return entry->IsStorable(); }
    bool visitPointer(bool, const ADDEntry* entry, const ARuntimeClass*, AddressField*) override {
        return entry->IsOwner() && entry->IsStorable();
    }

private:
    // Borrowed from the caller, so a finder must not outlive the call that made it.
    const Visit& m_visit;
};

} // namespace

void forEachOrderedContainer(const void* root, const ARuntimeClass* cls, const Arr<const void*>* excluded,
                             const Visit& visit) {
    ContainerFinder finder(visit);
    visitModelInMemory(root, cls, &finder,
                       StructureVisitingOptions()
                           .blobs(true)
                           .setTraversal(StructureTraversal::BreadthFirst)
                           .skipCharacters(true)
                           .pGivenExternalAddresses(excluded));
}
