/*
 * Parses the three text records of a FAST header, in which every value sits at a fixed offset.
 * Each parse method wraps its record in Fields, first checks the fixed wording that identifies the
 * record, and then reads values by offset and width. The administrative record is also checked for
 * usable sizes, sample depth and bands, whereas the other two accept whatever values follow the
 * right wording. A parse that returns false may have filled some members already.
 */
#include "Pictor/Codecs/Fast/FastHeader.h"

#include "Pictor/Codecs/Streams/FieldText.h"

#include <algorithm>
#include <span>

namespace Pictor {

namespace {

// A fixed text and its offset from the start of the record, counted from 0.
struct Keyword {
    std::size_t position;
    std::string_view text;
};

// The keywords frame the values, so these offsets and those in AdmHeader::parse depend on each
// other. "REQ ID =" fills 0 to 7, its value 8 to 27, and " LOC =" starts at 28.
constexpr Keyword administrativeKeywords[] = {{0, "REQ ID ="},
                                              {28, " LOC ="},
                                              {51, " ACQUISITION DATE ="},
                                              {80, "SATELLITE =LANDSAT7"},
                                              {101, " SENSOR =ETM+"},
                                              {120, " SENSOR MODE =NORMAL"},
                                              {140, " LOOK ANGLE ="},
                                              {183, " LOCATION ="},
                                              {640, "PRODUCT TYPE ="},
                                              {672, " PRODUCT SIZE ="},
                                              {720, "TYPE OF PROCESSING ="},
                                              {751, " RESAMPLING ="},
                                              {824, " PIXELS PER LINE ="},
                                              {847, " LINES PER BAND ="},
                                              {919, " REC SIZE  ="},
                                              {940, " PIXEL SIZE ="},
                                              {960, "OUTPUT BITS PER PIXEL ="},
                                              {985, " ACQUIRED BITS PER PIXEL ="},
                                              {1040, "BANDS PRESENT ="},
                                              {1520, "REV         L7A"}};

constexpr Keyword geometricKeywords[] = {{0, "GEOMETRIC DATA"},
                                         {14, " MAP PROJECTION ="},
                                         {35, " ELLIPSOID ="},
                                         {65, " DATUM ="},
                                         {505, "USGS MAP ZONE ="},
                                         {560, "UL ="},
                                         {640, "UR ="},
                                         {720, "LR ="},
                                         {800, "LL ="},
                                         {880, "CENTER ="},
                                         {960, "OFFSET ="},
                                         {974, " ORIENTATION ANGLE ="},
                                         {1040, "SUN ELEVATION ANGLE ="},
                                         {1065, " SUN AZIMUTH ANGLE ="}};

// Each in the order of its enumeration.
constexpr std::string_view productTypes[] = {"MAP ORIENTED", "ORBIT ORIENTED", "USER ORIENTED",
                                             "TRUENORTH ORIENTED"};
constexpr std::string_view productSizes[] = {"FULL SCENE", "SUBSCENE", "MULTISCENE"};
constexpr std::string_view processings[] = {"SYSTEMATIC", "PRECISION", "TERRAIN"};
constexpr std::string_view resamplings[] = {"NN", "CC", "MF", "BI", "KD", "16", "8", "DW"};
constexpr std::string_view projections[] = {"AKC",  "AEA",  "AZIM", "EQC",  "EQUI", "GVNP", "GNOM", "HAMM",
                                            "IGH",  "IM",   "LAEA", "LCC",  "MERC", "MCYL", "MOLL", "OEA",
                                            "OM",   "ORTH", "PS",   "PC",   "ROBN", "SINU", "SOM",  "STPL",
                                            "STRG", "TM",   "UTM",  "VDGR", "WIV",  "WVII"};
// An unknown name gets the position behind the list, here 30, which therefore has to be the value
// of Unknown. A projection added to only one of the two would break that.
static_assert(std::size(projections) == std::size_t(FastProjection::Unknown));

// Reads typed values out of one record. It only views the text, so the record must stay alive
// while this is in use; the strings it returns are copies.
class Fields {
public:
    explicit Fields(std::string_view record) : m_record(record) {}

