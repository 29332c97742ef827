// How an ARasterImage reaches a device: the best level of detail is rendered into a DIB section of the size
// that is needed, and the device stretches that.
#include "Bedrock/Raster/DisplayPipe.h"
#include "Bedrock/Raster/ImageFiles.h"
#include "Bedrock/Raster/PixelRuns.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageRep.h"
#include "Pictor/Pipeline/ImageViewTransform.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Session/Exceptions.h"
#include "Platform/Faults/Debugger.h"

#include <cmath>

using namespace Raster;
using Pictor::ModelKind;

namespace {

CRect rectangleOf(const Pictor::Image& image) {
    const Pictor::Size2i size = image.rep()->size();
    return {0, 0, size.width, size.height};
}

// The source at a level of detail.
CRect dibRectangleFor(const CRect& source, int level) {
    // Level -1, the full image, has the factor 1, level 0 has 2 and level 1 has 4. A source of
    // 1000 x 600 gives 250 x 150 at level 1. One narrower than the factor gives an empty
    // rectangle, for which draw has nothing to do.
    const int factor = 1 << (level + 1);
    return {0, 0, source.Width() / factor, std::abs(source.Height() / factor)};
}

// The stored bytes keep no alpha for smaller pixels, so these are opaque before a model is saved as well.
bool mayHaveHoles(const Pictor::Image& image) { return image.rep()->dataModel()->bitsUsed() >= 32; }

// Two failures stay silent: a region outside the image and a filter that does not suit the color
// model. Other exceptions of the library reach the user as a message.
bool isShownToUser(const Pictor::PICTORException& exception) {
    if (const auto* image = dynamic_cast<const Pictor::ImageException*>(&exception))
        return image->failure() != Pictor::ImageFailure::RegionOutside;
    const auto* filter = dynamic_cast<const Pictor::ImageFilterException*>(&exception);
    return !filter || filter->failure() != Pictor::FilterFailure::WrongModel;
}

// Selects a bitmap into a context for a scope.
class Selection {
public:
    // The previous bitmap has to come back at the end: GDI allows a bitmap in one context at a
    // time and does not delete it properly while it is selected.
    Selection(HDC dc, HGDIOBJ bitmap) : m_dc(dc), m_previous(SelectObject(dc, bitmap)) {}
    ~Selection() { SelectObject(m_dc, m_previous); }
    Selection(const Selection&) = delete;
    Selection& operator=(const Selection&) = delete;

private:
    const HDC m_dc;
    const HGDIOBJ m_previous;
};

// For a scope, a context is drawn on in its pixels instead of logical units.
class PixelUnits {
public:
    // Convert coordinates with inPixels before creating this object. Afterwards the world
    // transform they depend on is gone until the destructor restores it.
    explicit PixelUnits(HDC dc) : m_dc(dc) {
        constexpr XFORM identity{1, 0, 0, 1, 0, 0};
        GetWorldTransform(m_dc, &m_transform);
        SetWorldTransform(m_dc, &identity);
    }
    ~PixelUnits() { SetWorldTransform(m_dc, &m_transform); }
    PixelUnits(const PixelUnits&) = delete;
    PixelUnits& operator=(const PixelUnits&) = delete;

private:
    const HDC m_dc;
    XFORM m_transform{};
};

// Keeps the order of the corners, so a mirrored area comes out with a negative width or height.
CRect inPixels(HDC dc, const CRect& area) {
    POINT corners[] = {{area.left, area.top}, {area.right, area.bottom}};
    LPtoDP(dc, corners, int(std::size(corners)));
    return {corners[0].x, corners[0].y, corners[1].x, corners[1].y};
}

HDC handleOf(const CDC* dc) { return dc ? dc->m_hDC : nullptr; }

} // namespace

// What `setupDib` makes, for one rendering.
struct ARasterImage::Dib {
    // Success is judged by the image, because a bitmap may have been made without one. The handle
    // is attached in both cases, so that it is freed with this object.
    bool setUp(ARasterImage& owner, const CRect& area) {
        HBITMAP handle = nullptr;
        rectangle = area;
        owner.setupDib(nullptr, area, handle, image, stride, &bits, info);
        bitmap.Attach(handle);
        return bool(image);
    }
    // A negative level means the full image. The caller must hold the lock of the levels, since a
    // level is used here by pointer.
    void render(ARasterImage& owner, int level, const CRect& whole, const CRect& source, bool transparency) {
        owner.renderDib(level < 0 ? owner.openedImage() : owner.getCurrentLodImage(level), whole, rectangle,
                        source, transparency, image.get(), stride, bits);
    }

