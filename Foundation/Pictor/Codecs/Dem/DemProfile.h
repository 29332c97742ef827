// One record B of a DEM (DemFormat.h): a line of elevations from south to north.
#pragma once

#include "Pictor/Codecs/Dem/DemFormat.h"
#include "Pictor/Pixels/Geometry.h"

#include <cstdint>
#include <span>

namespace Pictor {

class DemRecordReader;
class WriteTarget;

struct DEMProfile {
    // Reads the fields before the elevations. Returns false unless they count elevations that the file could
    // hold.
    bool readHeader(DemRecordReader& records);
    // Call one of these two next; both leave the reader at the next profile.
    void skipElevations(DemRecordReader& records) const;
    // Writes up to `count` elevations; fewer where the fields turn blank before the last one. Returns false
    // when the file ends first, or at a field that is no number.
    bool readElevations(DemRecordReader& records, float zResolution, float* elevations) const;

    // The number that stands for the elevation in the file. It fits its field if the local datum was chosen
    // so.
    float numberOf(float elevation, float zResolution) const;
    // `count` elevations, of which the voids are Dem::voidElevation. Throws FileIOException*.
    void write(WriteTarget& target, std::span<const float> elevations, float zResolution) const;

    int rowId = 1, columnId = 0;
    int count = 0;
    Vector2d firstPoint = {};
    float localDatum = 0;
    float minElevation = 0, maxElevation = 0;
};

} // namespace Pictor
