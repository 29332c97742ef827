/*
 * Looks up texts by id through one process-wide provider, compares texts across encodings, and
 * fills numbered inserts into message patterns. A FormatString is its own working copy: setFormat
 * stores the pattern, each insert replaces its placeholder in place, and getText returns whatever
 * stands there, filled or not. Both insert methods locate their placeholder with find and check
 * its conversion before they touch the pattern, which is why a refused insert leaves it as it was.
 */
#include "Pictor/Codecs/Properties/LocalizedText.h"

#include "Platform/Base/Text.h"

#include <cstdio>
#include <cstring>
#include <utility>

namespace Pictor {

namespace {

constinit TextProviderInterface* g_textProvider = nullptr;

// The conversion stands in a text that anybody may have written, so only plain numbers get as far as printf.
bool isNumberConversion(const std::string& conversion) {
    // For "04X" the flags end at index 1 and the digits at 2, where X is the last character, so it
    // passes. "dd" fails because its first letter is not the last, and a conversion without a
    // letter gives npos.
    const std::size_t width = conversion.find_first_not_of("-+ #0");
    const std::size_t letter = conversion.find_first_not_of("0123456789", width);
    return letter != std::string::npos && letter + 1 == conversion.size() &&
           std::strchr("diuxX", conversion[letter]);
}

} // namespace

TextProviderInterface* setTextProvider(TextProviderInterface* provider) {
    return std::exchange(g_textProvider, provider);
}

bool loadLocalizedText(int id, StringBuffer& text) {
    if (g_textProvider) return g_textProvider->text(id, text);
    text = AsciiStringBuffer();
    return false;
}

StringBuffer localizedText(int id) {
    StringBuffer text;
    loadLocalizedText(id, text);
    return text;
}

bool equalsText(const StringBuffer& a, const StringBuffer& b) {
    const auto isEightBit = [](const StringBuffer& text) {
        return text.encoding() <= utf8Text || text.encoding() == multibyteText;
    };
    if (isEightBit(a) && isEightBit(b)) return a.utf8() == b.utf8();
    return a.encoding() == b.encoding() && (a.encoding() == utf16Text || a.encoding() == utf16TextSecond) &&
           a.wide() == b.wide();
}

int compareTextNoCase(const char* a, const char* b, int n) {
    // A string that ends within the first n characters counts as different, even if both end
    // together, and nothing behind a terminator is read.
    for (int i = 0; i < n; ++i)
        if (!a[i] || !b[i] || foldCase(TCHAR(a[i])) != foldCase(TCHAR(b[i]))) return -1;
    return 0;
}

bool FormatString::setFormat(const StringBuffer& pattern) {
    // A pattern without data leaves the previous one in place, and the result then tells whether
    // there was one.
    if (pattern.data()) m_pattern = pattern.wide();
    return !m_pattern.empty();
}

bool FormatString::find(int number, Insert& insert) const {
    if (number < 1) return false;
    std::u16string key = u"%";
    for (char digit : std::to_string(number)) key += char16_t(digit);
    insert.start = m_pattern.find(key);
    if (insert.start == std::u16string::npos) return false;
    insert.length = key.size();
    insert.conversion = "s";
    const std::size_t mark = insert.start + key.size();
    if (mark < m_pattern.size() && m_pattern[mark] == u'!') {
        const std::size_t end = m_pattern.find(u'!', mark + 1);
        if (end == std::u16string::npos) return false;
        // Covers the number and both marks: in "%2!u!" the key takes 2 characters and the closing
        // mark is at offset 4, so 5 are replaced.
        insert.length = end + 1 - insert.start;
        insert.conversion.assign(m_pattern.begin() + std::ptrdiff_t(mark) + 1,
                                 m_pattern.begin() + std::ptrdiff_t(end));
    }
    return insert.length < 128;
}

bool FormatString::insertText(int number, const StringBuffer& text) {
    Insert insert;
    if (!find(number, insert) || insert.conversion != "s") return false;
    m_pattern.replace(insert.start, insert.length, text.wide());
    return true;
}

bool FormatString::insertNumber(int insertNumber, std::uint32_t number) {
    Insert insert;
    if (!find(insertNumber, insert) || !isNumberConversion(insert.conversion)) return false;
    char digits[128];
    const int length = std::snprintf(digits, sizeof digits, ("%" + insert.conversion).c_str(), number);
    // snprintf returns the length it would have needed, so a width of 200 is refused here instead
    // of inserting cut digits.
    if (length < 0 || length >= int(sizeof digits)) return false;
    m_pattern.replace(insert.start, insert.length, std::u16string(digits, digits + length));
    return true;
}

bool FormatString::getText(StringBuffer& text) const {
    if (m_pattern.empty()) return false;
    text = StringBuffer(m_pattern);
    return true;
}

} // namespace Pictor
