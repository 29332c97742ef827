#include "Bedrock/Cloud/AddIns/UpdaterId.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Cloud/AddIns/ClientApplicationId.h"
#include "Bedrock/Interface/PublicFrame.h"

BEDROCK_DEFINE_PERSISTENT(UpdaterId, .schema = 1) {
    DD_ENTRY(m_addInId);
    DD_ENTRY(m_value);
}

UpdaterId::UpdaterId(const AddInId& addInId, const GUIDvalue& value) : m_addInId(addInId), m_value(value) {
    CHECK_ARGUMENT(addInId.isValid(), addInId, "addInId is not valid.");
}

bool UpdaterId::doesBelongTo(const ClientApplicationId& clientId) const {
    return m_addInId.getGUID() == clientId.getGUID();
}
