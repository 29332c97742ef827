// Reads a file from front to back, buffered, with a position of its own. Reading past the end yields zeros
// and is remembered, so a parser reads its fields and asks once:
//
//     ByteCursor cursor(file);
//     width = cursor.big<std::uint16_t>();
//     height = cursor.big<std::uint16_t>();
//     cursor.skip(cursor.big<std::uint32_t>());
//     if (cursor.hasFailed()) return FileTruncated;
#pragma once

#include "Pictor/Codecs/Streams/BoundedReader.h"

namespace Pictor {

class ByteCursor {
public:
    explicit ByteCursor(BoundedReader file, std::uint64_t position = 0) : m_file(std::move(file)) {
        seek(position);
    }

    const BoundedReader& file() const { return m_file; }
    std::uint64_t position() const { return m_bufferStart + m_next; }
    std::uint64_t bytesLeft() const { return m_file.size() - position(); }
    // Whether anything since the last `seek` went past the end of the file.
    bool hasFailed() const { return m_hasFailed; }

    // Both stop at the end of the file and return false then.
    bool seek(std::uint64_t position);
    bool skip(std::uint64_t count);

    // Both return -1 at the end of the file; only `nextByte` counts that as a failure.
    int peekByte() { return m_next < m_buffer.size() || refill() ? m_buffer[m_next] : -1; }
    int nextByte() {
        if (m_next < m_buffer.size() || refill()) return m_buffer[m_next++];
        m_hasFailed = true;
        return -1;
    }

    // Returns how many bytes were there; fewer than asked for are no failure.
    std::size_t readSome(std::size_t count, void* destination);
    // Returns whether all bytes were there; the others read as zeros.
    bool read(std::size_t count, void* destination);
    // Returns an empty text, before any memory is taken, unless all bytes are there.
    std::string text(std::uint64_t count);
    // Reads a line and passes its end: LF, CR or CR LF. Keeps at most `maxLength` characters of it. Returns
    // false at the end of the file.
    bool readLine(std::string& line, std::size_t maxLength);

    template <class Number> Number little() {
        std::uint8_t bytes[sizeof(Number)];
        return read(sizeof bytes, bytes) ? littleEndian<Number>(bytes) : Number();
    }
    template <class Number> Number big() {
        std::uint8_t bytes[sizeof(Number)];
        return read(sizeof bytes, bytes) ? bigEndian<Number>(bytes) : Number();
    }

private:
    bool refill();

    BoundedReader m_file;
    std::vector<std::uint8_t> m_buffer;
    std::uint64_t m_bufferStart = 0; // the buffer's place in the file
    std::size_t m_next = 0;          // in the buffer
    bool m_hasFailed = false;
};

} // namespace Pictor
