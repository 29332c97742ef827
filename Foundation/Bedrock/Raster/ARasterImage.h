// The application's raster image. It holds up to three forms of one picture:
//
// - the bytes of an image file, which are what a model stores; it makes them then if there are none;
// - a decoded image of the imaging library, for drawing and saving, which is made from the bytes on demand;
// - a bitmap, which the pixel operations edit. While there is one, it is the picture: the other two forms are
//   made of it, and made again once it has been painted.
//
//     ARasterImage::initializePictor();
//     {
//         ARasterImage photo(u"C:\\site\\photo.png", ImageFileFormat::None);
//         photo.initLODLoader(view, /*parallel=*/true);
//         photo.draw(&dc, CRect(0, 0, 400, 300), CRect(0, 0, photo.getWidth(), photo.getHeight()),
//                    /*opaqueRuns=*/false);
//     }
//     ARasterImage::destroyPictor();
//
// Failures are reported by a warning and a result of false or null, never by an exception. Rectangles are in
// pixels from the top left corner. A pixel word is 0xAARRGGBB. One thread uses an image at a time.
#pragma once

#include "Bedrock/Core/Containers/OwnerArr.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Ownership/ThreadSafe.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Raster/RasterEnums.h"
#include "Platform/Graphics/DeviceContext.h"

class ImageLODLoader;
class MFCView; // the application's

namespace Pictor {
class Image;
class PICTORSession;
} // namespace Pictor

class ARasterImage : public AObject {
public:
    BEDROCK_PERSISTENT(ARasterImage, AObject)

    // Start and stop the imaging library, on any thread; the calls are counted. Everything but the pixel
    // operations needs it. Destroy images that make levels of detail before the last stop. A session that the
    // host has started itself, with its codecs, is used and left running.
    static void initializePictor();
    static void destroyPictor();

    // --- construction; `getValid` tells whether it succeeded

    ARasterImage();
    // Only a bitmap: that of a resource, unscaled.
    explicit ARasterImage(const unsigned& resourceId);
    // These two decode a picture and store it in `format`. They store a GIF picture as PNG, and the given
    // bytes if the picture cannot be written in that format, or if they are a compressed TIFF and `format` is
    // Tiff, which stores the plain pixels. For a file the format need not be its own; a file that cannot be
    // read without its companions is stored as TIFF rather than as it came.
    ARasterImage(const AString& path, ImageFileFormat format);
    ARasterImage(const unsigned char* data, unsigned size, ImageFileFormat format);
    // A bitmap with all bits clear, or with `compress` the PNG bytes and the image of such a bitmap.
    ARasterImage(int width, int height, double dpiX, double dpiY, ImageBitsPerPixel bits, bool compress);
    ARasterImage(int width, int height, ImageBitsPerPixel bits, bool compress);
    // Deletes the handle, and keeps a copy with 32 bits.
    explicit ARasterImage(HBITMAP bitmap);
    ARasterImage(const ARasterImage&) = delete;
    ARasterImage& operator=(const ARasterImage&) = delete;
    // Waits for levels of detail that are being made.
    ~ARasterImage() override;

    int getWidth() const { return m_width; }
    int getHeight() const { return m_height; }
    double getDpiX() const { return m_dpiX; } // 72 for a file without a resolution, 0 for a new bitmap
    double getDpiY() const { return m_dpiY; }
    void setDpiX(double dpi) { m_dpiX = dpi; }
    void setDpiY(double dpi) { m_dpiY = dpi; }
    // Whether the latest rendering of an image of 32 bits or more met a pixel whose alpha is 0.
    bool getTransparent() const { return m_transparent; }
    // Whether there is a decoded image or a bitmap. An object from an archive has neither before it is used.
    bool getValid() const;
    // Empty if none have been made yet. Other bytes may be put there; they count until the bitmap is painted.
    Arr<char>& getCompressedRawData();
    // A new object with what a model stores of this one: the bytes, the size and the resolution. Decodes
    // nothing.
    Owner<ARasterImage> copyStoredForm() const;
    // Null also after a stop of the imaging library, until the picture is used again.
    Pictor::Image* getImage() const;
    CBitmap* getCBitmap() const;
    void* getBitmapBuffer() const; // the bottom row; null unless the bitmap is a DIB section
    ImageBitsPerPixel getBitsPerPixel() const;
    HBITMAP detachHBITMAP(); // the caller owns it
    void createBitmap() {}
    void releaseBitmap() {}
    static int convertImageBitsPerPixelToInt(ImageBitsPerPixel bits);

