/*
 * Tests a DEM and gives its two frames, which share one data set, their descriptions and row
 * iterators: floats, gray, or on request a colored rendering. The grid has to be computed before
 * its size is asked for, so frame() runs testDem ahead of building a frame. A frame holds a mere
 * reference to the data set that DemReadFile owns.
 */
#include "Pictor/Codecs/Dem/DemReader.h"

#include "Pictor/Codecs/Dem/DemVizRowIterator.h"

namespace Pictor {

namespace {

FrameDescription describe(const DEMDataSet& dataSet, ModelKind kind) {
    // The width counts the points along one grid column and the height counts the columns. The row
    // iterators size their buffers and check column numbers by this.
    const Size2i size = orientedSize(dataSet.gridSize(), Orientation::LeftBottom);
    FrameDescription description = FrameDescription::of(kind, size.width, size.height);
    description.orientation = Orientation::LeftBottom;
    description.sideCars->mode = ModelKind::Plain;
    if (kind == ModelKind::Gray32f) description.fillValue.set(PixelType::Gray32f, Dem::voidElevation);
    return description;
}

// Gives the factor that brings a cell size to the units of the elevations. A cell of 30 metres
// under elevations in feet becomes 98.4252, and one of 30 feet under metres becomes 9.144.
double toElevationUnits(const DEMHeader& header) {
    if (header.planimetricUnits == header.elevationUnits) return 1;
    if (header.planimetricUnits == Dem::Units::Metres) return 3.28084;
    return header.planimetricUnits == Dem::Units::Feet ? 0.3048 : 1;
}

} // namespace

FileTest testDem(DEMDataSet& dataSet) {
    if (!dataSet.isValid()) return FileOfOtherFormat;
    // The order matters: the size is read after computeGrid has succeeded.
    const bool hasArea =
        dataSet.computeGrid() && dataSet.gridSize().width >= 2 && dataSet.gridSize().height >= 2;
    return hasArea ? FileReadable : FileEncodingUnsupported;
}

DemReadFileFrame::DemReadFileFrame(const ReadSource& source, const DEMDataSet& dataSet, DemFrame frame)
    : SearchingAllProperties(
          source, describe(dataSet, frame == DemFrame::Elevations ? ModelKind::Gray32f : ModelKind::Gray)),
      m_dataSet(dataSet), m_rendering(describe(dataSet, ModelKind::Rgb)) {
    m_description.index = int(frame);
    m_description.dataType = SampleFormat::Float; // of the file; the gray model does not look at it
}

std::unique_ptr<RowIteratorInterface> DemReadFileFrame::createRowIterator() {
    if (DemFrame(frameIndex()) == DemFrame::Thumbnail)
        return std::make_unique<DemRowIteratorThumb>(m_description, m_dataSet);
    return std::make_unique<DemRowIteratorData32>(m_description, m_dataSet);
}

std::unique_ptr<RowIteratorInterface> DemReadFileFrame::createRendering(DemDisplaySettings settings) const {
    const DEMHeader& header = m_dataSet.header();
    const double factor = toElevationUnits(header);
    // The settings came by value, so the caller's copy keeps its own sun and cell size.
    settings.sunAzimuth += header.angle;
    if (!settings.cellSize)
        settings.cellSize = Vector2d(header.resolution.x * factor, header.resolution.y * factor);
    return std::make_unique<DemVizRowIterator>(m_rendering, m_dataSet, std::move(settings));
}

void DemReadFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    addDemReadProperties(m_dataSet, DemFrame(frameIndex()), list);
}

std::unique_ptr<ReadImageFileFrameInterface> DemReadFile::frame(int index) {
    // For an invalid file frameCount() is 0, so no index gets as far as the test.
    if (index < 0 || index >= frameCount() || testDem(m_dataSet) != FileReadable) return nullptr;
    return std::make_unique<DemReadFileFrame>(m_source, m_dataSet, DemFrame(index));
}

} // namespace Pictor
