#include "Bedrock/Mux/Objects/CoPart.h"

#include "Bedrock/Mux/Objects/ChannelAccess.h"
#include "Bedrock/Mux/Objects/Composition.h"
#include "Bedrock/Mux/Objects/Instance.h"

namespace Mux {

Err CoPart::onMuxAttach(ChannelAccess& access, Composition* resource) {
    if (!resource) {
        const MuxOwner& dataPlex = *access.homeDataPlexMuxOwner();
        resource = &access.makeObject<Composition>(SubType::Composition);
        resource->makeRoster(access);
        access.populateLink(resource->requiredOwner(), MuxLinkSeed::CompositionInDataPlex, dataPlex);
    }
    access.populateLink(requiredOwner(), MuxLinkSeed::ResourceComposition, resource->requiredOwner());
    return Err::Success;
}

Instance* CoPart::getParentInstance(ChannelAccess& access) const {
    return access.linked<Instance>(*this, MuxLinkSeed::CoPartInInstance);
}

Composition* CoPart::getResourceComposition(ChannelAccess& access) const {
    return access.linked<Composition>(*this, MuxLinkSeed::ResourceComposition);
}

Instance* CoPart::getRootInstance(ChannelAccess& access) const {
    const Composition* const composition = getResourceComposition(access);
    return composition ? access.linked<Instance>(*composition, MuxLinkSeed::RootInstance) : nullptr;
}

} // namespace Mux
