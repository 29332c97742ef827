// A DEM has two frames, one of each DemFrame: its elevations as floats, and a gray picture of them.
#pragma once

#include "Pictor/Codecs/Dem/DemDataSet.h"
#include "Pictor/Codecs/Dem/DemProperties.h"
#include "Pictor/Codecs/Framework/ReadFileBase.h"

namespace Pictor {

struct DemDisplaySettings;

// FileEncodingUnsupported for a DEM whose grid cannot be computed or is smaller than 2 x 2.
FileTest testDem(DEMDataSet& dataSet);

class DemReadFileFrame : public SearchingAllProperties<ReadFrameBase> {
public:
    // The data set has its grid, and must outlive the frame.
    DemReadFileFrame(const ReadSource& source, const DEMDataSet& dataSet, DemFrame frame);

    std::unique_ptr<RowIteratorInterface> createRowIterator() override;
    // The same rows in colors of 4 bytes. The sun turns with the header's angle, and unless the settings have
    // a cell size, the header's is converted between feet and metres as the elevations need it.
    std::unique_ptr<RowIteratorInterface> createRendering(DemDisplaySettings settings) const;

private:
    void addProperties(FormatCodecPropertySetIterator& list) const override;

    const DEMDataSet& m_dataSet;
    const FrameDescription m_rendering;
};

class DemReadFile : public ReadFileBase {
public:
    explicit DemReadFile(const ReadSource& source) : ReadFileBase(source), m_dataSet(source.open()) {}

    int frameCount() const override { return m_dataSet.isValid() ? 2 : 0; }
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;

private:
    DEMDataSet m_dataSet;
};

} // namespace Pictor
