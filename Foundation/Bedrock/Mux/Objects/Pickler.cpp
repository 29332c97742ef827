#include "Bedrock/Mux/Objects/Pickler.h"

#include "Bedrock/Mux/Objects/ChannelAccess.h"
#include "Bedrock/Mux/Objects/Composition.h"
#include "Bedrock/Mux/Objects/Roster.h"

namespace Mux {

Err Pickler::refreshRootLink(ChannelAccess& access, const Composition* root) {
    access.cacheLink(requiredOwner(), MuxLinkSeed::RootComposition, required(root).requiredOwner());
    return Err::Success;
}

Composition* Pickler::getRootComposition(ChannelAccess& access) const {
    return access.linked<Composition>(*this, MuxLinkSeed::RootComposition);
}

Roster* Pickler::getRoster(ChannelAccess& access) const {
    const Composition* const root = getRootComposition(access);
    return root ? access.singularChild<Roster>(*root, MuxListSeed::RosterInComposition) : nullptr;
}

} // namespace Mux
