/*
 * Reads one row of a region at a time and brings it into the frame's pixel form. The band's
 * geometry turns a row and the first column into a file offset; the bytes go straight to the
 * caller or through m_stored, a buffer reused from row to row, where samples must be picked out or
 * merged. Lookup tables come last, on the finished pixels.
 */
#include "Pictor/Codecs/Geospot/SpotRowIterators.h"

#include "Pictor/Codecs/Framework/RowConversions.h"

namespace Pictor {

namespace {

void lookUp(const SpotTable& table, std::uint8_t* samples, std::size_t step, std::size_t count) {
    for (std::size_t i = 0; i < count * step; i += step) samples[i] = table[samples[i]];
}

} // namespace

bool SpotRowIterator_Band::readRow(int y, std::uint8_t* pixels) {
    const auto count = std::size_t(width());
    const auto size = std::size_t(m_frame.rowBytes(1));
    const std::uint64_t offset = m_band.offsetOf(y, firstColumn());
    if (m_band.sampleStep == size) {
        if (!m_file.read(offset, count * size, pixels)) return false;
    } else {
        // The read stops at the end of the last sample, so it does not run past the file's end.
        // Two 16-bit samples that are 6 bytes apart take (2 - 1) * 6 + 2 = 8 bytes.
        m_stored.resize((count - 1) * m_band.sampleStep + size);
        if (!m_file.read(offset, m_stored.size(), m_stored.data())) return false;
        copySamples(m_stored.data(), m_band.sampleStep, pixels, size, size, count);
    }
    if (m_table) lookUp(*m_table, pixels, 1, count);
    return true;
}

bool SpotRowIterator_24_32::readRow(int y, std::uint8_t* pixels) {
    const auto count = std::size_t(width());
    m_stored.resize(3 * count);
    const auto planeOf = [&](int band) { return m_stored.data() + std::size_t(band) * count; };
    if (m_header.layout == SpotLayout::ByPixel) {
        if (!m_file.read(m_header.band(0).offsetOf(y, firstColumn()), 3 * count, m_stored.data()))
            return false;
        widenToRgba(m_stored.data(), m_header.isBlueFirst ? StoredOrder::Bgr : StoredOrder::Rgb, count,
                    pixels);
    } else {
        for (int band = 0; band < 3; ++band)
            if (!m_file.read(m_header.band(band).offsetOf(y, firstColumn()), count, planeOf(band)))
                return false;
        // The planes lie in file order; mirrored() picks the one for red and the one for blue,
        // while green is the middle band either way.
        planesToRgba(planeOf(m_header.mirrored(0)), planeOf(1), planeOf(m_header.mirrored(2)), nullptr, count,
                     pixels);
    }
    // By now the channels are in red, green, blue order, as the tables are. The step of 4 leaves
    // alpha untouched.
    if (m_header.colors == SpotColors::Tables)
        for (std::size_t channel = 0; channel < 3; ++channel)
            lookUp(m_header.channels[channel], pixels + channel, 4, count);
    return true;
}

} // namespace Pictor
