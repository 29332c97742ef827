// From the coordinates that a NITF image states to those of a placement. All are on WGS 84.
#pragma once

#include "Pictor/Codecs/Georeference/Correlation.h"
#include "Pictor/Codecs/Georeference/GeoReferenceNaming.h"
#include "Pictor/Codecs/Nitf/NITFExtensions.h"

namespace Pictor {

// "33UXP0500444993": zone, latitude band, the column and row of a 100 km square, and the place in that
// square.
struct MgrsReference {
    int zone = 0;                       // 0 when the text has none
    char band = 0, column = 0, row = 0; // capitals
    int precision = 0;                  // digits of each of the two numbers
    double easting = 0, northing = 0;   // metres
};

struct UtmPosition {
    int zone;
    GeoHemisphere hemisphere;
    double easting, northing; // metres
};

// Returns nothing unless the text is well formed.
std::optional<MgrsReference> parseMgrs(std::string_view text);
// Returns nothing also for the polar regions, and for letters that the zone does not have.
std::optional<UtmPosition> convertMgrsToUtm(std::string_view text);

// In degrees.
double geocentricToGeodeticLatitude(double latitude);

// Longitude and latitude of an image point at the model's mean height, and that height. Returns nothing when
// the search, which starts in the middle of the model, does not converge.
std::optional<Point3d> solveRpcGround(const NITFRpc& rpc, double sample, double line);
// The same for the image's lower-left corner; nothing without a populated RPC00B.
std::optional<Point3d> getRpcCornerGround(const NITFImageHeader& image);

} // namespace Pictor
