/*
 * Tests the readers of projection, color file and metadata on short texts, without files. Most
 * inputs mix good entries with ones that must be passed over, and the checks cover both what was
 * set and what stayed empty.
 */
#include "Pictor/Codecs/BaiGrid/BaiGridTexts.h"

#include <gmock/gmock.h>

namespace Pictor {
namespace {

using testing::ElementsAre;
using testing::Pair;

// at() throws if the color map is empty, so a missing map fails the test.
std::vector<int> colorAt(const BAIGridColors& colors, std::size_t index) {
    return {colors.colorMap.at(3 * index), colors.colorMap.at(3 * index + 1),
            colors.colorMap.at(3 * index + 2)};
}

// The domains sit in the third <attr>. Value 2 occurs twice and 11 has no definition. The titles
// before the ramp contain no '0', where the reader starts.
std::string metadataWith(const std::string& ramp) {
    return "<metadata><eainfo><detailed><attr/><attr/><attr><attrdomv>"
           "<edom><edomv>2</edomv><edomvd>Forest</edomvd></edom><edom><edomv>11</edomv></edom>"
           "<edom><edomv>2</edomv><edomvd>Again</edomvd></edom></attrdomv></attr></detailed>"
           "<overview><eaover>Value Red Green Blue " +
           ramp + "</eaover></overview></eainfo></metadata>";
}

TEST(BaiGridTexts, ProjectionValuesMayBeCutShortOrMissing) {
    // "Old" alone must find the datum, and Zone is the last word, so it has no value.
    const BAIGridProjection projection =
        readProjection("projection\tSP\r\nDatum Old Hawaii Datum\nUnits DD\nZone");
    EXPECT_EQ(projection.kind, GeoProjectionKind::StatePlane);
    EXPECT_EQ(projection.datum, GeoDatum::OldHawaiian);
    EXPECT_EQ(projection.units, GroundUnits::Degree);
    EXPECT_FALSE(projection.zone);
    // No projection name starts with this longer word.
    EXPECT_EQ(readProjection("Projection STATEPLANE").kind, GeoProjectionKind::None);
}

TEST(BaiGridTexts, AColorFileSkipsWhatIsNoEntry) {
    // Entry 7 is the one that counts, and its fifth word is ignored. The others are a comment, two
    // indices out of range and a line without blue.
    const BAIGridColors colors = readColorFile("# 1 2 3\r\n7 255 0 9 red\r\n300 1 2 3\n-1 1 2 3\n5 1 2\n");
    EXPECT_THAT(colorAt(colors, 7), ElementsAre(255, 0, 9));
    EXPECT_THAT(colorAt(colors, 0), ElementsAre(0, 0, 0));
    EXPECT_TRUE(readColorFile("5 1 2\n").colorMap.empty());
}

TEST(BaiGridTexts, MetadataGivesColorsAndDomainsOrNeither) {
    const BAIGridColors colors = readMetadata(metadataWith("0 0.5 1.0 0.0000000001 1.0 0.0 1.000000000"));
    EXPECT_THAT(colorAt(colors, 0), ElementsAre(127, 255, 0));
    EXPECT_THAT(colorAt(colors, 1), ElementsAre(255, 0, 255));
    // The keys are texts, so "11" sorts before "2".
    EXPECT_THAT(colors.domains, ElementsAre(Pair("11", ""), Pair("2", "Forest")));
    // One token too few for a second color, no tokens at all, and an index without a color.
    for (const char* ramp : {"0 0.5 1.0 0.0000000001 1.0 0.0", "", "0"})
        EXPECT_TRUE(readMetadata(metadataWith(ramp)).domains.empty()) << ramp;
}

} // namespace
} // namespace Pictor
