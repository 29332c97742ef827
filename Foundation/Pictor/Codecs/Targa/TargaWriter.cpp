/*
 * Writes one frame as a Targa file without run-length encoding. The setters admit only sizes,
 * depths and models that the format can hold, and `writeFrame` then puts out the header with its
 * map, the rows from the bottom up, and the tail with the footer. Each row's place is computed
 * from its number, which is why the target must be able to seek. The header, the row size and
 * `packRow` all rely on `pixelBytes`, so they must change together.
 */
#include "Pictor/Codecs/Targa/TargaWriter.h"

#include "Pictor/Codecs/Framework/RowConversions.h"
#include "Pictor/Codecs/Streams/ByteOrder.h"
#include "Pictor/Codecs/Targa/TargaFormat.h"
#include "Pictor/Codecs/Targa/TargaProperties.h"
#include "Pictor/Session/Exceptions.h"

namespace Pictor {

using namespace Targa;

namespace {

// A frame whose kind is not set yet takes the depths of all kinds.
void checkDepth(ModelKind kind, int bits, bool isRgbDepth) {
    // Gray with 24 bits is refused, and so is RGB with 8. While the kind is still Plain, both
    // depths pass.
    const bool fitsRgb = isRgbDepth && (kind == ModelKind::Rgb || kind == ModelKind::Plain);
    const bool fitsOther = bits == 8 && kind != ModelKind::Rgb;
    if (!fitsRgb && !fitsOther) throwCodecFailure(CodecFailure::InvalidBitsPerPixel);
}

} // namespace

void TargaWriteFileFrame::setSize(int height, int width) {
    // A side out of range is ignored without an error, and the previous value stays. Each side is
    // judged alone.
    if (height >= 1 && height <= longestWrittenSide) m_height = height;
    if (width >= 1 && width <= longestWrittenSide) m_width = width;
}

void TargaWriteFileFrame::setPaletteSize(int count) {
    if (count >= 1 && count <= mostMapEntries) WriteFrameBase::setPaletteSize(count);
}

void TargaWriteFileFrame::setModelKind(ModelKind kind) {
    if (kind != ModelKind::Rgb && kind != ModelKind::Palette && kind != ModelKind::Gray)
        throw new FormatCodecException("Invalid Color Model", CodecFailure::InvalidParameter);
    m_modelKind = kind;
}

void TargaWriteFileFrame::setPixelSizeBits(int bits) {
    // This is the depth of the pixels as handed in, where RGB takes 32 bits. `setBitsPerPixel`
    // sets the depth of the image and so admits 24 too.
    checkDepth(m_modelKind, bits, /*isRgbDepth=*/bits == 32);
    m_pixelSizeBits = bits;
}

void TargaWriteFileFrame::setBitsPerPixel(int bits) {
    checkDepth(m_modelKind, bits, /*isRgbDepth=*/bits == 24 || bits == 32);
    m_bitsPerPixel = bits;
}

void TargaWriteFileFrame::setPalette(const unsigned char* colors) {
    WriteFrameBase::setPalette(colors);
    // A palette turns a gray or still undecided frame into a palette one, but leaves RGB alone.
    if (m_modelKind != ModelKind::Rgb) m_modelKind = ModelKind::Palette;
}

void TargaWriteFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    if (wantsAlpha()) list.add(TargaTransparency());
}

bool TargaWriteFileFrame::accepts(const FormatCodecPropertyInterface& property) const {
    const auto* const transparency = dynamic_cast<const FormatCodecTransparency*>(&property);
    return wantsAlpha() && transparency && transparency->kind() == TransparencyKind::AlphaChannel;
}

std::size_t TargaWriteFileFrame::pixelBytes() const {
    if (m_modelKind != ModelKind::Rgb) return 1;
    return storesAlpha() ? 4 : 3;
}

