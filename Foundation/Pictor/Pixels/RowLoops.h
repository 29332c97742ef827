// The loops of the conversions: one pass over a row, vectorised for the processor at hand. Pixels are read
// and written as whole words of any alignment, since a caller's bitmap need not be aligned.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>

// One copy of a loop for each generation of processors; the loader picks. Every copy gives the same bits, as
// no sum is reordered or fused. The thread sanitizer cannot work in the loader yet. Templates must be static:
// g++ 14 cannot clone those that are shared between sources.
#if defined(__GNUC__) && !defined(__clang__) && defined(__x86_64__) && !defined(__SANITIZE_THREAD__)
#define PICTOR_VECTORISED __attribute__((target_clones("arch=x86-64-v4", "avx2", "default")))
#else
#define PICTOR_VECTORISED
#endif

namespace Pictor {

// Four samples of a pixel.
template <class Sample> struct Quad {
    Sample first, second, third, fourth;
};

template <class Pixel> inline Pixel loadPixel(const std::byte* row, int index) {
    Pixel pixel;
    std::memcpy(&pixel, row + sizeof(Pixel) * static_cast<std::size_t>(index), sizeof pixel);
    return pixel;
}

template <class Pixel> inline void storePixel(std::byte* row, int index, const Pixel& pixel) {
    std::memcpy(row + sizeof(Pixel) * static_cast<std::size_t>(index), &pixel, sizeof pixel);
}

template <class Source, class Target, class Convert>
PICTOR_VECTORISED static void convertPixels(const std::byte* __restrict source, std::byte* __restrict target,
                                            int count, const Convert& __restrict convert) {
    for (int i = 0; i < count; ++i) storePixel<Target>(target, i, convert(loadPixel<Source>(source, i)));
}

// Bits to pixels, eight at a time: the table has the pixels of every byte.
template <class Pixel> using BitTable = std::array<std::array<Pixel, 8>, 256>;

template <class Pixel> BitTable<Pixel> bitTable(const Pixel& clear, const Pixel& set) {
    BitTable<Pixel> table;
    for (unsigned bits = 0; bits < table.size(); ++bits)
        for (unsigned i = 0; i < 8; ++i) table[bits][i] = bits & 0x80 >> i ? set : clear;
    return table;
}

template <class Pixel>
PICTOR_VECTORISED static void expandBits(const std::byte* __restrict source, std::byte* __restrict target,
                                         int count, const BitTable<Pixel>& table) {
    for (int i = 0; i < count / 8; ++i) storePixel(target, i, table[std::to_integer<unsigned>(source[i])]);
    if (const int rest = count % 8)
        std::memcpy(target + sizeof(Pixel) * std::size_t(count - rest),
                    &table[std::to_integer<unsigned>(source[count / 8])], sizeof(Pixel) * std::size_t(rest));
}

// Gray levels to bits: set from 128 on. The bits behind the last pixel are 0.
void packBits(const std::byte* source, std::byte* target, int count);

// Every byte through a table. Source and target may be the same.
void mapBytes(const std::byte* source, std::byte* target, int count,
              const std::array<std::uint8_t, 256>& table);

// The four fields of an integer pixel, each shifted down, masked and divided by its mask.
struct Fields {
    std::array<std::uint32_t, 4> shifts;
    std::array<std::uint32_t, 4> masks;
    float opacity = 0; // of all pixels, when the mask of the fourth field is 0
};

template <class Pixel>
PICTOR_VECTORISED static void fieldsToFloats(const std::byte* __restrict source, std::byte* __restrict floats,
                                             int count, const Fields& fields) {
    using Integers = std::uint32_t __attribute__((vector_size(16)));
    using Floats = float __attribute__((vector_size(16)));
    const auto& [shift, mask, opacity] = fields;
    const Integers shifts = {shift[0], shift[1], shift[2], shift[3]};
    const Integers masks = {mask[0], mask[1], mask[2], mask[3]};
    const Floats maxima = {float(mask[0]), float(mask[1]), float(mask[2]), float(std::max(mask[3], 1U))};
    const Floats added = {0, 0, 0, opacity};
    for (int i = 0; i < count; ++i) {
        const std::uint32_t pixel = loadPixel<Pixel>(source, i);
        const Integers samples = (Integers{pixel, pixel, pixel, pixel} >> shifts) & masks;
        storePixel(floats, i, __builtin_convertvector(samples, Floats) / maxima + added);
    }
}

// Half floats, rounded to even; what is too large becomes infinity.
void halvesToFloats(const std::byte* halves, std::byte* floats, int count);
void floatsToHalves(const std::byte* floats, std::byte* halves, int count);

// Conversions in several steps take a row in pieces that stay in the cache.
inline constexpr int pieceLength = 256;
template <class Work> void inPieces(int count, const Work& work) {
    for (int start = 0; start < count; start += pieceLength)
        work(start, std::min(pieceLength, count - start));
}

} // namespace Pictor
