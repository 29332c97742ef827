// The operations of ARasterImage that make a new bitmap of its own.
#include "Bedrock/Raster/BitmapAccess.h"
#include "Bedrock/Storage/Resources/PreviewUtil.h"

using namespace Raster;
using platform::exchangeRedAndBlue;

namespace {

// A DIB section of the depth and the palette of `model`; null if it cannot be made.
Owner<CBitmap> bitmapLike(const Surface& model, int width, int height) {
    // The palette is copied along with the depth, so that pixel values taken over from `model`
    // keep their colors.
    Owner<CBitmap> bitmap = PreviewUtil::createBitmap(width, height, model.bitCount);
    if (!bitmap || !bitmap->m_hObject) return nullptr;
    bitmap->GetSafeHandle()->setPalette(model.palette);
    return bitmap;
}

const Surface& pixelsOf(const Owner<CBitmap>& bitmap) { return bitmap->GetSafeHandle()->surface(); }

// A new image of 32 bits whose pixels are what `change` makes of the source's; null without a source.
template <class Change> Owner<ARasterImage> changedCopy(const Surface* source, Change change) {
    if (!source) return nullptr;
    // The target has the size of the source, so one of its rows takes a full row of the source.
    // The row is read into its final place and changed there, without a buffer between.
    auto image =
        makeOwner<ARasterImage>(source->width, source->height, ImageBitsPerPixel::Bits32, /*compress=*/false);
    const Surface* const target = surfaceOf(image.get());
    if (!target) return nullptr;
    for (int y = 0; y < source->height; ++y) {
        const std::span row = wordsOf(*target, boundsOf(*target), y);
        source->read(0, y, row);
        std::ranges::transform(row, row.begin(), change);
    }
    return image;
}

} // namespace

// Gives this image a bitmap that was derived from `other`, with the resolution, the pasted state
// and the alpha handling of that image. `other` may be this image itself, as in rotate90, so its
// state is read before the bitmap is replaced.
void ARasterImage::setBitmapLike(ARasterImage& other, Owner<CBitmap> bitmap) {
    m_dpiX = other.m_dpiX;
    m_dpiY = other.m_dpiY;
    const bool isPasted = other.isPasted();
    const bool mayBePaintedAllOver = isPasted && !other.m_saveOpaque && !hasAlpha(*surfaceOf(&other));
    if (mayBePaintedAllOver) other.internalOpen(); // finds out
    // Asked after internalOpen, which can change the answer.
    const bool keepsAlpha = !other.isSavedOpaque();
    if (isPasted) return setPastedBitmap(std::move(bitmap), keepsAlpha);
    setBitmap(std::move(bitmap));
    setHasAlpha(keepsAlpha);
}

// The copy has the depth and palette of the source, and no scaling takes place. Null if there is
// no bitmap, if checkSourceArea rejects the area, or if the new bitmap cannot be made.
Owner<ARasterImage> ARasterImage::crop(const CRect& area) {
    const Surface* const source = surfaceOf(this);
    if (!source) {
        dbgWarn("Invalid bitmap to copy.");
        return nullptr;
    }
    if (!checkSourceArea(source, area)) return nullptr;
    Owner<CBitmap> part = bitmapLike(*source, area.Width(), area.Height());
    if (!part) {
        dbgWarn("Cannot create raster image to copy");
        return nullptr;
    }
    copyArea(pixelsOf(part), 0, 0, *source, area);
    auto image = makeOwner<ARasterImage>();
    image->setBitmapLike(*this, std::move(part));
    return image;
}

// The new bitmap measures `width` x `height` in either case. With `keepAspect` the picture covers
// just the area that fitInto returns, and the rest keeps what createBitmap left there.
Owner<ARasterImage> ARasterImage::resize(int width, int height, bool keepAspect) {
    const Surface* const source = surfaceOf(this);
    if (width < 1 || height < 1) {
        dbgWarn("Invalid Arguments");
        return nullptr;
    }
    if (!source) {
        dbgWarn("Invalid raster image to resize.");
        return nullptr;
    }
    Owner<CBitmap> resized = bitmapLike(*source, width, height);
    if (!resized) {
        dbgWarn("Couldn't create resulting image");
        return nullptr;
    }
    const CRect area = keepAspect ? PreviewUtil::fitInto({source->width, source->height}, {width, height})
                                  : CRect(0, 0, width, height);
    const platform::BitmapDC from(m_bitmap->GetSafeHandle()), to(resized->GetSafeHandle());
    // HALFTONE averages the source pixels when shrinking, where the default mode would drop rows
    // and columns.
    SetStretchBltMode(to.m_hDC, HALFTONE);
    StretchBlt(to.m_hDC, area.left, area.top, area.Width(), area.Height(), from.m_hDC, 0, 0, source->width,
               source->height, SRCCOPY);
    auto image = makeOwner<ARasterImage>();
    image->setBitmapLike(*this, std::move(resized));
    return image;
}

