/*
 * Tests the table of codecs: registering, lookup by place and by kind, and removal, then the facts
 * that a codec states about itself. The table outlives a test, so the first one, which expects it
 * empty at the start, also empties it at the end.
 */
#include "Pictor/Codecs/CodecTable.h"

#include "Pictor/Codecs/Framework/CodecInterfaces.h"

#include <gtest/gtest.h>

namespace Pictor {
namespace {

TEST(CodecTable, MakesCodecsOnDemandAndKeepsTheirPlaces) {
    EXPECT_EQ(codecByKind(CodecKind::Bmp), nullptr);
    EXPECT_EQ(registerCodecs(), codecKindCount);
    // Registering again must not add the codecs a second time.
    EXPECT_EQ(registerCodecs(), codecKindCount);
    ImageFormatCodec* const bmp = enabledCodec(0);
    ASSERT_NE(bmp, nullptr);
    EXPECT_TRUE(bmp->matchesExtension("dib"));
    EXPECT_EQ(codecByKind(CodecKind::Bmp), bmp);
    EXPECT_EQ(codecByKind(CodecKind::Png), enabledCodec(8));
    EXPECT_EQ(codecApiVersion(codecKindCount - 1)->majorVersion(), 7);
    for (int outside : {-1, codecKindCount}) {
        EXPECT_EQ(enabledCodec(outside), nullptr);
        EXPECT_EQ(codecApiVersion(outside), nullptr);
        EXPECT_EQ(createCodec(CodecKind(outside)), nullptr);
    }
    // The pointer in bmp is not used from here on, as its codec may be gone.
    unregisterCodecs(0);
    EXPECT_EQ(registerCodecs(), codecKindCount);
    EXPECT_NE(enabledCodec(0), nullptr);
    unregisterCodecs(-1);
    EXPECT_EQ(enabledCodec(0), nullptr);
}

// Codecs made by createCodec need no registration. An extension may have a leading dot, but has to
// match in full and in case.
TEST(CodecTable, CodecsStateTheirFacts) {
    int version[5], major, minor;
    const auto png = createCodec(CodecKind::Png);
    png->getVersion(version[0], version[1], version[2], version[3], version[4]);
    EXPECT_EQ(std::vector(version, version + 5), (std::vector{1, 1, 114, 0, 1}));
    png->getApiVersion(major, minor);
    EXPECT_EQ(major, 7);
    EXPECT_TRUE(png->supportsFeature(StreamingFeature));
    EXPECT_FALSE(png->supportsFeature(1));
    EXPECT_TRUE(png->matchesExtension(".png"));
    EXPECT_FALSE(png->matchesExtension("PNG"));
    EXPECT_FALSE(png->matchesExtension("pn"));
}

} // namespace
} // namespace Pictor
