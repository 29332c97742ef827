/*
 * Reads numbers and words from views of header text, and formats a number to a fixed width. The
 * readers of integers, reals and single characters work on a copy of the view and move the
 * caller's view only on success, so that a caller can try one form after another. The functions
 * that read a whole field are built on them and decide what a missing number means: 0 or nothing.
 */
#include "Pictor/Codecs/Streams/FieldText.h"

#include "Platform/Base/Text.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace Pictor {

namespace {

constexpr bool isDigit(char character) { return character >= '0' && character <= '9'; }

std::string_view withoutLeadingSpace(std::string_view text) {
    while (!text.empty() && isWhiteSpace(text.front())) text.remove_prefix(1);
    return text;
}

// Removes white space and a sign. Returns whether that was a minus.
bool takeSign(std::string_view& text) {
    text = withoutLeadingSpace(text);
    const bool isNegative = text.starts_with('-');
    if (isNegative || text.starts_with('+')) text.remove_prefix(1);
    return isNegative;
}

} // namespace

std::string_view trimmed(std::string_view text) {
    text = withoutLeadingSpace(text);
    while (!text.empty() && isWhiteSpace(text.back())) text.remove_suffix(1);
    return text;
}

std::string_view fieldAt(std::string_view record, std::size_t offset, std::size_t length) {
    // substr throws for an offset beyond the end; the limit turns that case into an empty field.
    return record.substr(std::min(offset, record.size()), length);
}

std::string_view trimTrailingSpaces(std::string_view field) {
    field = field.substr(0, field.find('\0'));
    // For a field of blanks only, find_last_not_of gives npos, which wraps to 0 and leaves an
    // empty view.
    return field.substr(0, field.find_last_not_of(' ') + 1);
}

bool equalsNoCase(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b,
                              [](unsigned char x, unsigned char y) { return foldCase(x) == foldCase(y); });
}

bool startsWithNoCase(std::string_view text, std::string_view start) {
    // A text shorter than `start` stays shorter here, and ranges of unequal length do not compare
    // equal.
    return equalsNoCase(text.substr(0, start.size()), start);
}

std::optional<std::int64_t> takeInteger(std::string_view& text) {
    std::string_view digits = text;
    const bool isNegative = takeSign(digits);
    // from_chars would accept a minus of its own, so a digit is demanded first: "--5" and "- 5"
    // are no numbers.
    if (digits.empty() || !isDigit(digits.front())) return {};
    std::int64_t value = INT64_MAX; // stays when the digits overflow
    // On overflow from_chars leaves `value` alone but still returns the end of the digits, so the
    // whole number is removed from the text.
    const char* const end = std::from_chars(digits.begin(), digits.end(), value).ptr;
    text = std::string_view(end, digits.end());
    // `value` is never negative, so negating it cannot overflow. Digits that are too large give
    // INT64_MAX or -INT64_MAX.
    return isNegative ? -value : value;
}

std::optional<double> takeReal(std::string_view& text) {
    std::string_view digits = text;
    const bool isNegative = takeSign(digits);
    // This also keeps out "inf" and "nan", which from_chars would take.
    if (digits.empty() || !(isDigit(digits.front()) || digits.front() == '.')) return {};
    double value = 0;
    const auto [end, error] = std::from_chars(digits.begin(), digits.end(), value);
    // Only a number that is too small has a minus in it; that one counts as 0.
    const bool isTiny = error == std::errc::result_out_of_range && std::find(digits.begin(), end, '-') != end;
    // "1e999" is refused and the caller's text stays as it was; "1e-999" goes on with the 0 that
    // `value` started with. A lone "." ends here too, as an invalid number.
    if (error != std::errc() && !isTiny) return {};
    text = std::string_view(end, digits.end());
    return isNegative ? -value : value;
}

bool takeCharacter(std::string_view& text, char character) {
    const std::string_view rest = withoutLeadingSpace(text);
    if (!rest.starts_with(character)) return false;
    text = rest.substr(1);
    return true;
}

std::string_view takeWord(std::string_view& text) {
    text = withoutLeadingSpace(text);
    const std::string_view word(text.begin(), std::ranges::find_if(text, isWhiteSpace));
    text.remove_prefix(word.size());
    return word;
}

std::int32_t leadingInteger(std::string_view text) { return clampedToInt32(takeInteger(text).value_or(0)); }

double leadingReal(std::string_view text) { return takeReal(text).value_or(0); }

double leadingFortranReal(std::string_view text) {
    std::string plain(text);
    // "1.5D+03" becomes "1.5E+03" and reads as 1500. The change is made in a copy, since the
    // view's text belongs to the caller.
    std::ranges::replace_if(plain, [](char character) { return character == 'D' || character == 'd'; }, 'E');
    return leadingReal(plain);
}

std::optional<std::int32_t> checkedInteger(std::string_view field) {
    const auto isNumeric = [](char character) {
        return isDigit(character) || isWhiteSpace(character) || character == '+' || character == '-' ||
               character == '.';
    };
    // "12.7" passes and gives 12, because reading stops at the point. A lone "-" has no digit and
    // gives nothing.
    if (!std::ranges::any_of(field, isDigit) || !std::ranges::all_of(field, isNumeric)) return {};
    return leadingInteger(field);
}

std::optional<std::int64_t> parseCount(std::string_view field) {
    field = trimmed(field);
    // An empty field passes all_of, but takeInteger then finds no digit and returns nothing. A
    // sign or a blank between digits fails all_of.
    return std::ranges::all_of(field, isDigit) ? takeInteger(field) : std::nullopt;
}

std::int32_t clampedToInt32(std::int64_t value) {
    return std::int32_t(std::clamp<std::int64_t>(value, INT32_MIN, INT32_MAX));
}

std::optional<std::int32_t> truncatedToInt32(double value) {
    // The limits lie one beyond the type and are excluded, because the fraction is dropped:
    // 2147483647.9 still gives 2147483647. NaN fails both comparisons, and the negation turns that
    // into nothing; converting it would be undefined.
    if (!(value > INT32_MIN - 1.0 && value < INT32_MAX + 1.0)) return {};
    return std::int32_t(value);
}

std::string fixedText(double value, int width, int decimals) {
    // The largest double has 309 digits before the point; with a sign and the point that makes
    // 311, so to_chars has room for any finite value.
    constexpr int longestWholePart = 312;
    std::string text(std::size_t(longestWholePart + decimals), '\0');
    const char* const end =
        std::to_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed, decimals).ptr;
    text.resize(std::size_t(end - text.data()));
    // Pads on the left and never cuts: 3.14159 with width 8 and 2 decimals gives four blanks and
    // "3.14", while a text longer than the width stays whole.
    return text.insert(0, std::size_t(std::max(width - int(text.size()), 0)), ' ');
}

} // namespace Pictor
