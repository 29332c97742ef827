// How an ARasterImage writes itself to a file, and to its stored bytes.
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Raster/BitmapAccess.h"
#include "Bedrock/Raster/BitmapFiles.h"
#include "Bedrock/Raster/ImageFiles.h"
#include "Bedrock/Storage/Resources/PreviewUtil.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageRep.h"
#include "Platform/Files/CFile.h"
#include "Platform/Files/FileReplacement.h"
#include "Platform/Graphics/CImage.h"

#include <climits>

using namespace Raster;

namespace {

// Writes an image to a file, from the decoded image if there is one and else from the bitmap, and
// keeps its compressed bytes up to date. updateStored compares fingerprints to learn whether the
// bitmap was painted since the bytes were made; if so, storeAs makes new ones through a temporary
// file, or in memory when that fails. setStored takes the bytes together with the fingerprint they
// belong to. createSerializableImage uses the same saving to build a separate image that already
// has its bytes.
std::optional<int> jpegQualityOf(ImageFileQuality quality) {
    switch (quality) {
    case ImageFileQuality::Default:
        return std::nullopt;
    case ImageFileQuality::Low:
        return 40;
    case ImageFileQuality::High:
        return 100;
    default:
        return 75;
    }
}

// The file's extension decides on the format, unless that is Jpeg.
platform::ImageEncoding encodingFor(const AString& path, ImageFileFormat format) {
    using platform::ImageEncoding;
    // Jpeg wins over any extension, and a name that tells no encoding gives PNG.
    return format == ImageFileFormat::Jpeg
               ? ImageEncoding::Jpeg
               : platform::encodingOfFileName(path.astr()).value_or(ImageEncoding::Png);
}

bool saveBitmapWithGdiplus(HBITMAP bitmap, const AString& path, const platform::ImageSaveOptions& options) {
    if (!platform::findBitmap(bitmap)) return refuse("Unable to get bitmap bits");
    CImage image(bitmap);
    const HRESULT result = image.Save(path.astr(), options);
    // The CImage only borrows the caller's bitmap. Without the Detach its destructor would delete
    // it.
    image.Detach();
    return result == S_OK;
}

// A model may be saved, copied or compared while the imaging library is stopped, or while others stop it.
class RunningLibrary {
public:
    RunningLibrary() { ARasterImage::initializePictor(); }
    ~RunningLibrary() { ARasterImage::destroyPictor(); }
    // A copy would call destroyPictor a second time for a single start.
    RunningLibrary(const RunningLibrary&) = delete;
    RunningLibrary& operator=(const RunningLibrary&) = delete;
};

} // namespace

bool ARasterImage::save(const AString& path, ImageFileFormat format, ImageFileQuality quality) {
    if (format == ImageFileFormat::None) format = formatFromFileName(path);
    if (format == ImageFileFormat::Gif) return refuse("Invalid File Format");
    // With neither a pasted bitmap nor stored bytes there is nothing to decode, so the bitmap is
    // written directly. The same way serves when ensureImage fails, and with no bitmap either the
    // result is false.
    const bool isOnlyBitmap = !isPasted() && surfaceOf(this) && m_compressedImage.size() == 0;
    if (isOnlyBitmap || !ensureImage()) {
        if (getCBitmap() && format == ImageFileFormat::Targa) return refuse("Obsolete Targa case");
        return m_bitmap && saveBitmapWithGdiplus(m_bitmap->GetSafeHandle(), path,
                                                 {.encoding = encodingFor(path, format),
                                                  .hasAlpha = !isSavedOpaque(),
                                                  .jpegQuality = jpegQualityOf(quality),
                                                  .dpiX = m_dpiX,
                                                  .dpiY = m_dpiY});
    }
    const WriteOptions options{.format = format,
                               .jpegQuality = jpegQualityOf(quality),
                               .compressesTiff = quality != ImageFileQuality::High,
                               .dpiX = m_dpiX,
                               .dpiY = m_dpiY};
    // Only reached when ensureImage has succeeded, so m_image is set. The whole image is read,
    // from its corner at (0, 0).
    Pictor::ImageRep& image = *m_image->rep();
    return succeeds([&] { return writeImageFile(image.read(image.size(), {0, 0}), path, options); });
}

void ARasterImage::internalSave(ImageFileFormat format) {
    if (!storeAs(format)) dbgWarn("Cannot store the image. Saving the model will try again.");
}

bool ARasterImage::storeAs(ImageFileFormat format) {
    const TemporaryFile file;
    // High is what leaves a TIFF uncompressed in save.
    const ImageFileQuality quality =
        format == ImageFileFormat::Tiff ? ImageFileQuality::High : ImageFileQuality::Default;
    if (!platform::refusesAsTooLong(file.path().astr()) && save(file.path(), format, quality)) {
        copyFileToStorage(file.path());
        return m_compressedImage.size() > 0;
    }
    // The folder for temporary files may be full, or its path too long to read the file again.
    Arr<char> bytes = encodeInMemory(format);
    // An empty array is how encodeInMemory reports failure. The stored bytes are then left as they
    // are.
    if (bytes.size() == 0) return false;
    setStored(bytes);
    return true;
}

// Prefers the opened image and else encodes the bitmap, for which any format but Jpeg becomes PNG.
// With neither of them, or after an exception, the array stays empty.
Arr<char> ARasterImage::encodeInMemory(ImageFileFormat format) const {
    Arr<char> bytes;
    succeeds([&] {
        if (openedImage()) {
            Pictor::ImageRep& image = *m_image->rep();
            bytes = encodeImage(image.read(image.size(), {0, 0}),
                                {.format = format, .dpiX = m_dpiX, .dpiY = m_dpiY});
        } else if (const Surface* const pixels = surfaceOf(this)) {
            using platform::ImageEncoding;
            bytes = encodeBitmap(*pixels, {.encoding = format == ImageFileFormat::Jpeg ? ImageEncoding::Jpeg
                                                                                       : ImageEncoding::Png,
                                           .hasAlpha = !isSavedOpaque(),
                                           .dpiX = m_dpiX,
                                           .dpiY = m_dpiY});
        }
        return true;
    });
    return bytes;
}

