// The header of an archive: the version of its format and how its writer laid out characters. The stored form
// is described in FORMAT.md; `AArchive::StoreHeader` writes it and `AArchive::LoadHeader` reads it.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"
#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Ownership/RefPtr.h"
#include "Bedrock/Core/Text/AString.h"

#include <memory>

// The header version from which on each feature of the format holds.
namespace Archive::Version {
inline constexpr int ClassTagsFromTwelve = 2;
inline constexpr int SecondLegacyString = 3;
inline constexpr int FirstLegacyString = 4;
inline constexpr int FixedCountsInClasses = 6;
inline constexpr int Blobs = 7;
inline constexpr int NoLegacyStrings = 10;
inline constexpr int ClassAtOwner = 11;
inline constexpr int ByteCounts = 12;
inline constexpr int UntaggedPlainEmbeddedObjects = 13;
inline constexpr int UntaggedEmbeddedObjects = 14;
inline constexpr int UntaggedOwnedObjects = 15;
inline constexpr int Checksums = 17;
inline constexpr int TrailingByteCounts = 18;
inline constexpr int OutsideDataAtOwner = 20;
inline constexpr int UpgradeGuids = 25;
inline constexpr int Current = 26;
} // namespace Archive::Version

class AArchiveHeader {
public:
    BEDROCK_CLASS_ALLOCATION

    static constexpr std::uint32_t s_magic = 0x05221962;
    static constexpr std::uint32_t s_wideCharacters = 1; // any other character code means one byte each

    // Returns the header that describes this program. Thread-safe; do not change the result.
    static std::shared_ptr<AArchiveHeader> GetSysHdrInfo();

    // The name of the writer's C locale.
    const char* getLocale() const { return m_localeText.empty() ? "" : m_localeText.data(); }
    ThreadSafeReferenceCount& getRefCt() const { return m_refCt; }

    std::int32_t m_Version = Archive::Version::Current;
    std::uint32_t m_characterCode = s_wideCharacters;
    Arr<char> m_localeText; // with its terminator
    AString m_firstLegacyString;
    AString m_secondLegacyString;

private:
    mutable ThreadSafeReferenceCount m_refCt;
};
