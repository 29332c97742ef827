/*
 * Decodes the first frame of a FLIC animation into palette pixels. FlicDecoder::read checks the
 * header and allocates the picture, readFirstFrame finds the frame and walks its chunks, and apply
 * hands each visible one to the reader for its type. These readers draw through copyBytes and
 * repeatBytes, which end in put, where pixels outside the picture are dropped. If the data breaks
 * off, what was drawn so far stays and only m_isWhole tells.
 */
#include "Pictor/Codecs/Flic/FlicDecoder.h"

namespace Pictor {

using namespace Flic;

namespace {

constexpr int paletteEntries = 256;
constexpr double mostPixelsPerByte = 64; // of a run: 128 for two bytes, or 256 for four

// A delta may leave nearly all of a frame blank, so a small file can hold any size. Above this it is damaged.
constexpr std::uint64_t largestBlankFrame = 1 << 25;
// Overtakes the fixed limit at 2048 bytes, as 2^25 / 2^14 = 2048; a file of 4096 bytes may hold
// 2^26 pixels.
constexpr std::uint64_t mostBlankPixelsPerByte = 1 << 14;

struct ChunkHeader {
    explicit ChunkHeader(ByteCursor& input)
        : size(input.little<std::uint32_t>()), type(input.little<Chunk>()) {}
    // Behind the end of the file the size reads as 0.
    bool isValid() const { return size >= chunkHeaderBytes; }
    // Only for a valid chunk: a size smaller than the header would wrap around to a huge number.
    std::uint64_t dataBytes() const { return size - chunkHeaderBytes; }

