/*
 * Checks the color that a rendering gives to the middle cell of a 3 x 3 DEM, whose neighbors
 * determine slope, aspect and shade. Each case opens a DemText, asks its frame for a rendering
 * with the given settings and compares one gray value.
 */
#include "Pictor/Codecs/Dem/DemVizRowIterator.h"

#include "Pictor/Codecs/Dem/DemReader.h"
#include "Pictor/Codecs/Dem/Tests/DemText.h"

namespace Pictor {
namespace {

using DemRendering = DemTest;

TEST_F(DemRendering, ColorsTheMiddleCell) {
    using enum DemColourMode;
    const DemText flat = {.profiles = std::vector(3, DemText::Profile{{250, 250, 250}})};
    const DemText eastward = {
        .profiles = {{{220, 220, 220}}, {{250, 250, 250}}, {{280, 280, 280}}}}; // rises by 45 degrees
    // Rises by 10 per cell of 10, thus also by 45 degrees, and faces south.
    const DemText northward = {.profiles = std::vector(3, DemText::Profile{{240, 250, 260}})};
    const DemText island = {.profiles = {{{-9999, -9999, -9999}}, {{-9999, 250, -9999}}, {{-9999}}}};
    DemText inFeet = eastward;
    inFeet.fields = {{528, "     2     1"}};
    // The elevations range from 100 to 400, so 250 is halfway: 50 + 205 / 2, cut to 152, or 150
    // between the table's 200 and 100. A slope of 45 degrees is half of 90 and gives 152 as well.
    // With elevations in feet the rise is 9.144 m over 30 m, about 17 degrees, hence 88. Void
    // neighbors add no slope, which leaves 50.
    const struct {
        const char* name;
        DemText dem;
        DemDisplaySettings settings;
        int gray;
    } cases[] = {
        {"gradient", flat, {}, 152},
        {"upper class", flat, {.colourMode = Classes}, 255},
        {"falling table", flat, {.colourTable = {{}, {200, 200, 200, 255}, {100, 100, 100, 255}}}, 150},
        {"shade of flat ground", flat, {.colourMode = Classes, .hillshade = true}, 207},
        {"shade only", flat, {.colourMode = ShadeOnly, .hillshade = true}, 216},
        {"facing the sun", eastward, {.colourMode = Classes, .hillshade = true}, 233},
        {"away from the sun", northward, {.colourMode = Classes, .hillshade = true}, 134},
        {"slope", eastward, {.quantity = DemQuantity::Slope}, 152},
        {"slope in feet over metres", inFeet, {.quantity = DemQuantity::Slope}, 88},
        {"slope beside voids", island, {.quantity = DemQuantity::Slope}, 50},
        {"facing south", northward, {.quantity = DemQuantity::Aspect}, 203},
    };
    for (const auto& each : cases) {
        const auto rows = dynamic_cast<DemReadFileFrame&>(*open(each.dem)).createRendering(each.settings);
        const auto gray = std::uint8_t(each.gray);
        EXPECT_EQ(samplesOf<DemColour>(*rows)[1][1], (DemColour{gray, gray, gray, 255})) << each.name;
    }
    // The third profile has a single number, so this cell lies beyond its end and is void without
    // being in the file.
    EXPECT_EQ(samplesOf<DemColour>(*dynamic_cast<DemReadFileFrame&>(*open(island)).createRendering({}))[2][2],
              DemColour());
}

} // namespace
} // namespace Pictor
