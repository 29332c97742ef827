// How an ARasterImage gets its decoded image or its bitmap.
#include "Bedrock/Options/Switches/ManageDPISettings.h"
#include "Bedrock/Raster/BitmapAccess.h"
#include "Bedrock/Raster/ImageFiles.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Bedrock/Storage/Resources/PreviewUtil.h"
#include "Bedrock/Storage/Resources/ResourceSelector.h"
#include "Pictor/Codecs/CodecTable.h"
#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Streams/MemoryStream.h"
#include "Pictor/Files/FileReadDescriptor.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Session/Exceptions.h"
#include "Pictor/Session/FileTest.h"
#include "Pictor/Session/Session.h"
#include "Platform/Graphics/CImage.h"

using namespace Raster;

namespace {

// Turns files, memory buffers, resources and stored bytes into a decoded image or a bitmap.
// Decoding goes through decode, run inside openedBy so that a failure ends as a warning and null,
// and setImage or setOpenedImage takes the result. A pasted image goes another way: internalOpen
// copies its bitmap to m_imagePixels and lays an image over them, and a fingerprint tells whether
// that copy is out of date. Resources and openBitmap hand over a bitmap through setBitmap instead
// of a decoded image.
constexpr char openingFailed[] = "Error opening file";

bool isThere(const AString& path) {
    return FileUtil::fileExists(path) ||
           refuse(AString().format(u"Failed to load file from %s. the file doesn't exist", path));
}

// Writes nothing unless both pointers are given. A file without a density property is given 72 by
// 72.
void readResolution(const Pictor::FileReadDescriptor& file, double* dpiX, double* dpiY) {
    if (!dpiX || !dpiY) return;
    const auto property = file.property(Pictor::PropertyId::Density);
    *dpiX = *dpiY = 72.0;
    const auto* const density = dynamic_cast<const Pictor::FormatCodecDensity*>(property.get());
    if (!density) return;
    Pictor::DensityUnits units{};
    density->getUnits(units);
    density->getDensity(*dpiX, *dpiY);
    if (isTransposed(file.orientation())) std::swap(*dpiX, *dpiY); // they are those of the stored rows
    // Only a density per centimetre is converted: 100 dots per centimetre become 254 per inch.
    // With other units the numbers stay as they were read.
    if (units != Pictor::DensityUnits::PerCentimetre) return;
    *dpiX *= 2.54;
    *dpiY *= 2.54;
}

// What becomes of a picture of which some pixels are missing. It is reported either way.
enum class PartialPicture { Refuse, Keep };

// These two return an image that no longer needs the file, or warn and return null.
Owner<Pictor::Image> decode(const Pictor::FileReadDescriptor& file, PartialPicture partial, double* dpiX,
                            double* dpiY) {
    auto image = makeOwner<Pictor::Image>(file, Pictor::TilingPolicy::Choose, Pictor::PagingMode::ReadWhole);
    Pictor::PICTORSession::instance().refreshSharedImages(*image); // some files still keep their own tiles
    // Asked only after the image has been built and refreshed, so that damage met while reading
    // the pixels counts too.
    if (file.hasMetDamage()) {
        dbgWarn(openingFailed);
        if (partial == PartialPicture::Refuse) return nullptr;
    }
    readResolution(file, dpiX, dpiY);
    return image;
}

Owner<Pictor::Image> decodeFile(const AString& path, PartialPicture partial, double* dpiX, double* dpiY) {
    const Pictor::FileSpecifier file = specifierOf(path);
    Pictor::ImageFormatCodec* codec = nullptr;
    // The test also finds the codec, and the descriptor below is built with that one.
    const Pictor::FileTest test = Pictor::FileReadDescriptor::testFile(file, &codec);
    if (test == Pictor::FileReadable)
        return decode(Pictor::FileReadDescriptor(file, codec), partial, dpiX, dpiY);
    if (test == Pictor::FileEncodingUnsupported)
        dbgWarn("Unsupported format encoding");
    else
        dbgWarn("Unknown format");
    return nullptr;
}

// Each row takes 4 bytes per pixel without a gap, so a width of 100 gives 400 bytes. The result
// stays null if the image cannot be made.
Owner<Pictor::Image> imageOver(std::span<std::uint32_t> pixels, const Pictor::Size2i& size, int bitsUsed) {
    Owner<Pictor::Image> image;
    succeeds([&] {
        image = makeOwner<Pictor::Image>(pixels.data(), Int64(pixels.size_bytes()), 4 * size.width, size,
                                         Pictor::RgbModel(bitsUsed));
        return true;
    });
    return image;
}

// The buffer starts as zeros, so a failure without a message gives an empty text, and openedBy
// then falls back on its general warning.
AString textOf(const CFileException& failure) {
    TCHAR text[256] = {};
    failure.GetErrorMessage(text, UINT(std::size(text)));
    return text;
}

// Turns an exception into a warning and null. The warning has the reason if that is not the picture's fault:
// both the imaging library and the copy of a stored picture need room in the folder for temporary files.
template <class Open> Owner<Pictor::Image> openedBy(Open open) {
    Owner<Pictor::Image> image;
    AString reason;
    const bool hasReturned = succeeds([&] {
        try {
            image = open();
            return true;
        } catch (Pictor::SystemException* exception) {
            // The exceptions arrive as pointers, so the handler takes ownership first and the
            // object is released however the block is left.
            const Pictor::OwnedPictorException owned(exception);
            reason = exception->message().wide().c_str();
        } catch (CFileException* exception) {
            const OwnedException owned(exception);
            reason = textOf(*exception);
        }
        return false;
    });
    // A null that open returned by itself passes here without a second warning, since decode and
    // decodeFile have already given theirs. Only an exception leads further down.
    if (hasReturned) return image;
    if (reason.isEmpty())
        dbgWarn(openingFailed);
    else
        dbgWarn(AString().format("%s: %s", openingFailed, reason));
    return nullptr;
}

// A 32-bit resource keeps its alpha.
HBITMAP loadScaled(HINSTANCE module, UINT id, CImage& original) {
    const ManageDPISettings& display = manageDPISettings();
    const int width = display.scale(original.GetWidth());
    const int height = display.scale(original.GetHeight());
    const bool isScaled = display.getScaleFactor() != 100;
    // Unscaled, the handle moves out of the caller's CImage, which must not be used as a bitmap
    // afterwards. Scaled, the resource is loaded again at the new size.
    if (original.GetBPP() == 32)
        return isScaled ? LoadImageW(module, id, IMAGE_BITMAP, width, height, LR_CREATEDIBSECTION)
                        : original.Detach();
    // Other depths are loaded a second time, as a bitmap that suits the display. Without the
    // Detach below, the handle would be deleted on return.
    CBitmap bitmap(LoadBitmapW(module, id));
    return isScaled
               ? PreviewUtil::resizeBitmap(bitmap.GetSafeHandle(), width, height, 32, /*keepAspect=*/true)
               : bitmap.Detach();
}

} // namespace

