// The keyword header of a digital orthophoto quadrangle: text records from byte 0 on.
//
//     offset size
//        0    78   a keyword, blanks, its values, a free comment; a text with blanks stands in double quotes
//       78     1   '*'
//       79    1+   any number of CR and LF
//
// A record that starts with a blank has no keyword and may be shorter. The last record is END_USGS_HEADER;
// the samples follow it, top row first and without padding. A header ends within the first 64 KB.
#pragma once

#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Pixels/Geometry.h"

#include <string_view>
#include <utility>

namespace Pictor {

enum class DoqKeyword {
    None,
#define DOQ_KEYWORD(name, text) name,
#include "Pictor/Codecs/Doq/DoqKeywords.def"
#undef DOQ_KEYWORD
};

enum class DoqOrganization { Unknown, PixelInterleaved, LineInterleaved, BandSequential };

// Bits of a band mask.
namespace DoqBand {
enum : unsigned { BlackAndWhite = 1, Red = 2, Green = 4, Blue = 8 };
}

struct DoqDate {
    std::int32_t year, month, day;
};

struct DoqAngle {
    std::int32_t degrees;
    std::uint32_t minutes;
    double seconds;
};

class DoqHeader {
public:
    // Reads the records; keeps no reference to the file.
    explicit DoqHeader(const BoundedReader& file);

    // Whether the header has its end and the keywords that mark a DOQ file. Values are not checked.
    bool validate() const;
    // The offset of the first sample; 0 for a header without an end.
    std::uint64_t headerLength() const { return m_headerLength; }

    // --- These read the first record of a keyword. They return nothing if it is missing or lacks a value.

    std::optional<std::string> findString(DoqKeyword keyword) const;
    std::optional<std::int32_t> findInt(DoqKeyword keyword) const;
    std::optional<std::pair<std::int32_t, std::int32_t>> findIntPair(DoqKeyword keyword) const;
    std::optional<double> findDouble(DoqKeyword keyword) const;
    std::optional<Vector2d> findDoublePair(DoqKeyword keyword) const;
    std::optional<DoqDate> findDate(DoqKeyword keyword) const;
    std::optional<DoqAngle> findAngle(DoqKeyword keyword) const;
    DoqOrganization bandOrganization() const;

    // --- These read every record of a keyword.

    int countKeyword(DoqKeyword keyword) const;
    // Both return an empty list if one of the records lacks its value.
    std::vector<std::string> collectStrings(DoqKeyword keyword) const;
    std::vector<DoqDate> collectDates() const; // of the source images
    // Returns bits of DoqBand.
    unsigned bandContent() const;

private:
    struct Record {
        DoqKeyword keyword;
        std::string text; // without the closing '*'
    };

    // Empty without a record of that keyword.
    std::string_view firstRecord(DoqKeyword keyword) const;

    std::vector<Record> m_records;
    std::uint64_t m_headerLength = 0;
};

} // namespace Pictor
