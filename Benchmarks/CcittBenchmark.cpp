// The CCITT coder on a scanned drawing of 4000 x 3000 pixels, beside libtiff's on one strip in memory.
#include "Pictor/Codecs/Ccitt/CcittDecoder.h"
#include "Pictor/Codecs/Ccitt/CcittEncoder.h"
#include "Pictor/Rows/BitRuns.h"

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <random>
#include <sys/mman.h>
#include <tiffio.h>
#include <unistd.h>
#include <vector>

namespace {

using namespace Pictor;
using Bytes = std::vector<std::uint8_t>;

// Draws one page of random strokes, at one bit a pixel, and times coding and decoding it in Group
// 3 and Group 4, by Pictor and by libtiff. The decoding benchmarks first code the page outside the
// timed loop and then decode that same code in every pass. Nothing compares the decoded pixels
// with the drawing; a coder that reports failure ends the program.
constexpr int width = 4000;
constexpr int height = 3000;
// Exact only while the width is a multiple of 8: 4000 / 8 = 500 bytes a row, and 1,500,000 for the
// page.
constexpr int rowBytes = width / 8;

// Strokes of all slopes, with ragged edges.
Bytes drawing() {
    Bytes pixels(rowBytes * height);
    // The fixed seed gives every benchmark the same page.
    std::mt19937 random(1);
    const auto below = [&](int limit) { return int(random() % unsigned(limit)); };
    for (int stroke = 0; stroke < 6000; ++stroke) {
        // Strokes 0, 20, 40 and so on are 2 to 201 pixels thick, the others 2 to 7.
        const int thickness = 2 + below(stroke % 20 ? 6 : 200);
        const int slope = below(7) - 3;
        int x = below(width);
        // A row in which the stroke would cross the left or right edge is left out, but the stroke
        // goes on below it. One run in four is a pixel longer than the thickness, and the strict
        // comparison leaves room for it: with x + thickness = 3999 the longer run ends at pixel
        // 3999, the last of the row.
        for (int y = below(height), rows = below(100); rows > 0 && y < height; --rows, ++y, x += slope)
            if (x >= 0 && x + thickness < width)
                setBitRun(&pixels[std::size_t(y * rowBytes)], 1, x, thickness + (below(4) == 0));
    }
    return pixels;
}

// Closes the descriptor.
void writeTiff(int file, CcittMode mode, Bytes& pixels) {
    TIFF* const tiff = TIFFFdOpen(file, "drawing", "w");
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, height);
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, height);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 1);
    // Zero bits are white, so the runs set by drawing come out black.
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION,
                 mode == CcittMode::Group4 ? COMPRESSION_CCITTFAX4 : COMPRESSION_CCITTFAX3);
    if (TIFFWriteEncodedStrip(tiff, 0, pixels.data(), tmsize_t(pixels.size())) < 0) std::abort();
    TIFFClose(tiff);
}

std::size_t encode(CcittMode mode, const Bytes& pixels, Bytes& code) {
    // Each call makes and initializes its own encoder, so the encoding benchmark includes that
    // cost.
    const auto encoder = createCCITTEncoder();
    encoder->initialize(mode, CcittBitOrder::HighBitFirst, CcittOption::None, width);
    std::size_t count;
    if (!encoder->encodeBlock(pixels.data(), pixels.size(), code.data(), code.size(), count)) std::abort();
    return count;
}

void CcittEncode(benchmark::State& state, CcittMode mode) {
    const Bytes pixels = drawing();
    Bytes code(pixels.size());
    for (auto _ : state) benchmark::DoNotOptimize(encode(mode, pixels, code));
}

void CcittEncodeByLibtiff(benchmark::State& state, CcittMode mode) {
    Bytes pixels = drawing();
    // Every pass writes to a new memory file, which goes away when writeTiff closes its only
    // descriptor. Creating, opening and closing it are part of the time.
    for (auto _ : state) writeTiff(memfd_create("drawing", MFD_CLOEXEC), mode, pixels);
}

void CcittDecode(benchmark::State& state, CcittMode mode) {
    Bytes pixels = drawing();
    Bytes code(pixels.size());
    const std::size_t count = encode(mode, pixels, code);
    const auto decoder = createCCITTDecoder();
    // Set up once and used for all passes, so only decodeBlock is timed.
    decoder->initialize(mode, CcittBitOrder::HighBitFirst, CcittOption::None, width);
    for (auto _ : state)
        if (!decoder->decodeBlock(code.data(), count, pixels.data(), pixels.size())) std::abort();
}

void CcittDecodeByLibtiff(benchmark::State& state, CcittMode mode) {
    Bytes pixels = drawing();
    const int file = memfd_create("drawing", MFD_CLOEXEC);
    // writeTiff closes the descriptor it is given. The duplicate takes that, and the original
    // keeps the memory file alive for reading.
    writeTiff(dup(file), mode, pixels);
    // Duplicated descriptors share one file position, which the writing has moved.
    lseek(file, 0, SEEK_SET);
    // The c turns off libtiff's strip chopping, so that strip 0 is the whole page.
    TIFF* const tiff = TIFFFdOpen(file, "drawing", "rc");
    for (auto _ : state)
        if (TIFFReadEncodedStrip(tiff, 0, pixels.data(), tmsize_t(pixels.size())) < 0) std::abort();
    TIFFClose(tiff);
}

// The last line has no semicolon, since each use supplies it.
#define BENCHMARK_BOTH_GROUPS(function)                                                                      \
    BENCHMARK_CAPTURE(function, Group3, CcittMode::Group3)->Unit(benchmark::kMillisecond);                   \
    BENCHMARK_CAPTURE(function, Group4, CcittMode::Group4)->Unit(benchmark::kMillisecond)

BENCHMARK_BOTH_GROUPS(CcittDecode);
BENCHMARK_BOTH_GROUPS(CcittDecodeByLibtiff);
BENCHMARK_BOTH_GROUPS(CcittEncode);
BENCHMARK_BOTH_GROUPS(CcittEncodeByLibtiff);

} // namespace
