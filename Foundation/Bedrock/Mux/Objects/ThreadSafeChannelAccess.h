// Reads the objects of a home channel. It takes no lock and opens no scope, so any thread may make one while
// no thread changes the channel. ChannelAccess.h has the whole picture.
#pragma once

#include "Bedrock/Mux/Objects/MuxOwner.h"

#include <functional>

namespace Mux {

class Channel;
class ChannelSwitchingTask;
class DataPlex;
class Instance;
class StoragePlex;

enum VisitingContinuation { StopVisiting = 0, ContinueVisiting = 1 };

class ThreadSafeChannelAccess {
public:
    // The home is the task's channel, or without a task the main channel.
    explicit ThreadSafeChannelAccess(const ChannelSwitchingTask* task = nullptr);
    ThreadSafeChannelAccess(const ThreadSafeChannelAccess&) = default;
    ThreadSafeChannelAccess& operator=(const ThreadSafeChannelAccess&) = default;
    virtual ~ThreadSafeChannelAccess() noexcept(false) {}

    // Null before a home is made. For the others that is a fatal diagnostic.
    Channel* homeChannel() const { return m_homeChannel; }
    MuxOwner* homeChannelMuxOwner() const;
    DataPlex* homeDataPlex() const;
    MuxOwner* homeDataPlexMuxOwner() const;
    StoragePlex* homeStoragePlex() const;
    MuxOwner* homeStoragePlexMuxOwner() const;

    // 0 for null, and for an object without an owner.
    static Int64 obtainUnique(const MuxObject* object);

    // Visits the instances that the last sweep listed in the slot, which must exist.
    VisitingContinuation
    visitInstancesInOneTemplateSlot(UINT slot,
                                    const std::function<VisitingContinuation(const Instance&)>& visit) const;

    // --- For the types of the graph. A seed that the owner does not have is a fatal diagnostic.

    // Sets a link without asking for a sweep. Returns the target's object.
    MuxObject* cacheLink(MuxOwner& owner, MuxLinkSeed seed, const MuxOwner& target) const;
    MuxObject* _getLinkedMuxObject(const MuxOwner& owner, MuxLinkSeed seed) const; // null if unset
    // Any other number of children than one is a fatal diagnostic.
    MuxObject* _getSingularMuxChild(const MuxOwner& owner, MuxListSeed seed) const;
    VisitingContinuation
    _visitObjectsInSlot(const MuxOwner& owner, UINT slot,
                        const std::function<VisitingContinuation(const MuxOwner&)>& visit) const;
    void _changeOccupied(MuxOwner& owner, bool occupied) const { owner.setOccupied(occupied); }
    void _changeTemplateSlot(MuxOwner& owner, UINT slot) const { owner.setTemplateSlot(slot); }

    // Both return null for an object of another type.
    template <class T> T* linked(const MuxObject& source, MuxLinkSeed seed) const {
        return dynamic_cast<T*>(_getLinkedMuxObject(source.requiredOwner(), seed));
    }
    template <class T> T* singularChild(const MuxObject& parent, MuxListSeed seed) const {
        return dynamic_cast<T*>(_getSingularMuxChild(parent.requiredOwner(), seed));
    }

private:
    Channel* m_homeChannel;
};

} // namespace Mux
