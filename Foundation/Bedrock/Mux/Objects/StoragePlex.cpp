#include "Bedrock/Mux/Objects/StoragePlex.h"

#include "Bedrock/Mux/Objects/MuxOwner.h"

Err Mux::StoragePlex::onMuxAttach(ChannelAccess&) {
    requiredOwner().layOutSlots(m_slotCount);
    return Err::Success;
}