// The codec is found by testing the content, which takes a file.
void ARasterImage::internalOpen() {
    if (isPasted()) {
        const CSingleLock lock(&m_lods.lock, /*lockNow=*/true); // another thread may draw it
        // The pixels come first because updating them may set m_saveOpaque, which decides between
        // 24 and 32 bits. An image that exists already is kept.
        succeeds([this] {
            updateImagePixels();
            if (!m_image)
                m_image = imageOver(m_imagePixels, {m_width, m_height}, /*bitsUsed=*/m_saveOpaque ? 24 : 32);
            return true;
        });
        return;
    }
    // If the bitmap was painted on, the stored bytes are out of date. They are renewed before
    // being decoded, or the image would show the picture as it was before.
    if (surfaceOf(this)) updateStored();
    if (m_compressedImage.size() == 0) return;
    Owner<Pictor::Image> image = openedBy([this] {
        const TemporaryFile file;
        file.write(m_compressedImage);
        return decodeFile(file.path(), PartialPicture::Keep, nullptr,
                          nullptr); // the model has nothing better
    });
    if (image) setImage(std::move(image));
}

// Copies the bitmap only if its fingerprint has changed since the last copy. A lent bitmap without
// pixels yields m_imageFingerprint itself, so the method returns before it dereferences the
// surface.
void ARasterImage::updateImagePixels() {
    const std::size_t fingerprint = fingerprintOfBitmap();
    if (fingerprint == m_imageFingerprint) return;
    const Surface& bitmap = *bitmapPixels();
    const bool isPainted = fingerprint != unpainted && fingerprint != m_alphaFingerprint;
    // A painted bitmap with no alpha left counts as opaque. This method sets the flag but does not
    // clear it, so the answer holds for later copies too.
    if (isPainted && !hasAlpha(bitmap)) m_saveOpaque = true; // all over
    copyToImagePixels(bitmap, isPainted && m_saveOpaque ? alphaMask : 0);
    // Recorded last, so that a copy cut short by an exception is made again at the next call.
    m_imageFingerprint = fingerprint;
}

