// Work on lines of pixels, whatever their size. A caller asks a factory below for the object that fits its
// pixel size and direction, configures it, and calls it once a line or once a piece of a line. Lines are
// borrowed; indices and counts are in pixels, and a count below 1 does nothing. Bit 0 of a one-bit line is
// the most significant bit of its first byte.
//
// Transparent variants leave the destination alone where the source is transparent: where it equals the key,
// where the alpha of an RGBA pixel is 0, where a bit is 0.
#pragma once

#include "Pictor/Pixels/DataModel.h"

#include <memory>

namespace Pictor {

// The direction in which a line lies in a tile.
namespace LineDirection {
enum : int { LeftToRight, RightToLeft, TopToBottom, BottomToTop };
}

class PixelCopier {
public:
    virtual ~PixelCopier() = default;
    virtual void copy(void* target, int targetIndex, const void* source, int sourceIndex,
                      int count) const = 0;
    // Writes one pixel `count` times; a transparent copier does it like a plain one.
    virtual void fill(void* target, int targetIndex, const void* pixel, int count) const = 0;
};

// Writes pixels down a column of a buffer.
class PixelColumnCopier {
public:
    virtual ~PixelColumnCopier() = default;
    // The width of the buffer and the column to write.
    virtual void setLayout(int stride, int column) = 0;
    virtual void copy(void* target, int line, const void* source, int sourceIndex, int count) const = 0;
};

// Cuts a line into pieces and writes each into its tile, as part of a row or of a column.
class RowSplitter {
public:
    virtual ~RowSplitter() = default;
    virtual void setSource(const void* line, int width) = 0;
    // For columns: the width of the tile and the column to write.
    virtual void setLayout(int stride, int column) = 0;
    // Writes `count` pixels of the line, counted from its near end also when it is mirrored.
    virtual void split(void* target, int targetIndex, int sourceStart, int count) const = 0;
};

class ColumnSplitter : public RowSplitter {
public:
    // Lines for neighbouring columns, written in one pass: they follow the first to the right (side 1) or to
    // the left (side -1). The list is copied, the lines are not.
    virtual void setSources(const void* const* lines, int count, int side, int width) = 0;
};

// Gathers pieces of tile rows or tile columns into one line.
class RowStitcher {
public:
    virtual ~RowStitcher() = default;
    // The bytes of one tile line, and the row or column to take.
    virtual void setLayout(int strideBytes, int index) = 0;
    virtual void setDestination(void* line, int start, int count) = 0;
    // Appends `count` pixels, beginning at pixel `start` of the row or column.
    virtual void stitch(const void* tile, int start, int count) = 0;
};

class ColumnStitcher : public RowStitcher {
public:
    // Lines that receive neighbouring columns in one pass, as those of ColumnSplitter.
    virtual void setDestinations(void* const* lines, int lineCount, int side, int start, int count) = 0;
};

// Shifts lines by a fraction of a pixel: `table` holds the share of each byte value that moves on.
class RowShearer {
public:
    virtual ~RowShearer() = default;
    virtual void shearRow(void* target, const void* source, const std::uint8_t* table) const = 0;
    // One line of a vertical shear. Column j takes its pixel from line rowIndices[j] and has the 256 entries
    // of `tables` from 256 * j on; `carries` hands the moving shares to the next line.
    virtual void shearColumns(void* target, const void* const* rows, const int* rowIndices,
                              const std::uint8_t* tables, void* carries) const = 0;
};

// Reads a one-bit line as runs of equal pixels.
class BitonalScanner {
public:
    virtual ~BitonalScanner() = default;
    virtual void setRow(const void* line) = 0;
    // Goes on to the run that holds pixel x and returns the pixels from x to its end. Never goes back: an x
    // before the current run gives 0 and no value.
    virtual int runAt(int x, int& value) = 0;
};

// Each factory gives null for a pixel size it does not serve.
std::unique_ptr<PixelCopier> createPixelCopier(PixelSize pixelSize, bool transparent = false,
                                               const ImagePixel& key = ImagePixel());
std::unique_ptr<PixelColumnCopier> createColumnPixelCopier(PixelSize pixelSize, int direction);
std::unique_ptr<RowSplitter> createRowSplitter(PixelSize pixelSize, int direction, bool transparent = false,
                                               const ImagePixel& key = ImagePixel());
std::unique_ptr<RowStitcher> createRowStitcher(PixelSize pixelSize, int direction, bool transparent = false,
                                               const ImagePixel& key = ImagePixel());
std::unique_ptr<RowShearer> createRowShearer(PixelSize pixelSize, int lineBytes);
std::unique_ptr<BitonalScanner> createBitonalScanner(int width);

// Blend RGBA pixels with an opacity of 0 to 255 instead of copying them; the target keeps its alpha.
std::unique_ptr<PixelCopier> createRgbaBlender(int opacity, bool transparent);
std::unique_ptr<RowSplitter> createRgbaBlendRowSplitter(bool mirrored, int opacity, bool transparent);

} // namespace Pictor