    // --- opening. The first three replace the decoded image and drop its levels of detail; they leave the
    // size, the resolution and the stored bytes alone. The picture's resolution, or 72, goes to `dpiX` and
    // `dpiY` if both are given. The other two replace the bitmap and take its size. A failure changes
    // nothing.

    // From the stored bytes; if they are damaged, it keeps what can be read. The other two drop the bitmap.
    // The image of a pasted bitmap stays, and is brought up to date.
    void internalOpen();
    bool openImage(const AString& path, double* dpiX, double* dpiY);
    bool readImageFromBuffer(const unsigned char* data, unsigned size, ImageFileFormat format, double* dpiX,
                             double* dpiY);
    void openBitmap(const AString& path);         // only between the start and the exit of the managers
    bool load(HINSTANCE module, UINT resourceId); // enlarged by the scale of the display

    // --- saving. A failure keeps an existing file, and the stored bytes.

    // Wide RGB is saved with 8 bits a channel. An object that has only a bitmap saves that, without alpha,
    // and only while the managers run; unless `format` is Jpeg, the extension then decides on the format.
    // Returns false without a warning if the file cannot be written, or if the format cannot hold the
    // picture, such as a palette in JPEG. Of a path of MAX_PATH characters or more, only other programs can
    // open the picture again, and an object that has only a bitmap is not saved there.
    bool save(const AString& path, ImageFileFormat format, ImageFileQuality quality);
    void internalSave(ImageFileFormat format); // into the stored bytes; warns if that fails
    void copyFileToStorage(const AString& path);
    // A new image with stored bytes, made of this one's 32-bit bitmap by way of a file in `format`.
    Owner<ARasterImage> createSerializableImage(bool keepAlpha, ImageFileFormat format);

    // --- drawing

    // Draws `source`, in pixels of the full image, into `destination`, in logical units; a source whose top
    // lies below its bottom is drawn upside down. It takes memory for the source at the best level of detail.
    // In an image of 32 bits or more, pixels whose alpha is 0 are left out. All others are opaque,
    // transparent palette entries too; with `opaqueRuns` their alpha does not reach the device.
    bool draw(CDC* dc, const CRect& destination, const CRect& source, bool opaqueRuns);
    // The whole image, scaled into a new DIB section of the rectangle's size, which the caller owns: 1 bit
    // for a bitonal image, else 32 with an alpha of 0 or 255. With `transparency` a transparent pixel is the
    // word 0. As in `draw`, only images of 32 bits or more have such pixels.
    HBITMAP getHBITMAP(const CRect& rectangle, bool transparency);
    HBITMAP getHBITMAP(bool transparency); // of the decoded image's size, whatever the stored one says

    // The two steps of rendering, for an object that has its decoded image. The first makes a DIB section,
    // which the caller owns, and an image over its bits; that stays null if there is no memory. The second
    // renders `source` of `image`, which is the full image or a level of detail, and shows failures in a
    // message box.
    void setupDib(HDC dc, const CRect& rectangle, HBITMAP& bitmap, Owner<Pictor::Image>& dibImage,
                  int& stride, void** bits, Owner<BITMAPINFO>& info);
    void updateDib(Pictor::Image* image, const CRect& dibRectangle, const CRect& source, bool transparency,
                   Pictor::Image* dibImage, int& stride, void* bits);

