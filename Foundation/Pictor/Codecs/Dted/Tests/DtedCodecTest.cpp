/*
 * Runs the codec on small cells built in memory. `Cell` writes a complete valid file by default,
 * and a test overrides just the fields it is about. The tests then check the stored profiles, the
 * upright image with its placement, the property list, the companion files and the behaviour on
 * damaged bytes. Expected numbers follow from the defaults in `Cell`, so changing a default means
 * working them out again.
 */
#include "Pictor/Codecs/Dted/DtedProperties.h"
#include "Pictor/Codecs/Tests/GeoImages.h"
#include "Pictor/Images/Image.h"

namespace Pictor {
namespace {

using testing::DoubleNear;
using testing::Pointwise;
using Profiles = std::vector<std::vector<std::int16_t>>;

constexpr std::int16_t voided = -32767;

// Three profiles of two points at 60 degrees north, 45 west.
struct Cell {
    std::string labels = "";
    std::string level = "DTED1";
    // Vertical datum, then horizontal; the small letters show that case is ignored.
    std::string datums = "E96wgs84";
    // In tenths of an arc-second, y first: 3 from point to point and 6 from profile to profile.
    std::string intervals = "00300060";
    // Points per profile, then profiles.
    std::string counts = "00020003";
    // Raw words in sign and magnitude: 0x8005 is -5 and 0xFFFF is -32767, the void.
    std::vector<std::array<std::uint16_t, 3>> records = {
        {0, 1, 2}, {1, 0x8005, 0xFFFF}, {2, 300, 0x7FFF}}; // number, points
    std::size_t cutBytes = 0;

