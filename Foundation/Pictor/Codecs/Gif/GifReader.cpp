/*
 * Parses a GIF file up to the code data of its first image and then delivers that image as rows of
 * palette indexes. `read` walks the blocks in file order and leaves the size, palette, transparent
 * index, code width and data offset in the header. The row iterator keeps a reference to that
 * header, so the header must outlive it, and gives the decoder the file from the data offset on.
 * Rows of a plain image are decoded on demand, while an interlaced image is decoded whole by
 * `restart` and its rows are then looked up.
 */
#include "Pictor/Codecs/Gif/GifReader.h"

#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"
#include "Pictor/Session/Exceptions.h"

namespace Pictor {

using namespace Gif;

namespace {

[[noreturn]] void refuseFrame() {
    throw new FileDescriptorException("FileReadDescriptor::FileReadDescriptor",
                                      DescriptorFailure::InvalidFrame);
}

// The low bits hold the power of two less one: bits of 0 give 2 colors, bits of 1 give 4.
int colorCountOf(int flags) { return 2 << (flags & Flag::TableBitsMask); }

// Where an interlaced image has that row.
std::size_t storedRowOf(int y, int height) {
    // Counts the rows of the earlier passes, then adds the place within the row's own pass. With
    // 10 rows, row 6 follows two rows of the first pass (0, 8) and one of the second (4), and is
    // the second row of the third (2, 6), so the result is 2 + 1 + 1 = 4.
    int before = 0;
    for (const auto [firstRow, step] : passes) {
        if (y % step == firstRow) return std::size_t(before + y / step);
        before += (height - firstRow + step - 1) / step;
    }
    return 0; // every row belongs to a pass
}

} // namespace

FileTest GifHeader::read(const BoundedReader& file) {
    constexpr std::uint64_t screenFlagsOffset = 10;
    ByteCursor input(file, screenFlagsOffset);
    const int screenFlags = input.little<std::uint8_t>();
    input.skip(2); // background, aspect ratio
    // Without any color table the indexes are levels of gray.
    for (int i = 0, count = colorCountOf(screenFlags); i < count; ++i)
        palette.insert(palette.end(), 3, std::uint8_t(i * 255 / (count - 1)));
    readColorTable(input, screenFlags);

    // Bytes that start neither an image nor an extension are passed over. A negative value means
    // the data has ended without an image.
    for (int byte = input.nextByte(); byte != imageSeparator; byte = input.nextByte()) {
        if (byte < 0) refuseFrame();
        if (byte == extensionIntroducer) readExtension(input);
    }
    input.skip(4); // left, top
    width = input.little<std::uint16_t>();
    height = input.little<std::uint16_t>();
    const int imageFlags = input.little<std::uint8_t>();
    isInterlaced = imageFlags & Flag::Interlaced;
    // A local table replaces the global one, and may change the number of entries.
    readColorTable(input, imageFlags);
    rootBits = input.little<std::uint8_t>();
    if (input.hasFailed() || rootBits >= mostCodeBits) refuseFrame();
    dataOffset = input.position();

    setModel(ModelKind::Palette);
    index = 1;
    fillValue.set(PixelType::Palette, std::uint8_t(255));
    return isPlausibleFor(input.bytesLeft(), mostPixelsPerByte) ? FileReadable : FileTruncated;
}

void GifHeader::readColorTable(ByteCursor& input, int flags) {
    if (!(flags & Flag::HasColorTable)) return;
    palette.resize(std::size_t(3 * colorCountOf(flags)));
    input.read(palette.size(), palette.data());
}

// Both branches arrive at a block's size byte: the label is compared by peeking at the size, which
// is consumed only on a match. The loop then skips blocks up to the empty one or the end of the
// data.
void GifHeader::readExtension(ByteCursor& input) {
    if (input.nextByte() == graphicControlLabel && input.peekByte() == graphicControlBytes) {
        input.skip(1);
        const int flags = input.little<std::uint8_t>();
        input.skip(2); // delay
        const auto transparent = input.little<std::uint8_t>();
        if (flags & hasTransparentIndex) transparentIndex = transparent;
    }
    for (int size = input.nextByte(); size > 0; size = input.nextByte()) input.skip(std::uint64_t(size));
}

void GifHeader::addProperties(FormatCodecPropertySetIterator& list) const {
    if (!transparentIndex) return;
    std::array<std::uint8_t, 256> alpha;
    alpha.fill(255);
    alpha[*transparentIndex] = 0;
    FormatCodecTransparency transparency(TransparencyKind::PaletteAlpha);
    transparency.setPaletteAlpha(alpha.data());
    list.add(named(transparency, {.name = 5104, .usage = PropertyUsage::Choice, .flagB = 1}));
}

GifRowIterator::GifRowIterator(const GifHeader& header, const BoundedReader& file)
    : SequentialRowIterator(header), m_header(header),
      m_decoder(file.slice(header.dataOffset, file.size()), header.rootBits) {}

bool GifRowIterator::restart() {
    m_decoder.startImage();
    if (!m_header.isInterlaced) return true;
    const std::uint64_t pixels = imageBytes(width(), height(), 1);
    m_storedRows = allocatePixels(pixels);
    m_storedPixels = m_storedRows ? m_decoder.decode(m_storedRows.get(), pixels) : 0;
    // A failed allocation also ends up here, with no stored pixels; reading goes on either way.
    if (m_storedPixels < pixels) noteFlaw();
    return true;
}

void GifRowIterator::end() {
    m_storedRows.reset();
    m_storedPixels = 0;
}

bool GifRowIterator::decodeRow(int y, std::uint8_t* pixels) {
    const auto count = std::size_t(width());
    if (!m_header.isInterlaced) return m_decoder.decode(pixels, count) == count;
    // With 2 x 3 pixels of which three were decoded, row 2 is stored second: it starts at 2 and
    // gets one pixel. Row 1 starts at 4 and gets none.
    const std::size_t first = storedRowOf(y, height()) * count;
    if (first < m_storedPixels)
        std::copy_n(&m_storedRows[first], std::min(count, m_storedPixels - first), pixels);
    return true;
}

} // namespace Pictor
