/*
 * Reads the parts that IG4 and RLC files share: the size at the start, the entries of the trailer
 * at the end, and the placement blocks to which entries point. A caller gets the entries from
 * readTrailer first and then passes one of them to PlacementBlock::read. Entries are returned as
 * stored; whether a block lies in the file is checked when it is read.
 */
#include "Pictor/Codecs/TrailerRaster/Trailer.h"

#include "Pictor/Codecs/Streams/ByteCursor.h"

namespace Pictor {

namespace {

constexpr std::size_t trailerBytes = 344;
constexpr int mostEntries = 20;
// The length is given because the text begins with zeros, at the first of which a plain string
// would end.
constexpr std::string_view zerosAndSignature("\0\0\0\0\0\0\0\0\x1A\x1A\x55\x64\x73\x82\x43\x4A", 16);
constexpr std::uint64_t countOffset = 22;
constexpr std::uint64_t entriesOffset = 24;
constexpr std::uint64_t formatOffset = 26;

constexpr std::size_t imageHeaderBytes = 208;
constexpr std::size_t imageReferenceBytes = 200;
constexpr std::uint64_t fileNameOffset = 56;

} // namespace

Size2i readStoredSize(const BoundedReader& file) {
    std::uint8_t bytes[storedSizeBytes];
    if (!file.read(0, sizeof bytes, bytes)) return {};
    // The width is stored second but comes first in Size2i.
    return {bigEndian<std::uint16_t>(bytes + 2), bigEndian<std::uint16_t>(bytes)};
}

std::optional<Trailer> readTrailer(const BoundedReader& file, TrailerFormat format) {
    // This also keeps the subtraction below from wrapping around. A file of just 344 bytes would
    // have no image.
    if (file.size() <= trailerBytes) return {};
    ByteCursor input(file.slice(file.size() - trailerBytes, trailerBytes));
    if (input.text(zerosAndSignature.size()) != zerosAndSignature) return {};
    input.seek(formatOffset);
    if (input.little<TrailerFormat>() != format) return {};

    input.seek(countOffset);
    // A negative count becomes 0 and 300 becomes 20. The last of 20 entries ends at 24 + 20 * 16 =
    // 344, so reading stays within the trailer.
    Trailer entries(std::size_t(std::clamp<int>(input.little<std::int16_t>(), 0, mostEntries)));
    input.seek(entriesOffset);
    for (TrailerEntry& entry : entries) {
        entry.kind = input.little<TrailerEntryKind>();
        // Passes over the format, which lies within the first entry.
        input.skip(4);
        entry.itemCount = input.little<std::int16_t>();
        entry.offset = input.little<std::uint32_t>();
        entry.lengthOrEnd = input.little<std::uint32_t>();
    }
    return entries;
}

std::optional<PlacementBlock> PlacementBlock::read(const BoundedReader& file, const TrailerEntry& entry) {
    const bool isHeader = entry.kind == TrailerEntryKind::ImageHeader;
    const std::size_t bytes = isHeader ? imageHeaderBytes : imageReferenceBytes;
    if ((!isHeader && entry.kind != TrailerEntryKind::ImageReference) || !file.holds(entry.offset, bytes))
        return {};

    PlacementBlock block;
    ByteCursor input(file.slice(entry.offset, bytes));
    if (isHeader) {
        input.skip(4);
        block.rows = input.little<std::uint16_t>();
        block.columns = input.little<std::uint16_t>();
    } else {
        const std::string name = input.file().readText(fileNameOffset, bytes);
        // A name without a zero is kept whole.
        block.fileName = name.substr(0, name.find('\0'));
    }
    // The order of the list is that in the file. In a header the 8 bytes read above come first.
    for (double* const value :
         {&block.originX, &block.originY, &block.scale, &block.resolution, &block.degrees})
        *value = input.little<double>();
    input.skip(4);
    block.quarterTurns = input.little<std::int32_t>();
    block.foreground = input.little<std::uint8_t>();
    return block;
}

} // namespace Pictor
