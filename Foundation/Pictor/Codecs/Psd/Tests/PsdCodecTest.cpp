/*
 * Writes tiny documents in memory, two rows of one pixel, and checks what the codec reads from
 * them. A `PsdFile` turns into bytes through its conversion operator, so each case changes just
 * the fields it is about. The rows are decoded first and `hasMetDamage` is asked afterwards, since
 * damage to the composite shows while decoding.
 */
#include "Pictor/Codecs/Psd/PsdReader.h"
#include "Pictor/Codecs/Tests/FileBuilder.h"

namespace Pictor {
namespace {

// Of 1 x 2 pixels.
struct PsdFile {
    operator Bytes() const {
        FileBuilder file;
        file.text("8BPS").big<std::uint16_t>({version, 0, 0, 0, channels}).big<std::uint32_t>({2, width});
        // The second section has length 4, and the -1 is its four bytes of content. A reader that
        // does not skip it looks for the composite in the wrong place.
        file.big<std::uint16_t>({depth, int(mode)}).big<std::uint32_t>({0, 4, -1, 0});
        file.big<std::uint16_t>({int(compression)});
        if (compression == PsdCompression::RunLength) {
            // Each plane has two rows: the first entry takes the stated length, the second is 0.
            for (int plane = 0; plane < channels; ++plane)
                file.big<std::uint16_t>({rowBytes.empty() ? 0 : rowBytes[std::size_t(plane)], 0});
        }
        return file.add(data);
    }

    int version = 1;
    int width = 1;
    int channels = 3;
    int depth = 8;
    PsdColorMode mode = PsdColorMode::Rgb;
    PsdCompression compression = PsdCompression::Raw;
    Bytes data = {1, 2, 3, 4, 5, 6};
    std::vector<int> rowBytes = {}; // that the table states for each plane
};

// 255 repeats 1 twice for plane 0. Then 2 and 3 fill plane 1, and 99 is dropped. 250 stands for
// seven 4s, of which plane 2 takes two. 128 is an empty run.
const PsdFile withRuns = {.channels = 4,
                          .compression = PsdCompression::RunLength,
                          .data = {128, 255, 1, 0, 2, 1, 3, 99, 250, 4, 128, 1, 5, 6}};

using PsdCodec = CodecTest;

TEST_F(PsdCodec, DeliversTheComposite) {
    const Rows zeros(2, Bytes(4));
    const struct {
        const char* name;
        PsdFile file;
        Rows rows;
    } cases[] = {
        {"raw", {}, {{1, 3, 5, 255}, {2, 4, 6, 255}}},
        {"runs that pass their planes", withRuns, {{1, 2, 4, 5}, {1, 3, 4, 6}}},
        {"gray with alpha", {.channels = 2, .mode = PsdColorMode::Gray}, {{1}, {2}}},
        {"16 bits", {.channels = 1, .depth = 16, .mode = PsdColorMode::Gray}, {{1}, {3}}},
        {"cut off", {.channels = 4}, zeros},
        {"zip", {.compression = PsdCompression(2)}, zeros},
        {"CMYK", {.channels = 4, .mode = PsdColorMode(4)}, {}},
        {"RGB of two channels", {.channels = 2}, {}},
    };
    // Unsupported models give no rows and no damage, while undecodable composites give zeros and
    // damage.
    for (const auto& test : cases) {
        const FileReadDescriptor file(fileOf("layers.psd", test.file));
        EXPECT_EQ(rowsOf(file.createRowProvider()), test.rows) << test.name;
        EXPECT_EQ(file.hasMetDamage(), test.rows == zeros) << test.name;
    }
}

TEST_F(PsdCodec, PlanesOfAnotherLengthThanStatedAreReported) {
    PsdFile document = withRuns;
    // The planes take 3, 5, 3 and 3 coded bytes, so a stated 4 is wrong.
    for (const int firstPlane : {3, 4}) {
        document.rowBytes = {firstPlane, 5, 3, 3};
        const FileReadDescriptor file(fileOf("layers.psd", document));
        rowsOf(file.createRowProvider());
        EXPECT_EQ(file.hasMetDamage(), firstPlane != 3);
    }
}

TEST_F(PsdCodec, RefusesLargeDocuments) {
    EXPECT_EQ(testAs(CodecKind::Psd, PsdFile{.version = 2}), FileOfOtherFormat);
    EXPECT_EQ(testAs(CodecKind::Psd, PsdFile{.width = 30001}), FileEncodingUnsupported);
}

TEST_F(PsdCodec, DamageDoesNoHarm) {
    for (const PsdFile& file : {PsdFile(), withRuns}) expectNoHarmFromDamage(Bytes(file), CodecKind::Psd);
}

} // namespace
} // namespace Pictor
