// Builds the objects of one stored graph. See "Graph" and "What the loader refuses" in FORMAT.md.
//
// An object belongs to its owner from the moment it is made, so destroying the loader before `finish` has
// returned destroys everything. A null address means that what is read has no place, and is dropped.
#pragma once

#include "Bedrock/Archive/ClassMaps/SchemaLayouts.h"
#include "Bedrock/Archive/Dictionary/DataAccessToken.h"
#include "Bedrock/Archive/Fields/FieldSerializer.h"
#include "Bedrock/Archive/Graph/ObjectLinker.h"
#include "Bedrock/Archive/Graph/ObjectQueue.h"
#include "Bedrock/Archive/Graph/RemovedEntries.h"
#include "Bedrock/Archive/Graph/UpgradableObject.h"

// Not exported, so that its functions can be inlined into each other.
class [[gnu::visibility("hidden")]] GraphLoader {
public:
    GraphLoader(AArchiveImpl& archive, const AArchive::LoadModelOptions& options);
    GraphLoader(const GraphLoader&) = delete;
    ~GraphLoader();

    // Reads all records. `impliedRootClass` is null if the stream names the root's class.
    void readGraph(const ARuntimeClass* impliedRootClass);
    bool hasRoot() const { return bool(m_root); }
    const char* storedRootName() const { return m_rootClass ? m_rootClass->getClassStoredName() : ""; }
    // Sets the remaining pointers, puts containers in order and runs the upgrades.
    GenericOwner finish();

    // Reads a string in the form of a field.
    static void loadString(const AArchiveImpl& archive, MyArchive& stream, AString& text);

private:
    using Token = DataAccessTokenBase;

    // Where an object hangs in the graph.
    struct Position {
        std::uint32_t group = ObjectLinker::s_rootGroup;
        int depth = 0;       // owners and embeddings since the last cut, see m_cuts
        int schemaDepth = 0; // objects of schemas, from the root to here

        friend bool operator==(Position, Position) = default;
    };
    // An owner's pointer that has been read.
    struct Owning {
        void** pointer;
        const StoredField* field;
        std::uint32_t tag; // 0 if the object has none
    };
    // What the record of a queued object is read with.
    struct RecordContext {
        const LoadedClass* cls; // null: the object is not made yet, and the next of m_lateOwners tells how
        Token token;
        Position position;

        friend bool operator==(const RecordContext&, const RecordContext&) = default;
    };
    using QueuedObject = ObjectQueue<void, RecordContext>::Item;
    struct LateOwner {
        Owning owning;
        const LoadedClass* cls; // null if it is still to be read
    };
    struct Cut {
        void** pointer;
        const ADDEntry* entry;
    };
    struct PendingContainer {
        const ADDEntry* entry;
        void* field;
        std::uint32_t group;
    };
    struct PendingUpgrade {
        UpgradableObject object;
        std::uint32_t group;
    };

    // GraphLoader.cpp: objects and their owners
    void bindExternals();
    void loadRoot(const ARuntimeClass* impliedClass);
    void loadQueued(QueuedObject queued);
    void LoadObject(void* object, const LoadedClass& cls, const Token& ownerToken);
    void loadOwner(const StoredField& field, void** pointer, const Token& token);
    void loadOwnedObject(const Owning& owning, const Token& token);
    void loadInPlace(const Owning& owning, const LoadedClass& cls, const Token& token);
    const LoadedClass& loadClassOf(const StoredField& field, const Token& token);
    QueuedObject attachObject(const Owning& owning, const LoadedClass& cls, const Token& token);
    void* allocateObject(const LoadedClass& cls, bool isWanted);
    void* Load3PObject(const ARuntimeClass* cls);

    // FieldLoader.cpp: the fields of one object
    void LoadFields(void* object, const LoadedClass& cls,
                    std::span<const UpgradableObject::DetachedBlock> blocks, const Token& token);
    void LoadField(const StoredField& field, void* address, const Token& token);
    void loadContainer(const StoredField& field, void* address, const Token& token);
    bool shouldGrow(const StoredField& field, void* address, std::uint32_t count) const;
    void loadGrowingArray(const StoredField& field, void* address, std::uint32_t count, const Token& token);
    UInt64 leastSizeOfElement(const StoredField& field) const;
    void makeRoom(const StoredField& field, void* address, std::uint32_t count);
    void loadElement(const StoredField& field, void* element, const Token& token);
    void loadClassRef(ARuntimeClassRef* reference);
    void loadEmbedded(const StoredField& field, void* element, const Token& token);
    void loadPlainPointer(const StoredField& field, void** pointer);
    void readImage(void* target, UInt64 size);
    void chargeEmptyElements(UInt64 bytes);
    void orderContainer(const ADDEntry& entry, void* field, bool containsPointers);

    // GraphCompletion.cpp: what is left when all records are read
    void warnOfUnresolved() const;
    void forgetDroppedGroups();
    void removeDroppedKeys();
    void clearPointersToRemoved() {
        m_removedEntries.clearPointersIn(m_root.get(), m_root.getClass(), m_loadOptions.m_externals);
    }
    DocUpgradeKey chooseUpgradeKey() const;
    void runUpgrades();
    void dropFields(std::vector<UpgradableObject::DetachedBlock> blocks);
    void sortContainers();
    void findContainers();
    void orderContainers();

    AArchiveImpl& m_archive;
    MyArchive& m_stream;
    const AArchive::LoadModelOptions& m_loadOptions;
    const AArchiveOptions m_fieldOptions;
    const int m_version;
    const bool m_readsImages;
    SchemaLayouts m_schemaLayouts;

    // In this order, so that orphans and detached fields, which may refer to the root, go before it.
    GenericOwner m_root;
    ObjectLinker m_linker;
    std::vector<PendingUpgrade> m_values;   // embedded and without pointers; inner ones first
    std::vector<PendingUpgrade> m_upgrades; // all others; inner ones last
    RemovedEntries m_removedEntries;

    const LoadedClass* m_rootClass = nullptr;
    ObjectQueue<void, RecordContext> m_queue;
    std::vector<LateOwner> m_lateOwners;
    std::size_t m_nextLateOwner = 0;
    std::vector<const void*> m_droppedPointers; // whose targets the load has dropped
    std::vector<const void*> m_lostClassRefs;   // to classes that this program lacks, in the open containers
    std::vector<PendingContainer> m_containers; // that can only be put in order late; outer ones first
    // Owners that are emptied, last first, if the load fails: one every so often along a chain, so that the
    // destructors do not recurse without bound, and those that may close a cycle.
    std::vector<Cut> m_cuts;
    Position m_position; // of the object that is being read
    int m_depth = 0;
    UInt64 m_emptyElementBytes = 0;
    // What the remaining elements of the enclosing containers need of the stream, and an inner one cannot
    // claim.
    UInt64 m_promisedBytes = 0;
};
