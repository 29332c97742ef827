/*
 * Writes and reads the header that opens an archive, framed by the same magic number at both ends.
 * StoreHeader and LoadHeader go through the same fields in the same order: version, character
 * code, locale, machine description and application data. What LoadHeader finds also sets how the
 * archive reads what follows, namely whether characters are converted and whether blobs are used.
 * The machine description is passed over on loading.
 */
#include "Bedrock/Archive/Graph/AArchiveHeader.h"

#include "Bedrock/Archive/Graph/AArchiveImpl.h"
#include "Bedrock/Archive/Graph/GraphLoader.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Platform/Base/NeverDestroyed.h"
#include "Platform/System/System.h"

#include <algorithm>
#include <bit>
#include <clocale>
#include <cstring>

namespace {

enum ByteOrder : std::uint32_t { MostSignificantFirst = 1, LeastSignificantFirst = 2 };
constexpr std::uint32_t byteOrder =
    std::endian::native == std::endian::big ? MostSignificantFirst : LeastSignificantFirst;

// The sizes of the basic types, each of which is also the type's alignment.
constexpr std::uint16_t typeSizes[] = {1, 1, 2, 4, 4, 4, 8, 8};

// A null second argument makes setlocale report the current locale without changing it. The length
// plus one copies the terminator too, so getLocale can return the array as a C string.
std::shared_ptr<AArchiveHeader> makeSystemHeader() {
    auto header = std::make_shared<AArchiveHeader>();
    const char* const locale = std::setlocale(LC_ALL, nullptr);
    header->m_localeText.append(locale, int(std::strlen(locale)) + 1);
    return header;
}

void storeMachine(MyArchive& stream, const OSVERSIONINFOW& version) {
    stream << byteOrder << std::uint32_t(std::size(typeSizes));
    for (const std::uint16_t size : typeSizes) stream << size << size;
    SYSTEM_INFO system = {};
    GetSystemInfo(&system);
    stream << version.dwMajorVersion << version.dwMinorVersion << version.dwPlatformId;
    stream << system.wProcessorArchitecture << system.dwProcessorType << system.dwPageSize;
}

// Must take the same fields in the same order as storeMachine. The count comes from the stream, so
// a writer with another number of basic types is passed over as well.
void skipMachine(MyArchive& stream) {
    std::uint32_t word = 0;
    std::uint16_t half = 0;
    std::int32_t sizeCount = 0;
    stream >> word >> sizeCount;
    for (int i = 0; i < sizeCount; ++i) stream >> half >> half;
    stream >> word >> word >> word;
    stream >> half >> word >> word;
}

bool readsMagic(MyArchive& stream) {
    std::uint32_t magic = 0;
    stream >> magic;
    return magic == AArchiveHeader::s_magic;
}

// Returns false if the stream ends first.
bool skipBytes(MyArchive& stream, std::uint32_t count) {
    BYTE piece[4096];
    while (count > 0) {
        // For 10000 bytes the pieces are 4096, 4096 and then 1808.
        const std::uint32_t size = std::min<std::uint32_t>(count, sizeof piece);
        if (stream.Read(piece, size) != size) return false;
        count -= size;
    }
    return true;
}

} // namespace

std::shared_ptr<AArchiveHeader> AArchiveHeader::GetSysHdrInfo() {
    static const NeverDestroyed<std::shared_ptr<AArchiveHeader>> header(makeSystemHeader());
    return *header;
}

void AArchiveImpl::StoreHeader(const void* applicationData, std::uint32_t size) {
    if (m_header) return dbgAssertionFailed();
    m_header = AArchiveHeader::GetSysHdrInfo();

    OSVERSIONINFOW version = {};
    version.dwOSVersionInfoSize = sizeof version;
    // Asked before the first byte is written, so a failure here leaves no partial header in the
    // stream.
    if (!GetVersionExW(&version)) fail(Archive::OsFailure);

    MyArchive& stream = *getContentsArchive();
    stream << AArchiveHeader::s_magic << m_header->m_Version << m_header->m_characterCode;
    StoreCharString(m_header->getLocale(), ArchiveStream::Contents);
    storeMachine(stream, version);
    if (!applicationData) size = 0;
    stream << size;
    stream.Write(applicationData, size);
    stream << AArchiveHeader::s_magic;
}

std::shared_ptr<AArchiveHeader> AArchiveImpl::LoadHeader(void* applicationData, std::uint32_t size) {
    MyArchive& stream = *getContentsArchive();
    // Asking first lets an empty or very short stream count as having no header, with no read past
    // its end.
    if (!stream.canDeliver(sizeof AArchiveHeader::s_magic) || !readsMagic(stream)) return nullptr;
    if (m_header) {
        dbgAssertionFailed();
        return nullptr;
    }
    m_header = std::make_shared<AArchiveHeader>();
    AArchiveHeader& header = *m_header;

    stream >> header.m_Version;
    // Checked before anything else is read, since a newer format may lay out the rest differently.
    if (header.m_Version > Archive::Version::Current) {
        FYI::fyiComment(AString().format(
            "LoadHeader from future: m_pHdr->m_Version = %d > %d = GetSysHdrInfo()->m_Version",
            header.m_Version, Archive::Version::Current));
        fail(Archive::FutureFile);
    }
    stream >> header.m_characterCode;
    m_isCharConverting = header.m_characterCode != AArchiveHeader::s_wideCharacters;
    LoadCharString(header.m_localeText, ArchiveStream::Contents);
    skipMachine(stream);

    std::uint32_t storedSize = 0;
    stream >> storedSize;
    // With a `size` of 8, 4 stored bytes give null, while 12 fill the buffer with the first 8 and
    // skip the other 4.
    if (storedSize < size || (storedSize > 0 && !applicationData)) return nullptr;
    if (stream.Read(applicationData, size) != size || !skipBytes(stream, storedSize - size)) {
        fail(Archive::CorruptData, AString().format("%s: can't read all AppInfo buffer with size=%u.",
                                                    "AArchiveImpl::LoadHeader", storedSize));
    }

    // Version 3 holds only the second string and versions 4 to 9 hold both; those below 3 and from
    // 10 on hold neither.
    if (header.m_Version < Archive::Version::NoLegacyStrings) {
        if (header.m_Version >= Archive::Version::FirstLegacyString)
            GraphLoader::loadString(*this, stream, header.m_firstLegacyString);
        if (header.m_Version >= Archive::Version::SecondLegacyString)
            GraphLoader::loadString(*this, stream, header.m_secondLegacyString);
    }
    if (!readsMagic(stream)) return nullptr;
    m_useBlobs = header.m_Version >= Archive::Version::Blobs;
    return m_header;
}
