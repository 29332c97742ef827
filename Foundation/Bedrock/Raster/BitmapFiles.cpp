/*
 * Carries pictures between platform bitmaps and the imaging library, whose rows have red and blue
 * the other way round. Loading pulls decoded rows through filters for orientation and color model
 * into a new DIB section. Saving wraps a surface in a row provider, from which the image writer
 * pulls, whether its target is a file or memory.
 */
#include "Bedrock/Raster/BitmapFiles.h"

#include "Bedrock/Raster/ImageFiles.h"
#include "Pictor/Files/FileReadDescriptor.h"
#include "Pictor/Pipeline/Orient.h"
#include "Pictor/Pixels/ConversionFilter.h"
#include "Pictor/Pixels/DisplayFilters.h"
#include "Pictor/Rows/BitRuns.h"
#include "Platform/Files/FileReplacement.h"

using namespace Pictor;
using platform::exchangeRedAndBlue;
using platform::ImageEncoding;
using platform::Surface;

namespace Raster {

namespace {

// Encodings without a case here, such as Gif, are written as PNG.
ImageFileFormat formatOf(ImageEncoding encoding) {
    switch (encoding) {
    case ImageEncoding::Bmp:
        return ImageFileFormat::Bmp;
    case ImageEncoding::Jpeg:
        return ImageFileFormat::Jpeg;
    case ImageEncoding::Tiff:
        return ImageFileFormat::Tiff;
    default:
        return ImageFileFormat::Png;
    }
}

WriteOptions writeOptionsFor(const platform::ImageSaveOptions& options) {
    return {.format = formatOf(options.encoding),
            .jpegQuality = options.jpegQuality,
            .dpiX = options.dpiX,
            .dpiY = options.dpiY};
}

// Indices stay indices where the format has palettes.
std::unique_ptr<DataModel> modelFor(const Surface& pixels, const platform::ImageSaveOptions& options) {
    // JPEG has no palettes, so even indexed pixels become 24-bit colors.
    if (options.encoding == ImageEncoding::Jpeg) return RgbModel(24).clone();
    std::vector<std::uint32_t> colors;
    // Palette entries need the same exchange as pixels: 0x000000FF becomes 0xFFFF0000.
    for (const std::uint32_t entry : pixels.palette) colors.push_back(exchangeRedAndBlue(entry) | opaque);
    if (pixels.bitCount == 1) return BitonalModel(int(colors.size()), colors.data()).clone();
    if (pixels.bitCount == 8) return RgbPaletteModel(8, int(colors.size()), colors.data()).clone();
    return RgbModel(pixels.bitCount == 32 && options.hasAlpha ? 32 : 24).clone();
}

// Delivers the surface from the top down, each row once. The model chosen by `modelFor` decides
// whether a row is copied as indices or converted to words.
class BitmapRows final : public RowProviderInterface {
public:
    BitmapRows(const Surface& pixels, std::unique_ptr<DataModel> model)
        : m_pixels(pixels), m_model(std::move(model)) {}

    void nextRow(DataBuffer& row) override {
        const int y = m_next++;
        if (m_model->kind() != ModelKind::Rgb) {
            // Rounds up to whole bytes: 10 pixels of 1 bit take (10 + 7) / 8 = 2 bytes, of 8 bits
            // 10 bytes.
            std::memcpy(row.data(), m_pixels.row(y),
                        (std::size_t(m_pixels.width) * std::size_t(m_pixels.bitCount) + 7) / 8);
            // In that 2-byte row 6 bits belong to no pixel, and the bitmap may hold anything
            // there.
            if (m_pixels.bitCount == 1) clearTrailingBits(row.data(), std::size_t(m_pixels.width));
            return;
        }
        const std::span words(row.as<std::uint32_t>(), std::size_t(m_pixels.width));
        // A 24-bit model carries no alpha, so the top byte is filled; a 32-bit one keeps what the
        // surface has.
        const std::uint32_t alpha = m_model->bitsUsed() == 32 ? 0 : opaque;
        m_pixels.read(0, y, words);
        for (std::uint32_t& pixel : words) pixel = exchangeRedAndBlue(pixel) | alpha;
    }
    int rowsLeft() const override { return m_pixels.height - m_next; }
    Size2i size() const override { return {m_pixels.width, m_pixels.height}; }
    const DataModel* dataModel() const override { return m_model.get(); }

private:
    const Surface m_pixels;
    const std::unique_ptr<DataModel> m_model;
    int m_next = 0;
};

bool readInto(CBitmap& bitmap, const TCHAR* path) {
    const FileReadDescriptor file(specifierOf(path));
    RowProviderPtr rows = file.createRowProvider();
    if (!rows) return false;
    rows = withRedFirst(std::make_unique<ReorientFilter>(std::move(rows), file.orientation()));
    // Asked before the rows get the plain RGB model of the next line, which replaces the model
    // examined here.
    const int bitCount = needsKeyColorMapping(*rows->dataModel()) ? 32 : 24;
    rows = withModel(std::move(rows), RgbModel());

    // Taken from the reoriented rows, since a quarter turn swaps width and height.
    const auto [width, height] = rows->size();
    const BITMAPINFO info = platform::bitmapInfo(width, height, bitCount);
    if (!bitmap.Attach(CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, nullptr))) return false;
    DataBuffer row(int(rows->rowBytes()));
    const std::span words(row.as<std::uint32_t>(), std::size_t(width));
    for (int y = 0; y < height; ++y) {
        rows->nextRow(row);
        if (file.hasMetDamage()) return false; // a small file may claim a huge size
        // Works in place on one word per pixel, also when the section has only 24 bits; the next
        // pass refills the buffer.
        std::ranges::transform(words, words.begin(), exchangeRedAndBlue);
        bitmap.GetSafeHandle()->surface().write(0, y, words);
    }
    return true;
}

} // namespace

HBITMAP loadBitmapFile(const TCHAR* path) {
    CBitmap bitmap;
    // `Detach` gives the handle to the caller. After a failure `bitmap` keeps it, and its
    // destructor frees the partly filled section.
    return succeeds([&] { return readInto(bitmap, path); }) ? bitmap.Detach() : nullptr;
}

bool saveBitmapFile(const Surface& pixels, const TCHAR* path, const platform::ImageSaveOptions& options) {
    if (platform::refusesAsTooLong(path)) return false;
    return writeImageFile(std::make_unique<BitmapRows>(pixels, modelFor(pixels, options)), path,
                          writeOptionsFor(options));
}

Arr<char> encodeBitmap(const Surface& pixels, const platform::ImageSaveOptions& options) {
    // Differs from `saveBitmapFile` only in the target, and gives an empty array on failure.
    return encodeImage(std::make_unique<BitmapRows>(pixels, modelFor(pixels, options)),
                       writeOptionsFor(options));
}

} // namespace Raster
