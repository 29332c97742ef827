// The rows of a band-interleaved raster. Only the bytes of the region are read. The header and the frame's
// description must outlive an iterator.
#pragma once

#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Codecs/Geospot/SpotHeader.h"

namespace Pictor {

// One band as it is stored, or, of 8 bits, through a table.
class SpotRowIterator_Band : public RegionRowIterator {
public:
    // The table may be null.
    SpotRowIterator_Band(const FrameDescription& frame, BoundedReader file, const SpotBand& band,
                         const SpotTable* table)
        : RegionRowIterator(frame), m_file(std::move(file)), m_band(band), m_table(table) {}

private:
    bool readRow(int y, std::uint8_t* pixels) override;

    const BoundedReader m_file;
    const SpotBand m_band;
    const SpotTable* const m_table;
    std::vector<std::uint8_t> m_stored;
};

using SpotRowIterator_8_8 = SpotRowIterator_Band;

// Three bands of 8 bits as opaque color pixels.
class SpotRowIterator_24_32 : public RegionRowIterator {
public:
    SpotRowIterator_24_32(const FrameDescription& frame, BoundedReader file, const SpotHeader& header)
        : RegionRowIterator(frame), m_file(std::move(file)), m_header(header) {}

private:
    bool readRow(int y, std::uint8_t* pixels) override;

    const BoundedReader m_file;
    const SpotHeader& m_header;
    std::vector<std::uint8_t> m_stored;
};

} // namespace Pictor
