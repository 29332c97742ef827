/*
 * Turns a grid of elevations that arrives row by row from the north into the profiles of a DEM,
 * each a column from south to north. The constructor fills the grid with voids and setRow replaces
 * them. Then build derives ranges, local datums and the remaining header fields, and write puts
 * out record A, the profiles and, if there are accuracies, record C. Since write relies on what
 * build left behind, build must come first and succeed.
 */
#include "Pictor/Codecs/Dem/DemBuilder.h"

#include "Pictor/Codecs/Streams/WriteTarget.h"

#include <algorithm>
#include <cmath>

namespace Pictor {

namespace {

// Starts inside out, so the first value becomes both ends and a range without values can be told
// by its order.
struct Range {
    void add(float value) {
        lowest = std::min(lowest, value);
        highest = std::max(highest, value);
    }
    bool isEmpty() const { return lowest > highest; }

    float lowest = INFINITY, highest = -INFINITY;
};

} // namespace

DEMBuilder::DEMBuilder(DEMHeader header, const Size2i& size, float voidValue)
    : m_header(std::move(header)), m_size(size), m_voidValue(voidValue),
      m_elevations(std::size_t(size.width) * std::size_t(size.height), Dem::voidElevation) {
    m_header.profileRows = 1;
    m_header.profileColumns = size.width;
}

void DEMBuilder::setRow(int row, const float* elevations) {
    const auto rows = std::size_t(m_size.height);
    for (std::size_t column = 0; column < std::size_t(m_size.width); ++column) {
        const float elevation = elevations[column];
        // Turns the grid on its side and upside down: with 3 rows, column 2 of row 0 goes to 2 * 3
        // + 2 = 8, the northern end of its profile. Skipped cells keep the void they were filled
        // with.
        if (elevation != m_voidValue && !std::isnan(elevation))
            m_elevations[column * rows + (rows - 1 - std::size_t(row))] = elevation;
    }
}

std::span<const float> DEMBuilder::columnOf(std::size_t index) const {
    return std::span(m_elevations).subspan(index * std::size_t(m_size.height), std::size_t(m_size.height));
}

// Moves the numbers, if need be, to where they fit their fields and none reads as void.
bool DEMBuilder::chooseLocalDatum(DEMProfile& profile) const {
    using Dem::RecordB::highestNumber, Dem::RecordB::lowestNumber;
    const float z = m_header.zResolution;
    // With z = 0.01 a highest elevation of 12000 would be number 1200000. A datum of 12000 -
    // 9999.99 = 2000.01 brings it down to 999999.
    if (profile.numberOf(profile.maxElevation, z) > highestNumber) {
        profile.localDatum = profile.maxElevation - highestNumber * z;
    } else if (profile.numberOf(profile.minElevation, z) < lowestNumber) {
        profile.localDatum = profile.minElevation - lowestNumber * z;
    }
    // Moving one end into range can push the other out, so both are checked again. A profile may
    // span 1009997 steps at most.
    return profile.numberOf(profile.minElevation, z) >= lowestNumber &&
           profile.numberOf(profile.maxElevation, z) <= highestNumber;
}

bool DEMBuilder::build() {
    const float noElevation =
        std::isfinite(m_voidValue) ? m_voidValue : Dem::voidElevation; // for an empty range
    const Vector2d start = m_header.corners[0];
    Range whole;
    m_profiles.clear();
    for (int column = 0; column < m_size.width; ++column) {
        Range range;
        for (const float elevation : columnOf(std::size_t(column)))
            if (elevation != Dem::voidElevation) range.add(elevation);
        DEMProfile& profile = m_profiles.emplace_back(
            DEMProfile{.columnId = column + 1,
                       .count = m_size.height,
                       .firstPoint = {start.x + column * m_header.resolution.x, start.y},
                       .minElevation = range.isEmpty() ? noElevation : range.lowest,
                       .maxElevation = range.isEmpty() ? noElevation : range.highest});
        if (range.isEmpty()) continue;
        if (!chooseLocalDatum(profile)) return false;
        whole.add(range.lowest);
        whole.add(range.highest);
    }
    m_header.minElevation = whole.isEmpty() ? noElevation : whole.lowest;
    m_header.maxElevation = whole.isEmpty() ? noElevation : whole.highest;
    const auto voids = double(std::ranges::count(m_elevations, Dem::voidElevation));
    // Rounds to the nearest percent: 1 void in 8 cells is 12.5 and becomes 13.
    m_header.percentVoid = int(voids / double(m_elevations.size()) * 100 + 0.5);
    m_header.suspectAndVoidFlag = m_header.voidFlags();
    m_header.hasAccuracyRecord = m_header.datumAccuracy || m_header.demAccuracy;
    return true;
}

void DEMBuilder::write(WriteTarget& target) const {
    target.write(Dem::recordBytes, m_header.recordA().data());
    // Profile i belongs to column i because build adds one for each column, empty ones too.
    for (std::size_t i = 0; i < m_profiles.size(); ++i)
        m_profiles[i].write(target, columnOf(i), m_header.zResolution);
    if (m_header.hasAccuracyRecord) target.write(Dem::recordBytes, m_header.recordC().data());
}

} // namespace Pictor
