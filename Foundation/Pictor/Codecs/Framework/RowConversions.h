// Between the ways in which files store a row and the way in which it is delivered. Nothing needs alignment,
// and no byte is touched beyond the counts given. Source and target do not overlap.
#pragma once

#include "Pictor/Rows/BitRuns.h" // clearTrailingBits

#include <cstddef>
#include <cstdint>

namespace Pictor {

// Samples of 1, 2 or 4 bits, the first in the highest bits of its byte, as one byte each. Starts at sample
// `first` and multiplies each by `scale`: 17 stretches 4-bit gray to the full range, 85 2-bit gray.
void unpackSamples(const std::uint8_t* packed, int bits, std::size_t first, std::size_t count,
                   std::uint8_t* samples, int scale = 1);
// The reverse. Keeps the low bits of each scaled sample, and fills the last byte with zeros.
void packSamples(const std::uint8_t* samples, int bits, std::size_t count, std::uint8_t* packed,
                 int scale = 1);

// The order in which a file stores the channels. Delivered pixels are red, green, blue, alpha.
enum class StoredOrder { Rgb, Bgr };

// Pixels of 3 bytes become opaque ones of 4, and back.
void widenToRgba(const std::uint8_t* stored, StoredOrder order, std::size_t count, std::uint8_t* pixels);
void narrowFromRgba(const std::uint8_t* pixels, StoredOrder order, std::size_t count, std::uint8_t* stored);
// Exchanges the first and the third byte of each 4-byte pixel, in place.
void swapRedAndBlue(std::uint8_t* pixels, std::size_t count);

// Planes of 8 bits become pixels of 4 bytes; opaque ones when `alpha` is null.
void planesToRgba(const std::uint8_t* red, const std::uint8_t* green, const std::uint8_t* blue,
                  const std::uint8_t* alpha, std::size_t count, std::uint8_t* pixels);

// Copies `count` samples of `sampleBytes` bytes. The steps are the bytes from one sample to the next: a
// larger one in the source takes every n-th sample, a larger one in the target puts a plane into pixels.
void copySamples(const void* source, std::size_t sourceStep, void* target, std::size_t targetStep,
                 std::size_t sampleBytes, std::size_t count);

// Reverses the bytes of each of `count` samples of 2, 4 or 8 bytes, in place. Other sizes change nothing.
void swapBytes(void* samples, std::size_t sampleBytes, std::size_t count);

// In place.
void complementBits(void* bytes, std::size_t byteCount);
} // namespace Pictor
