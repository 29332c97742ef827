// Identifies an application that drives the product without its user interface. One is active at a time;
// while no other is, that is the product itself. Ids are compared by their GUIDs alone.
#pragma once

#include "Bedrock/Cloud/AddIns/UpdaterId.h"

class ClientApplicationId {
public:
    ClientApplicationId() = default;
    // Both throw InvalidOperationException if `id` is null or `vendorId` is empty.
    ClientApplicationId(const GUIDvalue& id, const AString& name, const AString& vendorId);
    ClientApplicationId(const GUIDvalue& id, const AString& name, const AString& vendorId,
                        const AString& version);
    Owner<ClientApplicationId> copy() const { return makeOwner<ClientApplicationId>(*this); }

    const GUIDvalue& getGUID() const { return m_id; }
    AString getClientApplicationName() const { return m_name; }
    AString getClientApplicationVer() const { return m_version; }
    void setClientApplicationVer(const AString& version) { m_version = version; }
    AString getVendorId() const { return m_vendorId; }
    AString getVendorDescription() const { return m_vendorDescription; }
    void setVendorDescription(const AString& description) { m_vendorDescription = description; }

    bool isValid() const { return isGUIDValid(m_id) && !m_vendorId.isEmpty(); }
    static bool isGUIDValid(const GUIDvalue& id) { return !id.isNull(); }

    // Throws ArgumentException unless `clientId` is valid and active and `val` is not null.
    static UpdaterId createUpdaterId(const ClientApplicationId& clientId, const GUIDvalue& val);

    // Main thread only. Each change is noted in the journal.
    static ClientApplicationId getOstinApplicationId();
    static ClientApplicationId getActiveClientApplicationId();
    static bool isActiveClientApplication(const ClientApplicationId& clientId);
    static void setActiveClientApplicationId(const ClientApplicationId& clientId);
    static void resetActiveClientApplicationId();

    friend bool operator==(const ClientApplicationId& a, const ClientApplicationId& b) {
        return a.m_id == b.m_id;
    }
    friend bool operator<(const ClientApplicationId& a, const ClientApplicationId& b) {
        return a.m_id < b.m_id;
    }

private:
    GUIDvalue m_id;
    AString m_version = u"2015";
    AString m_name;
    AString m_vendorId;
    AString m_vendorDescription;
};
