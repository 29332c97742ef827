// Finds every object of exactly one class in a structure, on the heap or embedded, and hands it to the
// subclass, which may change it. Sets and maps in which something has changed are put in order again, and so
// are those whose pointers lead to changed objects. Walk whole objects only, and without blobs, since they
// hide embedded objects.
//
// It may begin another walk while it walks. If it changes nothing, construct it with `Access::Read`: with
// `Change`, each inner walk gives its own root copies of the objects that others hold, too.
//
// A walk that ends with StopStructureVisit leaves the containers that it is in as they are: do not stop after
// changing a key.
#pragma once

#include "Bedrock/Archive/Walks/StructureVisitor.h"
#include "Bedrock/Archive/Walks/TargetFilter.h"

class SpecificFieldTypeVisitor : public StructureVisitor {
public:
    // A visitor that may change objects leaves copies of the model alone: it first gives each entity that it
    // enters a block of its own, and the model copies of objects that others hold (UnsharedObjects.h).
    enum class Access { Change, Read };

    // The target must be registered: see Accessibility.h. Runs the dictionary analysis.
    explicit SpecificFieldTypeVisitor(const ARuntimeClass* target, Access access = Access::Change);

    bool beginHeapObject(const Address* address, const ADDEntry* entry, const ARuntimeClass* cls) override;
    void endHeapObject() override { m_walk.levels.pop_back(); }
    bool pushBaseClass(const ARuntimeClass* cls, const ADetached* detached) override;
    bool pushContainer(const ADDEntry* entry, bool isDetached, void* const* field,
                       std::size_t count) override;
    // Throws InternalException if changed keys have become equal and may not be removed.
    void popContainer() override;
    bool pushObject(const ADDEntry* entry, void* const* object) override;
    bool visitPointer(bool followed, const ADDEntry* entry, const ARuntimeClass* cls,
                      AddressField* pointer) override;
    void beginWalk() override;
    // Orders the sets and maps that hold pointers, and removes the elements with repeated keys that had to
    // wait because the walk had queued what they own. Throws as popContainer.
    void endWalk() override;
    void leaveWalk() override;

    // Returns whether it has changed the object.
    virtual bool visitInstance(void* object) = 0;
    // Whether visitInstance will change the object. Asked only about parts of what others hold as well.
    virtual bool wouldChange(void* /*object*/) { return true; }

private:
    struct Level { // a heap object, or a container
        const ADDEntry* entry = nullptr;
        void* container = nullptr;
        std::size_t ownersQueuedBefore = 0;
        bool hasChanged = false;
    };
    struct Walk {
        void* root = nullptr;
        const ARuntimeClass* rootClass = nullptr;
        bool hasChanged = false; // anything
        bool hasUnshared = false;
        std::vector<Level> levels;
        // Repaired from the back, so that each container comes before those that own it.
        std::vector<Level> waitingForRepair;
        std::size_t waitingOfEarlierObjects = 0; // those before the object last taken from the queue
    };

    // Whether to keep only the first of equal keys. The debug mode "RepairMisorderedContainers" allows it
    // everywhere.
    virtual bool shouldRebuildCorruptedContainers(const void* /*container*/, const AString& /*fieldName*/) {
        return false;
    }
    void unshare(const ADDEntry& entry, const void* field);
    bool changes(void* object); // calls visitInstance
    void restoreOrder(const Level& level);
    void restoreOrderByTargets();

    TargetFilter m_filter;
    Access m_access;
    Walk m_walk;
    std::vector<Walk> m_outerWalks; // those within which this one has begun
    std::size_t m_ownersQueued = 0;
};
