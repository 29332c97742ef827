/*
 * Checks what the reader makes of small DEM files: elevations, placement, coordinate system,
 * properties, thumbnail, and the files it refuses. A test fills in a DemText, and the DemTest
 * fixture writes it to a file, opens it and keeps the file and frame in m_file and m_frame.
 * Several tests then take the path from m_file to read the header by itself, so an open has to
 * come first. Samples of frame 0 arrive as one row per profile, from south to north.
 */
#include "Pictor/Codecs/Dem/DemDataSet.h"
#include "Pictor/Codecs/Dem/DemProperties.h"
#include "Pictor/Codecs/Dem/Tests/DemText.h"
#include "Pictor/Images/Image.h"

#include <numeric>

namespace Pictor {
namespace {

using testing::ElementsAre;
using DemReader = DemTest;

// Keeps the order of the list, which the expectations compare too. The cast to a reference throws
// if a frame lists a property that is no DemProperty.
std::vector<int> idsOf(const ReadImageFileFrameInterface& frame) {
    std::vector<int> ids;
    for (const auto list = frame.properties(); !list->isDone(); list->next())
        ids.push_back(int(dynamic_cast<DemProperty&>(*list->current()).code()));
    return ids;
}

TEST_F(DemReader, ReadsProfilesOfEveryLengthInEveryFormOfLine) {
    const std::pair<std::string, bool> forms[] = {{"", false},    {"\n", false},  {"\r\n", false},
                                                  {" \n", false}, {"\r\n", true}, {"\n\n", true}};
    // A profile has 144 bytes before its numbers, so its first record has room for (1020 - 144) /
    // 6 = 146 of them and each further one for 170. Thus 146 and 316 fill one and two records
    // exactly, 147 and 317 need one more, and 2015 is one short of twelve full records.
    for (const std::size_t count : {2, 145, 146, 147, 315, 316, 317, 2015}) {
        std::vector<int> numbers(count);
        std::iota(numbers.begin(), numbers.end(), -70);
        const std::vector<float> column(numbers.begin(), numbers.end());
        for (const auto& [lineEnd, isTrimmed] : forms) {
            const DemText dem = {.profiles = {{numbers}, {numbers}, {numbers}},
                                 .fields = {{810, "     1"}},
                                 .recordC = "     0     9     9     9     9     1     2     3     4    10",
                                 .lineEnd = lineEnd,
                                 .isTrimmed = isTrimmed};
            EXPECT_EQ(columnsOf(dem), Columns(3, column)) << count << testing::PrintToString(lineEnd);
            const DEMHeader header = DEMDataSet(BoundedReader(m_file->fileSpecifier())).header();
            if (lineEnd == " \n") continue; // the last record is found by its length
            // Record C holds two groups behind a flag each. The second has flag 1 and is read; the
            // first has flag 0, so its 9s are ignored and datumAccuracy stays empty.
            EXPECT_EQ(header.demAccuracy, (DEMHeader::Accuracy{2, 3, 4, 10}));
            EXPECT_FALSE(header.datumAccuracy);
        }
    }
}

TEST_F(DemReader, PlacesScalesAndVoidsElevations) {
    // Rows are 10 apart unless field 828 says otherwise. A profile at 2025 starts 25 / 10 = 2.5
    // rows above one at 2000 and goes to row 2, while 0.666667 / 0.666668 is just below 1 and
    // still has to give row 1. The local datum is added after scaling: 100 + 1 * 0.5 = 100.5.
    const struct {
        const char* name;
        DemText dem;
        Columns columns;
    } cases[] = {
        {"voids", {.profiles = {{{-32767, 32767}}, {{-9998, -9999}}}}, {{voided, 32767}, {-9998, voided}}},
        {"z resolution and datum",
         {.profiles = {{{1, 2}}, {.numbers = {1, 2}, .localDatum = 100}}, .fields = {{840, "0.500000E+00"}}},
         {{0.5, 1}, {100.5, 101}}},
        {"2.5 rows apart", {.profiles = {{{1}, 2025}, {{2}}}}, {{voided, voided, 1}, {2, voided, voided}}},
        {"rounded resolution",
         {.profiles = {{{1}}, {{2}, 2000 + 2 / 3.}}, .fields = {{828, "0.666668E+00"}}},
         {{1, voided}, {voided, 2}}},
        {"blank too early", {.profiles = {{.numbers = {1}, .count = 2}, {{3, 4}}}}, {{1, voided}, {3, 4}}},
    };
    for (const auto& each : cases) EXPECT_EQ(columnsOf(each.dem), each.columns) << each.name;
}

TEST_F(DemReader, ReadsProfilesThatAreNotFilledUpOrBeginInTheNextRecord) {
    Bytes bytes = DemText().bytes();
    // Pushes the elevations of the second profile, which starts at 2048, into the next record by
    // filling up the rest behind its 144 bytes of header. This comes before the erasure, which
    // would shift these offsets.
    bytes.insert(bytes.begin() + 2048 + 144, 1024 - 144, ' ');
    // The first profile ends after 144 + 2 * 6 = 156 bytes; without its padding the second one
    // follows at once.
    bytes.erase(bytes.begin() + 1024 + 156, bytes.begin() + 2048);
    EXPECT_EQ(columnsOf(fileOf("odd.dem", bytes)), (Columns{{100, 200}, {300, 400}}));
}

TEST_F(DemReader, AFieldThatIsCutOrNoNumberIsVoidAndDamage) {
    Bytes cut = DemText().bytes(), starred = cut;
    // The last field, 400, ends at 2048 + 156. One byte less leaves "   40", which must not be
    // taken for 40.
    cut.resize(2048 + 155);
    starred[2048 + 155] = '*';
    for (const Bytes& bytes : {cut, starred}) {
        const auto rows = open(fileOf("bad.dem", bytes))->createRowIterator();
        EXPECT_EQ(samplesOf<float>(*rows), (Columns{{100, 200}, {300, voided}}));
        EXPECT_TRUE(rows->isDamaged());
    }
}

TEST_F(DemReader, RefusesWhatHasNoGrid) {
    std::vector<DemText::Profile> mostlyEmpty(200, {{1, 2}});
    // Puts the last profile (1000000 - 2000) / 10 = 99800 rows above the others, so that 200
    // profiles of two elevations would span almost 20 million cells.
    mostlyEmpty.back().y = 1e6;
    const struct {
        const char* name;
        DemText dem;
        FileTest test;
    } cases[] = {
        {"level 5", {.fields = {{144, "     5"}}}, FileOfOtherFormat},
        {"y resolution 0", {.fields = {{828, "         nan"}}}, FileOfOtherFormat},
        {"z resolution 0", {.fields = {{840, "0.000000E+00"}}}, FileOfOtherFormat},
        {"one profile", {.profiles = {{{1, 2}}}}, FileEncodingUnsupported},
        {"missing profiles", {.fields = {{852, "  2000  2000"}}}, FileEncodingUnsupported},
        {"more elevations than bytes",
         {.profiles = {{{1}}, {.numbers = {1}, .count = 999999}}},
         FileEncodingUnsupported},
        {"profiles far apart", {.profiles = {{{1}}, {{1}, 5e7}}}, FileEncodingUnsupported},
        {"an empty square between profiles", {.profiles = mostlyEmpty}, FileEncodingUnsupported},
    };
    // A header with an impossible value means another format, while a sound header whose profiles
    // form no usable grid means an unsupported encoding. Neither yields a frame, but m_file is
    // still there to name the path.
    for (const auto& each : cases) {
        EXPECT_EQ(open(each.dem), nullptr) << each.name;
        EXPECT_EQ(codec().testFile(m_file->fileSpecifier(), nullptr), each.test) << each.name;
    }
    EXPECT_EQ(codec().testFile(fileOf("lines.dem", Bytes(10'000'000, '\n')), nullptr), FileOfOtherFormat);
}

TEST_F(DemReader, NorthIsUpAndTheOriginIsTheOuterCorner) {
    const FileReadDescriptor file(fileOf("hills.dem", DemText{.profiles = {{{1, 2}, 2010}, {{3}}}}.bytes()));
    // The first profile starts at 2010 and the second at 2000, so the grid has rows at 2000, 2010
    // and 2020. The image shows the northernmost first, which puts the 2 on top and the 3 at the
    // bottom.
    EXPECT_EQ(rowsOf(Image(file).rep()->read({2, 3}, {0, 0})),
              (Rows{bytesOf<float>({2, voided}), bytesOf<float>({1, voided}), bytesOf<float>({voided, 3})}));
    // Profiles are placed by the centers of their cells: 1000 - 30 / 2 = 985 and 2000 - 10 / 2 =
    // 1995.
    EXPECT_THAT(numbersOf(*placementOf(file)), ElementsAre(985, 1995, 30, 10, 0));

    // Here the x of the corners, 940 and 970, disagrees with the 1000 in the profiles. The corners
    // win: 940 - 30 / 2 = 925.
    const DemText beyondItsCorners = {.fields = {{156, "     0"}, {546, "940"}, {690, "970"}}};
    EXPECT_EQ(numbersOf(*placementOf(FileReadDescriptor(fileOf("old.dem", beyondItsCorners.bytes()))))[0],
              925);
}

TEST_F(DemReader, NamesTheCoordinateSystem) {
    using enum GroundUnits;
    const TextsById texts;
    // The text at 888 covers two fields, the second of which is at 890. With nothing there zone 10
    // has no system code, and with 4 it becomes 26910. A code of 0 still goes with texts that
    // describe the system.
    const std::pair<std::map<std::size_t, std::string>, GeoCodes> cases[] = {
        {{}, {Metre, Metre, 0, 0, "15110 15303:10"}},
        {{{888, " 3 4"}}, {Metre, Metre, 26910, 5103, "15112 15303:10"}},
        {{{156, "     2   101"}, {528, "     1     0"}, {890, " 1"}},
         {UsSurveyFoot, UsSurveyFoot, 26729, 0, "15111 15400"}},
        {{{156, "     0"}, {528, "     3     0"}, {888, " 4 3"}}, {ArcSecond, Metre, 4326, 0, "15114 15300"}},
        {{{156, "    77"}, {890, " 3"}}, {Metre, Metre, 0, 0, "15114 15301"}},
    };
    for (const auto& [fields, codes] : cases) EXPECT_EQ(geoCodesOf(*open({.fields = fields})), codes);
}

TEST_F(DemReader, ListsWhatTheHeaderHasAndLeavesOutUnknownCodes) {
    EXPECT_THAT(idsOf(*open(DemText())),
                ElementsAre(1, 9, 10, 21, 11, 22, 12, 17, 18, 13, 14, 15, 16, 19, 23, 33, 35, 37, 34));
    const DemText full = {.fields = {{109, "-12015 0.0000  4530 0.00001 F01EMC      2"},
                                     {156, "    77"},
                                     {876, "19801990I1 0 9 1   1   0 1 1 1 1  -0.10"}}};
    EXPECT_THAT(idsOf(*open(full, 1)), ElementsAre(1, 4, 5, 6, 7, 8, 21, 11, 22, 12, 17, 18, 13, 14, 15, 16,
                                                   19, 23, 24, 25, 26, 28, 29, 30, 31, 33, 35, 36, 37, 34));

    const DEMHeader header = DEMDataSet(BoundedReader(m_file->fileSpecifier())).header();
    const std::string read = BoundedReader(m_file->fileSpecifier()).readText(0, 1024);
    // Only both ends of the record have to come back byte for byte. The numbers between them may
    // be spelled differently, as DemText writes 0.1D+03 and a lowercase e.
    EXPECT_EQ(header.recordA().substr(0, 168), read.substr(0, 168));
    EXPECT_EQ(header.recordA().substr(852), read.substr(852));
}

TEST_F(DemReader, TakesTheCornerOutOfAnSdtsText) {
    // West turns into negative degrees, and the corner is cut out of the name, which keeps what
    // stood before and behind it.
    open({.fields = {{0, "Peak LAT:: 45 30 0 N LONG:: 120 15 0 W (SDTS)"}, {135, "x"}}});
    const DEMHeader header = DEMDataSet(BoundedReader(m_file->fileSpecifier())).header();
    ASSERT_TRUE(header.southEastCorner);
    const auto& [longitude, latitude] = *header.southEastCorner;
    EXPECT_THAT((std::array{longitude.degrees, longitude.minutes, latitude.degrees, latitude.minutes}),
                ElementsAre(-120, 15, 45, 30));
    EXPECT_EQ(header.name, "Peak (SDTS)");
    EXPECT_EQ(header.processCode, "");
}

TEST_F(DemReader, TheThumbnailKeepsBlackForVoids) {
    const DemText dem = {.profiles = {{{100, 250, 400}}, {{-32767, -500, 900}}}};
    // Elevations from 100 to 400 are spread over 50 to 255, and 0 is left for voids. So 250 gives
    // 50 + 205 / 2 = 152.5, cut to 152, while -500 and 900 are clamped to the ends.
    EXPECT_EQ(samplesOf<std::uint8_t>(*open(dem, 1)->createRowIterator()),
              (Rows{{50, 152, 255}, {0, 50, 255}}));
    // With 100 as the maximum too, the range is empty, and each cell gets the lowest gray instead
    // of a division by zero.
    EXPECT_EQ(samplesOf<std::uint8_t>(*open({.fields = {{762, "100"}}}, 1)->createRowIterator()),
              (Rows{{50, 50}, {50, 50}}));
}

TEST_F(DemReader, SurvivesDamage) {
    // 150 elevations are four more than the first record holds, so the damage also reaches a
    // continued profile.
    expectNoHarmFromDamage(DemText{.profiles = {{std::vector(150, 7)}, {{1, 2}, 2030}}}.bytes(),
                           CodecKind::Dem);
    // The second file adds line breaks, trimmed records and a record C, where the ends of records
    // have to be found.
    expectNoHarmFromDamage(
        DemText{.fields = {{810, "     1"}}, .recordC = "     1", .lineEnd = "\n", .isTrimmed = true}.bytes(),
        CodecKind::Dem);
}

} // namespace
} // namespace Pictor
