/*
 * Prints the host id and the link id; one that does not apply shows as -1.
 */
#include "Bedrock/Core/Values/HostOrLinkElementId.h"

#include "Bedrock/Diagnostics/Reports/ADumpContext.h"

void HostOrLinkElementId::dump(ADumpContext& dc) const {
    dc.printf("HostOrLinkElementId : hostId=%d, linkId=%d\n", getHostElementId().asInteger(),
              getLinkInstanceId().asInteger());
}
