#include "Pictor/Codecs/Png/PngReader.h"

#include "Pictor/Codecs/BoundedReader.h"
#include "Pictor/Codecs/Png/PngProperties.h"
#include "Pictor/Codecs/Png/PngRows.h"
#include "Pictor/Pixels/DataModel.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <cstdlib>
#include <png.h>
#include <string>

namespace Pictor {

namespace {

// The exception goes right through libpng to the codec, in place of libpng's own long jump.
[[noreturn]] void pngCorruptFileError(png_structp, png_const_charp reason) {
    const std::string message = std::string("Corrupt image file: ") + (reason ? reason : "");
    throw new FormatCodecException(message.c_str(), 8);
}

void pngIgnoreWarning(png_structp, png_const_charp) {}

void pngStreamRead(png_structp png, png_bytep bytes, std::size_t count) {
    int delivered = 0;
    static_cast<DataStreamInterface*>(png_get_io_ptr(png))->read(int(count), bytes, delivered);
    if (delivered != int(count)) png_error(png, "Read Error"); // or libpng would go on reading for ever
}

// libpng takes as much memory as the length of a chunk says before it reads the first byte. Nothing sound is
// longer than the longest row.
png_voidp pngAllocate(png_structp, png_alloc_size_t bytes) {
    constexpr png_alloc_size_t longestRow = 8 * (maxImageSide + 128);
    return bytes <= longestRow ? std::malloc(bytes) : nullptr;
}

void pngFree(png_structp, png_voidp block) { std::free(block); }

// What the compression of the format can do at best.
constexpr std::uint64_t bestCompression = 1032;

} // namespace

PngReader::PngReader(std::shared_ptr<DataStreamInterface> stream) : m_stream(std::move(stream)) {
    m_png = png_create_read_struct_2(PNG_LIBPNG_VER_STRING, nullptr, pngCorruptFileError, pngIgnoreWarning,
                                     nullptr, pngAllocate, pngFree);
    m_info = m_png ? png_create_info_struct(m_png) : nullptr;
    try {
        if (!m_info || !m_stream) pngCorruptFileError(nullptr, "Cannot open");
        readInfo();
    } catch (...) {
        png_destroy_read_struct(&m_png, &m_info, nullptr);
        throw;
    }
}

PngReader::~PngReader() { png_destroy_read_struct(&m_png, &m_info, nullptr); }

void PngReader::readInfo() {
    png_set_read_fn(m_png, m_stream.get(), pngStreamRead);
    png_set_user_limits(m_png, maxImageSide, maxImageSide);
    // What texts may unpack to, and how many of them.
    png_set_chunk_malloc_max(m_png, 8 << 20);
    png_set_chunk_cache_max(m_png, 128);
    png_read_info(m_png, m_info);
    const auto seekable = std::dynamic_pointer_cast<SeekableDataStreamInterface>(m_stream);
    if (!seekable) return;
    const std::uint64_t storedBytes =
        png_get_image_height(m_png, m_info) * std::uint64_t(png_get_rowbytes(m_png, m_info));
    const std::int64_t position = seekable->seek(0, SeekOrigin::Current);
    const std::uint64_t fileBytes = BoundedReader(*seekable).size();
    seekable->seek(position, SeekOrigin::Start);
    if (storedBytes / bestCompression > fileBytes) png_error(m_png, "Not enough image data");
}

PngReadFile::PngReadFile(const ImageFormatCodec& codec, const ReadSource& source)
    : ReadFileBase(codec, source) {
    try {
        m_header = std::make_shared<PngReader>(source.open());
    } catch (FormatCodecException* exception) {
        delete exception; // no frame
    }
}

PngReadFile::~PngReadFile() {
    if (m_source.stream()) m_source.stream()->close();
}

std::unique_ptr<ReadImageFileFrameInterface> PngReadFile::frame(int index) {
    if (index != 0 || !m_header) return nullptr;
    return std::make_unique<PngReadFileFrame0>(m_source, m_header);
}

PngReadFileFrame0::PngReadFileFrame0(const ReadSource& source, std::shared_ptr<const PngReader> header)
    : m_source(source), m_header(std::move(header)) {
    png_structp const png = m_header->png();
    png_infop const info = m_header->info();
    m_width = int(png_get_image_width(png, info));
    m_height = int(png_get_image_height(png, info));
    m_isInterlaced = png_get_interlace_type(png, info) != PNG_INTERLACE_NONE;
    const int colorType = png_get_color_type(png, info);
    const int bitDepth = png_get_bit_depth(png, info);

    switch (colorType) {
    case PNG_COLOR_TYPE_GRAY:
        m_modelKind = bitDepth == 1 ? ModelKind::Bitonal : ModelKind::Gray;
        m_bitsPerPixel = bitDepth == 1 ? 1 : 8;
        std::fill_n(&m_palette[3], 3, 255); // a bit is black or white
        break;
    case PNG_COLOR_TYPE_PALETTE: {
        m_modelKind = bitDepth == 1 ? ModelKind::Bitonal : ModelKind::Palette;
        m_bitsPerPixel = std::uint32_t(bitDepth);
        png_colorp colors = nullptr;
        png_get_PLTE(png, info, &colors, &m_paletteSize);
        for (int i = 0; i < m_paletteSize; ++i) {
            const std::uint8_t entry[] = {colors[i].red, colors[i].green, colors[i].blue};
            std::copy_n(entry, 3, &m_palette[std::size_t(3 * i)]);
        }
        break;
    }
    default:
        m_modelKind = ModelKind::Rgb;
        m_bitsPerPixel = colorType & PNG_COLOR_MASK_ALPHA ? 32 : 24;
    }
    if (m_modelKind == ModelKind::Bitonal) {
        m_paletteSize = 2;
        m_isInverted =
            std::all_of(&m_palette[0], &m_palette[3], [](std::uint8_t channel) { return channel == 0; });
        if (m_isInverted) std::swap_ranges(&m_palette[0], &m_palette[3], &m_palette[3]);
    }
}

std::uint32_t PngReadFileFrame0::pixelSizeCode() const {
    return m_modelKind == ModelKind::Rgb       ? PixelSize::Bits32
           : m_modelKind == ModelKind::Bitonal ? PixelSize::Bits1
                                               : PixelSize::Bits8;
}

void PngReadFileFrame0::getPalette(int count, unsigned char* colors) const {
    std::copy_n(m_palette.data(), 3 * std::clamp(count, 0, m_paletteSize), colors);
}

std::unique_ptr<RowIteratorInterface> PngReadFileFrame0::createRowIterator() {
    const std::int64_t rowBytes = (std::int64_t(m_width) * pixelSizeToBits(pixelSizeCode()) + 7) / 8;
    // An interlaced image is decoded whole.
    constexpr std::int64_t maxInterlacedBytes = 1LL << 32;
    if (m_isInterlaced && rowBytes * m_height > maxInterlacedBytes) return nullptr;
    return std::make_unique<PngRowIterator>(m_source, m_height, m_width, int(rowBytes), m_isInverted);
}

std::unique_ptr<FormatCodecPropertySetIterator> PngReadFileFrame0::properties() const {
    return pngFileProperties(*m_header, PngTexts::Listed);
}

std::unique_ptr<FormatCodecPropertyInterface> PngReadFileFrame0::property(const StringBuffer& name) const {
    return copyOf(pngFileProperties(*m_header, PngTexts::ByKeyword)->findByName(name));
}

} // namespace Pictor
