// Tracks which add-in's code runs on the calling thread. The caller of an add-in pushes its entry before the
// call and pops it afterwards; any code in between can query `getActiveAddInData()`.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Values/GUIDvalue.h"

class AddInData {
public:
    AddInData() = default;
    AddInData(const GUIDvalue& id, const AString& vendorId) : m_id(id), m_vendorId(vendorId) {}

    const GUIDvalue& getId() const { return m_id; }
    const AString& getVendorId() const { return m_vendorId; }
    bool equals(const AddInData& other) const {
        return m_id == other.m_id && m_vendorId.compareNoCase(other.m_vendorId) == 0;
    }

private:
    GUIDvalue m_id;
    AString m_vendorId;
};

class AddInDataStack : public ArrStack<AddInData> {
public:
    // Set while native code makes the calls, and no add-in.
    bool getNativeCallerOverride() const { return m_nativeCallerOverride; }
    void setNativeCallerOverride(bool native) { m_nativeCallerOverride = native; }

private:
    bool m_nativeCallerOverride = false;
};

// The calling thread's.
const AddInDataStack* getAddInDataStack();
AddInDataStack* getAddInDataStackForWrite();
AddInData getActiveAddInData(); // the maker's own entry when no add-in runs
bool getNativeControlOverride();

// Marks the calls of this thread as coming from native code.
class SetNativeCallerOverrideScope {
public:
    SetNativeCallerOverrideScope() : m_former(getNativeControlOverride()) {
        getAddInDataStackForWrite()->setNativeCallerOverride(true);
    }
    SetNativeCallerOverrideScope(const SetNativeCallerOverrideScope&) = delete;
    SetNativeCallerOverrideScope& operator=(const SetNativeCallerOverrideScope&) = delete;
    ~SetNativeCallerOverrideScope() { getAddInDataStackForWrite()->setNativeCallerOverride(m_former); }

private:
    bool m_former;
};
