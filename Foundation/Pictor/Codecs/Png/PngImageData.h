// Filters and compresses the image data of a PNG file on all processors. libpng does the same on one.
#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <future>
#include <vector>

namespace Pictor {

// The result does not depend on the number of processors, and is about as small as libpng's. Memory is taken
// for a few blocks of rows, whatever the height.
//
//     PngImageData data({.rowBytes = 3 * width, .pixelBytes = 3}, height, writeChunk);
//     for (int y = 0; y < height; ++y) data.add(row(y));
class PngImageData {
public:
    struct Format {
        std::size_t rowBytes; // as stored, with whole bytes for each sample
        std::size_t pixelBytes;
        bool isFiltered = true; // filters help all samples but palette indexes
        int level = 6;          // of zlib
    };
    // Receives the parts of the image data in order, each for a chunk of its own.
    using Sink = std::function<void(const std::vector<std::uint8_t>& part)>;

    PngImageData(const Format& format, int height, Sink sink);
    // To be called once for each row. The last row completes the data.
    void add(const std::uint8_t* row);

private:
    struct Part {
        std::vector<std::uint8_t> compressed;
        std::size_t length; // of the filtered rows
        std::uint32_t checksum;
    };
    // Rows to compress, after those that the compressor may refer back to.
    struct Block {
        std::vector<std::uint8_t> rows; // the first is only there for the filter of the second
        std::size_t knownRows;          // are in the block before
        bool isLast;
    };
    static Part compress(const Format& format, const Block& block);

    void launch(bool isLast);
    void writeOldest();

    const Format m_format;
    const Sink m_sink;
    const std::size_t m_rowsPerBlock;
    const std::size_t m_rowsToRemember;
    std::size_t m_rowsLeft;
    Block m_next;
    std::uint32_t m_checksum = 1; // Adler-32 of nothing
    std::deque<std::future<Part>> m_parts;
};

} // namespace Pictor
