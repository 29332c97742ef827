#include "Bedrock/Mux/Objects/DataPlex.h"

#include "Bedrock/Mux/Objects/ChannelAccess.h"
#include "Bedrock/Mux/Objects/DataSpace.h"
#include "Bedrock/Mux/Objects/Roster.h"
#include "Bedrock/Mux/Objects/StoragePlex.h"

namespace Mux {

Err DataPlex::onMuxAttach(ChannelAccess& access) {
    StoragePlex& storagePlex = access.makeObject<StoragePlex>(SubType::StoragePlex);
    storagePlex.onMuxAttach(access);
    access.populateLink(storagePlex.requiredOwner(), MuxLinkSeed::StoragePlexInDataPlex, requiredOwner());
    return Err::Success;
}

DataSpace* DataPlex::makeCountedDataSpace(ChannelAccess& access, const Roster& roster) const {
    DataSpace& dataSpace = access.makeObject<DataSpace>(SubType::DataSpace);
    access.populateLink(roster.requiredOwner(), MuxLinkSeed::ResourceDataSpace, dataSpace.requiredOwner());
    access.populateLink(dataSpace.requiredOwner(), MuxLinkSeed::DataSpaceInDataPlex, requiredOwner());
    return &dataSpace;
}

} // namespace Mux
