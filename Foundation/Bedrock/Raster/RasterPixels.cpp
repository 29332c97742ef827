// The operations of ARasterImage that read or edit its bitmap in place.
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Journal/Records/JournalData.h"
#include "Bedrock/Raster/BitmapAccess.h"

#include <algorithm>

using namespace Raster;

namespace {

// Reads, edits and compares the bitmaps of images directly in their memory, mostly a row at a
// time. The public methods check the surface, its depth and the rectangle, then pass a small
// function for the pixels to forEachRow or holdsForAll. Both take a null surface as a refused
// check and return false, so the checks can be nested in the call. The raw data and the
// single-pixel methods share one layout: 32-bit words without gaps, the bottom row first.
DebugModes::DebugMode g_tileFilter("GfxEnableTileFilter", DebugModeCategory::Tools, "Enable Tile Filter.");

constexpr char invalidBitmap[] = "Invalid bitmap to copy.";

// False for a null surface, so callers may dereference it once this has held.
bool isTrueColor(const Surface* surface) { return surface && surface->bitCount >= 24; }

// True also means that neither pointer is null. Width, height and depth must all agree.
bool areAlike(const Surface* a, const Surface* b) {
    return a && b && a->bitCount == b->bitCount && boundsOf(*a) == boundsOf(*b);
}

// Visits the rows of the area from the bottom, as they lie in memory. Returns false if there is no surface.
template <class Visit> bool forEachRow(const Surface* surface, const CRect& area, Visit visit) {
    if (!surface) return false;
    // The bottom of the area is exclusive: for top 2 and bottom 5 the rows are 4, 3 and 2.
    for (int y = area.bottom - 1; y >= area.top; --y) visit(wordsOf(*surface, area, y));
    return true;
}

// Stops at the first pixel that fails. An area without rows would hold, but a missing surface does
// not.
template <class Test> bool holdsForAll(const Surface* surface, const CRect& area, Test test) {
    if (!surface) return false;
    for (int y = area.top; y < area.bottom; ++y)
        if (!std::ranges::all_of(wordsOf(*surface, area, y), test)) return false;
    return true;
}

// The source's top byte is the share of the target that is kept. With 128 there, a source channel
// of 200 over 100 gives (100 * 128 + 200 * 127) / 255 = 149, rounded down. The result starts at 0
// and only the colour channels are filled in, which leaves its alpha 0.
std::uint32_t blended(std::uint32_t source, std::uint32_t target) {
    const std::uint32_t kept = source >> 24;
    if (kept == 255) return target;
    std::uint32_t result = 0;
    for (const int shift : {0, 8, 16})
        result |= ((target >> shift & 255) * kept + (source >> shift & 255) * (255 - kept)) / 255 << shift;
    return result;
}

std::uint32_t combined(std::uint32_t source, std::uint32_t target, GRasterOperation operation) {
    switch (operation) {
    case GRasterOperation::CopyMarked:
        return isMarked(source) ? source : target;
    case GRasterOperation::Xor:
        // The alpha bytes are combined as well: two opaque pixels give alpha 0, so the result is
        // marked.
        return source ^ target;
    case GRasterOperation::Blend:
        return blended(source, target);
    case GRasterOperation::CopyUnmarked:
        return isMarked(source) ? target : source;
    }
    // Reached only by a value that is no enumerator, such as 1, which leaves the target as it is.
    return target;
}

// Only the bytes of real pixels, without the padding of the row: 5 pixels of 24 bits give 15
// bytes. Comparing or graying a bitmap therefore never touches the padding.
std::span<BYTE> bytesOf(const Surface& surface, int y) {
    return {reinterpret_cast<BYTE*>(surface.row(y)),
            std::size_t(surface.width) * std::size_t(surface.bitCount / 8)};
}

bool isPixel(int width, int height, int x, int y) { return x >= 0 && x < width && y >= 0 && y < height; }

// Counts rows from the bottom: in a 20 by 10 bitmap, x 3 and y 0 give 9 * 20 + 3 = 183, and y 9
// gives 3. The cast comes before the multiplication so that the product is not limited to an int.
std::ptrdiff_t indexOf(int width, int height, int x, int y) {
    return std::ptrdiff_t(height - y - 1) * width + x;
}

} // namespace

