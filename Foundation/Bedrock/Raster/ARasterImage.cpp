// Construction, the stored form and the plain accessors. The other operations have a file for each subject.
#include "Bedrock/Raster/ARasterImage.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Fields/CollectionManagers.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Raster/BitmapAccess.h"
#include "Bedrock/Raster/ImageFiles.h"
#include "Bedrock/Raster/ImageLODLoader.h"
#include "Bedrock/Storage/Resources/PreviewUtil.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageRep.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Platform/Files/CFile.h"
#include "Platform/System/Resources.h"

#include <climits>

using namespace Raster;

namespace {

constexpr int bitCounts[] = {1, 8, 16, 24}; // by ImageBitsPerPixel; every other value has 32

// Reads the picture row by row, so only one row is in memory at a time, and stops at the first
// pixel that is not opaque. Other models than 32-bit RGB count as opaque.
bool hasTransparentPixels(const Pictor::Image& image) {
    const Pictor::RowProviderPtr rows = withRedFirst(image.rep()->read(image.rep()->size(), {0, 0}));
    if (rows->dataModel()->kind() != Pictor::ModelKind::Rgb || rows->dataModel()->bitsUsed() != 32)
        return false;
    Pictor::DataBuffer row(int(rows->rowBytes()));
    // Covers the width only, since a row may have padding behind its pixels.
    const std::span pixels(row.as<std::uint32_t>(), std::size_t(rows->size().width));
    while (rows->rowsLeft() > 0) {
        rows->nextRow(row);
        // Alpha is the top byte, so one comparison is enough: 0x80FFFFFF is below 0xFF000000
        // whatever its colors are.
        if (std::ranges::any_of(pixels, [](std::uint32_t pixel) { return pixel < alphaMask; })) return true;
    }
    return false;
}

// Whether a file with that start and size is a TIFF that is smaller than the pixels of its picture.
bool isCompressedTiff(std::string_view start, UInt64 fileBytes, const Pictor::ImageRep& picture) {
    using namespace std::string_view_literals;
    const auto [width, height] = picture.size();
    const UInt64 bitsPerPixel = std::min(picture.dataModel()->bitsUsed(), 32U); // as they are stored
    // The sv suffix keeps the zero byte in the signature. The product is taken in 64 bits, since
    // it can exceed an int. For 100 by 100 pixels of 24 bits the limit is 30000 bytes: a file of
    // 20000 counts as compressed, one of 30000 does not.
    return (start.starts_with("II*\0"sv) || start.starts_with("MM\0*"sv)) &&
           fileBytes < UInt64(width) * UInt64(height) * bitsPerPixel / 8;
}

} // namespace

// A picture that can be seen is stored, or the model is not.
class ARasterImage::StoredBytes final : public ArrCollectionManager<Arr<char>> {
public:
    // Whoever stores, copies or compares the bytes asks for their number first.
    std::size_t size(void* field) const override {
        // A pointer to a data member is represented by the member's offset.
        const auto offset = std::bit_cast<std::ptrdiff_t>(&ARasterImage::m_compressedImage);
        // Steps back from the field to the object around it, so this manager fits no field but
        // m_compressedImage. The size is read afterwards, because this call may replace the bytes.
        reinterpret_cast<ARasterImage*>(static_cast<std::byte*>(field) - offset)->ensureStored();
        return ArrCollectionManager::size(field);
    }
};

BEDROCK_DEFINE_PERSISTENT(ARasterImage, .schema = 2) {
    DD_ENTRY(m_compressedImage).managedBy(DDImpl::theManager<StoredBytes>());
    DD_ENTRY(m_dpiX);
    DD_ENTRY(m_dpiY);
    DD_ENTRY(m_width);
    DD_ENTRY(m_height);
}

ARasterImage::ARasterImage() = default;

ARasterImage::ARasterImage(const unsigned& resourceId) {
    // If the resource cannot be loaded, the CBitmap has a null handle and getValid returns false.
    setBitmap(makeOwner<CBitmap>(LoadBitmapW(AfxFindResourceHandle(resourceId, RT_BITMAP), resourceId)));
}

