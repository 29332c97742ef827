#include "Bedrock/Core/Values/GUIDvalue.h"

#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/Values/Com.h"

#include <cstring>

constinit const GUIDvalue GUIDvalue::invalidGUIDvalue;

GUIDvalue::GUIDvalue(GUIDconstructionOption option) {
    if (option != GUIDconstructNew) return;
    if (UuidCreate(&m_guid) != S_OK) dbgCrash("Assertion failed: line %d of %s\n", __LINE__, "GUIDvalue");
}

GUIDvalue::GUIDvalue(const AString& text) { CLSIDFromString(u"{" + text + u"}", &m_guid); }
GUIDvalue::GUIDvalue(int, const std::string& utf8) : GUIDvalue(StringUtil::fromUtf8(utf8)) {}

AString GUIDvalue::asAString() const { return UuidToString(m_guid); }
std::string GUIDvalue::getGuid() const { return StringUtil::toUtf8(asAString()); }

UInt64 GUIDvalue::hash() const {
    BYTE bytes[sizeof m_guid];
    std::memcpy(bytes, &m_guid, sizeof bytes);
    UInt64 halves[2];
    for (int half = 0; half < 2; ++half) {
        halves[half] = 0xcbf29ce484222325;
        for (int i = 0; i < 8; ++i) halves[half] = (halves[half] ^ bytes[half * 8 + i]) * 0x100000001b3;
    }
    return halves[0] ^ halves[1];
}

bool operator<(const GUIDvalue& a, const GUIDvalue& b) {
    return std::memcmp(&a.m_guid, &b.m_guid, sizeof a.m_guid) < 0;
}
