#include "Pictor/Codecs/Bmp/BmpReader.h"

#include "Pictor/Codecs/Bmp/BmpProperties.h"
#include "Pictor/Codecs/Bmp/BmpRows.h"
#include "Pictor/Pixels/DataModel.h"

#include <algorithm>

namespace Pictor {

namespace {

constexpr int fileHeaderBytes = 14;
constexpr std::uint32_t coreHeaderBytes = 12;
constexpr std::uint32_t infoHeaderBytes = 40;
constexpr std::uint32_t bitFields = 3;

// A blank row takes two bytes however long it is, so a run-length encoded file may be far smaller than its
// image. Above these limits it is taken for a trap.
constexpr std::uint64_t maxBlankPixels = 1 << 24;
constexpr std::uint64_t maxPixelsPerByte = 1 << 14;

} // namespace

FileTest BmpHeader::read(BoundedReader& file) {
    std::uint8_t bytes[fileHeaderBytes + 4];
    if (!file.read(0, sizeof bytes, bytes) || bytes[0] != 'B' || bytes[1] != 'M') return FileOfOtherFormat;
    dataOffset = littleEndian<std::uint32_t>(bytes + 10);
    const std::uint32_t headerSize = littleEndian<std::uint32_t>(bytes + 14);
    FileTest test = headerSize == coreHeaderBytes   ? readCoreHeader(file)
                    : headerSize >= infoHeaderBytes ? readInfoHeader(file, headerSize)
                                                    : FileOfOtherFormat;
    if (test == FileReadable) test = chooseModel();
    if (test != FileReadable) return test;

    if (isRunLengthEncoded() || isTopDown) orientation = Orientation::BottomLeft;
    const std::uint64_t pixels = imageBytes(width, height, 1);
    if (pixels == 0) return FileEncodingUnsupported;
    const std::uint64_t dataBytes = file.size() - std::min<std::uint64_t>(file.size(), dataOffset);
    const bool isComplete = isRunLengthEncoded()
                                ? pixels <= std::max(maxBlankPixels, dataBytes * maxPixelsPerByte)
                                : std::uint64_t(stride()) * std::uint64_t(height) <= dataBytes;
    return isComplete ? FileReadable : FileTruncated;
}

FileTest BmpHeader::readCoreHeader(BoundedReader& file) {
    std::uint8_t bytes[coreHeaderBytes];
    if (!file.read(fileHeaderBytes, sizeof bytes, bytes)) return FileOfOtherFormat;
    width = littleEndian<std::uint16_t>(bytes + 4);
    height = littleEndian<std::uint16_t>(bytes + 6);
    bitCount = littleEndian<std::uint16_t>(bytes + 10);
    const bool isKnownDepth = bitCount == 1 || bitCount == 4 || bitCount == 8 || bitCount == 24;
    if (width == 0 || height == 0 || littleEndian<std::uint16_t>(bytes + 8) != 1 || !isKnownDepth)
        return FileOfOtherFormat;
    readPalette(file, fileHeaderBytes + coreHeaderBytes, 3, 0);
    return FileReadable;
}

FileTest BmpHeader::readInfoHeader(BoundedReader& file, std::uint32_t headerSize) {
    std::uint8_t bytes[infoHeaderBytes];
    if (!file.read(fileHeaderBytes, sizeof bytes, bytes)) return FileOfOtherFormat;
    const std::int64_t signedHeight = littleEndian<std::int32_t>(bytes + 8);
    width = littleEndian<std::int32_t>(bytes + 4);
    if (width < 1 || signedHeight == 0 || signedHeight == INT32_MIN ||
        littleEndian<std::uint16_t>(bytes + 12) != 1)
        return FileOfOtherFormat;
    isTopDown = signedHeight < 0;
    height = int(isTopDown ? -signedHeight : signedHeight);
    bitCount = littleEndian<std::uint16_t>(bytes + 14);
    compression = littleEndian<std::uint32_t>(bytes + 16);
    const std::int32_t perMetreX = littleEndian<std::int32_t>(bytes + 24);
    const std::int32_t perMetreY = littleEndian<std::int32_t>(bytes + 28);
    if (perMetreX > 0) densityX = perMetreX, densityY = perMetreY;

    const bool isSupported = compression == 0 ? std::ranges::count(std::array{1, 4, 8, 16, 24, 32}, bitCount)
                             : compression == 1         ? bitCount == 8 && !isTopDown
                             : compression == 2         ? bitCount == 4 && !isTopDown
                             : compression == bitFields ? bitCount == 16 || bitCount == 32
                                                        : false;
    if (!isSupported) return FileEncodingUnsupported;

    readPalette(file, std::uint64_t(fileHeaderBytes) + headerSize, 4,
                littleEndian<std::uint32_t>(bytes + 32));
    if (bitCount == 16) masks = {0x7C00, 0x3E0, 0x1F};
    // The masks follow the 40 bytes, whether or not the header counts them as its own.
    std::uint8_t stored[12];
    constexpr std::uint32_t masksOffset = fileHeaderBytes + infoHeaderBytes;
    if (compression == bitFields && (headerSize >= infoHeaderBytes + 12 || dataOffset >= masksOffset + 12) &&
        file.read(masksOffset, sizeof stored, stored))
        for (int i = 0; i < 3; ++i) masks[std::size_t(i)] = littleEndian<std::uint32_t>(stored + 4 * i);
    return FileReadable;
}

void BmpHeader::readPalette(BoundedReader& file, std::uint64_t offset, int entryBytes,
                            std::uint32_t colorsUsed) {
    if (bitCount > 8) return;
    int count = 1 << bitCount;
    if (bitCount > 1 && colorsUsed != 0) count = int(std::min(std::uint32_t(count), colorsUsed));
    std::uint8_t entries[256 * 4];
    // Entries beyond the file, or where the pixels already begin, are black.
    const std::uint64_t room = dataOffset > offset ? dataOffset - offset : sizeof entries;
    const int bytes = int(std::min<std::uint64_t>(room, std::uint64_t(count * entryBytes)));
    std::memset(entries, 0, sizeof entries);
    file.readPadded(offset, bytes, entries);
    for (int i = 0; i < count; ++i)
        for (int channel : {2, 1, 0}) palette.push_back(entries[i * entryBytes + channel]);
}

bool BmpHeader::isGrayRamp(int step) const {
    for (std::size_t i = 0; i < palette.size(); ++i)
        if (int(palette[i]) != int(i / 3) * step) return false;
    return true;
}

FileTest BmpHeader::chooseModel() {
    bitsPerPixel = std::uint32_t(bitCount);
    switch (bitCount) {
    case 1:
        modelKind = ModelKind::Bitonal;
        pixelSizeCode = PixelSize::Bits1;
        isInverted = putBlackSecond();
        break;
    case 4:
    case 8: {
        // Four-bit gray is also written with the levels 0 to 15 as they are, and means the full range then
        // too.
        const bool isGray = isGrayRamp(bitCount == 4 ? 17 : 1) || (palette.size() == 3 * 16 && isGrayRamp(1));
        modelKind = isGray ? ModelKind::Gray : ModelKind::Palette;
        pixelSizeCode = PixelSize::Bits8;
        break;
    }
    case 16:
        modelKind = ModelKind::Rgb5;
        pixelSizeCode = PixelSize::Bits16;
        dataType = SampleFormat::Packed;
        if (masks == std::array<std::uint32_t, 3>{0x7C00, 0x3E0, 0x1F}) {
            modelVariant = PackedLayout::Rgb555;
            bitsPerPixel = 15;
        } else if (masks == std::array<std::uint32_t, 3>{0xF800, 0x7E0, 0x1F}) {
            modelVariant = PackedLayout::Rgb565;
        } else {
            return FileEncodingUnsupported;
        }
        break;
    default: // 24 and 32
        modelKind = ModelKind::Rgb;
        pixelSizeCode = PixelSize::Bits32;
    }
    return FileReadable;
}

std::unique_ptr<ReadImageFileFrameInterface> BmpReadFile::frame(int) {
    auto stream = std::dynamic_pointer_cast<SeekableDataStreamInterface>(m_source.open());
    if (!stream) return nullptr;
    BoundedReader reader(*stream);
    BmpHeader header;
    if (header.read(reader) != FileReadable) return nullptr;
    return std::make_unique<BmpReadFileFrame>(header, std::move(stream));
}

bool BmpReadFileFrame::supportsAccess(FrameAccess access) const {
    return access == FrameAccess::Rows ||
           (access == FrameAccess::Regions && !m_header.isRunLengthEncoded() && !m_header.isTopDown);
}

std::unique_ptr<RowIteratorInterface> BmpReadFileFrame::createRowIterator() {
    if (m_header.isRunLengthEncoded()) return std::make_unique<BmpRLERowIterator>(m_header, *m_stream);
    return std::make_unique<BmpRowIterator>(m_header, *m_stream);
}

std::unique_ptr<FormatCodecPropertySetIterator> BmpReadFileFrame::properties() const {
    auto list = std::make_unique<FormatCodecPropertySetIterator>();
    if (m_header.densityX > 0) {
        const BmpDensityProperty density(m_header.densityX / 100, m_header.densityY / 100);
        list->add(&density);
    }
    const BmpChannelOrderProperty order(m_header.modelVariant != PackedLayout::None);
    list->add(&order);
    return list;
}

} // namespace Pictor
