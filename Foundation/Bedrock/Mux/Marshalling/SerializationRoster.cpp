/*
 * Narrows the roster's linked data space to a compact one, or yields null.
 */
#include "Bedrock/Mux/Marshalling/SerializationRoster.h"

#include "Bedrock/Mux/Compact/CompactDataSpace.h"

CompactDataSpace* Mux::SerializationRoster::compactDataSpace(ChannelAccess& access) const {
    return dynamic_cast<CompactDataSpace*>(getResourceDataSpace(access));
}
