/*
 * Packs gray levels into bits, maps bytes through a table and converts between half and full
 * floats, using vector instructions where the processor has them. Each public function first lets
 * a vector helper take as many whole blocks as fit; the helper returns the number of pixels done
 * and a plain loop finishes the row from there. Both paths have to give equal results, as the
 * place of a pixel in the row decides which one handles it.
 */
#include "Pictor/Pixels/RowLoops.h"

#include <Imath/half.h>

#if defined(__x86_64__)
#include <immintrin.h>
#endif

namespace Pictor {

namespace {

#if defined(__x86_64__)

bool hasAvx2() { return __builtin_cpu_supports("avx2"); }

// What the processor converts is what Imath converts, bit by bit, except for the payload of a NaN.
__attribute__((target("avx2,f16c"))) int widen(const std::byte* halves, std::byte* floats, int count) {
    int done = 0;
    for (; done + 8 <= count; done += 8)
        _mm256_storeu_ps(
            reinterpret_cast<float*>(floats) + done,
            _mm256_cvtph_ps(_mm_loadu_si128(reinterpret_cast<const __m128i*>(halves + 2 * done))));
    return done;
}

__attribute__((target("avx2,f16c"))) int narrow(const std::byte* floats, std::byte* halves, int count) {
    int done = 0;
    // Eight floats, 32 bytes, become 16 bytes. The last argument 0 selects rounding to the nearest
    // value, ties to even.
    for (; done + 8 <= count; done += 8)
        _mm_storeu_si128(reinterpret_cast<__m128i*>(halves + 2 * done),
                         _mm256_cvtps_ph(_mm256_loadu_ps(reinterpret_cast<const float*>(floats) + done), 0));
    return done;
}

__attribute__((target("avx2"))) int pack(const std::byte* levels, std::byte* bits, int count) {
    // The first pixel of a byte is its highest bit.
    const __m128i reversed = _mm_setr_epi8(7, 6, 5, 4, 3, 2, 1, 0, 15, 14, 13, 12, 11, 10, 9, 8);
    // The byte shuffle works within each half of the register, so both halves get the same order.
    const __m256i order = _mm256_broadcastsi128_si256(reversed);
    int done = 0;
    for (; done + 32 <= count; done += 32) {
        const __m256i pixels = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(levels + done));
        // The mask collects the top bit of each byte, which is set from 128 on, with byte 0 in bit
        // 0. Reversing each group of eight beforehand puts its first pixel into bit 7. The 32 bits
        // are stored as four bytes.
        storePixel(bits, done / 32, _mm256_movemask_epi8(_mm256_shuffle_epi8(pixels, order)));
    }
    return done;
}

// The whole table lies in four registers.
__attribute__((target("avx512f,avx512bw,avx512vbmi"))) int map(const std::byte* source, std::byte* target,
                                                               int count, const std::uint8_t* table) {
    const __m512i first = _mm512_loadu_si512(table), second = _mm512_loadu_si512(table + 64),
                  third = _mm512_loadu_si512(table + 128), fourth = _mm512_loadu_si512(table + 192);
    int done = 0;
    for (; done + 64 <= count; done += 64) {
        const __m512i values = _mm512_loadu_si512(source + done);
        // The low seven bits of a value choose among 128 table bytes; its top bit then chooses
        // between the two results. For 200, the low bits give 72, which is byte 8 of `fourth`,
        // table entry 192 + 8.
        const __m512i low = _mm512_permutex2var_epi8(first, values, second);
        const __m512i high = _mm512_permutex2var_epi8(third, values, fourth);
        _mm512_storeu_si512(target + done, _mm512_mask_blend_epi8(_mm512_movepi8_mask(values), low, high));
    }
    return done;
}

bool hasByteTables() { return __builtin_cpu_supports("avx512vbmi") && __builtin_cpu_supports("avx512bw"); }

#else

// Elsewhere the helpers do no pixels, and the plain loops take the whole row.
constexpr bool hasAvx2() { return false; }
constexpr bool hasByteTables() { return false; }
int widen(const std::byte*, std::byte*, int) { return 0; }
int narrow(const std::byte*, std::byte*, int) { return 0; }
int pack(const std::byte*, std::byte*, int) { return 0; }
int map(const std::byte*, std::byte*, int, const std::uint8_t*) { return 0; }

#endif

} // namespace

void packBits(const std::byte* source, std::byte* target, int count) {
    int done = hasAvx2() ? pack(source, target, count) : 0;
    for (; done < count; done += 8) {
        // Starts from 0, so pixels missing in the last group become clear bits.
        std::uint64_t levels = 0;
        std::memcpy(&levels, source + done, std::size_t(std::min(8, count - done)));
        const std::uint64_t bits = levels >> 7 & 0x0101010101010101ULL;
        // The product moves the bit of byte k to bit 63 - k without carries, so the top byte has
        // the first pixel highest. Levels 0, 127, 128, 255, 200, 1, 255, 0 give 0x3A.
        target[done / 8] = static_cast<std::byte>(bits * 0x8040201008040201ULL >> 56);
    }
}

void mapBytes(const std::byte* source, std::byte* target, int count,
              const std::array<std::uint8_t, 256>& table) {
    int done = hasByteTables() ? map(source, target, count, table.data()) : 0;
    for (; done < count; ++done) target[done] = std::byte(table[std::to_integer<unsigned>(source[done])]);
}

void halvesToFloats(const std::byte* halves, std::byte* floats, int count) {
    for (int i = hasAvx2() ? widen(halves, floats, count) : 0; i < count; ++i)
        storePixel(floats, i, imath_half_to_float(loadPixel<imath_half_bits_t>(halves, i)));
}

void floatsToHalves(const std::byte* floats, std::byte* halves, int count) {
    for (int i = hasAvx2() ? narrow(floats, halves, count) : 0; i < count; ++i)
        storePixel(halves, i, imath_float_to_half(loadPixel<float>(floats, i)));
}

} // namespace Pictor