std::vector<std::uint8_t> TargaWriteFileFrame::headerAndColorMap() const {
    // All bytes start as zero, and the fields not set below depend on that: no image id, no map,
    // and rows that run from the bottom up and from left to right.
    std::vector<std::uint8_t> bytes(headerBytes);
    const PixelKind kindWithoutMap = m_modelKind == ModelKind::Rgb ? PixelKind::TrueColor : PixelKind::Gray;
    const bool isMapped = m_modelKind == ModelKind::Palette;
    putLittleEndian<PixelKind>(&bytes[HeaderField::ImageType],
                               isMapped ? PixelKind::ColorMapped : kindWithoutMap);
    putLittleEndian<std::uint16_t>(&bytes[HeaderField::Width], std::uint16_t(m_width));
    putLittleEndian<std::uint16_t>(&bytes[HeaderField::Height], std::uint16_t(m_height));
    bytes[HeaderField::PixelBits] = std::uint8_t(8 * pixelBytes());
    if (storesAlpha()) bytes[HeaderField::Descriptor] = Descriptor::EightAlphaBits;
    if (!isMapped) return bytes;

    bytes[HeaderField::HasColorMap] = 1;
    // The map is stored with 256 entries whatever the size of the palette. The resize below fills
    // the missing ones with black, so head and map take 18 + 768 = 786 bytes.
    putLittleEndian<std::uint16_t>(&bytes[HeaderField::MapLength], mostMapEntries);
    bytes[HeaderField::MapEntryBits] = 24;
    // Steps by whole colors, and stores each as blue, green, red.
    for (auto color = m_palette.begin(); color != m_palette.end(); color += 3)
        bytes.insert(bytes.end(), {color[2], color[1], color[0]});
    bytes.resize(headerBytes + 3 * mostMapEntries);
    return bytes;
}

void TargaWriteFileFrame::packRow(const std::uint8_t* pixels, std::uint8_t* stored) const {
    const auto count = std::size_t(m_width);
    if (pixelBytes() == 3) return narrowFromRgba(pixels, StoredOrder::Bgr, count, stored);
    std::copy_n(pixels, count * pixelBytes(), stored);
    // The swap works in place on the copy, since the caller's row must stay as it is.
    if (pixelBytes() == 4) swapRedAndBlue(stored, count);
}

// The footer cannot point beyond 4 GB; the header tells of the alpha too.
std::vector<std::uint8_t> TargaWriteFileFrame::extensionAndFooter(std::uint64_t offset) const {
    // `offset` is where these bytes will start in the file, which is also where the extension
    // lies.
    const bool hasExtension = storesAlpha() && offset <= UINT32_MAX;
    std::vector<std::uint8_t> bytes((hasExtension ? extensionBytes : 0) + paddedFooterBytes);
    // Counted from the end, so it holds with and without an extension. Without one the offset
    // field stays 0, which stands for none.
    std::uint8_t* const footer = &bytes[bytes.size() - paddedFooterBytes];
    if (hasExtension) {
        putLittleEndian<std::uint16_t>(&bytes[ExtensionField::Size], extensionBytes);
        bytes[ExtensionField::VersionLetter] = ' ';
        bytes[ExtensionField::AlphaType] = multipliedAlphaType;
        putLittleEndian<std::uint32_t>(footer + FooterField::ExtensionOffset, std::uint32_t(offset));
    }
    std::ranges::copy(signature, footer + FooterField::Signature);
    footer[FooterField::Signature + signature.size()] = '.';
    return bytes;
}

std::unique_ptr<WriteFrameBase> TargaWriteFile::makeFrame() {
    return std::make_unique<TargaWriteFileFrame>();
}

int TargaWriteFile::writeFrame(WriteImageFileFrameInterface* anyFrame, RowIteratorInterface* rows) {
    const auto& frame = checkedFrame<TargaWriteFileFrame>(anyFrame, rows, "Targa");
    const std::unique_ptr<WriteTarget> target = openTarget();
    // On these early returns `target` is destroyed without `finish`, so a file it has made is
    // removed again.
    if (!target->isOpen() || !target->seekable()) return 0;

    const std::vector<std::uint8_t> head = frame.headerAndColorMap();
    target->write(head.size(), head.data());
    std::vector<std::uint8_t> stored(std::size_t(frame.width()) * frame.pixelBytes());
    // Widened to 64 bits, as the largest image exceeds 4 GB.
    const std::uint64_t rowsEnd = head.size() + stored.size() * std::uint64_t(frame.height());
    const bool isWhole = writeRows(*rows, [&](int y, const std::uint8_t* row) {
        frame.packRow(row, stored.data());
        // Row 0 is the top one and goes last. For 10 by 4 pixels of 3 bytes `rowsEnd` is 18 + 120
        // = 138, so row 0 starts at 108 and row 3 at 18.
        target->writeAt(std::int64_t(rowsEnd - stored.size() * std::uint64_t(y + 1)), stored.size(),
                        stored.data());
    });
    if (!isWhole) return 0;
    const std::vector<std::uint8_t> tail = frame.extensionAndFooter(rowsEnd);
    // Needs its offset, because the row written last need not be the last one in the file.
    target->writeAt(std::int64_t(rowsEnd), tail.size(), tail.data());
    // Only this marks the file as kept, and it throws if bytes were lost on the way, so the frame
    // is reported as written after it.
    target->finish();
    return frameWritten(frame);
}

} // namespace Pictor
