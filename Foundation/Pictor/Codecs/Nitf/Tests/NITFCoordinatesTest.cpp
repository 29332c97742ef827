/*
 * Checks two ways to reach ground coordinates: grid references given as text become UTM positions,
 * and a rational polynomial model is inverted to find the ground point for a sample and a line.
 * Both functions return an empty result when there is no answer. The model test fills a single set
 * of coefficients step by step, so the order of its statements matters.
 */
#include "Pictor/Codecs/Nitf/NITFCoordinates.h"

#include <gtest/gtest.h>

namespace Pictor {
namespace {

TEST(NITFCoordinates, ConvertsMgrsToUtm) {
    using enum GeoHemisphere;
    // The digits split into two equal halves, easting first, and their count sets the unit. In
    // 4QFJ1267 the halves 12 and 67 are kilometres, added to the corner (600000, 2300000) of
    // square FJ.
    const std::pair<const char*, UtmPosition> cases[] = {
        {"33UXP0500444993", {33, North, 605004, 5344993}}, {"32UNU", {32, North, 500000, 5300000}},
        {" 4qfj1267", {4, North, 612000, 2367000}},        {"56HLH3487352266", {56, South, 334873, 6252266}},
        {"33XWG1481383357", {33, North, 514813, 8683357}},
    };
    for (const auto& [text, expected] : cases) {
        const auto position = convertMgrsToUtm(text);
        ASSERT_TRUE(position) << text;
        EXPECT_EQ(std::tie(position->zone, position->hemisphere, position->easting, position->northing),
                  std::tie(expected.zone, expected.hemisphere, expected.easting, expected.northing))
            << text;
    }
    for (const char* text : {"", "ZAH1234", "033UXP", "61UAP", "33UX12", "33UXPP", "33UXO", "33UXP123",
                             "33UXP123456123456", "34XDG", "31UJP", "33UXW", "33YXP"})
        EXPECT_FALSE(convertMgrsToUtm(text)) << text;
}

TEST(NITFCoordinates, SolvesACubicModelOrSaysThatItCannot) {
    NITFRpc rpc{.offset = {.latitude = 50, .longitude = 10, .height = 300}, .scale = {1, 1, 1, 2, 1}};
    EXPECT_FALSE(solveRpcGround(rpc, 0, 0));

    // Terms with the height count for nothing. At L = 1/2 and P = -1/4 the others give these values.
    rpc.sampleNumerator = {0, 1, 0, 9, 0.125, 9, 9, 0.25, 0, 9, 9, 0.125, 0, 9, 0.25};
    rpc.lineNumerator = {0, 0, 1, 9, 0, 9, 9, 0, 0.25, 9, 9, 0, 0.5, 9, 0, 0.5};
    rpc.sampleDenominator = {1};
    rpc.lineDenominator = {1, 0.5};
    // At L = 1/2 the line denominator is 1 + 0.5 * 0.5 = 1.25. The ground point is 10 + 2 * 0.5 =
    // 11 east and 50 - 0.25 = 49.75 north.
    const auto ground = solveRpcGround(rpc, 0.546875, -0.2265625 / 1.25);
    ASSERT_TRUE(ground);
    EXPECT_NEAR(ground->x, 11, 1e-8);
    EXPECT_NEAR(ground->y, 49.75, 1e-8);
    EXPECT_EQ(ground->z, 300);

    // The least value is 3/4, at L = -1/2, so the search has to end without a solution.
    rpc.sampleNumerator = {1, 1, 0, 0, 0, 0, 0, 1}; // 1 + L + L * L is never 0
    EXPECT_FALSE(solveRpcGround(rpc, 0, 0));
}

} // namespace
} // namespace Pictor
