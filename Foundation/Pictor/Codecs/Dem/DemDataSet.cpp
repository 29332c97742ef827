#include "Pictor/Codecs/Dem/DemDataSet.h"

#include "Pictor/Codecs/Dem/DemRecordReader.h"

namespace Pictor {

DEMDataSet::DEMDataSet(BoundedReader file) : m_file(std::move(file)) {
    DemRecordReader records(m_file);
    m_isValid = records.readRecord() && m_header.parseRecordA(records.record());
    m_profilesStart = records.position();
    if (!m_isValid || !m_header.hasAccuracyRecord) return;
    const std::string last = readLastDemRecord(m_file);
    m_header.hasAccuracyRecord = !last.empty();
    if (!last.empty()) m_header.parseRecordC(last);
}

bool DEMDataSet::computeGrid() {
    if (!m_hasGrid) m_hasGrid = m_isValid && findProfiles() && placeProfiles();
    return *m_hasGrid;
}

bool DEMDataSet::findProfiles() {
    const std::int64_t count = m_header.profileCount();
    if (count < 1 || count > maxImageSide) return false;
    DemRecordReader records(m_file, m_profilesStart);
    while (std::ssize(m_profiles) < count) {
        PlacedProfile placed = {.profile = {}, .offset = records.position()};
        if (!placed.profile.readHeader(records)) return false;
        placed.profile.skipElevations(records);
        m_profiles.push_back(placed);
    }
    return true;
}

bool DEMDataSet::placeProfiles() {
    m_southWestPoint = m_profiles.front().profile.firstPoint;
    // Some old geographic files give every profile an x beyond the eastern edge. Their corners are right.
    const double west = m_header.corners.front().x, east = m_header.corners.back().x;
    if (m_header.referenceSystem == Dem::ReferenceSystem::Geographic && west < east &&
        m_southWestPoint.x > east)
        m_southWestPoint.x = west;
    for (const PlacedProfile& placed : m_profiles)
        m_southWestPoint.y = std::min(m_southWestPoint.y, placed.profile.firstPoint.y);
    // Profiles that touch each other make fewer rows than the file has bytes.
    const auto maxRows = double(std::min<std::uint64_t>(maxImageSide, m_file.size()));
    for (PlacedProfile& placed : m_profiles) {
        const double steps = (placed.profile.firstPoint.y - m_southWestPoint.y) / m_header.resolution.y;
        // The resolution has six digits, so a whole number of steps may come out a little short.
        const double firstRow = steps + 0.001 + std::min(steps * 5e-6, 0.25);
        if (!(firstRow + placed.profile.count <= maxRows)) return false;
        placed.firstRow = int(firstRow);
        m_gridRows = std::max(m_gridRows, placed.firstRow + placed.profile.count);
    }
    // An elevation takes six bytes, but profiles that follow a slanted border leave cells empty.
    constexpr std::uint64_t cellsOfAnyFile = 1 << 24;
    constexpr std::uint64_t mostCellsPerByte = 16;
    return m_profiles.size() * std::uint64_t(m_gridRows) <=
           std::max(cellsOfAnyFile, m_file.size() * mostCellsPerByte);
}

bool DEMDataSet::readColumn(DemRecordReader& records, int column, std::span<float> elevations) const {
    std::ranges::fill(elevations, Dem::voidElevation);
    const PlacedProfile& placed = m_profiles[std::size_t(column)];
    records.seek(placed.offset);
    return records.readRecord() &&
           placed.profile.readElevations(records, m_header.zResolution, elevations.data() + placed.firstRow);
}

} // namespace Pictor
