// The add-ins that the application has loaded, and the external commands that they contribute. The
// application's add-in loader fills the table; the library reads it to name an add-in. Main thread only.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Core/Values/CoreId.h"
#include "Bedrock/Core/Values/GUIDvalue.h"

enum class AddInType : std::int32_t {}; // the application defines the values

class AddInRecord {
public:
    AddInRecord() = default;
    AddInRecord(const GUIDvalue& id, const AString& vendorId, const AString& name, AddInType type)
        : m_id(id), m_vendorId(vendorId), m_name(name), m_type(type) {}

    const GUIDvalue& getId() const { return m_id; }
    const AString& getVendorId() const { return m_vendorId; }
    const AString& getName() const { return m_name; }
    AddInType getType() const { return m_type; }

private:
    GUIDvalue m_id;
    AString m_vendorId;
    AString m_name;
    AddInType m_type{};
};

class AddInRecordManager {
public:
    // Throws InternalException, and changes nothing, if the add-in is already entered.
    void insertRecord(const AddInRecord& record);
    // Enters a command, and its add-in too if that is absent. Throws InternalException, and changes nothing,
    // if the command is already entered.
    void insertRecord(const CoreId& command, const AddInRecord& record);
    // The add-in's commands stay entered.
    void removeRecord(const GUIDvalue& id) { m_byAddIn.erase(id); }

    // Return false, and leave the outputs unchanged, for an unknown key. Either output may be null.
    bool getAddInData(const CoreId& command, AString* name, AddInType* type) const;
    bool getAddInData(const GUIDvalue& id, AString* name, AddInType* type) const;

private:
    vmk::Map<GUIDvalue, AddInRecord> m_byAddIn;
    vmk::Map<CoreId, AddInRecord> m_byCommand;
};

// The one manager of the process; never null.
const AddInRecordManager* getAddInRecordManager();
AddInRecordManager* getAddInRecordManagerForWrite();
