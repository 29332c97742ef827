/*
 * Writes small images with side-cars through the codecs, reads them back and compares the
 * placements as lists of five numbers. `save` writes an image and passes on a placement if there
 * is one, `fileOf` puts down a side-car with given bytes, and `placeOf` opens the image and
 * returns what was found. An empty list stands for an image without a placement, so files that
 * must be refused are tested by the same comparison.
 */
#include "Pictor/Codecs/Georeference/ResourceCorrelation.h"
#include "Pictor/Codecs/Georeference/WorldCorrelation.h"
#include "Pictor/Codecs/Streams/ByteOrder.h"
#include "Pictor/Codecs/Tests/ImageFiles.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Testing/FullDisk.h"

#include <filesystem>
#include <numbers>

namespace Pictor {
namespace {

using Numbers = std::vector<double>; // origin x and y, pixel width and height, rotation
constexpr double pi = std::numbers::pi;

// Lists of different length do not match, so an empty list is matched by an empty one only.
auto near(const Numbers& numbers) { return testing::Pointwise(testing::DoubleNear(1e-9), numbers); }
FileSpecifier pathOf(const std::string& name) { return specifierOf(testPath(name)); }
bool exists(const std::string& name) { return std::filesystem::exists(testPath(name)); }

// Every picture here has 20 columns and 10 rows.
class SideCars : public CodecTest {
protected:
    // The frame must exist before `save` sets the placement, and the rows come last, in `finish`.
    static void prepare(FileWriteDescriptor& writer, const std::string& name, const DataModel& model) {
        std::filesystem::remove(testPath(name));
        writer.setFileSpecifier(pathOf(name));
        writer.createImageFrame(model, {20, 10});
    }
    static int finish(FileWriteDescriptor& writer, const DataModel& model) {
        return writer.writeRows(std::make_unique<RowsInMemory>(model, 20, Rows(10, Bytes{1})));
    }
    static void save(const std::string& name, const FormatCodecPropertyInterface* placement = nullptr,
                     const DataModel& model = RgbGrayModel()) {
        // Any name that does not end in .png gets BMP content, even first.jpeg or whole.tiff.
        // These names only serve to test how the side-car's extension follows from the image's.
        FileWriteDescriptor writer(codecByKind(name.ends_with(".png") ? CodecKind::Png : CodecKind::Bmp));
        prepare(writer, name, model);
        EXPECT_TRUE(!placement || writer.setProperty(*placement));
        EXPECT_EQ(finish(writer, model), 1);
    }
    static Numbers placeOf(const std::string& name, ReadArgument* argument = nullptr) {
        const auto placement = placementOf(FileReadDescriptor(pathOf(name), argument));
        return placement ? numbersOf(*placement) : Numbers();
    }
    // Takes and returns the placement by value, so the caller's object stays as it is and the
    // derived type is kept. The first vector is not touched.
    template <class Correlation> static Correlation placed(Correlation placement, const Numbers& numbers) {
        placement.setOrigin({numbers[0], numbers[1], 0});
        placement.setSecondVector({numbers[2], numbers[3]});
        placement.setRotation(numbers[4]);
        return placement;
    }
};

// The last two numbers are the centre of the upper left pixel. With pixels of size 1 the upper
// left corner is (100, 200), and 10 rows further down lies the origin (100, 190).
const std::string world = "1.0\n0.0\n0.0\n-1.0\n100.5\n199.5\n";
const Numbers worldPlace = {100, 190, 1, 1, 0};

// Rows without a place expect the side-car to be left out: a height of the wrong sign, five
// numbers instead of six, a number that is not finite, decimal commas, a text of 32768 bytes, a
// TAB file without points and a resource file that is none. The accepted rows cover the
// extensions, a name in another case, and lines that end in a carriage return.
TEST_F(SideCars, PlaceAnImageOrAreLeftOut) {
    const std::string points = "!table\r\n Type \"RASTER\" (1,1) (1,1)\n (1000,5000) (0,0) Label \"a\",\n";
    const struct {
        const char* image;
        const char* sideCar;
        std::string text;
        Numbers place = {};
    } cases[] = {
        {"a.png", "a.pgw", world, worldPlace},
        {"B.BMP", "b.bpw", world, worldPlace},
        {"second.try.bmp", "second.try.bmw", world, worldPlace},
        {"bare", "bare.wld", world, worldPlace},
        {"written", "written.w", world, worldPlace},
        {"first.jpeg", "first.jgw", world, worldPlace},
        {"whole.tiff", "whole.tiffw", world, worldPlace},
        {"former.tiff", "former.tifw", world, worldPlace},
        {"cr.bmp", "cr.bpw", "1\r0\r0\r-1\r100.5\r199.5", worldPlace},
        {"signs.bmp", "signs.bpw", "0\n-2\n2\n0\n0\n0", {-19, -1, 2, 2, pi / 2}},
        {"mirrored.bmp", "mirrored.bpw", "1\n0\n0\n1\n100.5\n199.5\n"},
        {"five.bmp", "five.bpw", "1\n0\n0\n-1\n100.5\n"},
        {"nan.bmp", "nan.bpw", "1\n0\n0\n-1\nnan\n1\n"},
        {"comma.bmp", "comma.bpw", "1,5\n0\n0\n-1,5\n1\n1\n"},
        {"long.bmp", "long.bpw", world + std::string(32768 - world.size(), ' ')},
        {"t.png", "t.tab", points + "( 1100 , 4900 ) (200.7, 200)", {999.75, 4995.25, 0.5, 0.5, 0}},
        {"off.png", "off.tab", "(1005,4995) (10,10)\n(1100,4900) (200,200)", {999.75, 4995.25, 0.5, 0.5, 0}},
        {"none.png", "none.tab", "!table\n"},
        {"r.bmp", "r.res", "IST RESOURCE FILE"},
    };
    for (const auto& [image, sideCar, text, place] : cases) {
        // Saved without a placement, so what is found later can only come from the side-car.
        save(image);
        fileOf(sideCar, bytesOfText(text));
        EXPECT_THAT(placeOf(image), near(place)) << image;
    }
}

TEST_F(SideCars, AWorldFileGivesBackWhatWasSet) {
    // The angle 0 must come last, because the file it leaves is compared as text below.
    for (const double degrees : {200, 30, 0}) {
        const Numbers place = {10, 20, 2, 3, degrees * pi / 180};
        FileWriteDescriptor writer(codecByKind(CodecKind::Png));
        prepare(writer, "turned.png", RgbGrayModel());
        const auto blank = writer.property(PropertyId::Correlation);
        // The property a writer hands out has no value yet and is refused until one is set.
        EXPECT_FALSE(writer.setProperty(*blank));
        EXPECT_TRUE(writer.setProperty(placed(dynamic_cast<FormatCodecWorldCorrelation&>(*blank), place)));
        finish(writer, RgbGrayModel());
        EXPECT_THAT(placeOf("turned.png"), near(place)) << degrees;
    }
    const Bytes text = bytesOf("turned.pgw");
    // Six lines of 38 characters, each with its line end.
    ASSERT_EQ(text.size(), 6u * 38);
    // The last line is the y of the first pixel's centre: origin 20, plus 10 rows of 3, less half
    // a pixel, gives 48.5.
    EXPECT_EQ(std::string(text.end() - 38, text.end()), std::string(20, ' ') + "48.50000000000000\n");
}

TEST_F(SideCars, AWorldFileIsInDegreesAlsoIfThePlacementIsInOtherAngles) {
    const Numbers degrees = {-120, 45, 0.0025, 0.005, 0.5};
    for (const auto& [units, perDegree] :
         {std::pair(GroundUnits::ArcSecond, 3600.0), {GroundUnits::Radian, pi / 180}}) {
        Numbers place = degrees;
        // Only origin and pixel size are in ground units. The fifth number, the rotation, is in
        // radians for either unit and is not scaled.
        for (std::size_t i = 0; i < 4; ++i) place[i] *= perDegree;
        auto header = placed(FormatCodecCorrelation(), place);
        header.setUnits(units);
        // Two ways lead to a world file: `header` has no path and is stored by the fallback of
        // `writeSideCars`, while `chosen` brings its own path and is written there.
        FormatCodecWorldCorrelation chosen(pathOf("chosen.png"));
        chosen.copyPlacement(header);
        save("header.png", &header);
        save("chosen.png", &chosen);
        EXPECT_THAT(placeOf("header.png"), near(degrees)) << perDegree;
        EXPECT_THAT(placeOf("chosen.png"), near(degrees)) << perDegree;
    }
}

TEST_F(SideCars, ACopyHasThePlacementOfEveryKindAndLeavesTheSourceAlone) {
    save("w.bmp");
    fileOf("w.bpw", bytesOfText(world));
    save("t.bmp");
    fileOf("t.tab", bytesOfText("(1000,5000) (0,0)\n(1100,4900) (200,200)"));
    // Both scales are equal because the resource file of an image of 1 bit has room for one only.
    const auto resource = placed(FormatCodecResourceCorrelation(pathOf("r.bmp")), {5, 6, 0.25, 0.25, 0});
    save("r.bmp", &resource, BitonalModel());
    // The caller chose the path of this resource file, so no world file is added.
    EXPECT_FALSE(exists("r.bpw"));
    for (const auto& [source, sideCar] :
         {std::pair("w.bmp", "w.bpw"), {"t.bmp", "t.tab"}, {"r.bmp", "r.res"}}) {
        const Bytes before = bytesOf(sideCar);
        const std::string copy = std::string("copy-") + source + ".png";
        // Without this check two empty placements would count as a good copy.
        ASSERT_EQ(placeOf(source).size(), 5u);
        // The property was read with another image, so it is written beside the copy: as a world
        // file for w and t, and as a resource file with a world file for r.
        save(copy, FileReadDescriptor(pathOf(source)).property(PropertyId::Correlation).get());
        EXPECT_THAT(placeOf(copy), near(placeOf(source))) << source;
        EXPECT_EQ(bytesOf(sideCar), before);
    }
    EXPECT_TRUE(exists("copy-r.bmp.res"));
}

// The image is written under a temporary name, but its side-car must already be named after the
// final one, final.png, and not after final.png.new.
TEST_F(SideCars, TakeTheFinalNameAndReplaceOneOfAnotherCase) {
    fileOf("FINAL.PGW", Bytes(500, '9'));
    FileWriteDescriptor writer(codecByKind(CodecKind::Png));
    writer.setFinalFileSpecifier(pathOf("final.png"));
    prepare(writer, "final.png.new", RgbGrayModel());
    writer.setProperty(placed(FormatCodecCorrelation(), worldPlace));
    finish(writer, RgbGrayModel());
    std::filesystem::rename(testPath("final.png.new"), testPath("final.png"));
    EXPECT_THAT(placeOf("final.png"), near(worldPlace));
    // The new content went into FINAL.PGW under its old spelling. A second file in lower case
    // would leave two side-cars for one image where the file system tells case apart.
    EXPECT_FALSE(exists("final.pgw"));
}

// Neither a write refused for lack of the bits per pixel nor one that runs out of space may touch
// the three bytes already there.
TEST_F(SideCars, AFailedWriteKeepsTheOlderFile) {
    fileOf("old.res", {1, 2, 3});
    FormatCodecResourceCorrelation resource(pathOf("old.bmp"));
    const auto write = [&] { return failureThrownBy<FileIOException>([&] { resource.writeSideCar(); }); };
    EXPECT_EQ(write(), FileIOFailure::WriteFailed); // without bits per pixel
    resource.setBitsPerPixel(8);
    {
        // The inner block ends the shortage of space before the old file is read again.
        const FullDisk disk(100);
        EXPECT_EQ(write(), FileIOFailure::WriteFailed);
    }
    EXPECT_EQ(bytesOf("old.res"), (Bytes{1, 2, 3}));
}

TEST_F(SideCars, AResolverSaysWhereTheyAre) {
    struct Elsewhere : ReadArgument {
        bool locateSideCar(const ImageFormatCodec*, const FileSpecifier&, const StringBuffer& extension,
                           FileSpecifier& found) override {
            // The extension comes with its dot, which makes elsewhere.bpw for the world file.
            // Nothing lies beside here.bmp, so the placement proves that the resolver was asked.
            found = pathOf("elsewhere" + extension.utf8());
            return true;
        }
        bool findRelatedFile(const ImageFormatCodec*, const FileSpecifier&, const FileSpecifier&,
                             FileSpecifier&) override {
            return false;
        }
    } resolver;
    save("here.bmp");
    fileOf("elsewhere.bpw", bytesOfText(world));
    EXPECT_THAT(placeOf("here.bmp", &resolver), near(worldPlace));
}

TEST_F(SideCars, AResourceFileOfADeepImageHoldsOriginScaleAndColor) {
    // Only the last extension is replaced: deep.v2.png leads to deep.v2.res.
    FormatCodecResourceCorrelation resource(pathOf("deep.v2.png"));
    resource.setDirectory(pathOf(""));
    resource.setOrigin({7, 8, 0});
    resource.setFirstVector({2, 3});
    ImagePixel color;
    color.set(PixelType::Rgba, 0x00112233u);
    resource.setBitsPerPixel(8);
    // A palette index does not fit an image of 8 bits, while the same value is accepted as an RGB
    // color.
    EXPECT_FALSE(resource.setColour(color, ColorCode::PaletteIndex));
    EXPECT_TRUE(resource.setColour(color, ColorCode::Rgb));
    save("deep.v2.png", &resource);
    const Bytes file = bytesOf("deep.v2.res");
    ASSERT_EQ(file.size(), 174u);
    EXPECT_EQ(littleEndian<double>(&file[150]), 8);
    // The color 0x00112233 is stored with its lowest byte first, in three places 12 bytes apart.
    EXPECT_EQ((Bytes{file[102], file[114], file[126], file[138]}), (Bytes{1, 0x33, 0x22, 0x11}));
    EXPECT_THAT(placeOf("deep.v2.png"), near({7, 8, 2, 3, 0}));
}

TEST_F(SideCars, AResourceRecordIsTurnedAboutItsBoundingBoxInEitherByteOrder) {
    auto resource = placed(FormatCodecResourceCorrelation(pathOf("bits.bmp")), {100, 200, 0.25, 0.25, 0});
    // The size of a pixel is the product of both vectors, 2 * 0.25 = 0.5, so the image measures 10
    // by 5 on the ground.
    resource.setFirstVector({2, 2});
    save("bits.bmp", &resource, BitonalModel());
    const Bytes written = bytesOf("bits.res");
    // The record of 208 bytes follows the first 56.
    ASSERT_EQ(written.size(), 264u);
    const auto placeAfter = [&](auto change) {
        Bytes file = written;
        const std::span record(&file[56], 208);
        // The record is stored with its bytes moved round by 37 places and the bits of each byte
        // turned by 3. Both are undone here so that `change` sees plain fields, and applied again
        // before the file is written.
        std::ranges::rotate(record, record.end() - 37);
        for (std::uint8_t& byte : record) byte = std::rotl(byte, 3);
        change(file, record.data());
        for (std::uint8_t& byte : record) byte = std::rotr(byte, 3);
        std::ranges::rotate(record, record.begin() + 37);
        fileOf("bits.res", file);
        return placeOf("bits.bmp");
    };
    // The box keeps its lower left corner at (100, 200), and the origin is the corner of it to
    // which the image's own lower left corner moves. After one quarter turn the box is 5 wide and
    // 10 high and the origin is at (105, 200); after two it is 10 by 5 with (110, 205); after
    // three 5 by 10 with (100, 210).
    const Numbers turned[] = {
        {105, 200, 0.5, 0.5, pi / 2}, {110, 205, 0.5, 0.5, pi}, {100, 210, 0.5, 0.5, 3 * pi / 2}};
    for (const int turns : {1, 2, 3})
        EXPECT_THAT(placeAfter([&](Bytes& file, std::uint8_t* record) {
                        // This is the low byte of a 16-bit field in little-endian order, so it
                        // must be set before the record is converted below.
                        record[52] = std::uint8_t(turns);
                        if (turns != 2) return;
                        // Two bytes of 0x4D, the letters MM, mark the file as big-endian; the
                        // record has to be converted to match.
                        file[44] = file[45] = 0x4D;
                        convertRecordByteOrder(record, 2);
                        EXPECT_EQ(bigEndian<double>(record + 32), 4);
                        EXPECT_EQ(bigEndian<std::int16_t>(record + 52), 2);
                    }),
                    near(turned[turns - 1]));
    // A zero in this byte makes the reader drop the whole placement.
    EXPECT_THAT(placeAfter([](Bytes&, std::uint8_t* record) { record[48] = 0; }), testing::IsEmpty());
}

TEST_F(SideCars, DamageDoesNoHarm) {
    const auto resource = placed(FormatCodecResourceCorrelation(pathOf("a.bmp")), worldPlace);
    // Both depths are needed because the resource file has a different layout for each.
    for (const auto& model : {BitonalModel().clone(), RgbGrayModel().clone()}) {
        save("a.bmp", &resource, *model);
        // The image and all three kinds of side-car are handed over together, so that damage
        // reaches each of the readers.
        expectNoHarmFromDamage({{"a.bmp", bytesOf("a.bmp")},
                                {"a.res", bytesOf("a.res")},
                                {"a.bpw", bytesOfText(world)},
                                {"a.tab", bytesOfText("(1,5) (0,0)\n(2,4) (20,20)")}},
                               CodecKind::Bmp, {.rounds = 100});
    }
}

} // namespace
} // namespace Pictor
