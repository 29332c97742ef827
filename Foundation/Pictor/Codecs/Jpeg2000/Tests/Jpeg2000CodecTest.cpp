/*
 * Checks the codec mostly by round trips: an image is saved with some properties, read back, and
 * compared in pixels, placement, units, system code and names. Where the writer cannot produce the
 * input, handmade codestreams, a GML box or altered bytes are given to the reader instead. The
 * saves share one path, saved.jp2, which save() clears beforehand, so a test never sees the file
 * of an earlier save.
 */
#include "Pictor/Codecs/Georeference/WorldCorrelation.h"
#include "Pictor/Codecs/Jpeg2000/Jpeg2000Properties.h"
#include "Pictor/Codecs/Tests/GeoImages.h"
#include "Pictor/Codecs/Wavelet/Tests/Codestreams.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Testing/FullDisk.h"

#include <filesystem>
#include <numbers>

namespace Pictor {
namespace {

using testing::DoubleNear;
using testing::Pointwise;
using Properties = std::vector<const FormatCodecPropertyInterface*>;

// The generator keeps its default seed, so each run gets the same image. In pixels of four bytes
// the last is set to 255, because the file does not store it and the reader delivers 255; random
// values there would make the lossless comparison fail.
Rows noise(const Size2i& size, int pixelBytes) {
    std::mt19937 random;
    Rows rows(std::size_t(size.height), Bytes(std::size_t(size.width * pixelBytes)));
    for (Bytes& row : rows)
        for (std::size_t i = 0; i < row.size(); ++i)
            row[i] = pixelBytes == 4 && i % 4 == 3 ? 255 : std::uint8_t(random());
    return rows;
}

class Jpeg2000CodecTest : public CodecTest {
protected:
    static FileSpecifier saved() { return specifierOf(testPath("saved.jp2")); }

    // Returns what writeRows() returns: 1 for a written frame, 0 for a failure. The width is
    // worked out from the length of the first row, so rows must not be empty; 30 bytes of 8-bit
    // gray give 30 * 8 / 8 = 30 pixels.
    int save(const DataModel& model, const Rows& rows, const Properties& properties = {},
             const FileSpecifier& file = saved()) {
        std::filesystem::remove(testPath("saved.jp2"));
        const int width = int(rows[0].size()) * 8 / model.bitsPerPixel();
        FileWriteDescriptor writer(&codec);
        writer.setFileSpecifier(file);
        writer.createImageFrame(model, {width, int(rows.size())});
        for (const auto* property : properties) writer.setProperty(*property);
        return writer.writeRows(std::make_unique<RowsInMemory>(model, width, rows));
    }
    int saveGray(const Properties& properties = {}) { return save(gray, noise({30, 20}, 1), properties); }

