/*
 * Turns the headers of a bitmap file into a BmpHeader and hands out the frame and row iterators
 * that work from it. BmpHeader::read tells the two header layouts apart, lets the matching
 * function fill in size, depth and palette, then picks the model and checks that the file holds
 * enough data. The order matters: the palette's length follows from the depth, and the model from
 * palette and masks. The iterators refer to the frame's copy of the header, so a frame must
 * outlive them.
 */
#include "Pictor/Codecs/Bmp/BmpReader.h"

#include "Pictor/Codecs/Bmp/BmpProperties.h"
#include "Pictor/Codecs/Bmp/BmpRows.h"

#include <algorithm>

namespace Pictor {

using namespace Bmp;

FileTest BmpHeader::read(const BoundedReader& file) {
    // The file header and the 4 bytes after it, whose value tells which bitmap header follows: 12
    // is the old one, 40 or more the usual one, and other sizes are refused.
    std::uint8_t bytes[fileHeaderBytes + sizeof(std::uint32_t)];
    if (!file.read(0, sizeof bytes, bytes) ||
        littleEndian<std::uint16_t>(bytes + FileField::Signature) != signature)
        return FileOfOtherFormat;
    dataOffset = littleEndian<std::uint32_t>(bytes + FileField::DataOffset);
    const auto headerSize = littleEndian<std::uint32_t>(bytes + fileHeaderBytes + InfoField::HeaderSize);
    if (headerSize != coreHeaderBytes && headerSize < infoHeaderBytes) return FileOfOtherFormat;
    FileTest test = headerSize == coreHeaderBytes ? readCoreHeader(file) : readInfoHeader(file, headerSize);
    if (test == FileReadable) test = chooseModel();
    if (test != FileReadable) return test;

    index = 1;
    // Both kinds are delivered bottom row first: runs because they are decoded in file order,
    // top-down rows because BmpRowIterator begins with the last stored row whatever the sign of
    // the height was.
    if (isRunLengthEncoded() || isTopDown) orientation = Orientation::BottomLeft;
    if (densityX > 0 && densityY > 0)
        sideCars = {.pixelSize = {1 / densityX, 1 / densityY}, .units = GroundUnits::Metre};
    if (!hasValidSize()) return FileEncodingUnsupported;
    // An offset beyond the file leaves 0 bytes here, where a plain difference would wrap to a huge
    // number.
    const std::uint64_t dataBytes = file.size() - std::min<std::uint64_t>(file.size(), dataOffset);
    // A run covers up to 255 pixels in 2 bytes, so 127.5 per byte. Other rows have a known total,
    // counted in 64 bits: 65536 rows of 262144 bytes make 2^34, which would wrap to 0 in 32.
    const bool isComplete = isRunLengthEncoded() ? isPlausibleFor(dataBytes, longestRun / 2.0)
                                                 : stride() * std::uint64_t(height) <= dataBytes;
    return isComplete ? FileReadable : FileTruncated;
}

FileTest BmpHeader::readCoreHeader(const BoundedReader& file) {
    std::uint8_t bytes[coreHeaderBytes];
    if (!file.read(fileHeaderBytes, sizeof bytes, bytes)) return FileOfOtherFormat;
    width = littleEndian<std::uint16_t>(bytes + CoreField::Width);
    height = littleEndian<std::uint16_t>(bytes + CoreField::Height);
    bitCount = littleEndian<std::uint16_t>(bytes + CoreField::BitCount);
    const bool isKnownDepth = bitCount == 1 || bitCount == 4 || bitCount == 8 || bitCount == 24;
    if (width == 0 || height == 0 || littleEndian<std::uint16_t>(bytes + CoreField::Planes) != 1 ||
        !isKnownDepth)
        return FileOfOtherFormat;
    readPalette(file, fileHeaderBytes + coreHeaderBytes, /*entryBytes=*/3, /*colorsUsed=*/0);
    return FileReadable;
}

FileTest BmpHeader::readInfoHeader(const BoundedReader& file, std::uint32_t headerSize) {
    std::uint8_t bytes[infoHeaderBytes];
    if (!file.read(fileHeaderBytes, sizeof bytes, bytes)) return FileOfOtherFormat;
    const auto signedHeight = littleEndian<std::int32_t>(bytes + InfoField::Height);
    width = littleEndian<std::int32_t>(bytes + InfoField::Width);
    // The lowest 32-bit number has no positive counterpart, so std::abs below could not take it.
    if (width < 1 || signedHeight == 0 || signedHeight == INT32_MIN ||
        littleEndian<std::uint16_t>(bytes + InfoField::Planes) != 1)
        return FileOfOtherFormat;
    isTopDown = signedHeight < 0;
    height = std::abs(signedHeight);
    bitCount = littleEndian<std::uint16_t>(bytes + InfoField::BitCount);
    compression = littleEndian<Compression>(bytes + InfoField::Compression);
    if (const auto perMetre = littleEndian<std::int32_t>(bytes + InfoField::PerMetreX); perMetre > 0) {
        densityX = perMetre;
        densityY = littleEndian<std::int32_t>(bytes + InfoField::PerMetreY);
    }
    if (!isEncodingSupported()) return FileEncodingUnsupported;

    readPalette(file, fileHeaderBytes + headerSize, /*entryBytes=*/4,
                littleEndian<std::uint32_t>(bytes + InfoField::ColorsUsed));
    if (bitCount == 16) masks = masks555;
    constexpr std::size_t masksEnd = InfoField::Masks + sizeof masks;
    // The three masks end at byte 52 of the header. They count as present if the header is that
    // long or the rows begin no earlier than byte 66 of the file; otherwise the default for the
    // depth stays.
    const bool hasMasks = compression == Compression::BitFields &&
                          (headerSize >= masksEnd || dataOffset >= fileHeaderBytes + masksEnd);
    if (Masks stored; hasMasks && file.read(fileHeaderBytes + InfoField::Masks, sizeof stored, stored.data()))
        masks = stored;
    return FileReadable;
}

bool BmpHeader::isEncodingSupported() const {
    switch (compression) {
    case Compression::None:
        return std::ranges::count(std::array{1, 4, 8, 16, 24, 32}, bitCount) > 0;
    case Compression::Rle8:
        return bitCount == 8 && !isTopDown;
    case Compression::Rle4:
        return bitCount == 4 && !isTopDown;
    case Compression::BitFields:
        return bitCount == 16 || bitCount == 32;
    }
    return false;
}

void BmpHeader::readPalette(const BoundedReader& file, std::uint64_t offset, int entryBytes,
                            std::uint32_t colorsUsed) {
    if (bitCount > 8) return;
    int count = 1 << bitCount;
    if (bitCount > 1 && colorsUsed != 0) count = int(std::min(std::uint32_t(count), colorsUsed));
    // Entries beyond the file, or where the pixels already begin, are black.
    std::uint8_t entries[256 * 4] = {};
    // Limits the read to the gap before the rows: a palette at 54 with rows at 118 has room for 64
    // bytes, or 16 entries of 4. An offset that does not lie behind the palette's start sets no
    // limit.
    const std::uint64_t room = dataOffset > offset ? dataOffset - offset : sizeof entries;
    file.readSome(offset, std::min(room, std::uint64_t(count * entryBytes)), entries);
    for (int i = 0; i < count; ++i)
        for (int channel : {2, 1, 0}) palette.push_back(entries[i * entryBytes + channel]);
}

// Checks that all three channels of entry i equal i * step. A palette with fewer entries than the
// depth allows passes too if they begin the ramp.
bool BmpHeader::isGrayRamp(int step) const {
    for (std::size_t i = 0; i < palette.size(); ++i)
        if (int(palette[i]) != int(i / 3) * step) return false;
    return true;
}

FileTest BmpHeader::chooseModel() {
    if (bitCount == 1) {
        setModel(ModelKind::Bitonal);
        isInverted = putDarkerSecond();
    } else if (bitCount <= 8) {
        // Four-bit gray is also written with the levels 0 to 15 as they are, and means the full range then
        // too.
        const bool isGray = isGrayRamp(bitCount == 4 ? 17 : 1) || (palette.size() == 3 * 16 && isGrayRamp(1));
        setModel(isGray ? ModelKind::Gray : ModelKind::Palette);
    } else if (bitCount == 16) {
        // Pixels of 16 bits are delivered in their packed form, so their masks must match one of
        // two layouts. Those of 32 bits may have other masks, since BmpRowIterator converts them.
        if (masks != masks555 && masks != masks565) return FileEncodingUnsupported;
        setModel(ModelKind::Rgb5);
        if (masks == masks565) modelVariant = PackedLayout::Rgb565;
    } else {
        setModel(ModelKind::Rgb);
    }
    if (modelVariant != PackedLayout::Rgb555) bitsPerPixel = std::uint32_t(bitCount);
    return FileReadable;
}

std::unique_ptr<ReadImageFileFrameInterface> BmpReadFile::frame(int) {
    const BoundedReader file = m_source.open();
    BmpHeader header;
    if (header.read(file) != FileReadable) return nullptr;
    return std::make_unique<BmpReadFileFrame>(m_source, header, file);
}

bool BmpReadFileFrame::supportsAccess(FrameAccess access) const {
    return access == FrameAccess::Rows ||
           (access == FrameAccess::Regions && !m_header.isRunLengthEncoded() && !m_header.isTopDown);
}

std::unique_ptr<RowIteratorInterface> BmpReadFileFrame::createRowIterator() {
    if (m_header.isRunLengthEncoded()) return std::make_unique<BmpRLERowIterator>(m_header, m_file);
    return std::make_unique<BmpRowIterator>(m_header, m_file);
}

void BmpReadFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    // From per metre to per centimetre: 2835 becomes 28.35.
    if (m_header.densityX > 0) list.add(BmpDensityProperty(m_header.densityX / 100, m_header.densityY / 100));
    list.add(BmpChannelOrderProperty(m_header.modelVariant != PackedLayout::None));
}

} // namespace Pictor
