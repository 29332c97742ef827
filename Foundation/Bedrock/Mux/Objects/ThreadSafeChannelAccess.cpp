/*
 * Finds the objects of a home channel by walking down from the channel, and reads the links and
 * lists of their owners. The channel pointer is fixed at construction; the data plex and the
 * storage plex are looked up again on every call, each as the single child of the object above it.
 * An absent object on that path ends in the fatal diagnostic of `required`.
 */
#include "Bedrock/Mux/Objects/ThreadSafeChannelAccess.h"

#include "Bedrock/Mux/Objects/Channel.h"
#include "Bedrock/Mux/Objects/DataPlex.h"
#include "Bedrock/Mux/Objects/Instance.h"
#include "Bedrock/Mux/Objects/ManageMultiplexing.h"
#include "Bedrock/Mux/Objects/StoragePlex.h"
#include "Bedrock/Tasks/Parallel/ChannelSwitchingTask.h"

namespace Mux {

// A task without a channel gives a null home; there is no fallback to the main channel. A home
// that is made later is not noticed either.
ThreadSafeChannelAccess::ThreadSafeChannelAccess(const ChannelSwitchingTask* task)
    : m_homeChannel(task ? task->homeChannel() : manageMultiplexing().mainChannel()) {}

MuxOwner* ThreadSafeChannelAccess::homeChannelMuxOwner() const { return required(m_homeChannel).selfOwner(); }

DataPlex* ThreadSafeChannelAccess::homeDataPlex() const {
    return singularChild<DataPlex>(required(m_homeChannel), MuxListSeed::DataPlexInChannel);
}

MuxOwner* ThreadSafeChannelAccess::homeDataPlexMuxOwner() const {
    return required(homeDataPlex()).selfOwner();
}

// Goes through two lists, from the channel to the data plex and from there to the storage plex.
StoragePlex* ThreadSafeChannelAccess::homeStoragePlex() const {
    return singularChild<StoragePlex>(required(homeDataPlex()), MuxListSeed::StoragePlexInDataPlex);
}

MuxOwner* ThreadSafeChannelAccess::homeStoragePlexMuxOwner() const {
    return required(homeStoragePlex()).selfOwner();
}

Int64 ThreadSafeChannelAccess::obtainUnique(const MuxObject* object) {
    return object && object->selfOwner() ? object->selfOwner()->unique() : 0;
}

MuxObject* ThreadSafeChannelAccess::cacheLink(MuxOwner& owner, MuxLinkSeed seed,
                                              const MuxOwner& target) const {
    owner.setLink(seed, target);
    return target.object();
}

// Null has two causes: the link is unset, or its target no longer holds an object.
MuxObject* ThreadSafeChannelAccess::_getLinkedMuxObject(const MuxOwner& owner, MuxLinkSeed seed) const {
    const MuxOwner* const target = owner.linkTarget(seed);
    return target ? target->object() : nullptr;
}

// The size is checked first, because an empty list has no element 0 and a longer one would make
// the choice arbitrary.
MuxObject* ThreadSafeChannelAccess::_getSingularMuxChild(const MuxOwner& owner, MuxListSeed seed) const {
    const Arr<MuxOwner*>& children = owner.list(seed).children();
    require(children.size() == 1);
    return children[0]->object();
}

VisitingContinuation ThreadSafeChannelAccess::_visitObjectsInSlot(
    const MuxOwner& owner, UINT slot,
    const std::function<VisitingContinuation(const MuxOwner&)>& visit) const {
    // By index: a visitor that opens the thread's outermost access may have the list rebuilt.
    const MuxList& list = owner.slottedList(slot);
    // The size is read again at each step, so the loop also ends correctly if a visit has made the
    // list shorter.
    for (int i = 0; i < list.children().size(); ++i)
        if (visit(*list.children()[i]) == StopVisiting) return StopVisiting;
    return ContinueVisiting;
}

// An owner can stay listed after its object is gone, until a sweep rebuilds the list. Such an
// entry is passed over without ending the visit. An empty slot gives ContinueVisiting.
VisitingContinuation ThreadSafeChannelAccess::visitInstancesInOneTemplateSlot(
    UINT slot, const std::function<VisitingContinuation(const Instance&)>& visit) const {
    return _visitObjectsInSlot(*homeStoragePlexMuxOwner(), slot, [&](const MuxOwner& owner) {
        const auto* const instance = dynamic_cast<const Instance*>(owner.object()); // null once disposed of
        return instance ? visit(*instance) : ContinueVisiting;
    });
}

} // namespace Mux
