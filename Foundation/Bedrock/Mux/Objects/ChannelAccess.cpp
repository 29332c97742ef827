/*
 * Makes, links, finds and erases multiplexed objects. A new object gets an owner, either in the
 * home channel's set or in the session-wide one, and is noted in the open scope before links
 * attach it to others. Abandoning an object only marks its owner as unoccupied and the scope as
 * dirty. The owners themselves go later, when eraseOwners takes them out of the sets and releases
 * them together. Functions that must work with no access at hand open one of their own.
 */
#include "Bedrock/Mux/Objects/ChannelAccess.h"

#include "Bedrock/Mux/Compact/CompactDataSpace.h"
#include "Bedrock/Mux/Objects/Channel.h"
#include "Bedrock/Mux/Objects/Composition.h"
#include "Bedrock/Mux/Objects/CoPart.h"
#include "Bedrock/Mux/Objects/DataPlex.h"
#include "Bedrock/Mux/Objects/Instance.h"
#include "Bedrock/Mux/Objects/ManageMultiplexing.h"
#include "Bedrock/Mux/Objects/Roster.h"

namespace Mux {
namespace {

using InstantiatorForChannel = Instantiator<Channel>;
using InstantiatorForComposition = Instantiator<Composition>;
using InstantiatorForDataSpace = Instantiator<DataSpace, CompactDataSpace>;

} // namespace

ChannelAccess::ChannelAccess(const ChannelSwitchingTask* task, ChannelAccessNesting nesting)
    : ThreadSafeChannelAccess(task), m_nesting(enforceNesting(nesting)) {}

// A mismatch gives a warning and a stored Failure, but the access is constructed all the same.
// Values other than the two nestings demand nothing. The scope is asked again after the warning,
// so the result tells the state at that moment.
Err ChannelAccess::enforceNesting(ChannelAccessNesting nesting) {
    if (nesting != NotNested && nesting != Nested) return Err::Success;
    const bool wanted = nesting == Nested;
    if (!inDesiredReconciliationScope(wanted)) {
        if (wanted)
            dbgWarn("Must execute in reconciliation scope");
        else
            dbgWarn("Must execute not in reconciliation scope");
    }
    return inReconciliationScope() == wanted ? Err::Success : Err::Failure;
}

void ChannelAccess::configureChannelAccess() {
    registerInstantiator(SubType::Channel, sharedInstance<InstantiatorForChannel>());
    registerInstantiator(SubType::Composition, sharedInstance<InstantiatorForComposition>());
    registerInstantiator(SubType::DataPlex, sharedInstance<Instantiator<DataPlex>>());
    registerInstantiator(SubType::DataSpace, sharedInstance<InstantiatorForDataSpace>());
}

Err ChannelAccess::makeAHomeInCurrentThread() {
    ManageMultiplexing& manager = manageMultiplexing();
    if (manager.mainChannel() && inReconciliationScope()) {
        dbgWarn("The main channel cannot be replaced while a channel access is open");
        return Err::Failure;
    }
    const auto& seeder = MuxTypeSeeder<Channel>::instance();
    // Made before the old channel is destroyed, so that the old one remains if this throws.
    Owner<Channel> made = seeder.instantiate(SubType::Channel);
    manager.destroyMainChannel();
    // The channel holds its own owner, so the manager deletes it.
    Channel& channel = *made;
    // Must be set before insertMuxOwner asks for the home channel, because the channel's own owner
    // goes into the channel's own set.
    manager.m_mainChannel = &channel;
    try {
        ChannelAccess access;
        MuxOwner& owner = access.insertMuxOwner(seeder.isSessionWide());
        owner.bindSeeder(seeder, SubType::Channel);
        owner.layOut(seeder);
        owner.adopt(std::move(made));
        return channel.onMuxAttach(access);
    } catch (...) {
        // Before adopt(), `made` still holds the channel and deletes it, so only the manager's
        // pointer must be cleared. Afterwards the channel belongs to its owner and has to be
        // destroyed through the manager, which is not done while a scope is open.
        if (made)
            manager.m_mainChannel = nullptr;
        else if (!inReconciliationScope())
            manager.destroyMainChannel();
        throw;
    }
}

// Abandons the data plex below the channel; the channel itself is not marked.
Err ChannelAccess::abandonChannel(Channel* channel) {
    ChannelAccess access;
    return access.abandonObject(
        access.singularChild<DataPlex>(required(channel), MuxListSeed::DataPlexInChannel));
}

// The returned object has its owner already, so callers can link from requiredOwner() at once.
MuxObject& ChannelAccess::emplaceSeeded(const MuxSeeder& seeder, SubType subType, Owner<MuxObject>&& object) {
    MuxOwner& owner = insertMuxOwner(seeder.isSessionWide());
    owner.bindSeeder(seeder, subType);
    owner.layOut(seeder);
    owner.adopt(std::move(object));
    scope().note(owner); // before it is attached, so that the sweep also finds it if that fails
    return *owner.object();
}

MuxObject* ChannelAccess::populateLink(MuxOwner& owner, MuxLinkSeed seed, const MuxOwner& target) {
    // Marked first, so that the scope is dirty even if caching the link throws.
    scope().markDirty();
    return cacheLink(owner, seed, target);
}

Err ChannelAccess::createInstance(SubType subType, UINT templateSlot, Instance** out) {
    const MuxOwner& storagePlex = *homeStoragePlexMuxOwner();
    // Checked before anything is made, so that bad arguments leave no instance behind.
    require(out && templateSlot < storagePlex.slotCount());
    Instance& instance = makeObject<Instance>(subType);
    instance.onMuxAttach(*this);
    populateLink(instance.requiredOwner(), MuxLinkSeed::InstanceInStoragePlex, storagePlex);
    _changeTemplateSlot(instance.requiredOwner(), templateSlot);
    *out = &instance;
    return Err::Success;
}

Err ChannelAccess::changeTemplateSlot(Instance* instance, UINT templateSlot) {
    require(templateSlot < homeStoragePlexMuxOwner()->slotCount());
    _changeTemplateSlot(required(instance).requiredOwner(), templateSlot);
    scope().markDirty();
    return Err::Success;
}

// The object still exists on return, and pointers to it remain usable until its owner is erased.
Err ChannelAccess::abandonObject(MuxObject* object) {
    _changeOccupied(required(object).requiredOwner(), /*occupied=*/false);
    scope().markDirty();
    return Err::Success;
}

Err ChannelAccess::eraseInstance(Instance* instance) { return abandonObject(instance); }

// Does nothing for null or for a co-part without an owner. Otherwise it expects an open scope, and
// its nested access warns if there is none.
Err ChannelAccess::relinquishCoPart(CoPart* coPart) {
    if (!ManageMultiplexing::singletonIfExists()) return Err::Success; // it is destroying the last objects
    ChannelAccess access(Nested);
    return coPart && coPart->selfOwner() ? access.abandonObject(coPart) : Err::Success;
}

Err ChannelAccess::engageInstance(Instance* instance) {
    CoPart* const child = required(instance).getChildCoPart(*this);
    instance->coPart().includeInRuntime(child);
    return Err::Success;
}

Err ChannelAccess::disengageInstance(Instance* instance) {
    required(instance).coPart().excludeFromRuntime();
    return Err::Success;
}

// Nothing happens if the source is not included or both have the same composition already, so
// repeated calls do not mark the scope dirty through a new link.
Err ChannelAccess::extendComposition(RuntimeCoPart& target, const RuntimeCoPart& source) {
    if (!source.isIncluded()) return Err::Success;
    const Composition& composition = required(source.getResourceComposition(*this));
    if (target.getResourceComposition(*this) != &composition) target.setResourceComposition(*this, source);
    return Err::Success;
}

// Shares only the data space. Each co-part keeps its composition and roster, and with them its own
// class maps. Both must be included and the source must have a data space; whatever the target's
// roster was linked to before is replaced.
Err ChannelAccess::_shareRoster(RuntimeCoPart& target, const RuntimeCoPart& source) {
    require(target.isIncluded() && source.isIncluded());
    const Composition& from = required(source.getResourceComposition(*this));
    const Composition& to = required(target.getResourceComposition(*this));
    require(&from != &to);
    const DataSpace& dataSpace = required(required(from.getRoster(*this)).getResourceDataSpace(*this));
    populateLink(required(to.getRoster(*this)).requiredOwner(), MuxLinkSeed::ResourceDataSpace,
                 dataSpace.requiredOwner());
    return Err::Success;
}

// Can be repeated: an existing data space is reused, and if it is engaged, `names` is ignored.
// Success is judged by the state afterwards, since engaging may fail without an exception.
Err ChannelAccess::engageCaching(Roster* roster, const Arr<AString>* names) {
    DataSpace* dataSpace = required(roster).getResourceDataSpace(*this);
    if (!dataSpace) dataSpace = roster->createCountedDataSpace(*this);
    CompactDataSpace& compact = required(dynamic_cast<CompactDataSpace*>(dataSpace));
    if (!compact.isCachingEngaged()) compact.engageCaching(names);
    return compact.isCachingEngaged() ? Err::Success : Err::Failure;
}

bool ChannelAccess::isCachingEngaged(Roster* roster) {
    // Only follows the link and, unlike engageCaching, creates nothing. A null roster counts as
    // not engaged.
    const auto* const compact =
        roster ? linked<CompactDataSpace>(*roster, MuxLinkSeed::ResourceDataSpace) : nullptr;
    return compact && compact->isCachingEngaged();
}

Instance* ChannelAccess::getRootInstanceFrom(const Pickler* pickler) const {
    const auto* const root = linked<Composition>(required(pickler), MuxLinkSeed::RootComposition);
    return linked<Instance>(required(root), MuxLinkSeed::RootInstance);
}

// Only the session-wide set is locked, and only while the operation runs. The result is passed on
// with its exact type, so that insertMuxOwner can return a reference into the set.
template <class Operation>
decltype(auto) ChannelAccess::withOwnerSet(bool sessionWide, Operation operation) const {
    if (!sessionWide) return operation(required(homeChannel()).m_owners);
    ManageMultiplexing& manager = manageMultiplexing();
    const std::lock_guard lock(manager.m_sessionLock);
    return operation(manager.m_sessionWideOwners);
}

MuxOwner& ChannelAccess::insertMuxOwner(bool sessionWide) {
    const Int64 unique = MuxOwner::drawUnique();
    return withOwnerSet(sessionWide, [&](MuxOwnerSet& owners) -> MuxOwner& {
        // The number serves twice, as the key and as the argument that the owner is constructed
        // from.
        return owners.try_emplace(unique, unique).first->second;
    });
}

// Searches one set only, so a wrong `sessionWide` yields null even if the owner exists.
MuxOwner* ChannelAccess::lookupMuxObject(bool sessionWide, Int64 unique) const {
    return withOwnerSet(sessionWide, [&](MuxOwnerSet& owners) {
        const auto found = owners.find(unique);
        return found == owners.end() ? nullptr : &found->second;
    });
}

Instance* ChannelAccess::lookupInstance(Int64 unique) const {
    const MuxOwner* const owner =
        lookupMuxObject(MuxTypeSeeder<Instance>::instance().isSessionWide(), unique);
    // The number may belong to an object of another kind, which gives null as well.
    return owner ? dynamic_cast<Instance*>(owner->object()) : nullptr;
}

void ChannelAccess::eraseOwners(const std::vector<MuxOwner*>& owners) {
    // Destructors open accesses and look up owners, so they run after the lock is released.
    MuxOwnerSet unhooked;
    for (const bool sessionWide : {true, false})
        withOwnerSet(sessionWide, [&](MuxOwnerSet& set) {
            // Both sets are tried for each owner. Where it is missing, extract() returns an empty
            // node, and inserting that does nothing. Nodes move without being copied, so an owner
            // found in the first pass can still be asked for its number in the second.
            for (const MuxOwner* const owner : owners) unhooked.insert(set.extract(owner->unique()));
        });
    releaseAll(unhooked); // while all owners still exist
}

} // namespace Mux
