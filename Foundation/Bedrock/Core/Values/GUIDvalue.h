// A globally unique identifier of schemas, add-ins and models. An invalid string gives the null GUID.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Core/Text/AString.h"

#include <iosfwd> // declares std::string

enum GUIDconstructionOption { GUIDconstructNull = 0, GUIDconstructNew = 1 };

class GUIDvalue {
public:
    BEDROCK_PERSISTENT_VALUE(GUIDvalue)

    constexpr GUIDvalue() = default;
    // A new GUID is random. With the debug mode "SyntheticGUIDs" it is the next of a sequence, so that
    // playing a journal reproduces the same GUIDs.
    explicit GUIDvalue(GUIDconstructionOption option);
    constexpr GUIDvalue(const GUID& guid) : m_guid(guid) {}
    explicit GUIDvalue(const AString& text); // 36 characters, without braces
    GUIDvalue(int, const std::string& utf8);

    AString asAString() const; // in lower case
    std::string getGuid() const;
    const GUID& asGUID() const { return m_guid; }
    bool isNull() const { return m_guid == GUID(); }
    UInt64 hash() const; // 0 when both halves are the same

    friend bool operator==(const GUIDvalue& a, const GUIDvalue& b) = default;
    friend bool operator<(const GUIDvalue& a, const GUIDvalue& b); // by the bytes in memory, not as the texts

    static const GUIDvalue invalidGUIDvalue;

private:
    GUID m_guid = {};
};
