/*
 * Starts a channel with cleared exceptions, gives it a data plex when it is attached, and releases
 * its owners at the end.
 */
#include "Bedrock/Mux/Objects/Channel.h"

#include "Bedrock/Mux/Objects/ChannelAccess.h"
#include "Bedrock/Mux/Objects/DataPlex.h"
#include "Bedrock/Mux/Objects/ManageMultiplexing.h"
#include "Bedrock/Tasks/Pool/ExceptionPropagation.h"

namespace Mux {

Channel::Channel() {
    const MultiplexingState* const state = ManageMultiplexing::stateIfExists();
    m_exceptions = state ? state->exceptions : std::make_shared<ExceptionPropagation>();
    m_exceptions->clearExceptions();
}

Channel::~Channel() {
    // The set also holds the channel's own owner. It must let go of the channel first, or clearing
    // the set would delete the channel a second time.
    if (MuxOwner* const owner = selfOwner()) static_cast<void>(owner->release().relinquish());
    m_owners.clear();
    m_exceptions->clearExceptions();
}

Err Channel::onMuxAttach(ChannelAccess& access) {
    DataPlex& dataPlex = access.makeObject<DataPlex>(SubType::DataPlex);
    dataPlex.onMuxAttach(access);
    access.populateLink(dataPlex.requiredOwner(), MuxLinkSeed::DataPlexInChannel, requiredOwner());
    return Err::Success;
}

} // namespace Mux
