/*
 * Reads a picture into a list of raster operations and draws rows from that list on demand.
 * OpcodeWalk checks the header, then goes through the opcodes in file order, because the length of
 * one is what leads to the next; rasters become records with unpacked pixels, the rest is skipped.
 * PictDecoder::read takes the records over, chooses between a palette and an RGB model and limits
 * the pixels to be drawn. drawRow relies on a read that succeeded, and paints the records in the
 * order of the file, so later ones lie on top.
 */
#include "Pictor/Codecs/Pict/PictDecoder.h"

#include "Pictor/Codecs/Framework/RowConversions.h"
#include "Pictor/Codecs/Streams/ByteCursor.h"

#include <bit>

namespace Pictor {

namespace {

constexpr std::uint64_t pictureOffset = 512;
// Also ends the search for the version opcode. A file has to be longer than this, so the search
// over zeros stays inside it.
constexpr std::uint64_t longestRefusedFile = 1024;
constexpr unsigned pixelMapFlag = 0x8000;    // in the row bytes
constexpr unsigned deviceTableFlag = 0x8000; // the entries of a color table are in order
constexpr unsigned ditherFlag = 64;          // in the transfer mode
constexpr std::size_t shortestPackedRow = 8;
constexpr std::size_t longestRowWithByteCount = 250;
constexpr std::size_t rowSlack = 8;                  // writers pad rows
constexpr std::uint64_t mostPixelBytes = 1ULL << 32; // of all bitmaps together

namespace Opcode {
enum : unsigned {
    Version = 0x11,
    BackgroundPattern = 0x12,
    PenPattern = 0x13,
    FillPattern = 0x14,
    OperationColor = 0x1F,
    BitsRect = 0x90,
    BitsRegion = 0x91,
    PackedBitsRect = 0x98,
    PackedBitsRegion = 0x99,
    DirectBitsRect = 0x9A,
    DirectBitsRegion = 0x9B,
    End = 0xFF,
};
}

enum class PatternType : std::uint16_t { PixelMap = 1, Dither = 2 };
enum class PackType : std::uint16_t { Unpacked = 1, UnpackedWithoutPad = 2 };

// What follows the fixed bytes of an opcode: a length of 8, 16 or 32 bits and as many bytes, or a shape,
// whose 16-bit length counts itself.
enum class Tail { None, Length8, Length16, Length32, Shape };

// Both ends of a range belong to it. follow handles the opcodes that it draws or parses before it
// looks here.
struct SkippedOpcodes {
    unsigned first, last;
    unsigned fixedBytes;
    Tail tail = Tail::None;
};

// Those that are not listed have no data, or between 0x100 and 0x7FFF twice their high byte.
constexpr SkippedOpcodes skippedOpcodes[] = {
    {0x01, 0x01, 0, Tail::Shape},
    {0x02, 0x02, 8},
    {0x03, 0x03, 2},
    {0x04, 0x04, 1},
    {0x05, 0x05, 2},
    {0x06, 0x07, 4},
    {0x08, 0x08, 2},
    {0x09, 0x0A, 8},
    {0x0B, 0x0C, 4},
    {0x0D, 0x0D, 2},
    {0x0E, 0x0F, 4},
    {0x10, 0x10, 8},
    {0x11, 0x11, 1},
    {0x15, 0x16, 2},
    {0x1A, 0x1B, 6},
    {0x1D, 0x1D, 6},
    {0x20, 0x20, 8},
    {0x21, 0x21, 4},
    {0x22, 0x22, 6},
    {0x23, 0x23, 2},
    {0x24, 0x27, 0, Tail::Length16},
    {0x28, 0x28, 4, Tail::Length8},
    {0x29, 0x2A, 1, Tail::Length8},
    {0x2B, 0x2B, 2, Tail::Length8},
    {0x2C, 0x2F, 0, Tail::Length16},
    {0x30, 0x37, 8},
    {0x40, 0x47, 8},
    {0x50, 0x57, 8},
    {0x60, 0x67, 12},
    {0x68, 0x6F, 4},
    {0x70, 0x77, 0, Tail::Shape},
    {0x80, 0x87, 0, Tail::Shape},
    {0x92, 0x97, 0, Tail::Length16},
    {0x9C, 0x9F, 0, Tail::Length16},
    {0xA0, 0xA0, 2},
    {0xA1, 0xA1, 2, Tail::Length16},
    {0xA2, 0xAF, 0, Tail::Length16},
    {0xD0, 0xFE, 0, Tail::Length32},
    {0x8100, 0xFFFF, 0, Tail::Length32},
};

// Bitmaps that are mixed with what lies below them cost time for each pixel, and a blank one takes few bytes.
constexpr std::uint64_t mostDrawnPixels(std::uint64_t framePixels, std::uint64_t fileBytes) {
    // A frame of 1,000,000 pixels in a file of 10,000 bytes may draw 1,000,000 + 536,870,912 +
    // 640,000 pixels, overlaps counted each time.
    constexpr std::uint64_t mixedPixelsOfAnyFile = 1 << 29, mixedPixelsPerByte = 64;
    return framePixels + mixedPixelsOfAnyFile + mixedPixelsPerByte * fileBytes;
}

// Collects the raster operations. Functions that return bool return false for a picture that cannot be drawn.
class OpcodeWalk {
public:
    explicit OpcodeWalk(const BoundedReader& file) : m_input(file, pictureOffset) {}

