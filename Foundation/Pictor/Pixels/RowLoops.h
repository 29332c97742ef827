// The loops of the conversions: one pass over a row, vectorised for the processor at hand. Pixels are read
// and written as whole words of any alignment, since a caller's bitmap need not be aligned.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>

// One copy of a loop for each generation of processors; the loader picks. Every copy gives the same bits, as
// no sum is reordered or fused. The thread sanitizer cannot work in the loader yet.
#if defined(__GNUC__) && !defined(__clang__) && defined(__x86_64__) && !defined(__SANITIZE_THREAD__)
#define PICTOR_VECTORISED __attribute__((target_clones("arch=x86-64-v4", "avx2", "default")))
#else
#define PICTOR_VECTORISED
#endif

namespace Pictor {

// Four samples of a pixel.
template <class Sample> struct Quad { Sample first, second, third, fourth; };

template <class Pixel> inline Pixel loadPixel(const std::byte* row, int index) {
    Pixel pixel;
    std::memcpy(&pixel, row + sizeof(Pixel) * static_cast<std::size_t>(index), sizeof pixel);
    return pixel;
}

template <class Pixel> inline void storePixel(std::byte* row, int index, const Pixel& pixel) {
    std::memcpy(row + sizeof(Pixel) * static_cast<std::size_t>(index), &pixel, sizeof pixel);
}

template <class Source, class Target, class Convert>
PICTOR_VECTORISED void convertPixels(const std::byte* __restrict source, std::byte* __restrict target,
                                     int count, const Convert& __restrict convert) {
    for (int i = 0; i < count; ++i) storePixel<Target>(target, i, convert(loadPixel<Source>(source, i)));
}

// Bits to pixels, eight at a time.
template <class Pixel>
PICTOR_VECTORISED void expandBits(const std::byte* __restrict source, std::byte* __restrict target, int count,
                                  const std::array<Pixel, 2>& pixels) {
    int done = 0;
    for (; done + 8 <= count; done += 8) {
        const auto bits = std::to_integer<unsigned>(source[done / 8]);
        if constexpr (sizeof(Pixel) == 1) {
            const std::uint64_t set = (bits * 0x8040201008040201ULL & 0x8080808080808080ULL) >> 7;
            const std::uint64_t clear = set ^ 0x0101010101010101ULL;
            storePixel<std::uint64_t>(target, done / 8, set * pixels[1] | clear * pixels[0]);
        } else {
            for (int bit = 0; bit < 8; ++bit) storePixel(target, done + bit, pixels[bits >> (7 - bit) & 1]);
        }
    }
    for (; done < count; ++done)
        storePixel(target, done, pixels[std::to_integer<unsigned>(source[done / 8]) >> (7 - done % 8) & 1]);
}

// Gray levels to bits: set from 128 on. The bits behind the last pixel are 0.
PICTOR_VECTORISED inline void packBits(const std::byte* __restrict source, std::byte* __restrict target,
                                       int count) {
    const auto pack = [](std::uint64_t levels) {
        return static_cast<std::byte>((levels >> 7 & 0x0101010101010101ULL) * 0x8040201008040201ULL >> 56);
    };
    int done = 0;
    for (; done + 8 <= count; done += 8) target[done / 8] = pack(loadPixel<std::uint64_t>(source, done / 8));
    if (done < count) {
        std::uint64_t rest = 0;
        std::memcpy(&rest, source + done, count - done);
        target[done / 8] = pack(rest);
    }
}

// The four fields of an integer pixel, each shifted down, masked and divided by its mask.
struct Fields {
    std::array<std::uint32_t, 4> shifts;
    std::array<std::uint32_t, 4> masks;
    float opacity = 0; // of all pixels, when the mask of the fourth field is 0
};

template <class Pixel>
PICTOR_VECTORISED void fieldsToFloats(const std::byte* __restrict source, std::byte* __restrict floats,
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
