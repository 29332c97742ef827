/*
 * Checks three kinds of property on their own, without any file. The common theme is what must
 * survive: the fields of a derived class when it is copied into a set, and the earlier value when
 * a setter refuses its arguments.
 */
#include "Pictor/Codecs/Georeference/Correlation.h"
#include "Pictor/Codecs/Georeference/PointProperties.h"

#include <gtest/gtest.h>

namespace Pictor {
namespace {

TEST(Correlation, ACopyInASetKeepsItsGeodeticFields) {
    FormatCodecGeoCorrelation placement;
    placement.setScaleValue(0.1);
    placement.setCoordinateSystemCode(32633);
    FormatCodecCorrelationSet set;
    set.add(placement);
    set.add(FormatCodecPointProperty(1, 2));
    // The set has two members, but the one at index 1 is a point and no correlation; -1 and 2 lie
    // outside.
    for (const int index : {-1, 1, 2}) EXPECT_EQ(set.correlation(index), nullptr);
    // The cast throws if the set kept only the base part of the placement.
    const auto& copy = dynamic_cast<const FormatCodecGeoCorrelation&>(*set.correlation(0));
    double scale = 0;
    copy.scaleValue(scale);
    EXPECT_EQ(scale, 0.1);
    EXPECT_TRUE(copy.hasScaleValue() && copy.hasCoordinateSystemCode());
}

TEST(PointProperty, KeepsTheFormOfItsFirstValues) {
    FormatCodecPointProperty point;
    EXPECT_TRUE(point.setPoint3i(-2, 5, 7));
    EXPECT_FALSE(point.setPoint2i(1, 1));
    EXPECT_FALSE(point.setPoint3d(1, 1, 1));
    std::int32_t x = 0, y = 0, z = 0;
    // A getter of another form refuses as well, so values are not converted between forms.
    EXPECT_FALSE(point.getPoint2i(x, y));
    EXPECT_TRUE(point.getPoint3i(x, y, z));
    EXPECT_EQ(std::tuple(x, y, z), std::tuple(-2, 5, 7));
}

TEST(LatLonProperty, RefusedAnglesChangeNothing) {
    FormatCodecLatLonProperty place;
    double latitude = 0, longitude = 0;
    EXPECT_FALSE(place.getDegrees(latitude, longitude));
    ASSERT_TRUE(place.setDegreesMinutesSeconds(10, 30, 15.5, -20, 15, 0));
    // Minutes and seconds must stay below 60 and degrees within 360 on either side, both limits
    // excluded.
    EXPECT_FALSE(place.setDegreesMinutesSeconds(1, 60, 0, 0, 0, 0));
    EXPECT_FALSE(place.setDegreesMinutesSeconds(1, 0, 0, 0, 0, 60));
    EXPECT_FALSE(place.setDegreesMinutesSeconds(1, 0, 0, -360, 0, 0));
    EXPECT_FALSE(place.setDegrees(360, 0));
    place.getSeconds(latitude, longitude);
    // The sign of the degrees covers the minutes: 10 * 3600 + 30 * 60 + 15.5 = 37815.5, and -(20 *
    // 3600 + 15 * 60) = -72900.
    EXPECT_EQ(std::pair(latitude, longitude), std::pair(37815.5, -72900.0));
    std::int32_t degrees[2];
    std::uint32_t minutes[2];
    place.getDegreesMinutesSeconds(degrees[0], minutes[0], latitude, degrees[1], minutes[1], longitude);
    EXPECT_EQ(std::tuple(degrees[0], minutes[0], latitude, degrees[1], minutes[1], longitude),
              std::tuple(10, 30u, 15.5, -20, 15u, 0.0));
}

} // namespace
} // namespace Pictor
