/*
 * Reads a grid column for each image row and stores it as floats or as gray levels. A column that
 * cannot be read is noted as a flaw, and decoding goes on with the next.
 */
#include "Pictor/Codecs/Dem/DemRowIterators.h"

namespace Pictor {

void DemRowIterator::readColumn(int column, std::vector<float>& elevations) {
    elevations.resize(std::size_t(width()));
    if (column < 0 || column >= height()) {
        // DemVizRowIterator relies on this when it asks for the neighbors of the outermost
        // columns.
        std::ranges::fill(elevations, Dem::voidElevation);
    } else if (!m_dataSet.readColumn(m_records, column, elevations)) {
        noteFlaw();
    }
}

bool DemRowIteratorData32::decodeRow(int y, std::uint8_t* pixels) {
    readColumn(y, m_elevations);
    std::memcpy(pixels, m_elevations.data(), m_elevations.size() * sizeof(float));
    return true;
}

bool DemRowIteratorThumb::decodeRow(int y, std::uint8_t* pixels) {
    constexpr int voidGray = 0, lowestGray = 50, levels = 255 - lowestGray;
    const float low = m_dataSet.header().minElevation;
    // For a range of 100 to 510 a step is 2, so an elevation of 300 is level 100 and gray 150.
    // Without a positive step, what is not void becomes gray 50.
    const float step = (m_dataSet.header().maxElevation - low) / levels;
    readColumn(y, m_elevations);
    std::ranges::transform(m_elevations, pixels, [&](float elevation) {
        if (elevation == Dem::voidElevation) return std::uint8_t(voidGray);
        const float level = step > 0 ? (elevation - low) / step : 0;
        return std::uint8_t(lowestGray + (level > 0 ? int(std::min<float>(level, levels)) : 0));
    });
    return true;
}

} // namespace Pictor
