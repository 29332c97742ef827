#include "Bedrock/Mux/Objects/ManageMultiplexing.h"

#include "Bedrock/Diagnostics/Crashes/CrashBroadcasts.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Mux/Objects/Channel.h"
#include "Bedrock/Mux/Objects/ChannelAccess.h"
#include "Bedrock/Tasks/Pool/ExceptionPropagation.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"
#include "Platform/Base/IgnoreFailure.h"

ManageMultiplexing& manageMultiplexing() { return ManageMultiplexing::singleton(); }

void ManageMultiplexing::establishPrecursors() {
    tasking();
    static constinit std::once_flag added;
    std::call_once(added, BroadcastType::addCallee, RestrictedCleanup::s_name, processRestrictedCleanup);
    BroadcastType::addReceiver<&ManageMultiplexing::processBroadcastHeartbeat>();
    BroadcastType::addReceiver<&ManageMultiplexing::processBroadcastManagerStateChange>();
    Mux::layOutTypeGraph();
}

ManageMultiplexing::~ManageMultiplexing() {
    releaseAll(m_sessionWideOwners);
    delete m_mainChannel.exchange(nullptr);
}

Owner<MultiplexingState> ManageMultiplexing::createLocal() {
    const Mux::Channel* const channel = m_mainChannel;
    return Owner(new MultiplexingState{channel ? channel->ep() : std::make_shared<ExceptionPropagation>()});
}

void ManageMultiplexing::clearLocal() {
    const MultiplexingState* const state = stateIfExists();
    // If the process ends inside an access, or the sweep fails, the destructor takes what is left.
    if (state && !state->reconciliation && getMainThreadInfo().isInMainThread())
        ignoreFailure([this] { destroyMainChannel(); });
    MultiThreadedService::clearLocal();
}

void ManageMultiplexing::destroyMainChannel() {
    Mux::Channel* const channel = m_mainChannel;
    if (!channel) return;
    if (const Mux::MuxOwner* const owner = channel->selfOwner()) {
        Mux::ChannelAccess access;
        access.scope().markDirty();
        // There is none if the channel was abandoned before, or could not be made whole.
        for (Mux::MuxOwner* const dataPlex : owner->list(Mux::MuxListSeed::DataPlexInChannel).children())
            dataPlex->setOccupied(false);
    }
    delete m_mainChannel.exchange(nullptr);
}

MultiplexingState* ManageMultiplexing::stateIfExists() {
    const ManageMultiplexing* const manager = singletonIfExists();
    return manager ? static_cast<MultiplexingState*>(manager->getThreadLocal()) : nullptr;
}

void ManageMultiplexing::onTerminateProgram() {
    if (const MultiplexingState* const state = stateIfExists()) state->exceptions->clearExceptions();
}

void ManageMultiplexing::processTransition(const Tasking::Transition& transition, void*) {
    if (transition.kind() != Tasking::TransitionKind::MultiThreaded ||
        transition.direction() != Tasking::EnterOrLeave::Enter)
        return;
    if (const MultiplexingState* const state = stateIfExists()) state->exceptions->clearExceptions();
}

unsigned ManageMultiplexing::processRestrictedCleanup(BroadcastType& broadcast) {
    const MultiplexingState* const state = stateIfExists();
    if (!state) return 0;
    auto& cleanup = static_cast<RestrictedCleanup&>(broadcast);
    const bool wasConsumed = cleanup.consumed;
    state->exceptions->consumeStructuredException(cleanup);
    // A thread whose crash is consumed never runs again, so whoever waits for it would wait for ever. The
    // crash takes the ordinary path.
    cleanup.consumed = wasConsumed;
    return broadcast.accepted(singletonIfExists(), 1);
}

unsigned ManageMultiplexing::processBroadcastManagerStateChange(BroadcastManagerStateChange& change) {
    return change.state() == ManagerState::InitManagers;
}
