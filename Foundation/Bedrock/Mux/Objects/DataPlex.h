// The one child of a channel: the parent of its storage plex, compositions, data spaces and shared co-parts.
#pragma once

#include "Bedrock/Mux/Objects/MuxObject.h"

namespace Mux {

class DataSpace;
class Roster;

class DataPlex : public MuxObject {
public:
    Err onMuxAttach(ChannelAccess& access); // makes its storage plex
    // Makes a data space that replaces the roster's. It lives for as long as any roster uses it.
    DataSpace* makeCountedDataSpace(ChannelAccess& access, const Roster& roster) const;
};

} // namespace Mux
