// The visitor behind copyObject: builds the copy in step with a walk over the source. It makes one copy.
#pragma once

#include "Bedrock/Archive/Graph/GenericOwner.h"
#include "Bedrock/Archive/Graph/LargeVector.h"
#include "Bedrock/Archive/Graph/RemovedEntries.h"
#include "Bedrock/Archive/Walks/CopyObject.h"
#include "Bedrock/Archive/Walks/EmbeddedTargets.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Core/Containers/AddressMap.h"

class StructureCopier final : public StructureVisitor {
public:
    // `rootClass`, if given, derives from the class of the source and is that of the copy. With
    // StructureTraversal::DepthFirst, shared objects are copied for each owner, and plain pointers keep their
    // targets.
    StructureCopier(StructureTraversal::Enum traversal, const ARuntimeClass* rootClass,
                    const vmk::Set<const ADDEntry*>* excludedFields, CopyObserver* copyObserver);
    StructureCopier(const StructureCopier&) = delete;
    StructureCopier& operator=(const StructureCopier&) = delete;
    ~StructureCopier() override;

    // As copyObject. `unvisited` may be null.
    void* copy(const void* object, const ARuntimeClass* cls, Owner<ObjectsByTag>* unvisited);

    bool beginHeapObject(const Address* address, const ADDEntry* entry, const ARuntimeClass* cls) override;
    void endHeapObject() override;
    bool pushBaseClass(const ARuntimeClass* cls, const ADetached* detached) override;
    bool pushContainer(const ADDEntry* entry, bool isDetached, void* const* field,
                       std::size_t count) override;
    void popContainer() override;
    void nextMember() override;
    bool pushObject(const ADDEntry* entry, void* const* object) override;
    void popObject() override;
    bool visitPointer(bool followed, const ADDEntry* entry, const ARuntimeClass* cls,
                      AddressField* pointer) override;
    void visitBasic(const ADDEntry* entry, void* const* value) override;
    void visitBlob(std::size_t size, std::ptrdiff_t offset, void* const* bytes) override;

private:
    struct Copy {
        void* object = nullptr;
        DataAccessTokenBase ownerToken;
    };
    // A plain pointer, or one that shares an object met before. The latter is set when the walk has ended, so
    // a copy that fails half-way is a tree, and is freed whole.
    struct Link {
        void** pointer;
        const ADDEntry* entry;
        std::uint32_t tag;
    };
    struct TokenHelper {
        const DataAccessTokenHelper* helper = nullptr;
        const ARuntimeClass* cls = nullptr;
    };
    // Kept by each thread from one copy to the next, for its capacity.
    struct Stacks {
        LargeVector<Copy> copies;                      // by tag
        std::vector<Archive::ElementCursor> locations; // in the copy, of each open heap object and container
        std::vector<DataAccessTokenBase> tokens;       // of each open object
        LargeVector<Link> links;
        std::vector<RemovedEntries::Container> orderedByPointers;
    };
    struct StructureCopierCache {
        Stacks stacks;
        bool isActive = false;
    };

    static StructureCopierCache& getStructureCopierCache();

    void* destination() const {
        return m_stacks.locations.back().address();
    } // null in a field that is not copied
    bool isLeftOut(const ADDEntry& entry) const;
    Copy& recordOf(std::uint32_t tag);
    void addReferrer(const Link& link);
    void copyRoot(const Address& source, const ARuntimeClass* cls);
    void copyOwned(const ADDEntry& entry, const void* source, void*& pointer);
    void notifyObserver(const void* source, void* copy, const ARuntimeClass* cls) const;
    void pushToken(void* object, const ARuntimeClass* cls, DataAccessTokenBase ownerToken);
    void findEmbeddedTargets(ObjectsByTag& unvisited);
    void finish(ObjectsByTag& unvisited);

    StructureTraversal::Enum m_traversal;
    const ARuntimeClass* m_rootClass;
    const vmk::Set<const ADDEntry*>* m_excludedFields;
    CopyObserver* m_copyObserver;
    bool m_isNested;
    Stacks m_stacks;
    std::size_t m_firstRecentLink = 0;      // those before it wait for the end of the walk
    AddressMap<TokenHelper> m_tokenHelpers; // by class
    Archive::EmbeddedTargets m_embedded{Archive::EmbeddedTargets::KeyedContainers::Included};
    GenericOwner m_root;
};
