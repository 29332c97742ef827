/*
 * Converts rows between packed, three-byte, planar and byte-swapped forms and the delivered one.
 * The functions keep no state and work on the caller's buffers. Where vectors are used, they take
 * the bulk of a row and a scalar loop finishes the rest, with the same result for each pixel.
 */
#include "Pictor/Codecs/Framework/RowConversions.h"

#include "Pictor/Codecs/Streams/ByteOrder.h"

#include <utility>

#if defined(__x86_64__)
#include <immintrin.h>
#endif

namespace Pictor {

namespace {

// Alpha 255 in the top byte, which a little-endian store puts last.
constexpr std::uint32_t opaque = 0xFF000000;

// With the size known at compile time, each memcpy can become a plain load and store instead of a
// call.
template <std::size_t bytes>
void copyEach(const char* source, std::size_t sourceStep, char* target, std::size_t targetStep,
              std::size_t count) {
    for (std::size_t i = 0; i < count; ++i)
        std::memcpy(target + i * targetStep, source + i * sourceStep, bytes);
}

// Reading as big-endian and writing as little-endian reverses the bytes on any host: 12 34 is read
// as 0x1234 and stored as 34 12. The value is read whole before it is written, so this works in
// place.
template <class Sample> void swapEach(void* samples, std::size_t count) {
    auto* const bytes = static_cast<std::uint8_t*>(samples);
    for (std::size_t i = 0; i < count; ++i)
        putLittleEndian<Sample>(bytes + i * sizeof(Sample), bigEndian<Sample>(bytes + i * sizeof(Sample)));
}

using ByteLanes = std::uint8_t __attribute__((vector_size(16)));

// Takes a byte from each in turn.
std::pair<ByteLanes, ByteLanes> interleaved(ByteLanes a, ByteLanes b) {
    return {__builtin_shufflevector(a, b, 0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23),
            __builtin_shufflevector(a, b, 8, 24, 9, 25, 10, 26, 11, 27, 12, 28, 13, 29, 14, 30, 15, 31)};
}

#if defined(__x86_64__)
// Four pixels a step, for as long as 16 stored bytes can be loaded. Returns the number of pixels done.
__attribute__((target("ssse3"))) std::size_t widenInFours(const std::uint8_t* stored, StoredOrder order,
                                                          std::size_t count, std::uint8_t* pixels) {
    // For each target byte, the index of the stored byte that goes there. The index in every
    // fourth place is arbitrary, as `alphas` sets all bits of that byte.
    constexpr ByteLanes fromRgb = {0, 1, 2, 0, 3, 4, 5, 0, 6, 7, 8, 0, 9, 10, 11, 0};
    constexpr ByteLanes fromBgr = {2, 1, 0, 0, 5, 4, 3, 0, 8, 7, 6, 0, 11, 10, 9, 0};
    constexpr ByteLanes alphas = {0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0, 255};
    const ByteLanes places = order == StoredOrder::Rgb ? fromRgb : fromBgr;
    std::size_t done = 0;
    // A step uses 12 bytes but loads 16, so the bound is on the load. With 10 pixels, 30 bytes,
    // steps start at bytes 0 and 12 and 8 pixels are done. At least two pixels are always left to
    // the caller.
    for (; 3 * done + sizeof(ByteLanes) <= 3 * count; done += 4) {
        ByteLanes lanes;
        std::memcpy(&lanes, stored + 3 * done, sizeof lanes);
        lanes = ByteLanes(_mm_shuffle_epi8(__m128i(lanes), __m128i(places))) | alphas;
        std::memcpy(pixels + 4 * done, &lanes, sizeof lanes);
    }
    return done;
}
#endif

} // namespace

void unpackSamples(const std::uint8_t* packed, int bits, std::size_t first, std::size_t count,
                   std::uint8_t* samples, int scale) {
    const int mask = (1 << bits) - 1;
    std::size_t position = first * std::size_t(bits);
    // No sample crosses a byte, as 1, 2 and 4 divide 8. With 4 bits, sample 3 is at bit 12: byte
    // 1, shifted by 8 - 4 - 4 = 0, the low half.
    for (std::size_t i = 0; i < count; ++i, position += std::size_t(bits))
        samples[i] = std::uint8_t((packed[position / 8] >> (8 - bits - int(position % 8)) & mask) * scale);
}

void packSamples(const std::uint8_t* samples, int bits, std::size_t count, std::uint8_t* packed, int scale) {
    const int mask = (1 << bits) - 1;
    // The loop only sets bits, so the target must be cleared first. Three 4-bit samples take (12 +
    // 7) / 8 = 2 bytes.
    std::fill_n(packed, (count * std::size_t(bits) + 7) / 8, 0);
    std::size_t position = 0;
    for (std::size_t i = 0; i < count; ++i, position += std::size_t(bits))
        packed[position / 8] |= std::uint8_t((samples[i] * scale & mask) << (8 - bits - int(position % 8)));
}

void widenToRgba(const std::uint8_t* stored, StoredOrder order, std::size_t count, std::uint8_t* pixels) {
    // Without this, `count - 1` would wrap around.
    if (count == 0) return;
    std::size_t done = 0;
#if defined(__x86_64__)
    if (__builtin_cpu_supports("ssse3")) done = widenInFours(stored, order, count, pixels);
#endif
    // Four bytes are loaded at once, so the last pixel comes from a copy.
    const std::size_t last = count - 1;
    const std::uint8_t lastPixel[4] = {stored[3 * last], stored[3 * last + 1], stored[3 * last + 2], 0};
    const auto widenAll = [&](auto load) {
        // The fourth byte loaded belongs to the next pixel; `opaque` covers it.
        for (std::size_t i = done; i < last; ++i)
            putLittleEndian<std::uint32_t>(pixels + 4 * i, load(stored + 3 * i) | opaque);
        putLittleEndian<std::uint32_t>(pixels + 4 * last, load(lastPixel) | opaque);
    };
    // Both loads give red in the lowest byte. Stored as blue, green, red, a big-endian load has
    // blue on top and the foreign byte at the bottom, which the shift drops.
    if (order == StoredOrder::Rgb)
        widenAll([](const std::uint8_t* pixel) { return littleEndian<std::uint32_t>(pixel); });
    else
        widenAll([](const std::uint8_t* pixel) { return bigEndian<std::uint32_t>(pixel) >> 8; });
}

void narrowFromRgba(const std::uint8_t* pixels, StoredOrder order, std::size_t count, std::uint8_t* stored) {
    // Red comes from byte 0 or 2 and the last channel from the other, 2 - `first`; alpha is
    // dropped.
    const std::size_t first = order == StoredOrder::Rgb ? 0 : 2;
    for (std::size_t i = 0; i < count; ++i, pixels += 4, stored += 3) {
        stored[0] = pixels[first];
        stored[1] = pixels[1];
        stored[2] = pixels[2 - first];
    }
}

// Read as big-endian, a pixel is RGBA from the top; rotated by 8 bits it is ARGB, which a
// little-endian store writes as B, G, R, A.
void swapRedAndBlue(std::uint8_t* pixels, std::size_t count) {
    for (std::size_t i = 0; i < count; ++i)
        putLittleEndian<std::uint32_t>(pixels + 4 * i,
                                       std::rotr(bigEndian<std::uint32_t>(pixels + 4 * i), 8));
}

void planesToRgba(const std::uint8_t* red, const std::uint8_t* green, const std::uint8_t* blue,
                  const std::uint8_t* alpha, std::size_t count, std::uint8_t* pixels) {
    std::size_t i = 0;
    // Sixteen pixels a step, and only while all planes still have 16 bytes.
    for (; i + sizeof(ByteLanes) <= count; i += sizeof(ByteLanes)) {
        const auto load = [i](const std::uint8_t* plane) { return littleEndian<ByteLanes>(plane + i); };
        const auto redBlue = interleaved(load(red), load(blue));
        // The complement of zero lanes is 255 throughout, hence opaque.
        const auto greenAlpha = interleaved(load(green), alpha ? load(alpha) : ~ByteLanes());
        // Pairing red with blue and green with alpha first makes this second pass yield R, G, B,
        // A: R0 B0 and G0 A0 become R0 G0 B0 A0.
        const auto [first, second] = interleaved(redBlue.first, greenAlpha.first);
        const auto [third, fourth] = interleaved(redBlue.second, greenAlpha.second);
        const ByteLanes sixteenPixels[] = {first, second, third, fourth};
        std::memcpy(pixels + 4 * i, sixteenPixels, sizeof sixteenPixels);
    }
    for (; i < count; ++i) {
        const std::uint32_t top = alpha ? std::uint32_t(alpha[i]) << 24 : opaque;
        putLittleEndian<std::uint32_t>(pixels + 4 * i, red[i] | green[i] << 8 | blue[i] << 16 | top);
    }
}

void copySamples(const void* source, std::size_t sourceStep, void* target, std::size_t targetStep,
                 std::size_t sampleBytes, std::size_t count) {
    const auto* const from = static_cast<const char*>(source);
    auto* const to = static_cast<char*>(target);
    // Without gaps on either side the samples form one block.
    if (sourceStep == sampleBytes && targetStep == sampleBytes) {
        std::copy_n(from, count * sampleBytes, to);
        return;
    }
    switch (sampleBytes) {
    case 1:
        return copyEach<1>(from, sourceStep, to, targetStep, count);
    case 2:
        return copyEach<2>(from, sourceStep, to, targetStep, count);
    case 4:
        return copyEach<4>(from, sourceStep, to, targetStep, count);
    default:
        // Any other size, such as 3 or 8 bytes, is copied with a length known only at run time.
        for (std::size_t i = 0; i < count; ++i)
            std::memcpy(to + i * targetStep, from + i * sourceStep, sampleBytes);
    }
}

void swapBytes(void* samples, std::size_t sampleBytes, std::size_t count) {
    if (sampleBytes == 2) swapEach<std::uint16_t>(samples, count);
    if (sampleBytes == 4) swapEach<std::uint32_t>(samples, count);
    if (sampleBytes == 8) swapEach<std::uint64_t>(samples, count);
}

// Padding bits after a row's last pixel are flipped as well, so zeros there become ones.
void complementBits(void* bytes, std::size_t byteCount) {
    auto* const target = static_cast<std::uint8_t*>(bytes);
    for (std::size_t i = 0; i < byteCount; ++i) target[i] = std::uint8_t(~target[i]);
}

} // namespace Pictor