    CRect rectangle;
    CBitmap bitmap;
    // Works on the memory of `bitmap`. It is declared later and therefore destroyed first.
    Owner<Pictor::Image> image;
    Owner<BITMAPINFO> info;
    int stride = 0;
    void* bits = nullptr;
};

// Shared by all images. While it is set, drawTransparent fills rectangles instead of sending
// bitmaps to the device.
constinit bool ARasterImage::bXPS = false;

bool ARasterImage::draw(CDC* dc, const CRect& destination, const CRect& source, bool opaqueRuns) {
    if (!handleOf(dc) || !ensureImage()) return false;
    // Has to come before PixelUnits, which resets the transform used for the conversion.
    const CRect target = inPixels(dc->m_hDC, destination);
    if (hasNoArea(target) && !hasNoArea(destination)) return true; // too small to be seen
    const PixelUnits units(dc->m_hDC);
    // Held from the choice of the level until the drawing is done, so that the worker cannot
    // replace the level that is being read. getCurrentLod and getCurrentLodImage lock again on
    // this thread, so the lock must allow that.
    const CSingleLock lock(&m_lods.lock, /*lockNow=*/true);
    int level = getCurrentLod(target, source);
    if (dibRectangleFor(source, level).IsRectEmpty()) return true;
    Dib dib;
    if (!dib.setUp(*this, dibRectangleFor(source, level))) {
        // Memory is short: a coarser picture is better than none.
        if (++level >= getNumOfLods()) return false;
        if (dibRectangleFor(source, level).IsRectEmpty()) return true;
        // The next level halves both sides, so the DIB needs a quarter of the memory: a source of
        // 4000 x 2400 takes 9.6 million bytes at level 0 and 2.4 million at level 1. There is no
        // third attempt.
        if (!dib.setUp(*this, dibRectangleFor(source, level))) return false;
    }

    // The extent and the source are in pixels of the full image, even if a smaller level is
    // rendered.
    dib.render(*this, level, {0, 0, m_width, m_height}, source, /*transparency=*/true);
    // Read after the rendering, which resets it and hands it to the DisplayPipe.
    if (m_transparent)
        drawTransparent(*dc, dib.bitmap.GetSafeHandle(), target, opaqueRuns);
    else
        StretchDIBits(dc->m_hDC, target.left, target.top, target.Width(), target.Height(), 0, 0,
                      dib.rectangle.Width(), dib.rectangle.Height(), dib.bits, dib.info.get(), DIB_RGB_COLORS,
                      SRCCOPY);
    // GDI may batch its calls. They have to be finished before `dib` and its pixels are destroyed
    // on return.
    GdiFlush();
    return true;
}

// Renders the whole image to the size of `rectangle`; the level follows from the ratio of the two.
// The caller owns the returned bitmap, which is detached from the `Dib` for that purpose.
HBITMAP ARasterImage::getHBITMAP(const CRect& rectangle, bool transparency) {
    if (!ensureImage()) return nullptr;
    const CRect whole = rectangleOf(*m_image);
    const CSingleLock lock(&m_lods.lock, /*lockNow=*/true);
    Dib dib;
    if (!dib.setUp(*this, rectangle)) return nullptr;
    dib.render(*this, getCurrentLod(rectangle, whole), whole, /*source=*/whole, transparency);
    return dib.bitmap.Detach();
}

HBITMAP ARasterImage::getHBITMAP(bool transparency) {
    return ensureImage() ? getHBITMAP(rectangleOf(*m_image), transparency) : nullptr;
}