    // Must stay declared before type: members are initialized in this order, and the file has the
    // size first.
    std::uint32_t size;
    Chunk type;
};

// The two highest bits of the words that open a line of a word delta.
enum class LineWord { PacketCount, SkipLines, LastByte, SkipNegatedLines };

// Counts the chunks up to the last one that blackens the frame: what they draw is not seen.
int chunksUpToBlack(ByteCursor input, int chunkCount) {
    // The cursor is a copy, so the caller's stays at the first chunk. Colours, runs, black, delta
    // gives 3; without a black chunk the result is 0 and everything is drawn.
    int result = 0;
    for (int index = 0; index < chunkCount; ++index) {
        const ChunkHeader chunk(input);
        if (!chunk.isValid() || chunk.type == Chunk::Frame) break;
        if (chunk.type == Chunk::Black) result = index + 1;
        if (!input.skip(chunk.dataBytes())) break;
    }
    return result;
}

} // namespace

bool Flic::hasMagic(const BoundedReader& file) {
    const auto magic = ByteCursor(file.slice(HeaderField::Magic, sizeof(Magic))).little<Magic>();
    return magic == Magic::Fli || magic == Magic::Flc;
}

int Flic::frameCount(const BoundedReader& file) {
    return file.holds(0, headerBytes) ? ByteCursor(file, HeaderField::Frames).little<std::uint16_t>() : 0;
}

FileTest FlicDecoder::read(const BoundedReader& file) {
    if (!hasMagic(file)) return FileOfOtherFormat;
    ByteCursor input(file, HeaderField::Width);
    width = input.little<std::uint16_t>();
    height = input.little<std::uint16_t>();
    setModel(ModelKind::Palette);
    // All limits are checked before the allocation, so the size in the header alone cannot demand
    // much memory.
    if (!file.holds(0, headerBytes) || !isPlausibleFor(file.size(), mostPixelsPerByte) ||
        imageBytes(width, height, 1) > std::max(largestBlankFrame, mostBlankPixelsPerByte * file.size()))
        return FileTruncated;
    palette.resize(3 * paletteEntries);
    sideCars.reset();
    // The pixels have to start as zeros: apply draws nothing for a black chunk, and deltas leave
    // gaps.
    m_pixels = allocatePixels(imageBytes(width, height, 1));
    if (m_pixels) m_isWhole = readFirstFrame(file);
    return m_pixels ? FileReadable : FileEncodingUnsupported;
}

bool FlicDecoder::readFirstFrame(const BoundedReader& file) {
    ByteCursor input(file, headerBytes);
    // Skips whatever precedes the first frame. The loop ends at the latest behind the end of the
    // file, where the size of 0 makes the chunk invalid.
    for (ChunkHeader chunk(input); chunk.type != Chunk::Frame; chunk = ChunkHeader(input))
        if (!chunk.isValid() || !input.skip(chunk.dataBytes())) return false;

    const int chunkCount = input.little<std::uint16_t>();
    if (!input.skip(8)) return false;
    const int firstVisible = chunksUpToBlack(input, chunkCount);
    for (int index = 0; index < chunkCount; ++index) {
        const ChunkHeader chunk(input);
        if (!chunk.isValid() || input.hasFailed()) return false;
        // The next frame has begun, so the count was too high; the picture still counts as whole.
        if (chunk.type == Chunk::Frame) break;
        // The file may end before the padding of its last chunk.
        const bool isVisible =
            index >= firstVisible || chunk.type == Chunk::Colors256 || chunk.type == Chunk::Colors64;
        // Colours are applied even before a black chunk, which clears pixels but not the palette.
        // The slice keeps a chunk from reading into the next one.
        if (isVisible && !apply(chunk.type, ByteCursor(file.slice(input.position(), chunk.dataBytes()))))
            return false;
        // Moves on by the stated size, however much of it apply used. A failure shows only when
        // the next chunk is checked, so it does not count against the last one.
        input.skip(chunk.dataBytes());
    }
    return true;
}

// Returns false if the data ended too soon. Chunks of unknown type are passed over and count as
// success.
bool FlicDecoder::apply(Chunk type, ByteCursor input) {
    const std::uint64_t frameBytes = imageBytes(width, height, 1);
    switch (type) {
    case Chunk::Colors256:
        readColors(input, /*shift=*/0);
        break;
    case Chunk::Colors64:
        readColors(input, /*shift=*/2);
        break;
    case Chunk::WordDelta:
        readWordDelta(input);
        break;
    case Chunk::ByteDelta:
        readByteDelta(input);
        break;
    case Chunk::ByteRuns:
        readByteRuns(input);
        break;
    case Chunk::Copy:
        // A short copy keeps the bytes it has, but the frame is then not whole.
        return input.readSome(frameBytes, m_pixels.get()) == frameBytes;
    default:
        break;
    }
    return !input.hasFailed();
}

void FlicDecoder::readColors(ByteCursor& input, int shift) {
    std::size_t at = 0;
    for (int packets = input.little<std::uint16_t>(); packets > 0; --packets) {
        // Skips entries that keep their colour, three bytes each.
        at += 3u * input.little<std::uint8_t>();
        const std::size_t count = input.little<std::uint8_t>();
        // A count of 0 stands for all 256 entries, as a byte cannot hold that number. After a skip
        // of 10, a count of 2 fills bytes 30 to 35.
        for (const std::size_t end = at + 3 * (count ? count : paletteEntries); at < end; ++at) {
            if (at >= palette.size()) return;
            const int level = input.nextByte();
            if (level < 0) return;
            // A shift of 2 spreads levels of 0 to 63 over 0 to 252.
            palette[at] = std::uint8_t(level << shift);
        }
    }
}

void FlicDecoder::readWordDelta(ByteCursor& input) {
    // Has 64 bits because skips do not use up linesLeft, so a long chunk can add to y without a
    // limit.
    std::int64_t y = 0;
    for (int linesLeft = input.little<std::uint16_t>(); linesLeft > 0 && !input.hasFailed();) {
        const auto word = input.little<std::uint16_t>();
        switch (LineWord(word >> 14)) {
        case LineWord::SkipLines:
            y += word & 0x3FFF;
            break;
        case LineWord::SkipNegatedLines:
            // The word is negative as a signed number: 0xFFFE is -2 and moves y down by 2 lines.
            y -= std::int16_t(word);
            break;
        case LineWord::LastByte:
            // Sets the last pixel of the line, which packets of two bytes miss if the width is
            // odd. The line is not finished: its packet count is still to come.
            put(y, width - 1, word & 0xFF);
            break;
        case LineWord::PacketCount:
            // The two highest bits are 0 here, so the word itself is the count.
            for (int packet = 0, x = 0; packet < word && !input.hasFailed(); ++packet) {
                x += input.little<std::uint8_t>();
                // Counts pairs: 3 copies six bytes, -3 repeats one pair three times.
                const int count = input.little<std::int8_t>();
                if (count > 0)
                    copyBytes(input, 2 * count, y, x);
                else
                    repeatBytes(input, /*unitBytes=*/2, -count, y, x);
            }
            ++y;
            // Only a line with its packet count uses up one of the lines; the other words merely
            // prepare it.
            --linesLeft;
        }
    }
}

void FlicDecoder::readByteDelta(ByteCursor& input) {
    int y = input.little<std::uint16_t>();
    for (const int end = y + input.little<std::uint16_t>(); y < end && !input.hasFailed(); ++y) {
        int x = 0;
        for (int packets = input.little<std::uint8_t>(); packets > 0; --packets) {
            x += input.little<std::uint8_t>();
            // The sign has the opposite meaning in readByteRuns, where a positive count repeats.
            const int count = input.little<std::int8_t>();
            if (count < 0)
                repeatBytes(input, /*unitBytes=*/1, -count, y, x);
            else
                copyBytes(input, count, y, x);
        }
    }
}

void FlicDecoder::readByteRuns(ByteCursor& input) {
    for (int y = 0; y < height && !input.hasFailed(); ++y) {
        input.skip(1); // a count of packets that is too small for wide rows
        // Packets are read until the row is full. A count of 0 does not move x but uses up a byte,
        // so the loop ends with the input at the latest.
        for (int x = 0; x < width && !input.hasFailed();) {
            const int count = input.little<std::int8_t>();
            if (count > 0)
                repeatBytes(input, /*unitBytes=*/1, count, y, x);
            else
                copyBytes(input, std::min(-count, width - x), y, x);
        }
    }
}

// Advances x for pixels outside the picture too, so that the next packet starts in the right
// column.
void FlicDecoder::copyBytes(ByteCursor& input, int count, std::int64_t y, int& x) {
    for (; count > 0; --count) {
        const int index = input.nextByte();
        if (index < 0) return;
        put(y, x++, index);
    }
}

void FlicDecoder::repeatBytes(ByteCursor& input, int unitBytes, int times, std::int64_t y, int& x) {
    std::uint8_t unit[2];
    if (!input.read(std::size_t(unitBytes), unit)) return;
    // The mask alternates between the bytes of a pair and stays 0 for a single byte; it works only
    // for units of 1 or 2.
    for (int i = 0; i < times * unitBytes; ++i) put(y, x++, unit[i & (unitBytes - 1)]);
}

void FlicDecoder::put(std::int64_t y, int x, int index) {
    // Only the upper ends are tested, as the readers never move x or y backwards.
    if (y < height && x < width) m_pixels[std::size_t(y * width + x)] = std::uint8_t(index);
}

} // namespace Pictor
