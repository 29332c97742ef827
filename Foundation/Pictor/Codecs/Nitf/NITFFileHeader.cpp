/*
 * Reads the file header: the version, the place of every segment, the metadata, and the RPF
 * locations and VQ tables that the user-defined data leads to. NITFFileHeader::read first takes a
 * piece of fixed size, just to learn the version, the shift and the header's length, and then the
 * whole header. One NITFFieldReader runs through the segment tables and on into the extension
 * areas, so these must be read in that order. The locations are loaded before the VQ tables, which
 * are found through them.
 */
#include "Pictor/Codecs/Nitf/NITFFileHeader.h"

#include "Pictor/Codecs/Nitf/NITFExtensions.h"
#include "Pictor/Codecs/Streams/ByteCursor.h"
#include "Pictor/Codecs/Streams/FieldText.h"

#include <cstdio>

namespace Pictor {

namespace {

constexpr std::size_t versionWidth = 9, downgradeOffset = 280, backgroundOffset = 297;
constexpr std::size_t headerLengthOffset = 354, segmentTablesOffset = 360;
constexpr std::size_t downgradeEventWidth = 40;

constexpr NITFField commonFields[] = {
    {"NITF_FHDR", 0, 9},  {"NITF_CLEVEL", 9, 2},   {"NITF_STYPE", 11, 4},   {"NITF_OSTAID", 15, 10},
    {"NITF_FDT", 25, 14}, {"NITF_FTITLE", 39, 80}, {"NITF_FSCLAS", 119, 1},
};
constexpr NITFField fieldsOf21[] = {
    {"NITF_FSCLSY", 120, 2}, {"NITF_FSCODE", 122, 11}, {"NITF_FSCTLH", 133, 2},  {"NITF_FSREL", 135, 20},
    {"NITF_FSDCTP", 155, 2}, {"NITF_FSDCDT", 157, 8},  {"NITF_FSDCXM", 165, 4},  {"NITF_FSDG", 169, 1},
    {"NITF_FSDGDT", 170, 8}, {"NITF_FSCLTX", 178, 43}, {"NITF_FSCATP", 221, 1},  {"NITF_FSCAUT", 222, 40},
    {"NITF_FSCRSN", 262, 1}, {"NITF_FSSRDT", 263, 8},  {"NITF_FSCTLN", 271, 15}, {"NITF_FSCOP", 286, 5},
    {"NITF_FSCPYS", 291, 5}, {"NITF_ENCRYP", 296, 1},  {"NITF_ONAME", 300, 24},  {"NITF_OPHONE", 324, 18},
};
constexpr NITFField fieldsOf20[] = {
    {"NITF_FSCODE", 120, 40}, {"NITF_FSCTLH", 160, 40}, {"NITF_FSREL", 200, 40},
    {"NITF_FSCAUT", 240, 20}, {"NITF_FSCTLN", 260, 20}, {"NITF_FSDWNG", 280, 6},
};
// The event follows the 6 characters of the downgrade field at 280. The offsets of the next table
// are those of a header without an event; with one, NITF_ONAME is read at 297 + 40 = 337.
constexpr NITFField downgradeEvent[] = {{"NITF_FSDEVT", 286, downgradeEventWidth}};
constexpr NITFField shiftedFieldsOf20[] = {
    {"NITF_FSCOP", 286, 5},  {"NITF_FSCPYS", 291, 5},  {"NITF_ENCRYP", 296, 1},
    {"NITF_ONAME", 297, 27}, {"NITF_OPHONE", 324, 18},
};

struct SegmentTable {
    NITFSegmentType type;
    int subheaderDigits, dataDigits;
};

using enum NITFSegmentType;

// The tables stand in the order of the header, because the reader cannot go back. The digits are
// the widths of the two lengths given for each segment.
constexpr SegmentTable tablesOf20[] = {{Image, 6, 10}, {Symbol, 4, 6},        {Label, 4, 3},
                                       {Text, 4, 5},   {DataExtension, 4, 9}, {ReservedExtension, 4, 7}};
constexpr SegmentTable tablesOf21[] = {
    {Image, 6, 10}, {Graphic, 4, 6}, {Text, 4, 5}, {DataExtension, 4, 9}, {ReservedExtension, 4, 7}};

std::span<const SegmentTable> tablesOf(NITFVersion version) {
    if (version == NITFVersion::V20) return tablesOf20;
    if (version == NITFVersion::V21) return tablesOf21;
    // The image table comes first in both known versions, so it is the only one read of another
    // version.
    return std::span(tablesOf21).first(1);
}

NITFVersion versionOf(std::string_view text) {
    if (equalsNoCase(text, "NITF02.00")) return NITFVersion::V20;
    return equalsNoCase(text, "NITF02.10") ? NITFVersion::V21 : NITFVersion::Other;
}

// The only binary field of the header: red, green and blue.
std::string backgroundText(std::string_view header) {
    const auto channel = [header](std::size_t index) {
        // Without the cast a byte above 127 could come out negative where char is signed. The
        // header must reach beyond byte 299, which read() has made sure of by starting its fields
        // at 360.
        return std::uint8_t(header[backgroundOffset + index]);
    };
    // Three numbers of 3 places, two commas and the closing zero fill the 12 bytes exactly.
    char text[12];
    std::snprintf(text, sizeof text, "%3d,%3d,%3d", channel(0), channel(1), channel(2));
    return text;
}

} // namespace

std::size_t nitfDowngradeShift(NITFVersion version, std::string_view header, std::size_t offset) {
    // In version 2.0 "999998" at 280 moves the header length from 354 to 394. Other versions give
    // 0 whatever the field says.
    return version == NITFVersion::V20 && fieldAt(header, offset, 6) == "999998" ? downgradeEventWidth : 0;
}

std::optional<NITFFileHeader> NITFFileHeader::read(const BoundedReader& file) {
    // The 40 extra bytes let the length field be found in the shifted header as well.
    const std::string start = file.readText(0, segmentTablesOffset + downgradeEventWidth);
    if (!startsWithNoCase(start, "NITF02")) return {};
    NITFFileHeader header;
    header.versionText = fieldAt(start, 0, versionWidth);
    header.version = versionOf(header.versionText);
    const std::size_t shift = nitfDowngradeShift(header.version, start, downgradeOffset);
    // An unreadable length gives 0. A length that ends before the segment tables makes the reader
    // below fail from its start, so read() returns nothing.
    const auto length = std::uint64_t(NITFFieldReader(start, headerLengthOffset + shift).length(6));
    if (!file.holds(0, length)) return {};

    const std::string bytes = file.readText(0, length);
    NITFFieldReader fields(bytes, segmentTablesOffset + shift);
    header.readSegmentTables(fields, length, file);
    // A failure within the segment tables rejects the file in every version, since the offsets of
    // the segments would be wrong.
    if (fields.hasFailed()) return {};
    // This is a view into `bytes`, which therefore has to live until the location table is loaded.
    const std::string_view userData = fields.extensionArea();
    // The call still matters: an area that is cut off makes the reader fail, which rejects
    // versions 2.0 and 2.1.
    fields.extensionArea(); // XHD holds nothing that is used
    // Of an unknown version it is a guess where these areas lie.
    if (fields.hasFailed() && header.version != NITFVersion::Other) return {};

    header.readMetadata(bytes, shift);
    header.loadLocationTable(userData, file);
    header.loadVqTables(file);
    return header;
}

int NITFFileHeader::countSegments(NITFSegmentType type) const {
    return int(std::ranges::count(segments, type, &NITFSegmentInfo::type));
}

std::optional<std::uint32_t> NITFFileHeader::findLocation(RpfLocation::Id id) const {
    const auto found = std::ranges::find(locations, id, &RpfLocation::id);
    return found == locations.end() ? std::nullopt : std::optional(found->offset);
}

void NITFFileHeader::readMetadata(std::string_view header, std::size_t shift) {
    if (version == NITFVersion::Other) return;
    metadata.extractFieldValues(header, commonFields);
    if (version == NITFVersion::V21) {
        metadata.extractFieldValues(header, fieldsOf21);
        metadata.setNameValue("NITF_FBKGC", backgroundText(header));
        return;
    }
    metadata.extractFieldValues(header, fieldsOf20);
    if (shift > 0) metadata.extractFieldValues(header, downgradeEvent);
    metadata.extractFieldValues(header, shiftedFieldsOf20, shift);
}

void NITFFileHeader::readSegmentTables(NITFFieldReader& fields, std::uint64_t headerLength,
                                       const BoundedReader& file) {
    // The segments follow the header without gaps. With a header of 404 bytes and a first segment
    // of 439 and 1000 bytes, the subheader is at 404, the data at 843 and the next subheader at
    // 1843.
    std::uint64_t offset = headerLength;
    for (const SegmentTable& table : tablesOf(version)) {
        for (std::int64_t count = fields.length(3); count > 0; --count) {
            const auto subheaderLength = std::uint64_t(fields.length(table.subheaderDigits));
            const auto dataLength = std::uint64_t(fields.length(table.dataDigits));
            // Only the subheader is tested, so a segment with incomplete data is kept. The offset
            // moves on in either case, as later segments are placed by the sum of all lengths
            // before them.
            if (file.holds(offset, subheaderLength))
                segments.push_back(
                    {table.type, offset, subheaderLength, offset + subheaderLength, dataLength});
            offset += subheaderLength + dataLength;
        }
        if (table.type == Graphic) fields.skip(3); // NUMX, the count of a reserved table
    }
}

// RPFHDR ends with the offset of the location section, whose numbers are big-endian:
//
//     offset size
//          6    2   count of records
//         14        the records: id (2), length (4), offset (4)
void NITFFileHeader::loadLocationTable(std::string_view userData, const BoundedReader& file) {
    constexpr std::size_t rpfHeaderBytes = 48;
    const auto rpfHeader = findTre(userData, "RPFHDR");
    if (!rpfHeader || rpfHeader->size() < rpfHeaderBytes) return;
    // These are bytes 44 to 47 of the record, counted from 0.
    const std::uint64_t section = bigEndian<std::uint32_t>(rpfHeader->data() + rpfHeaderBytes - 4);
    if (section == 0) return;
    // The count at 6 takes 2 bytes, and skipping 6 more leads to the first record at 14.
    ByteCursor cursor(file, section + 6);
    const int count = cursor.big<std::uint16_t>();
    cursor.skip(6);
    for (int i = 0; i < count; ++i) {
        const RpfLocation location{.id = cursor.big<std::uint16_t>(),
                                   .length = cursor.big<std::uint32_t>(),
                                   .offset = cursor.big<std::uint32_t>()};
        // The locations read before the cut stay in the list.
        if (cursor.hasFailed()) return;
        locations.push_back(location);
    }
}

// The section has 6 bytes of header, then a record of 14 bytes for each table. A record ends with the table's
// offset in the section.
void NITFFileHeader::loadVqTables(const BoundedReader& file) {
    const std::uint64_t section = findLocation(RpfLocation::LookupTables).value_or(0);
    if (section == 0) return;
    std::vector<std::uint8_t> tables(vqTableCount * vqTableBytes);
    for (std::size_t i = 0; i < vqTableCount; ++i) {
        std::uint8_t offset[4];
        // The offset is in the last 4 of a record's 14 bytes, so the first one is at 6 + 10 = 16
        // and the third at 16 + 28 = 44.
        if (!file.read(section + 16 + 14 * i, sizeof offset, offset) ||
            !file.read(section + bigEndian<std::uint32_t>(offset), vqTableBytes, &tables[i * vqTableBytes]))
            return;
    }
    // The tables are stored only when all four have been read; isSupported() takes an empty vector
    // to mean that there are none.
    vqTables = std::move(tables);
}

} // namespace Pictor
