/*
 * Turns the 128 header bytes into a frame description, then decodes the rows one after another.
 * PcxHeader checks signature and layout, loads the palette and picks the model from depth and
 * colors. PcxRowIterator gathers each row plane by plane in a line buffer, converts it to pixels
 * and, where the header says so, complements bits or looks up gray levels. Rows must be decoded in
 * order from a restart, because the input position and an unfinished run carry over.
 */
#include "Pictor/Codecs/Pcx/PcxReader.h"

#include "Pictor/Codecs/Framework/RowConversions.h"
#include "Pictor/Codecs/Pcx/PcxDensityProperty.h"

namespace Pictor {

using namespace Pcx;

namespace {

// Leaves totals of 1, 2, 4, 8 or 24 bits a pixel; the model choice and the row conversions rely on
// that.
bool isReadableLayout(int planes, int planeBits) {
    if (planeBits == 1) return planes == 1 || planes == 2 || planes == 4 || planes == 8;
    if (planeBits == 8) return planes == 1 || planes == 3;
    return planeBits == 4 && planes == 1;
}

FileTest readHeaderBytes(const BoundedReader& file, std::uint8_t (&header)[headerBytes]) {
    if (!file.read(0, sizeof header, header) || header[Field::Manufacturer] != manufacturer)
        return FileOfOtherFormat;
    const int version = header[Field::Version];
    if (version != 0 && version != 2 && version != 3 && version != versionWithTrailer)
        return FileOfOtherFormat;
    return isReadableLayout(header[Field::Planes], header[Field::PlaneBits]) ? FileReadable
                                                                             : FileEncodingUnsupported;
}

} // namespace

FileTest PcxHeader::test(const BoundedReader& file) {
    std::uint8_t header[headerBytes];
    const FileTest result = readHeaderBytes(file, header);
    return result == FileReadable && header[Field::Planes] == 2 ? FileEncodingUnsupported : result;
}

FileTest PcxHeader::read(const BoundedReader& file) {
    std::uint8_t header[headerBytes];
    if (const FileTest result = readHeaderBytes(file, header); result != FileReadable) return result;
    encoding = Encoding(header[Field::Encoding]);
    if (encoding != Encoding::None && encoding != Encoding::RunLength) return FileEncodingUnsupported;

    const auto field = [&](std::size_t offset) { return littleEndian<std::uint16_t>(header + offset); };
    // The 16-bit fields are promoted to int, so a last column before the first gives zero or less
    // instead of wrapping: 5 to 2 gives -2.
    width = field(Field::MaxX) - field(Field::MinX) + 1;
    height = field(Field::MaxY) - field(Field::MinY) + 1;
    planes = header[Field::Planes];
    planeBits = header[Field::PlaneBits];
    lineBytes = field(Field::LineBytes);
    dpiX = field(Field::DpiX);
    dpiY = field(Field::DpiY);
    index = 1;
    sideCars = {.units = GroundUnits::Inch};
    if (dpiX > 0 && dpiY > 0) sideCars->pixelSize = {1.0 / dpiX, 1.0 / dpiY};

    const int bits = planes * planeBits;
    // The palette has to be loaded first, as both index models below are chosen from its colors.
    if (bits <= 8) readPalette(file, header);
    if (bits == 1) {
        setModel(ModelKind::Bitonal);
        isInverted = putDarkerSecond();
    } else if (bits <= 8) {
        chooseIndexModel(field(Field::PaletteKind) == grayPalette);
    } else {
        setModel(ModelKind::Rgb);
    }
    bitsPerPixel = std::uint32_t(bits);
    // A run turns two stored bytes into at most 63, or 31.5 for each. That is 252 pixels of 1 bit,
    // 31.5 of 8 bits or 10.5 of 24 bits.
    const double mostPixelsPerByte = longestRun / 2.0 * 8 / bits;
    return isPlausibleFor(file.size(), mostPixelsPerByte) ? FileReadable : FileTruncated;
}

// Entries that the file lacks are black.
void PcxHeader::readPalette(const BoundedReader& file, const std::uint8_t* header) {
    const int bits = planes * planeBits;
    palette.resize(std::size_t(3) << bits);
    // These colors are located from the end of the file, so no row has to be decoded to reach
    // them. Older versions with 8 bits get only the 16 header colors.
    if (bits == 8 && header[Field::Version] == versionWithTrailer) {
        if (file.size() > trailerColorBytes)
            file.readSome(file.size() - trailerColorBytes, trailerColorBytes, palette.data());
        return;
    }
    std::copy_n(header + Field::Colors, std::min(palette.size(), headerColorBytes), palette.data());
    // Many writers leave both colors of a bitonal image black, and mean black and white.
    if (bits == 1 && std::equal(&palette[0], &palette[3], &palette[3]))
        for (std::size_t channel = 3; channel < 6; ++channel) --palette[channel];
}

void PcxHeader::chooseIndexModel(bool isMarkedGray) {
    bool isRamp = true;
    for (std::size_t i = 0; i < palette.size(); ++i) isRamp &= palette[i] == i / 3;
    setModel(isMarkedGray || isRamp ? ModelKind::Gray : ModelKind::Palette);
    if (modelKind != ModelKind::Gray) return;
    const std::size_t count = palette.size() / 3;
    // Below 256 entries the index alone sets the level, spread over 0 to 255: with 4 bits 1
    // becomes 17, with 2 bits 85. Bitonal images do not come here, so count is at least 4 and the
    // divisor is not 0.
    for (std::size_t i = 0; i < count; ++i)
        grayLevels.push_back(count == 256 ? palette[3 * i] : std::uint8_t(i * 255 / (count - 1)));
}

void PcxHeader::addProperties(FormatCodecPropertySetIterator& list) const {
    if (dpiX > 0 && dpiY > 0) list.add(PcxDensityProperty(dpiX, dpiY));
}

// The header is held by reference and must outlive the iterator. Either size can be the larger, as
// LineBytes comes from the file while the pixel bytes follow from the width: 11 pixels of 1 bit
// need 2.
PcxRowIterator::PcxRowIterator(const PcxHeader& header, BoundedReader file)
    : SequentialRowIterator(header), m_header(header), m_input(std::move(file)),
      m_pixelBytes(std::size_t(header.width * header.planeBits + 7) / 8),
      m_lineRoom(std::max(m_pixelBytes, header.lineBytes)), m_lines(std::size_t(header.planes) * m_lineRoom) {
}

bool PcxRowIterator::restart() {
    // A run left over from an earlier pass would otherwise spill into the first row.
    m_runLeft = 0;
    if (m_header.lineBytes < m_pixelBytes) noteFlaw();
    return m_input.seek(headerBytes);
}

bool PcxRowIterator::decodeRow(int, std::uint8_t* pixels) {
    const bool isRgb = m_header.modelKind == ModelKind::Rgb;
    if (isRgb && m_runLeft > 0) { // in true color a run ends with its row
        m_runLeft = 0;
        noteFlaw();
    }
    // Bytes that the file lacks must end up as zeros, so they start as ones where the row is
    // complemented below.
    std::ranges::fill(m_lines, m_header.isInverted ? 0xFF : 0);
    bool isWhole = true;
    for (int plane = 0; plane < m_header.planes && isWhole; ++plane) isWhole = readEncodedLine(lineOf(plane));

    const auto count = std::size_t(width());
    if (isRgb)
        planesToRgba(lineOf(0), lineOf(1), lineOf(2), nullptr, count, pixels);
    else if (m_header.planes > 1)
        combinePlanes(pixels);
    else if (m_header.planeBits == 4)
        unpackSamples(lineOf(0), 4, 0, count, pixels);
    else
        std::copy_n(lineOf(0), m_pixelBytes, pixels);

    if (m_header.isInverted) complementBits(pixels, m_pixelBytes);
    if (m_header.modelKind == ModelKind::Gray)
        for (std::size_t x = 0; x < count; ++x) pixels[x] = m_header.grayLevels[pixels[x]];
    return isWhole;
}

// Returns false when the file ends within the pixels; it may end within the padding.
bool PcxRowIterator::readEncodedLine(std::uint8_t* line) {
    const std::size_t length = m_header.lineBytes;
    const std::size_t needed = std::min(length, m_pixelBytes);
    if (m_header.encoding == Encoding::None) return m_input.readSome(length, line) >= needed;
    for (std::size_t done = 0; done < length;) {
        // Repeats that do not fit stay in m_runLeft for the next call. With lines of 2 bytes, the
        // data 1, 0xC4, 7, 2 gives 1 7, then 7 7, then 7 2.
        if (m_runLeft > 0) {
            const std::size_t count = std::min(m_runLeft, length - done);
            std::fill_n(line + done, count, m_runByte);
            m_runLeft -= count;
            done += count;
            continue;
        }
        const int first = m_input.nextByte();
        // A negative value marks the end of the file. It is below runMark, so one check on the
        // next line covers an end before a count and an end after it.
        const int byte = first < runMark ? first : m_input.nextByte();
        if (byte < 0) return done >= needed;
        if (first < runMark) {
            line[done++] = std::uint8_t(byte);
        } else {
            // 0xC0 itself counts 0: its second byte is consumed and nothing is stored.
            m_runLeft = std::size_t(first - runMark);
            m_runByte = std::uint8_t(byte);
        }
    }
    return true;
}

// The pixels are zeros at first.
void PcxRowIterator::combinePlanes(std::uint8_t* pixels) {
    const int count = width();
    for (int plane = 0; plane < m_header.planes; ++plane) {
        const std::uint8_t* const line = lineOf(plane);
        // Planes of 0x80, 0x40, 0x20 and 0xA0 give the pixels 9, 2 and 12; the first has its bit
        // set in planes 0 and 3, so 1 + 8.
        for (int x = 0; x < count; ++x) pixels[x] |= std::uint8_t((line[x / 8] >> (7 - x % 8) & 1) << plane);
    }
}

} // namespace Pictor
