/*
 * Turns the texts that come with a grid into a projection record or a color table. Text is first
 * cut into tokens, which are views on the caller's text, so they must not outlive it. Projection
 * values are then looked up behind their keywords and matched against the name tables above the
 * functions. Both color readers go through setColor, which creates the table with its first entry;
 * an empty table therefore means that no entry was found, and readMetadata relies on this to drop
 * the domains as well.
 */
#include "Pictor/Codecs/BaiGrid/BaiGridTexts.h"

#include "Pictor/Codecs/Streams/FieldText.h"
#include "Pictor/Session/Xml.h"

#include <algorithm>

namespace Pictor {

namespace {

using Tokens = std::vector<std::string_view>;
// The order of a table matters where a short value fits several names: "NAD" gives NAD83 and "WGS"
// gives WGS72.
template <class Code> using Name = std::pair<std::string_view, Code>;

// The first name that starts with the value counts.
constexpr Name<GeoProjectionKind> projectionNames[] = {{"UTM", GeoProjectionKind::Utm},
                                                       {"SPCS", GeoProjectionKind::StatePlane},
                                                       {"Geographic", GeoProjectionKind::Geographic}};
constexpr Name<GeoDatum> datumNames[] = {{"NAD83", GeoDatum::Nad83},
                                         {"NAD27", GeoDatum::Nad27},
                                         {"WGS72", GeoDatum::Wgs72},
                                         {"WGS84", GeoDatum::Wgs84},
                                         {"Old Hawaii Datum", GeoDatum::OldHawaiian},
                                         {"Puerto Rico Datum", GeoDatum::PuertoRico}};
constexpr Name<GroundUnits> unitNames[] = {{"METERS", GroundUnits::Metre}, {"dd", GroundUnits::Degree}};

constexpr int colorCount = 256;

// Neighboring separators count as one, so no token is empty. For the last token `end` may be npos:
// substr then stops at the end of the text, and the next search starts behind it and ends the
// loop.
Tokens tokenizeGridText(std::string_view text, std::string_view separators) {
    Tokens tokens;
    for (std::size_t start = text.find_first_not_of(separators); start != text.npos;) {
        const std::size_t end = text.find_first_of(separators, start);
        tokens.push_back(text.substr(start, end - start));
        start = text.find_first_not_of(separators, end);
    }
    return tokens;
}

// A token matches if the keyword starts with it, so "Proj" finds "Projection". The last token is
// not tried, as no value follows it. The first match wins, which is why the second "Datum" in
// "Datum Old Hawaii Datum" does no harm.
std::optional<std::string_view> valueOf(const Tokens& tokens, std::string_view keyword) {
    for (std::size_t i = 0; i + 1 < tokens.size(); ++i)
        if (startsWithNoCase(keyword, tokens[i])) return tokens[i + 1];
    return {};
}

// A missing value or one that fits no name gives the value-initialized code.
template <class Code, std::size_t Count>
Code codeOf(std::optional<std::string_view> value, const Name<Code> (&names)[Count]) {
    for (const auto& [name, code] : names)
        if (value && startsWithNoCase(name, *value)) return code;
    return {};
}

bool isColorIndex(std::int32_t index) { return index >= 0 && index < colorCount; }

// The index must have passed isColorIndex. The first call creates 768 zero bytes, later calls
// leave the size as it is.
void setColor(BAIGridColors& colors, std::int32_t index, std::initializer_list<std::uint8_t> channels) {
    colors.colorMap.resize(3 * colorCount);
    std::ranges::copy(channels, colors.colorMap.begin() + 3 * index);
}

void readColorRamp(std::string_view text, BAIGridColors& colors) {
    constexpr std::size_t blueLength = 11;
    // Starting at the first '0' skips the column titles in front of index 0.
    const Tokens tokens =
        tokenizeGridText(fieldAt(text, std::min(text.find('0'), text.size()), text.size()), " ");
    // One index and then three tokens a color, since each further index is glued to the blue
    // before it. No tokens give a remainder of 0, so tokens[0] exists when it is read, and red + 2
    // stays in range below.
    if (tokens.size() % 3 != 1 || leadingInteger(tokens[0]) != 0) return;
    const auto channel = [](std::string_view token) {
        // The clamp comes before the cast, because converting a real number outside the range of a
        // byte is undefined. The fraction is dropped: 0.5 gives 127.
        return std::uint8_t(std::clamp(leadingReal(token) * 255, 0.0, 255.0));
    };
    std::int32_t index = 0;
    for (std::size_t red = 1; red < tokens.size() && isColorIndex(index); red += 3) {
        const std::string_view blue = tokens[red + 2];
        setColor(colors, index,
                 {channel(tokens[red]), channel(tokens[red + 1]), channel(blue.substr(0, blueLength))});
        // A shorter blue has no index behind it, and substr would throw for a start beyond the
        // end. From "0.0000000001" the first 11 characters are the blue and the remaining "1" is
        // the next index.
        if (blue.size() < blueLength) return;
        index = leadingInteger(blue.substr(blueLength));
    }
}

std::string childText(const XmlElement& element, std::string_view name) {
    const XmlElement* const child = xmlChild(element, name);
    return child ? child->text : std::string();
}

} // namespace

BAIGridProjection readProjection(std::string_view text) {
    // The text counts up to its first zero byte, or whole if it has none.
    const Tokens tokens = tokenizeGridText(text.substr(0, text.find('\0')), " \n\r\t");
    BAIGridProjection projection;
    projection.kind = codeOf(valueOf(tokens, "Projection"), projectionNames);
    projection.datum = codeOf(valueOf(tokens, "Datum"), datumNames);
    projection.units = codeOf(valueOf(tokens, "Units"), unitNames);
    if (const auto zone = valueOf(tokens, "Zone")) projection.zone = leadingInteger(*zone);
    return projection;
}

BAIGridColors readColorFile(std::string_view text) {
    constexpr std::size_t maxLineLength = 1023;
    BAIGridColors colors;
    for (const std::string_view line : tokenizeGridText(text, "\r\n")) {
        // An overlong line ends the reading, but the colors set so far are kept.
        if (line.size() > maxLineLength) break;
        const Tokens tokens = tokenizeGridText(line, " ");
        if (tokens.size() < 4 || tokens[0].starts_with('#')) continue;
        const std::int32_t index = leadingInteger(tokens[0]);
        const auto channel = [&](std::size_t at) { return std::uint8_t(leadingInteger(tokens[at])); };
        if (isColorIndex(index)) setColor(colors, index, {channel(1), channel(2), channel(3)});
    }
    return colors;
}

BAIGridColors readMetadata(std::string_view text) {
    constexpr std::string_view endTag = "</eainfo>";
    const std::size_t start = text.find("<eainfo>");
    const std::size_t end = text.find(endTag);
    // This also covers a missing start tag, because npos is greater than any position found.
    if (end == text.npos || start > end) return {};
    const XmlDocument document = xmlParseString(text.substr(start, end + endTag.size() - start));
    const XmlElement* const domains =
        xmlGet(document.root(), {{"detailed", 0}, {"attr", 2}, {"attrdomv", 0}});
    const XmlElement* const ramp = xmlGet(document.root(), {{"overview", 0}, {"eaover", 0}});
    if (!domains || !ramp) return {};

    BAIGridColors colors;
    readColorRamp(ramp->text, colors);
    if (colors.colorMap.empty()) return {};
    // emplace keeps the first definition of a value that occurs twice. An <edom> without <edomvd>
    // gets an empty definition.
    for (const XmlElement* domain = domains->firstChild; domain; domain = domain->next)
        if (domain->name == "edom")
            colors.domains.emplace(childText(*domain, "edomv"), childText(*domain, "edomvd"));
    return colors;
}

} // namespace Pictor
