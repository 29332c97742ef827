/*
 * Reads Radiance pictures: a text header first, then rows of four-byte pixels that become floats.
 * `HDRDataSet::read` checks the signature, goes through the header lines and notes where the
 * pixels start. The row iterator seeks to that offset on `restart`, and must then read the rows in
 * order, because a row's length is known only after it is decoded. Each row is unpacked into
 * `m_stored` by one of two codings and converted from there.
 */
#include "Pictor/Codecs/Hdr/HdrReader.h"

#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"
#include "Pictor/Codecs/Streams/FieldText.h"

#include <array>
#include <cmath>

namespace Pictor {

namespace {

constexpr std::size_t longestLine = 511;
constexpr std::size_t storedPixelBytes = 4;
constexpr int runFlag = 128;
constexpr int widestRowWithRuns = 32767;
// The densest run spends two bytes on 127 values of one component, so 8 bytes can hold 127 pixels,
// about 15.9 per byte.
constexpr double mostPixelsPerByte = 127 / (2.0 * storedPixelBytes); // runs of all four components

// A row of one color may be a pixel and two markers that repeat it. Writers leave wider rows as they are.
bool canBeOneColor(const FrameDescription& picture, std::uint64_t dataBytes) {
    // Two markers suffice for the widest row allowed here: they repeat a pixel up to 255 + 255 *
    // 256 = 65535 times. The fixed limit keeps a tiny file from claiming a picture of any size.
    constexpr std::uint64_t mostPixelsOfOneColor = 1 << 28;
    return picture.width <= widestRowWithRuns &&
           dataBytes / (3 * storedPixelBytes) >= std::uint64_t(picture.height) &&
           imageBytes(picture.width, picture.height, 1) <= mostPixelsOfOneColor;
}

// Returns nothing for a line that is too long or has no end.
std::optional<std::string> nextLine(ByteCursor& input) {
    std::string line;
    for (int byte = input.nextByte(); byte != '\n'; byte = input.nextByte()) {
        // A line of 511 bytes passes if the line feed comes next; one more byte makes it too long.
        if (byte < 0 || line.size() == longestLine) return {};
        line += char(byte);
    }
    return line;
}

// Returns 0 unless the axis and a valid number of pixels are there.
int takeSide(std::string_view& text, char direction, char axis) {
    // Consumes what it reads from `text`, so that a second call goes on behind the first side.
    if (!takeCharacter(text, direction) || !takeCharacter(text, axis)) return 0;
    const std::int64_t side = takeInteger(text).value_or(0);
    return side >= 1 && side <= maxImageSide ? int(side) : 0;
}

std::array<float, 4> rgbeToFloat(const std::uint8_t* stored) {
    // The exponent is biased by 128, and 8 more bits turn the mantissa into a fraction. Adding 0.5
    // takes the middle of a mantissa's step: mantissa 128 with exponent 129 gives 128.5 / 128 =
    // 1.00390625.
    static const auto scales = [] {
        std::array<double, 256> table = {}; // exponent 0 is black
        for (int exponent = 1; exponent < 256; ++exponent) table[exponent] = std::ldexp(1.0, exponent - 136);
        return table;
    }();
    const auto valueOf = [&](int channel) { return float((stored[channel] + 0.5) * scales[stored[3]]); };
    return {valueOf(0), valueOf(1), valueOf(2), 1};
}

} // namespace

FileTest HDRDataSet::read(const BoundedReader& file) {
    if (file.readText(0, 2) != "#?") return FileOfOtherFormat;
    ByteCursor input(file);
    if (!readHeader(input)) return FileEncodingUnsupported;
    dataOffset = input.position();
    setModel(ModelKind::Rgb32f);
    sideCars.reset();
    const bool isPlausible =
        isPlausibleFor(input.bytesLeft(), mostPixelsPerByte) || canBeOneColor(*this, input.bytesLeft());
    return isPlausible ? FileReadable : FileTruncated;
}

bool HDRDataSet::readHeader(ByteCursor& input) {
    constexpr std::string_view aspectKey = "PIXASPECT=";
    for (;;) {
        const std::optional<std::string> line = nextLine(input);
        if (!line || line->starts_with("FORMAT=32-bit_rle_xyze")) return false;
        // The line after the empty one must be the resolution. If it is missing, the empty text
        // yields sides of 0 and the header is refused.
        if (line->empty()) return readResolution(nextLine(input).value_or(""));
        if (line->starts_with(aspectKey)) pixelAspect = leadingInteger(line->substr(aspectKey.size()));
    }
}

bool HDRDataSet::readResolution(std::string_view line) {
    // The order of these calls is the order in the text: rows come first.
    height = takeSide(line, '-', 'Y');
    width = takeSide(line, '+', 'X');
    return hasValidSize();
}

void HDRDataSet::addProperties(FormatCodecPropertySetIterator& list) const {
    list.add(named(FormatCodecChannelOrderProperty(/*first=*/0, /*order=*/0), {.name = 29105}));
}

bool HDRRowIterator::restart() {
    m_stored.resize(std::size_t(width()) * storedPixelBytes);
    return m_input.seek(m_dataOffset);
}

bool HDRRowIterator::decodeRow(int, std::uint8_t* pixels) {
    if (!readScanline()) return false;
    for (std::size_t at = 0; at < m_stored.size(); at += storedPixelBytes) {
        const std::array<float, 4> pixel = rgbeToFloat(&m_stored[at]);
        // Copied as bytes, since the target is a byte buffer with no promise of float alignment.
        std::memcpy(pixels, pixel.data(), sizeof pixel);
        pixels += sizeof pixel;
    }
    return true;
}

bool HDRRowIterator::readScanline() {
    const std::uint64_t start = m_input.position();
    std::uint8_t marker[storedPixelBytes];
    if (!m_input.read(sizeof marker, marker)) return false;
    // Without a valid marker, the four bytes just read are already the first pixel, so the cursor
    // goes back before the row is read as flat.
    if (width() < 8 || width() > widestRowWithRuns || marker[0] != 2 || marker[1] != 2 || marker[2] >= 128) {
        m_input.seek(start);
        return readFlatScanline();
    }
    for (std::size_t component = 0; component < storedPixelBytes; ++component)
        if (!readComponent(component)) return false;
    return true;
}

bool HDRRowIterator::readComponent(std::size_t component) {
    for (int x = 0; x < width();) {
        const int code = m_input.nextByte();
        const bool isRun = code > runFlag;
        const int end = x + (isRun ? code - runFlag : code);
        // Checked before anything is stored, so a run or a list of values cannot write past the
        // row. A count of 0 stores nothing and the next count follows.
        if (code < 0 || end > width()) return false;
        const int repeated = isRun ? m_input.nextByte() : 0;
        for (; x < end; ++x)
            m_stored[std::size_t(x) * storedPixelBytes + component] =
                std::uint8_t(isRun ? repeated : m_input.nextByte());
    }
    // Values missing at the end of the data were stored as if they had been read; this rejects the
    // row.
    return !m_input.hasFailed();
}

bool HDRRowIterator::readFlatScanline() {
    int shift = 0;
    for (std::size_t at = 0; at < m_stored.size();) {
        // A marker is read into the place of the next pixel and overwritten by the repeats. With a
        // count of 0, the next read overwrites it.
        std::uint8_t* const pixel = &m_stored[at];
        if (!m_input.read(storedPixelBytes, pixel)) return false;
        if (pixel[0] != 1 || pixel[1] != 1 || pixel[2] != 1) {
            at += storedPixelBytes;
            shift = 0;
            continue;
        }
        // Pixel, (1, 1, 1, 3), (1, 1, 1, 1) gives 1 + 3 + 256 = 260 pixels. The count is widened
        // to 64 bits before the shift, which stays at 32 or less, so the sum cannot overflow.
        const std::uint64_t end = at + (std::uint64_t(pixel[3]) << shift) * storedPixelBytes;
        // A marker at the start of a row has no pixel to repeat.
        if (at == 0 || end > m_stored.size()) return false;
        // Reads four bytes behind the write position, so each copied pixel is the source of the
        // next.
        for (; at < end; ++at) m_stored[at] = m_stored[at - storedPixelBytes];
        shift = std::min(shift + 8, 32); // no row is that long
    }
    return true;
}

} // namespace Pictor
