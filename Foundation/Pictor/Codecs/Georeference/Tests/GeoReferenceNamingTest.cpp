/*
 * Checks the conversions between coordinate system codes and their parts, and the names built from
 * these parts. Single cases pin chosen codes and text numbers, while one test walks through a
 * whole range of codes and converts each known one in both directions.
 */
#include "Pictor/Codecs/Georeference/GeoReferenceNaming.h"

#include "Pictor/Codecs/Tests/GeoImages.h"

namespace Pictor {
namespace {

using namespace GeoReferenceNaming;
using enum GeoProjectionKind;

// Zone and hemisphere count only where the projection uses them: a geographic system ignores zone
// 7 and South, and a state plane zone ignores South. For UTM, `Either` gives the northern code,
// 32633 and not 32733.
TEST(GeoReferenceNaming, FindsTheFirstCodeThatFits) {
    const struct {
        GeoDatum datum;
        GeoProjectionKind kind;
        std::uint32_t zone;
        GeoHemisphere hemisphere;
        std::uint32_t code;
    } cases[] = {
        {GeoDatum::Nad83, Geographic, 7, GeoHemisphere::South, 4152},
        {GeoDatum::Wgs84, Utm, 33, GeoHemisphere::Either, 32633},
        {GeoDatum::Wgs84, Utm, 33, GeoHemisphere::South, 32733},
        {GeoDatum::Nad27, Utm, 2, GeoHemisphere::Either, noCode},
        {GeoDatum::Nad27, Utm, 22, GeoHemisphere::North, 26722},
        {GeoDatum::Nad27, StatePlane, 4100, GeoHemisphere::South, 32036},
        {GeoDatum::Nad83, StatePlane, 1601, GeoHemisphere::Either, 26979},
        {GeoDatum::None, Geographic, 0, GeoHemisphere::Either, noCode},
    };
    for (const auto& each : cases) {
        // The output is compared in the failing cases too, where it must be `noCode`.
        std::uint32_t code = 0;
        EXPECT_EQ(coordinateSystemCode(each.datum, each.kind, each.zone, each.hemisphere, code),
                  each.code != noCode);
        EXPECT_EQ(code, each.code);
    }
}

TEST(GeoReferenceNaming, EveryCodeDecodesToPartsThatNameTheSameSystem) {
    const auto partsOf = [](std::uint32_t code) {
        std::tuple<GeoDatum, GeoProjectionKind, std::uint32_t, GeoHemisphere> parts;
        auto& [datum, kind, zone, hemisphere] = parts;
        decodeCoordinateSystemCode(code, datum, kind, zone);
        hemisphere = hemisphereOfCode(code);
        return parts;
    };
    int known = 0;
    for (std::uint32_t code = 0; code < 40000; ++code) {
        const auto [datum, kind, zone, hemisphere] = partsOf(code);
        // A zone of `noCode` marks a code that the decoder does not know.
        if (zone == noCode) continue;
        ++known;
        std::uint32_t again, index;
        ASSERT_TRUE(coordinateSystemCode(datum, kind, zone, hemisphere, again)) << code;
        // Parts are compared, not codes, since several codes may have the same parts and the
        // encoder returns the first that fits.
        EXPECT_EQ(partsOf(again), partsOf(code)) << code;
        EXPECT_TRUE(kind != StatePlane || statePlaneZoneIndex(zone, index)) << code;
    }
    // Without this count the loop would also pass if the decoder knew no code at all.
    EXPECT_EQ(known, 548);
}

TEST(GeoReferenceNaming, NumbersStatePlaneNamesAndVerticalDatums) {
    std::uint32_t number;
    EXPECT_TRUE(statePlaneZoneIndex(3900, number));
    EXPECT_EQ(statePlaneZoneTextId(number), 15507);
    // An unknown zone still sets the number, to one whose text is the general 15301, as for the
    // index 139 below.
    EXPECT_FALSE(statePlaneZoneIndex(3903, number));
    EXPECT_EQ(statePlaneZoneTextId(number), 15301);
    EXPECT_EQ(statePlaneZoneTextId(139), 15301);

    GeoVerticalDatum datum;
    EXPECT_FALSE(verticalDatumCode(GeoVerticalDatum::None, number));
    EXPECT_TRUE(verticalDatumCode(GeoVerticalDatum::Navd88, number));
    EXPECT_EQ(number, 5103u);
    EXPECT_TRUE(verticalDatumFromCode(5773, datum));
    EXPECT_EQ(datum, GeoVerticalDatum::Egm96);
}

TEST(GeoReferenceNaming, ANameIsDatumAndProjectionAndNeedsTheDatumsText) {
    StringBuffer name(u"as it was");
    // No texts are installed yet, so the buffer must keep its old content.
    nameGeographic(name, GeoDatum::Wgs84);
    EXPECT_EQ(name.utf8(), "as it was");

    // From here on the names show the numbers of their texts, such as 15114 for the datum and
    // 15305 for the projection, followed by the zone.
    const TextsById texts;
    nameUtmZone(name, GeoDatum::Wgs84, 33, GeoHemisphere::South);
    EXPECT_EQ(name.utf8(), "15114 15305:33");
    nameProjectionZone(name, GeoDatum::Nad27, StatePlane, 9999);
    EXPECT_EQ(name.utf8(), "15111 15306:9999");
    nameUnknownProjection(name, GeoDatum(77));
    EXPECT_EQ(name.utf8(), "15110 15301");
}

} // namespace
} // namespace Pictor
