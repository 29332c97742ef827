#include "Bedrock/Mux/Objects/Composition.h"

#include "Bedrock/Mux/Objects/ChannelAccess.h"
#include "Bedrock/Mux/Objects/CoPart.h"
#include "Bedrock/Mux/Objects/Roster.h"

namespace Mux {

Err Composition::makeRoster(ChannelAccess& access) {
    const Roster& roster = access.makeObject<Roster>(SubType::Roster);
    access.populateLink(roster.requiredOwner(), MuxLinkSeed::RosterInComposition, requiredOwner());
    return Err::Success;
}

Err Composition::refreshRootLink(ChannelAccess& access, const Composition* root) {
    Pickler::refreshRootLink(access, root);
    for (const MuxOwner* const user : requiredOwner().list(MuxListSeed::ResourceComposition).children())
        required(dynamic_cast<CoPart*>(user->object())).refreshRootLink(access, root);
    return Err::Success;
}

} // namespace Mux
