/*
 * Checks the raster codec from the outside: each test writes a small header and data file, at
 * times with side files, opens them and compares pixels, properties or the test result. Samples
 * are letters and digits, so that a wrong offset or band order shows up in the expected text.
 * Files of one test share the base name x, and a later write replaces the earlier header.
 */
#include "Pictor/Codecs/Geospot/SpotProperties.h"
#include "Pictor/Codecs/Tests/GeoImages.h"

#include <filesystem>
#include <numbers>

namespace Pictor {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

// The keywords differ in letter case on purpose, as either must be found. Three columns and two
// rows make 6 samples a band.
const std::string size = "NCOLS 3\nnrows 2\n";

class GeospotCodec : public CodecTest {
protected:
    // The header goes beside the data under an upper-case extension, so opening the data file also
    // has to find it there.
    static FileSpecifier write(const std::string& header, std::string_view data,
                               const std::string& name = "x.bil") {
        fileOf("x.HDR", bytesOfText(header));
        return fileOf(name, bytesOfText(data));
    }
    static const ImageFormatCodec& codec() { return *codecByKind(CodecKind::Geospot); }
    // Joins the rows without a separator and shows byte 0xFF as a dot, which is how opaque alpha
    // appears in the expected texts.
    static std::string textOf(const RowProviderPtr& rows) {
        std::string text;
        for (const Bytes& row : rowsOf(rows)) text.append(row.begin(), row.end());
        std::ranges::replace(text, '\xFF', '.');
        return text;
    }
};

TEST_F(GeospotCodec, EveryLayoutGivesTheSamePictureAndPlanes) {
    // Underscores are filler that must be skipped. In the second case 1 + 2 bytes precede the
    // first band row and 2 each later one; in the third, three band rows of 4 bytes and one more
    // byte make 13. The last case also tries "=" as separator and carriage returns.
    const std::pair<const char*, const char*> cases[] = {
        {"", "abcABC123defDEF456"},
        {"SKIPBYTES 1\nRECORDSKIPBYTES 2\n", "___abc__ABC__123__def__DEF__456"},
        {"BANDROWBYTES 4\nTOTALROWBYTES 13\n", "abc_ABC_123__def_DEF_456__"},
        {"LAYOUT BIP\n", "aA1bB2cC3dD4eE5fF6"},
        {"LAYOUT bsq\r\nBANDGAPBYTES=2\r\n", "abcdef__ABCDEF__123456"},
    };
    for (const auto& [keywords, data] : cases) {
        SCOPED_TRACE(keywords);
        FileReadDescriptor file(write(size + "NBANDS 3\n" + keywords, data));
        EXPECT_EQ(textOf(file.createRowProvider()), "aA1.bB2.cC3.dD4.eE5.fF6.");
        // The size comes first, then the origin: two columns of one row, from column 1 of row 1.
        EXPECT_EQ(textOf(file.regionRowProvider({2, 1}, {1, 1})), "eE5.fF6.");
        EXPECT_EQ(file.frameCount(), 4);
        // Frame 0 is the picture, so frame 3 is the third band, the digits.
        ASSERT_TRUE(file.selectFrame(3));
        EXPECT_EQ(textOf(file.regionRowProvider({2, 2}, {1, 0})), "2356");

        // 321 takes red from the third band and blue from the first, so "aA1" becomes "1Aa".
        const FileReadDescriptor reversed(write(size + "NBANDS 3\nBAND_RGB 321\n" + keywords, data));
        EXPECT_EQ(textOf(reversed.regionRowProvider({2, 1}, {0, 0})), "1Aa.2Bb.");
    }
}

TEST_F(GeospotCodec, WideSamplesAreOneFrameABand) {
    // Covers a keyword after leading blanks and a last line without a line feed. By pixel, the
    // first band owns bytes 0 to 1 and 6 to 7, which gives "aabb".
    FileReadDescriptor file(write("NCOLS 2\nNROWS 1\nNBANDS 3\n  NBITS 16\nPIXELTYPE signedint\nLAYOUT bip",
                                  "aaAA11bbBB22", "x.bip"));
    EXPECT_EQ(file.frameCount(), 3);
    EXPECT_EQ(file.dataModel()->sampleFormat(), SampleFormat::Signed);
    EXPECT_EQ(textOf(file.createRowProvider()), "aabb");
    ASSERT_TRUE(file.selectFrame(2));
    EXPECT_EQ(textOf(file.createRowProvider()), "1122");

    const FileReadDescriptor real(write("NCOLS 1\nNROWS 1\nNBITS 32\nPIXELTYPE FLOAT\n", "abcd"));
    EXPECT_EQ(real.dataModel()->kind(), ModelKind::Gray32f);
    EXPECT_EQ(
        dynamic_cast<FormatCodecSampleFormatProperty&>(*real.property(PropertyId::SampleFormat)).format(),
        SampleFormatCode::Float);
}

TEST_F(GeospotCodec, RefusesWhatItCannotReadRightly) {
    // Each case meets 18 bytes of data. Byte order does not matter to 8-bit samples, so the first
    // is readable. A skip of 13 leaves 5 bytes for 6 samples, and three bands of 6 with two gaps
    // of 1 need 20. 2147483648 is one more than a 32-bit int holds.
    const std::pair<std::string, FileTest> cases[] = {
        {size + "BYTEORDER M\n", FileReadable},
        {size + "BYTEORDER M\nNBITS 16\n", FileEncodingUnsupported},
        {"BYTEORDER motorola\n", FileEncodingUnsupported},
        {size + "NBITS 4\n", FileEncodingUnsupported},
        {size + "NBANDS 2\n", FileEncodingUnsupported},
        {size + "NBANDS 3\nBAND_RGB 213\n", FileEncodingUnsupported},
        {"NCOLS 3\n", FileOfOtherFormat},
        {size + std::string(20480, '\n'), FileOfOtherFormat},
        {size + "SKIPBYTES 13\n", FileOfOtherFormat},
        {size + "SKIPBYTES -1\n", FileOfOtherFormat},
        {size + "TOTALROWBYTES 2\n", FileOfOtherFormat},
        {size + "TOTALROWBYTES 2147483648\n", FileOfOtherFormat},
        {size + "NBANDS 3\nBANDROWBYTES 1\nTOTALROWBYTES 9\n", FileOfOtherFormat},
        {size + "NBANDS 3\nLAYOUT bsq\nBANDGAPBYTES 1\n", FileOfOtherFormat},
    };
    for (const auto& [header, test] : cases)
        EXPECT_EQ(codec().testFile(write(header, std::string(18, 'a')), nullptr), test) << header;
}

TEST_F(GeospotCodec, APaletteFileGivesColorsOrTables) {
    // The line with "!" and the one with too few numbers have no effect, so 'a' alone turns into
    // 'A'. Equal channels keep the picture gray.
    fileOf("x.clr", bytesOfText("! 98 1 2 3\n97 65 65 65\n99 1\n"));
    FileReadDescriptor gray(write(size, "abcabc"));
    EXPECT_EQ(textOf(gray.createRowProvider()), "AbcAbc");
    ASSERT_TRUE(gray.selectFrame(1));
    EXPECT_EQ(textOf(gray.createRowProvider()), "abcabc");

    // Now the channels differ, which makes the same data a palette picture; the .pal file prevails
    // over the .clr file still there.
    fileOf("x.pal", bytesOfText("97 49 50 51"));
    EXPECT_EQ(FileReadDescriptor(write(size, "abcabc")).dataModel()->kind(), ModelKind::Palette);

    const TextsById texts;
    // Red comes from the last band, 'b', which has no entry and stays. Green and blue are 'a' and
    // become '2' and '3' through their own channels.
    FileReadDescriptor color(write("NCOLS 1\nNROWS 1\nNBANDS 3\nBAND_RGB 3\n", "aab"));
    EXPECT_EQ(textOf(color.createRowProvider()), "b23.");
    EXPECT_NE(color.property(u"Spot correlation"), nullptr);
    ASSERT_TRUE(color.selectFrame(1));
    EXPECT_EQ(dynamic_cast<SpotTableLookup&>(*color.property(localizedText(4106))).table()['a'], '3');
    EXPECT_EQ(dynamic_cast<SpotPlanarMapping&>(*color.property(localizedText(4108))).band(), 0);
}

TEST_F(GeospotCodec, ThePlacementComesFromTheHeaderBeforeItsSideFiles) {
    const TextsById texts;
    // The fourth number, the row step, is positive here, so the picture would be upside down; such
    // a file is passed over and the default placement stays.
    fileOf("x.BLW", bytesOfText("4\n0\n0\n4\n10\n20\n"));
    const FileReadDescriptor mirrored(write(size, "abcdef"));
    EXPECT_THAT(numbersOf(*placementOf(mirrored)), ElementsAre(0, 0, 1, 1, 0));
    fileOf("x.BLW", bytesOfText("4\n0\n0\n-4\n10\n20\n"));
    fileOf("x.prj", bytesOfText("Projection UTM\nDatum NAD27\nUnits FEET\n"));
    const FileReadDescriptor world(write(size, "abcdef"));
    // The file gives the center of the top left pixel, the placement the bottom left corner: 10 -
    // 2 = 8 and 20 + 2 - 2 * 4 = 14.
    EXPECT_THAT(numbersOf(*placementOf(world)), ElementsAre(8, 14, 4, 4, 0));
    // UTM without a zone yields the name for an unknown projection.
    EXPECT_EQ(geoCodesOf(world), (GeoCodes{.units = GroundUnits::Foot, .name = "15111 15301"}));
    StringBuffer extension;
    dynamic_cast<FormatCodecExternalCorrelationInterface&>(*world.property(PropertyId::Correlation))
        .sideCarExtension(extension);
    EXPECT_EQ(extension.utf8(), ".blW");

    fileOf("x.rep", bytesOfText("PIXEL_ROTATION_SIN 0.5\n"));
    const FileReadDescriptor placed(write(
        size + "ULXMAP 100\nULYMAP 200\nXDIM 2\nYDIM 6\nMAPUNITS meters\nDatum NAD83\nZone 17\n", "abcdef"));
    // The header's values win over the world file still present: 100 - 1 = 99 and 200 + 3 - 2 * 6
    // = 191. The rotation is the arcsine of 0.5, and UTM still comes from the projection file, as
    // the header names no projection.
    EXPECT_THAT(numbersOf(*placementOf(placed)),
                Pointwise(DoubleNear(1e-12), {99., 191., 2., 6., std::numbers::pi / 6}));
    EXPECT_EQ(geoCodesOf(placed), (GeoCodes{.units = GroundUnits::Metre, .name = "15112 15303:17"}));
}

// The world file's extension is built from the first and last letter of the layout and a W, so
// "a/" would lead to x.a/W. That file exists here and must be ignored.
TEST_F(GeospotCodec, TheLayoutCannotNameAFileInAnotherFolder) {
    std::filesystem::create_directory(testPath("x.a"));
    fileOf("x.a/W", bytesOfText("4\n0\n0\n-4\n10\n20\n"));
    EXPECT_THAT(numbersOf(*placementOf(FileReadDescriptor(write(size + "LAYOUT a/\n", "abcdef")))),
                ElementsAre(0, 0, 1, 1, 0));
}

TEST_F(GeospotCodec, ReadsARegionBeyondFourGigabytes) {
    const FileSpecifier path = write("NCOLS 100000\nNROWS 50000\nLAYOUT bsq\n", "", "x.bsq");
    // Opening for update needs the file to exist, hence the empty write before. The temporary
    // stream closes at the end of this statement, before the codec reads. The last three of 100000
    // * 50000 bytes start at 49999 * 100000 + 99997.
    std::fstream(testPath("x.bsq")).seekp(5'000'000'000 - 3) << "end";
    EXPECT_EQ(textOf(FileReadDescriptor(path).regionRowProvider({3, 1}, {99997, 49999})), "end");
}

TEST_F(GeospotCodec, SurvivesDamage) {
    // All data bytes are 7, a value with a palette entry, so intact 8-bit data goes through the
    // table.
    const auto survives = [](const std::string& header) {
        expectNoHarmFromDamage({{"x.bil", Bytes(200, 7)},
                                {"x.hdr", bytesOfText(size + header)},
                                {"x.pal", bytesOfText("7 1 2 3\n8 4 5 6\n")},
                                {"x.wld", bytesOfText("4\n1\n1\n-4\n10\n20\n")}},
                               CodecKind::Geospot, {.rounds = 200});
    };
    survives("NBANDS 3\nSKIPBYTES 10\nRECORDSKIPBYTES 2\nBANDROWBYTES 10\nTOTALROWBYTES 40\n");
    survives("NBANDS 3\nNBITS 16\nLAYOUT bsq\nBANDGAPBYTES 10\n");
}

} // namespace
} // namespace Pictor
