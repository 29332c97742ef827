#include "Bedrock/Mux/Objects/Instance.h"

#include "Bedrock/Mux/Objects/ChannelAccess.h"
#include "Bedrock/Mux/Objects/Composition.h"
#include "Bedrock/Mux/Objects/CoPart.h"

namespace Mux {

Err Instance::onMuxAttach(ChannelAccess& access) {
    CoPart& child = access.makeObject<CoPart>(SubType::InstanceCoPart);
    child.onMuxAttach(access, nullptr);
    if (selfOwner()) access.populateLink(child.requiredOwner(), MuxLinkSeed::CoPartInInstance, *selfOwner());
    return Err::Success;
}

Err Instance::refreshCachedLinks(ChannelAccess& access) {
    access.cacheLink(required(getAssociatedComposition(access)).requiredOwner(), MuxLinkSeed::RootInstance,
                     requiredOwner());
    return Err::Success;
}

CoPart* Instance::getChildCoPart(ChannelAccess& access) const {
    return access.singularChild<CoPart>(*this, MuxListSeed::CoPartInInstance);
}

Composition* Instance::getAssociatedComposition(ChannelAccess& access) const {
    return required(getChildCoPart(access)).getResourceComposition(access);
}

} // namespace Mux
