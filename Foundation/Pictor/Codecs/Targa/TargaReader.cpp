/*
 * Recognizes Targa files and decodes their rows. `TargaHeader::read` checks the header, loads a
 * color map and works out where the pixels start; `TargaRowIterator` then begins there and reads
 * row after row, through packets if the file is run-length encoded. Stored pixels gather in a
 * buffer of one row and are then copied, or turned into red, green, blue and alpha. Rows must be
 * decoded in sequence, because a packet may reach into the next one.
 */
#include "Pictor/Codecs/Targa/TargaReader.h"

#include "Pictor/Codecs/Framework/RowConversions.h"
#include "Pictor/Codecs/Targa/TargaFormat.h"
#include "Pictor/Codecs/Targa/TargaProperties.h"

namespace Pictor {

using namespace Targa;

namespace {

bool isColorDepth(int bits) { return bits == 15 || bits == 16 || bits == 24 || bits == 32; }
// Rounds up, so 15 bits take (15 + 7) / 8 = 2 bytes, as 16 do.
std::size_t bytesOfDepth(int bits) { return std::size_t(bits + 7) / 8; }

// Stored colors of 2 to 4 bytes become red, green, blue, alpha.
void colorsToRgba(const std::uint8_t* stored, std::size_t colorBytes, std::size_t count,
                  std::uint8_t* pixels) {
    if (colorBytes == 3) return widenToRgba(stored, StoredOrder::Bgr, count, pixels);
    if (colorBytes == 4) {
        std::copy_n(stored, 4 * count, pixels);
        return swapRedAndBlue(pixels, count);
    }
    for (std::size_t i = 0; i < count; ++i) {
        const auto color = littleEndian<std::uint16_t>(stored + 2 * i);
        // Scales 5 bits to 8 so that 31 becomes 255 and 16 becomes 131. 0x7C00 gives pure red. The
        // highest bit is ignored and the pixel is opaque.
        for (const int shift : {10, 5, 0}) *pixels++ = std::uint8_t((color >> shift & 31) * 255 / 31);
        *pixels++ = 255;
    }
}

bool hasFooter(const BoundedReader& file, std::size_t bytesFromEnd) {
    // The size is compared first, because the subtraction would wrap for a shorter file.
    return file.size() >= bytesFromEnd &&
           file.readText(file.size() - bytesFromEnd + FooterField::Signature, signature.size()) == signature;
}

bool hasAlphaByExtension(const BoundedReader& file) {
    if (!hasFooter(file, paddedFooterBytes)) return false;
    ByteCursor input(file, file.size() - paddedFooterBytes + FooterField::ExtensionOffset);
    // Widened to 64 bits so that adding the field's position cannot wrap. An offset beyond the
    // file makes the seek or the read fail, which counts as no alpha.
    const std::uint64_t offset = input.little<std::uint32_t>();
    return offset > 0 && input.seek(offset + ExtensionField::AlphaType) &&
           input.nextByte() == multipliedAlphaType;
}

// All that tells a file without a footer from one of another format. FileReadable: nothing speaks against it.
FileTest testPlainHeader(const std::uint8_t* header, PixelKind kind) {
    if (header[HeaderField::Descriptor] & Descriptor::Interleaving) return FileEncodingUnsupported;
    const int bits = header[HeaderField::PixelBits];
    // Depths below 8 give 0 bytes and are refused by the range check that follows.
    const int pixelBytes = bits == 15 ? 2 : bits / 8;
    const bool isSane = header[HeaderField::HasColorMap] < 2 && header[HeaderField::MapEntryBits] % 8 == 0 &&
                        littleEndian<std::uint16_t>(header + HeaderField::Width) != 0 &&
                        littleEndian<std::uint16_t>(header + HeaderField::Height) != 0 && pixelBytes >= 1 &&
                        pixelBytes <= 4;
    const bool needsOneByte = kind == PixelKind::ColorMapped || kind == PixelKind::Gray;
    // One byte per pixel cannot be true color, and several bytes cannot be an index or a gray
    // value.
    const bool isWrongDepth = pixelBytes == 1 ? kind == PixelKind::TrueColor : needsOneByte;
    return isSane && !isWrongDepth ? FileReadable : FileOfOtherFormat;
}

// With neither bit set the first stored row is the bottom one, read from left to right.
Orientation orientationOf(std::uint8_t descriptor) {
    const bool isMirrored = descriptor & Descriptor::RightToLeft;
    if (descriptor & Descriptor::TopToBottom)
        return isMirrored ? Orientation::TopRight : Orientation::TopLeft;
    return isMirrored ? Orientation::BottomRight : Orientation::BottomLeft;
}

} // namespace

FileTest TargaHeader::read(const BoundedReader& file) {
    std::uint8_t header[headerBytes];
    if (!file.read(0, sizeof header, header)) return FileOfOtherFormat;
    const int type = header[HeaderField::ImageType];
    // Types 9, 10 and 11 are the run-length forms of 1, 2 and 3. Type 8 itself stays as it is and
    // ends as unsupported.
    isRunLengthEncoded = type > runLengthType;
    const auto kind = PixelKind(isRunLengthEncoded ? type - runLengthType : type);
    // A footer outweighs a header that looks wrong: such a file is Targa, and the checks below
    // decide whether it can be decoded.
    if (const FileTest test = testPlainHeader(header, kind);
        test != FileReadable && !hasFooter(file, footerBytes))
        return test;

    const int bits = header[HeaderField::PixelBits];
    const int mapLength = littleEndian<std::uint16_t>(header + HeaderField::MapLength);
    const int entryBits = header[HeaderField::MapEntryBits];
    const std::uint8_t descriptor = header[HeaderField::Descriptor];
    // Points at the color map for now, which is where `readColorMap` needs it. It moves on to the
    // pixels only after that.
    dataOffset = headerBytes + header[HeaderField::IdLength];
    if (kind == PixelKind::TrueColor && isColorDepth(bits)) {
        setModel(ModelKind::Rgb);
        if (bits == 32 ||
            (bits == 24 && (descriptor == Descriptor::EightAlphaBits || hasAlphaByExtension(file))))
            bitsPerPixel = 32;
    } else if (kind == PixelKind::Gray && bits == 8) {
        setModel(ModelKind::Gray);
    } else if (kind == PixelKind::ColorMapped && bits == 8 &&
               readColorMap(file, dataOffset, mapLength, entryBits)) {
        setModel(ModelKind::Palette);
    } else {
        return FileEncodingUnsupported;
    }
    // A map may also precede gray or true-color pixels, and must be skipped there too. With no
    // image id and 256 entries of 24 bits the pixels start at 18 + 768 = 786.
    if (header[HeaderField::HasColorMap] || kind == PixelKind::ColorMapped)
        dataOffset += bytesOfDepth(entryBits) * std::uint64_t(mapLength);

    pixelBytes = bytesOfDepth(bits);
    width = littleEndian<std::uint16_t>(header + HeaderField::Width);
    height = littleEndian<std::uint16_t>(header + HeaderField::Height);
    orientation = orientationOf(descriptor);
    sideCars = {.units = GroundUnits::Metre};
    // The densest data are full run packets: with 3 bytes per pixel, 4 bytes give 128 pixels, or
    // 32 per byte. A file too short even for that is reported as truncated.
    const double mostPixelsPerByte = double(longestPacket) / double(1 + pixelBytes);
    return isPlausibleFor(file.size(), mostPixelsPerByte) ? FileReadable : FileTruncated;
}

// The alpha of the entries is not delivered.
bool TargaHeader::readColorMap(const BoundedReader& file, std::uint64_t offset, int entries, int entryBits) {
    // These limits also keep the reads within the two arrays, which hold 256 entries of 4 bytes.
    if (entries < 1 || entries > mostMapEntries || !isColorDepth(entryBits)) return false;
    const auto count = std::size_t(entries);
    std::uint8_t stored[4 * mostMapEntries], colors[4 * mostMapEntries];
    // Entries that the file lacks become zeros, so a map cut short does not fail here.
    file.readPadded(offset, count * bytesOfDepth(entryBits), stored);
    colorsToRgba(stored, bytesOfDepth(entryBits), count, colors);
    palette.resize(3 * count);
    narrowFromRgba(colors, StoredOrder::Rgb, count, palette.data());
    return true;
}

void TargaHeader::addProperties(FormatCodecPropertySetIterator& list) const {
    if (bitsPerPixel == 32) list.add(TargaTransparency());
}

// The header is held by reference and must outlive the iterator.
TargaRowIterator::TargaRowIterator(const TargaHeader& header, BoundedReader file)
    : SequentialRowIterator(header), m_header(header), m_input(std::move(file)),
      m_stored(std::size_t(header.width) * header.pixelBytes) {}

bool TargaRowIterator::restart() {
    // Pixels left over from a packet of the previous pass would otherwise spill into the first
    // row.
    m_packet = {};
    return m_input.seek(m_header.dataOffset);
}

bool TargaRowIterator::decodeRow(int, std::uint8_t* pixels) {
    // The row number is not needed, as the cursor already stands at the next row. Only pixels that
    // were there are converted, and a short row returns false.
    const std::size_t count =
        m_header.isRunLengthEncoded ? readPackets() : readPixels(0, std::size_t(width()));
    if (m_header.pixelBytes == 1)
        std::copy_n(m_stored.data(), count, pixels);
    else
        colorsToRgba(m_stored.data(), m_header.pixelBytes, count, pixels);
    return count == std::size_t(width());
}

std::size_t TargaRowIterator::readPixels(std::size_t first, std::size_t count) {
    const std::size_t bytes = m_header.pixelBytes;
    // The division drops a pixel that is only partly there: 8 bytes at 3 per pixel count as 2.
    return m_input.readSome(count * bytes, &m_stored[first * bytes]) / bytes;
}

std::size_t TargaRowIterator::readPackets() {
    const auto pixelsInRow = std::size_t(width());
    const std::size_t bytes = m_header.pixelBytes;
    for (std::size_t x = 0; x < pixelsInRow;) {
        if (m_packet.pixelsLeft == 0) {
            const int head = m_input.nextByte();
            if (head < 0) return x;
            // 0x83 announces a run of 4 pixels, 0x02 three separate ones. The count is at least 1,
            // so the loop makes progress.
            m_packet = {.pixelsLeft = std::size_t(head & ~runPacket) + 1, .isRun = (head & runPacket) != 0};
            if (m_packet.isRun && !m_input.read(bytes, m_packet.pixel)) return x;
        }
        // Stops at the end of the row. If a run of 4 starts at x = 8 in a row of 10, two pixels go
        // here and two stay in `m_packet` for the next row.
        const std::size_t count = std::min(m_packet.pixelsLeft, pixelsInRow - x);
        // A source step of 0 repeats the one stored pixel.
        if (m_packet.isRun)
            copySamples(m_packet.pixel, /*sourceStep=*/0, &m_stored[x * bytes], bytes, bytes, count);
        else if (const std::size_t delivered = readPixels(x, count); delivered < count)
            return x + delivered;
        m_packet.pixelsLeft -= count;
        x += count;
    }
    return pixelsInRow;
}

} // namespace Pictor
