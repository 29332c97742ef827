// A FLIC animation is little-endian. Its header has 128 bytes:
//
//     offset size
//          4    2   0xAF11 or 0xAF12
//          6    2   frames
//          8    2   width
//         10    2   height
//
// Chunks follow. Each starts with its size, in 4 bytes that count themselves, and a 2-byte type. A frame
// chunk goes on with the number of its sub-chunks in 2 bytes, 8 reserved bytes, and the sub-chunks, each of
// which changes the palette or the pixels.
#pragma once

#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Codecs/Streams/ByteCursor.h"
#include "Pictor/Session/FileTest.h"

namespace Pictor {

namespace Flic {

inline constexpr std::uint64_t headerBytes = 128;
inline constexpr std::uint64_t chunkHeaderBytes = 6;

namespace HeaderField {
enum : std::uint64_t { Magic = 4, Frames = 6, Width = 8 };
}

enum class Magic : std::uint16_t { Fli = 0xAF11, Flc = 0xAF12 };

enum class Chunk : std::uint16_t {
    Colors256 = 4,
    WordDelta = 7,
    Colors64 = 11,
    ByteDelta = 12,
    Black = 13,
    ByteRuns = 15,
    Copy = 16,
    Frame = 0xF1FA,
};

bool hasMagic(const BoundedReader& file);
// 0 unless the whole header is there.
int frameCount(const BoundedReader& file);

} // namespace Flic

// The first frame of an animation.
class FlicDecoder : public FrameDescription {
public:
    // Decodes the frame. What a damaged file lacks stays as it was: zeros, or what earlier chunks drew.
    FileTest read(const BoundedReader& file);

    bool isWhole() const { return m_isWhole; }
    const std::uint8_t* row(int y) const { return &m_pixels[std::size_t(y) * std::size_t(width)]; }

private:
    bool readFirstFrame(const BoundedReader& file);
    bool apply(Flic::Chunk type, ByteCursor input);
    void readColors(ByteCursor& input, int shift);
    void readWordDelta(ByteCursor& input);
    void readByteDelta(ByteCursor& input);
    void readByteRuns(ByteCursor& input);

    // Both draw at row `y` from column `x` on, drop what lies outside the frame, and move `x` behind it.
    void copyBytes(ByteCursor& input, int count, std::int64_t y, int& x);
    void repeatBytes(ByteCursor& input, int unitBytes, int times, std::int64_t y, int& x);
    void put(std::int64_t y, int x, int index);

    PixelBlock m_pixels;
    bool m_isWhole = false;
};

} // namespace Pictor
