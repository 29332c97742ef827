// Lists the instances of a channel by template slot. The application derives from it to say how many there
// are.
#pragma once

#include "Bedrock/Mux/Objects/MuxObject.h"

namespace Mux {

class StoragePlex : public MuxObject {
public:
    Err onMuxAttach(ChannelAccess& access); // lays out the slots

protected:
    explicit StoragePlex(UINT slotCount) : m_slotCount(slotCount) {} // at most 255

private:
    UINT m_slotCount;
};

} // namespace Mux