// Any direction but None and CounterClockwise turns clockwise. False leaves the image as it was.
bool ARasterImage::rotate90(HDC, ImageRotationOrientation direction) {
    const Surface* const source = surfaceOf(this);
    if (direction == ImageRotationOrientation::None || !source) return false;
    if (source->bitCount == 32 && !getBitmapBuffer()) return false;
    Owner<CBitmap> turned = bitmapLike(*source, source->height, source->width);
    if (!turned) return false;

    const bool isClockwise = direction != ImageRotationOrientation::CounterClockwise;
    // One column of the source, which becomes one row of the result. Its pixels are 32-bit words
    // whatever the depth, as read and write convert.
    std::vector<std::uint32_t> column(std::size_t(source->height));
    for (int x = 0; x < source->width; ++x) {
        for (int y = 0; y < source->height; ++y)
            source->read(x, y, {&column[std::size_t(isClockwise ? source->height - 1 - y : y)], 1});
        // Clockwise, column x is read from the bottom up and becomes row x. In an image 3 wide and
        // 2 high, the top left pixel gets index 1 of row 0, the top right corner. Counterclockwise
        // it gets index 0 of row 2, the bottom left corner.
        pixelsOf(turned).write(0, isClockwise ? x : source->width - 1 - x, column);
    }
    // `source` describes the old bitmap and must not be used after this.
    setBitmapLike(*this, std::move(turned));
    return true;
}

// Replaces the pixels of one key color, teal, by `replaceColor` and sets the bits of `orMask` in
// the others. Both arguments have red in the lowest byte, while the pixels have blue there, hence
// the exchange.
Owner<ARasterImage> ARasterImage::createTransparentImage(COLORREF replaceColor, COLORREF orMask) {
    const Surface* const source = surfaceOf(this);
    if (!source) {
        dbgWarn("Invalid bitmap to copy.");
        return nullptr;
    }
    // Teal, as it comes back from fields of 5 or 6 bits.
    const COLORREF packedTeal = RGB(0, source->hasSixBitGreen ? 0x82 : 0x84, 0x84);
    // 0x80 in 5 bits is 10000, and widening repeats the top bits: 10000100, or 0x84. In 6 bits it
    // is 100000, which becomes 10000010, or 0x82. Deeper images keep 0x80. The whole word is
    // compared, so the alpha byte has to match too.
    const std::uint32_t key = exchangeRedAndBlue(source->bitCount == 16 ? packedTeal : RGB(0, 0x80, 0x80));
    auto image = changedCopy(source, [=](std::uint32_t pixel) {
        return pixel == key ? exchangeRedAndBlue(replaceColor) : pixel | exchangeRedAndBlue(orMask);
    });
    // The alpha bytes have just been rewritten, so whether the image has alpha must be found out
    // anew.
    if (image) image->detectAlpha();
    return image;
}

// Lowers each alpha by `bias`, then inverts it if asked; the color stays. With a bias of 50, alpha
// 200 becomes 150, or 105 inverted. Marked pixels become 0 before either step if
// `clearTransparent` is set, so inverting does not make them opaque.
Owner<ARasterImage> ARasterImage::createTransparentImage2(bool invert, bool clearTransparent, unsigned bias) {
    auto image = changedCopy(checkSourceBitmap(this), [=](std::uint32_t pixel) {
        if (clearTransparent && isMarked(pixel)) return 0U;
        // Subtracts at most the alpha itself. Alpha 30 less a bias of 50 gives 0 instead of
        // wrapping round.
        const std::uint32_t alpha = (pixel >> 24) - std::min(bias, pixel >> 24);
        return (pixel & ~alphaMask) | (invert ? 255 - alpha : alpha) << 24;
    });
    if (image) image->detectAlpha();
    return image;
}

// Marked pixels become words with all bits set, the others 0. The source is not changed.
Owner<ARasterImage> ARasterImage::createMaskImage() const {
    return changedCopy(checkSourceBitmap(this),
                       [](std::uint32_t pixel) { return isMarked(pixel) ? ~0U : 0U; });
}