// Makes a DIB section and an image on the same memory, so that rendering into `dibImage` fills the
// bitmap. Test `dibImage` for success: if that step fails, `bitmap` may still hold a handle that
// the caller has to free. Bitonal images get 1 bit per pixel, others 32.
void ARasterImage::setupDib(HDC dc, const CRect& rectangle, HBITMAP& bitmap, Owner<Pictor::Image>& dibImage,
                            int& stride, void** bits, Owner<BITMAPINFO>& info) {
    constexpr std::uint32_t whiteAndBlack[] = {0xFFFFFFFF, 0xFF000000};
    const bool isBitonal = m_image && m_image->rep()->dataModel()->kind() == ModelKind::Bitonal;
    const Pictor::Size2i size{rectangle.Width(), std::max(rectangle.Height(), 0)};
    info = makeOwner<BITMAPINFO>(platform::bitmapInfo(size.width, size.height, isBitonal ? 1 : 32));
    // Index 0 is white here as in the palette `whiteAndBlack`, so the device and the library read
    // the bits alike.
    if (isBitonal) info->bmiColors[0] = 0xFFFFFF;

    dibImage.destroy();
    bitmap = CreateDIBSection(dc, info.get(), DIB_RGB_COLORS, bits);
    const BITMAP record = bitmap ? bitmap->describe() : BITMAP{};
    // Taken from the bitmap, because DIB rows are padded to four bytes: 100 bitonal pixels need 13
    // bytes but take 16. It is 0 if there is no bitmap.
    stride = record.bmWidthBytes;
    const bool isMade = bitmap && succeeds([&] {
                            const auto model = isBitonal ? Pictor::BitonalModel(2, whiteAndBlack).clone()
                                                         : Pictor::RgbModel().clone();
                            dibImage = makeOwner<Pictor::Image>(record.bmBits, Int64(stride) * size.height,
                                                                stride, size, *model);
                            return true;
                        });
    if (!isMade) dbgWarn("Cannot create DIB to draw / print.");
}

// `stride` is read and not changed. The source counts in pixels of the full image.
void ARasterImage::updateDib(Pictor::Image* image, const CRect& dibRectangle, const CRect& source,
                             bool transparency, Pictor::Image* dibImage, int& stride, void* bits) {
    renderDib(image, {0, 0, m_width, m_height}, dibRectangle, source, transparency, dibImage, stride, bits);
}

// Places the whole image so that `source` exactly covers the DIB. With a DIB of 500 x 300 and a
// source of 1000 x 600 whose left side is at 100, an image of 4000 x 2400 is laid out as 2000 x
// 1200 and moved left by 50. `source` must have a width and a height, as both are divisors.
void ARasterImage::renderDib(Pictor::Image* image, const CRect& whole, const CRect& dibRectangle,
                             const CRect& source, bool transparency, Pictor::Image* dibImage, int stride,
                             void* bits) {
    // Reset before the early return, so that draw does not act on the result of an earlier
    // picture.
    m_transparent = false;
    if (!image || !dibImage) return;
    const Pictor::Size2i size{dibRectangle.Width(), dibRectangle.Height()};
    // In pixels of the full image, whatever the level. Multiplying first keeps a whole result whole.
    const auto across = [&](double length) { return length * size.width / source.Width(); };
    const auto down = [&](double length) { return length * size.height / source.Height(); };
    const Pictor::DataModel& model = *image->rep()->dataModel();
    // Judged by the full image if there is one, and not by the level that is rendered.
    const bool hasHoles = mayHaveHoles(m_image ? *m_image : *image);
    try {
        Pictor::ImageViewTransform view(*image, size);
        view.setView({-across(source.left), -down(source.top)}, {std::trunc(across(whole.Width())), 0},
                     {0, std::trunc(down(whole.Height()))});
        const bool isBitonal = model.kind() == ModelKind::Bitonal;
        // Without rows the DIB is cleared to 0. Bitonal pixels are picked and not blended, as the
        // DIB has just two colors for them.
        if (auto rows = view.createRowProvider(isBitonal ? Pictor::ResampleKernel::Nearest
                                                         : Pictor::ResampleKernel::Mitchell))
            dibImage->drawFrom(std::make_unique<DisplayPipe>(std::move(rows), model.kind(),
                                                             hasHoles ? &m_transparent : nullptr),
                               {0, 0}, transparency && hasHoles);
        else if (bits && size.height > 0)
            std::memset(bits, 0, std::size_t(stride) * std::size_t(size.height));
    } catch (Pictor::PICTORException* exception) {
        const Pictor::OwnedPictorException owned(exception);
        if (isShownToUser(*exception)) AfxMessageBox(exception->message().wide().c_str());
    } catch (const std::exception&) {
        // The DIB keeps what was rendered.
    }
}

