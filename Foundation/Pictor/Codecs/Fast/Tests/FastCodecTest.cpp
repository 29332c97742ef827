/*
 * Writes small made-up scenes into the test folder and checks how the codec opens, refuses, places
 * and describes them. headerOf lays texts at fixed positions over a blank header, and writeSet
 * adds a matching file for each band. A test varies the scene by passing changes, which are texts
 * with positions that overwrite the defaults. The expected values therefore follow from the
 * numbers in headerOf.
 */
#include "Pictor/Codecs/Fast/FastProperties.h"
#include "Pictor/Codecs/Tests/GeoImages.h"

#include <filesystem>
#include <numbers>

namespace Pictor {
namespace {

using testing::ElementsAre;
using Texts = std::vector<std::pair<std::size_t, std::string>>; // each with its position

// Where the second and third record start, counted without carriage returns.
constexpr std::size_t radiometric = 1536, geometric = 3072;

// Of 4 x 3 pixels. The file of band n is "L71_Bn0.FST".
Bytes headerOf(const std::string& bands, const Texts& changes = {}) {
    Texts texts = {
        {0, "REQ ID =1"},
        {28, " LOC =118/038"},
        {51, " ACQUISITION DATE =20020111"},
        {80, "satellite =LANDSAT7   SENSOR =ETM+       SENSOR MODE =NORMAL LOOK ANGLE =  0.00"},
        {183, " LOCATION ="},
        {640, "PRODUCT TYPE =MAP ORIENTED       PRODUCT SIZE =SUBSCENE"},
        {720, "TYPE OF PROCESSING =PRECISION   RESAMPLING =CC"},
        {824, " PIXELS PER LINE =    4 LINES PER BAND =    3/    3"},
        {919, " REC SIZE  =        4 PIXEL SIZE = 15.00"},
        {960, "OUTPUT BITS PER PIXEL = 8 ACQUIRED BITS PER PIXEL = 8"},
        {1040, "BANDS PRESENT =" + bands},
        {1520, "REV         L7A"},
        {radiometric, "GAINS AND BIASES IN ASCENDING BAND NUMBER ORDER"},
        {geometric, "GEOMETRIC DATA MAP PROJECTION =utm  ELLIPSOID =WGS84              DATUM =WGS84"},
        {geometric + 505, "USGS MAP ZONE =    33"},
        {geometric + 560, "UL ="},
        {geometric + 640, "UR ="},
        {geometric + 720, "LR ="},
        {geometric + 800, "LL = 1203000.0000W 301500.0000N    280350.000   3620265.000"},
        {geometric + 880, "CENTER ="},
        {geometric + 960, "OFFSET =     0 ORIENTATION ANGLE =  0.00"},
        {geometric + 1040, "SUN ELEVATION ANGLE =30.7 SUN AZIMUTH ANGLE =151.1"}};
    for (std::size_t i = 0; i < bands.size(); ++i) {
        // Two names share a line of 80 characters: bands 0 and 1 stand at 1130 and 1169, bands 2
        // and 3 at 1210 and 1249.
        texts.emplace_back(1130 + 80 * (i / 2) + 39 * (i % 2), std::string("L71_B") + bands[i] + "0.FST");
        // Row i holds i + 1, so a gain reveals which row it was read from.
        texts.emplace_back(radiometric + 80 + 80 * i, std::to_string(i + 1));
    }
    // The changes come last because a later text overwrites an earlier one.
    texts.insert(texts.end(), changes.begin(), changes.end());
    std::string header(4608, ' ');
    for (const auto& [position, text] : texts) header.replace(position, text.size(), text);
    // Adds six carriage returns, which makes 4614 bytes. Each shifts all that follows, so the
    // fields are found only if the reader removes them first.
    for (std::size_t end = 79; end < header.size(); end += 800) header.insert(end, "\r");
    return bytesOfText(header);
}

class FastCodec : public CodecTest {
protected:
    static FileSpecifier writeSet(const std::string& bands, const Texts& changes = {}) {
        // Each file has 12 bytes, one for each of the 4 x 3 pixels, and the first is the band's
        // character, which tells the frames apart.
        for (const char band : bands)
            fileOf(std::string("L71_B") + band + "0.FST", bytesOfText(band + std::string("bcdefghijkl")));
        return fileOf("L71_HRF.fst", headerOf(bands, changes));
    }
    static const ImageFormatCodec& codec() { return *codecByKind(CodecKind::Fast); }
};

TEST_F(FastCodec, EveryFileOfTheSetOpensTheSameBands) {
    const FileSpecifier header = writeSet("127");
    // A second header with the same bands must not add frames: the count stays 3.
    fileOf("L71_HPN.FST", headerOf("127"));
    for (const FileSpecifier& path :
         {header, specifierOf(testPath("L71_B20.FST")), fileOf("L72_B70.FST", Bytes(12, 'x')),
          fileOf("L71_MTL.txt", bytesOfText("GROUP = METADATA"))}) {
        FileReadDescriptor file(path);
        EXPECT_EQ(file.frameCount(), 3);
        ASSERT_TRUE(file.selectFrame(2));
        EXPECT_EQ(rowsOf(file.createRowProvider()).at(0), bytesOfText("7bcd"));
        // Two by two pixels from column 1, row 1: the rows are "efgh" and "ijkl", of which "fg"
        // and "jk" remain.
        EXPECT_THAT(rowsOf(file.regionRowProvider({2, 2}, {1, 1})),
                    ElementsAre(bytesOfText("fg"), bytesOfText("jk")));
    }
}

TEST_F(FastCodec, AMissingBandIsLeftOutAndOneOfAWrongSizeRefusesTheSet) {
    const FileSpecifier header = writeSet("123");
    std::filesystem::remove(testPath("L71_B10.FST"));
    // The header and the two band files that are left.
    EXPECT_EQ(codec().openRead(header)->fileCount(), 3);
    // Of the 12 bytes expected, one too few is refused, two more are accepted and three more are
    // refused. The size of 15 comes last because the check after the loop needs a set that is
    // refused.
    for (const auto& [size, test] :
         {std::pair(11u, FileTruncated), {14, FileReadable}, {15, FileTruncated}}) {
        fileOf("L71_B20.FST", Bytes(size));
        EXPECT_EQ(codec().testFile(header, nullptr), test) << size;
    }
    EXPECT_FALSE(codec().openRead(header));
}

TEST_F(FastCodec, RefusesOtherHeadersAndBandsOutsideTheFolder) {
    std::filesystem::create_directory(testPath("below"));
    fileOf("below/band.FST", Bytes(12));
    // Each position is that of a value behind its keyword: 654 is 640 plus the 14 characters of
    // "PRODUCT TYPE =". The file below the folder exists and has the right size, so only its path
    // can be the reason to refuse it.
    const std::pair<Texts, FileTest> cases[] = {
        {{{654, "MAP_ORIENTED"}}, FileReadable},
        {{{98, "5"}}, FileOfOtherFormat},
        {{{983, "16"}}, FileOfOtherFormat},
        {{{764, "XX"}}, FileOfOtherFormat},
        {{{1055, "6"}}, FileOfOtherFormat},
        {{{1130, "below/band.FST"}}, FileEncodingUnsupported},
        {{{842, "65536"}, {864, "65536"}}, FileEncodingUnsupported}, // the product wraps to 0 in 32 bits
    };
    for (const auto& [changes, test] : cases)
        EXPECT_EQ(codec().testFile(writeSet("1", changes), nullptr), test) << changes[0].second;
}

TEST_F(FastCodec, IsPlacedInItsUtmZone) {
    const TextsById texts;
    const FileReadDescriptor file(writeSet("1"));
    // Easting and northing of the lower left corner, the pixel size twice, and the rotation.
    EXPECT_THAT(numbersOf(*placementOf(file)), ElementsAre(280350, 3620265, 15, 15, 0));
    // The zone is the header's 33, although 120.5 degrees west lies in zone 10: it is not derived
    // from the corners.
    EXPECT_EQ(geoCodesOf(file),
              (GeoCodes{.units = GroundUnits::Metre, .system = 32633, .name = "15114 15303:33"}));

    const FASTDataSet dataSet(ReadSource(codec(), writeSet("1"), nullptr));
    // The header writes degrees, minutes and seconds without separators: 1203000 W is 120 degrees
    // 30 minutes, negative in the west.
    EXPECT_EQ(dataSet.geometry().lowerLeft.longitude, -120.5);
    EXPECT_EQ(dataSet.geometry().lowerLeft.latitude, 30.25);
}

TEST_F(FastCodec, IsPlacedByItsCorners) {
    // Overwrites the N behind the latitude of the lower left corner.
    const std::pair<std::size_t, std::string> south{geometric + 830, "S"};
    const struct {
        const char* name;
        Texts changes;
        std::uint32_t system = 32633;
        double rotation = 0;
    } cases[] = {
        {"southern zone", {{geometric + 520, "   -33"}}, 32733},
        {"false northing", {south}, 32733},
        {"negative northing", {south, {geometric + 846, " -3620265.000"}}},
        {"along the orbit",
         {{654, "ORBIT ORIENTED"}, {geometric + 752, "   280450.000   3620165.000"}},
         32633,
         -std::numbers::pi / 4},
    };
    for (const auto& test : cases) {
        const FileReadDescriptor file(writeSet("1", test.changes));
        EXPECT_EQ(geoCodesOf(file).system, test.system) << test.name;
        EXPECT_DOUBLE_EQ(numbersOf(*placementOf(file)).back(), test.rotation) << test.name;
    }
}

TEST_F(FastCodec, ABandTakesTheGainOfItsPositionInTheHeader) {
    const TextsById texts;
    const FileSpecifier header = writeSet("1234578HL");
    std::filesystem::remove(testPath("L71_B10.FST"));
    const auto file = codec().openRead(header);
    // Without the file of band 1, frame 4 is band 7. It is sixth in the header, so its gain is 6;
    // an index by frame would give 5.
    const auto band7 = file->frame(4);
    double gain;
    dynamic_cast<FASTDoubleProperty&>(*band7->property(StringBuffer(u"25232"))).getValue(gain);
    EXPECT_EQ(gain, 6);
    EXPECT_EQ(band7->properties()->count(), 26);

    // Frame 7 is band L, ninth in the header and so without calibration.
    const auto ninth = file->frame(7);
    EXPECT_EQ(ninth->properties()->count(), 24);
    const auto property = ninth->property(PropertyId::CodecSpecific);
    const auto& type = dynamic_cast<FASTChoice&>(*property);
    EXPECT_EQ(type.member(type.selection())->name().utf8(), "25243");
}

TEST_F(FastCodec, DamageDoesNoHarm) {
    // The set is valid before the damage: both band files have the 12 bytes that the header asks
    // for.
    expectNoHarmFromDamage(
        {{"L71_HRF.FST", headerOf("12")}, {"L71_B10.FST", Bytes(12, 1)}, {"L71_B20.FST", Bytes(12, 2)}},
        CodecKind::Fast, {.rounds = 300});
}

} // namespace
} // namespace Pictor
