// Renders the elevation, slope or aspect of a DEM in colors of 4 bytes, with or without hill shading.
#pragma once

#include "Pictor/Codecs/Dem/DemRowIterators.h"

namespace Pictor {

enum class DemQuantity : int {
    Elevation, // over the header's range
    Slope,     // 0 to 90 degrees
    Aspect,    // 0 to 360 degrees, counter-clockwise from the east to where the ground falls
};

enum class DemColourMode : int {
    Classes,   // each entry of the table covers an equal part of the range
    Gradient,  // between the entries
    ShadeOnly, // from entry 1 in the shadow to entry 2 in the sun; without hill shading as Classes
};

using DemColour = std::array<std::uint8_t, 4>; // shading leaves the last byte alone

struct DemDisplaySettings {
    DemQuantity quantity = DemQuantity::Elevation;
    DemColourMode colourMode = DemColourMode::Gradient;
    // Entry 0 is for voids, the others run from low to high. With fewer than three the table is transparent,
    // dark gray, white.
    std::vector<DemColour> colourTable = {};
    bool hillshade = false;
    float zFactor = 1;     // exaggerates heights; its sign does not count
    double sunAzimuth = 0; // radians
    // In the units of the elevations; without it the header's resolution.
    std::optional<Vector2d> cellSize = {};
};

class DemVizRowIterator : public DemRowIterator {
public:
    DemVizRowIterator(const FrameDescription& frame, const DEMDataSet& dataSet, DemDisplaySettings settings);

private:
    bool restart() override;
    bool decodeRow(int y, std::uint8_t* pixels) override;

    // The fallback stands for a void cell and for one outside the grid.
    static float cellElevation(const std::vector<float>& column, int position, float fallback);
    // These two are for a cell of the current row that is not void.
    float cellValue(int position) const;
    double shadeFactor(int position) const;
    DemColour colourOf(float value) const;
    DemColour renderCell(int position) const;

    DemDisplaySettings m_settings;
    Vector2d m_cellSize;
    float m_low = 0, m_step = 0;
    std::array<double, 3> m_light = {};
    std::vector<float> m_west, m_east;
};

} // namespace Pictor