ARasterImage::ARasterImage(const AString& path, ImageFileFormat format) {
    if (!openImage(path, &m_dpiX, &m_dpiY)) return;
    if (format == ImageFileFormat::None) {
        format = formatFromFileName(path);
        // JPEG has no alpha. Only a format that was derived from the name is changed; a caller who
        // asks for Jpeg gets it. If the pixels cannot be read, it stays Jpeg as well.
        if (format == ImageFileFormat::Jpeg && succeeds([&] { return hasTransparentPixels(*m_image); }))
            format = ImageFileFormat::Png;
    }
    const bool isCompressed = succeeds([&] {
        CFile file(path.astr(), CFile::modeRead | CFile::shareDenyNone);
        char start[4];
        // A file of fewer than four bytes gives a shorter view, which matches neither signature.
        return isCompressedTiff({start, file.Read(start, sizeof start)}, file.GetLength(), *m_image->rep());
    });
    if (storeOpenedImage(format, isCompressed)) return;
    copyFileToStorage(path);
    // The copied file is kept only if its bytes can be opened without the files beside it.
    if (opensAlone(m_compressedImage, path)) return;
    // A failed save keeps the stored bytes, so the unusable copy must go first.
    m_compressedImage.resize(0);
    internalSave(ImageFileFormat::Tiff);
}

ARasterImage::ARasterImage(const unsigned char* data, unsigned size, ImageFileFormat format) {
    if (!readImageFromBuffer(data, size, format, &m_dpiX, &m_dpiY)) return;
    const char* const bytes = reinterpret_cast<const char*>(data);
    // The array counts in int. Larger data is not stored, but the decoded picture stays usable.
    if (!storeOpenedImage(format, isCompressedTiff({bytes, size}, size, *m_image->rep())) && size <= INT_MAX)
        m_compressedImage = Arr<char>(bytes, int(size));
}

ARasterImage::ARasterImage(int width, int height, double dpiX, double dpiY, ImageBitsPerPixel bits,
                           bool compress)
    : m_dpiX(dpiX), m_dpiY(dpiY) {
    setBitmap(PreviewUtil::createBitmap(width, height, convertImageBitsPerPixelToInt(bits)));
    if (!compress || !getValid()) return;
    internalSave(ImageFileFormat::Png);
    // The bitmap goes only once the image can stand in for it; otherwise the object would be left
    // without a picture.
    if (ensureImage()) m_bitmap.destroy();
}

ARasterImage::ARasterImage(int width, int height, ImageBitsPerPixel bits, bool compress)
    : ARasterImage(width, height, 0, 0, bits, compress) {}

ARasterImage::ARasterImage(HBITMAP bitmap) {
    // Deletes the handle on every way out, also after a failure. The source surface is therefore
    // used only within this constructor.
    const CBitmap owned(bitmap);
    if (!platform::findBitmap(bitmap)) {
        dbgWarn("Invalid bitmap to copy.");
        return;
    }
    const Surface& source = bitmap->surface();
    // Running out of memory arrives as an exception; succeeds turns it into false, and the object
    // stays empty.
    m_isPasted = succeeds([&] {
        copyToImagePixels(source, /*leastAlpha=*/0);
        return true;
    });
    if (!m_isPasted) {
        dbgWarn("Cannot copy a bitmap. Probably memory is low.");
        return;
    }
    m_width = source.width;
    m_height = source.height;
    m_saveOpaque = !hasAlpha(source);
    // No bitmap exists yet that could be painted, so this marker stands in for its fingerprint
    // until lendPastedBitmap takes a real one.
    m_imageFingerprint = unpainted;
    internalOpen();
    if (m_image) internalSave(ImageFileFormat::Png);
}

ARasterImage::~ARasterImage() = default;

Owner<ARasterImage> ARasterImage::copyStoredForm() const {
    // The bytes are made when they are needed, as in a model that is stored.
    if (getValid() && !const_cast<ARasterImage*>(this)->updateStored()) dbgWarn("Cannot store the image.");
    auto copy = makeOwner<ARasterImage>();
    copy->m_compressedImage = m_compressedImage;
    copy->m_dpiX = m_dpiX;
    copy->m_dpiY = m_dpiY;
    copy->m_width = m_width;
    copy->m_height = m_height;
    return copy;
}