bool ARasterImage::clean(const CRect& area, bool setAlpha, COLORREF color) {
    // A COLORREF has red in its lowest byte, the bitmap has blue there: RGB(255, 0, 0) becomes
    // 0x00FF0000. Without setAlpha the alpha stays 0, so the filled pixels are marked.
    const std::uint32_t pixel = platform::exchangeRedAndBlue(color) | (setAlpha ? alphaMask : 0);
    const Surface* const surface = checkSourceBitmap(this);
    return forEachRow(checkSourceArea(surface, area), area,
                      [pixel](auto row) { std::ranges::fill(row, pixel); });
}

// Takes the same rectangle in both images and writes the result over this one. Both have to be of
// equal size and have 32 bits.
bool ARasterImage::combine(const ARasterImage* source, const CRect& area, GRasterOperation operation) {
    const Surface* const from = surfaceOf(source);
    const Surface* const to = surfaceOf(this);
    if (!areAlike(from, to) || to->bitCount != 32) return refuse("Invalid bitmap to combine.");
    if (!isInside(area, *to)) return refuse("Invalid rectangle to combine.");
    for (int y = area.top; y < area.bottom; ++y) {
        const std::span row = wordsOf(*to, area, y);
        std::ranges::transform(
            wordsOf(*from, area, y), row, row.begin(),
            [operation](auto pixel, auto target) { return combined(pixel, target, operation); });
    }
    return true;
}

// Returns whether every byte, alpha included at 32 bits, is within the tolerance; a negative one
// counts as 0. The two difference modes also overwrite this image's own bitmap, while the other
// one is only read.
bool ARasterImage::compare(ARasterImage* other, ImageCompareMode mode, int tolerance) {
    const Surface* const own = surfaceOf(this);
    const Surface* const theirs = surfaceOf(other);
    if (!areAlike(own, theirs) || !isTrueColor(own)) return refuse("Invalid bitmap to compare.");
    bool isEqual = true;
    int largestExcess = 0;
    for (int y = 0; y < own->height; ++y) {
        const BYTE* expected = bytesOf(*theirs, y).data();
        for (BYTE& byte : bytesOf(*own, y)) {
            // Taken before the byte is overwritten below, so the mode has no influence on the
            // returned answer.
            const int excess = byte - *expected;
            if (std::abs(excess) > std::max(tolerance, 0)) {
                isEqual = false;
                largestExcess = std::max(largestExcess, excess);
            }
            if (mode == ImageCompareMode::XorDifference) byte ^= *expected;
            // The tolerance plays no part in the mask: with a tolerance of 3, a difference of 1
            // still gives 255 although the images count as equal.
            if (mode == ImageCompareMode::MaskDifference) byte = excess == 0 ? 0 : 255;
            ++expected;
        }
    }
    if (tolerance > 0 && largestExcess > 0)
        JournalData::fyiComment(
            AString().format(
                u"Image Comparison Tolerance: Max Difference in the Channels for this Row is: %d",
                largestExcess),
            /*timeStamped=*/false, /*bare=*/false);
    return isEqual;
}

// Copies without scaling or changing the depth, so the sizes must match and both bitmaps must have
// 24 bits or both 32.
bool ARasterImage::copy(const ARasterImage* source, const CRect& destination, const CRect& sourceRect) {
    const Surface* const from = surfaceOf(source);
    const Surface* const to = surfaceOf(this);
    if (!isTrueColor(from) || !to || to->bitCount != from->bitCount) return refuse(invalidBitmap);
    if (destination.Width() != sourceRect.Width() || destination.Height() != sourceRect.Height())
        return refuse("Source and Destination Rectangle sizes have to be equal to copy.");
    if (!isInside(sourceRect, *from)) return refuse("Invalid source rectangle to copy.");
    if (!isInside(destination, *to)) return refuse("Invalid destination rectangle to copy.");
    copyArea(*to, destination.left, destination.top, *from, sourceRect);
    return true;
}

// Fills the whole of this bitmap from a window of its own size. Only the left and bottom of the
// area place that window: for a target of 100 by 50, left 10 and bottom 80 take the source from
// (10, 30) to (110, 80).
bool ARasterImage::copy32To24(const ARasterImage* source, const CRect& area) {
    const Surface* const from = surfaceOf(source);
    const Surface* const to = surfaceOf(this);
    if (!from || from->bitCount != 32 || !to || to->bitCount != 24) return refuse(invalidBitmap);
    if (area.left < 0 || area.left > from->width - to->width || area.bottom < to->height ||
        area.bottom > from->height)
        return refuse(invalidBitmap);
    copyArea(*to, 0, 0, *from, {area.left, area.bottom - to->height, area.left + to->width, area.bottom});
    return true;
}