    ImageFormatCodec& codec = *codecByKind(CodecKind::Jpeg2000);
    const RgbGrayModel gray;
    const RgbModel rgb{24};
};

TEST_F(Jpeg2000CodecTest, ALosslessSaveComesBackEqualAndUnplaced) {
    // The sizes include a single pixel, very narrow shapes, and sides just past 1024 in both
    // directions.
    for (const Size2i size : {Size2i(1, 1), {3, 200}, {70, 50}, {1025, 33}, {33, 1030}}) {
        for (const DataModel* model : std::initializer_list<const DataModel*>{&gray, &rgb}) {
            const Rows rows = noise(size, model->bitsPerPixel() / 8);
            ASSERT_EQ(save(*model, rows), 1) << size.width;
            const FileReadDescriptor file(saved());
            EXPECT_TRUE(rowsOf(file.createRowProvider()) == rows) << size.width;
            EXPECT_EQ(file.properties()->count(), 0);
        }
    }
}

TEST_F(Jpeg2000CodecTest, CompressesToTheChosenRatio) {
    using enum Jpeg2000CompressionCode;
    for (const auto& [code, ratio] : {std::pair(OneTo4, 4.0), {OneTo10, 10.0}, {OneTo25, 25.0}}) {
        const Jpeg2000Compression compression(code);
        ASSERT_EQ(save(rgb, noise({200, 200}, 4), {&compression}), 1);
        // Three bands of 200 x 200 are 120000 raw bytes, as the fourth byte is not stored. For a
        // ratio of 10 the tolerance is 1.25, so a file of about 10700 to 13700 bytes passes. Noise
        // keeps the encoder from falling far below its target size.
        EXPECT_NEAR(3 * 200 * 200 / double(bytesOf("saved.jp2").size()), ratio, ratio / 8);
    }
}

TEST_F(Jpeg2000CodecTest, APlacementSurvivesSavingAndCopying) {
    // The cases cover projected and geographic systems, a turned image, and both kinds of foot.
    // The last one has units but no system, so neither a code nor a name may appear.
    const struct {
        GeoCodes codes;
        double rotation = 0;
    } cases[] = {
        {{.units = GroundUnits::Metre, .system = 32733, .name = "WGS84 / SUTM33"}},
        {{.units = GroundUnits::Degree, .system = 4326, .name = "WGS84 / GEODETIC"}},
        {{.units = GroundUnits::Degree, .system = 4269, .name = "NAD83 / GEODETIC"}},
        {{.units = GroundUnits::Metre, .system = 25832, .name = "EPSG:25832 / EPSG:25832"}, 0.5},
        {{.units = GroundUnits::Metre, .system = 5070, .name = "EPSG:5070 / EPSG:5070"}},
        // Projected, although its code lies among the geographic ones.
        {{.units = GroundUnits::Metre, .system = 4647, .name = "EPSG:4647 / EPSG:4647"}},
        {{.units = GroundUnits::UsSurveyFoot, .system = 2263, .name = "EPSG:2263 / EPSG:2263"}},
        {{.units = GroundUnits::Foot}},
    };
    for (const auto& [codes, rotation] : cases) {
        FormatCodecGeoCorrelation placement;
        placement.setOrigin({12, 40, 0});
        placement.setFirstVector({2, 2});
        placement.setSecondVector({0.25, 0.125});
        placement.setRotation(rotation);
        placement.setUnits(codes.units);
        placement.setCoordinateSystemCode(codes.system);
        ASSERT_EQ(saveGray({&placement}), 1);
        // What the reader lists is given back to the writer unchanged, so the second file shows
        // that its properties are enough to keep the placement. The vector holds bare pointers
        // into the list, which therefore has to live until the second save is done.
        const auto list = FileReadDescriptor(saved()).properties();
        Properties copied;
        for (list->start(); !list->isDone(); list->next()) copied.push_back(list->current());
        ASSERT_EQ(saveGray(copied), 1);

        const FileReadDescriptor file(saved());
        EXPECT_THAT(numbersOf(placementOf(file).value()), Pointwise(DoubleNear(1e-9), numbersOf(placement)));
        EXPECT_EQ(geoCodesOf(file), codes);
    }
}

TEST_F(Jpeg2000CodecTest, StoresOtherUnitsAsDegreesOrMetres) {
    using enum GroundUnits;
    const struct {
        GroundUnits units;
        // How many of the tested units make one stored unit. An origin of -120 * 3600 = -432000
        // arc seconds has to come back as -120 degrees, and 45 / 0.0254 inches as 45 metres.
        double perStored;
        GroundUnits stored = Degree;
        std::uint32_t system = 4267;
    } cases[] = {
        {ArcSecond, 3600},
        {Radian, std::numbers::pi / 180},
        {Inch, 1 / 0.0254, Metre, 0},
        {Centimetre, 100, Metre, 0},
    };
    for (const auto& test : cases) {
        FormatCodecGeoCorrelation placement;
        placement.setOrigin({-120 * test.perStored, 45 * test.perStored, 0});
        placement.setSecondVector({0.0025 * test.perStored, 0.005 * test.perStored});
        placement.setUnits(test.units);
        placement.setCoordinateSystemCode(test.system);
        ASSERT_EQ(saveGray({&placement}), 1);
        const FileReadDescriptor file(saved());
        // The expected numbers are the same for each case, because perStored cancels out in the
        // conversion.
        EXPECT_THAT(numbersOf(placementOf(file).value()),
                    Pointwise(DoubleNear(1e-9), {-120.0, 45.0, 0.0025, 0.005, 0.0}));
        EXPECT_EQ(geoCodesOf(file).units, test.stored);
    }
}

TEST_F(Jpeg2000CodecTest, KeepsTheNamesOfDatumAndProjection) {
    using enum Jpeg2000StringProperty::Subject;
    // No correlation is saved here, only the names. "NAD27" with "NUTM11" is recognised and yields
    // a code; "SITE" with "GRID7" keeps its names but has code 0. The property count is one for
    // the correlation plus one for each name that is kept: "raw" and "RAW" are not, which leaves
    // 2, and without a datum the system has no name.
    const struct {
        const char *datum, *projection;
        std::uint32_t system;
        const char* name;
        int propertyCount;
    } cases[] = {{"NAD27", "NUTM11", 26711, "NAD27 / NUTM11", 3},
                 {"SITE", "GRID7", 0, "SITE / GRID7", 3},
                 {"WGS84", "raw", 0, "WGS84", 2},
                 {"RAW", "GEODETIC", 0, "", 2}};
    for (const auto& [datumText, projectionText, system, name, propertyCount] : cases) {
        // One name goes in as PropertyId::Text and the other under the default id, so both ways
        // are covered.
        const Jpeg2000StringProperty datum(Datum, AsciiStringBuffer(datumText), PropertyId::Text);
        const Jpeg2000StringProperty projection(Projection, AsciiStringBuffer(projectionText));
        ASSERT_EQ(saveGray({&datum, &projection}), 1);
        const FileReadDescriptor file(saved());
        EXPECT_EQ(geoCodesOf(file), (GeoCodes{.units = GroundUnits::Metre, .system = system, .name = name}));
        EXPECT_EQ(file.properties()->count(), propertyCount) << name;
    }
}

TEST_F(Jpeg2000CodecTest, TagsThatPlacePixelCentresGiveTheOuterCorner) {
    Jpeg2000Correlation placement;
    placement.setOrigin({100, 200, 0});
    placement.setSecondVector({10, 4});
    ASSERT_EQ(saveGray({&placement}), 1);
    Bytes bytes = bytesOf("saved.jp2");
    // A GeoTIFF key entry is four 16-bit numbers: the key 1025 for the raster type, a location of
    // 0, a count of 1, and the value. The value starts at byte 6, and overwriting it turns pixel
    // areas into pixel centres without moving anything else.
    const auto rasterTypeKey = std::ranges::search(bytes, bytesOf<std::uint16_t>({1025, 0, 1, 1}));
    ASSERT_FALSE(rasterTypeKey.empty());
    rasterTypeKey[6] = std::uint8_t(RasterType::PixelIsPoint);
    // The stored position now means the centre of a pixel, so the corner lies half a pixel further
    // out: 100 - 10 / 2 = 95 and 200 + 4 / 2 = 202.
    EXPECT_EQ(numbersOf(placementOf(FileReadDescriptor(fileOf("point.jp2", bytes))).value()),
              (std::vector<double>{95, 202, 10, 4, 0}));
}

// Describes a GML grid and wraps it in a JP2 file. The defaults are longitude first with rows
// running south; a test replaces just the texts that it is about.
struct GmlGrid {
    std::string system;
    std::string origin = "10.05 49.95", column = "0.1 0",
                row = "0 -0.1"; // the centre of the first pixel, and steps
    std::string axes = "";

