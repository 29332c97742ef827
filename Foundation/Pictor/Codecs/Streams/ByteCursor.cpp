/*
 * Serves small reads from a buffer that moves forward through the file. The position is the
 * buffer's start plus `m_next`, which never exceeds the buffer's size; when both are equal, the
 * next read refills. Failures stay recorded until `seek` clears them.
 */
#include "Pictor/Codecs/Streams/ByteCursor.h"

#include "Pictor/Codecs/Streams/FieldText.h"

namespace Pictor {

namespace {

constexpr std::size_t bufferBytes = 16384;

} // namespace

bool ByteCursor::seek(std::uint64_t position) {
    m_hasFailed = position > m_file.size();
    position = std::min(position, m_file.size());
    // A position right at the buffer's end keeps the buffer, and the next read refills from there.
    if (position < m_bufferStart || position > m_bufferStart + m_buffer.size()) {
        m_buffer.clear();
        m_bufferStart = position;
    }
    m_next = position - m_bufferStart;
    return !m_hasFailed;
}

bool ByteCursor::skip(std::uint64_t count) {
    const bool fits = count <= bytesLeft();
    // Worked out beforehand, because `seek` overwrites the flag and would forget earlier failures.
    const bool hasFailed = m_hasFailed || !fits;
    seek(fits ? position() + count : m_file.size());
    m_hasFailed = hasFailed;
    return fits;
}

bool ByteCursor::refill() {
    // Must come before `m_next` is reset, as the position depends on it.
    m_bufferStart = position();
    m_next = 0;
    m_buffer.resize(std::min(bufferBytes, bytesLeft()));
    m_buffer.resize(m_file.readSome(m_bufferStart, m_buffer.size(), m_buffer.data()));
    return !m_buffer.empty();
}

std::size_t ByteCursor::readSome(std::size_t count, void* destination) {
    auto* const target = static_cast<std::uint8_t*>(destination);
    std::size_t done = 0;
    while (done < count) {
        // Large remainders skip the buffer. Of 20000 bytes with 100 buffered, those 100 are copied
        // and 19900 are read directly.
        if (m_next == m_buffer.size() && count - done >= bufferBytes) {
            const std::size_t direct = m_file.readSome(position(), count - done, target + done);
            skip(direct);
            return done + direct;
        }
        if (m_next == m_buffer.size() && !refill()) break;
        const std::size_t buffered = std::min(count - done, m_buffer.size() - m_next);
        std::memcpy(target + done, &m_buffer[m_next], buffered);
        m_next += buffered;
        done += buffered;
    }
    return done;
}

bool ByteCursor::read(std::size_t count, void* destination) {
    const std::size_t delivered = readSome(count, destination);
    if (delivered == count) return true;
    std::fill_n(static_cast<char*>(destination) + delivered, count - delivered, 0);
    m_hasFailed = true;
    return false;
}

std::string ByteCursor::text(std::uint64_t count) {
    if (count > bytesLeft()) {
        skip(count);
        return {};
    }
    std::string result(count, '\0');
    return read(count, result.data()) ? result : std::string();
}

bool ByteCursor::readLine(std::string& line, std::size_t maxLength) {
    line.clear();
    // Tells the end of the file from an empty line, which returns true.
    if (peekByte() < 0) return false;
    while (peekByte() >= 0) {
        const int byte = nextByte();
        if (byte == '\r' && peekByte() == '\n') nextByte();
        if (isLineBreak(byte)) break;
        // Characters beyond the limit are dropped but still consumed, so the next call starts at a
        // new line.
        if (line.size() < maxLength) line += char(byte);
    }
    return true;
}

} // namespace Pictor
