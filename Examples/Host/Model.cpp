// Saves a model compressed and checksummed, and loads it: intact, from an older release, and damaged.
#include "Host.h"
#include "SampleModel.h"

#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Graph/ISegmentedBlockWriter.h"
#include "Bedrock/Archive/Graph/StdSerializer.h"
#include "Bedrock/Archive/Streams/CompressFile.h"
#include "Bedrock/Archive/Streams/CRCFile.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Core/Text/NarrowString.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"

#include <cstdio>
#include <fstream>

namespace {

using Path = std::filesystem::path;
// Shared by save and loadFrom, so that a model is read with the same setting it was written with.
constexpr Archive::Integrity integrity = Archive::Integrity::Checksummed;

// If anything throws, the layers abort instead of closing, and leave no file that loads.
void save(const AObject& root, const Path& path) {
    // Data goes from the archive through the compressor and the checksum to the file, so the
    // checksum covers the compressed bytes. Each layer points to the one declared before it;
    // destruction runs in reverse, so no layer loses the one it writes to.
    CFile file(AString(path.c_str()), CFile::modeCreate | CFile::modeWrite);
    CRCFile checked(&file);
    checked.startCheckingCRC(/*start=*/true);
    CompressFile compressed(&checked);
    if (!compressed.OpenCompressStreamWrite()) Archive::raiseSoftwareProblemException(file.GetFilePath());
    // Without bNoFlushOnDelete the destructor would flush after an exception and write out part of
    // a model.
    MyArchive stream(&compressed, MyArchive::store | MyArchive::bNoFlushOnDelete);
    StreamBlockWriter sections(stream);

    AArchive archive(std::make_shared<ArchiveClassMaps>(), &stream, nullptr);
    archive.StoreHeader(nullptr, 0);
    archive.StoreModel(&root, {.m_integrity = integrity, .m_blockWriter = &sections});
    // The archive is closed first, since it may still hand data to the compressor, which then ends
    // its own stream.
    archive.Close();
    compressed.Close();
}

template <class T> Owner<T> loadFrom(CFile& file) {
    MyArchive stream(&file, MyArchive::load);
    AArchive archive(std::make_shared<ArchiveClassMaps>(), &stream, nullptr);
    if (!archive.LoadHeader(nullptr, 0))
        Archive::throwException(Archive::BadHeader, {}, archive.getFileName());
    bool isCorrupted = false;
    GenericOwner root = archive.LoadModel({.m_integrity = integrity}, &isCorrupted);
    // LoadModel reports damage through this flag and still returns, so the flag must be tested
    // before root is used.
    if (isCorrupted) Archive::raiseCorruptDataException(archive.getFileName());
    // The cast below is unchecked, so the class is verified first. With exact=false a subclass of
    // T passes too.
    verifyClass(/*exact=*/false, root, T::s_GetARunTimeClass(), &archive);
    archive.Close();
    return Owner<T>(static_cast<T*>(root.relinquish()));
}

// Returns null after telling the user why.
template <class T> Owner<T> load(const Path& path) {
    try {
        CFile file(AString(path.c_str()), CFile::modeRead);
        CRCFile checked(&file);
        checked.startCheckingCRC(/*start=*/true);
        CompressFile compressed(&checked);
        if (!compressed.OpenCompressStreamRead()) Archive::raiseCorruptDataException(file.GetFilePath());
        return loadFrom<T>(compressed);
    } catch (CException* failure) {
        // The exception is thrown as a pointer; the owner releases it at the end of this block,
        // after the message is read.
        const OwnedException owned(failure);
        TCHAR message[512] = {};
        failure->GetErrorMessage(message, std::size(message));
        std::printf("Refused: %s\n", NarrowString(message).nstr());
        return nullptr;
    }
}

// XORs bytes in place: with mask alone where the offset is divisible by 3, otherwise with mask
// plus the offset, cut to a char. Longer damage thus does not repeat one pattern.
void flipBits(const Path& path, int offset, int byteCount, char mask) {
    std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
    for (int i = offset; i < offset + byteCount; ++i) {
        // A stream that both reads and writes needs a seek between the two, even at the same
        // place.
        const auto byte = char(file.seekg(i).get());
        file.seekp(i).put(char(byte ^ (i % 3 == 0 ? mask : mask + i)));
    }
}

// A door of 36 inches, as the release before this one saved it.
void writeOldDoor(const Path& path) {
    constexpr unsigned char bytes[] = {
        0x1f, 0x8b, 0x08, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x0b, 0x64, 0x4f, 0xcb, 0x0e, 0x82, 0x30, 0x10,
        0x5c, 0x89, 0x0f, 0x20, 0x0a, 0x5c, 0xf5, 0x86, 0xf1, 0x3f, 0x4c, 0x14, 0x0f, 0xfd, 0x0a, 0x05, 0x5b,
        0xa5, 0x09, 0x2d, 0x09, 0x62, 0xbc, 0xfa, 0x8b, 0xde, 0xfc, 0x1c, 0x67, 0x79, 0x04, 0x12, 0x77, 0xb2,
        0xd9, 0xd9, 0x76, 0x66, 0xdb, 0xcd, 0xd6, 0xdb, 0xd9, 0x86, 0x88, 0x26, 0x5d, 0x1e, 0x1d, 0x10, 0xb7,
        0x69, 0x5a, 0x38, 0xc0, 0x74, 0x04, 0x17, 0xb7, 0x0c, 0x1f, 0x1a, 0x0e, 0xd6, 0x7b, 0xf4, 0x8d, 0x51,
        0xa2, 0xf6, 0x24, 0xc3, 0xc8, 0x28, 0x4e, 0xf7, 0x1f, 0xf0, 0xe5, 0x9b, 0xe0, 0x4d, 0xca, 0xb2, 0x5a,
        0x81, 0x85, 0x74, 0x78, 0xea, 0x42, 0x6a, 0x7b, 0x3f, 0x15, 0xca, 0x28, 0x5b, 0x0f, 0x23, 0xe6, 0xa0,
        0xe6, 0x6c, 0x53, 0xa3, 0xdc, 0x0b, 0x5b, 0xb8, 0xd3, 0x32, 0x40, 0x0d, 0x60, 0xf4, 0xa8, 0x33, 0x08,
        0x39, 0x7c, 0x75, 0x2c, 0x0a, 0x21, 0xf2, 0x49, 0x48, 0xcc, 0xd4, 0x37, 0xad, 0xaa, 0x7f, 0x15, 0xab,
        0xc7, 0xd1, 0x2f, 0x1c, 0x36, 0x4f, 0xbd, 0xb4, 0xac, 0x73, 0x61, 0x85, 0xbd, 0xe6, 0xea, 0xd1, 0x4b,
        0xb9, 0x26, 0x54, 0x02, 0x15, 0x2d, 0xc0, 0x77, 0x48, 0x5e, 0xea, 0x27, 0xc0, 0x00, 0x21, 0x84, 0xd3,
        0x7b, 0x34, 0x01, 0x00, 0x00, 0x00, 0x00, 0x20, 0x6e, 0x92, 0x54, 0x34, 0xb2, 0x76, 0x69, 0xe4, 0xa2,
        0xa1, 0xb1, 0x0d, 0x98, 0xe2, 0x9b, 0x2a, 0xb2, 0x54, 0xb1, 0xc9, 0xa0, 0x8a, 0x03, 0xa2, 0x40, 0x16,
        0x35, 0x8d, 0x6a, 0x73, 0x15, 0xb6, 0xed, 0x2f, 0xbc, 0xed, 0x2b, 0x12, 0xae, 0xf6, 0x0c};
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(bytes), sizeof bytes);
}

} // namespace

