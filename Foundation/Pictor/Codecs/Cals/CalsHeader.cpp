/*
 * Keeps the header as the bytes of the file and turns records into values and back on demand.
 * Getters go from the raw record through the text after its colon to integers; setters format a
 * value and rewrite the whole record. No parsed value is cached, so a getter reflects the latest
 * read or set.
 */
#include "Pictor/Codecs/Cals/CalsHeader.h"

#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Codecs/Streams/FieldText.h"

namespace Pictor {

namespace {

// Indexed by CalsRecord, so the order must be that of the enum; recordNamed turns a position back
// into a record.
constexpr std::string_view keywords[] = {
    "srcdocid:", "dstdocid:", "txtfilid:", "figid:",   "srcgph:", "doccls:",
    "rtype:",    "rorient:",  "rpelcnt:",  "rdensty:", "notes:"};

std::string zeroPadded(int number, std::size_t digits) {
    const std::string text = std::to_string(number);
    // The min keeps the unsigned difference from wrapping: 300 in 4 digits gives "0300", and a
    // number with more digits stays whole.
    return std::string(digits - std::min(digits, text.size()), '0') + text;
}

std::string_view textAfter(std::string_view text, char separator) {
    const std::size_t at = text.find(separator);
    return at == text.npos ? std::string_view() : text.substr(at + 1);
}

} // namespace

std::string_view CalsHeader::keywordOf(CalsRecord record) { return keywords[std::size_t(record)]; }

std::optional<CalsRecord> CalsHeader::recordNamed(std::string_view keyword) {
    const auto* const found = std::ranges::find(keywords, keyword);
    return found == std::end(keywords) ? std::nullopt : std::optional(CalsRecord(found - keywords));
}

CalsHeader::CalsHeader() {
    // Records 11 to 15 have no keyword and no setter reaches them, so they keep these blanks
    // unless a file is read.
    m_bytes.fill(' ');
    resetTexts();
    setRecordValue(CalsRecord::RasterType, std::to_string(untiledType));
    setRecordValue(CalsRecord::Orientation, "000, 270");
    setSize({1, 1});
    setDensity(300);
}

void CalsHeader::read(const BoundedReader& file) { file.readSome(0, m_bytes.size(), m_bytes.data()); }

std::string_view CalsHeader::recordText(CalsRecord record) const {
    const std::string_view text(&m_bytes[std::size_t(record) * recordBytes], recordBytes);
    // Without a NUL, find gives npos and the view spans all 128 bytes.
    return text.substr(0, text.find('\0'));
}

std::string_view CalsHeader::recordValue(CalsRecord record) const {
    return trimmed(textAfter(recordText(record), ':'));
}

void CalsHeader::setRecordValue(CalsRecord record, std::string_view value) {
    std::string text = std::string(keywordOf(record)) + ' ' + std::string(value);
    // Exactly 128 bytes replace the old text and leave the next record alone. After "srcdocid: "
    // 118 characters remain for the value.
    text.resize(recordBytes, ' ');
    std::ranges::copy(text, &m_bytes[std::size_t(record) * recordBytes]);
}

void CalsHeader::resetTexts() {
    for (const CalsRecord record : calsTextRecords) setRecordValue(record, "NONE");
}

std::pair<int, int> CalsHeader::numberPair(CalsRecord record) const {
    const std::string_view value = recordValue(record);
    return {leadingInteger(value), leadingInteger(textAfter(value, ','))};
}

int CalsHeader::rasterType() const { return leadingInteger(recordValue(CalsRecord::RasterType)); }

Orientation CalsHeader::orientation() const {
    // In degrees, counter-clockwise: the direction of a row, and from there that of the rows' sequence.
    const auto [pixelPath, lineProgression] = numberPair(CalsRecord::Orientation);
    // Any progression but 90 counts as 270. With "090, 270" the rows run upwards, and 90 + 270 =
    // 360 sends the lines to the right, which is LeftBottom.
    const bool isMirrored = lineProgression == 90;
    switch (pixelPath) {
    case 0:
        return isMirrored ? Orientation::BottomLeft : Orientation::TopLeft;
    case 90:
        return isMirrored ? Orientation::RightBottom : Orientation::LeftBottom;
    case 180:
        return isMirrored ? Orientation::TopRight : Orientation::BottomRight;
    case 270:
        return isMirrored ? Orientation::LeftTop : Orientation::RightTop;
    default:
        return Orientation::TopLeft;
    }
}

Size2i CalsHeader::size() const {
    const auto [width, height] = numberPair(CalsRecord::PixelCount);
    return {width, height};
}

int CalsHeader::density() const { return leadingInteger(recordValue(CalsRecord::Density)); }

void CalsHeader::setSize(const Size2i& size) {
    // 1728 by 2200 becomes "001728, 002200", which numberPair splits at the comma.
    setRecordValue(CalsRecord::PixelCount, zeroPadded(size.width, 6) + ", " + zeroPadded(size.height, 6));
}

void CalsHeader::setDensity(int pixelsPerInch) {
    setRecordValue(CalsRecord::Density, zeroPadded(pixelsPerInch, 4));
}

} // namespace Pictor
