// Identifies an add-in.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Values/GUIDvalue.h"

class ADocument; // the application's

// Stands for the product itself wherever an add-in or a client application is named.
inline constexpr GUIDvalue ostinApplicationGUID(GUID{
    0xE42FF806, 0x491D, 0x4B17, {0x9A, 0xFB, 0xEA, 0x05, 0x1D, 0x5E, 0xBB, 0x76}});

class AddInId {
public:
    BEDROCK_PERSISTENT_VALUE(AddInId)

    AddInId() = default;
    explicit AddInId(const GUIDvalue& value) : m_value(value) {}
    Owner<AddInId> copy() const { return makeOwner<AddInId>(*this); }

    const GUIDvalue& getGUID() const { return m_value; }
    const GUIDvalue& getValue() const { return m_value; }
    bool isValid() const { return !m_value.isNull(); }

    // Returns the display name from the add-in records, or "Unknown".
    AString getAddInName() const;
    // The same, but a name that the document records comes first. Throws ArgumentNullException for null.
    AString getAddInNameFromDocument(const ADocument* aDoc) const;

    friend bool operator==(const AddInId&, const AddInId&) = default;
    friend bool operator<(const AddInId& a, const AddInId& b) { return a.m_value < b.m_value; }

private:
    AString getAddInNameFromDocument_(const ADocument* aDoc) const;

    GUIDvalue m_value;
};
