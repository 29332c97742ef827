// The stream through which the decoder reads the front of a codestream. An end-of-codestream marker follows
// the last byte, so the decoder stops there and never meets what is behind the tiles that it needs.
#pragma once

#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Codecs/Wavelet/WaveletKit.h"

namespace Pictor {

class CNCSJPCFileIOStream {
public:
    explicit CNCSJPCFileIOStream(BoundedReader bytes) : m_bytes(std::move(bytes)) {}

    std::uint64_t size() const { return m_bytes.size() + sizeof endMarker; }
    std::uint64_t position() const { return m_position; }

    CNCSError seek(std::uint64_t position) noexcept;
    // Returns how many bytes were there.
    std::size_t read(std::size_t count, void* destination) noexcept;

private:
    static constexpr std::uint8_t endMarker[] = {0xFF, 0xD9};

    const BoundedReader m_bytes;
    std::uint64_t m_position = 0;
};

} // namespace Pictor
