// With most compressions the OpenEXR library does not notice a chunk that unpacks to fewer bytes than its
// pixels need: it delivers what its buffer held before, which may be anything that the process has freed.
#pragma once

#include "Pictor/Pixels/Geometry.h"

#include <cstdint>
#include <ImfHeader.h>
#include <span>
#include <vector>

namespace Pictor {

// Returns false if the library would leave some of `bytes` unwritten. For the two parts of a deep chunk.
bool fillsBytes(std::span<const std::uint8_t> packed, Imf::Compression compression, std::uint64_t bytes);

// The same for a chunk of `size` pixels that starts `top` rows below the top of its level. May throw as
// the library does.
bool fillsPixels(std::span<const std::uint8_t> packed, const Imf::Header& header, int top,
                 const Size2i& size);

// The bytes of such a chunk's pixels. A chunk that has as many is stored as it is.
std::uint64_t pixelBytesOf(const Imf::Header& header, int top, const Size2i& size);

// Appends the `bytes` bytes of a ZIP or ZIPS chunk to `pixels`. Returns false if it holds more or fewer.
bool unzipPixels(std::span<const std::uint8_t> packed, std::uint64_t bytes,
                 std::vector<std::uint8_t>& pixels);

} // namespace Pictor
