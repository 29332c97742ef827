/*
 * Writes bitonal, gray and palette images as a header, run-length rows and a trailer of colors.
 * The frame takes its settings one at a time; setters throw on values that cannot be written,
 * while isConsistent judges the combination. writeFrame then takes header and trailer from the
 * frame and streams the encoded rows between them. The order matters, because PcxHeader looks for
 * the colors at the very end of the file.
 */
#include "Pictor/Codecs/Pcx/PcxWriter.h"

#include "Pictor/Codecs/Framework/RowConversions.h"
#include "Pictor/Codecs/Pcx/PcxDensityProperty.h"
#include "Pictor/Codecs/Streams/ByteOrder.h"
#include "Pictor/Session/Exceptions.h"

namespace Pictor {

using namespace Pcx;

namespace {

constexpr std::uint8_t blackAndWhite[] = {0, 0, 0, 255, 255, 255};

// All setters refuse with the same text.
[[noreturn]] void refuse(CodecFailure failure) {
    throw new FormatCodecException("Invalid Bits Per Pixel", failure);
}

// Gives each missing entry the gray of its index.
void completePalette(std::vector<std::uint8_t>& colors) {
    while (colors.size() < trailerColorBytes) colors.push_back(std::uint8_t(colors.size() / 3));
}

// Runs stay within the line. A single byte is marked only from 0xC0 on, where it would otherwise
// read as a count: 64 fives become 0xFF 5 5, and a lone 200 becomes 0xC1 200. A line of such lone
// bytes doubles in size.
void encodeLine(const std::uint8_t* line, std::size_t count, std::vector<std::uint8_t>& code) {
    code.clear();
    for (const std::uint8_t* const end = line + count; line != end;) {
        int length = 1;
        while (length < longestRun && line + length != end && line[length] == *line) ++length;
        if (length > 1 || *line >= runMark) code.push_back(std::uint8_t(runMark + length));
        code.push_back(*line);
        line += length;
    }
}

} // namespace

PcxWriteFileFrame::PcxWriteFileFrame() { completePalette(m_palette); }

void PcxWriteFileFrame::setSize(int height, int width) {
    if (std::min(height, width) < 1 || std::max(height, width) > longestWrittenSide)
        refuse(CodecFailure::InvalidSize);
    WriteFrameBase::setSize(height, width);
}

// Bitonal overrides an earlier depth of 8, but gray and palette refuse an earlier depth of 1.
void PcxWriteFileFrame::setModelKind(ModelKind kind) {
    m_modelKind = kind;
    if (kind == ModelKind::Bitonal) {
        m_bitsPerPixel = 1;
        m_palette.assign(std::begin(blackAndWhite), std::end(blackAndWhite));
        return;
    }
    if (kind != ModelKind::Palette && kind != ModelKind::Gray) refuse(CodecFailure::InvalidParameter);
    if (m_bitsPerPixel == 1) refuse(CodecFailure::InvalidBitsPerPixel);
    m_bitsPerPixel = 8;
}

void PcxWriteFileFrame::setBitsPerPixel(int bits) {
    // Plain leaves both depths open; bitonal, gray and palette each admit only their own.
    const bool takesOne = m_modelKind == ModelKind::Plain || m_modelKind == ModelKind::Bitonal;
    const bool takesEight = m_modelKind == ModelKind::Plain || m_modelKind == ModelKind::Palette ||
                            m_modelKind == ModelKind::Gray;
    if (!(bits == 1 && takesOne) && !(bits == 8 && takesEight)) refuse(CodecFailure::InvalidBitsPerPixel);
    m_bitsPerPixel = bits;
}

void PcxWriteFileFrame::setPaletteSize(int count) {
    if (count < 1 || count > 256) return;
    // A bitonal frame holds just 2 entries. Filling up first gives entries 2 to 255 the gray of
    // their index before the count is set.
    completePalette(m_palette);
    WriteFrameBase::setPaletteSize(count);
}

void PcxWriteFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    list.add(PcxDensityProperty(m_dpiX, m_dpiY));
}

