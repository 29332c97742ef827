// A globally unique identifier: of schemas, add-ins, models. Any text that is no GUID gives the null one.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"
#include "Bedrock/Core/Text/AString.h"

#include <iosfwd> // declares std::string

enum GUIDconstructionOption { GUIDconstructNull = 0, GUIDconstructNew = 1 };

class GUIDvalue {
public:
    BEDROCK_CLASS_ALLOCATION

    constexpr GUIDvalue() = default;
    // A new one is random; while the debug mode "SyntheticGUIDs" is set it is the next of a row of numbers,
    // so that a journal that is played back makes the same GUIDs again.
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