    // Returns false when the file is no picture at all.
    bool readHeader();
    bool readOpcodes();

    PictRectangle frame;
    std::vector<PictBlitRecord> records; // without those that a later one covers
    // Stays set for the rest of the walk, and makes the picture RGB even if a single record is
    // left.
    bool hasCoveredRecords = false;

private:
    unsigned word() { return m_input.big<std::uint16_t>(); }
    PictColor readColor();
    PictRectangle readRectangle();
    bool follow(unsigned opcode);
    bool skipTail(Tail tail);
    bool skipPattern();
    bool readIndexed(Tail mask);
    bool readDirect();
    bool readIndexedMap(PictBlitRecord& record);
    bool readColorTable(std::vector<PictColor>& palette);
    bool readPlacement(PictBlitRecord& record);
    bool readPixels(PictBlitRecord& record, std::size_t storedRowBytes);
    bool unpackRow(const PictBlitRecord& record, std::size_t storedRowBytes);
    void dropCoveredRecords();

    ByteCursor m_input;
    // The total of the rasters unpacked so far. Patterns count, and so do records that were
    // dropped since, so repeated covering does not get round the limit.
    std::uint64_t m_pixelBytes = 0;
    bool m_hasWideOpcodes = false;
    // Goes into the records that follow the opcode; those already read keep the color they were
    // given.
    PictColor m_operationColor = pictBlack;
    std::vector<std::uint8_t> m_row;
};

PictColor OpcodeWalk::readColor() {
    // Values in braces are evaluated from left to right, which keeps the reads in file order. As
    // arguments in parentheses they could be read in any order.
    return {m_input.big<std::uint16_t>(), m_input.big<std::uint16_t>(), m_input.big<std::uint16_t>()};
}

PictRectangle OpcodeWalk::readRectangle() {
    return {m_input.big<std::int16_t>(), m_input.big<std::int16_t>(), m_input.big<std::int16_t>(),
            m_input.big<std::int16_t>()};
}

bool OpcodeWalk::readHeader() {
    const std::uint64_t fileSize = m_input.file().size();
    const unsigned pictureSize = word();
    if (fileSize <= longestRefusedFile || pictureSize > fileSize) return false;
    frame = readRectangle();
    // Compared as unsigned numbers: a frame from -20 to -10 passes as 65516 < 65526, one from -10
    // to 10 does not. Equal edges, an empty frame, are refused as well.
    if (std::uint16_t(frame.top) >= std::uint16_t(frame.bottom) ||
        std::uint16_t(frame.left) >= std::uint16_t(frame.right))
        return false;
    // The version opcode is 00 11 in version 2 and 11 in version 1, so a leading zero tells them
    // apart before the zeros are passed over.
    m_hasWideOpcodes = m_input.peekByte() == 0;
    while (m_input.peekByte() == 0 && m_input.position() < longestRefusedFile) m_input.nextByte();
    if (m_input.nextByte() != Opcode::Version) return false;
    // For version 1 the sizes are compared modulo 65536, as the file stores the low half alone. A
    // file of 70,000 bytes has 69,488 after the offset; a picture that fills them states 3,952,
    // and the difference of 65,536 becomes 0. A stated size one byte too large gives 65,535 and is
    // refused.
    if (m_hasWideOpcodes) return word() == 0x02FF;
    // So short a signature needs the size to back it. It is 0 in some large pictures, and a file may be
    // padded to whole blocks.
    return m_input.nextByte() == 1 &&
           (pictureSize == 0 || std::uint16_t(fileSize - pictureOffset - pictureSize) < 512);
}

bool OpcodeWalk::readOpcodes() {
    for (;;) {
        // Data of odd length is followed by a pad byte in version 2. The picture starts at an even
        // offset, so the position in the file has the right parity.
        if (m_hasWideOpcodes) m_input.skip(m_input.position() % 2);
        const unsigned opcode = m_hasWideOpcodes ? word() : m_input.big<std::uint8_t>();
        // Some reads in follow go unchecked, such as the operation color; input that ended there
        // is noticed here, before an opcode is acted on.
        if (m_input.hasFailed()) return false;
        if (opcode == Opcode::End) return true;
        if (!follow(opcode)) return false;
        // Done after each opcode rather than at the end, so that covered pixels give their memory
        // back while the walk goes on.
        dropCoveredRecords();
    }
}

void OpcodeWalk::dropCoveredRecords() {
    // Only a plain copy hides what lies below, as the other modes can let the old color show or
    // take part. A destination is clipped to the frame, so containing the frame means filling it
    // exactly.
    if (records.size() < 2 || records.back().state.mode != TransferMode::SrcCopy ||
        !records.back().destination.contains(frame))
        return;
    records.erase(records.begin(), records.end() - 1);
    hasCoveredRecords = true;
}

bool OpcodeWalk::follow(unsigned opcode) {
    switch (opcode) {
    case Opcode::BackgroundPattern:
    case Opcode::PenPattern:
    case Opcode::FillPattern:
        return skipPattern();
    case Opcode::OperationColor:
        m_operationColor = readColor();
        return true;
    case Opcode::BitsRect:
    // The opcode does not decide whether rows are packed; unpackRow goes by the stored row bytes.
    // The region variants differ by a mask, which is passed over, so the whole destination is
    // drawn.
    case Opcode::PackedBitsRect:
        return readIndexed(Tail::None);
    case Opcode::BitsRegion:
    case Opcode::PackedBitsRegion:
        return readIndexed(Tail::Shape);
    case Opcode::DirectBitsRect:
        return readDirect();
    case Opcode::DirectBitsRegion:
        return false; // has no length to skip by, and its pixels would be missing
    }
    for (const SkippedOpcodes& range : skippedOpcodes) {
        if (opcode < range.first || opcode > range.last) continue;
        m_input.skip(range.fixedBytes);
        return skipTail(range.tail);
    }
    // Opcode 0xC00 has the high byte 12 and skips 24 bytes. Below 0x100 the high byte is 0 and
    // nothing is skipped, and from 0x8000 to 0x80FF there is no data either.
    return opcode > 0x7FFF || m_input.skip(2 * (opcode >> 8));
}

bool OpcodeWalk::skipTail(Tail tail) {
    switch (tail) {
    case Tail::None:
        return true;
    case Tail::Length8:
        return m_input.skip(m_input.big<std::uint8_t>());
    case Tail::Length16:
        return m_input.skip(word());
    case Tail::Length32:
        return m_input.skip(m_input.big<std::uint32_t>());
    case Tail::Shape:
        break;
    }
    const unsigned size = word();
    // A size of 10 leaves 8 bytes to skip. Sizes 0 and 1 are refused, since the unsigned
    // subtraction would wrap to a huge number.
    return size >= 2 && m_input.skip(size - 2);
}

// A pattern made of a pixel map states no total length, so it is parsed and unpacked like a raster
// just to find its end. The record is local and is never drawn.
bool OpcodeWalk::skipPattern() {
    const auto type = m_input.big<PatternType>();
    m_input.skip(8); // the pattern for screens of one bit
    if (type == PatternType::Dither) return m_input.skip(6);
    const unsigned rowBytes = word() & ~pixelMapFlag;
    PictBlitRecord pattern;
    return type == PatternType::PixelMap && readIndexedMap(pattern) && readPixels(pattern, rowBytes);
}

bool OpcodeWalk::readIndexed(Tail mask) {
    // The record joins the list before it is filled. If a step below fails, the walk ends and the
    // picture is refused, so a half-read record is not drawn.
    PictBlitRecord& record = records.emplace_back();
    const unsigned rowBytes = word();
    // The flag marks a pixel map with its own depth and colors. Without it this is a bitmap, for
    // which the record's default of one bit per pixel holds: 0 is white and 1 is black.
    if (rowBytes & pixelMapFlag) {
        if (!readIndexedMap(record)) return false;
    } else {
        record.bounds = readRectangle();
        record.palette = {pictWhite, pictBlack};
    }
    // The order is that of the file: rectangles and mode, then the mask, then the rows.
    return readPlacement(record) && skipTail(mask) && readPixels(record, rowBytes & ~pixelMapFlag);
}

bool OpcodeWalk::readIndexedMap(PictBlitRecord& record) {
    record.bounds = readRectangle();
    m_input.skip(16); // version, packing, resolution
    const unsigned pixelType = word();
    const unsigned pixelSize = word();
    const unsigned componentCount = word();
    const unsigned componentSize = word();
    m_input.skip(12);
    record.pixelSize = int(pixelSize);
    // Leaves depths of 1, 2, 4 and 8 bits, the powers of two up to 8; a depth of 0 has no bit set
    // and fails.
    return pixelType == 0 && componentCount == 1 && componentSize == pixelSize && record.isIndexed() &&
           std::has_single_bit(pixelSize) && readColorTable(record.palette);
}

bool OpcodeWalk::readColorTable(std::vector<PictColor>& palette) {
    m_input.skip(4); // seed
    const bool isInOrder = word() & deviceTableFlag;
    // The file stores the count less one, so 0 means one color and 255 means 256, the most that a
    // byte can index.
    const unsigned count = word() + 1;
    if (count > 256) return false;
    // Indexes that no entry names stay black. If two entries name the same index, the later one
    // wins.
    palette.assign(count, pictBlack);
    for (unsigned position = 0; position < count; ++position) {
        const unsigned value = word();
        const unsigned index = isInOrder ? position : value;
        if (index >= count) return false;
        palette[index] = readColor();
    }
    return true;
}

bool OpcodeWalk::readDirect() {
    PictBlitRecord& record = records.emplace_back();
    m_input.skip(6); // base address, row bytes
    record.bounds = readRectangle();
    m_input.skip(2); // version
    const auto packType = m_input.big<PackType>();
    m_input.skip(14); // pack size, resolution, pixel type
    record.pixelSize = int(word());
    record.componentCount = int(word());
    m_input.skip(14);
    const bool hasPlanes =
        record.pixelSize == 32 && (record.componentCount == 3 || record.componentCount == 4);
    if ((record.pixelSize != 16 && !hasPlanes) || !readPlacement(record)) return false;

    // The row bytes of the file are skipped and worked out again from the width: 100 pixels of 32
    // bits give 400, even where three planes fill 300. This number decides below whether rows are
    // packed and how wide their length is.
    const auto rowBytes = std::size_t(record.bounds.width() * record.pixelSize / 8);
    // At 32 bits this is a width of 1. A plane is then one byte wide, so the four bytes of the
    // pixel can be read as four planes. At 16 bits the component count is not used.
    if (rowBytes < shortestPackedRow)
        record.componentCount = 4; // a pixel that is not packed keeps its unused byte
    else if (packType == PackType::Unpacked || packType == PackType::UnpackedWithoutPad)
        return false;
    return readPixels(record, rowBytes);
}

// Needs the bounds of the record and the frame, and leaves a destination in which each pixel has a
// source. Rows may move, columns may not.
bool OpcodeWalk::readPlacement(PictBlitRecord& record) {
    const PictRectangle wholeSource = readRectangle();
    const PictRectangle wholeDestination = readRectangle();
    // The dither flag changes nothing in how the record is drawn: 65 becomes 1, SrcOr.
    record.state = {TransferMode(word() & ~ditherFlag), m_operationColor};
    const PictRectangle source = wholeSource.clippedTo(record.bounds);
    const PictRectangle destination = wholeDestination.clippedTo(frame);
    if (source.left != destination.left || source.right != destination.right) return false;
    // A source with rows 0 to 10 drawn at -3 to 7 in a frame that starts at 0 has a shift of -3.
    // Its destination is clipped to rows 0 to 7, and sourceTop is 0 + 3, as three rows lie above
    // the frame.
    const int shift = wholeDestination.top - wholeSource.top;
    record.destination =
        destination.clippedTo({source.top + shift, source.left, source.bottom + shift, source.right});
    record.sourceTop = record.destination.top - shift;
    return true;
}

// Memory is taken row by row, as the file proves to hold them.
bool OpcodeWalk::readPixels(PictBlitRecord& record, std::size_t storedRowBytes) {
    if (record.bounds.isEmpty()) return false;
    const auto width = std::size_t(record.bounds.width());
    const auto bitsUsed = std::size_t(record.pixelSize == 32 ? 8 * record.componentCount : record.pixelSize);
    // Rounded up to whole bytes: 10 pixels of one bit take 2. At 32 bits the planes that are
    // present count, so 100 pixels with three components take 300.
    const std::size_t bytesUsed = (width * bitsUsed + 7) / 8;
    record.rowBytes = bytesUsed;
    // Row bytes of 0 are taken as one byte per pixel. Left at 0, no byte would be read and the
    // check of the row size below would refuse the raster.
    if (storedRowBytes == 0) storedRowBytes = width;
    m_pixelBytes += bytesUsed * std::size_t(record.bounds.height());
    if (m_pixelBytes > mostPixelBytes) return false;
    for (int y = 0; y < record.bounds.height(); ++y) {
        // A row may unpack to more than the pixels need, and the padding is cut off here; one that
        // is too short refuses the picture.
        if (!unpackRow(record, storedRowBytes) || m_row.size() < bytesUsed) return false;
        record.pixels.insert(record.pixels.end(), m_row.begin(), m_row.begin() + std::ptrdiff_t(bytesUsed));
    }
    return true;
}

// A packed row is its length, then packets: a flag below 128 and flag + 1 units, or a higher flag and one
// unit that stands 257 - flag times.
bool OpcodeWalk::unpackRow(const PictBlitRecord& record, std::size_t storedRowBytes) {
    // Rows this short are stored as they are, without a length in front.
    if (storedRowBytes < shortestPackedRow) {
        m_row.resize(storedRowBytes);
        return m_input.read(storedRowBytes, m_row.data());
    }
    // Some writers give shorter rows a length of two bytes, too; the first is 0 then.
    const bool hasWideLength = storedRowBytes > longestRowWithByteCount || m_input.peekByte() == 0;
    const std::uint64_t length = hasWideLength ? word() : m_input.big<std::uint8_t>();
    const std::uint64_t end = m_input.position() + length;
    const std::size_t unitBytes = record.pixelSize == 16 ? 2 : 1;
    m_row.clear();
    // A packet has at least two bytes, so a single one left before the end is padding, which the
    // seek below passes over.
    while (m_input.position() + 1 < end && !m_input.hasFailed()) {
        const std::size_t flag = m_input.big<std::uint8_t>();
        const std::size_t start = m_row.size();
        // What the packet holds in the file, while the row grows by what it stands for. Flag 250
        // with the byte 5 stores one byte and adds 257 - 250 = 7.
        const std::size_t stored = (flag < 128 ? flag + 1 : 1) * unitBytes;
        m_row.resize(start + (flag < 128 ? stored : (257 - flag) * unitBytes));
        // Checked before the bytes are read, so a damaged row cannot grow past its size by more
        // than one packet.
        if (m_row.size() > storedRowBytes + rowSlack) return false;
        m_input.read(stored, &m_row[start]);
        // For units of two bytes the loop copies from one unit back: flag 255 with 7C 00 gives 7C
        // 00 7C 00. After a literal packet the row is already full and the loop does nothing.
        if (unitBytes == 1 && flag >= 128)
            std::fill(m_row.begin() + std::ptrdiff_t(start), m_row.end(), m_row[start]);
        else
            for (std::size_t at = start + stored; at < m_row.size(); ++at) m_row[at] = m_row[at - unitBytes];
    }
    // A last packet that reaches beyond the stated length makes the row invalid.
    return !m_input.hasFailed() && m_input.position() <= end && m_input.seek(end);
}

} // namespace

// Expects a fresh decoder, as takePalette appends to the palette. A bad header means another
// format; whatever fails after it means a picture that is not supported.
FileTest PictDecoder::read(const BoundedReader& file) {
    OpcodeWalk walk(file);
    if (!walk.readHeader()) return FileOfOtherFormat;
    m_frame = walk.frame;
    width = m_frame.width();
    height = m_frame.height();
    index = 1;
    if (!hasValidSize() || !walk.readOpcodes() || walk.records.empty()) return FileEncodingUnsupported;

    m_records = std::move(walk.records);
    const PictBlitRecord& first = m_records.front();
    // Indexes can be kept only if no second raster, mode or covered record is involved, since
    // mixed colors need not be in the palette.
    const bool keepsIndices = m_records.size() == 1 && !walk.hasCoveredRecords && first.isIndexed() &&
                              first.state.mode == TransferMode::SrcCopy;
    setModel(keepsIndices ? ModelKind::Palette : ModelKind::Rgb);
    if (keepsIndices) takePalette(first);
    std::uint64_t drawnPixels = 0;
    for (const PictBlitRecord& record : m_records) drawnPixels += record.destination.pixelCount();
    const bool isPlausible = isPlausibleFor(drawnPixels, /*pixelsPerByte=*/1) &&
                             drawnPixels <= mostDrawnPixels(m_frame.pixelCount(), file.size());
    return isPlausible ? FileReadable : FileEncodingUnsupported;
}

void PictDecoder::takePalette(const PictBlitRecord& record) {
    std::uint32_t highestBrightness = 0;
    for (const PictColor& color : record.palette) {
        const auto entry = std::uint8_t(palette.size() / 3);
        for (const std::uint16_t channel : color) palette.push_back(std::uint8_t(channel >> 8));
        // Red goes to the lowest byte: 0x1100, 0x2200, 0x3300 become 0x332211. Of equally bright
        // entries the first becomes the fill value.
        const std::uint32_t brightness =
            brightnessOf(color[0] >> 8 | (color[1] & 0xFF00) | (color[2] & 0xFF00) << 8);
        if (brightness <= highestBrightness) continue;
        highestBrightness = brightness;
        fillValue.set(PixelType::Palette, entry);
    }
    std::uint8_t highestIndex = 0;
    // Bounds are not empty here, because readPixels refuses empty ones; the maximum below needs at
    // least one index.
    std::vector<std::uint8_t> indexes(std::size_t(record.bounds.width()));
    for (std::size_t row = 0; row < record.pixels.size(); row += record.rowBytes) {
        record.copyIndexes(&record.pixels[row], record.bounds.left, record.bounds.width(), indexes.data());
        highestIndex = std::max(highestIndex, std::ranges::max(indexes));
    }
    // Pixels may use indexes beyond the table. With two colors and a highest index of 5 the
    // palette grows from 6 to 18 bytes, and the new entries are black.
    palette.resize(std::max(palette.size(), 3 * (highestIndex + std::size_t(1))));
}

// Here y counts from the top of the frame, while records use the coordinates of the picture. The
// buffer takes one byte per pixel for a palette image and four for RGB.
void PictDecoder::drawRow(int y, std::uint8_t* pixels) const {
    if (modelKind == ModelKind::Palette) {
        const PictBlitRecord& record = m_records.front();
        const PictRectangle& area = record.destination;
        std::fill_n(pixels, width, fillValue.get<std::uint8_t>());
        if (const std::uint8_t* const row = record.rowAt(m_frame.top + y))
            record.copyIndexes(row, area.left, area.width(), pixels + (area.left - m_frame.left));
        return;
    }
    std::vector<PictColor> colors(std::size_t(width), pictWhite);
    // A record that has a row here is not empty and lies inside the frame, so its left edge is a
    // valid position in colors.
    for (const PictBlitRecord& record : m_records)
        if (const std::uint8_t* const row = record.rowAt(m_frame.top + y))
            record.drawOver(row, &colors[std::size_t(record.destination.left - m_frame.left)]);
    for (const PictColor& color : colors) {
        for (const std::uint16_t channel : color) *pixels++ = std::uint8_t(channel >> 8);
        *pixels++ = 255;
    }
}

} // namespace Pictor
