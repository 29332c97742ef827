/*
 * Reads a PNG file through libpng up to its pixels and offers it as a file of at most one frame.
 * PngReader owns the libpng structures and bounds the memory they may take. What libpng reports as
 * an error is thrown as a FormatCodecException pointer, which PngReadFile turns into a file
 * without frames. The frame shares that header for its description and properties, but a row
 * iterator gets only the source and opens a PngReader of its own.
 */
#include "Pictor/Codecs/Png/PngReader.h"

#include "Pictor/Codecs/Png/PngProperties.h"
#include "Pictor/Codecs/Png/PngRows.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Pixels/DataModel.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <cstdlib>
#include <png.h>
#include <span>
#include <string>

namespace Pictor {

namespace {

// The exception goes right through libpng to the codec, in place of libpng's own long jump.
[[noreturn]] void pngCorruptFileError(png_structp, png_const_charp reason) {
    const std::string message = std::string("Corrupt image file: ") + (reason ? reason : "");
    throw new FormatCodecException(message.c_str(), CodecFailure::CorruptFile);
}

void pngIgnoreWarning(png_structp, png_const_charp) {}

void pngStreamRead(png_structp png, png_bytep bytes, std::size_t count) {
    if (!static_cast<ByteCursor*>(png_get_io_ptr(png))->read(count, bytes)) png_error(png, "Read Error");
}

// libpng takes as much memory as the length of a chunk says before it reads the first byte. Nothing sound is
// longer than the longest row.
constexpr std::uint64_t longestRow = 8 * (maxImageSide + 128);

// What libpng may take for everything before the pixels, one after the other. It makes two blocks for each
// text.
constexpr std::uint64_t mostInfoBytes = 32 << 20;

void pngFree(png_structp, png_voidp block) { std::free(block); }

// What the compression of the format can do at best.
constexpr std::uint64_t bestCompression = 1032;

// The description has to match what PngRowIterator::chooseTransformations() makes of the rows,
// since restart() compares the row sizes. So gray of 2, 4 or 16 bits is given as 8 bits, and gray
// with alpha as 32-bit RGB. A palette keeps its stored depth here.
FrameDescription describe(const PngReader& header) {
    png_structp const png = header.png();
    png_infop const info = header.info();
    FrameDescription frame{.width = int(png_get_image_width(png, info)),
                           .height = int(png_get_image_height(png, info))};
    const int colorType = png_get_color_type(png, info);
    const int bitDepth = png_get_bit_depth(png, info);
    const bool hasPalette = colorType == PNG_COLOR_TYPE_PALETTE;
    if (!hasPalette && colorType != PNG_COLOR_TYPE_GRAY) {
        frame.setModel(ModelKind::Rgb);
        frame.bitsPerPixel = colorType & PNG_COLOR_MASK_ALPHA ? 32 : 24;
        return frame;
    }
    png_colorp colors = nullptr;
    int count = 0;
    if (hasPalette) png_get_PLTE(png, info, &colors, &count);
    for (const png_color& color : std::span(colors, std::size_t(count)))
        frame.palette.insert(frame.palette.end(), {color.red, color.green, color.blue});
    if (bitDepth == 1) {
        frame.setModel(ModelKind::Bitonal);
        if (!hasPalette) frame.palette = {0, 0, 0, 255, 255, 255};
        // A single entry is filled up with black and entries past the second are cut, so a bitonal
        // frame has six palette bytes.
        frame.palette.resize(2 * 3);
    } else {
        frame.setModel(hasPalette ? ModelKind::Palette : ModelKind::Gray);
        frame.bitsPerPixel = hasPalette ? std::uint32_t(bitDepth) : 8;
    }
    return frame;
}

} // namespace

PngReader::PngReader(BoundedReader file, Texts texts)
    : m_input(std::move(file)), m_bytesAllowed(mostInfoBytes) {
    // `allocate` gets `this` back through png_get_mem_ptr, already during this call. It uses
    // m_bytesAllowed, which is therefore set in the initializer list.
    m_png = png_create_read_struct_2(PNG_LIBPNG_VER_STRING, nullptr, pngCorruptFileError, pngIgnoreWarning,
                                     this, allocate, pngFree);
    m_info = m_png ? png_create_info_struct(m_png) : nullptr;
    try {
        if (!m_info || !m_input.file().isOpen()) pngCorruptFileError(nullptr, "Cannot open");
        readInfo(texts);
    } catch (...) {
        // The destructor does not run for an object whose constructor throws, so the structures
        // are freed here.
        png_destroy_read_struct(&m_png, &m_info, nullptr);
        throw;
    }
}

PngReader::~PngReader() { png_destroy_read_struct(&m_png, &m_info, nullptr); }

void* PngReader::allocate(png_structp png, std::size_t bytes) {
    auto& self = *static_cast<PngReader*>(png_get_mem_ptr(png));
    // Freed blocks are not credited, so the allowance bounds the sum of the requests, not what is
    // held at once. After readInfo() lifts it, longestRow still limits a single block.
    if (bytes > std::min(self.m_bytesAllowed, longestRow)) return nullptr;
    self.m_bytesAllowed -= bytes;
    return std::malloc(bytes);
}

void PngReader::readInfo(Texts texts) {
    png_set_read_fn(m_png, &m_input, pngStreamRead);
    png_set_user_limits(m_png, maxImageSide, maxImageSide);
    constexpr png_byte textChunks[] = "tEXt\0zTXt\0iTXt"; // with the zero behind each name
    if (texts == Texts::Skip) png_set_keep_unknown_chunks(m_png, PNG_HANDLE_CHUNK_NEVER, textChunks, 3);
    // What a text may unpack to, and how many of them.
    png_set_chunk_malloc_max(m_png, 8 << 20);
    png_set_chunk_cache_max(m_png, 128);
    png_read_info(m_png, m_info);
    m_bytesAllowed = UINT64_MAX;
    const std::uint64_t storedBytes =
        png_get_image_height(m_png, m_info) * std::uint64_t(png_get_rowbytes(m_png, m_info));
    // An image of 1000 by 1000 pixels with 3 bytes each stores 3,000,000 bytes. Divided by 1032
    // that is 2906, so a file of fewer bytes is refused.
    if (storedBytes / bestCompression > m_input.file().size()) png_error(m_png, "Not enough image data");
}

PngReadFile::PngReadFile(const ReadSource& source) : ReadFileBase(source) {
    try {
        m_header = std::make_shared<PngReader>(source.open(), PngReader::Texts::Read);
    } catch (FormatCodecException* exception) {
        const OwnedPictorException owned(exception); // no frame
    }
}

PngReadFile::~PngReadFile() {
    if (m_source.stream()) m_source.stream()->close();
}

std::unique_ptr<ReadImageFileFrameInterface> PngReadFile::frame(int index) {
    // The header is shared, so a frame can use it after this object is gone.
    if (index != 0 || !m_header) return nullptr;
    return std::make_unique<PngReadFileFrame0>(m_source, m_header);
}

// describe() reads the header before it is moved from, as the base is initialized ahead of
// m_header.
PngReadFileFrame0::PngReadFileFrame0(const ReadSource& source, std::shared_ptr<const PngReader> header)
    : ReadFrameBase(source, describe(*header)), m_header(std::move(header)) {
    // Other pairs of colors are delivered as they are stored.
    const std::vector<std::uint8_t>& colors = m_description.palette;
    // One-bit gray has the entries black and white, in this order. If putDarkerSecond() gives
    // true, the iterator complements the bits, and a stored 0 is delivered as 1.
    if (m_description.modelKind == ModelKind::Bitonal && colors[0] == 0 && colors[1] == 0 && colors[2] == 0)
        m_isInverted = m_description.putDarkerSecond();
}

std::unique_ptr<RowIteratorInterface> PngReadFileFrame0::createRowIterator() {
    const std::int64_t bytes =
        std::int64_t(m_description.rowBytes(m_description.width)) * m_description.height;
    // An interlaced image is decoded whole.
    constexpr std::int64_t maxInterlacedBytes = 1LL << 32;
    const bool isInterlaced = png_get_interlace_type(m_header->png(), m_header->info()) != PNG_INTERLACE_NONE;
    if (isInterlaced && bytes > maxInterlacedBytes) return nullptr;
    return std::make_unique<PngRowIterator>(m_description, m_source, m_isInverted);
}

void PngReadFileFrame0::addProperties(FormatCodecPropertySetIterator& list) const {
    pngFileProperties(list, *m_header, PngTexts::Listed);
}

std::unique_ptr<FormatCodecPropertyInterface> PngReadFileFrame0::property(const StringBuffer& name) const {
    FormatCodecPropertySetIterator list;
    // The lookup takes other texts than addProperties(): international ones are found by name
    // without being listed, and those of unknown keywords are left out. The list is local, so the
    // caller gets a copy.
    pngFileProperties(list, *m_header, PngTexts::ByKeyword);
    return copyOf(list.findByName(name));
}

} // namespace Pictor
