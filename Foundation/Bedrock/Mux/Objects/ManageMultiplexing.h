// Keeps the main channel, the owners that all channels share, and each thread's state. Callers use a
// Mux::ChannelAccess rather than the manager.
#pragma once

#include "Bedrock/Mux/Objects/MuxOwner.h"
#include "Bedrock/Tasks/Threads/MultiThreadedService.h"

#include <memory>
#include <mutex>

class BroadcastHeartbeat;
class BroadcastManagerStateChange;
class BroadcastType;
class ExceptionPropagation;

namespace Mux {
class Channel;
class Reconciliation;
} // namespace Mux

struct MultiplexingState {
    std::shared_ptr<ExceptionPropagation> exceptions; // the main channel's, if that existed first
    Mux::Reconciliation* reconciliation = nullptr;    // while a ChannelAccess is open
};

class ManageMultiplexing : public Published<ManageMultiplexing, MultiThreadedService<MultiplexingState>> {
public:
    ManageMultiplexing() { configure(Tasking::OptInEnum(1)); }
    ~ManageMultiplexing() override;
    static void establishPrecursors();
    const char* getManagerName() const override { return "ManageMultiplexing"; }

    Owner<MultiplexingState> createLocal() override;
    // On the main thread, the main channel and all that it holds go first.
    void clearLocal() override;
    // Forgets the thread's recorded exceptions when multi-threaded work begins.
    void processTransition(const Tasking::Transition& transition, void* local) override;

    // Neither creates the manager or a state.
    static MultiplexingState* stateIfExists();
    static void onTerminateProgram(); // forgets the thread's recorded exceptions

    // Null until ChannelAccess::makeAHomeInCurrentThread. Any thread may ask.
    Mux::Channel* mainChannel() const { return m_mainChannel; }

private:
    friend class Mux::ChannelAccess;

    static unsigned processRestrictedCleanup(BroadcastType& broadcast);
    unsigned processBroadcastHeartbeat(BroadcastHeartbeat&) { return 0; }
    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& change);
    // Sweeps away all that the channel holds, then deletes it. No access may be open on the thread.
    void destroyMainChannel();

    std::atomic<Mux::Channel*> m_mainChannel = nullptr; // owned
    std::mutex m_sessionLock;
    Mux::MuxOwnerSet m_sessionWideOwners;
};

ManageMultiplexing& manageMultiplexing();
