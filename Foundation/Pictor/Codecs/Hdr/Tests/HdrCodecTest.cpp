/*
 * Tests the Radiance codec on pictures built from a text header and raw row bytes. The same row is
 * written in three codings that must decode alike; further cases break the rows, the header or
 * single bytes, and check the damage flag or the test result.
 */
#include "Pictor/Codecs/Tests/FileBuilder.h"

namespace Pictor {
namespace {

// Each line in `variables` must bring its own line feed; the one added after them makes the empty
// line that ends the header.
Bytes pictureOf(const std::string& resolution, const Bytes& data, const std::string& variables = "") {
    return FileBuilder().text("#?RADIANCE\n" + variables + "\n" + resolution + "\n").add(data);
}

const Bytes oldRuns = {128, 64, 0, 129, 1, 1, 1, 6, 200, 10, 10, 0};
// After the marker come red, green, blue and exponent. Green, for instance, is 135, 64 (seven
// times 64), an empty count 0, and 1, 10 (one value).
const Bytes newRuns = {2, 2, 0, 8, 135, 128, 1, 200, 135, 64, 0, 1, 10, 134, 0, 2, 0, 10, 135, 129, 129, 0};

using HdrCodec = CodecTest;

TEST_F(HdrCodec, ThreeCodingsGiveTheSamePixels) {
    FileBuilder flat;
    std::vector<float> expected;
    for (int x = 0; x < 7; ++x) {
        flat.add({128, 64, 0, 129});
        expected.insert(expected.end(), {1.00390625f, 0.50390625f, 0.00390625f, 1});
    }
    flat.add({200, 10, 10, 0});
    expected.insert(expected.end(), {0, 0, 0, 1});
    for (const Bytes& data : {flat.bytes, oldRuns, newRuns}) {
        const FileReadDescriptor file(
            fileOf("sky.hdr", pictureOf("-Y 1 +X 8", data, "FORMAT=32-bit_rle_rgbe\n")));
        EXPECT_EQ(rowsOf(file.createRowProvider()), Rows{rowOf(expected)});
        EXPECT_FALSE(file.hasMetDamage());
    }
}

// Rows have 260 pixels. One pixel and counts of 3 and 256 fill them; a count of 4 makes 261. In
// the component case, two runs of 127 fit and the third would reach 381.
TEST_F(HdrCodec, RunsMustFillTheirRowExactly) {
    const struct {
        const char* name;
        Bytes data;
        bool isDamaged = true;
    } cases[] = {
        {"a second marker counts 256 each", {10, 20, 30, 128, 1, 1, 1, 3, 1, 1, 1, 1}, /*isDamaged=*/false},
        {"past the end", {10, 20, 30, 128, 1, 1, 1, 4, 1, 1, 1, 1}},
        {"marker first", {1, 1, 1, 4, 1, 1, 1, 1}},
        {"component past the end", {2, 2, 1, 4, 255, 0, 255, 0, 255, 0}},
        {"cut off", {10, 20, 30, 128}},
    };
    for (const auto& test : cases) {
        const FileReadDescriptor file(fileOf("sky.hdr", pictureOf("-Y 1 +X 260", test.data)));
        // Damage is found while rows are decoded, so they are read although their values are not
        // compared.
        rowsOf(file.createRowProvider());
        EXPECT_EQ(file.hasMetDamage(), test.isDamaged) << test.name;
    }
}

TEST_F(HdrCodec, RefusesOtherOrientationsAndColorSpaces) {
    for (const char* resolution : {"-Y 2 -X 3", "+Y 2 +X 3", "+X 3 -Y 2", "-Y 0 +X 3", "-Y 2"})
        EXPECT_EQ(testAs(CodecKind::Hdr, pictureOf(resolution, oldRuns)), FileEncodingUnsupported)
            << resolution;
    for (const std::string& line : {std::string("FORMAT=32-bit_rle_xyze"), std::string(512, 'x')})
        EXPECT_EQ(testAs(CodecKind::Hdr, pictureOf("-Y 1 +X 8", oldRuns, line + "\n")),
                  FileEncodingUnsupported);
}

TEST_F(HdrCodec, DamageDoesNoHarm) {
    expectNoHarmFromDamage(pictureOf("-Y 2 +X 8", FileBuilder().add(newRuns).add(oldRuns)), CodecKind::Hdr);
}

} // namespace
} // namespace Pictor
