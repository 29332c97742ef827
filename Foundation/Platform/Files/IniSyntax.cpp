/*
 * Finds out how an ini file is stored and takes single lines apart. beginningOf and soundSize work
 * on the raw bytes, before anything is decoded; parseLine and withoutQuotes work on decoded text.
 * The names and values they return are views into the caller's text, which must outlive them.
 */
#include "Platform/Files/IniSyntax.h"

#include "Platform/Base/Text.h"

namespace platform::ini {
namespace {

std::u16string_view trimmed(std::u16string_view text) {
    while (!text.empty() && iswspace(text.front())) text.remove_prefix(1);
    while (!text.empty() && iswspace(text.back())) text.remove_suffix(1);
    return text;
}

} // namespace

Beginning beginningOf(std::string_view content) {
    for (const Beginning marked : {Beginning{Encoding::Utf16, "\xFF\xFE"},
                                   {Encoding::Utf16Swapped, "\xFE\xFF"},
                                   {Encoding::Bytes, "\xEF\xBB\xBF"}})
        if (content.starts_with(marked.mark)) return marked;
    // Without a mark, a zero in the first character shows UTF-16, unless it is damage: then the line feeds
    // have none.
    if (content.size() < 2 || (content[0] && content[1])) return {Encoding::Bytes, {}};
    std::size_t feeds = 0, wide = 0, swapped = 0;
    for (std::size_t at = content.find('\n'); at != content.npos; at = content.find('\n', at + 1)) {
        // The other byte of the same two-byte character. In 61 00 0A 00 the feed is at 2 and its
        // zero at 3, so `wide` counts; in 00 61 00 0A they are at 3 and 2, so `swapped` does.
        const std::size_t otherHalf = at ^ 1;
        ++feeds;
        if (otherHalf < content.size() && !content[otherHalf]) ++(at % 2 ? swapped : wide);
    }
    if (feeds == 0) return {content[0] ? Encoding::Utf16 : Encoding::Utf16Swapped, {}};
    // More than half of the feeds need their zero: of 3 feeds, one with a zero gives 8-bit text,
    // two give UTF-16.
    if (wide + swapped <= feeds / 2) return {Encoding::Bytes, {}};
    return {wide >= swapped ? Encoding::Utf16 : Encoding::Utf16Swapped, {}};
}

std::size_t soundSize(std::string_view text, Encoding encoding) {
    const std::size_t unit = encoding == Encoding::Bytes ? 1 : 2;
    // As UTF-16, the bytes 61 00 00 00 00 shrink from 5 to 4 to 2; the zero within the last
    // character stays.
    std::size_t size = text.size() / unit * unit;
    while (size > 0 && text.substr(size - unit, unit).find_first_not_of('\0') == text.npos) size -= unit;
    return size;
}

void swapBytes(std::span<char> units) {
    for (std::size_t at = 0; at + 1 < units.size(); at += 2) std::swap(units[at], units[at + 1]);
}

Line parseLine(std::u16string_view text) {
    text = trimmed(text);
    if (text.empty() || text[0] == u';') return {};
    const bool isDamaged = text.find(u'\0') != text.npos;
    if (isDamaged) return {text[0] == u'[' ? Line::Kind::Heading : Line::Kind::Nothing, {}, {}};
    // Without a ']' the count is huge and the name runs to the end; text after a ']' is ignored.
    if (text[0] == u'[') return {Line::Kind::Heading, trimmed(text.substr(1, text.find(u']') - 1)), {}};
    const std::size_t equals = text.find(u'=');
    if (equals == text.npos) return {Line::Kind::Entry, text, text.substr(text.size())};
    return {Line::Kind::Entry, trimmed(text.substr(0, equals)), trimmed(text.substr(equals + 1))};
}

std::u16string_view withoutQuotes(std::u16string_view value) {
    const bool isQuoted = value.size() >= 2 && (value.front() == u'"' || value.front() == u'\'') &&
                          value.back() == value.front();
    return isQuoted ? value.substr(1, value.size() - 2) : value;
}

} // namespace platform::ini
