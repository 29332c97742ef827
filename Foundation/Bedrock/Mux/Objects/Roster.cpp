#include "Bedrock/Mux/Objects/Roster.h"

#include "Bedrock/Mux/Objects/ChannelAccess.h"
#include "Bedrock/Mux/Objects/DataPlex.h"
#include "Bedrock/Mux/Objects/DataSpace.h"

namespace Mux {

DataSpace* Roster::getResourceDataSpace(ChannelAccess& access) const {
    return access.linked<DataSpace>(*this, MuxLinkSeed::ResourceDataSpace);
}

DataSpace* Roster::createCountedDataSpace(ChannelAccess& access) const {
    return required(access.homeDataPlex()).makeCountedDataSpace(access, *this);
}

} // namespace Mux