// Packs the rows from the top without gaps: with a width of 100, row 3 starts at element 300.
void ARasterImage::copyToImagePixels(const Surface& bitmap, std::uint32_t leastAlpha) {
    const auto width = std::size_t(bitmap.width);
    m_imagePixels.resize(width * std::size_t(bitmap.height));
    for (int y = 0; y < bitmap.height; ++y)
        readRedFirst(bitmap, y, leastAlpha, std::span(m_imagePixels).subspan(std::size_t(y) * width, width));
}

// The path is checked first to give a missing file its own warning. A damaged picture is refused
// here, while internalOpen keeps what it can of the stored one.
bool ARasterImage::openImage(const AString& path, double* dpiX, double* dpiY) {
    return isThere(path) &&
           setOpenedImage(openedBy([&] { return decodeFile(path, PartialPicture::Refuse, dpiX, dpiY); }));
}

// The caller has to name the format, as the content is not tested for it. Null data returns false
// without a warning, a format without a codec with one.
bool ARasterImage::readImageFromBuffer(const unsigned char* data, unsigned size, ImageFileFormat format,
                                       double* dpiX, double* dpiY) {
    if (!data) return false;
    const std::optional<Pictor::CodecKind> kind = codecKindOf(format);
    if (!kind) return refuse("Invalid format for reading image from buffer.");
    const Pictor::ImageFormatCodec* const codec = Pictor::codecByKind(*kind);
    if (!codec) return refuse("Cannot get codec.");
    return setOpenedImage(openedBy([&] {
        // The stream lives only as long as this lambda, which is enough because decode returns an
        // image that no longer needs its source.
        Pictor::MemoryStream stream({data, data + size});
        return decode(Pictor::FileReadDescriptor(&stream, codec), PartialPicture::Refuse, dpiX, dpiY);
    }));
}

void ARasterImage::openBitmap(const AString& path) {
    if (!isThere(path)) return;
    CImage image;
    if (image.Load(path.astr()) != S_OK) return dbgWarn("Can't load bitmap from file");
    // Detach gives the handle away, since the CImage would otherwise delete the bitmap at the end
    // of this method. The alpha is looked for afterwards, in the bitmap now held.
    setBitmap(makeOwner<CBitmap>(image.Detach()));
    detectAlpha();
}

bool ARasterImage::load(HINSTANCE module, UINT resourceId) {
    // Loaded at its own size first, to learn the dimensions and depth that loadScaled needs. If
    // this load or the next one fails, the handle is null and the one test below catches both.
    CImage original(LoadImageW(module, resourceId, IMAGE_BITMAP, 0, 0, LR_CREATEDIBSECTION));
    auto bitmap = makeOwner<CBitmap>(original.IsNull() ? nullptr : loadScaled(module, resourceId, original));
    if (!bitmap->m_hObject) return refuse("Can't load bitmap from resources");
    setBitmap(std::move(bitmap));
    return true;
}

// These two belong to lower rooms, which know the image only by name.

bool ResourceSelector::loadImage(const ResourceId& id, ARasterImage* image) {
    const ResourceSelector selector(id);
    // A null image returns false before the resource is looked for.
    return image && image->load(selector.findResource(RT_BITMAP), WORD(selector.getRawId()));
}

bool CoreId::loadCoreImage(ARasterImage* image) const {
    return ResourceSelector::loadImage(getCoreResourceId(), image);
}