    // These two select the bitmap into `source`, a memory context, while they draw.
    bool alphaBlend(CDC* destination, int x, int y, int width, int height, CDC* source, int sourceX,
                    int sourceY);
    bool bitBlit(CDC* destination, int x, int y, int width, int height, CDC* source, int sourceX, int sourceY,
                 DWORD rasterOperation);
    // Selects the bitmap into the context. Returns a new object, owned by the caller, with the bitmap that it
    // replaces; call `restoreBitmapInDC` on that one before deleting it.
    ARasterImage* selectToDC(CDC* dc);
    bool restoreBitmapInDC(CDC* dc);

    // Draws the marked pixels, whose alpha is 0, of the 32-bit bitmap as few large primitives, on a device
    // whose y axis points up. Except for WholeBitmap, each pixel that is drawn becomes 0xFF000000.
    bool vectorize(CDC* dc, const CRect& source, const CRect& destination, VectorizationType type);

    // Set while the device cannot take bitmaps with holes: transparent images are drawn as filled rectangles.
    static bool bXPS;

    // --- levels of detail: level i is the image reduced by 2^(i + 1), down to a shorter side of 64 to 127
    // pixels

    // The first call makes the levels. If `parallel` is set and allowed, it makes them of the nearest pixels,
    // and a worker replaces them by smooth ones and raises a ViewRedrawEvent for `view`. While all workers
    // are busy, the calling thread makes smooth ones at once and, unless it is the main thread, raises the
    // event itself. A later call without `parallel` waits for the worker.
    void initLODLoader(MFCView* view, bool parallel);
    // Makes the levels again, after `initLODLoader`. Call it when the bitmap has been painted.
    void createLod();
    int getNumOfLods();
    int getCurrentLod(const CRect& destination, const CRect& source); // -1: the full image
    // The full image if there is no such level. A worker may delete a level: wait for it before using the
    // result.
    Pictor::Image* getCurrentLodImage(int level);

    // --- pixel operations. Unless they say otherwise they need a bitmap of 32 bits, and rectangles inside
    // it.

    bool clean(const CRect& area, bool setAlpha, COLORREF color);
    bool combine(const ARasterImage* source, const CRect& area, GRasterOperation operation); // of equal size
    // For two bitmaps of equal size and depth, 24 or 32 bits. Returns whether no byte differs by more than
    // `tolerance`.
    bool compare(ARasterImage* other, ImageCompareMode mode, int tolerance);
    // For two bitmaps of equal depth, 24 or 32 bits, and rectangles of equal size.
    bool copy(const ARasterImage* source, const CRect& destination, const CRect& sourceRect);
    // Fills all of this 24-bit bitmap from the bottom left corner of `area` on.
    bool copy32To24(const ARasterImage* source, const CRect& area);
    // `data` has a word for each pixel of the area, the bottom row first. Reading complements the alpha, or
    // with the operation Xor makes it 255.
    bool copyFromRawData(const CRect& area, const unsigned* data);
    bool copyToRawData(const CRect& area, unsigned* data, GRasterOperation operation);
    bool invertTransparency(const CRect& area);
    // Whether no pixel is marked; in the debug mode GfxEnableTileFilter, whether all are white.
    bool isEmpty(const CRect& area);
    bool isOneColor(const CRect& area, unsigned mask, unsigned value) const;
    bool convertToGrayScale(); // 24 or 32 bits
    static BYTE convertColorToGrayScale(COLORREF color);
    // Any depth; a bitmap of 32 bits must be a DIB section.
    bool rotate90(HDC dc, ImageRotationOrientation direction);

    // These return a new image, made of a new bitmap. The first three take any depth.
    Owner<ARasterImage> crop(const CRect& area);
    Owner<ARasterImage> resize(int width, int height, bool keepAspect);
    // 32 bits: teal, RGB(0, 128, 128), becomes `replaceColor` unless its alpha is above 0; other pixels are
    // combined with `orMask`.
    Owner<ARasterImage> createTransparentImage(COLORREF replaceColor, COLORREF orMask);
    // Alpha is lowered by `bias`, then complemented if `invert` is set. With `clearTransparent` a marked
    // pixel becomes 0.
    Owner<ARasterImage> createTransparentImage2(bool invert, bool clearTransparent, unsigned bias);
    // 0xFFFFFFFF for a marked pixel, else 0.
    Owner<ARasterImage> createMaskImage() const;

