// Reads headers and pixels of a file without trusting what it says about itself: offsets and counts beyond
// its end are refused, and sizes are counted so that they cannot wrap.
#pragma once

#include "Pictor/Codecs/DataStream.h"

#include <cstdint>
#include <cstring>

namespace Pictor {

// The largest width or height of an image.
inline constexpr std::int64_t maxImageSide = 8388480;

// Bytes of an image; 0, which means no image, when a side is below 1 or too long.
constexpr std::uint64_t imageBytes(std::int64_t width, std::int64_t height, int bytesPerPixel) {
    if (width < 1 || height < 1 || width > maxImageSide || height > maxImageSide) return 0;
    return std::uint64_t(width) * std::uint64_t(height) * std::uint64_t(bytesPerPixel);
}

// A number stored with its lowest byte first.
template <class Number> Number littleEndian(const unsigned char* bytes) {
    Number number;
    std::memcpy(&number, bytes, sizeof number);
    return number;
}

class BoundedReader {
public:
    explicit BoundedReader(SeekableDataStreamInterface& stream)
        : m_stream(&stream), m_size(std::uint64_t(stream.seek(0, SeekOrigin::End))) {}

    std::uint64_t size() const { return m_size; }
    bool holds(std::uint64_t offset, std::uint64_t count) const {
        return offset <= m_size && count <= m_size - offset;
    }
    // False, and unknown bytes, unless all of them are there.
    bool read(std::uint64_t offset, int count, void* destination) {
        return holds(offset, std::uint64_t(count)) && readSome(offset, count, destination) == count;
    }
    // What the file lacks reads as zeros.
    void readPadded(std::uint64_t offset, int count, void* destination) {
        const int delivered = offset < m_size ? readSome(offset, count, destination) : 0;
        std::memset(static_cast<char*>(destination) + delivered, 0, std::size_t(count - delivered));
    }

private:
    int readSome(std::uint64_t offset, int count, void* destination) {
        int delivered = 0;
        if (m_stream->seek(std::int64_t(offset), SeekOrigin::Start) == std::int64_t(offset))
            m_stream->read(count, destination, delivered);
        return delivered > 0 ? delivered : 0;
    }

    SeekableDataStreamInterface* m_stream;
    std::uint64_t m_size;
};

} // namespace Pictor