void showModel() {
    const Owner<Building> building = makeBuilding();
    // Compares the descriptions, so a difference that describe does not print goes unnoticed. A
    // refused file gives null and counts as different.
    const auto isSame = [&](const Owner<Building>& loaded) {
        return loaded && describe(*loaded) == describe(*building);
    };
    const Path path = hostFile("gatehouse.model");
    save(*building, path);
    std::printf("Saved in %ju bytes: %s", std::filesystem::file_size(path),
                NarrowString(describe(*building)).nstr());
    if (check(isSame(load<Building>(path)), "the model comes back")) std::puts("It comes back the same.");

    const Path oldPath = hostFile("old-door.model");
    writeOldDoor(oldPath);
    const Owner<Door> door = load<Door>(oldPath);
    // 36 inches are 0.9144 m. The comparison is exact, so the upgrade must arrive at the same
    // double as this product.
    if (check(door && door->m_width == 36 * 0.0254, "an old door is upgraded"))
        std::printf("An older release saved a door in inches; it is %.4f m wide.\n", door->m_width);

    // 201 is divisible by 3, so the byte is XORed with 0x10 alone and exactly one bit changes. At
    // offset 200 it would be 0x10 + 200 = 0xD8, which is four bits.
    flipBits(path, /*offset=*/201, /*byteCount=*/1, /*mask=*/0x10);
    if (check(isSame(load<Building>(path)), "a flipped bit is repaired"))
        std::puts("A flipped bit is repaired.");

    // Loading opens the file for reading only, so the bit from before is still flipped. Bytes 100
    // to 249 are now changed; byte 201 differs from the saved one by 0x10 ^ 0x55 = 0x45.
    flipBits(path, /*offset=*/100, /*byteCount=*/150, /*mask=*/0x55);
    check(!load<Building>(path), "a file beyond repair is refused");
}
