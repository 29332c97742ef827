// The client of the cloud-collaboration service. Another module implements the four private operations and
// registers the object with `Quennet`. The client defines the meaning of the unnamed arguments. It reports a
// failure by throwing ExternalApplicationException, and returns responses as new objects that the caller
// owns.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Life/InterfaceBase.h"
#include "Bedrock/Core/Ownership/ReferenceableClass.h"
#include "Bedrock/Core/Values/GUIDvalue.h"

class GetBimHubsResponse;
class OstinRpcReadAllPermissionsUpdatesResponse;

class IQuennetClient : public ReferenceableClass, public InterfaceBase {
public:
    bool IsEnabled(AString, AString, AString, bool defaultValue);
    // `analytics` maps the texts of facets to their values.
    void logAnalyticsRequest(vmk::Map<AString, AString> analytics) const;
    GetBimHubsResponse* getHubs() const;
    OstinRpcReadAllPermissionsUpdatesResponse*
    readAllPermissionsUpdates(GUIDvalue, GUIDvalue, int, int, int, AString, bool, GUIDvalue, GUIDvalue) const;

protected:
    IQuennetClient() = default;

private:
    virtual bool IsEnabled_(AString, AString, AString, bool defaultValue) = 0;
    virtual void logAnalyticsRequest_(vmk::Map<AString, AString> analytics) const = 0;
    virtual GetBimHubsResponse* getHubs_() const = 0;
    virtual OstinRpcReadAllPermissionsUpdatesResponse* readAllPermissionsUpdates_(GUIDvalue, GUIDvalue, int,
                                                                                  int, int, AString, bool,
                                                                                  GUIDvalue,
                                                                                  GUIDvalue) const = 0;
};
