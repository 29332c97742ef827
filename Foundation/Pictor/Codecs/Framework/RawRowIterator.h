// Rows of a file that stores them uncompressed, top row first and without gaps.
#pragma once

#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"

namespace Pictor {

// Delivers the stored bytes unchanged; a subclass may convert them. Pixels are at least one byte wide.
class RawRowIterator : public RegionRowIterator {
public:
    // `data` starts with the first pixel.
    RawRowIterator(const FrameDescription& frame, BoundedReader data, int storedPixelBytes = 1)
        : RegionRowIterator(frame), m_data(std::move(data)), m_storedPixelBytes(storedPixelBytes) {}

    // The length of a stored row, whatever the region.
    int rowBytes() const override { return m_frame.width * m_storedPixelBytes; }

    // A buffer that is too short for the delivered pixels receives as many bytes as it holds.
    void copyRow(DataBuffer& row) override {
        const int deliveredBytes = m_frame.rowBytes(width());
        if (row.size() >= deliveredBytes) return RegionRowIterator::copyRow(row);
        DataBuffer whole(deliveredBytes);
        RegionRowIterator::copyRow(whole);
        std::copy_n(whole.as<std::uint8_t>(), row.size(), row.as<std::uint8_t>());
    }

protected:
    bool readRow(int y, std::uint8_t* pixels) override {
        const std::int64_t firstPixel = std::int64_t(y) * m_frame.width + firstColumn();
        return m_data.read(std::uint64_t(firstPixel * m_storedPixelBytes),
                           std::size_t(width() * m_storedPixelBytes), pixels);
    }

private:
    const BoundedReader m_data;
    const int m_storedPixelBytes;
};

} // namespace Pictor
