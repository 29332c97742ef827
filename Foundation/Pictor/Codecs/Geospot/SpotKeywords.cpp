/*
 * Answers keyword queries by scanning the held text afresh each time. The constructor cuts the
 * text at its first NUL, the private search returns what follows a keyword, and the finders parse
 * the start of that as an integer, a real number or a word.
 */
#include "Pictor/Codecs/Geospot/SpotKeywords.h"

#include "Pictor/Codecs/Streams/FieldText.h"

#include <algorithm>

namespace Pictor {

SpotKeywords::SpotKeywords(std::string text) : m_text(std::move(text)) {
    m_text.resize(std::min(m_text.find('\0'), m_text.size()));
}

std::string_view SpotKeywords::textAfter(std::string_view keyword) const {
    std::string_view rest = m_text;
    for (;;) {
        rest = fieldAt(rest, rest.find_first_not_of(" \t"), rest.size());
        if (startsWithNoCase(rest, keyword)) break;
        const std::size_t lineEnd = rest.find('\n');
        // A text that ends in a line feed gets here with nothing left, and the search ends.
        if (lineEnd == std::string_view::npos) {
            rest = fieldAt(rest, rest.find(keyword), rest.size());
            break;
        }
        rest.remove_prefix(lineEnd + 1);
    }
    // The extra character is the separator: of "nrows 2", 5 + 1 characters go and "2" stays.
    return fieldAt(rest, keyword.size() + 1, rest.size());
}

std::optional<std::int64_t> SpotKeywords::findIntKey(std::string_view keyword) const {
    std::string_view value = textAfter(keyword);
    return takeInteger(value);
}

std::optional<double> SpotKeywords::findDoubleKey(std::string_view keyword) const {
    std::string_view value = textAfter(keyword);
    return takeReal(value);
}

std::string_view SpotKeywords::findStringKey(std::string_view keyword) const {
    std::string_view value = textAfter(keyword);
    return takeWord(value);
}

} // namespace Pictor
