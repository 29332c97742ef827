// Blocks of plain samples, big-endian and the highest bit first. They arrive in the host's byte order; those
// of 12 bits in words of 16.
#pragma once

#include "Pictor/Codecs/Nitf/NITFBlockReader.h"

namespace Pictor {

class NITFUncompressedReader : public NITFBlockReader {
public:
    NITFUncompressedReader(const NITFDataSet& dataSet, int frame) : NITFBlockReader(dataSet, frame) {}

private:
    bool readPart(std::uint64_t block, const NITFWindow& part) override;
    bool readBand(int band, std::uint64_t block, const NITFWindow& part);
    bool readTriplets(std::uint64_t blockStart, const NITFWindow& part);
    bool readPlanes(std::uint64_t block, const NITFWindow& part);
    template <class Deliver>
    bool readRows(std::uint64_t blockStart, std::uint64_t pixelBits, const NITFWindow& part, Deliver deliver);
    void unpackRow(const std::uint8_t* stored, std::size_t firstBit, const NITFWindow& part, int row) const;

    std::vector<std::uint8_t> m_stored, m_planes;
};

} // namespace Pictor
