#include "Pictor/Codecs/Georeference/ResourceCorrelation.h"

#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Codecs/Streams/FieldText.h"
#include "Pictor/Session/Exceptions.h"

#include <array>
#include <numbers>
#include <utility>

namespace Pictor {

namespace {

constexpr int nameText = 15117;

// The file is little-endian. Bytes that are not listed are 0.
//
// Header            offset size
//                      0    20   magic
//                     26     2   byte order, 0x4949
//                     28     2   a FileKind
//                     30     2   Records: number of directory entries
//                     32     4   offset of the directory
//                     36     4   Records: size of a directory entry
constexpr std::string_view magic = "IST RESOURCE FILE\r\x1A\r";
constexpr std::uint16_t littleOrder = 0x4949, bigOrder = 0x4D4D;
enum class FileKind : std::uint16_t { Records = 1, Tags = 2 };
namespace Header {
enum : std::size_t { ByteOrder = 26, Kind = 28, EntryCount = 30, Directory = 32, EntrySize = 36, Size = 40 };
}

// Directory entry      0     4   record type; 258 is the georeference
// of Records           4     2   byte order of the record
//                      6     2   1
//                      8     4   offset of the record
//                     12     4   its length
constexpr std::uint32_t georeferenceEntry = 258;
namespace Entry {
enum : std::size_t { Type = 0, ByteOrder = 4, One = 6, Offset = 8, Length = 12, Size = 16 };
}

// Georeference         0     2   byte order
// record, stored       4   2 2   rows, columns
// scrambled            8   8 8   lower-left corner of the turned image's bounding box, as doubles
//                     24     8   scale
//                     32     8   pixels per ground unit
//                     40     8   rotation in degrees
//                     48     2   0xFFFF
//                     52     2   further quarter turns, signed
//                     54     2   1
//                     56     2   palette index of the color, in the low byte
constexpr int georeferenceRecord = 2;
constexpr std::string_view georeferenceLayout = "ssss(2d2ddssssssl144c)";
constexpr std::uint16_t recordMarker = 0xFFFF;
namespace Record {
enum : std::size_t {
    ByteOrder = 0,
    Rows = 4,
    Columns = 6,
    X = 8,
    Y = 16,
    Scale = 24,
    Resolution = 32,
    Degrees = 40,
    Marker = 48,
    QuarterTurns = 52,
    One = 54,
    Color = 56,
    Size = 208
};
}

// Scrambling rotates each byte to the right, and the bytes of the record toward its start.
constexpr int scrambleBits = 3;
constexpr int scramblePlaces = 37;

// Directory of Tags    0     2   number of tags, 8
//                      2  8 * 12 each a tag word, the count 1, and a value
// The first four values are the offsets of doubles: origin x and y, first vector x and y. The fifth tells
// whether the color's top byte is 0, the last three are its other bytes, the lowest first.
constexpr std::array<std::uint32_t, 8> tagWords = {0xC011E, 0xC011F, 0xC0146, 0xC0147,
                                                   0x40148, 0x10149, 0x1014A, 0x1014B};
constexpr std::size_t tagDirectoryOffset = 44, tagDirectorySize = 2 + 12 * tagWords.size();
constexpr std::size_t tagOffset(std::size_t index) { return 2 + 12 * index; }
constexpr std::size_t tagValueOffset(std::size_t index) { return tagOffset(index) + 8; }

// Applies a layout up to its end or to the bracket that closes its group, and returns what follows that. A
// layout has a letter for each field (c, s, l, d for 1, 2, 4, 8 bytes) and groups in brackets, each with an
// optional count before it.
std::string_view reverseFields(std::uint8_t*& field, std::string_view layout) {
    for (;;) {
        const std::int64_t count = takeInteger(layout).value_or(1);
        if (takeCharacter(layout, '(')) {
            const std::string_view group = layout;
            for (std::int64_t i = 0; i < count; ++i) layout = reverseFields(field, group);
            continue;
        }
        const std::size_t power =
            layout.empty() ? layout.npos : std::string_view("csld").find(layout.front());
        if (power == layout.npos) return takeCharacter(layout, ')') ? layout : std::string_view();
        layout.remove_prefix(1);
        for (std::int64_t i = 0; i < count; ++i, field += 1 << power)
            std::reverse(field, field + (1 << power));
    }
}

} // namespace

void convertRecordByteOrder(std::uint8_t* record, int recordType) {
    if (recordType == georeferenceRecord) reverseFields(record, georeferenceLayout);
}

void swapDoubles(void* values, int count) {
    auto* value = static_cast<std::uint8_t*>(values);
    for (int i = 0; i < count; ++i) reverseFields(value, "d");
}

FormatCodecResourceCorrelation::FormatCodecResourceCorrelation(const FileSpecifier& image)
    : ClonedProperty(nameText) {
    placeBeside(image);
}

FormatCodecResourceCorrelation::FormatCodecResourceCorrelation(const ImageFormatCodec* codec,
                                                               const FileSpecifier& image,
                                                               ReadArgument* resolver)
    : ClonedProperty(nameText) {
    m_mode = ModelKind::Bitonal;
    find(codec, image, resolver, u".res");
}

bool FormatCodecResourceCorrelation::colour(ImagePixel& value, int& kind) const {
    value = m_color;
    kind = m_colorKind;
    return m_isValid;
}

bool FormatCodecResourceCorrelation::setColour(const ImagePixel& value, int kind) {
    const bool fits = m_bitsPerPixel == 1 ? kind == ColorCode::Bitonal || kind == ColorCode::PaletteIndex
                                          : m_bitsPerPixel >= 8 && kind == ColorCode::Rgb;
    if (!fits) return false;
    m_color = value;
    m_colorKind = kind;
    return true;
}

// --- reading

void FormatCodecResourceCorrelation::readSideCar() {
    if (!std::exchange(m_isValid, false)) return;
    const BoundedReader file(m_path.file);
    std::uint8_t header[Header::Size];
    if (!file.read(0, sizeof header, header) || std::memcmp(header, magic.data(), magic.size()) != 0) return;
    const auto kind = littleEndian<FileKind>(header + Header::Kind);
    if (kind == FileKind::Records) m_isValid = readRecords(file, header) && isPlausible();
    if (kind == FileKind::Tags) m_isValid = readTags(file, header) && isPlausible();
}

bool FormatCodecResourceCorrelation::readRecords(const BoundedReader& file, const std::uint8_t* header) {
    const auto count = littleEndian<std::uint16_t>(header + Header::EntryCount);
    const auto entries =
        file.readBlock(littleEndian<std::uint32_t>(header + Header::Directory), count * Entry::Size);
    if (!entries) return false;
    for (std::size_t index = count; index-- > 0;) { // the last georeference counts
        const std::uint8_t* const entry = entries->data() + index * Entry::Size;
        if (littleEndian<std::uint32_t>(entry + Entry::Type) != georeferenceEntry) continue;
        std::array<std::uint8_t, Record::Size> record;
        if (!file.read(littleEndian<std::uint32_t>(entry + Entry::Offset), record.size(), record.data()))
            return false;
        std::ranges::rotate(record, record.end() - scramblePlaces);
        for (std::uint8_t& byte : record) byte = std::rotl(byte, scrambleBits);
        if (littleEndian<std::uint16_t>(entry + Entry::ByteOrder) != littleOrder)
            convertRecordByteOrder(record.data(), georeferenceRecord);
        return applyRecord(record.data());
    }
    return false;
}

bool FormatCodecResourceCorrelation::applyRecord(const std::uint8_t* record) {
    // A record that was scrambled in another way would give a false placement.
    const auto order = littleEndian<std::uint16_t>(record + Record::ByteOrder);
    if ((order != littleOrder && order != bigOrder) ||
        littleEndian<std::uint16_t>(record + Record::Marker) != recordMarker)
        return false;

    const auto real = [record](std::size_t offset) { return littleEndian<double>(record + offset); };
    const double scale = real(Record::Scale);
    const double pixel = real(Record::Resolution) == 0 ? 1 : 1 / real(Record::Resolution);
    const int turns =
        m_mode == ModelKind::Bitonal ? littleEndian<std::int16_t>(record + Record::QuarterTurns) : 0;
    constexpr double pi = std::numbers::pi;
    m_color.set(PixelType::Palette, record[Record::Color]);
    m_colorKind = ColorCode::PaletteIndex;
    m_firstVector = {scale, scale};
    m_secondVector = {pixel, pixel};
    m_origin = {real(Record::X), real(Record::Y), 0};
    m_units = GroundUnits::Unknown;
    m_rotation = real(Record::Degrees) * pi / 180 + turns * pi / 2;

    // From the corner of the bounding box to that of the turned image.
    const double width = m_columns * pixel * scale, height = m_rows * pixel * scale;
    if (m_rotation == pi / 2) {
        m_origin.x += height;
    } else if (m_rotation == pi) {
        m_origin.x += width;
        m_origin.y += height;
    } else if (m_rotation == 3 * pi / 2) {
        m_origin.y += width;
    }
    return true;
}

bool FormatCodecResourceCorrelation::readTags(const BoundedReader& file, const std::uint8_t* header) {
    std::uint8_t tags[tagDirectorySize];
    if (!file.read(littleEndian<std::uint32_t>(header + Header::Directory), sizeof tags, tags) ||
        littleEndian<std::uint16_t>(tags) != tagWords.size())
        return false;
    const auto value = [&](std::size_t index) {
        return littleEndian<std::uint32_t>(tags + tagValueOffset(index));
    };
    double reals[4];
    for (std::size_t i = 0; i < std::size(reals); ++i)
        if (!file.read(value(i), sizeof(double), &reals[i])) return false;
    m_origin = {reals[0], reals[1], 0};
    m_firstVector = {reals[2], reals[3]};
    m_rotation = 0;
    m_color.set(PixelType::Rgba, std::array{std::uint8_t(value(5)), std::uint8_t(value(6)),
                                            std::uint8_t(value(7)), std::uint8_t(value(4) > 0 ? 0xFF : 0)});
    m_colorKind = ColorCode::Rgb;
    return true;
}

// --- writing

void FormatCodecResourceCorrelation::writeSideCar() {
    if (m_bitsPerPixel == 0) throw new FileIOException("Write file error", FileIOFailure::WriteFailed);
    std::vector<std::uint8_t> file(Header::Size);
    std::ranges::copy(magic, file.begin());
    putLittleEndian<std::uint16_t>(&file[Header::ByteOrder], littleOrder);
    if (m_bitsPerPixel == 1)
        appendRecord(file);
    else
        appendTags(file);
    replaceFile(file.size(), file.data());
}

void FormatCodecResourceCorrelation::appendRecord(std::vector<std::uint8_t>& file) {
    constexpr std::size_t recordOffset = std::size_t(Header::Size) + Entry::Size;
    file.resize(recordOffset + Record::Size);
    putLittleEndian<FileKind>(&file[Header::Kind], FileKind::Records);
    putLittleEndian<std::uint16_t>(&file[Header::EntryCount], 1);
    putLittleEndian<std::uint32_t>(&file[Header::Directory], Header::Size);
    putLittleEndian<std::uint32_t>(&file[Header::EntrySize], Entry::Size);

    std::uint8_t* const entry = &file[Header::Size];
    putLittleEndian<std::uint32_t>(entry + Entry::Type, georeferenceEntry);
    putLittleEndian<std::uint16_t>(entry + Entry::ByteOrder, littleOrder);
    putLittleEndian<std::uint16_t>(entry + Entry::One, 1);
    putLittleEndian<std::uint32_t>(entry + Entry::Offset, recordOffset);
    putLittleEndian<std::uint32_t>(entry + Entry::Length, Record::Size);

    if (m_secondVector.x == 0) m_secondVector.x = 1;
    const std::span record(&file[recordOffset], Record::Size);
    putLittleEndian<std::uint16_t>(&record[Record::ByteOrder], littleOrder);
    putLittleEndian<std::uint16_t>(&record[Record::Rows], std::uint16_t(m_rows));
    putLittleEndian<std::uint16_t>(&record[Record::Columns], std::uint16_t(m_columns));
    putLittleEndian<double>(&record[Record::X], m_origin.x);
    putLittleEndian<double>(&record[Record::Y], m_origin.y);
    putLittleEndian<double>(&record[Record::Scale], m_firstVector.x);
    putLittleEndian<double>(&record[Record::Resolution], 1 / m_secondVector.x);
    putLittleEndian<std::uint16_t>(&record[Record::Marker], recordMarker);
    putLittleEndian<std::uint16_t>(&record[Record::One], 1);
    putLittleEndian<std::uint16_t>(&record[Record::Color], m_color.get<std::uint16_t>());
    for (std::uint8_t& byte : record) byte = std::rotr(byte, scrambleBits);
    std::ranges::rotate(record, record.begin() + scramblePlaces);
}

void FormatCodecResourceCorrelation::appendTags(std::vector<std::uint8_t>& file) const {
    const double reals[] = {m_origin.x, m_origin.y, m_firstVector.x, m_firstVector.y};
    constexpr std::uint32_t realsOffset = tagDirectoryOffset + tagDirectorySize;
    file.resize(realsOffset + sizeof reals);
    putLittleEndian<FileKind>(&file[Header::Kind], FileKind::Tags);
    putLittleEndian<std::uint32_t>(&file[Header::Directory], tagDirectoryOffset);
    std::memcpy(&file[realsOffset], reals, sizeof reals);

    const std::uint8_t* const color = m_color.value;
    const std::uint32_t values[] = {realsOffset,   realsOffset + 8, realsOffset + 16, realsOffset + 24,
                                    color[3] == 0, color[0],        color[1],         color[2]};
    std::uint8_t* const tags = &file[tagDirectoryOffset];
    putLittleEndian<std::uint16_t>(tags, tagWords.size());
    for (std::size_t i = 0; i < tagWords.size(); ++i) {
        putLittleEndian<std::uint32_t>(tags + tagOffset(i), tagWords[i]);
        putLittleEndian<std::uint32_t>(tags + tagOffset(i) + 4, 1);
        putLittleEndian<std::uint32_t>(tags + tagValueOffset(i), values[i]);
    }
}

} // namespace Pictor
