// The one child of a composition, which says where its data is kept. Several rosters may share a data space.
#pragma once

#include "Bedrock/Mux/Objects/MuxObject.h"

namespace Mux {

class DataSpace;

class Roster : public MuxObject {
public:
    DataSpace* getResourceDataSpace(ChannelAccess& access) const; // null if it has none
    // The new data space replaces the former, which the sweep erases unless another roster uses it.
    DataSpace* createCountedDataSpace(ChannelAccess& access) const;
};

} // namespace Mux
