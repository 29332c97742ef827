// Numbers and keywords in the text of a header. Nothing here depends on the locale or needs a terminating
// NUL. White space is the blank and the characters 9 to 13.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace Pictor {

constexpr bool isWhiteSpace(int character) { return character == ' ' || (character >= 9 && character <= 13); }
constexpr bool isLineBreak(int character) { return character == '\r' || character == '\n'; }
std::string_view trimmed(std::string_view text);

// The field of a fixed-width record; shorter, or empty, where the record ends before it.
std::string_view fieldAt(std::string_view record, std::size_t offset, std::size_t length);
// The text of a field: up to its first NUL, without trailing blanks.
std::string_view trimTrailingSpaces(std::string_view field);

// Letter case folds A to Z only.
bool equalsNoCase(std::string_view a, std::string_view b);
bool startsWithNoCase(std::string_view text, std::string_view start);

// --- Each `take` skips white space, reads from the front of `text` and removes what it has read. Where that
// is not there it returns nothing, and `text` is unchanged.

// An optional sign and digits. A value beyond the type is clamped.
std::optional<std::int64_t> takeInteger(std::string_view& text);
// A decimal number with "." and an optional exponent. Only finite values count.
std::optional<double> takeReal(std::string_view& text);
bool takeCharacter(std::string_view& text, char character);
// Up to the next white space; empty at the end of the text.
std::string_view takeWord(std::string_view& text);

// Whether the number that was taken from before `rest` goes on with a comma and a digit: its fraction is lost
// then.
constexpr bool startsWithDecimalComma(std::string_view rest) {
    return rest.size() > 1 && rest[0] == ',' && rest[1] >= '0' && rest[1] <= '9';
}

// --- As atoi and atof: the number that the text begins with, 0 when there is none.

// A value beyond the type is clamped.
std::int32_t leadingInteger(std::string_view text);
double leadingReal(std::string_view text);
// Also takes "D" for the "E" of the exponent.
double leadingFortranReal(std::string_view text);

// As `leadingInteger`, but returns nothing unless the field has a digit and otherwise only white space, signs
// and points: blanks or "NA" are no 0.
std::optional<std::int32_t> checkedInteger(std::string_view field);

// For counts and lengths: returns nothing unless the field is digits, with white space around them at most.
std::optional<std::int64_t> parseCount(std::string_view field);

std::int32_t clampedToInt32(std::int64_t value);
// The value truncated toward zero; nothing when that is outside the type or not a number.
std::optional<std::int32_t> truncatedToInt32(double value);

// As printf's "%<width>.<decimals>f".
std::string fixedText(double value, int width, int decimals);

} // namespace Pictor