    // `bits` are those of a bottom-up bitmap. Outside of it a pixel reads as 0xFF000000.
    static unsigned getBitmapPixel(const unsigned* bits, int width, int height, int x, int y);
    static void setBitmapPixel(unsigned* bits, int width, int height, int x, int y, unsigned value);

private:
    struct Dib;
    class StoredBytes;

    void setBitmap(Owner<CBitmap> bitmap);
    // For a bitmap of 32 bits. Its image is made without stored bytes, once it is needed.
    void setPastedBitmap(Owner<CBitmap> bitmap, bool hasAlpha);
    void lendPastedBitmap();
    const platform::Surface* bitmapPixels() const; // null without a bitmap
    void setBitmapLike(ARasterImage& other, Owner<CBitmap> bitmap);
    // Whether transparent pixels of the bitmap are holes in the picture. They are no longer once it has been
    // painted, since painting leaves an alpha of 0.
    void setHasAlpha(bool hasAlpha);
    void detectAlpha();
    bool isSavedOpaque() const;
    bool isPasted() const;
    void updateImagePixels();
    void copyToImagePixels(const platform::Surface& bitmap, std::uint32_t leastAlpha); // from any depth
    void setImage(Owner<Pictor::Image> image);
    bool setOpenedImage(Owner<Pictor::Image> image); // false for null, which changes nothing
    Pictor::Image* openedImage() const; // as `getImage`, but that of a pasted bitmap may be out of date
    bool ensureImage();
    std::size_t fingerprintOfBitmap() const; // without one, that of m_imagePixels, or 0 if none
    bool isRepainted() const;                // since the stored bytes were made
    // As `updateDib`, for a full image of the size of `whole`.
    void renderDib(Pictor::Image* image, const CRect& whole, const CRect& dibRectangle, const CRect& source,
                   bool transparency, Pictor::Image* dibImage, int stride, void* bits);
    bool storeAs(ImageFileFormat format); // false, without a warning, if it cannot be written
    Arr<char> encodeInMemory(ImageFileFormat format) const; // empty if that fails
    void setStored(Arr<char>& bytes);
    bool updateStored(); // false, without a warning, if no bytes can be made of the pixels
    void ensureStored(); // throws Archive::Exception* then
    bool storeOpenedImage(ImageFileFormat format, bool isCompressedTiff); // false: the file is to be stored
    static Owner<ARasterImage> ofBitmap(Owner<CBitmap> bitmap);

    static Pictor::PICTORSession* m_pPICTORSession;
    static unsigned m_pictorRefCount;

    bool m_saveOpaque = true;
    std::size_t m_alphaFingerprint = 0; // of the bitmap before it was painted
    Arr<char> m_compressedImage;
    std::size_t m_storedFingerprint = 0; // of the bitmap that the bytes were made of
    // The image of a pasted bitmap lies over pixels of its own: the top row first, and red first. Until
    // somebody asks for the bitmap, it cannot be painted, and need not exist.
    static constexpr std::size_t unpainted = 1; // its fingerprint until then
    bool m_isPasted = false;
    bool m_isBitmapLent = false;
    std::vector<std::uint32_t> m_imagePixels;
    std::size_t m_imageFingerprint = 0; // of the bitmap that these were copied from
    Owner<Pictor::Image> m_image;
    Owner<CBitmap> m_bitmap;
    double m_dpiX = 0;
    double m_dpiY = 0;
    int m_width = 0;
    int m_height = 0;
    bool m_transparent = false;
    ThreadSafe<OwnerArr<Pictor::Image>> m_lods;
    Owner<ImageLODLoader> m_lodLoader; // its worker uses the members above, so it goes first
};
