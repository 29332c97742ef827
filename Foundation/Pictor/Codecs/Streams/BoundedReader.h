// Reads headers and pixels of a file without trusting what it says about itself: offsets and counts beyond
// its end are refused, and sizes are counted so that they cannot wrap.
//
// A reader has no position: every read names its offset. So frames and row iterators may each hold a copy
// without disturbing each other. Copies share the open file, and one thread uses them at a time. To read
// field after field, put a ByteCursor on a reader.
#pragma once

#include "Pictor/Codecs/Streams/ByteOrder.h"
#include "Pictor/Codecs/Streams/DataStream.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace Pictor {

// The largest width or height of an image.
inline constexpr std::int64_t maxImageSide = 8388480;

// Bytes of an image; 0, which means no image, when a side is below 1 or too long.
constexpr std::uint64_t imageBytes(std::int64_t width, std::int64_t height, int bytesPerPixel) {
    if (width < 1 || height < 1 || width > maxImageSide || height > maxImageSide) return 0;
    return std::uint64_t(width) * std::uint64_t(height) * std::uint64_t(bytesPerPixel);
}

class BoundedReader {
public:
    // Not open: behaves as a file of no bytes.
    BoundedReader() = default;
    // Not open when the specifier names no readable regular file. Does not throw.
    explicit BoundedReader(const FileSpecifier& file);
    explicit BoundedReader(std::shared_ptr<SeekableDataStreamInterface> stream);
    // The stream stays the caller's, and must outlive the reader and its copies.
    explicit BoundedReader(SeekableDataStreamInterface& stream);

    bool isOpen() const { return m_stream != nullptr; }
    // As it was when the file was opened. Reads fail if the file has shrunk since.
    std::uint64_t size() const { return m_size; }
    bool holds(std::uint64_t offset, std::uint64_t count) const {
        return offset <= m_size && count <= m_size - offset;
    }
    // A part of the file as a file of its own; it ends where this one does, at the latest.
    BoundedReader slice(std::uint64_t offset, std::uint64_t count) const;

    // Returns false, and leaves the destination undefined, unless all bytes are there.
    bool read(std::uint64_t offset, std::size_t count, void* destination) const {
        return holds(offset, count) && readSome(offset, count, destination) == count;
    }
    // Returns how many bytes were there.
    std::size_t readSome(std::uint64_t offset, std::size_t count, void* destination) const;
    // What the file lacks reads as zeros. Returns whether all bytes were there.
    bool readPadded(std::uint64_t offset, std::size_t count, void* destination) const;
    // Returns nothing, before any memory is taken, unless all bytes are there.
    std::optional<std::vector<std::uint8_t>> readBlock(std::uint64_t offset, std::uint64_t count) const;
    // Returns as many of the bytes as are there.
    std::string readText(std::uint64_t offset, std::uint64_t count) const;

private:
    std::shared_ptr<SeekableDataStreamInterface> m_stream;
    std::uint64_t m_start = 0;
    std::uint64_t m_size = 0;
};

} // namespace Pictor
