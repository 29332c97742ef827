#include "Pictor/Pixels/RowLoops.h"

#include <Imath/half.h>

#if defined(__x86_64__)
#include <immintrin.h>
#endif

namespace Pictor {

namespace {

#if defined(__x86_64__)

// What the processor converts is what Imath converts, bit by bit, except for the payload of a NaN.
bool hasHalfInstructions() { return __builtin_cpu_supports("avx2"); }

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
    for (; done + 8 <= count; done += 8)
        _mm_storeu_si128(reinterpret_cast<__m128i*>(halves + 2 * done),
                         _mm256_cvtps_ph(_mm256_loadu_ps(reinterpret_cast<const float*>(floats) + done), 0));
    return done;
}

#else

constexpr bool hasHalfInstructions() { return false; }
int widen(const std::byte*, std::byte*, int) { return 0; }
int narrow(const std::byte*, std::byte*, int) { return 0; }

#endif

} // namespace

void halvesToFloats(const std::byte* halves, std::byte* floats, int count) {
    for (int i = hasHalfInstructions() ? widen(halves, floats, count) : 0; i < count; ++i)
        storePixel(floats, i, imath_half_to_float(loadPixel<imath_half_bits_t>(halves, i)));
}

void floatsToHalves(const std::byte* floats, std::byte* halves, int count) {
    for (int i = hasHalfInstructions() ? narrow(floats, halves, count) : 0; i < count; ++i)
        storePixel(halves, i, imath_float_to_half(loadPixel<float>(floats, i)));
}

} // namespace Pictor
