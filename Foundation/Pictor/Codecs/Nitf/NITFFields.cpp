/*
 * Implements the sequential reader of fixed-width fields and the list of keys and texts. All reads
 * go through bytes(), whose failure flag is never cleared, so a parser may read on and ask once at
 * the end.
 */
#include "Pictor/Codecs/Nitf/NITFFields.h"

#include "Pictor/Codecs/Streams/FieldText.h"

namespace Pictor {

std::string_view NITFFieldReader::bytes(std::int64_t width) {
    // A negative width turns into a huge unsigned one and fails in the same comparison.
    m_hasFailed |= std::uint64_t(width) > m_rest.size();
    if (m_hasFailed) return {};
    const std::string_view field = m_rest.substr(0, std::size_t(width));
    m_rest.remove_prefix(field.size());
    return field;
}

char NITFFieldReader::letter() {
    const std::string_view field = bytes(1);
    return field.empty() ? '\0' : field[0];
}

int NITFFieldReader::integer(int width) { return leadingInteger(bytes(width)); }

double NITFFieldReader::real(int width) { return leadingReal(bytes(width)); }

std::int64_t NITFFieldReader::length(int width) {
    std::string_view field = bytes(width);
    const std::int64_t value = takeInteger(field).value_or(0);
    m_hasFailed |= value < 0;
    // After any failure this gives 0, so a loop over a count read here does not start.
    return m_hasFailed ? 0 : value;
}

std::string_view NITFFieldReader::extensionArea() {
    constexpr std::int64_t overflowWidth = 3;
    const std::int64_t total = length(5);
    // The length includes the three digits: "00010" leaves 7 bytes to return, and "00000" has no
    // digits to skip.
    if (total < overflowWidth) return {};
    skip(overflowWidth);
    return bytes(total - overflowWidth);
}

void NITFMetadata::setNameValue(std::string_view key, std::string_view value) {
    // Removing the old entry first keeps each key unique; a replaced key moves to the end.
    std::erase_if(m_entries, [key](const auto& entry) { return equalsNoCase(entry.first, key); });
    m_entries.emplace_back(key, value);
}

void NITFMetadata::extractFieldValues(std::string_view header, std::span<const NITFField> fields,
                                      std::size_t shift) {
    for (const NITFField& field : fields)
        setNameValue(field.key, trimTrailingSpaces(fieldAt(header, field.offset + shift, field.width)));
}

std::string_view NITFMetadata::fetchNameValue(std::string_view key) const {
    for (const auto& [name, value] : m_entries)
        if (equalsNoCase(name, key)) return value;
    return {};
}

} // namespace Pictor