Owner<ARasterImage> ARasterImage::ofBitmap(Owner<CBitmap> bitmap) {
    auto image = makeOwner<ARasterImage>();
    image->setBitmap(std::move(bitmap));
    return image;
}

// Makes the bitmap the only current form. The resolution and the stored bytes stay, but the bytes
// no longer belong to a known bitmap. A null or invalid bitmap gives a size of 0 by 0.
void ARasterImage::setBitmap(Owner<CBitmap> bitmap) {
    setImage(nullptr);
    m_storedFingerprint = 0;
    m_saveOpaque = true;
    m_transparent = false;
    m_bitmap = std::move(bitmap);
    const Surface* const surface = surfaceOf(this);
    m_width = surface ? surface->width : 0;
    m_height = surface ? surface->height : 0;
}

void ARasterImage::setPastedBitmap(Owner<CBitmap> bitmap, bool hasAlpha) {
    // Comes first because it resets m_saveOpaque and, through setImage, m_isPasted.
    setBitmap(std::move(bitmap));
    m_saveOpaque = !hasAlpha;
    m_isPasted = true;
    m_isBitmapLent = false;
}

// Makes the bitmap from the image's pixels if it does not exist yet. From here on its user can
// paint it, so its fingerprint is taken now for later comparison.
void ARasterImage::lendPastedBitmap() {
    if (!m_bitmap) {
        m_bitmap = PreviewUtil::createBitmap(m_width, m_height, 32);
        // The bitmap then counts as not lent: getCBitmap returns null, and the next request tries
        // again.
        if (!m_bitmap->m_hObject) return m_bitmap.destroy();
        const Surface& bitmap = *bitmapPixels();
        auto pixel = m_imagePixels.begin();
        for (int y = 0; y < m_height; ++y, pixel += m_width)
            std::transform(pixel, pixel + m_width, wordsOf(bitmap, boundsOf(bitmap), y).begin(),
                           platform::exchangeRedAndBlue);
    }
    m_isBitmapLent = true;
    const std::size_t fingerprint = m_alphaFingerprint = fingerprintOfBitmap();
    // Replaces only the placeholder. Any other value belongs to an earlier state and must still
    // show up as different.
    for (std::size_t* const known : {&m_storedFingerprint, &m_imageFingerprint})
        if (*known == unpainted) *known = fingerprint;
}

CBitmap* ARasterImage::getCBitmap() const {
    if (m_isPasted && !m_isBitmapLent) const_cast<ARasterImage*>(this)->lendPastedBitmap();
    return m_bitmap.get();
}

const Surface* ARasterImage::bitmapPixels() const {
    const auto bitmap = m_bitmap ? platform::findBitmap(m_bitmap->m_hObject) : nullptr;
    return bitmap ? &bitmap->surface() : nullptr;
}

void ARasterImage::setHasAlpha(bool hasAlpha) {
    m_saveOpaque = !hasAlpha;
    if (hasAlpha) m_alphaFingerprint = fingerprintOfBitmap();
}

void ARasterImage::detectAlpha() {
    const bool isImagePasted = isPasted();
    if (isImagePasted && !m_saveOpaque) return; // its alpha is looked at anyway
    if (isImagePasted) setImage(nullptr);       // that one has no alpha
    // Needs a bitmap with a surface, since the result is used without a check.
    setHasAlpha(hasAlpha(*surfaceOf(this)));
}

bool ARasterImage::isSavedOpaque() const {
    // The fingerprint is computed only when holes are to be kept. If it has changed since
    // setHasAlpha, the bitmap was painted and is saved opaque.
    return m_saveOpaque || (!isPasted() && m_alphaFingerprint != fingerprintOfBitmap());
}

bool ARasterImage::isPasted() const {
    if (!m_isPasted || !m_isBitmapLent) return m_isPasted;
    const Surface* const bitmap = bitmapPixels(); // it may have been exchanged
    // Another bitmap may have been put in its place. One of a different depth or size no longer
    // matches m_imagePixels, so the object stops counting as pasted.
    return !bitmap || (bitmap->bitCount == 32 && boundsOf(*bitmap) == CRect(0, 0, m_width, m_height));
}

