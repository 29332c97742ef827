// From the stored pixels of a DDS file to bytes R, G, B, A.
#pragma once

#include "Pictor/Codecs/Dds/DdsFormat.h"

namespace Pictor::Dds {

// Decodes line `line`, 0 to 3, of a row of blocks. The colors of DXT2 and DXT4 stay multiplied by alpha.
void decodeBlocks(const FormatFacts& format, const std::uint8_t* blocks, int line, int width,
                  std::uint8_t* pixels);

// Converts a row whose channels are given by masks of up to 8 bits. A channel without a mask is 255.
void convertToRgba(const FormatFacts& format, const std::uint8_t* stored, int width, std::uint8_t* pixels);

} // namespace Pictor::Dds