// Selects the bitmap into `source` for the length of the call. Both areas have the same size, so
// nothing is scaled. A failed AlphaBlend leads to a warning, while the result is still true.
bool ARasterImage::alphaBlend(CDC* destination, int x, int y, int width, int height, CDC* source, int sourceX,
                              int sourceY) {
    if (!getCBitmap()) return refuse("Invalid bitmap to BitBlit.");
    const Selection selection(handleOf(source), m_bitmap->m_hObject);
    // The constant alpha of 255 leaves the blending to the alpha of the pixels. AC_SRC_ALPHA
    // expects colors that are already multiplied by it.
    constexpr BLENDFUNCTION byPixel{
        .BlendOp = AC_SRC_OVER, .BlendFlags = 0, .SourceConstantAlpha = 255, .AlphaFormat = AC_SRC_ALPHA};
    if (!AlphaBlend(handleOf(destination), x, y, width, height, handleOf(source), sourceX, sourceY, width,
                    height, byPixel))
        dbgWarn("Output device does not support alpha-blending. Check capabilities of the device.");
    return true;
}

// Unlike alphaBlend, this returns whether the device call succeeded.
bool ARasterImage::bitBlit(CDC* destination, int x, int y, int width, int height, CDC* source, int sourceX,
                           int sourceY, DWORD rasterOperation) {
    if (!surfaceOf(this)) return refuse("Invalid bitmap to BitBlit.");
    const Selection selection(handleOf(source), m_bitmap->m_hObject);
    return BitBlt(handleOf(destination), x, y, width, height, handleOf(source), sourceX, sourceY,
                  rasterOperation);
}

// Returns an image around the bitmap that was selected before, which the caller owns. Call
// restoreBitmapInDC on that returned image to undo the selection, and keep this image alive until
// then.
ARasterImage* ARasterImage::selectToDC(CDC* dc) {
    if (!surfaceOf(this) || !handleOf(dc)) {
        dbgWarn("Invalid inputs for selectToDC.");
        return nullptr;
    }
    return ofBitmap(makeOwner<CBitmap>(static_cast<HBITMAP>(SelectObject(dc->m_hDC, m_bitmap->m_hObject))))
        .relinquish();
}

bool ARasterImage::restoreBitmapInDC(CDC* dc) {
    if (!surfaceOf(this) || !handleOf(dc)) return refuse("Invalid inputs for restoreBitmapInDC.");
    // Detached, because the context uses the bitmap from now on and this image must not delete it.
    // The image is left without a bitmap.
    SelectObject(dc->m_hDC, m_bitmap->Detach());
    return true;
}

// Draws the marked pixels of `source`, or the whole area for WholeBitmap, with the vertical axis
// pointing the other way. The checks run in a fixed order: an empty area inside a 32-bit image
// succeeds for every type, even for Polygons, which is refused otherwise.
bool ARasterImage::vectorize(CDC* dc, const CRect& source, const CRect& destination, VectorizationType type) {
    const Surface* const pixels = surfaceOf(this);
    if (!pixels || !handleOf(dc)) return refuse("Invalid image to rasterize.");
    const bool isUsable = pixels->bitCount == 32 && isInside(source, *pixels);
    if (isUsable && isEmpty(source)) return true;
    if (type == VectorizationType::Polygons) return refuse("Polygonal vectorization is not supported now.");
    if (pixels->bitCount != 32) return refuse("Invalid image to rasterize.");
    if (!isUsable) return refuse("Invalid rectangle for the tile.");
    if (type == VectorizationType::WholeBitmap)
        return drawColors(*dc, {destination.left, -destination.top, destination.right, -destination.bottom},
                          *pixels, source);

    const bool drawsStrips = type == VectorizationType::BitmapStrips;
    // Strips take neighboring marked pixels together, since a bitmap can show many colors.
    // Rectangles have one color each and need runs of equal words.
    forEachRun(*pixels, source, drawsStrips ? RunKind::Adjacent : RunKind::Equal, isMarked,
               [&](const CRect& run) {
                   const CRect offset = stretchedRun(run, source, destination);
                   // The vertical offset is subtracted after the sign change: with the top at 10,
                   // a run from 3 to 5 lies from -13 to -15.
                   const CRect cell(destination.left + offset.left, -destination.top - offset.top,
                                    destination.left + offset.right, -destination.top - offset.bottom);
                   const std::span words = wordsOf(*pixels, run, run.top);
                   if (drawsStrips)
                       drawColors(*dc, cell, *pixels, run);
                   else
                       dc->FillSolidRect(cell, words[0]); // the word as it is: its lowest byte counts as red
                   // Changes the image itself: pixels that were drawn stay behind as opaque black.
                   // The search for runs goes on after the end of this one, so it is not
                   // disturbed.
                   std::ranges::fill(words, alphaMask);
               });
    return true;
}