void ARasterImage::setImage(Owner<Pictor::Image> image) {
    // Waits before taking the lock; a worker that needs the lock to deliver its levels could
    // otherwise never finish.
    if (m_lodLoader) m_lodLoader->awaitResults();
    const CSingleLock lock(&m_lods.lock, /*lockNow=*/true);
    m_lods.value.resize(0);
    m_image = std::move(image);
    m_isPasted = false;
    // Freed after the image, which may lie over these pixels. A new image must not lie over them
    // either, as they are gone when this returns.
    m_imagePixels = {};
    m_imageFingerprint = 0;
}

bool ARasterImage::setOpenedImage(Owner<Pictor::Image> image) {
    if (!image) return false;
    setImage(std::move(image));
    // A bitmap would take precedence over the new image, so it has to go.
    m_bitmap.destroy();
    return true;
}

bool ARasterImage::ensureImage() {
    if (!openedImage() || isPasted() || isRepainted()) internalOpen();
    // Asked again because opening can fail.
    return openedImage();
}

bool ARasterImage::storeOpenedImage(ImageFileFormat format, bool isCompressedTiff) {
    const Pictor::Size2i size = m_image->rep()->size();
    // Set before the early return, since the caller then stores the file's own bytes and still
    // needs the size.
    m_width = size.width;
    m_height = size.height;
    if (format == ImageFileFormat::Tiff && isCompressedTiff) return false;
    return storeAs(format == ImageFileFormat::Gif ? ImageFileFormat::Png : format);
}

Pictor::Image* ARasterImage::getImage() const {
    if (isPasted()) const_cast<ARasterImage*>(this)->internalOpen(); // brings it up to date
    return openedImage();
}

Pictor::Image* ARasterImage::openedImage() const {
    return m_image && m_image->rep()->isConstructed() ? m_image.get() : nullptr;
}

bool ARasterImage::getValid() const {
    // Tests the plain flag: a pasted picture is valid even before its bitmap exists.
    return openedImage() || m_isPasted || (m_bitmap && m_bitmap->m_hObject);
}

Arr<char>& ARasterImage::getCompressedRawData() {
    if (m_compressedImage.size() > 0)
        updateStored();
    else
        m_storedFingerprint = fingerprintOfBitmap();
    return m_compressedImage;
}

void* ARasterImage::getBitmapBuffer() const {
    BITMAP record;
    // The call on the left creates a pasted bitmap if needed, so m_bitmap is not null on the
    // right.
    return getCBitmap() && m_bitmap->GetBitmap(&record) ? record.bmBits : nullptr;
}

ImageBitsPerPixel ARasterImage::getBitsPerPixel() const {
    // Does not lend the bitmap, which would have to be compared each time that it is drawn.
    if (m_isPasted && !m_isBitmapLent) return ImageBitsPerPixel::Bits32;
    const Surface* const bitmap = bitmapPixels();
    // A depth of 24 gives index 3. A depth of 32 is not in the table and gives 4, its length,
    // which convertImageBitsPerPixelToInt turns back into 32.
    if (bitmap) return ImageBitsPerPixel(std::ranges::find(bitCounts, bitmap->bitCount) - bitCounts);
    dbgWarn("Invalid bitmap to getBitsPerPixel.");
    return ImageBitsPerPixel::Bits32;
}

int ARasterImage::convertImageBitsPerPixelToInt(ImageBitsPerPixel bits) {
    return std::size_t(bits) < std::size(bitCounts) ? bitCounts[std::size_t(bits)] : 32;
}

HBITMAP ARasterImage::detachHBITMAP() {
    if (isPasted()) internalOpen(); // the image outlives the bitmap
    // The CBitmap stays behind with a null handle, so from now on getValid depends on the decoded
    // image.
    if (getCBitmap()) return m_bitmap->Detach();
    dbgWarn("Invalid bitmap to detach.");
    return nullptr;
}
