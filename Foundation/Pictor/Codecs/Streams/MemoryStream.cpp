/*
 * Serves the stream operations from a vector, with one position shared by reading, writing and
 * seeking.
 */
#include "Pictor/Codecs/Streams/MemoryStream.h"

#include <algorithm>

namespace Pictor {

void MemoryStream::read(int count, void* destination, int& delivered) {
    if (count <= 0) return;
    delivered = -1;
    // A seek may have gone past the end; returning here also keeps the subtraction below from
    // wrapping.
    if (m_position >= bytes.size()) return;
    delivered = int(std::min(std::size_t(count), bytes.size() - m_position));
    std::copy_n(&bytes[m_position], delivered, static_cast<std::uint8_t*>(destination));
    m_position += std::size_t(delivered);
}

bool MemoryStream::write(int count, const void* source) {
    if (count < 0) return false;
    // Never shrinks. Writing 2 bytes at position 10 into 4 bytes makes 12, with zeros from 4 to 9.
    bytes.resize(std::max(bytes.size(), m_position + std::size_t(count)));
    std::copy_n(static_cast<const std::uint8_t*>(source), count, bytes.data() + m_position);
    m_position += std::size_t(count);
    return true;
}

std::int64_t MemoryStream::seek(std::int64_t offset, SeekOrigin origin) {
    if (origin == SeekOrigin::End) offset += std::int64_t(bytes.size());
    if (origin == SeekOrigin::Current) offset += std::int64_t(m_position);
    // A negative target leaves the position unchanged.
    if (offset >= 0) m_position = std::size_t(offset);
    return std::int64_t(m_position);
}

} // namespace Pictor
