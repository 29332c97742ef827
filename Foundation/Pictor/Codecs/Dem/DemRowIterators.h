// The rows of a DEM's frames. A row is a column of the grid: rows run from west to east, their pixels from
// south to north. The data set has its grid; it and the description must outlive the iterator.
#pragma once

#include "Pictor/Codecs/Dem/DemDataSet.h"
#include "Pictor/Codecs/Dem/DemRecordReader.h"
#include "Pictor/Codecs/Framework/RowIterators.h"

namespace Pictor {

class DemRowIterator : public SequentialRowIterator {
public:
    DemRowIterator(const FrameDescription& frame, const DEMDataSet& dataSet)
        : SequentialRowIterator(frame), m_dataSet(dataSet), m_records(dataSet.file()) {}

protected:
    bool restart() override { return true; }
    // Makes `elevations` that column of the grid; all void for one outside it. A damaged profile spoils no
    // other.
    void readColumn(int column, std::vector<float>& elevations);

    const DEMDataSet& m_dataSet;
    std::vector<float> m_elevations;

private:
    DemRecordReader m_records;
};

// The elevations as floats.
class DemRowIteratorData32 : public DemRowIterator {
public:
    using DemRowIterator::DemRowIterator;

private:
    bool decodeRow(int y, std::uint8_t* pixels) override;
};

// Gray from 50 to 255 for the header's range of elevations, and 0 for voids.
class DemRowIteratorThumb : public DemRowIterator {
public:
    using DemRowIterator::DemRowIterator;

private:
    bool decodeRow(int y, std::uint8_t* pixels) override;
};

} // namespace Pictor
