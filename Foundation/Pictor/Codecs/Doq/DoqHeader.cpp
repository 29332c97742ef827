/*
 * Reads the keyword header of a DOQ file and finds where the samples begin. The constructor takes
 * record after record until the end keyword, keeps those with a known keyword in m_records and
 * then sets the length of the header. The other methods search these records on each call and
 * parse the text behind the keyword, so a missing keyword and an unusable value look alike to the
 * caller. validate() tells whether the end was reached and the keywords needed for an image are
 * there.
 */
#include "Pictor/Codecs/Doq/DoqHeader.h"

#include "Pictor/Codecs/Streams/ByteCursor.h"
#include "Pictor/Codecs/Streams/FieldText.h"

namespace Pictor {

namespace {

// A header that does not end within this length never gets its m_headerLength set, which
// validate() requires.
constexpr std::size_t maxHeaderLength = 64 * 1024;
// A full record has 78 characters, the '*' and a line break.
constexpr std::size_t starOffset = 78;
constexpr std::size_t windowLength = 100; // a record counts only with this many bytes left in the file

constexpr std::pair<DoqKeyword, std::string_view> keywords[] = {
#define DOQ_KEYWORD(name, text) {DoqKeyword::name, text},
#include "Pictor/Codecs/Doq/DoqKeywords.def"
#undef DOQ_KEYWORD
};

// The first match wins, so a keyword that begins with another one has to stand before it in
// DoqKeywords.def.
DoqKeyword keywordOf(std::string_view record) {
    for (const auto& [keyword, text] : keywords)
        if (record.starts_with(text)) return keyword;
    return DoqKeyword::None;
}

// Returns the record without its '*' and moves behind its line break; returns nothing where there is no
// record.
std::optional<std::string> readRecord(ByteCursor& cursor) {
    const std::uint64_t start = cursor.position();
    char window[windowLength];
    if (!cursor.read(sizeof window, window)) return {};
    const auto endsAt = [&](std::size_t at) { return window[at] == '*' && isLineBreak(window[at + 1]); };
    std::size_t end = starOffset;
    // Without a '*' in its usual place, only a record that begins with a blank is accepted, and
    // its '*' is searched backwards. If there is none, end reaches 0: the record is empty, but the
    // cursor still moves on by two bytes, so the caller's loop cannot hang.
    if (!endsAt(end) && window[0] != ' ') return {};
    while (end > 0 && !endsAt(end)) --end;
    // Skips the '*' and one character of the line break; the constructor skips the rest and
    // measures it.
    cursor.seek(start + end + 2);
    return std::string(window, end);
}

// Empty if the record has no value. A value that is not closed ends with the record.
std::string extractValue(std::string_view record) {
    const std::size_t start = record.find_first_not_of(' ', record.find(' '));
    if (start == record.npos) return {};
    // Quotes keep the blanks in a value: "SINGLE FILE" stays whole, while without them only SINGLE
    // would be left.
    const bool isQuoted = record[start] == '"';
    record.remove_prefix(start + isQuoted);
    record = record.substr(0, record.find(isQuoted ? '"' : ' '));
    return std::string(record.substr(0, record.find('\0')));
}

bool takeNumber(std::string_view& text, double& number) {
    const std::optional<double> value = takeReal(text);
    number = value.value_or(0);
    return value.has_value();
}

bool takeNumber(std::string_view& text, std::int32_t& number) {
    // Has to precede takeInteger, which moves text behind the number.
    number = leadingInteger(text);
    return takeInteger(text).has_value();
}

// Reads the numbers that follow the keyword. Returns whether all were there.
bool readNumbers(std::string_view record, auto&... numbers) {
    takeWord(record);
    // Stops at the first number that is missing and leaves those after it untouched. Callers pass
    // uninitialized variables and may use them only if this returns true.
    return (takeNumber(record, numbers) && ...);
}

std::optional<DoqDate> dateOf(std::string_view record) {
    DoqDate date;
    if (!readNumbers(record, date.year, date.month, date.day)) return {};
    return date;
}

std::uint64_t pixelBytesOf(const DoqHeader& header) {
    const auto size = header.findIntPair(DoqKeyword::SamplesAndLines);
    // Three samples per pixel need exactly these three bands; a further black and white band makes
    // it one.
    const bool isColor = header.bandContent() == (DoqBand::Red | DoqBand::Green | DoqBand::Blue);
    return size ? imageBytes(size->first, size->second, isColor ? 3 : 1) : 0;
}

} // namespace

DoqHeader::DoqHeader(const BoundedReader& file) {
    ByteCursor cursor(file.slice(0, maxHeaderLength));
    std::uint64_t lineBreak = 1; // the length of the one behind the former record
    while (std::optional<std::string> text = readRecord(cursor)) {
        const std::uint64_t earliestEnd = cursor.position();
        while (isLineBreak(cursor.peekByte())) cursor.nextByte();
        const DoqKeyword keyword = keywordOf(*text);
        if (keyword == DoqKeyword::EndUsgsHeader) {
            // Samples of 10 and 13 look like further line breaks. BYTE_COUNT tells them apart, or else the
            // size of a file that ends with its samples, if they begin behind a line break like the former
            // one.
            const auto byteCount = std::uint64_t(findInt(DoqKeyword::ByteCount).value_or(0));
            // Suppose the end record is followed by CR LF and two samples of 10, with earliestEnd
            // at 801. The cursor then stops at 804, while the samples begin at 802. A BYTE_COUNT
            // of 802 lies in between and is taken. Without it, lineBreak is 2 from the former
            // record, so usualEnd is 801 + 2 - 1 = 802, which counts if the samples fill the rest
            // of the file. A negative BYTE_COUNT becomes huge and falls outside.
            const bool isAmongBreaks = byteCount >= earliestEnd && byteCount < cursor.position();
            const std::uint64_t usualEnd = std::min(earliestEnd + lineBreak - 1, cursor.position());
            const bool endsWithSamples = file.size() - pixelBytesOf(*this) == usualEnd;
            m_headerLength = endsWithSamples ? usualEnd : cursor.position();
            if (isAmongBreaks) m_headerLength = byteCount;
            return;
        }
        if (keyword != DoqKeyword::None) m_records.push_back({keyword, std::move(*text)});
        // Measured for records with unknown keywords too. The 1 is the character that readRecord
        // has already skipped.
        lineBreak = cursor.position() - earliestEnd + 1;
    }
}

bool DoqHeader::validate() const {
    using enum DoqKeyword;
    return m_headerLength > 0 && countKeyword(BeginUsgsDoqHeader) > 0 && countKeyword(RasterOrder) > 0 &&
           countKeyword(BitsPerPixel) > 0 && countKeyword(SamplesAndLines) > 0;
}

// Of several records with the same keyword the first counts. The view points into m_records, and
// it is empty if there is none, which makes the parsers below fail.
std::string_view DoqHeader::firstRecord(DoqKeyword keyword) const {
    const auto record = std::ranges::find(m_records, keyword, &Record::keyword);
    return record != m_records.end() ? std::string_view(record->text) : std::string_view();
}

std::optional<std::string> DoqHeader::findString(DoqKeyword keyword) const {
    std::string value = extractValue(firstRecord(keyword));
    if (value.empty()) return {};
    return value;
}

std::optional<std::int32_t> DoqHeader::findInt(DoqKeyword keyword) const {
    std::int32_t value;
    if (!readNumbers(firstRecord(keyword), value)) return {};
    return value;
}

std::optional<std::pair<std::int32_t, std::int32_t>> DoqHeader::findIntPair(DoqKeyword keyword) const {
    std::pair<std::int32_t, std::int32_t> pair;
    if (!readNumbers(firstRecord(keyword), pair.first, pair.second)) return {};
    return pair;
}

std::optional<double> DoqHeader::findDouble(DoqKeyword keyword) const {
    double value;
    if (!readNumbers(firstRecord(keyword), value)) return {};
    return value;
}

std::optional<Vector2d> DoqHeader::findDoublePair(DoqKeyword keyword) const {
    Vector2d point;
    if (!readNumbers(firstRecord(keyword), point.x, point.y)) return {};
    return point;
}

std::optional<DoqDate> DoqHeader::findDate(DoqKeyword keyword) const { return dateOf(firstRecord(keyword)); }

std::optional<DoqAngle> DoqHeader::findAngle(DoqKeyword keyword) const {
    std::int32_t degrees, minutes;
    double seconds;
    if (!readNumbers(firstRecord(keyword), degrees, minutes, seconds)) return {};
    return DoqAngle{degrees, std::uint32_t(minutes), seconds};
}

// A missing value equals none of these texts and so ends as Unknown.
DoqOrganization DoqHeader::bandOrganization() const {
    const std::optional<std::string> value = findString(DoqKeyword::BandOrganization);
    if (value == "SINGLE FILE" || value == "BIP") return DoqOrganization::PixelInterleaved;
    if (value == "BIL") return DoqOrganization::LineInterleaved;
    return value == "BSQ" ? DoqOrganization::BandSequential : DoqOrganization::Unknown;
}

int DoqHeader::countKeyword(DoqKeyword keyword) const {
    return int(std::ranges::count(m_records, keyword, &Record::keyword));
}

// All or nothing: one record without a value empties the whole list, so the values always match
// the records one to one.
std::vector<std::string> DoqHeader::collectStrings(DoqKeyword keyword) const {
    std::vector<std::string> values;
    for (const Record& record : m_records) {
        if (record.keyword != keyword) continue;
        values.push_back(extractValue(record.text));
        if (values.back().empty()) return {};
    }
    return values;
}

// As with collectStrings, one date that cannot be read discards them all.
std::vector<DoqDate> DoqHeader::collectDates() const {
    std::vector<DoqDate> dates;
    for (const Record& record : m_records) {
        if (record.keyword != DoqKeyword::SourceImageDate) continue;
        const std::optional<DoqDate> date = dateOf(record.text);
        if (!date) return {};
        dates.push_back(*date);
    }
    return dates;
}

// Collects bits over all records, so their order and repetition do not matter, and other values
// add nothing.
unsigned DoqHeader::bandContent() const {
    unsigned mask = 0;
    for (const Record& record : m_records) {
        if (record.keyword != DoqKeyword::BandContent) continue;
        const std::string value = extractValue(record.text);
        if (value == "BLACK&WHITE") mask |= DoqBand::BlackAndWhite;
        if (value == "RED") mask |= DoqBand::Red;
        if (value == "GREEN") mask |= DoqBand::Green;
        if (value == "BLUE") mask |= DoqBand::Blue;
    }
    return mask;
}

} // namespace Pictor
