/*
 * Tests the reading of IG4 and RLC files on small files that are built here byte by byte. The
 * helpers at the top make the blocks, and TrailerFile appends them to the image data and adds a
 * trailer when it is converted to bytes. Each fixture supplies sound files of its format. The
 * tests then compare rows, frames and properties with values worked out by hand, or change some
 * bytes and check what is refused or turns white.
 */
#include "Pictor/Codecs/Ccitt/CcittEncoder.h"
#include "Pictor/Codecs/Tests/GeoImages.h"
#include "Pictor/Codecs/TrailerRaster/TrailerProperties.h"

#include <filesystem>
#include <numbers>

namespace Pictor {
namespace {

using enum TrailerEntryKind;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

// Only the low 16 bits of each number are written, the high byte first: 800 becomes 0x03, 0x20.
Bytes bigEndianWords(const std::vector<int>& words) {
    Bytes bytes;
    for (const int word : words) bytes.insert(bytes.end(), {std::uint8_t(word >> 8), std::uint8_t(word)});
    return bytes;
}

// An image header, or with a file name an image reference.
Bytes blockOf(const PlacementBlock& block) {
    Bytes bytes(200);
    std::ranges::copy(
        bytesOf<double>({block.originX, block.originY, block.scale, block.resolution, block.degrees}),
        bytes.begin());
    putLittleEndian<std::int32_t>(&bytes[44], block.quarterTurns);
    bytes[48] = block.foreground;
    std::ranges::copy(block.fileName, &bytes[56]);
    // The 8 bytes in front are added last, so that the offsets above are the same for both kinds
    // of block. They make it 208 bytes long. Rows and columns get one byte each here and must stay
    // below 256.
    if (block.fileName.empty())
        bytes.insert(bytes.begin(),
                     {0, 0, 0, 0, std::uint8_t(block.rows), 0, std::uint8_t(block.columns), 0});
    return bytes;
}

// The doubles of each record are 1, 2, 3 and so on.
Bytes editsOf(std::initializer_list<std::array<std::uint8_t, 3>> kindsFlagsAndPoints) {
    // A record is 168 bytes long: 8 for its head, of which the first three are given, and 20
    // doubles from byte 8 on.
    Bytes bytes;
    for (const auto& head : kindsFlagsAndPoints) {
        std::uint8_t record[168] = {head[0], head[1], head[2]};
        for (int i = 1; i <= 20; ++i) putLittleEndian<double>(record + 8 * i, i);
        bytes.insert(bytes.end(), std::begin(record), std::end(record));
    }
    return bytes;
}

// Collects the image data and the blocks in `bytes`, and an entry for each block in `entries`. The
// trailer itself is made by the conversion, which leaves the object as it is.
struct TrailerFile {
    TrailerFile& add(TrailerEntryKind kind, const Bytes& block, int itemCount = 0) {
        // The offset is the size before the block is appended. It holds in the finished file
        // because the trailer goes behind all blocks.
        entries.push_back({kind, itemCount, std::uint32_t(bytes.size()), std::uint32_t(block.size())});
        bytes.insert(bytes.end(), block.begin(), block.end());
        return *this;
    }
    operator Bytes() const {
        Bytes trailer = {0, 0, 0, 0, 0, 0, 0, 0, 0x1A, 0x1A, 0x55, 0x64, 0x73, 0x82, 0x43, 0x4A};
        trailer.resize(344);
        trailer[22] = std::uint8_t(entries.size());
        // The format lies within the first entry, at its bytes 2 and 3. The loop below does not
        // write to these, so the order of the two steps does not matter.
        trailer[26] = std::uint8_t(format);
        // There is room for 20 entries, as 24 + 20 * 16 = 344. More would be written past the end
        // of the trailer.
        for (std::uint8_t* at = &trailer[24]; const TrailerEntry& entry : entries) {
            putLittleEndian<TrailerEntryKind>(at, entry.kind);
            putLittleEndian<std::int16_t>(at + 6, std::int16_t(entry.itemCount));
            putLittleEndian<std::uint32_t>(at + 8, entry.offset);
            putLittleEndian<std::uint32_t>(at + 12, entry.lengthOrEnd);
            at += 16;
        }
        trailer.insert(trailer.begin(), bytes.begin(), bytes.end());
        return trailer;
    }

