// Turns what a header says about its coordinate system (datum, projection, zone) into a name for people and
// an EPSG code, and a code back into those parts. No function here keeps state.
#pragma once

#include <cstdint>

namespace Pictor {

class FormatCodecGeoCorrelation;
class StringBuffer;

enum class GeoDatum : std::uint32_t { None, Nad27, Nad83, Wgs72, Wgs84, OldHawaiian, PuertoRico };
enum class GeoProjectionKind : std::uint32_t { None, Geographic, Utm, StatePlane };
enum class GeoHemisphere : std::uint32_t { Either, North, South };
enum class GeoVerticalDatum : std::uint32_t { None, MeanSeaLevel, Ngvd29, Navd88, Egm96 };

namespace GeoReferenceNaming {

// Stands for a code or a zone that was not found.
inline constexpr std::uint32_t noCode = 0xFFFFFFFF;

// --- Each writes the localized name of the datum, a blank, and that of the projection. When the datum's name
// has no text, as without a text provider, `name` is left as it was.

void nameGeographic(StringBuffer& name, GeoDatum datum);
void nameUnknownProjection(StringBuffer& name, GeoDatum datum);
// The index is that of `statePlaneZoneIndex`.
void nameStatePlaneZone(StringBuffer& name, GeoDatum datum, std::uint32_t zoneIndex);
void nameProjectionZone(StringBuffer& name, GeoDatum datum, GeoProjectionKind kind, std::uint32_t zone);
void nameUtmZone(StringBuffer& name, GeoDatum datum, std::uint32_t zone, GeoHemisphere hemisphere);

// --- Each returns whether it found the answer. If not, it sets codes and zones to `noCode`, the rest to 0.

bool geographicCode(GeoDatum datum, std::uint32_t& code);
// The zone is a UTM zone or a State Plane zone code. The hemisphere counts for UTM only, where Either gives
// the northern zone.
bool coordinateSystemCode(GeoDatum datum, GeoProjectionKind kind, std::uint32_t zone,
                          GeoHemisphere hemisphere, std::uint32_t& code);
// A geographic system has zone 0.
bool decodeCoordinateSystemCode(std::uint32_t code, GeoDatum& datum, GeoProjectionKind& kind,
                                std::uint32_t& zone);
bool statePlaneZoneIndex(std::uint32_t zoneCode, std::uint32_t& zoneIndex);
bool verticalDatumCode(GeoVerticalDatum datum, std::uint32_t& code);
bool verticalDatumFromCode(std::uint32_t code, GeoVerticalDatum& datum);

// Either for a geographic system and for an unknown code.
GeoHemisphere hemisphereOfCode(std::uint32_t code);
// The id of the zone's name; for an unknown index that of the unknown projection.
int statePlaneZoneTextId(std::uint32_t zoneIndex);

// --- These give the placement its code where there is one, and otherwise leave it unchanged.

void setCoordinateSystemCode(FormatCodecGeoCorrelation& placement, GeoDatum datum, GeoProjectionKind kind,
                             std::uint32_t zone = 0, GeoHemisphere hemisphere = GeoHemisphere::Either);
void setVerticalSystemCode(FormatCodecGeoCorrelation& placement, GeoVerticalDatum datum);

} // namespace GeoReferenceNaming

} // namespace Pictor
