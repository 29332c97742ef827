// Makes and resizes the bitmaps of previews and of the user interface. Failures are reported as warnings.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Platform/Graphics/Bitmap.h"
#include "Platform/Graphics/CRect.h"

class PreviewUtil {
public:
    // A bottom-up DIB section with all bits clear: white for 1 bit, black otherwise. The owner is null for a
    // side below 1, and its CBitmap has no handle when the bitmap cannot be made.
    static Owner<CBitmap> createBitmap(int width, int height, int bitsPerPixel);

    // Returns a new bitmap, which the caller owns, or null. `bitsPerPixel` 0 is the source's. With
    // `keepAspect` the picture is centered, and pixels that are dropped are averaged.
    static HBITMAP resizeBitmap(HBITMAP source, int width, int height, int bitsPerPixel, bool keepAspect);

    // The largest centered rectangle of the picture's shape within the frame; the whole frame if the shapes
    // differ by less than a pixel. All sides are at least 1.
    static CRect fitInto(const SIZE& picture, const SIZE& frame);
};
