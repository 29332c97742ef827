// The facade through which the application talks to the cloud-collaboration client without depending on it.
// Without a valid client, or when the client throws ExternalApplicationException, a request writes a comment
// into the journal and returns its default or null. Main thread only.
//
//     Quennet::addAnalyticsData(QuennetFacetConstants::elementCount, "1200");
//     {
//         const QuennetAnalyticsUIScope timed("Synchronize"); // sends the data, with its duration, when it ends
//         synchronize();
//     }
//     Quennet::clearAnalyticsData();
#pragma once

#include "Bedrock/Cloud/Collaboration/IQuennetClient.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Interface/CloudEnums.h"

class Quennet {
public:
    // Takes the client out of `client`. Throws InvalidOperationException, and leaves it with the caller, if
    // one is registered already. A client that is still registered when the managers exit is unregistered
    // then.
    static void registerClient(Owner<IQuennetClient>& client);
    // Destroys the client, as soon as a call into it has returned. One whose interface is no longer valid is
    // only forgotten, because its module is gone.
    static void unregisterClient();

    // These pass their arguments to the client. The caller owns a response.
    static bool isEnabled(AString, AString, AString, bool defaultValue);
    static GetBimHubsResponse* getHubs();
    static OstinRpcReadAllPermissionsUpdatesResponse*
    readAllPermissionsUpdates(GUIDvalue, GUIDvalue, int, int, int, AString, bool, GUIDvalue, GUIDvalue);

    // Sets a facet of the pending data. Throws ArgumentOutOfRangeException for a key without a name.
    static void addAnalyticsData(QuennetFacetConstants::Enum key, AString value);
    static bool analyticsInProgress(); // whether there is pending data
    static void clearAnalyticsData();
    // Send `analytics`, or the pending data. With `clear` the pending data is emptied whatever the outcome.
    static void logAnalyticsRequest(vmk::Map<AString, AString> analytics, bool clear);
    static void logAnalyticsRequest(bool clear);

private:
    static void registerClient_(Owner<IQuennetClient>& client);
};