bool PcxWriteFileFrame::setProperty(const FormatCodecPropertyInterface& property) {
    const auto* const density = dynamic_cast<const PcxDensityProperty*>(&property);
    if (!density) return WriteFrameBase::setProperty(property);
    density->getDpi(m_dpiX, m_dpiY);
    return true;
}

void PcxWriteFileFrame::resetProperties() {
    WriteFrameBase::resetProperties();
    m_dpiX = m_dpiY = 0;
}

// Gray passes with any palette size, since only palette images depend on a full set of entries.
bool PcxWriteFileFrame::isConsistent() const {
    if (m_modelKind == ModelKind::Bitonal) return paletteSize() == 2;
    return m_bitsPerPixel == 8 &&
           (m_modelKind == ModelKind::Gray || (m_modelKind == ModelKind::Palette && paletteSize() == 256));
}

std::array<std::uint8_t, headerBytes> PcxWriteFileFrame::header() const {
    // What is not set below stays zero: first column and row, header colors and palette kind.
    // PcxHeader therefore sees two equal colors in a bitonal file and takes them as black and
    // white, and it knows a gray file by the ramp in the trailer, not by a mark.
    std::array<std::uint8_t, headerBytes> bytes = {};
    bytes[Field::Manufacturer] = manufacturer;
    bytes[Field::Version] = versionWithTrailer;
    putLittleEndian<Encoding>(&bytes[Field::Encoding], Encoding::RunLength);
    bytes[Field::PlaneBits] = std::uint8_t(m_bitsPerPixel);
    putLittleEndian<std::uint16_t>(&bytes[Field::MaxX], std::uint16_t(m_width - 1));
    putLittleEndian<std::uint16_t>(&bytes[Field::MaxY], std::uint16_t(m_height - 1));
    putLittleEndian<std::uint16_t>(&bytes[Field::DpiX], m_dpiX);
    putLittleEndian<std::uint16_t>(&bytes[Field::DpiY], m_dpiY);
    bytes[Field::Planes] = 1;
    putLittleEndian<std::uint16_t>(&bytes[Field::LineBytes], std::uint16_t(lineBytes()));
    return bytes;
}

// Bitonal files have it too. Their bits are complemented, so their colors are those of the stored bits.
std::vector<std::uint8_t> PcxWriteFileFrame::trailer() const {
    std::vector<std::uint8_t> bytes = m_palette;
    // Copying does not grow the vector, so this relies on the 2 entries that isConsistent demands.
    if (m_modelKind == ModelKind::Bitonal) std::ranges::copy(blackAndWhite, bytes.begin());
    completePalette(bytes);
    // Goes in last, because completePalette derives each index from the size so far. The result is
    // 1 + 768 bytes.
    bytes.insert(bytes.begin(), trailerMarker);
    return bytes;
}

std::unique_ptr<WriteFrameBase> PcxWriteFile::makeFrame() { return std::make_unique<PcxWriteFileFrame>(); }

int PcxWriteFile::writeFrame(WriteImageFileFrameInterface* anyFrame, RowIteratorInterface* rows) {
    const auto& frame = checkedFrame<PcxWriteFileFrame>(anyFrame, rows, "PCX");
    const std::unique_ptr<WriteTarget> target = openTarget();
    if (!target->isOpen()) return 0;

    target->write(headerBytes, frame.header().data());
    std::vector<std::uint8_t> code;
    const bool isWhole = writeRows(*rows, [&](int, std::uint8_t* row) {
        // Changes the caller's row in place. On reading, PcxHeader finds such a file inverted and
        // the row iterator complements the bits back.
        if (frame.modelKind() == ModelKind::Bitonal) complementBits(row, frame.lineBytes());
        encodeLine(row, frame.lineBytes(), code);
        target->write(code.size(), code.data());
    });
    // When rows are missing, the target gets neither trailer nor finish, and the result is 0 as
    // for a target that did not open.
    if (!isWhole) return 0;
    const std::vector<std::uint8_t> trailer = frame.trailer();
    target->write(trailer.size(), trailer.data());
    target->finish();
    return frameWritten(frame);
}

} // namespace Pictor
