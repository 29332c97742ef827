/*
 * Checks the codec on TIFF files made from `TiffPage` descriptions. `scene` gives a page that the
 * codec accepts, and the tests vary it: several pages in one file, one broken condition at a time,
 * extra tags, and damaged bytes. Frames are compared with the bands of the page they were written
 * from.
 */
#include "Pictor/Codecs/Properties/LocalizedText.h"
#include "Pictor/Codecs/QbTiff/QBTiffProperties.h"
#include "Pictor/Codecs/Tiff/Tests/TiffFiles.h"

namespace Pictor {
namespace {

TiffPage scene(int bits, int bands, std::function<void(TIFF*)> moreTags = {}) {
    return {.width = 11,
            .height = 9,
            .bits = bits,
            .samples = bands,
            .photometric = PHOTOMETRIC_RGB,
            .hasPlanes = true,
            .moreTags = [=](TIFF* tiff) {
                TIFFSetField(tiff, TIFFTAG_IMAGEDESCRIPTION, bandList);
                if (moreTags) moreTags(tiff);
            }};
}

class QBTiffCodec : public CodecTest {
protected:
    const ImageFormatCodec* const codec = codecByKind(CodecKind::QBTiff);
};

TEST_F(QBTiffCodec, EachBandOfEachSceneIsAGrayFrame) {
    const TiffPage wide = scene(16, 4), narrow = scene(8, 3);
    FileReadDescriptor file(tiffFileOfPages({TiffPage(), wide, narrow}, "wb")); // the TIFF codec passes it on
    // The plain first page adds no frame, the wide scene four and the narrow one three.
    ASSERT_EQ(file.frameCount(), 7);
    for (int frame = 0; frame < 7; ++frame) {
        ASSERT_TRUE(file.selectFrame(frame));
        EXPECT_EQ(rowsOf(file.createRowProvider()),
                  frame < 4 ? bandOf(wide, frame) : bandOf(narrow, frame - 4));
        EXPECT_EQ(file.dataModel()->bitsUsed(), frame < 4 ? 11u : 8u);
    }
    // The loop leaves frame 6 selected, which is band 6 - 4 = 2 of the narrow scene.
    EXPECT_EQ(rowsOf(file.regionRowProvider({3, 1}, {4, 8})), Rows{narrow.row(8, 4, 3, 2)});
}

TEST_F(QBTiffCodec, OnlyItsOwnShapeIsRecognized) {
    // Each change breaks a single condition of the accepted shape. The last keeps the band list
    // but marks the page as a reduced image, which `testContent` does not count.
    const std::function<void(TiffPage&)> changes[] = {
        [](TiffPage& page) { page.compression = COMPRESSION_LZW; },
        [](TiffPage& page) { page.hasPlanes = false; },
        [](TiffPage& page) { page.tile = 16; },
        [](TiffPage& page) { page.format = SAMPLEFORMAT_INT; },
        [](TiffPage& page) { page.samples = 2; },
        [](TiffPage& page) { page.moreTags = {}; },
        [](TiffPage& page) {
            page = scene(8, 3,
                         [](TIFF* tiff) { TIFFSetField(tiff, TIFFTAG_SUBFILETYPE, FILETYPE_REDUCEDIMAGE); });
        },
    };
    // The unchanged scene must pass, or the refusals below would prove nothing.
    EXPECT_EQ(codec->testFile(tiffFile(scene(8, 3)), nullptr), FileReadable);
    for (const auto& change : changes) {
        TiffPage page = scene(8, 3);
        change(page);
        EXPECT_EQ(codec->testFile(tiffFile(page), nullptr), FileOfOtherFormat) << &change - changes;
    }
}

TEST_F(QBTiffCodec, ListsItsPropertiesUnderItsOwnNames) {
    // Names every text by its number, so the list below shows which texts the codec asks for.
    struct NumbersAsTexts : TextProviderInterface {
        bool text(int id, StringBuffer& text) override {
            text = AsciiStringBuffer(std::to_string(id).c_str());
            return true;
        }
    } texts;
    setTextProvider(&texts);
    // Lies beside the image under the same base name, and has to exist before the properties are
    // listed.
    fileOf("a.xml", bytesOfText("<isd/>"));
    const FileReadDescriptor file(tiffFile(scene(8, 4, [](TIFF* tiff) {
        TIFFSetField(tiff, TIFFTAG_PAGENAME, "one");
        setDoubles(tiff, GeoTiffTag::PixelScale, {10, 10, 0});
        setDoubles(tiff, GeoTiffTag::TiePoints, {0, 0, 0, 500000, 4000000, 0});
    })));
    std::vector<std::string> names;
    for (const auto list = file.properties(); !list->isDone(); list->next())
        names.push_back(list->current()->name().utf8());
    // Transparency, compression, organization, description, sample format, association, page, metadata, byte
    // order, placement.
    EXPECT_THAT(names, testing::ElementsAre("23131", "23105", "23125", "23153", "23201", "23129", "23204", "",
                                            "23171", "23177"));
    EXPECT_TRUE(codec->supportsProperty(PropertyId::CodecSpecific,
                                        &file.property(AsciiStringBuffer("23153"))->name()));
    EXPECT_EQ(listed<QBTiffAssociation>(file)->firstCode(), QBTiffAssociation::Unspecified);
    // The tie point puts pixel (0, 0) at (500000, 4000000). With 10 units a pixel, 11 columns add
    // 110 and 9 rows take off 90.
    EXPECT_EQ(listed<QBGeoTiffCorrelation>(file)->lowerRightCorner(), Point2d(500110, 3999910));
    StringBuffer metadata;
    listed<QBTIFFExternalMetaData>(file)->getValue(metadata);
    EXPECT_EQ(std::string(metadata.data(), metadata.byteLength()), "<isd/>");
    // `texts` ends with this test, so the provider must not stay set.
    setTextProvider(nullptr);
}

TEST_F(QBTiffCodec, DamageDoesNoHarm) {
    // Called for the file it writes, whose bytes are then read back.
    tiffFile(scene(16, 4));
    expectNoHarmFromDamage(bytesOf("a.tif"), CodecKind::QBTiff);
}

} // namespace
} // namespace Pictor
