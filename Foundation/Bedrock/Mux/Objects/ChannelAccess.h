// Creates, links and abandons multiplexed objects (TypeGraph.h). Make one on the stack for the duration of
// the work. Accesses of one thread nest; when the outermost ends, one sweep brings the child lists up to date
// and deletes what is no longer needed.
//
//     Mux::ChannelAccess::configureChannelAccess();
//     Mux::registerInstantiator(DocumentSubType, documents); // likewise co-parts, rosters and the storage plex
//     Mux::ChannelAccess::makeAHomeInCurrentThread();
//
//     Mux::Instance* document = nullptr;
//     Mux::ChannelAccess().createInstance(DocumentSubType, /*templateSlot=*/0, &document);
//     Mux::ChannelAccess().engageInstance(document);
//
// Child lists know a new object only after that sweep. So the example needs two accesses, and whatever needs
// the data plex is fatal in a scope that was open around makeAHomeInCurrentThread.
//
// Nothing is locked: while one thread changes a channel, no other may use it. Broken preconditions are fatal
// diagnostics, and results are Success unless a comment says otherwise. The destructor throws if its sweep
// fails.
#pragma once

#include "Bedrock/Mux/Objects/MuxSeeder.h"
#include "Bedrock/Mux/Objects/Reconciliation.h"
#include "Bedrock/Mux/Objects/ThreadSafeChannelAccess.h"

namespace Mux {

class CoPart;
class Pickler;
class Roster;
class RuntimeCoPart;

enum ChannelAccessNesting { AnyNesting = 0, NotNested = 1, Nested = 2 };

class ChannelAccess : public ThreadSafeChannelAccess {
public:
    explicit ChannelAccess(ChannelAccessNesting nesting = AnyNesting) : ChannelAccess(nullptr, nesting) {}
    ChannelAccess(const ChannelSwitchingTask* task, ChannelAccessNesting nesting);

    // Returns Failure for the wrong nesting, and warns with the debug mode DbgWarnReentrantChannelAccess. An
    // access works in spite of it.
    static Err enforceNesting(ChannelAccessNesting nesting);
    Reconciliation& scope() const { return m_scope.reconciliation(); }

    // Registers the instantiators of channels, compositions, data plexes and (compact) data spaces.
    static void configureChannelAccess();
    // Makes the main channel of the process. An earlier one is destroyed with all its objects, so no task or
    // access may still use it; inside an open access that is refused with a warning and Failure.
    static Err makeAHomeInCurrentThread();
    static Err abandonChannel(Channel* channel);

    // Makes an instance with its co-part, composition and roster. The slot must be one of the storage plex's.
    Err createInstance(SubType subType, UINT templateSlot, Instance** out);
    Err changeTemplateSlot(Instance* instance, UINT templateSlot);
    // The object lives until the sweep.
    Err abandonObject(MuxObject* object);
    Err eraseInstance(Instance* instance);
    static Err relinquishCoPart(CoPart* coPart); // may be null

    // Includes the instance's own co-part in its run-time co-part, or excludes what that holds.
    Err engageInstance(Instance* instance);
    Err disengageInstance(Instance* instance);
    // Makes `target` use the composition of `source`, if that is included.
    Err extendComposition(RuntimeCoPart& target, const RuntimeCoPart& source);

    Instance* getRootInstanceFrom(const Pickler* pickler) const; // null once that instance is erased
    Instance* lookupInstance(Int64 unique) const;                // null if there is none

    // --- For the types of the graph

    // Sets a link and asks for a sweep. Returns the target's object.
    MuxObject* populateLink(MuxOwner& owner, MuxLinkSeed seed, const MuxOwner& target);
    // Makes an object in a new owner. The caller attaches it and links it to a parent, or the sweep erases
    // it.
    template <class T> T& makeObject(SubType subType) {
        const auto& seeder = MuxTypeSeeder<T>::instance();
        return static_cast<T&>(emplaceSeeded(seeder, subType, seeder.instantiate(subType)));
    }

protected:
    // Gives the roster a compact data space unless it has one, and engages that (CompactDataSpace.h). Returns
    // Failure if the names are refused.
    Err engageCaching(Roster* roster, const Arr<AString>* names);
    bool isCachingEngaged(Roster* roster);
    // Makes the roster of `target` use the data space of `source`. Both must be included, with different
    // compositions.
    Err _shareRoster(RuntimeCoPart& target, const RuntimeCoPart& source);

    MuxOwner& insertMuxOwner(bool sessionWide);
    MuxOwner* lookupMuxObject(bool sessionWide, Int64 unique) const;
    // Destroys the owners, which no list or link may name any more, and their objects.
    void eraseOwners(const std::vector<MuxOwner*>& owners);

private:
    friend class MuxSweeper;

    MuxObject& emplaceSeeded(const MuxSeeder& seeder, SubType subType, Owner<MuxObject>&& object);
    template <class Operation> decltype(auto) withOwnerSet(bool sessionWide, Operation operation) const;

    [[maybe_unused]] const Err m_nesting; // checked before the scope opens
    ReconciliationScope m_scope;
};

} // namespace Mux
