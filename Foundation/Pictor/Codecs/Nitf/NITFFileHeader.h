// A NITF file (MIL-STD-2500A and C, versions 2.0 and 2.1) is a file header and segments, each a subheader
// followed by its data.
//
// File header.  offset size
//                    0    9   "NITF02.00" or "NITF02.10"
//                    9  333   origin, title and security: the `metadata`
//                  342   12   FL, the length of the file; not used
//                  354    6   HL, the length of this header
//                  360        a table for each type of segment: a count of 3 digits, then for each segment
//                             the lengths of its subheader and of its data
//                             UDHD and XHD, two extension areas (NITFExtensions.h)
//
// In version 2.0 a downgrade field of "999998" is followed by 40 more characters, in every kind of header.
#pragma once

#include "Pictor/Codecs/Nitf/NITFFields.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"

namespace Pictor {

// Of any other version 2 only the images are read.
enum class NITFVersion { V20, V21, Other };

// The bytes by which the fields behind the downgrade field at `offset` are moved: 40 or 0.
std::size_t nitfDowngradeShift(NITFVersion version, std::string_view header, std::size_t offset);

enum class NITFSegmentType : std::uint32_t {
    Image = 1,
    Graphic,
    Symbol,
    Text,
    Label,
    DataExtension,
    ReservedExtension,
};

// The subheader lies inside the file; the data may be cut off.
struct NITFSegmentInfo {
    NITFSegmentType type;
    std::uint64_t subheaderOffset, subheaderLength;
    std::uint64_t dataOffset, dataLength;
};

// Where a component of an RPF frame (MIL-STD-2411) lies in the file.
struct RpfLocation {
    enum Id : std::uint16_t { LookupTables = 132, SpatialData = 140 };

    std::uint16_t id;
    std::uint32_t length, offset;
};

struct NITFFileHeader {
    // A VQ code stands for 4 x 4 pixels. Each of four tables gives one row of them for every code.
    static constexpr std::size_t vqTableCount = 4, vqTableBytes = 4096 * 4;

    // Returns nothing for a file of another format, and for a header that is cut off or contradicts itself.
    static std::optional<NITFFileHeader> read(const BoundedReader& file);

    int countSegments(NITFSegmentType type) const;
    // The offset of the first component with that id.
    std::optional<std::uint32_t> findLocation(RpfLocation::Id id) const;

    NITFVersion version = NITFVersion::Other;
    std::string versionText;
    NITFMetadata metadata;
    // In file order. The first segment whose subheader is not in the file ends the list.
    std::vector<NITFSegmentInfo> segments;
    std::vector<RpfLocation> locations;
    // One table after the other; empty unless all are whole.
    std::vector<std::uint8_t> vqTables;

private:
    void readMetadata(std::string_view header, std::size_t shift);
    void readSegmentTables(NITFFieldReader& fields, std::uint64_t headerLength, const BoundedReader& file);
    void loadLocationTable(std::string_view userData, const BoundedReader& file);
    void loadVqTables(const BoundedReader& file);
};

} // namespace Pictor
