/*
 * Reads the header of a PSD file and decodes its composite image, which stores one whole plane
 * after another, raw or in run-length code. PsdDocument::read has to come first, as it finds the
 * size, the model and the offset of the composite. PsdRowIterator::restart then passes over the
 * planes once and keeps a reader at the start of each. decodeRow advances these readers side by
 * side and interleaves their samples into pixels, so rows come out in order from the top.
 */
#include "Pictor/Codecs/Psd/PsdReader.h"

#include "Pictor/Codecs/Framework/RowConversions.h"

namespace Pictor {

namespace {

constexpr std::uint32_t longestSide = 30000;
constexpr int sectionsBeforeComposite = 3;
constexpr double longestRun = 128; // bytes, for two in the file
constexpr int emptyRun = 128;      // some writers end each row with one

ModelKind kindOf(PsdColorMode mode, int channels, int depth) {
    // Other depths and channel counts stay Plain, as do modes other than gray and RGB, so the
    // decoder meets only samples of 1 or 2 bytes.
    if (channels < 1 || channels > 4 || (depth != 8 && depth != 16)) return ModelKind::Plain;
    if (mode == PsdColorMode::Gray) return ModelKind::Gray;
    return mode == PsdColorMode::Rgb && channels >= 3 ? ModelKind::Rgb : ModelKind::Plain;
}

} // namespace

FileTest PsdDocument::read(const BoundedReader& file) {
    ByteCursor input(file);
    if (input.text(4) != "8BPS" || input.big<std::uint16_t>() != 1) return FileOfOtherFormat;
    input.skip(6);
    channels = input.big<std::uint16_t>();
    const auto rows = input.big<std::uint32_t>();
    const auto columns = input.big<std::uint32_t>();
    const int depth = input.big<std::uint16_t>();
    const auto mode = input.big<PsdColorMode>();
    if (input.hasFailed()) return FileOfOtherFormat;
    // Checked before the casts below, so both sides fit an int.
    if (std::max(rows, columns) > longestSide) return FileEncodingUnsupported;

    width = int(columns);
    height = int(rows);
    sampleBytes = depth / 8;
    setModel(kindOf(mode, channels, depth));
    if (modelKind == ModelKind::Rgb) bitsPerPixel = 32;
    sideCars.reset();
    // Each section begins with its own length in 4 bytes, and the composite follows the third.
    for (int section = 0; section < sectionsBeforeComposite; ++section)
        input.skip(input.big<std::uint32_t>());
    compositeOffset = input.position();
    // Two bytes yield at most 128, so a byte in the file accounts for 64 samples' bytes: with 3
    // channels of 8 bits that is about 21 pixels. The lower bound of 1 avoids a division by zero
    // for depths below 8 or no channels.
    const double mostPixelsPerByte = longestRun / 2 / std::max(channels * sampleBytes, 1);
    return isPlausibleFor(input.bytesLeft(), mostPixelsPerByte) ? FileReadable : FileTruncated;
}

// A code below 128 is followed by code + 1 bytes, one above 128 by a byte that stands 257 - code times.
bool PsdPlane::startRun() {
    int code = m_input.nextByte();
    while (code == emptyRun) code = m_input.nextByte();
    // Code 2 announces 3 literal bytes; code 254 repeats the next byte 3 times.
    m_runLeft = std::uint64_t(code < 128 ? code + 1 : 257 - code);
    m_repeated.reset();
    if (code > 128) m_repeated = std::uint8_t(m_input.nextByte());
    return !m_input.hasFailed();
}

bool PsdPlane::read(std::uint64_t count, std::uint8_t* bytes) {
    // Raw data is treated as one literal run of the requested length, so startRun is never needed.
    if (m_compression == PsdCompression::Raw) m_runLeft = count;
    while (count > 0) {
        if (m_runLeft == 0 && !startRun()) return false;
        const std::uint64_t piece = std::min(count, m_runLeft);
        // Without a target the bytes are only passed over. A repeated run needs no input here,
        // since startRun has already read its byte. What is left of a run stays for the next call,
        // so runs may cross the ends of rows.
        if (!m_repeated && !(bytes ? m_input.read(piece, bytes) : m_input.skip(piece))) return false;
        if (m_repeated && bytes) std::fill_n(bytes, piece, *m_repeated);
        if (bytes) bytes += piece;
        count -= piece;
        m_runLeft -= piece;
    }
    return true;
}

void PsdPlane::endPlane() {
    // Literal bytes left over still stand in the file, while a repeated byte has been consumed.
    // Empty runs behind them belong to this plane too, and the next one starts after them.
    if (!m_repeated) m_input.skip(m_runLeft);
    m_runLeft = 0;
    if (m_compression != PsdCompression::RunLength) return;
    while (m_input.peekByte() == emptyRun) m_input.nextByte();
}

std::vector<std::uint64_t> PsdRowIterator::readPlaneSizes(ByteCursor& input) const {
    std::vector<std::uint64_t> sizes;
    for (int plane = 0; plane < m_document.channels && !input.hasFailed(); ++plane) {
        std::uint64_t& size = sizes.emplace_back(0);
        // The table comes before all plane data and holds a 2-byte length for each row of each
        // channel, so it is read for every channel, even those not decoded.
        for (int y = 0; y < height() && !input.hasFailed(); ++y) size += input.big<std::uint16_t>();
    }
    return sizes;
}

// Finds where each plane starts by passing over it, so that no plane has to be held in memory.
bool PsdRowIterator::restart() {
    ByteCursor input(m_file, m_document.compositeOffset);
    const auto compression = input.big<PsdCompression>();
    std::vector<std::uint64_t> statedSizes;
    if (compression == PsdCompression::RunLength) statedSizes = readPlaneSizes(input);
    if (input.hasFailed() || compression > PsdCompression::RunLength) return false;

    m_stored.resize(imageBytes(width(), 1, m_document.sampleBytes));
    m_planes.clear();
    PsdPlane next(std::move(input), compression);
    const int planes = m_document.modelKind == ModelKind::Gray ? 1 : m_document.channels;
    for (int plane = 0; plane < planes; ++plane) {
        // The copy stays at the start of the plane while next runs on to the following one.
        m_planes.push_back(next);
        const std::uint64_t start = next.position();
        if (!next.read(imageBytes(width(), height(), m_document.sampleBytes), nullptr)) return false;
        next.endPlane();
        // The rows are not those of this picture. A table of zeros states nothing.
        const std::uint64_t stated = statedSizes.empty() ? 0 : statedSizes[std::size_t(plane)];
        // A mismatch is only noted: the position found by decoding the runs counts, not the stated
        // one.
        if (stated != 0 && next.position() - start != stated) noteFlaw();
    }
    return true;
}

bool PsdRowIterator::decodeRow(int, std::uint8_t* pixels) {
    // Three planes leave the fourth byte of each 32-bit pixel unwritten, so it is preset to 255.
    if (m_planes.size() == 3) std::fill_n(pixels, rowBytes(), 255);
    for (PsdPlane& plane : m_planes) {
        if (!plane.read(m_stored.size(), m_stored.data())) return false;
        // Each plane fills its own channel, one byte further on than the last. Samples of 16 bits
        // are stepped over by 2 and give their first byte, the high one in this big-endian format.
        copySamples(m_stored.data(), std::size_t(m_document.sampleBytes), pixels++,
                    std::size_t(m_frame.rowBytes(1)),
                    /*sampleBytes=*/1, std::size_t(width()));
    }
    return true;
}

} // namespace Pictor
