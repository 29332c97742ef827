// The engine of the walks: decides the order of a visitor's calls, hands out the tags and keeps the queue of
// heap objects. It serves one walk over one model. Callers use visitModelInMemory; a tandem walk drives two
// guides.
#pragma once

#include "Bedrock/Archive/Dictionary/ADDEntry.h"
#include "Bedrock/Archive/Graph/LookAhead.h"
#include "Bedrock/Archive/Graph/ObjectQueue.h"
#include "Bedrock/Archive/Walks/StructureVisitor.h"
#include "Bedrock/Core/Containers/AddressMap.h"

// Tells the visitor when a walk begins and that it is over, however it ends.
class WalkFrame {
public:
    explicit WalkFrame(StructureVisitor& visitor) : m_visitor(visitor) { visitor.beginWalk(); }
    ~WalkFrame() { m_visitor.leaveWalk(); }
    WalkFrame(const WalkFrame&) = delete;
    WalkFrame& operator=(const WalkFrame&) = delete;

private:
    StructureVisitor& m_visitor;
};

class StructureGuide {
public:
    explicit StructureGuide(const StructureVisitingOptions& options);
    StructureGuide(const StructureGuide&) = delete;
    StructureGuide& operator=(const StructureGuide&) = delete;

    // Before the walk. `addresses` may be null.
    void registerGivenExternalAddresses(const Arr<const void*>* addresses);
    // `rootEntry` describes an owner of the root. `parentToken` may be null.
    void walk(void* root, const ADDEntry* rootEntry, StructureVisitor* visitor,
              const DataAccessTokenBase* parentToken);
    // The same from one field on.
    void walkField(const ADDEntry& entry, void* field, StructureVisitor* visitor);
    // Returns the objects that pointers refer to and that were neither visited nor given as external.
    Owner<ObjectsByTag> collectUnvisited() const;

    // Whether the targets of this field are followed at once.
    bool isDepthFirst(const ADDEntry* entry) const;

private:
    friend class TandemWalk;

    using Token = DataAccessTokenBase;
    enum class Progress : std::uint8_t { Referenced, Queued, Visited };

    struct HeapObject {
        void* object;
        const ADDEntry* entry;
        const ARuntimeClass* cls;
        Token token;
        std::uint32_t tag;
    };
    // What neighbours in the queue mostly have in common.
    struct QueueContext {
        const ADDEntry* entry;
        const ARuntimeClass* cls;
        Token token;
        std::uint32_t tagLessPosition; // the tag, less the number of objects queued before

        friend bool operator==(const QueueContext&, const QueueContext&) = default;
    };

    // What the walk makes of one pointer.
    struct Target {
        void* object = nullptr;
        const ARuntimeClass* cls = nullptr; // only if the pointer owns it
        std::uint32_t tag = StructureVisitor::s_nullTag;
        bool isFollowed = false;
        bool needsRecord = false; // other pointers must find its tag again
    };

    void start(void* root, const ADDEntry* rootEntry, StructureVisitor* visitor, Token token);
    void visitQueued();
    void enqueue(const HeapObject& heapObject);
    // The queue must not be empty.
    std::uint32_t nextQueuedTag() const { return m_queue.peek(0).context.tagLessPosition + m_takenCount; }
    HeapObject takeNext();
    void visitHeapObject(const HeapObject& heapObject);
    void visitClass(void* object, const ARuntimeClass* cls, Token token);
    void visitField(const ADDEntry& entry, void* field, Token token);
    void visitElements(const ADDEntry& entry, void* field, std::size_t count, Token token);
    void visitElement(const ADDEntry& entry, void* element, Token token);
    void visitPointer(const ADDEntry& entry, void** pointer, Token token);

    Target examine(const ADDEntry& entry, void* object);
    // Gives the target its tag if that is new, and follows or queues it if the pointer owns it.
    void admit(const ADDEntry& entry, const Target& target, Token token);
    std::uint32_t nextTag() const { return std::uint32_t(m_progress.size()); }
    std::uint32_t takeTag();
    std::uint32_t lookupRecord(const void* object); // adds it, with the next tag, if there is none
    bool isQueued(std::uint32_t tag) const {
        return tag < nextTag() && m_progress[tag] != Progress::Referenced;
    }
    const ARuntimeClass* classOf(const void* object, const ADDEntry& entry) const;
    Token tokenOf(void* object, const ARuntimeClass* cls, Token ownerToken) const;
    bool obeys(bool visitorsResult) const { return visitorsResult || m_isTandemSide; }

    const StructureVisitingOptions m_options;
    // Otherwise no result of the analysis is read: another thread may be about to write them.
    bool m_isAnalysed;
    // The visitor cannot prune, embedded objects use up tags, and a second sole owner is an error.
    bool m_isTandemSide = false;
    StructureVisitor* m_visitor = nullptr;

    AddressMap<std::uint32_t> m_records; // the tags of the objects that more than one pointer may lead to
    std::vector<Progress> m_progress;    // by tag
    ObjectQueue<void, QueueContext> m_queue;
    std::uint32_t m_queuedCount = 0;
    std::uint32_t m_takenCount = 0;
    LookAhead m_lookAhead;
    std::vector<StructureVisitor::Address> m_openObjects; // only with StructureTraversal::DepthFirst
};
