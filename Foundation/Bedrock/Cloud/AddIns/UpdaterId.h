// Identifies an updater that an add-in or a client application registers.
#pragma once

#include "Bedrock/Cloud/AddIns/AddInId.h"

class ClientApplicationId;

// The GUID of an updater that belongs to the product itself.
struct UpdaterIdHelper_DoNotUse {
    GUID value;
};

class UpdaterId {
public:
    BEDROCK_PERSISTENT_VALUE(UpdaterId)

    UpdaterId() = default;
    // Throws ArgumentException if `addInId` is not valid.
    UpdaterId(const AddInId& addInId, const GUIDvalue& value);
    UpdaterId(const UpdaterIdHelper_DoNotUse& helper)
        : m_addInId(ostinApplicationGUID), m_value(helper.value) {}
    Owner<UpdaterId> copy() const { return makeOwner<UpdaterId>(*this); }

    AddInId getAddInId() const { return m_addInId; }
    const GUIDvalue& getGUID() const { return m_value; }
    const GUIDvalue& getValue() const { return m_value; }
    bool isValid() const { return m_addInId.isValid() && !m_value.isNull(); }
    bool doesBelongTo(const AddInId& addInId) const { return m_addInId == addInId; }
    bool doesBelongTo(const ClientApplicationId& clientId) const;

    friend bool operator==(const UpdaterId&, const UpdaterId&) = default;
    friend bool operator<(const UpdaterId& a, const UpdaterId& b) {
        return a.m_addInId == b.m_addInId ? a.m_value < b.m_value : a.m_addInId < b.m_addInId;
    }

private:
    AddInId m_addInId;
    GUIDvalue m_value;
};