    TrailerFormat format;
    Bytes bytes;
    Trailer entries = {};
};

class Ig4Codec : public CodecTest {
protected:
    // 16 x 40 in strips of 16 rows. `alter` gets the strip table.
    TrailerFile ig4File(const std::function<void(Bytes&)>& alter = {}) const {
        // The height comes first, so the image is 40 rows high and 16 pixels wide.
        TrailerFile file{TrailerFormat::Ig4, bigEndianWords({40, 16})};
        // 3 strips of 16 rows, little-endian. The size of 1032 is that of a full table with 256
        // offsets, of which three are set.
        Bytes table = {3, 0, 16, 0};
        table.resize(1032);
        const auto encoder = createCCITTEncoder();
        encoder->initialize(CcittMode::Group4, CcittBitOrder::LowBitFirst, CcittOption::None, 16);
        for (std::size_t strip = 0; strip < 3; ++strip) {
            Bytes pixels;
            // The third strip has only rows 32 to 39, since the image ends before 3 * 16 = 48.
            for (std::size_t y = 16 * strip; y < std::min(16 * strip + 16, rows.size()); ++y)
                pixels.insert(pixels.end(), rows[y].begin(), rows[y].end());
            std::uint8_t code[1000];
            std::size_t count;
            encoder->encodeBlock(pixels.data(), pixels.size(), code, sizeof code, count);
            putLittleEndian<std::uint32_t>(&table[8 + 4 * strip], std::uint32_t(file.bytes.size()));
            file.bytes.insert(file.bytes.end(), code, code + count);
        }
        // This has to come before the table is added, or the end would include the table. The
        // entry has no block, so it does not go through add().
        file.entries.push_back({EndOfStrips, 0, 0, std::uint32_t(file.bytes.size())});
        if (alter) alter(table);
        return file.add(StripTable, table);
    }

    // Each row differs from all others in its first byte, so a row in the wrong place is noticed.
    // Row 7 is 7 and the low byte of 259, which is 3.
    const Rows rows = [] {
        Rows made;
        for (int y = 0; y < 40; ++y) made.push_back({std::uint8_t(y), std::uint8_t(y * 37)});
        return made;
    }();
};

TEST_F(Ig4Codec, DamageInAStripEndsWithThatStrip) {
    Bytes bytes = ig4File();
    // The extension is not that of the format, so the file has to be told by its content.
    const FileReadDescriptor sound(fileOf("sound.bin", bytes));
    EXPECT_EQ(rowsOf(sound.createRowProvider()), rows);
    EXPECT_FALSE(sound.hasMetDamage());

    bytes[4] = 0x80; // a bad code word
    const FileReadDescriptor damaged(fileOf("damaged.ig4", bytes));
    Rows expected = rows;
    // The code of the first strip starts right after the 4 bytes of the size, so its 16 rows
    // become white. The others have offsets of their own and are read as before.
    std::fill_n(expected.begin(), 16, Bytes(2));
    EXPECT_EQ(rowsOf(damaged.createRowProvider()), expected);
    EXPECT_TRUE(damaged.hasMetDamage());
}

TEST_F(Ig4Codec, RefusesStripsThatDoNotFit) {
    // Each case overwrites two bytes of the table: the count at 0, the rows at 2, or the low half
    // of the second or third offset at 12 or 16. With 13 rows, 3 strips cover just 39 of 40. The
    // second offset of 2 is below the first, which is 4, and 60000 lies behind the end of the
    // strips.
    const struct {
        const char* name;
        std::size_t offset;
        std::uint16_t value;
    } cases[] = {{"300 strips", 0, 300},
                 {"no rows in a strip", 2, 0},
                 {"too few rows", 2, 13},
                 {"falling offsets", 12, 2},
                 {"beyond the end", 16, 60000}};
    for (const auto& test : cases) {
        const auto alter = [&](Bytes& table) {
            putLittleEndian<std::uint16_t>(&table[test.offset], test.value);
        };
        EXPECT_FALSE(readsAnImage(ig4File(alter), CodecKind::Ig4)) << test.name;
    }
}

TEST_F(Ig4Codec, ListsPlacementDensityColorAndEdits) {
    const TextsById texts;
    constexpr std::uint8_t rectangle = 0, polygon = 1, circle = 2, arc = 4, flagged = 4;
    // Three of the six records are kept. The circle has a flag other than 4, the first polygon has
    // 11 points where 10 are allowed, and kind 9 is unknown.
    const Bytes edits =
        editsOf({{rectangle, flagged}, {circle, 1}, {polygon, 0, 11}, {polygon, 0, 10}, {9}, {arc}});
    // The edits claim 30000 items, but reading has to stop after the six records that the block
    // holds.
    const FileReadDescriptor file(
        fileOf("plan.ig4",
               ig4File()
                   .add(ImageHeader,
                        blockOf({.originX = 5, .originY = 6, .scale = 50, .resolution = 200, .degrees = 30}))
                   .add(TrailerEntryKind::RasterEdits, edits, /*itemCount=*/30000)));
    // 200 pixels per inch make 0.005 inches per pixel, times the scale of 50 is 0.25. The 30
    // degrees have no effect in this format.
    EXPECT_THAT(numbersOf(*placementOf(file)), ElementsAre(5, 6, 0.25, 0.25, 0));
    // Placement, density, color, and all edits together as one property.
    EXPECT_EQ(file.properties()->count(), 4);
    EXPECT_EQ(dynamic_cast<Ig4Property&>(*file.property(PropertyId::Color)).propertyNumber(), 1);

    const auto property = file.property(u"6108");
    const auto& set = dynamic_cast<const Ig4RasterEdits&>(*property);
    ASSERT_EQ(set.count(), 3);
    const auto& first = dynamic_cast<const Ig4RectangleEdit&>(*set.member(0));
    EXPECT_TRUE(first.isFlagged());
    // The file has 1, 2, 3, 4. The second and the fourth number change places in the shape.
    EXPECT_THAT(first.shape().values, ElementsAre(1, 4, 3, 2));
    // The tenth point is made of the doubles 19 and 20, the last ones of the record.
    EXPECT_EQ(dynamic_cast<const Ig4PolygonEdit&>(*set.member(1)).shape().points.at(9).y, 20);
    const auto& last = dynamic_cast<const Ig4ArcEdit&>(*set.member(2));
    EXPECT_THAT(last.shape().values, ElementsAre(3, 4, 5, 6));
    // The edits have number 2 and their kinds follow from 3 on, so kind 4 has 2 + 1 + 4 = 7.
    EXPECT_EQ(last.propertyNumber(), 7);
    EXPECT_EQ(last.name().utf8(), "6118");
}

TEST_F(Ig4Codec, DamageDoesNoHarm) {
    // The file has strips, their table, a header and an edit, so the damage can fall into each
    // sort of block.
    expectNoHarmFromDamage(ig4File()
                               .add(ImageHeader, blockOf({.scale = 1}))
                               .add(TrailerEntryKind::RasterEdits, editsOf({{1, 0, 3}}), 1),
                           CodecKind::Ig4, {.rounds = 1500});
}

class RlcCodec : public CodecTest {
protected:
    // Blank, and large enough that a trailer does not make its file too long.
    static TrailerFile blankFile() {
        std::vector<int> words = {20, 100};
        // All 20 rows have a count of 0. The file is thus 44 bytes long, while up to 4040 are
        // allowed for its size.
        words.resize(2 + 20);
        return {TrailerFormat::Rlc, bigEndianWords(words)};
    }
    static Bytes referenceTo(const std::string& name) { return blockOf({.scale = 1, .fileName = name}); }