    bool has(const Keyword& keyword) const {
        return equalsNoCase(fieldAt(m_record, keyword.position, keyword.text.size()), keyword.text);
    }
    bool hasAll(std::span<const Keyword> keywords) const {
        return std::ranges::all_of(keywords, [this](const Keyword& keyword) { return has(keyword); });
    }
    // Without trailing blanks.
    std::string text(std::size_t position, std::size_t width) const {
        return std::string(trimTrailingSpaces(fieldAt(m_record, position, width)));
    }
    std::int32_t integer(std::size_t position, std::size_t width) const {
        return leadingInteger(fieldAt(m_record, position, width));
    }
    double real(std::size_t position, std::size_t width) const {
        return leadingReal(fieldAt(m_record, position, width));
    }
    // Sets `choice` to the position of the text among the names. Returns false, and the position behind them,
    // if it is none of them. An underscore counts as a blank: producers write both MAP_ORIENTED and MAP
    // ORIENTED.
    template <class Choice>
    bool choose(std::size_t position, std::size_t width, std::span<const std::string_view> names,
                Choice& choice) const {
        // The whole trimmed text has to match, apart from case. "MAP_ORIENTED" padded to 18
        // characters becomes "MAP ORIENTED" and gives position 0.
        std::string value = text(position, width);
        std::ranges::replace(value, '_', ' ');
        const auto found =
            std::ranges::find_if(names, [&](std::string_view name) { return equalsNoCase(name, value); });
        choice = Choice(found - names.begin());
        return found != names.end();
    }
    // "DDDMMSS.SSSSH DDMMSS.SSSSH easting northing", longitude first.
    GeoHeader::Point point(std::size_t position) const {
        // The longitude takes 13 characters and the latitude 12, as it has one digit less for
        // degrees. With a blank after each, the parts start at 0, 14, 27 and 41.
        return {angle(position, 3, "W"), angle(position + 14, 2, "S"), real(position + 27, 13),
                real(position + 41, 13)};
    }

private:
    // Converts degrees, minutes and seconds to signed decimal degrees. "1223000.0000W" gives 122 +
    // 30 / 60 + 0 / 3600 = 122.5, and the W makes it -122.5. Any letter other than the given
    // hemisphere leaves the angle positive.
    double angle(std::size_t position, std::size_t degreeDigits, std::string_view negativeHemisphere) const {
        const std::size_t minutes = position + degreeDigits;
        const double degrees =
            real(position, degreeDigits) + real(minutes, 2) / 60 + real(minutes + 2, 7) / 3600;
        return text(minutes + 9, 1) == negativeHemisphere ? -degrees : degrees;
    }

