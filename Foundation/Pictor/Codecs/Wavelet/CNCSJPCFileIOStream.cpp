/*
 * Presents a range of bytes and a two-byte end marker as one seekable stream, and turns read
 * exceptions into short counts.
 */
#include "Pictor/Codecs/Wavelet/CNCSJPCFileIOStream.h"

#include "Pictor/Session/Exceptions.h"

namespace Pictor {

CNCSError CNCSJPCFileIOStream::seek(std::uint64_t position) noexcept {
    if (position > size()) return CNCSError::SeekFailed;
    m_position = position;
    return CNCSError::Success;
}

std::size_t CNCSJPCFileIOStream::read(std::size_t count, void* destination) noexcept {
    std::size_t done = 0;
    try {
        done = m_bytes.readSome(m_position, count, destination);
    } catch (PICTORException* exception) {
        const OwnedPictorException owned(exception);
    }
    m_position += done;
    // The marker follows only when the real bytes are used up; after a read that stopped early,
    // `m_position` still lies before it.
    for (; done < count && m_position >= m_bytes.size() && m_position < size(); ++done, ++m_position)
        static_cast<std::uint8_t*>(destination)[done] = endMarker[m_position - m_bytes.size()];
    return done;
}

} // namespace Pictor