bool ARasterImage::copyFromRawData(const CRect& area, const unsigned* data) {
    if (!data) return refuse(invalidBitmap);
    const Surface* const surface = checkSourceBitmap(this);
    // The pointer is captured by reference so that it moves on from row to row. The data must hold
    // width times height words of the area, its bottom row first.
    return forEachRow(checkSourceArea(surface, area), area, [&data](auto row) {
        std::copy_n(data, row.size(), row.begin());
        data += row.size();
    });
}

bool ARasterImage::copyToRawData(const CRect& area, unsigned* data, GRasterOperation operation) {
    if (!data) return refuse(invalidBitmap);
    const Surface* const surface = checkSourceBitmap(this);
    return forEachRow(checkSourceArea(surface, area), area, [&](auto row) {
        // Xor makes every pixel opaque, any other operation inverts the alpha: 0x00112233 becomes
        // 0xFF112233 in both cases, but 0xFF112233 stays so only with Xor.
        for (const std::uint32_t pixel : row)
            *data++ = operation == GRasterOperation::Xor ? pixel | alphaMask : pixel ^ alphaMask;
    });
}

// An alpha of 64 becomes 191, and a second call restores it. The alpha is detected anew afterwards
// because what was known of it may no longer hold.
bool ARasterImage::invertTransparency(const CRect& area) {
    const Surface* const surface = checkSourceBitmap(this);
    const bool isDone = forEachRow(checkSourceArea(surface, area), area, [](auto row) {
        for (std::uint32_t& pixel : row) pixel ^= alphaMask;
    });
    if (isDone) detectAlpha();
    return isDone;
}

bool ARasterImage::isEmpty(const CRect& area) {
    // With the filter on, empty means white: all colour bits are set, whatever the alpha.
    // Otherwise it means that no pixel is marked.
    if (g_tileFilter.isSet()) return isOneColor(area, ~alphaMask, ~alphaMask);
    const Surface* const surface = checkSourceBitmap(this);
    return holdsForAll(checkSourceArea(surface, area), area,
                       [](std::uint32_t pixel) { return !isMarked(pixel); });
}

// The value must have no bits outside the mask, or no pixel can match it.
bool ARasterImage::isOneColor(const CRect& area, unsigned mask, unsigned value) const {
    const Surface* const surface = checkSourceBitmap(this);
    return holdsForAll(checkSourceArea(surface, area), area,
                       [=](std::uint32_t pixel) { return (pixel & mask) == value; });
}

bool ARasterImage::convertToGrayScale() {
    if (!getCBitmap()) return refuse("Bitmap is NULL");
    const Surface* const surface = surfaceOf(this);
    if (!surface) return refuse("Get Bitmap failed");
    if (!isTrueColor(surface)) return refuse("Invalid Bitmap");
    // Asked before the pixels change, so that the answer is about the picture as it was. It is put
    // back once they are gray.
    const bool hasHoles = !isPasted() && !isSavedOpaque();
    for (int y = 0; y < surface->height; ++y) {
        const std::span row = bytesOf(*surface, y);
        // Steps by 3 or 4 bytes but writes only three, which leaves an alpha byte alone. The bytes
        // lie as blue, green, red, hence the reversed order for RGB.
        for (auto pixel = row.begin(); pixel != row.end(); pixel += surface->bitCount / 8)
            std::fill_n(pixel, 3, convertColorToGrayScale(RGB(pixel[2], pixel[1], pixel[0])));
    }
    if (hasHoles) setHasAlpha(true);
    return true;
}

// The weighted sum is cut, not rounded: pure green gives 255 * 0.587 = 149.685, so 149.
BYTE ARasterImage::convertColorToGrayScale(COLORREF color) {
    return BYTE((color >> 8 & 255) * 0.587 + (color & 255) * 0.299 + (color >> 16 & 255) * 0.114);
}

// A position outside the bitmap gives a warning and opaque black. The bits must hold width times
// height words, as their length cannot be checked here.
unsigned ARasterImage::getBitmapPixel(const unsigned* bits, int width, int height, int x, int y) {
    if (isPixel(width, height, x, y)) return bits[indexOf(width, height, x, y)];
    dbgWarn("Invalid position in bitmap to read.");
    return alphaMask;
}

void ARasterImage::setBitmapPixel(unsigned* bits, int width, int height, int x, int y, unsigned value) {
    if (isPixel(width, height, x, y))
        bits[indexOf(width, height, x, y)] = value;
    else
        dbgWarn("Invalid position in bitmap to write.");
}
