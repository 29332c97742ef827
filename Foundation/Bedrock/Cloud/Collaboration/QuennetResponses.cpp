#include "Bedrock/Cloud/Collaboration/QuennetResponses.h"

#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Interface/PublicFrame.h"

BEDROCK_DEFINE_RUNTIME_CLASS(BimResponse);
BEDROCK_DEFINE_RUNTIME_CLASS(GetBimHubsResponse);

BimResponse::BimResponse(BimResponseCode::Enum responseCode) : m_responseCode(responseCode) {
    CHECK_ENUM(responseCode);
}

OstinRpcReadAllPermissionsUpdatesResponse::OstinRpcReadAllPermissionsUpdatesResponse(
    GUIDvalue permissionsIdentityGuid, int transactionId, AString updates,
    OstinRpcStatusResponse* statusResponse)
    : m_permissionsIdentityGuid(permissionsIdentityGuid), m_transactionId(transactionId),
      m_updates(std::move(updates)), m_statusResponse(statusResponse) {
    CHECK_POINTER(statusResponse);
}

OstinRpcReadAllPermissionsUpdatesResponse&
OstinRpcReadAllPermissionsUpdatesResponse::operator=(const OstinRpcReadAllPermissionsUpdatesResponse& other) {
    if (this == &other) return *this;
    m_copiedStatusResponse = makeOwner<OstinRpcStatusResponse>(*other.m_statusResponse);
    m_statusResponse = m_copiedStatusResponse.get();
    m_permissionsIdentityGuid = other.m_permissionsIdentityGuid;
    m_transactionId = other.m_transactionId;
    m_updates = other.m_updates;
    return *this;
}
