// Makes the records of a DEM from a grid of elevations, which it holds in memory: rows come from the north,
// but a file begins with the western column. Elevations are cut to whole steps of the z resolution.
#pragma once

#include "Pictor/Codecs/Dem/DemHeader.h"
#include "Pictor/Codecs/Dem/DemProfile.h"

#include <vector>

namespace Pictor {

class DEMBuilder {
public:
    // The longest side that the fields can count.
    static constexpr int maxSide = 999999;

    // The header has everything but the counts and what the elevations decide. Its first corner is the first
    // point of the first profile. Cells of the void value, and those that are not a number, are void.
    DEMBuilder(DEMHeader header, const Size2i& size, float voidValue);

    // Row 0 is the northern one.
    void setRow(int row, const float* elevations);
    // Call it when all rows are set. Returns false when the elevations of a profile lie too far apart for its
    // fields.
    bool build();
    // After a successful `build`. Throws FileIOException*.
    void write(WriteTarget& target) const;

private:
    std::span<const float> columnOf(std::size_t index) const;
    bool chooseLocalDatum(DEMProfile& profile) const;

    DEMHeader m_header;
    const Size2i m_size;
    const float m_voidValue;
    std::vector<float> m_elevations; // profile after profile
    std::vector<DEMProfile> m_profiles;
};

} // namespace Pictor