    // The last row has runs from 2 to 9 and from 9 to 19, which touch. Counted from the left they
    // are pixels 11 to 17 and 1 to 10, together 0x7F, 0xFF, 0xC0.
    const Bytes small = bigEndianWords({3, 20, /* rows: */ 2, 0, 3, 17, 20, 0, 2, 2, 9, 9, 19});
    const Rows smallRows = {{0xE0, 0x00, 0x70}, {0, 0, 0}, {0x7F, 0xFF, 0xC0}};
};

TEST_F(RlcCodec, RunsCountFromTheRightEdge) {
    EXPECT_EQ(rowsOf(FileReadDescriptor(fileOf("runs.bin", small)).createRowProvider()), smallRows);
}

TEST_F(RlcCodec, IsToldByItsStructure) {
    // A case without a result expects a foreign file. The one with a trailer is 800 wide, which
    // allows 1602 bytes; its 354 therefore pass the test of the size, and the run up to 900 is
    // what fails.
    const struct {
        const char* name;
        Bytes file;
        FileTest test = FileOfOtherFormat;
    } cases[] = {
        {"two empty rows", bigEndianWords({2, 8, 0, 0}), FileReadable},
        {"one empty row", bigEndianWords({1, 8, 0})},
        {"overlapping runs", bigEndianWords({1, 8, 2, 0, 4, 3, 5})},
        {"a run beyond the width", bigEndianWords({1, 8, 1, 0, 9})},
        {"the same with a trailer", TrailerFile{TrailerFormat::Rlc, bigEndianWords({1, 800, 1, 0, 900})},
         FileTruncated},
        {"cut off", bigEndianWords({2, 8, 1, 0, 4})},
    };
    for (const auto& test : cases)
        EXPECT_EQ(codecByKind(CodecKind::Rlc)->testFile(fileOf("a.rlc", test.file), nullptr), test.test)
            << test.name;
}

TEST_F(RlcCodec, RowsAreWhiteFromARunBeyondTheWidthOn) {
    // The codec is named because the structure test would refuse this file. In the second row the
    // run from 0 to 1 is sound but is lost with the one that ends at 9. The third row would be
    // black by itself.
    const FileReadDescriptor file(fileOf("wide.rlc", bigEndianWords({3, 8, 1, 0, 8, 2, 0, 1, 4, 9, 1, 0, 8})),
                                  codecByKind(CodecKind::Rlc));
    EXPECT_EQ(rowsOf(file.createRowProvider()), (Rows{{0xFF}, {0}, {0}}));
    EXPECT_TRUE(file.hasMetDamage());
}

TEST_F(RlcCodec, QuarterTurnsMoveTheOrigin) {
    constexpr double quarter = std::numbers::pi / 2;
    const struct {
        double degrees;
        int quarterTurns;
        // The header has no resolution, so a pixel counts as one inch. With a scale of 2 the image
        // covers 200 x 40. A quarter turn moves the origin to 5 + 40 = 45, a half turn to 205 and
        // 46, and three quarters to 6 + 200 = 206. The 30 degrees leave it in place.
        std::vector<double> placement;
    } cases[] = {{30, 0, {5, 6, 2, 2, quarter / 3}},
                 {0, 1, {45, 6, 2, 2, quarter}},
                 {90, 1, {205, 46, 2, 2, 2 * quarter}},
                 {270, 0, {5, 206, 2, 2, 3 * quarter}}};
    for (const auto& test : cases) {
        const Bytes header = blockOf({.originX = 5,
                                      .originY = 6,
                                      .scale = 2,
                                      .degrees = test.degrees,
                                      .quarterTurns = test.quarterTurns,
                                      .rows = 20,
                                      .columns = 100});
        const FileReadDescriptor file(fileOf("turned.rlc", blankFile().add(ImageHeader, header)));
        EXPECT_THAT(numbersOf(*placementOf(file)), Pointwise(DoubleNear(1e-12), test.placement));
    }
}

TEST_F(RlcCodec, ReferencesAreFramesAndNeverLeadOutOfTheFolder) {
    std::filesystem::create_directory(testPath("plans"));
    fileOf("plans/detail.rlc", small);
    const FileSpecifier outside = fileOf("outside.rlc", small);
    const FileSpecifier path =
        fileOf("plans/plan.rlc", blankFile()
                                     .add(ImageHeader, blockOf({.scale = 1}))
                                     .add(ImageReference, referenceTo("../outside.rlc"))
                                     .add(ImageReference, referenceTo(testPath("outside.rlc")))
                                     .add(ImageReference, referenceTo("D:\\OLD\\DETAIL.RLC"))
                                     .add(TrailerEntryKind::RasterEdits, editsOf({{2}}), 1));
    FileReadDescriptor file(path);
    // The frames are the header's and that of detail.rlc. The first two references are cut to
    // "outside.rlc", which is not in the folder "plans".
    ASSERT_EQ(file.frameCount(), 2);
    EXPECT_TRUE(dynamic_cast<RlcRasterEdits*>(file.property(PropertyId::CodecSpecific).get()));
    ASSERT_TRUE(file.selectFrame(1));
    EXPECT_EQ(rowsOf(file.createRowProvider()), smallRows);
    EXPECT_TRUE(dynamic_cast<RlcImageReference*>(file.property(PropertyId::CodecSpecific).get()));
    // Placement, density, the reference and the color.
    EXPECT_EQ(file.properties()->count(), 4); // no edits

    struct Resolver : ReadArgument {
        bool locateSideCar(const ImageFormatCodec*, const FileSpecifier&, const StringBuffer&,
                           FileSpecifier&) override {
            return false;
        }
        bool findRelatedFile(const ImageFormatCodec*, const FileSpecifier&, const FileSpecifier& candidate,
                             FileSpecifier& found) override {
            found = allowed;
            // Just the relative path is accepted, exactly as the file has it. The absolute one is
            // still left out, so one frame is added to the two.
            return candidate.path().utf8() == "../outside.rlc";
        }
        FileSpecifier allowed;
    } resolver;
    resolver.allowed = outside;
    EXPECT_EQ(FileReadDescriptor(path, &resolver).frameCount(), 3);
}

TEST_F(RlcCodec, DamageDoesNoHarm) {
    const Bytes plan = blankFile()
                           .add(ImageHeader, blockOf({.scale = 1}))
                           .add(ImageReference, referenceTo("detail.rlc"))
                           .add(TrailerEntryKind::RasterEdits, editsOf({{3}}), 1);
    // The second file is there so that the reference can be followed. The run below covers a file
    // without a trailer.
    expectNoHarmFromDamage({{"plan.rlc", plan}, {"detail.rlc", small}}, CodecKind::Rlc);
    expectNoHarmFromDamage(small, CodecKind::Rlc);
}

} // namespace
} // namespace Pictor
