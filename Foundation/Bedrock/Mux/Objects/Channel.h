// The root of a graph of multiplexed objects. It keeps the owners of all that are not session-wide.
#pragma once

#include "Bedrock/Mux/Objects/MuxOwner.h"

#include <memory>

class ExceptionPropagation;

namespace Mux {

class Channel : public MuxObject {
public:
    // Shares the exception propagation of the calling thread's state, if there is one, and clears it.
    Channel();
    ~Channel() override;

    Err onMuxAttach(ChannelAccess& access); // makes its data plex
    const std::shared_ptr<ExceptionPropagation>& ep() const { return m_exceptions; }

private:
    friend class ChannelAccess;
    friend class MuxSweeper;

    MuxOwnerSet m_owners; // its own among them
    std::shared_ptr<ExceptionPropagation> m_exceptions;
    std::vector<MuxOwner*>
        m_unlisted; // new or doomed owners, which the sweeper cannot reach through the lists
    UInt64 m_walkCount = 0;
};

} // namespace Mux
