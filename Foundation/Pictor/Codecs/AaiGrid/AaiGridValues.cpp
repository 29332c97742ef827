/*
 * Splits the text of a grid into words through a buffer of fixed size, and turns words into
 * numbers. next() takes a word from the rest of the buffer and refills the buffer when the word
 * reaches its end, so a file of any length can be read. The parsers are independent of the buffer;
 * the one for float goes through the one for double.
 */
#include "Pictor/Codecs/AaiGrid/AaiGridValues.h"

#include "Pictor/Codecs/Streams/FieldText.h"

#include <limits>

namespace Pictor {

namespace {

constexpr std::size_t bufferBytes = 64 * 1024;

bool parseNonFinite(std::string_view text, double& value) {
    const bool isNegative = takeCharacter(text, '-');
    if (equalsNoCase(text, "nan")) {
        value = std::numeric_limits<double>::quiet_NaN();
        return true;
    }
    if (!equalsNoCase(text, "inf")) return false;
    value = (isNegative ? -1 : 1) * std::numeric_limits<double>::infinity();
    return true;
}

} // namespace

void AAIGridValues::seek(std::uint64_t offset) {
    // With nothing left over, the following next() has to read from the new offset.
    m_rest = {};
    m_fileOffset = offset;
}

// Moves the rest to the front of the buffer and appends to it.
void AAIGridValues::refill() {
    const std::size_t kept = m_rest.size();
    if (kept > 0) std::memmove(m_buffer.data(), m_rest.data(), kept);
    m_buffer.resize(bufferBytes);
    // next() gives up on words above the maximum length, so at most 497 bytes are kept and there
    // is always room to read.
    const std::size_t added = m_file.readSome(m_fileOffset, bufferBytes - kept, &m_buffer[kept]);
    // If nothing could be read, the offset jumps to the end, so that isAtEnd() holds and the loop
    // in next() stops.
    m_fileOffset = added > 0 ? m_fileOffset + added : m_file.size(); // it may have shrunk
    m_rest = {m_buffer.data(), kept + added};
}

std::string_view AAIGridValues::next() {
    for (;;) {
        const std::string_view word = takeWord(m_rest);
        if (word.size() > maxLength) return {};
        // A word is complete only if something follows it. If the buffer ends in "-9" and the file
        // goes on with "9", the word is kept and taken again as "-99".
        if (!m_rest.empty() || isAtEnd()) return word;
        m_rest = word; // it may go on behind the buffer
        refill();
    }
}

bool parseGridValue(std::string_view text, std::int32_t& value) {
    const std::optional<std::int64_t> number = takeInteger(text);
    value = clampedToInt32(number.value_or(0));
    // The value is set even when the result is false: "5,5" leaves 5 but is refused.
    return number && !startsWithDecimalComma(text);
}

bool parseGridValue(std::string_view text, float& value) {
    double wide = 0;
    const bool isNumber = parseGridValue(text, wide);
    value = float(wide);
    return isNumber;
}

bool parseGridValue(std::string_view text, double& value) {
    const std::optional<double> number = takeReal(text);
    if (!number) return parseNonFinite(text, value);
    value = *number;
    return !startsWithDecimalComma(text);
}

} // namespace Pictor