    // The labels add up to their fixed sizes: 4 + 76 = 80, 4 + 644 = 648 and 11 + 2689 = 2700.
    // Replacements must be as long as what they replace, or the later fields move. A record is
    // eight words, 16 bytes, with its number in the third word and its points in the fifth and
    // sixth.
    Bytes bytes() const {
        std::string dsi = "DSIU" + std::string(644, ' ');
        dsi.replace(59, 5, level).replace(90, 4, "9607").replace(141, 8, datums);
        dsi.replace(185, 19, "600000.0N0450000.0W").replace(264, 25, "0000000.0" + intervals + counts);
        Bytes file = bytesOfText(labels + "UHL1" + std::string(76, ' ') + dsi + "ACC0025NA  " +
                                 std::string(2689, ' '));
        for (const auto& [number, south, north] : records)
            for (const int word : {0xAA00, 0, int(number), 0, int(south), int(north), 0, 0})
                file.insert(file.end(), {std::uint8_t(word >> 8), std::uint8_t(word)});
        file.resize(file.size() - cutBytes);
        return file;
    }
};

class DtedCodec : public CodecTest {
protected:
    static const ImageFormatCodec& codec() { return *codecByKind(CodecKind::Dted); }
};

// Both cut files keep the records 0 and 1, which have no gap, so the missing third profile is
// damage. A lone record numbered 1 makes a partial cell, whose other profiles are void without
// damage. Cutting 1 byte from the records 1 and 2 leaves one whole record and 15 stray bytes, so
// profile 2 counts as damaged. The points "-999" are taken as 0, which gives the single pixel.
TEST_F(DtedCodec, DeliversProfilesAndVoidsWhatIsMissing) {
    const std::string label(77, ' ');
    const struct {
        const char* name;
        Cell cell;
        Profiles profiles;
        bool isDamaged = false;
    } cases[] = {
        {"whole", {.labels = "VOL" + label + "hdr" + label}, {{1, 2}, {-5, voided}, {300, 32767}}},
        {"cut", {.cutBytes = 5}, {{1, 2}, {-5, voided}, {voided, voided}}, true},
        {"cut between records", {.cutBytes = 16}, {{1, 2}, {-5, voided}, {voided, voided}}, true},
        {"partial cell", {.records = {{1, 7, 8}}}, {{voided, voided}, {7, 8}, {voided, voided}}},
        {"cut partial cell",
         {.records = {{1, 7, 8}, {2, 9, 9}}, .cutBytes = 1},
         {{voided, voided}, {7, 8}, {voided, voided}},
         true},
        {"no points", {.counts = "-9990003"}, {{0}}},
    };
    for (const auto& each : cases) {
        const auto file = codec().openRead(fileOf("cell.dt1", each.cell.bytes()));
        const auto frame = file->frame(0);
        const auto rows = frame->createRowIterator();
        EXPECT_EQ(samplesOf<std::int16_t>(*rows), each.profiles) << each.name;
        EXPECT_EQ(rows->isDamaged(), each.isDamaged) << each.name;
    }
    // An unknown label in front is not skipped as VOL and HDR are, so the file is refused.
    EXPECT_EQ(codec().testFile(fileOf("cell.dt1", Cell{.labels = "ABC" + label}.bytes()), nullptr),
              FileOfOtherFormat);
}

TEST_F(DtedCodec, NorthIsUpAndCellsAreWiderThanHighNearThePoles) {
    const TextsById texts;
    const FileReadDescriptor file(fileOf("cell.dt1", Cell().bytes()));
    // Read through `Image` the grid is upright: the first row holds the northern point of each
    // profile, the second the southern one.
    EXPECT_EQ(rowsOf(Image(file).rep()->read({3, 2}, {0, 0})),
              (Rows{bytesOf<std::int16_t>({2, voided, 32767}), bytesOf<std::int16_t>({1, -5, 300})}));
    // The corner lies half a cell outside the origin: 3 of 6 arc-seconds to the west and 1.5 of 3
    // to the south.
    EXPECT_THAT(numbersOf(*placementOf(file)),
                Pointwise(DoubleNear(1e-12), {-45 - 3. / 3600, 60 - 1.5 / 3600, 6. / 3600, 3. / 3600, 0.}));
    EXPECT_EQ(geoCodesOf(file),
              (GeoCodes{GroundUnits::Degree, GroundUnits::Metre, 4326, 5773, "15114 15300"}));
    // The horizontal datum is not recognised and gives code 0, while the vertical one still gets
    // its code.
    EXPECT_EQ(geoCodesOf(FileReadDescriptor(fileOf("other.dt1", Cell{.datums = "MSLNAD27"}.bytes()))),
              (GeoCodes{GroundUnits::Degree, GroundUnits::Metre, 0, 5100, "15110 15301"}));
}

TEST_F(DtedCodec, ListsItsLabels) {
    const TextsById texts;
    const FileReadDescriptor file(fileOf("cell.dt1", Cell().bytes()));
    std::vector<int> codes;
    // The cast to a reference throws for a property without the codec's second base, so this also
    // checks that each one has it.
    for (const auto list = file.properties(); !list->isDone(); list->next())
        codes.push_back(int(dynamic_cast<DtedProperty&>(*list->current()).code()));
    // The order in which the builder adds them, not that of the codes: the corners 16 to 19
    // precede the origin 15, and the placement 39 ends the list.
    EXPECT_EQ(codes,
              (std::vector{1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12, 13, 14, 16, 17, 18, 19, 15, 22,
                           20, 23, 21, 24, 25, 26, 27, 28, 29, 30, 31, 32, 33, 34, 35, 36, 38, 41, 40, 39}));
    const auto date = dynamic_cast<FormatCodecDateProperty&>(*file.property(localizedText(20153)));
    EXPECT_EQ(std::tuple(date.precision(), date.year(), date.month()),
              std::tuple(int(date.YearAndMonth), 96, 7));
    EXPECT_EQ(dynamic_cast<FormatCodecIntProperty&>(*file.property(localizedText(20175))).value(), 25);
    EXPECT_EQ(file.property(PropertyId::CodecSpecific)->name().utf8(), "20143");
    // The positions are built with the codec-specific id, so a search for the general one finds
    // nothing.
    EXPECT_EQ(file.property(PropertyId::LatLon), nullptr);
}

// The world file gives the centre of the top left pixel, 105 and 215, with pixels of 10. The top
// edge is 220, and two points per profile make the image 20 high, so the lower corner is 100, 200.
// Taking the stored frame's height of 3 would give 190.
TEST_F(DtedCodec, AWorldFileIsToldTheUprightHeight) {
    fileOf("cell.d1w", bytesOfText("10\n0\n0\n-10\n105\n215\n"));
    const FileReadDescriptor file(fileOf("cell.dt1", Cell{.intervals = "00000000"}.bytes()));
    EXPECT_EQ(numbersOf(*placementOf(file)), (std::vector<double>{100, 200, 10, 10, 0}));
}

// The extension alone is not enough: the same name with "DTED1" in its labels lists one file. With
// "DTED0" it lists itself and the two companions that exist, found although the case of their
// names differs. Index 3 is just past the end.
TEST_F(DtedCodec, OnlyLevelZeroHasCompanions) {
    fileOf("N.AVG", {});
    const FileSpecifier highest = fileOf("n.max", {});
    EXPECT_EQ(codec().openRead(fileOf("n.dt0", Cell().bytes()))->fileCount(), 1);
    const auto file = codec().openRead(fileOf("n.dt0", Cell{.level = "DTED0"}.bytes()));
    FileSpecifier companion;
    EXPECT_EQ(file->fileCount(), 3);
    EXPECT_EQ(file->fileSpecifier(companion, 2), highest);
    EXPECT_EQ(file->fileSpecifier(companion, 3).kind(), FileSpecifier::unset);
}

// The partial cell is tried as well because its profiles are found through the table of sparse
// records, a path that the whole cell does not take.
TEST_F(DtedCodec, SurvivesDamage) {
    expectNoHarmFromDamage(Cell().bytes(), CodecKind::Dted);
    expectNoHarmFromDamage(Cell{.records = {{1, 7, 8}}}.bytes(), CodecKind::Dted);
}

} // namespace
} // namespace Pictor