    // 70 x 50 pixels.
    Bytes inJp2() const {
        const auto box = [](const char* type, const std::string& content) {
            return TestCodestream::box(type, bytesOfText(content));
        };
        const std::string xml = "<g:Coverage xmlns:g='http://www.opengis.net/gml'><g:RectifiedGrid>" + axes +
                                "<g:origin><g:Point srsName='" + system + "'>\n<g:pos>" + origin +
                                "</g:pos></g:Point></g:origin><g:offsetVector>" + column +
                                "</g:offsetVector><g:offsetVector>" + row +
                                "</g:offsetVector></g:RectifiedGrid></g:Coverage>";
        // The XML sits in nested association boxes, each opened by its label: "gml.data" outside,
        // "gml.root-instance" inside. Box types are four characters long, so the blanks in "lbl "
        // and "xml " are needed.
        const std::string instance = box("lbl ", "gml.root-instance") + box("xml ", xml);
        Bytes file = TestCodestream().inJp2("");
        std::ranges::copy(box("asoc", box("lbl ", "gml.data") + box("asoc", instance)),
                          std::back_inserter(file));
        return file;
    }
};

TEST_F(Jpeg2000CodecTest, FindsThePlacementInAGmlBox) {
    // The same point is written in two orders. The URN and the "def/crs" address follow the
    // registry, which puts latitude first for 4326; "EPSG:4326" and the older "epsg.xml" address
    // mean longitude first. Axis names in the grid override the order of the URN.
    const std::string registry = "urn:ogc:def:crs:EPSG::", latitude = "49.95 10.05";
    const GeoCodes degrees{.units = GroundUnits::Degree, .system = 4326, .name = "WGS84 / GEODETIC"};
    // The centre 10.05, 49.95 with steps of 0.1 puts the upper left corner at 10, 50. The origin
    // of a placement is the lower left corner, 50 rows of 0.1 further south, at 45.
    const std::vector<double> tenEast = {10, 45, 0.1, 0.1, 0};
    // In the turned case columns run north and rows run east. Half a step back from the centre
    // 500005, 4999995 gives the corner 500000, 4999990; 50 rows of 10 metres then move the origin
    // east to 500500, with a quarter turn as rotation.
    const struct {
        const char* name;
        GmlGrid grid;
        std::vector<double> numbers; // none: not placed
        GeoCodes codes = {};
    } cases[] = {
        {"turned, in metres",
         {registry + "32633", "500005,4999995", "0,10", "10,0"},
         {500500, 4999990, 10, 10, std::numbers::pi / 2},
         {.units = GroundUnits::Metre, .system = 32633, .name = "WGS84 / NUTM33"}},
        {"latitude first", {registry + "4326", latitude, "0 0.1", "-0.1 0"}, tenEast, degrees},
        {"latitude first, by its address",
         {"http://www.opengis.net/def/crs/EPSG/0/4326", latitude, "0 0.1", "-0.1 0"},
         tenEast,
         degrees},
        {"longitude first", {"EPSG:4326"}, tenEast, degrees},
        {"longitude first, by its address",
         {"http://www.opengis.net/gml/srs/epsg.xml#4326"},
         tenEast,
         degrees},
        {"named axes",
         {.system = registry + "4326", .axes = "<g:axisName>Longitude</g:axisName>"},
         tenEast,
         degrees},
        {"unknown system", {registry + "99999"}, tenEast},
        {"mirrored", {.system = "EPSG:4326", .row = "0 0.1"}, {}},
        {"no number", {.system = "EPSG:4326", .row = "0"}, {}},
    };
    for (const auto& [name, grid, numbers, codes] : cases) {
        SCOPED_TRACE(name);
        const FileReadDescriptor file(fileOf("placed.jp2", grid.inJp2()));
        const std::optional<FormatCodecCorrelation> placement = placementOf(file);
        // An unknown system still leaves the image placed, just without codes. A row step to the
        // north, which mirrors the image, and a vector with one number must give no placement at
        // all.
        ASSERT_EQ(placement.has_value(), !numbers.empty());
        if (!placement) continue;
        EXPECT_THAT(numbersOf(*placement), Pointwise(DoubleNear(1e-9), numbers));
        EXPECT_EQ(geoCodesOf(file), codes);
    }
}

TEST_F(Jpeg2000CodecTest, ASideCarIsWrittenBesideTheImageAndNotIntoIt) {
    FormatCodecWorldCorrelation world(saved());
    world.setOrigin({100, 200, 0});
    ASSERT_EQ(saveGray({&world}), 1);
    const FileReadDescriptor file(saved());
    // The single property is the one from the side-car, because the write frame does not accept an
    // external correlation for the file itself.
    EXPECT_EQ(file.properties()->count(), 1);
    EXPECT_NE(dynamic_cast<FormatCodecWorldCorrelation*>(file.property(PropertyId::Correlation).get()),
              nullptr);
    EXPECT_THAT(numbersOf(placementOf(file).value()), Pointwise(DoubleNear(1e-9), numbersOf(world)));
}

TEST_F(Jpeg2000CodecTest, AFailedSaveIsReportedAndLeavesNoFile) {
    // The folder does not exist, so the save already fails when the file is opened.
    EXPECT_EQ(save(gray, noise({4, 4}, 1), {}, specifierOf(testPath("absent/saved.jp2"))), 0);
    ASSERT_EQ(saveGray(), 1);
    const std::size_t size = bytesOf("saved.jp2").size();
    // The size comes from a save that succeeded. Half of it stops the writing midway; one byte
    // less lets it fail only at the very end, where an error is easily missed.
    for (const std::size_t room : {size / 2, size - 1}) {
        const FullDisk disk(room);
        EXPECT_EQ(saveGray(), 0);
        // save() has removed the earlier file, so one found here could only be left over from the
        // failed attempt.
        EXPECT_FALSE(std::filesystem::exists(testPath("saved.jp2")));
    }
}

TEST_F(Jpeg2000CodecTest, RefusesModelsThatItCannotStore) {
    const auto file = codec.createWriteFile();
    const auto frame = file->createFrame();
    const auto failureOf = [](auto call) { return failureThrownBy<FormatCodecException>(call); };
    EXPECT_EQ(failureOf([&] { frame->setModelKind(ModelKind::Palette); }), CodecFailure::InvalidBitsPerPixel);
    // With a supported kind set, the next two refusals are due to the numbers alone: 16 is neither
    // 24 nor 32, and a pixel in memory has to have 32 bits.
    frame->setModelKind(ModelKind::Rgb);
    EXPECT_EQ(failureOf([&] { frame->setBitsPerPixel(16); }), CodecFailure::InvalidBitsPerPixel);
    EXPECT_EQ(failureOf([&] { frame->setPixelSizeBits(8); }), CodecFailure::InvalidBitsPerPixel);
    EXPECT_EQ(failureOf([&] { frame->setPaletteSize(2); }), CodecFailure::InvalidParameter);
    // Missing rows are reported by the return value and not by an exception.
    EXPECT_EQ(file->writeFrame(frame.get(), nullptr), 0);
}

TEST_F(Jpeg2000CodecTest, FourBandsLoseTheLastAndTwoHaveNoRows) {
    const FileReadDescriptor four(fileOf("four.jp2", TestCodestream{.components = 4}.bytes()));
    EXPECT_EQ(four.dataModel()->bitsUsed(), 24u);
    // The 255 is the filler in the fourth byte of the pixel and not the sample of the file's
    // fourth component.
    EXPECT_EQ(rowsOf(four.regionRowProvider({1, 1}, {1, 0})), (Rows{{7, 57, 107, 255}}));

    // Two components fit neither gray nor RGB. The frame still opens, so that it can be described,
    // but it offers no rows.
    const auto two = codec.openRead(fileOf("two.jp2", TestCodestream{.components = 2}.bytes()));
    EXPECT_EQ(two->frame(0)->modelKind(), ModelKind::Plain);
    EXPECT_EQ(two->frame(0)->createRowIterator(), nullptr);
    EXPECT_EQ(two->frame(1), nullptr);
}

TEST_F(Jpeg2000CodecTest, ReducesOnlyWhenBothSidesShrink) {
    // A constant sample keeps its value however the pixels are averaged, so the test depends on
    // the size of the result and not on the filter.
    const FileReadDescriptor file(
        fileOf("a.jp2", TestCodestream{.sample = [](int, int, int) { return 9; }}.bytes()));
    Size2i lower, upper;
    // The width stays at 70 here, so the full size remains the lower choice although the height
    // shrinks from 50 to 20.
    ASSERT_TRUE(file.chooseSubSampling({70, 50}, {70, 20}, lower, upper));
    EXPECT_EQ(lower, Size2i(70, 50));
    ASSERT_TRUE(file.chooseSubSampling({70, 50}, {30, 20}, lower, upper));
    EXPECT_EQ(rowsOf(file.subSampledRowProvider({70, 50}, {0, 0}, upper)), Rows(20, Bytes(30, 9)));
}

TEST_F(Jpeg2000CodecTest, ReadsByRowsWhatCannotBeDecodedInParts) {
    Bytes bytes = TestCodestream{.width = 2100, .height = 2000}.bytes();
    const auto accessOf = [&] {
        return FileReadDescriptor(fileOf("a.j2k", bytes)).supportsAccess(FrameAccess::Regions);
    };
    EXPECT_TRUE(accessOf());
    // Finds the COD marker segment, FF 52 with length 12. Marker, length, style, progression,
    // layers and component transform fill bytes 0 to 8, then come the levels and the two
    // code-block sizes, so byte 12 holds the code-block style.
    const auto codingDefault = std::ranges::search(bytes, Bytes{0xFF, 0x52, 0, 12});
    codingDefault[12] = 0x40; // high-throughput code-blocks
    EXPECT_FALSE(accessOf());
}

TEST_F(Jpeg2000CodecTest, ACutOffFileIsReportedAsDamaged) {
    Bytes bytes = TestCodestream().bytes();
    bytes.resize(bytes.size() / 2);
    const FileReadDescriptor file(fileOf("cut.jp2", bytes));
    // The file still opens and gives its full 50 rows of 70 pixels, but they are zero; the damage
    // is told separately.
    EXPECT_EQ(rowsOf(file.createRowProvider()), Rows(50, Bytes(70)));
    EXPECT_TRUE(file.hasMetDamage());
}

TEST_F(Jpeg2000CodecTest, DamageDoesNoHarm) {
    Jpeg2000Correlation placement;
    placement.setCoordinateSystemCode(32633);
    ASSERT_EQ(saveGray({&placement}), 1);
    expectNoHarmFromDamage(bytesOf("saved.jp2"), CodecKind::Jpeg2000, {.rounds = 200});
    // An image of 24 x 20 in tiles of 16 has 2 x 2 tiles, with those at the right and lower edges
    // cut to 8 and 4 pixels. Together with coarser chroma and a colour box that names sYCC, this
    // reaches paths that the writer's own files do not.
    const TestCodestream tiled{.width = 24, .height = 20, .components = 3, .tileSide = 16, .chromaStep = 2};
    expectNoHarmFromDamage(tiled.inJp2(TestCodestream::box("colr", {1, 0, 0, 0, 0, 0, 18})),
                           CodecKind::Jpeg2000, {.rounds = 300});
    expectNoHarmFromDamage(GmlGrid{"EPSG:4326"}.inJp2(), CodecKind::Jpeg2000, {.rounds = 100});
}

} // namespace
} // namespace Pictor
