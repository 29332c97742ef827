// A DEM that is open for reading. Its profiles may begin and end at different places; the grid is the
// rectangle that holds them all, with one column for each. Elevations stay in the file until they are asked
// for.
#pragma once

#include "Pictor/Codecs/Dem/DemHeader.h"
#include "Pictor/Codecs/Dem/DemProfile.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"

namespace Pictor {

class DEMDataSet {
public:
    // Reads the header only.
    explicit DEMDataSet(BoundedReader file);

    bool isValid() const { return m_isValid; }
    const DEMHeader& header() const { return m_header; }
    const BoundedReader& file() const { return m_file; }

    // Walks through all profiles, on the first call. Returns false when one is missing or they lie too far
    // apart. The functions below need its success.
    bool computeGrid();
    // The width is the number of profiles.
    Size2i gridSize() const { return {int(m_profiles.size()), m_gridRows}; }
    // The centre of the grid's south-western cell.
    Vector2d southWestPoint() const { return m_southWestPoint; }
    // Writes a column of the grid from south to north, with Dem::voidElevation where it has none. Returns
    // false when the profile is damaged. The reader is the caller's own, on `file`.
    bool readColumn(DemRecordReader& records, int column, std::span<float> elevations) const;

private:
    struct PlacedProfile {
        DEMProfile profile;
        std::uint64_t offset = 0; // in the file
        int firstRow = 0;
    };

    bool findProfiles();
    bool placeProfiles();

    BoundedReader m_file;
    DEMHeader m_header;
    bool m_isValid = false;
    std::uint64_t m_profilesStart = 0;
    std::optional<bool> m_hasGrid;
    std::vector<PlacedProfile> m_profiles;
    Vector2d m_southWestPoint;
    int m_gridRows = 0;
};

} // namespace Pictor
