// The headers of a NITF file are text fields of fixed width, one after the other. A number is what its field
// begins with, 0 when that is no number.
#pragma once

#include "Pictor/Codecs/Streams/FieldText.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Pictor {

// Reads field after field. One that reaches beyond the header reads as empty and is remembered, so a parser
// asks once. The header must outlive the reader and the texts that it returns.
class NITFFieldReader {
public:
    NITFFieldReader(std::string_view header, std::size_t position) : m_rest(header) {
        skip(std::int64_t(position));
    }

    bool hasFailed() const { return m_hasFailed; }

    // A negative width fails too.
    std::string_view bytes(std::int64_t width);
    void skip(std::int64_t width) { bytes(width); }
    std::string_view text(int width) { return trimTrailingSpaces(bytes(width)); }
    char letter();
    // Of at most nine digits.
    int integer(int width);
    double real(int width);
    // A count or a length; a negative one fails and reads as 0.
    std::int64_t length(int width);
    // Five digits of length, then that many bytes: three name an overflow segment, the others are returned.
    std::string_view extensionArea();

private:
    std::string_view m_rest;
    bool m_hasFailed = false;
};

struct NITFField {
    const char* key;
    std::size_t offset, width;
};

// Header fields by their key, such as "NITF_OSTAID". Keys are compared without regard to case.
class NITFMetadata {
public:
    void setNameValue(std::string_view key, std::string_view value);
    // Stores the text of each field, which lies `shift` bytes behind its offset.
    void extractFieldValues(std::string_view header, std::span<const NITFField> fields,
                            std::size_t shift = 0);
    // Empty for a missing key.
    std::string_view fetchNameValue(std::string_view key) const;
    bool isEmpty() const { return m_entries.empty(); }

private:
    std::vector<std::pair<std::string, std::string>> m_entries;
};

} // namespace Pictor