    std::string_view m_record;
};

std::vector<FASTBandFile> bandsOf(const Fields& fields) {
    std::vector<FASTBandFile> bands;
    for (const char band : fields.text(1055, 32)) {
        const bool isListed = std::ranges::find(bands, band, &FASTBandFile::band) != bands.end();
        // Repeated and unknown characters are skipped before a name is read. They must not add to
        // the list, because its size tells which file name entry belongs to the next band.
        if (isListed || fastBandCharacters.find(band) == std::string_view::npos) continue;
        // Two entries to a line of 80, each a label of 10 characters and a name of 29.
        const std::size_t entry = 1120 + 80 * (bands.size() / 2) + 39 * (bands.size() % 2);
        bands.push_back({band, fields.text(entry + 10, 29)});
    }
    return bands;
}

} // namespace

bool AdmHeader::parse(std::string_view record) {
    const Fields fields(record);
    // Checking all the keywords first rejects files of other kinds before any offset is relied on.
    if (!fields.hasAll(administrativeKeywords)) return false;
    if (!fields.choose(654, 18, productTypes, productType)) return false;
    if (!fields.choose(687, 10, productSizes, productSize)) return false;
    if (!fields.choose(740, 11, processings, processing)) return false;
    if (!fields.choose(764, 2, resamplings, resampling)) return false;
    requestId = fields.text(8, 20);
    firstLocation = fields.text(34, 17);
    acquisitionDate = fields.text(70, 8);
    lookAngle = fields.real(153, 6);
    lastLocation = fields.text(194, 17);
    pixelsPerLine = fields.integer(842, 5);
    linesPerBand = fields.integer(864, 5);
    // One character at 869 separates this number from the lines per band, which end at 868.
    imageLines = fields.integer(870, 5);
    recordSize = fields.integer(931, 9);
    pixelSize = fields.real(953, 6);
    // The two depths are only checked, not stored, since nothing but 8 bits is accepted.
    const std::int32_t outputBits = fields.integer(983, 2);
    const std::int32_t acquiredBits = fields.integer(1011, 2);
    bands = bandsOf(fields);
    // Later code relies on these checks: the size test for band files subtracts 1 from the lines
    // per band, and frames take their width and height from the pixels per line and the image
    // lines.
    return pixelsPerLine > 0 && linesPerBand > 0 && imageLines > 0 && outputBits == 8 && acquiredBits == 8 &&
           !bands.empty();
}

bool RadioHeader::parse(std::string_view record) {
    const Fields fields(record);
    // The heading tells which of the two numbers comes first on each line, and is the only thing
    // that identifies this record.
    const bool isGainFirst = fields.has({0, "GAINS AND BIASES IN ASCENDING BAND NUMBER ORDER   "});
    if (!isGainFirst && !fields.has({0, "BIASES AND GAINS IN ASCENDING BAND NUMBER ORDER   "})) return false;
    // The heading fills the first line of 80, so calibrations start at 80, one to a line. The
    // second has its numbers at 160 and 185, each 24 wide with one character between them.
    std::size_t line = 80;
    for (auto& [bias, gain] : calibrations) {
        bias = fields.real(line, 24);
        gain = fields.real(line + 25, 24);
        // The numbers were read as bias, then gain; under the other heading they have to change
        // places.
        if (isGainFirst) std::swap(bias, gain);
        line += 80;
    }
    return true;
}

bool GeoHeader::parse(std::string_view record) {
    const Fields fields(record);
    if (!fields.hasAll(geometricKeywords)) return false;
    // The result is deliberately unused: an unlisted projection becomes Unknown and does not
    // reject the header.
    fields.choose(31, 4, projections, projection);
    ellipsoid = fields.text(47, 18);
    datum = fields.text(73, 6);
    // No single step leads from one offset to the next. The first line of 80 has room for two
    // parameters behind other fields, at 109 and 134; the following lines hold them at 0, 25 and
    // 50, as in 160, 185 and 210. There are 15 offsets, so the parameters must not outnumber them.
    constexpr std::size_t positions[] = {109, 134, 160, 185, 210, 240, 265, 290,
                                         320, 345, 370, 400, 425, 450, 480};
    for (std::size_t i = 0; i < parameters.size(); ++i) parameters[i] = fields.text(positions[i], 24);
    zone = fields.integer(520, 6);
    // Each corner has a line of its own, 80 apart. "UL =" fills 560 to 563, and the point starts
    // after one more character, at 565.
    upperLeft = fields.point(565);
    upperRight = fields.point(645);
    lowerRight = fields.point(725);
    lowerLeft = fields.point(805);
    // The longer label moves this point to 889. It ends at 942, just ahead of the pixel and line
    // numbers of the center.
    center = fields.point(889);
    centerPixel = fields.integer(944, 5);
    centerLine = fields.integer(950, 5);
    offset = fields.integer(968, 6);
    orientationAngle = fields.real(994, 6);
    sunElevationAngle = fields.real(1061, 4);
    sunAzimuthAngle = fields.real(1085, 5);
    return true;
}

} // namespace Pictor
