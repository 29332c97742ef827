// Where the decoded samples of a TIFF directory come from. libtiff only ever writes into buffers of the size
// that it asks for, and those are all here; whoever reads a plane takes exactly the pixels of a run.
#pragma once

#include "Pictor/Codecs/Tiff/TiffDirectory.h"

namespace Pictor {

// A strip above this size is never held decoded: it is read row by row.
inline constexpr std::uint64_t largestHeldStrip = 10 << 20;

// Pixels that lie together in one row of a plane.
struct TiffRun {
    // Null when the file does not have them; valid until the plane is asked again. Pixels of less than a byte
    // begin in the first byte where they would in a whole row.
    const std::uint8_t* samples = nullptr;
    int count = 0;         // at least 1
    bool isSparse = false; // the file leaves the block out on purpose
};

class TiffPlane {
public:
    virtual ~TiffPlane() = default;
    // Up to `count` pixels of row `y`, from column `x` on; they must lie in the image. All planes of a
    // directory end their runs at the same columns. Going back to an earlier row may be slow.
    virtual TiffRun run(int y, int x, int count) = 0;
};

// Whether the blocks have a size that can be read, and the handle's file is not absurdly small for its image.
bool hasReadableBlocks(TIFF* tiff, const TiffDirectory& directory);
// Whether libtiff can turn the pixels of the handle's directory into RGB.
bool canConvertToRgba(TIFF* tiff);

// Opens a handle on the directory, set up for the two functions below; returns null on failure. YCbCr in JPEG
// compression with its samples together is decoded to RGB.
std::shared_ptr<TiffHandle> openTiffDirectory(const BoundedReader& file, std::uint64_t offset);

// Both need a directory that has readable blocks and outlives the plane. Planes may share a handle.

// The samples as they are stored, in the byte order of this machine.
std::unique_ptr<TiffPlane> openTiffPlane(std::shared_ptr<TiffHandle> handle, const TiffDirectory& directory,
                                         int plane);
// All planes converted by libtiff to pixels of red, green, blue and alpha.
std::unique_ptr<TiffPlane> openTiffRgbaPlane(std::shared_ptr<TiffHandle> handle,
                                             const TiffDirectory& directory);

} // namespace Pictor
