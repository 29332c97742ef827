/*
 * Parses the subheader of one image segment and judges whether its pixels can be decoded.
 * NITFImageHeader::read passes one field reader through readKind, readBands and readLayout; each
 * starts where the one before stopped, since optional fields and band lists move all that follows.
 * The sizes are checked next, and only then is the block table read, which is given the image
 * filled so far. A failure at any of these steps yields no header at all.
 */
#include "Pictor/Codecs/Nitf/NITFImageHeader.h"

#include "Pictor/Codecs/Streams/FieldText.h"

namespace Pictor {

namespace {

constexpr std::size_t downgradeOffset = 284, rowsOffset = 333;
constexpr int largestBlockSide = 8192;

constexpr NITFField commonFields[] = {
    {"NITF_IID1", 2, 10},
    {"NITF_IDATIM", 12, 14},
    {"NITF_TGTID", 26, 17},
    {"NITF_ISCLAS", 123, 1},
};
constexpr NITFField fieldsOf21[] = {
    {"NITF_IID2", 43, 80},    {"NITF_ISCLSY", 124, 2}, {"NITF_ISCODE", 126, 11}, {"NITF_ISCTLH", 137, 2},
    {"NITF_ISREL", 139, 20},  {"NITF_ISDCTP", 159, 2}, {"NITF_ISDCDT", 161, 8},  {"NITF_ISDCXM", 169, 4},
    {"NITF_ISDG", 173, 1},    {"NITF_ISDGDT", 174, 8}, {"NITF_ISCLTX", 182, 43}, {"NITF_ISCATP", 225, 1},
    {"NITF_ISCAUT", 226, 40}, {"NITF_ISCRSN", 266, 1}, {"NITF_ISSRDT", 267, 8},  {"NITF_ISCTLN", 275, 15},
};
// Bytes 264 to 283 have the key NITF_ISCTRLN here, while version 2.1 has NITF_ISCTLN for its own
// field; a lookup must use the key of the file's version.
constexpr NITFField fieldsOf20[] = {
    {"NITF_ITITLE", 43, 80},  {"NITF_ISCODE", 124, 40},  {"NITF_ISCTLH", 164, 40}, {"NITF_ISREL", 204, 40},
    {"NITF_ISCAUT", 244, 20}, {"NITF_ISCTRLN", 264, 20}, {"NITF_ISDWNG", 284, 6},
};
constexpr NITFField downgradeEvent[] = {{"NITF_ISDEVT", 290, 40}};
// The offsets are those without a downgrade event and serve all versions; with an event, NITF_IREP
// is read at 352 + 40 = 392.
constexpr NITFField shiftedFields[] = {
    {"NITF_ISORCE", 291, 42}, {"NITF_PVTYPE", 349, 3}, {"NITF_IREP", 352, 8},
    {"NITF_ICAT", 360, 8},    {"NITF_ABPP", 368, 2},   {"NITF_PJUST", 370, 1},
};

// Each in the order of its enumeration.
constexpr std::string_view valueTypes[] = {"INT", "B", "SI", "R", "C"};
constexpr std::string_view representations[] = {"MONO",    "RGB",   "RGB/LUT", "MULTI",   "NODISPLY",
                                                "NVECTOR", "POLAR", "VPH",     "YCbCr601"};
constexpr std::string_view coordinateLetters = " UGCNSD", interleaveLetters = "SBPR";

// The position of the name becomes the value, so a new name needs its place in both the list and
// the enumeration. When nothing matches, `code` still gets a value outside the enumeration, and
// the caller must give up.
template <class Code>
bool decode(std::string_view text, std::span<const std::string_view> names, Code& code) {
    const auto found = std::ranges::find_if(names, [text](auto name) { return equalsNoCase(name, text); });
    code = Code(found - names.begin());
    return found != names.end();
}

// Unlike the names, letters must match in case. The zero that a failed reader returns is in
// neither list and is refused.
template <class Code> bool decode(char letter, std::string_view letters, Code& code) {
    const std::size_t index = letters.find(letter);
    code = Code(index);
    return index != std::string_view::npos;
}

std::vector<std::uint8_t> readLookupTables(NITFFieldReader& fields) {
    const std::int64_t tableCount = fields.length(1);
    // Without tables the field for the number of entries is absent too, so it must not be read.
    if (tableCount == 0) return {};
    const std::int64_t entries = fields.length(5);
    // The bytes are consumed before the table count is judged, so that the next band is read from
    // the right place even if these tables are not used.
    const std::string_view tables = fields.bytes(tableCount * entries);
    if (tableCount > 3 || fields.hasFailed()) return {};
    // Three tables hold red, green and blue one after the other. With one or two, the step of 0
    // takes all channels from the first table, which gives gray.
    const std::size_t channelStep = tableCount == 3 ? std::size_t(entries) : 0;
    std::vector<std::uint8_t> palette(3 * std::min<std::size_t>(std::size_t(entries), 256));
    for (std::size_t i = 0; i < palette.size(); ++i)
        palette[i] = std::uint8_t(tables[i % 3 * channelStep + i / 3]);
    return palette;
}

// "/2" means one half and gives 0.5; "2.0" gives 2. A divisor of 0 gives 0, which the placement
// treats as 1.
double magnificationOf(std::string_view field) {
    if (!field.starts_with('/')) return leadingReal(field);
    const double divisor = leadingReal(field.substr(1));
    return divisor == 0 ? 0 : 1 / divisor;
}

} // namespace

std::optional<NITFImageHeader> NITFImageHeader::read(const NITFFileHeader& fileHeader,
                                                     const BoundedReader& file, int segmentIndex) {
    // A negative index becomes huge as an unsigned number and is refused as well.
    if (std::size_t(segmentIndex) >= fileHeader.segments.size()) return {};
    const NITFSegmentInfo& segment = fileHeader.segments[std::size_t(segmentIndex)];
    if (segment.type != NITFSegmentType::Image) return {};
    NITFImageHeader image;
    image.segmentIndex = segmentIndex;
    image.dataOffset = segment.dataOffset;
    image.dataLength = segment.dataLength;

    const std::string subheader = file.readText(segment.subheaderOffset, segment.subheaderLength);
    const std::size_t shift = nitfDowngradeShift(fileHeader.version, subheader, downgradeOffset);
    NITFFieldReader fields(subheader, rowsOffset + shift);
    if (!image.readKind(fileHeader.version, fields)) return {};
    image.readBands(fields);
    // The reader is asked once for all three steps. This must come before the block table, which
    // would otherwise be read from sizes that were never there.
    if (!image.readLayout(fields) || fields.hasFailed() || !image.hasValidSizes()) return {};
    image.readMetadata(fileHeader.version, subheader, shift);

    auto blocks = NITFBlockTable::read(fileHeader, image, file);
    if (!blocks) return {};
    image.blocks = std::move(*blocks);
    return image;
}

NITFCoding NITFImageHeader::coding() const {
    if (compression.starts_with('N')) {
        constexpr int depths[] = {1, 8, 12, 16, 32, 64};
        // Without compression only these sample widths are handled; below, every compressed form
        // needs 8 bits.
        return std::ranges::count(depths, bitsPerSample) ? NITFCoding::Uncompressed : NITFCoding::Unsupported;
    }
    if (bitsPerSample != 8) return NITFCoding::Unsupported;
    if (compression.ends_with('3') && interleave != NITFInterleave::Row) return NITFCoding::Jpeg;
    if (compression.ends_with('4') && bandCount() == 1 && interleave == NITFInterleave::Block &&
        blockWidth == vqBlockSide && blockHeight == vqBlockSide)
        return NITFCoding::VectorQuantized;
    return isJpeg2000Readable() ? NITFCoding::Jpeg2000 : NITFCoding::Unsupported;
}

bool NITFImageHeader::isSupported(const NITFFileHeader& fileHeader) const {
    if (valueType == NITFValueType::Complex || coding() == NITFCoding::Unsupported) return false;
    // The codes of a vector-quantized image mean nothing without the tables of the file header.
    return coding() != NITFCoding::VectorQuantized || !fileHeader.vqTables.empty();
}

bool NITFImageHeader::isThreeBandColor() const {
    return bandCount() == 3 && bitsPerSample == 8 &&
           (representation == NITFRepresentation::Rgb || representation == NITFRepresentation::YCbCr);
}

std::uint64_t NITFImageHeader::padSample() const {
    constexpr std::uint64_t sign = 0x800;
    if (bitsPerSample != 12 || valueType != NITFValueType::Signed) return blocks.padValue();
    // Extends the sign of a 12-bit value: 0xFFF becomes 0x7FF - 0x800 = -1, with all upper bits
    // set, while 0x7FF stays as it is.
    return ((blocks.padValue() & 0xFFF) ^ sign) - sign;
}

void NITFImageHeader::readMetadata(NITFVersion version, std::string_view subheader, std::size_t shift) {
    if (version == NITFVersion::Other) return;
    metadata.extractFieldValues(subheader, commonFields);
    if (version == NITFVersion::V21)
        metadata.extractFieldValues(subheader, fieldsOf21);
    else
        metadata.extractFieldValues(subheader, fieldsOf20);
    if (shift > 0) metadata.extractFieldValues(subheader, downgradeEvent);
    metadata.extractFieldValues(subheader, shiftedFields, shift);
}

bool NITFImageHeader::readKind(NITFVersion version, NITFFieldReader& fields) {
    rows = fields.integer(8);
    columns = fields.integer(8);
    if (!decode(fields.text(3), valueTypes, valueType)) return false;
    representationText = fields.text(8);
    if (!decode(representationText, representations, representation)) return false;
    if (!decode(fields.text(8), nitfCategories, category)) return false;
    actualBits = fields.integer(2);
    // This byte is kept only as NITF_PJUST in the metadata.
    fields.skip(1);

    // The kind must be final before the next field: for None there are no corners, and reading 60
    // bytes for them would swallow the comment count and what follows.
    if (!decode(fields.letter(), coordinateLetters, coordinateKind)) return false;
    if (version == NITFVersion::V20 && coordinateKind == NITFCoordinateKind::UtmNorth)
        coordinateKind = NITFCoordinateKind::None; // there the N stands for "none"
    if (coordinateKind != NITFCoordinateKind::None) corners = fields.bytes(60);
    commentCount = int(fields.length(1));
    comments = fields.bytes(80 * commentCount);
    compression = fields.bytes(2);
    // The rate is present only for compressed images.
    if (!compression.starts_with('N')) compressionRate = fields.bytes(4);
    return true;
}

void NITFImageHeader::readBands(NITFFieldReader& fields) {
    std::int64_t count = fields.length(1);
    // One digit holds up to 9 bands; a 0 there says that five more digits give the count.
    if (count == 0) count = fields.length(5);
    // Stopping at a failure keeps a wrong count, up to 99999, from filling the list with empty
    // bands. The incomplete band stays in it, but read() then drops the image.
    for (; count > 0 && !fields.hasFailed(); --count) {
        NITFBandInfo& band = bands.emplace_back();
        band.representation = fields.text(2);
        band.subcategory = fields.text(6);
        fields.skip(4);
        band.palette = readLookupTables(fields);
    }
    fields.skip(1);
}

bool NITFImageHeader::readLayout(NITFFieldReader& fields) {
    interleaveLetter = fields.letter();
    if (!decode(interleaveLetter, interleaveLetters, interleave)) return false;
    blocksPerRow = fields.integer(4);
    blocksPerColumn = fields.integer(4);
    blockWidth = fields.integer(4);
    blockHeight = fields.integer(4);
    // In an image larger than a block may be, 0 stands for a single block of the image's own width or height.
    if (std::max(columns, rows) > largestBlockSide) {
        // With 10000 columns, one block per row and a width of 0, the block becomes 10000 wide. In
        // a smaller image the 0 remains and hasValidSizes() refuses it.
        if (blocksPerRow == 1 && blockWidth == 0) blockWidth = columns;
        if (blocksPerColumn == 1 && blockHeight == 0) blockHeight = rows;
    }
    bitsPerSample = fields.integer(2);
    if (actualBits == 0) actualBits = bitsPerSample;
    displayLevel = fields.integer(3);
    attachmentLevel = fields.integer(3);
    locationRow = fields.integer(5);
    locationColumn = fields.integer(5);
    magnification = magnificationOf(fields.bytes(4));
    // The user-defined area comes first in the subheader, then the extended one; recordOf searches
    // them in the same order.
    for (std::string& area : extensionAreas) area = fields.extensionArea();
    return displayLevel >= 1;
}

// The blocks must cover the image but may reach beyond it: 4 blocks of 256 hold 1000 columns. The
// products fit in an int, as both factors have at most four digits, or the block count is 1 where
// readLayout has put in the image's own size.
bool NITFImageHeader::hasValidSizes() const {
    return imageBytes(columns, rows, 1) > 0 &&
           std::min({bandCount(), actualBits, bitsPerSample, blocksPerRow, blocksPerColumn, blockWidth,
                     blockHeight}) >= 1 &&
           blocksPerRow * blockWidth >= columns && blocksPerColumn * blockHeight >= rows;
}

} // namespace Pictor
