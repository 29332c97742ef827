// Vector-quantized blocks (MIL-STD-188-199), as in RPF maps: 64 x 64 codes of 12 bits, row by row, each of
// which stands for 4 x 4 pixels of the file header's lookup tables.
#pragma once

#include "Pictor/Codecs/Nitf/NITFBlockReader.h"

namespace Pictor {

class NITFVqReader : public NITFBlockReader {
public:
    NITFVqReader(const NITFDataSet& dataSet, int frame)
        : NITFBlockReader(dataSet, frame), m_tables(dataSet.fileHeader()->vqTables) {}

private:
    bool readPart(std::uint64_t block, const NITFWindow& part) override;
    void decompressRow(const std::uint8_t* codes, int y, std::uint8_t* pixels) const;

    const std::vector<std::uint8_t>& m_tables;
};

} // namespace Pictor