// A pasted bitmap that was not lent has a fixed value, and its pixels are not read. Where there
// are no pixels, the fingerprint of the last copy is returned, so that updateImagePixels sees no
// change.
std::size_t ARasterImage::fingerprintOfBitmap() const {
    if (m_isPasted && !m_isBitmapLent) return unpainted;
    const Surface* const pixels = bitmapPixels();
    if (!pixels) return m_imageFingerprint;
    return fingerprintOf(*pixels);
}

// A fingerprint of 0 never counts as painted. Any other does once it differs from the one recorded
// with the stored bytes.
bool ARasterImage::isRepainted() const {
    const std::size_t fingerprint = fingerprintOfBitmap();
    return fingerprint != 0 && fingerprint != m_storedFingerprint;
}

// The caller's array receives the old bytes in exchange. Bytes and fingerprint have to change
// together, or isRepainted would compare with the wrong picture.
void ARasterImage::setStored(Arr<char>& bytes) {
    m_compressedImage.swap(bytes);
    m_storedFingerprint = fingerprintOfBitmap();
}

bool ARasterImage::updateStored() {
    const bool isPainted = isRepainted();
    // Leaves early so that the imaging library is started only when there is something to store.
    if (m_compressedImage.size() > 0 && !isPainted) return true;
    const RunningLibrary library;
    // The old image and bytes must go before storeAs runs. With them gone, save takes the painted
    // bitmap; otherwise it could decode the old bytes and write the picture without the painting.
    if (isPainted && !isPasted()) {
        setImage(nullptr); // it was made of these bytes
        m_compressedImage.resize(0);
    }
    // TIFF takes the models that PNG does not have.
    return storeAs(ImageFileFormat::Png) || storeAs(ImageFileFormat::Tiff);
}

// Turns a failure into an archive exception, so that saving a model does not go on without the
// picture. An image that is not valid is passed over.
void ARasterImage::ensureStored() {
    if (getValid() && !updateStored())
        Archive::throwException(Archive::OsFailure, "an image cannot be stored", nullptr);
}

void ARasterImage::copyFileToStorage(const AString& path) {
    const bool isRead = succeeds([&] {
        CFile file(path.astr(), CFile::modeRead | CFile::shareDenyNone);
        const UInt64 length = file.GetLength();
        // The array takes its length as an int, so a longer file is refused before the cast.
        if (length > INT_MAX) return false;
        Arr<char> bytes((int(length)));
        if (file.Read(bytes.data(), UINT(length)) != length) return false;
        // Comes only after a complete read, so a failure leaves the earlier bytes and their
        // fingerprint in place.
        setStored(bytes);
        return true;
    });
    if (!isRead) dbgWarn("Can not read the file. Image will not display");
}

// Returns a new image made from a copy of this one's pixels, or null if the bitmap does not have
// 32 bits or a step fails. The picture is written to a temporary file and read back, so the result
// is what the file really holds.
Owner<ARasterImage> ARasterImage::createSerializableImage(bool keepAlpha, ImageFileFormat format) {
    const Surface* const pixels = surfaceOf(this);
    if (!pixels || pixels->bitCount != 32) return nullptr;
    Owner<CBitmap> copy = PreviewUtil::createBitmap(pixels->width, pixels->height, 32);
    if (!copy->m_hObject) return nullptr;
    if (isPasted()) internalOpen(); // finds out whether it was painted all over
    copyArea(copy->GetSafeHandle()->surface(), 0, 0, *pixels, boundsOf(*pixels));
    ARasterImage picture;
    // Relies on the call to internalOpen above, which may have set the opaque flag. If alpha is
    // wanted, a bitmap with alpha 0 throughout still keeps it unless the image is saved opaque.
    picture.setPastedBitmap(std::move(copy), keepAlpha && (hasAlpha(*pixels) || !isSavedOpaque()));
    picture.m_dpiX = m_dpiX;
    picture.m_dpiY = m_dpiY;
    const bool isPng = format == ImageFileFormat::Png;
    const bool hasResolution = m_dpiX > 0 && m_dpiY > 0;
    // Without one, the new image has 72 dpi, and its stored bytes say so.
    if (isPng && !hasResolution) picture.m_dpiX = picture.m_dpiY = 72;
    const TemporaryFile file;
    if (!picture.save(file.path(), format, ImageFileQuality::Default)) return nullptr;
    // Other formats are read back by the constructor, and an image that did not load is turned
    // into null.
    if (!isPng) {
        auto image = makeOwner<ARasterImage>(file.path(), ImageFileFormat::None);
        return image->getValid() ? std::move(image) : nullptr;
    }
    // Compressing the picture again would give the bytes of the file.
    auto image = makeOwner<ARasterImage>();
    if (!image->openImage(file.path(), &image->m_dpiX, &image->m_dpiY)) return nullptr;
    // PNG counts whole pixels per metre: 72 dpi are 2834.6, stored as 2835, which would read back
    // as about 72.01.
    if (!hasResolution) image->m_dpiX = image->m_dpiY = 72; // the file holds it rounded
    image->m_width = picture.m_width;
    image->m_height = picture.m_height;
    // The file's own bytes become the stored ones, so a later updateStored finds them present and
    // need not encode again while the bitmap stays unpainted.
    image->copyFileToStorage(file.path());
    return image;
}
