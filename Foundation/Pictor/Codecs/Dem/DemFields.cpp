/*
 * Converts between numbers and the fixed-width text of DEM records. Parsing cuts a field out of
 * the record and hands it to the shared text helpers. Formatting makes text of exactly the field's
 * width, which Record then copies into a blank record.
 */
#include "Pictor/Codecs/Dem/DemFields.h"

#include "Pictor/Codecs/Streams/FieldText.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace Pictor::DemField {

namespace {

// A number that is too long becomes asterisks, since a cut one would read as a different number.
std::string rightJustified(const std::string& text, std::size_t width) {
    return text.size() > width ? std::string(width, '*') : std::string(width - text.size(), ' ') + text;
}

// "0." and that many digits, and the power of ten that goes with them.
std::pair<std::string, int> splitExponent(double value, int decimals) {
    char digits[64];
    const char* const end =
        std::to_chars(digits, std::end(digits), std::abs(value), std::chars_format::scientific, decimals - 1)
            .ptr;
    const std::string_view scientific(digits, end);
    const std::size_t letter = scientific.find('e');
    // For 30 with 6 decimals the text is 3.00000e+01. Without its point and behind "0." it becomes
    // 0.300000, and the exponent goes up by one to 2. Zero keeps the exponent 0.
    std::string mantissa(scientific.substr(0, letter));
    std::erase(mantissa, '.');
    mantissa.insert(0, value < 0 ? "-0." : "0.");
    return {mantissa, value == 0 ? 0 : leadingInteger(scientific.substr(letter + 1)) + 1};
}

} // namespace

std::string_view rawText(std::string_view record, Dem::Field field) {
    return record.substr(field.offset, field.width);
}

std::string copyTrimmed(std::string_view record, Dem::Field field) {
    return std::string(trimTrailingSpaces(rawText(record, field)));
}

int parseInt(std::string_view record, Dem::Field field) { return leadingInteger(rawText(record, field)); }

double parseReal(std::string_view record, Dem::Field field) {
    return leadingFortranReal(rawText(record, field));
}

std::optional<int> parseCheckedInt(std::string_view record, Dem::Field field) {
    return checkedInteger(rawText(record, field));
}

std::optional<double> parseLatLonText(std::string_view text) {
    const bool isLatitude = text.starts_with("LAT::");
    if (isLatitude || text.starts_with("LONG::")) text.remove_prefix(text.find("::") + 2);
    const std::optional<double> degrees = takeReal(text);
    if (!degrees) return {};
    const double minutes = takeReal(text).value_or(0);
    const double seconds = takeReal(text).value_or(0);
    const double size = std::abs(*degrees) + std::abs(minutes) / 60 + std::abs(seconds) / 3600;
    const bool hasNegativeLetter = takeCharacter(text, isLatitude ? 'S' : 'W');
    // The sign counts for the whole angle, so -120 30 0 is -120.5. Testing the sign bit also keeps
    // the minus of -0 degrees, which a comparison with zero would lose.
    return std::signbit(*degrees) || hasNegativeLetter ? -size : size;
}

std::string formatInt(int value, std::size_t width) { return rightJustified(std::to_string(value), width); }

std::string formatFixed(double value, std::size_t width, int decimals) {
    const double scale = std::pow(10, decimals);
    const double rounded = std::round(value * scale) / scale; // halves go away from zero
    // Without decimals the point is still written: 2.5 in a width of 7 becomes "3." after five
    // blanks.
    return rightJustified(fixedText(rounded, 0, decimals) + (decimals == 0 ? "." : ""), width);
}

std::string formatReal(double value, std::size_t width, int decimals, char exponentLetter) {
    // 15 decimals may shrink to 10, and 6 to 4. In 12 characters, 30 fits with 6 decimals, but -30
    // needs 13 and is written as -0.30000E+02.
    const int fewest = std::max(decimals - int(decimals * 0.34), 1);
    for (; std::isfinite(value) && decimals >= fewest; --decimals) {
        // Starts from the value again at each length, so digits are not rounded twice.
        const auto [mantissa, exponent] = splitExponent(value, decimals);
        const std::string text = mantissa + exponentLetter + (exponent < 0 ? '-' : '+') +
                                 (std::abs(exponent) < 10 ? "0" : "") + std::to_string(std::abs(exponent));
        if (text.size() <= width) return rightJustified(text, width);
    }
    return std::string(width, '*');
}

void Record::putText(Dem::Field field, std::string_view text) {
    // Copies no more than the width, so neighbours stay intact; a shorter text leaves the rest of
    // the field as it was.
    text.copy(&m_text[field.offset], field.width);
}

} // namespace Pictor::DemField
