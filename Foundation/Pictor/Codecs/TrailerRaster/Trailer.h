// The directory in the last 344 bytes of an IG4 or RLC file. It and its blocks are little-endian.
//
//     offset size
//          0    8   zeros
//          8    8   the signature
//         22    2   the number of entries; those beyond the twentieth do not exist
//         24   16   each entry:    0   2   a TrailerEntryKind
//                                  2   2   in the first entry, the TrailerFormat
//                                  6   2   the number of edits
//                                  8   4   the offset of the block in the file
//                                 12   4   the length of the block, or the end of the strips
#pragma once

#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Pixels/Geometry.h"

namespace Pictor {

// Both formats begin with the height and the width, big-endian in 2 bytes each. 0 x 0 for a shorter file.
inline constexpr std::uint64_t storedSizeBytes = 4;
Size2i readStoredSize(const BoundedReader& file);

enum class TrailerFormat : std::int16_t { Rlc = 2, Ig4 = 5 };

enum class TrailerEntryKind : std::int16_t {
    EndOfStrips = 1,    // IG4
    ImageHeader = 2,    // 208 bytes: 4 not read, rows and columns (2 each), a PlacementBlock
    StripTable = 3,     // IG4
    ImageReference = 4, // RLC; 200 bytes: a PlacementBlock, and from 56 on the name of a file
    RasterEdits = 5,
};

struct TrailerEntry {
    TrailerEntryKind kind;
    int itemCount;
    std::uint32_t offset;
    std::uint32_t lengthOrEnd;
};

using Trailer = std::vector<TrailerEntry>;

// Returns nothing unless the file ends in a trailer of that format.
std::optional<Trailer> readTrailer(const BoundedReader& file, TrailerFormat format);

// What the block of an image header or an image reference says.
struct PlacementBlock {
    // Returns nothing for an entry of another kind, and unless the file holds the whole block.
    static std::optional<PlacementBlock> read(const BoundedReader& file, const TrailerEntry& entry);

    double originX = 0;            //  0  8
    double originY = 0;            //  8  8
    double scale = 0;              // 16  8
    double resolution = 0;         // 24  8   pixels per inch
    double degrees = 0;            // 32  8   RLC
    std::int32_t quarterTurns = 0; // 44  4   RLC
    std::uint8_t foreground = 0;   // 48  1

    int rows = 0, columns = 0; // of an image header
    std::string fileName = {}; // of an image reference
};

} // namespace Pictor
