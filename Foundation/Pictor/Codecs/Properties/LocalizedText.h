// The names by which codecs and their properties introduce themselves to people, and messages with inserts.
#pragma once

#include "Pictor/Session/StringBuffer.h"

#include <cstdint>
#include <string>

namespace Pictor {

// Knows the texts of a language. The host installs one; without it every name is empty.
class TextProviderInterface {
public:
    virtual ~TextProviderInterface() = default;
    virtual bool text(int id, StringBuffer& text) = 0;
};

// The provider stays the caller's. Set it before other threads use codecs. Returns the previous one.
TextProviderInterface* setTextProvider(TextProviderInterface* provider);

// False, and an empty text, when nobody knows the id.
bool loadLocalizedText(int id, StringBuffer& text);
StringBuffer localizedText(int id);

// The same text, whichever of the 8-bit encodings it is in; texts of other encodings are equal within one
// encoding only.
bool equalsText(const StringBuffer& a, const StringBuffer& b);

// 0 when the first n characters are equal whatever their case, else -1.
int compareTextNoCase(const char* a, const char* b, int n);

// Fills a pattern like "%1!s! of %2!u!": a number that names the insert, then its printf conversion between
// exclamation marks (a text when there is none). The inserts may be filled in any order.
class FormatString {
public:
    bool setFormat(const StringBuffer& pattern);
    // False, and the pattern unchanged, when it has no such insert or the insert wants something else.
    bool insertText(int insert, const StringBuffer& text);
    bool insertNumber(int insert, std::uint32_t number);
    bool getText(StringBuffer& text) const;

private:
    struct Insert {
        std::size_t start, length;
        std::string conversion;
    };
    bool find(int number, Insert& insert) const;

    std::u16string m_pattern;
};

} // namespace Pictor
