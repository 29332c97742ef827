/*
 * Turns any one file of a scene into a parsed header and a list of usable band files. The
 * constructor runs the steps in a fixed order: find the header by name, parse its three records,
 * then look for the band files it names. Each step needs the results of the one before, and the
 * status stays FileOfOtherFormat until the last step sets it. The remaining methods translate
 * parsed fields for the users of the data set.
 */
#include "Pictor/Codecs/Fast/FastDataSet.h"

#include "Pictor/Codecs/Streams/CodecPaths.h"
#include "Pictor/Codecs/Streams/FieldText.h"

namespace Pictor {

namespace {

// The ending of the header that describes a file with this ending; empty if there is none.
std::u16string_view headerEndingFor(std::u16string_view ending) {
    if (ending == u"B80" || ending == u"MTL") return u"HPN";   // panchromatic
    if (ending == u"B61" || ending == u"B62") return u"HTM";   // thermal
    // The ending must have three characters, which the caller ensures. B10 gives HRF through this
    // pattern; B80 fits it too, so the panchromatic test has to come first.
    if (ending[0] == u'B' && ending[2] == u'0') return u"HRF"; // reflective
    return {};
}

std::optional<FileSpecifier> locateBandFile(const FASTBandFile& band, const ReadSource& header) {
    return header.findRelated(AsciiStringBuffer(band.name.c_str()).wide());
}

// Allows fewer extra bytes than there are lines, and at most 1024, so a file whose lines are one
// sample longer is refused. With 100 pixels and 50 lines, sizes from 5000 to 5049 pass. The header
// parser has already ensured at least one line, so the padding can't be negative.
bool isPlausibleBandSize(const AdmHeader& header, std::uint64_t size) {
    const std::uint64_t samples = imageBytes(header.pixelsPerLine, header.linesPerBand, 1);
    const auto padding = std::uint64_t(std::min(header.linesPerBand - 1, 1024));
    return size >= samples && size <= samples + padding;
}

} // namespace

std::optional<FileSpecifier> findHeaderFile(const ReadSource& source) {
    std::u16string name = splitFilePathW(source.file().path().wide()).name;
    // The length test also keeps the subtractions here and the access to the third character below
    // within the name.
    if (name.size() < 4 || name[name.size() - 4] != u'_') return {};
    const std::u16string ending = name.substr(name.size() - 3);
    if (ending == u"HRF" || ending == u"HTM" || ending == u"HPN") return source.file();
    const std::u16string_view headerEnding = headerEndingFor(ending);
    if (headerEnding.empty()) return {};

    // A name L71X_B10 leads to L71X_HRF.FST, and if that is not found, to L72X_HRF.FST.
    name.replace(name.size() - 3, 3, headerEnding);
    name += u".FST";
    if (const auto header = source.findRelated(name)) return header;
    // The third character is the satellite's data format, 1 or 2; a header covers bands of both.
    if (name[2] != u'1' && name[2] != u'2') return {};
    name[2] = name[2] == u'1' ? u'2' : u'1';
    return source.findRelated(name);
}

FASTDataSet::FASTDataSet(const ReadSource& source) {
    const std::optional<FileSpecifier> file = findHeaderFile(source);
    if (!file) return;
    m_headerFile = *file;
    // Band files are looked up relative to the header, whichever file of the set was given.
    const ReadSource header(source.codec(), *file, source.argument());
    if (load(header.open())) m_status = locateFiles(header);
}

bool FASTDataSet::load(const BoundedReader& file) {
    // The limit is tested before reading, so that a huge file with a fitting name is not loaded
    // into memory.
    if (file.size() > maxFastHeaderLength) return false;
    std::string text = file.readText(0, file.size());
    // Records and fields are found by fixed offsets, which carriage returns would shift.
    std::erase(text, '\r');
    const auto record = [&](std::size_t index) {
        return fieldAt(text, index * fastRecordLength, fastRecordLength);
    };
    return m_administration.parse(record(0)) && m_radiometry.parse(record(1)) && m_geometry.parse(record(2));
}

FileTest FASTDataSet::locateFiles(const ReadSource& header) {
    std::size_t foundCount = 0;
    for (std::size_t position = 0; position < m_administration.bands.size(); ++position) {
        const std::optional<FileSpecifier> file = locateBandFile(m_administration.bands[position], header);
        if (!file) continue;
        ++foundCount;
        // The position in the header is kept because missing bands leave gaps: if only the third
        // band is missing, the fourth is located at index 2 but has position 3, which its
        // calibration is looked up by.
        if (isPlausibleBandSize(m_administration, BoundedReader(*file).size()))
            m_located.push_back({position, *file});
    }
    // This test must come first: with no file found, both counts are 0 and the set would pass as
    // readable. If seven files are found and six have the right size, the result is FileTruncated.
    if (m_located.empty()) return FileEncodingUnsupported;
    return m_located.size() == foundCount ? FileReadable : FileTruncated;
}

std::optional<RadioHeader::Calibration> FASTDataSet::getBandBiasGain(const LocatedBand& band) const {
    if (band.position >= m_radiometry.calibrations.size()) return {};
    return m_radiometry.calibrations[band.position];
}

GeoDatum FASTDataSet::getDatumCode() const {
    constexpr std::pair<std::string_view, GeoDatum> datums[] = {
        {"NAD27", GeoDatum::Nad27}, {"NAD83", GeoDatum::Nad83},       {"WGS72", GeoDatum::Wgs72},
        {"WGS84", GeoDatum::Wgs84}, {"OldHa", GeoDatum::OldHawaiian}, {"Puert", GeoDatum::PuertoRico}};
    // Only the start is compared, ignoring case, since the header field holds just six characters
    // and longer names arrive cut off.
    for (const auto& [start, datum] : datums)
        if (startsWithNoCase(m_geometry.datum, start)) return datum;
    return GeoDatum::None;
}

// Any other projection, including one the header parser did not recognise, gives None.
GeoProjectionKind FASTDataSet::getProjectionKind() const {
    if (m_geometry.projection == FastProjection::Utm) return GeoProjectionKind::Utm;
    return m_geometry.projection == FastProjection::StatePlane ? GeoProjectionKind::StatePlane
                                                               : GeoProjectionKind::None;
}

} // namespace Pictor
