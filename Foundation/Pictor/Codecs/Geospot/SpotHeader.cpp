/*
 * Reads the text header of a raw raster, works out where each sample lies in the data file, and
 * adds palette, placement, rotation and coordinate system from further text files.
 * SpotHeader::read must come first: it takes the sample format, on which the geometry depends, and
 * refuses a geometry that reaches past the end of the data. readSideFiles builds on the result,
 * since bitsPerSample decides whether a palette is read and m_isPlaced whether a world file is.
 * The header's coordinate system takes precedence over that of the .prj file.
 */
#include "Pictor/Codecs/Geospot/SpotHeader.h"

#include "Pictor/Codecs/Georeference/WorldCorrelation.h"
#include "Pictor/Codecs/Geospot/SpotKeywords.h"
#include "Pictor/Codecs/Streams/CodecPaths.h"
#include "Pictor/Codecs/Streams/FieldText.h"

#include <cmath>
#include <numeric>

namespace Pictor {

namespace {

constexpr std::uint64_t maxHeaderBytes = 20480;
constexpr std::uint64_t maxSideFileBytes = 1 << 20;
// With these no offset can overflow.
constexpr std::uint64_t maxRowBytes = 1ULL << 32, maxSkipBytes = 1ULL << 56;

template <class Value> using Word = std::pair<std::string_view, Value>;

// The word bil needs no entry: it gets ByLine, the first value, as does any unknown word.
constexpr Word<SpotLayout> layouts[] = {{"bip", SpotLayout::ByPixel}, {"bsq", SpotLayout::Sequential}};
constexpr Word<GroundUnits> units[] = {{"inches", GroundUnits::Inch},
                                       {"feet", GroundUnits::Foot},
                                       {"meters", GroundUnits::Metre},
                                       {"dd", GroundUnits::Degree}};
constexpr Word<SpotProjection> projections[] = {{"Geographic", SpotProjection::Geographic},
                                                {"UTM", SpotProjection::Utm},
                                                {"SPCS", SpotProjection::StatePlane},
                                                {"ALBERS", SpotProjection::Albers},
                                                {"OBLIQUE_MERCATOR", SpotProjection::ObliqueMercator},
                                                {"LAMBERT_AZIMUTHAL", SpotProjection::LambertAzimuthal}};
constexpr Word<GeoDatum> datums[] = {{"NAD83", GeoDatum::Nad83},
                                     {"NAD27", GeoDatum::Nad27},
                                     {"WGS72", GeoDatum::Wgs72},
                                     {"WGS84", GeoDatum::Wgs84}};

// An unknown word gives the enumeration's first value.
template <class Value, std::size_t count>
Value meaningOf(std::string_view word, const Word<Value> (&words)[count]) {
    for (const auto& [known, value] : words)
        if (equalsNoCase(word, known)) return value;
    return Value();
}

// Empty when the file is missing or too long.
std::string textOf(const std::optional<FileSpecifier>& file, std::uint64_t maxBytes) {
    const BoundedReader reader = file ? BoundedReader(*file) : BoundedReader();
    return reader.size() <= maxBytes ? reader.readText(0, maxBytes) : std::string();
}

std::optional<FileSpecifier> findEither(const ReadSource& source, std::u16string_view extension,
                                        std::u16string_view otherExtension) {
    const std::optional<FileSpecifier> file = source.findCompanion(extension);
    return file ? file : source.findCompanion(otherExtension);
}

// The .bil file, whichever file of the image was named; without one, the named file if it is a .bip or .bsq.
std::optional<FileSpecifier> findDataFile(const ReadSource& source) {
    if (source.file().kind() != FileSpecifier::file) return {};
    if (auto file = source.findCompanion(u"bil")) return file;
    const std::string extension = StringBuffer(splitFilePathW(source.file().path().wide()).extension).utf8();
    // ByLine here means neither bip nor bsq, as when the image is named by its .hdr file.
    if (meaningOf(extension, layouts) == SpotLayout::ByLine) return {};
    return source.file();
}

} // namespace

FileTest SpotHeader::read(const ReadSource& source) {
    const std::optional<FileSpecifier> data = findDataFile(source);
    const std::uint64_t dataBytes = data ? BoundedReader(*data).size() : 0;
    // An empty data file counts as missing, and then no header is looked for.
    const std::optional<FileSpecifier> header = dataBytes > 0 ? source.findCompanion(u".hdr") : std::nullopt;
    if (!header) return FileOfOtherFormat;
    dataFile = *data;
    sideFile = *header;

    // A header that is too long arrives as empty text, so NCOLS is missing and the result is
    // FileOfOtherFormat.
    const SpotKeywords keywords(textOf(header, maxHeaderBytes));
    if (const FileTest test = readSamples(keywords); test != FileReadable) return test;
    if (!readGeometry(keywords, dataBytes)) return FileOfOtherFormat;
    readPlacement(keywords);
    readCoordinateSystem(keywords, "MAPUNITS");
    return FileReadable;
}

FileTest SpotHeader::readSamples(const SpotKeywords& keywords) {
    const std::string_view byteOrder = keywords.findStringKey("BYTEORDER");
    if (equalsNoCase(byteOrder, "MOTOROLA")) return FileEncodingUnsupported;
    columns = clampedToInt32(keywords.findIntKey("NCOLS").value_or(0));
    rows = clampedToInt32(keywords.findIntKey("NROWS").value_or(0));
    if (imageBytes(columns, rows, 1) == 0) return FileOfOtherFormat;

    bitsPerSample = clampedToInt32(keywords.findIntKey("NBITS").value_or(8));
    if (bitsPerSample != 8 && bitsPerSample != 16 && bitsPerSample != 32) return FileEncodingUnsupported;
    // One byte has no order, so for 8 bits a word such as "M" is accepted; only the full word
    // MOTOROLA is refused at every depth.
    if (bitsPerSample > 8 && startsWithNoCase(byteOrder, "M")) return FileEncodingUnsupported;
    const std::string_view pixelType = keywords.findStringKey("PIXELTYPE");
    if (bitsPerSample > 8 && startsWithNoCase(pixelType, "S")) sampleFormat = SampleFormat::Signed;
    if (bitsPerSample == 32 && startsWithNoCase(pixelType, "F")) sampleFormat = SampleFormat::Float;

    bandCount = clampedToInt32(keywords.findIntKey("NBANDS").value_or(1));
    if (bandCount == 1) return FileReadable;
    const std::int64_t order = keywords.findIntKey("BAND_RGB").value_or(1);
    isBlueFirst = order == 3 || order == 321;
    // Two bands are refused, and so are three in another order, such as 213.
    return bandCount == 3 && (isBlueFirst || order == 1 || order == 123) ? FileReadable
                                                                         : FileEncodingUnsupported;
}

bool SpotHeader::readGeometry(const SpotKeywords& keywords, std::uint64_t dataBytes) {
    // A negative count becomes one that is too large.
    const auto bytes = [&](std::string_view keyword, std::uint64_t fallback) {
        const std::optional<std::int64_t> count = keywords.findIntKey(keyword);
        return count ? std::uint64_t(*count) : fallback;
    };
    std::string_view layoutName = keywords.findStringKey("LAYOUT").substr(0, 9);
    // The front() and back() below need at least one character.
    if (layoutName.empty()) layoutName = "bil";
    layout = meaningOf(layoutName, layouts);
    // "bsq" gives .bqW. The cast keeps a byte above 127 from being sign-extended: 0xE9 becomes
    // U+00E9, not U+FFE9.
    m_worldExtension = {u'.', std::uint8_t(layoutName.front()), std::uint8_t(layoutName.back()), u'W'};
    // These letters come from the header and become part of a file name, so a dot, separator or
    // colon is replaced by the default. The search starts at 1 to pass the extension's own dot.
    if (m_worldExtension.find_first_of(u"./\\:", 1) != std::u16string::npos) m_worldExtension = u".blW";

    const std::uint64_t sampleRowBytes = imageBytes(columns, 1, bytesPerSample());
    const auto bands = std::uint64_t(bandCount);
    m_skipBytes = bytes("SKIPBYTES", 0);
    m_recordSkipBytes = bytes("RECORDSKIPBYTES", 0);
    m_bandGapBytes = bytes("BANDGAPBYTES", 0);
    m_bandRowBytes = bytes("BANDROWBYTES", sampleRowBytes + m_recordSkipBytes);
    // With 100 columns, three 8-bit bands and RECORDSKIPBYTES 4, a band row has 104 bytes and a
    // whole row 312. In bip the skip does not count, which gives 300.
    m_totalRowBytes =
        bytes("TOTALROWBYTES", bands * (layout == SpotLayout::ByPixel ? sampleRowBytes : m_bandRowBytes));
    // The record skip is compared too, because a negative one can wrap the default band row to a
    // small number: 100 + (2^64 - 1) gives 99. These limits must precede the products below: 2^32
    // bytes times fewer than 2^31 rows, plus 2^56, stays under 2^64.
    if (std::max({m_recordSkipBytes, m_bandRowBytes, m_totalRowBytes}) > maxRowBytes) return false;
    if (std::max(m_skipBytes, m_bandGapBytes) > maxSkipBytes) return false;
    if (m_skipBytes + m_totalRowBytes * std::uint64_t(rows) > dataBytes) return false;
    // With a shorter band row the samples of one band would run into those of the next.
    if (layout == SpotLayout::ByLine && bandCount > 1 && m_bandRowBytes < sampleRowBytes) return false;

    // The last band's last sample lies inside its row, and the last row inside the file.
    const auto fits = [&](const SpotBand& last, std::uint64_t rowStart) {
        const auto size = std::uint64_t(bytesPerSample());
        // In the bil example of 312 bytes a row, the last band starts at 2 * 104 + 4 = 212 and its
        // last sample ends at 312, just inside. A TOTALROWBYTES of 300 would fail.
        return last.offsetOf(0, columns - 1) + size <= rowStart + last.rowStep &&
               last.offsetOf(rows - 1, columns - 1) + size <= dataBytes;
    };
    // In bsq onlyBand() steps by m_totalRowBytes and band(0) by m_bandRowBytes, so a one-band
    // picture of 8 bits has to fit both ways.
    if (bandCount == 1 && bitsPerSample == 8 && !fits(onlyBand(), m_skipBytes)) return false;
    const SpotBand last = band(bandCount - 1);
    // In bil and bip all bands share a row that starts after SKIPBYTES; in bsq each band has rows
    // of its own. Earlier bands have the same steps and lower starts, so testing the last one is
    // enough.
    return fits(last, layout == SpotLayout::Sequential ? last.start : m_skipBytes);
}

SpotBand SpotHeader::band(int index) const {
    const auto before = std::uint64_t(index);
    const auto size = std::uint64_t(bytesPerSample());
    switch (layout) {
    case SpotLayout::ByPixel:
        // With three bands of 16 bits, band 1 starts 2 bytes into the row and steps by 6.
        return {m_skipBytes + before * size, m_totalRowBytes, std::uint64_t(bandCount) * size};
    case SpotLayout::Sequential:
        // With 50 rows of 100 bytes and BANDGAPBYTES 10, band 2 starts 2 * (50 * 100 + 10) =
        // 10,020 bytes after the skip.
        return {m_skipBytes + before * (std::uint64_t(rows) * m_bandRowBytes + m_bandGapBytes),
                m_bandRowBytes, size};
    default:
        return {m_skipBytes + before * m_bandRowBytes + m_recordSkipBytes, m_totalRowBytes, size};
    }
}

SpotBand SpotHeader::onlyBand() const {
    return {m_skipBytes + m_recordSkipBytes, m_totalRowBytes, std::uint64_t(bytesPerSample())};
}

void SpotHeader::readPlacement(const SpotKeywords& keywords) {
    const std::optional<double> width = keywords.findDoubleKey("XDIM"),
                                height = keywords.findDoubleKey("YDIM");
    const std::optional<double> x = keywords.findDoubleKey("ULXMAP"), y = keywords.findDoubleKey("ULYMAP");
    pixelSize = {width.value_or(1), height.value_or(1)};
    // Goes from the centre of the upper-left pixel to the outer lower-left corner: ULXMAP 1000,
    // ULYMAP 2000, pixels of 10 by 10 and 100 rows give (995, 1005).
    if (x && y) origin = {*x - pixelSize.x / 2, *y - (rows - 0.5) * pixelSize.y, 0};
    // A pixel size alone counts as a placement and keeps the world file from being read; one
    // coordinate without the other does not.
    m_isPlaced = width || height || (x && y);
}

// Sets only what is still unset.
void SpotHeader::readCoordinateSystem(const SpotKeywords& keywords, std::string_view unitsKeyword) {
    if (mapUnits == GroundUnits::Unknown) mapUnits = meaningOf(keywords.findStringKey(unitsKeyword), units);
    // An unknown word in the header leaves None, so the .prj file can still supply the projection.
    if (projection == SpotProjection::None)
        projection = meaningOf(keywords.findStringKey("Projection"), projections);
    if (datum == GeoDatum::None) datum = meaningOf(keywords.findStringKey("Datum"), datums);
    if (const auto number = keywords.findIntKey("Zone"); number && !zone)
        zone = std::uint32_t(clampedToInt32(*number));
}

void SpotHeader::readSideFiles(const ReadSource& source) {
    const ReadSource header(source.codec(), sideFile, source.argument());
    if (bitsPerSample == 8) readPalette(textOf(findEither(header, u".pal", u".clr"), maxSideFileBytes));
    if (const auto world = m_isPlaced ? std::nullopt : findEither(header, m_worldExtension, u".wld"))
        readWorldFile(*world);
    // Must follow the world file, because a rotation found here replaces the one read there.
    readRotation(SpotKeywords(textOf(header.findCompanion(u".rep"), maxSideFileBytes)));
    readCoordinateSystem(SpotKeywords(textOf(header.findCompanion(u".prj"), maxSideFileBytes)), "Units");
}

void SpotHeader::readPalette(std::string_view text) {
    // Starts with each value mapped to itself, so entries that the file does not list keep their
    // gray value.
    for (SpotTable& channel : channels) std::iota(channel.begin(), channel.end(), 0);
    while (!text.empty()) {
        std::string_view line = text.substr(0, text.find('\n'));
        text = fieldAt(text, line.size() + 1, text.size());
        // A comment has no index.
        const auto index = takeInteger(line), red = takeInteger(line), green = takeInteger(line);
        // Each call takes its number off the front of the line, so index, red, green and blue must
        // be read in this order.
        const auto blue = takeInteger(line);
        // Testing blue alone relies on takeInteger failing again on text where it has already
        // failed. Entry 0 cannot be set and stays 0.
        if (!blue || *index < 1 || *index > 255) continue;
        channels[0][std::size_t(*index)] = std::uint8_t(*red);
        channels[1][std::size_t(*index)] = std::uint8_t(*green);
        channels[2][std::size_t(*index)] = std::uint8_t(*blue);
        colors = SpotColors::Tables;
    }
    // Equal channels are only a map of gray values: "5 200 200 200" leaves Tables, while "5 200 0
    // 0" makes the single band a Palette.
    if (bandCount == 1 && (channels[0] != channels[1] || channels[0] != channels[2]))
        colors = SpotColors::Palette;
}

void SpotHeader::readWorldFile(const FileSpecifier& file) {
    std::optional<WorldTransform> world = WorldTransform::parse(textOf(file, maxSideFileBytes));
    if (!world || world->isMirrored()) return;
    // Gives B the sign of D, as in a rotation. This has to precede origin(), which uses B.
    if (world->isSheared()) world->b = -world->b;
    origin = world->origin(rows);
    pixelSize = world->pixelSize();
    rotation = world->rotation();
    sideFile = file;
}

void SpotHeader::readRotation(const SpotKeywords& keywords) {
    const std::optional<double> sine = keywords.findDoubleKey("PIXEL_ROTATION_SIN");
    const std::optional<double> cosine = keywords.findDoubleKey("PIXEL_ROTATION_COS");
    // The sine wins when both are present. Beyond 1 asin has no result, so such a value gives way
    // to the cosine, and if neither is usable the rotation stays as it was.
    if (sine && std::abs(*sine) <= 1) {
        // The result lies between -pi/2 and pi/2, so unlike WorldTransform::rotation it can be
        // negative: -0.5 gives -pi/6.
        rotation = std::asin(*sine);
    } else if (cosine && std::abs(*cosine) <= 1) {
        // A cosine does not tell the direction of the turn; the result lies between 0 and pi, and
        // 0.5 gives pi/3.
        rotation = std::acos(*cosine);
    }
}

} // namespace Pictor
