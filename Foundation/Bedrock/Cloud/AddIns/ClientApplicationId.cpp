#include "Bedrock/Cloud/AddIns/ClientApplicationId.h"

#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/Journal/Records/JournalData.h"
#include "Platform/Base/NeverDestroyed.h"

namespace {

constexpr char invalidIdMessage[] = "This ClientApplicationId is not valid.";

// Folder names depend on it from the library's first initialiser to its last destructor.
ClientApplicationId& activeId() {
    static NeverDestroyed<ClientApplicationId> id(ClientApplicationId::getOstinApplicationId());
    return *id;
}

void noteActiveId(const char* format) {
    const AString comment =
        AString().format(format, activeId().getGUID().asAString(), activeId().getClientApplicationName());
    JournalData::fyiComment(comment, /*timeStamped=*/false, /*bare=*/false);
}

} // namespace

ClientApplicationId::ClientApplicationId(const GUIDvalue& id, const AString& name, const AString& vendorId)
    : m_id(id), m_name(name), m_vendorId(vendorId) {
    CHECK_STATE(isValid(), invalidIdMessage);
}

ClientApplicationId::ClientApplicationId(const GUIDvalue& id, const AString& name, const AString& vendorId,
                                         const AString& version)
    : m_id(id), m_version(version), m_name(name), m_vendorId(vendorId) {
    CHECK_STATE(isValid(), invalidIdMessage);
}

UpdaterId ClientApplicationId::createUpdaterId(const ClientApplicationId& clientId, const GUIDvalue& val) {
    CHECK_ARGUMENT(clientId.isValid(), clientId, "clientId is not valid.");
    CHECK_ARGUMENT(isActiveClientApplication(clientId), clientId,
                   "ClientApplicationId does not represent the currently active client application.");
    CHECK_ARGUMENT(isGUIDValid(val), val, "GUIDvalue is not valid.");
    return UpdaterId(AddInId(clientId.m_id), val);
}

ClientApplicationId ClientApplicationId::getOstinApplicationId() {
    return ClientApplicationId(ostinApplicationGUID, u"OstinApplication", u"crvn");
}

ClientApplicationId ClientApplicationId::getActiveClientApplicationId() { return activeId(); }

bool ClientApplicationId::isActiveClientApplication(const ClientApplicationId& clientId) {
    return clientId == activeId();
}

void ClientApplicationId::setActiveClientApplicationId(const ClientApplicationId& clientId) {
    activeId() = clientId;
    noteActiveId("UI-less client application activated! Id=%s, Name=%s");
}

void ClientApplicationId::resetActiveClientApplicationId() {
    noteActiveId("UI-less client application deactivated! Id=%s, Name=%s");
    activeId() = getOstinApplicationId();
}
