// The records that the cloud-collaboration client returns. Each `__cloneForAPIOnly` returns a heap copy that
// the caller owns.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Values/GUIDvalue.h"
#include "Bedrock/Interface/CloudEnums.h"

class BimHub {
public:
    BimHub(const AString& rawJsonApiData, const AString& name, const AString& id)
        : m_name(name), m_id(id), m_rawJsonApiData(rawJsonApiData) {}
    BimHub* __cloneForAPIOnly() const { return new BimHub(*this); }

    AString getName() const { return m_name; }
    AString getId() const { return m_id; }
    AString getRawJsonApiData() const { return m_rawJsonApiData; }

private:
    AString m_name;
    AString m_id;
    AString m_rawJsonApiData;
};

class BimResponse : public AObject {
public:
    BEDROCK_RUNTIME_CLASS(BimResponse, AObject)

    // Throws ArgumentOutOfRangeException for a code without a name.
    explicit BimResponse(BimResponseCode::Enum responseCode);
    virtual BimResponse* __cloneForAPIOnly() const { return new BimResponse(*this); }

    BimResponseCode::Enum getResponseCode() const { return m_responseCode; }

private:
    BimResponseCode::Enum m_responseCode;
};

class GetBimHubsResponse : public BimResponse {
public:
    BEDROCK_RUNTIME_CLASS(GetBimHubsResponse, BimResponse)

    GetBimHubsResponse(BimResponseCode::Enum responseCode, Arr<BimHub> hubs)
        : BimResponse(responseCode), m_hubs(std::move(hubs)) {}
    BimResponse* __cloneForAPIOnly() const override { return new GetBimHubsResponse(*this); }

    Arr<BimHub> getHubs() const { return m_hubs; }

private:
    Arr<BimHub> m_hubs;
};

class OstinRpcStatusResponse {
public:
    OstinRpcStatusResponse(int statusCode, const AString& statusMessage, const AString& wcfFault)
        : m_statusCode(statusCode), m_statusMessage(statusMessage), m_wcfFault(wcfFault) {}
    OstinRpcStatusResponse* __cloneForAPIOnly() const { return new OstinRpcStatusResponse(*this); }

    int getStatusCode() const { return m_statusCode; }
    AString getStatusMessage() const { return m_statusMessage; }
    AString getWcfFault() const { return m_wcfFault; }

private:
    int m_statusCode;
    AString m_statusMessage;
    AString m_wcfFault;
};

class OstinRpcReadAllPermissionsUpdatesResponse {
public:
    // `statusResponse` stays the caller's and must outlive this record; a copy of the record owns a copy of
    // it. Throws ArgumentNullException if it is null.
    OstinRpcReadAllPermissionsUpdatesResponse(GUIDvalue permissionsIdentityGuid, int transactionId,
                                              AString updates, OstinRpcStatusResponse* statusResponse);
    OstinRpcReadAllPermissionsUpdatesResponse(const OstinRpcReadAllPermissionsUpdatesResponse& other) {
        *this = other;
    }
    OstinRpcReadAllPermissionsUpdatesResponse&
    operator=(const OstinRpcReadAllPermissionsUpdatesResponse& other);
    OstinRpcReadAllPermissionsUpdatesResponse* __cloneForAPIOnly() const {
        return new OstinRpcReadAllPermissionsUpdatesResponse(*this);
    }

    GUIDvalue getPermissionsIdentityGuid() const { return m_permissionsIdentityGuid; }
    int getTransactionId() const { return m_transactionId; }
    AString getUpdates() const { return m_updates; }
    OstinRpcStatusResponse* getStatusResponse() const { return m_statusResponse; }

private:
    GUIDvalue m_permissionsIdentityGuid;
    int m_transactionId = 0;
    AString m_updates;
    OstinRpcStatusResponse* m_statusResponse = nullptr;
    Owner<OstinRpcStatusResponse> m_copiedStatusResponse;
};
