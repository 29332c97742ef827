/*
 * Colors each cell from its own grid column and the two beside it. The three columns are a sliding
 * window: restart prepares it and decodeRow moves it one column to the east, so rows must be
 * decoded in order from the first. renderCell then picks the void color, the color of the cell's
 * value, or a shaded one.
 */
#include "Pictor/Codecs/Dem/DemVizRowIterator.h"

#include <cmath>
#include <numbers>

namespace Pictor {

namespace {

using std::numbers::pi;

constexpr std::size_t shadedBytes = 3;

std::array<double, 3> normalized(double x, double y, double z) {
    const double length = std::hypot(x, y, z);
    return {x / length, y / length, z / length};
}

// Also for what is not a number.
template <class Real> Real limited(Real value, Real lowest, Real highest) {
    // A comparison with something that is not a number is false, which leads to the lowest value.
    // colourOf needs that before it turns a place into an index.
    return value > lowest ? std::min(value, highest) : lowest;
}

std::uint8_t between(std::uint8_t from, std::uint8_t to, double share) {
    return std::uint8_t(from + int((to - from) * share));
}

} // namespace

DemVizRowIterator::DemVizRowIterator(const FrameDescription& frame, const DEMDataSet& dataSet,
                                     DemDisplaySettings settings)
    : DemRowIterator(frame, dataSet), m_settings(std::move(settings)),
      m_cellSize(m_settings.cellSize.value_or(dataSet.header().resolution)) {
    // Shading reads entries 1 and 2 unchecked, and a gradient over two entries would divide the
    // range by zero steps.
    if (m_settings.colourTable.size() < 3)
        m_settings.colourTable = {{0, 0, 0, 0}, {50, 50, 50, 255}, {255, 255, 255, 255}};
    m_settings.zFactor = std::abs(m_settings.zFactor);
    float high = m_settings.quantity == DemQuantity::Slope ? 90 : 360;
    if (m_settings.quantity == DemQuantity::Elevation) {
        m_low = dataSet.header().minElevation;
        high = dataSet.header().maxElevation;
    }
    // Entry 0 is left out, being for voids. Five entries make four classes, but a gradient has
    // just three intervals between them.
    const std::size_t steps =
        m_settings.colourTable.size() - (m_settings.colourMode == DemColourMode::Classes ? 1 : 2);
    m_step = (high - m_low) / float(steps);
    // The vector runs from the sun down to the ground, with x to the east and y to the north. For
    // an azimuth of 0 it points south-east, so the light comes from the north-west.
    const double direction = m_settings.sunAzimuth - pi / 4;
    m_light = normalized(std::cos(direction), std::sin(direction), std::sin(-0.3 * pi));
}

bool DemVizRowIterator::restart() {
    // Both columns lie one place further east than their names say, because decodeRow shifts
    // before it draws. For row 0 the void column becomes the west and column 0 the current one.
    readColumn(-1, m_elevations);
    readColumn(0, m_east);
    return true;
}

bool DemVizRowIterator::decodeRow(int y, std::uint8_t* pixels) {
    // The swaps move the window without copying. The old west buffer ends up as m_east and is
    // overwritten, so a column is read once in a pass.
    m_west.swap(m_elevations);
    m_elevations.swap(m_east);
    readColumn(y + 1, m_east);
    for (int position = 0; position < width(); ++position)
        pixels = std::ranges::copy(renderCell(position), pixels).out;
    return true;
}

float DemVizRowIterator::cellElevation(const std::vector<float>& column, int position, float fallback) {
    if (position < 0 || position >= std::ssize(column)) return fallback;
    const float elevation = column[std::size_t(position)];
    return elevation == Dem::voidElevation ? fallback : elevation;
}

float DemVizRowIterator::cellValue(int position) const {
    const float centre = m_elevations[std::size_t(position)];
    if (m_settings.quantity == DemQuantity::Elevation) return centre;
    // A missing neighbor takes the middle of its column, and a missing middle takes the centre.
    // Otherwise the void value would look like a cliff at edges and gaps.
    const auto around = [&](const std::vector<float>& column) {
        const float middle = cellElevation(column, position, centre);
        return std::array<double, 3>{cellElevation(column, position - 1, middle), middle,
                                     cellElevation(column, position + 1, middle)};
    };
    const auto [southWest, west, northWest] = around(m_west);
    const auto [south, here, north] = around(m_elevations);
    const auto [southEast, east, northEast] = around(m_east);
    // The weights 1, 2, 1 add up to 4 over a distance of two cells, hence the 8 below. Ground that
    // rises by 10 per cell of 10 gives 80 / (8 * 10) = 1, a slope of 45 degrees.
    const double towardsEast = (northEast + 2 * east + southEast) - (northWest + 2 * west + southWest);
    const double towardsNorth = (northWest + 2 * north + northEast) - (southWest + 2 * south + southEast);
    const Vector2d gradient(towardsEast * m_settings.zFactor / (8 * m_cellSize.x),
                            towardsNorth * m_settings.zFactor / (8 * m_cellSize.y));
    if (m_settings.quantity == DemQuantity::Slope) return float(std::atan(gradient.length()) * 180 / pi);
    // The minus signs turn the gradient downhill. Ground rising to the north gives -90 degrees,
    // which becomes 270.
    const double aspect = std::atan2(-gradient.y, -gradient.x);
    return float((aspect < 0 ? aspect + 2 * pi : aspect) * 180 / pi);
}

double DemVizRowIterator::shadeFactor(int position) const {
    const float centre = m_elevations[std::size_t(position)];
    const double towardsEast =
        cellElevation(m_east, position, centre) - cellElevation(m_west, position, centre);
    const double towardsNorth =
        cellElevation(m_elevations, position + 1, centre) - cellElevation(m_elevations, position - 1, centre);
    // This is the upward normal of the surface, the cross product of its tangents over two cells
    // each way.
    const auto [x, y, z] =
        normalized(-2 * m_cellSize.y * towardsEast * m_settings.zFactor,
                   -2 * m_cellSize.x * towardsNorth * m_settings.zFactor, 4 * m_cellSize.x * m_cellSize.y);
    // Ground that faces the sun squarely gives 1 and ground turned straight away gives 0. Level
    // ground gets about 0.81.
    return limited((1 - (x * m_light[0] + y * m_light[1] + z * m_light[2])) / 2, 0.0, 1.0);
}

DemColour DemVizRowIterator::colourOf(float value) const {
    const std::vector<DemColour>& table = m_settings.colourTable;
    // Places count from 1, past the void entry. In a gradient of five entries over 0 to 300 the
    // step is 100, so 150 has place 2.5, halfway between entries 2 and 3. The top of a range in
    // classes would fall behind the table and is held at the last entry.
    const float place = m_step > 0 ? limited((value - m_low) / m_step + 1, 1.0f, float(table.size() - 1)) : 1;
    const auto below = std::size_t(place), above = std::min(below + 1, table.size() - 1);
    if (m_settings.colourMode != DemColourMode::Gradient) return table[below];
    DemColour colour;
    for (std::size_t i = 0; i < colour.size(); ++i)
        colour[i] = between(table[below][i], table[above][i], place - float(below));
    return colour;
}

DemColour DemVizRowIterator::renderCell(int position) const {
    const std::vector<DemColour>& table = m_settings.colourTable;
    if (m_elevations[std::size_t(position)] == Dem::voidElevation) return table[0];
    if (!m_settings.hillshade) return colourOf(cellValue(position));
    const double shade = shadeFactor(position);
    const bool isShadeOnly = m_settings.colourMode == DemColourMode::ShadeOnly;
    DemColour colour = isShadeOnly ? table[1] : colourOf(cellValue(position));
    for (std::size_t i = 0; i < shadedBytes; ++i)
        colour[i] = isShadeOnly ? std::min(between(table[1][i], table[2][i], shade), table[2][i])
                                : std::uint8_t(colour[i] * shade);
    return colour;
}

} // namespace Pictor
