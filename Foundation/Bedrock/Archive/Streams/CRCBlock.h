// Turns data into one checksummed block and back, in place. The layout is described in Archive/FORMAT.md.
#pragma once

#include "Platform/Base/Types.h"

#include <optional>

namespace CRCBlock {

// Every block of a stream but the last has this size and holds this much data.
constexpr UINT FullSize = 65249;
constexpr UINT FullCapacity = 64896;
// What the functions need of a buffer: they work on whole words, which may reach past the block.
constexpr UINT BufferSize = FullSize + 8;

// Appends padding, length field and checksums to 1 to FullCapacity bytes of data, which stay unchanged.
// Returns the size of the block.
UINT encode(BYTE* buffer, UINT dataBytes);

// Corrects the bits that the checksums locate, with a warning for each damaged column, and returns the number
// of data bytes at the start of the buffer. Returns nothing if these bytes cannot be a block. Two wrong bits
// in one column are usually "corrected" into three: only a checksum of a higher layer notices that.
std::optional<UINT> decode(BYTE* buffer, UINT blockBytes);

} // namespace CRCBlock
