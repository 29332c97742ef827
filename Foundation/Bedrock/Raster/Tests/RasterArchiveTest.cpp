/*
 * Stores sheets with pictures in an archive in memory, loads them again and compares the pixels.
 * storedAndLoaded is the round trip that the tests share; sheetWithOldImage runs it with
 * OldComponent in place, so that bytes made up by a test are read as an object of the former
 * component. Much of it turns on which form of a picture counts when it is stored: the encoded
 * bytes it holds or the bitmap that has been painted since.
 */
#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Graph/AArchive.h"
#include "Bedrock/Archive/Graph/GenericOwner.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Archive/Walks/CopyObject.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Raster/ObsoleteImages.h"
#include "Bedrock/Raster/Tests/RasterTest.h"
#include "Platform/Files/CMemFile.h"
#include "Testing/FullDisk.h"
#include "Testing/ThrownCause.h"

class Sheet : public AObject {
public:
    BEDROCK_PERSISTENT(Sheet, AObject)
    Owner<ARasterImage> m_image;
    Owner<A3PartySECImage> m_oldImage;
};

BEDROCK_DEFINE_PERSISTENT(Sheet) {
    DD_ENTRY(m_image);
    DD_ENTRY(m_oldImage);
}

namespace {

using namespace std::string_literals;
using RasterArchive = RasterTest;

// Stores every outside object as the given data, as the old component did.
class OldComponent final : public A3Party::ArchiveMgr {
public:
    // The finder is a lambda without captures and reaches this object through s_current, so one
    // component can be in place at a time.
    explicit OldComponent(std::string data) : m_data(std::move(data)) { s_current = this; }
    // Puts the former finder back, or later lookups would still be answered with this dead object.
    ~OldComponent() { setFinder(m_former); }
    void storeObject(const void*, MyArchive& stream) override {
        stream.Write(m_data.data(), unsigned(m_data.size()));
    }
    void* loadObject(const ARuntimeClass* cls, MyArchive& stream) override {
        // Loading goes to the manager that was in place before, so the regular code reads the
        // made-up bytes.
        return m_former(cls)->loadObject(cls, stream);
    }

private:
    static inline ArchiveMgr* s_current = nullptr;
    const std::string m_data;
    const Finder m_former = setFinder([](const ARuntimeClass*) { return s_current; });
};

Owner<Sheet> storedAndLoaded(const Sheet& sheet) {
    CMemFile file;
    {
        // The block ends the writing archive and its stream before the file is rewound and read.
        MyArchive stream(&file, MyArchive::store);
        AArchive archive(std::make_shared<ArchiveClassMaps>(), &stream, nullptr);
        archive.StoreHeader(nullptr, 0);
        archive.StoreModel(&sheet, {});
        archive.Close();
    }
    file.SeekToBegin();
    MyArchive stream(&file, MyArchive::load);
    AArchive archive(std::make_shared<ArchiveClassMaps>(), &stream, nullptr);
    archive.LoadHeader(nullptr, 0);
    bool isCorrupted = false;
    return Owner<Sheet>(static_cast<Sheet*>(archive.LoadModel({}, &isCorrupted).relinquish()));
}

Owner<Sheet> sheetWithOldImage(const std::string& data) {
    // Stays in place for both the store and the load, and is gone once the sheet is returned. What
    // the new image contains does not matter, since storeObject ignores the object.
    const OldComponent component(data);
    Sheet sheet;
    sheet.m_oldImage = makeOwner<A3PartySECImage>();
    return storedAndLoaded(sheet);
}

TEST_F(RasterArchive, AStoredImageKnowsItsSizeBeforeItIsDecodedAndDrawsTheSame) {
    Sheet sheet;
    sheet.m_image = makeOwner<ARasterImage>(newBitmap(sixColors));
    sheet.m_image->setDpiX(300);
    sheet.m_image->setDpiY(150);
    const Owner<Sheet> loaded = storedAndLoaded(sheet);
    ARasterImage& image = *loaded->m_image;
    // Checked before anything is drawn: the size and the resolution must be known while the
    // picture is still not decoded.
    EXPECT_FALSE(image.getValid());
    EXPECT_EQ(wholeOf(image), CRect(0, 0, 3, 2));
    EXPECT_EQ(std::pair(image.getDpiX(), image.getDpiY()), std::pair(300.0, 150.0));
    EXPECT_EQ(rendered(image), sixColors);
}

TEST_F(RasterArchive, APaintedBitmapIsWhatThePictureShowsGivesWritesAndStores) {
    Sheet alone, pasted;
    alone.m_image = bitmapImage(sixColors);
    pasted.m_image = makeOwner<ARasterImage>(newBitmap(sixColors, 24));
    for (const Sheet* sheet : {&alone, &pasted}) {
        ARasterImage& image = *sheet->m_image;
        // Follows one set of pixels through five ways out of the image: the archive, the stored
        // form, a serializable copy, drawing and a file.
        const auto expectEverywhere = [&](const Pixels& pixels) {
            EXPECT_EQ(rendered(*storedAndLoaded(*sheet)->m_image), pixels);
            EXPECT_EQ(rendered(*image.copyStoredForm()), pixels);
            EXPECT_EQ(rendered(*image.createSerializableImage(/*keepAlpha=*/false, ImageFileFormat::Png)),
                      pixels);
            EXPECT_EQ(rendered(image), pixels);
            ASSERT_TRUE(image.save(pathOf(u"a.png"), ImageFileFormat::Png, ImageFileQuality::Default));
            ARasterImage saved(pathOf(u"a.png"), ImageFileFormat::None);
            EXPECT_EQ(rendered(saved), pixels);
        };
        expectEverywhere(sixColors);
        EXPECT_TRUE(image.rotate90(nullptr, ImageRotationOrientation::Clockwise));
        // sixColors is red, green, blue above white, black, orange. Turned clockwise, the left
        // column read upwards, white and red, becomes the first row.
        expectEverywhere({{white, red}, {black, green}, {orange, blue}});
        EXPECT_TRUE(image.clean(wholeOf(image), /*setAlpha=*/false, RGB(0, 255, 0)));
        const Owner<Sheet> copy(static_cast<Sheet*>(copyObject(sheet)));
        EXPECT_EQ(rendered(*copy->m_image), filled(2, 3, green));
        image.clean(wholeOf(image), /*setAlpha=*/false, RGB(255, 255, 255));
        // Opening again must not bring back the bytes from before the painting.
        image.internalOpen();
        expectEverywhere(filled(2, 3, white));
    }
}

TEST_F(RasterArchive, APaintedPictureIsStoredWhileTheLibraryIsStopped) {
    Sheet alone, pasted;
    alone.m_image = bitmapImage(sixColors);
    pasted.m_image = makeOwner<ARasterImage>(newBitmap(sixColors));
    for (const Sheet* sheet : {&alone, &pasted}) {
        ARasterImage::destroyPictor();
        // Painting, storing and loading all happen between the stop and the restart; drawing comes
        // after it. The pair also leaves the count as it was for the next round.
        sheet->m_image->clean(wholeOf(*sheet->m_image), /*setAlpha=*/true, RGB(0, 255, 0));
        const Owner<Sheet> loaded = storedAndLoaded(*sheet);
        ARasterImage::initializePictor();
        EXPECT_EQ(rendered(*loaded->m_image), filled(3, 2, green));
    }
}

TEST_F(RasterArchive, BytesThatTheCallerProvidesAreStoredUntilTheBitmapIsPainted) {
    Sheet sheet;
    sheet.m_image = bitmapImage(sixColors);
    // The bitmap still has six colors while the bytes now describe a red picture, so the result
    // shows which of the two was stored. Painting then makes the bitmap the one that counts.
    sheet.m_image->getCompressedRawData() = ARasterImage(newBitmap(filled(3, 2, red))).getCompressedRawData();
    EXPECT_EQ(rendered(*storedAndLoaded(sheet)->m_image), filled(3, 2, red));
    sheet.m_image->clean({0, 0, 3, 2}, /*setAlpha=*/true, RGB(0, 0, 255));
    EXPECT_EQ(rendered(*storedAndLoaded(sheet)->m_image), filled(3, 2, blue));
}

TEST_F(RasterArchive, APictureWithoutBytesIsEncodedWhenItIsStoredOrTheStoreFails) {
    Sheet sheet;
    sheet.m_image = bitmapImage(sixColors);
    EXPECT_EQ(rendered(*storedAndLoaded(sheet)->m_image), sixColors);

    const AString path = pathOf(u"heights.tif"); // a model that only TIFF files have
    ASSERT_TRUE(Raster::writeImageFile(
        std::make_unique<Pictor::RowsInMemory>(Pictor::RgbGrayModel32f(), 1, Pictor::Rows{{0, 0, 0, 0}}),
        path, {.format = ImageFileFormat::Tiff}));
    sheet.m_image = makeOwner<ARasterImage>(path, ImageFileFormat::Tiff);
    // Without bytes, the store has to encode the picture itself. The first attempt meets a full
    // disk and must surface as OsFailure; the second runs after disk has gone out of scope and
    // must still find the image fit to store.
    sheet.m_image->getCompressedRawData().resize(0);
    {
        const FullDisk disk(10);
        EXPECT_EQ(thrownCause<Archive::Exception>([&] { storedAndLoaded(sheet); }), Archive::OsFailure);
    }
    takeWarnings();
    EXPECT_GT(storedAndLoaded(sheet)->m_image->getCompressedRawData().size(), 0);
}

TEST_F(RasterArchive, AnObsoleteImageLoadsButIsNotStoredAgain) {
    const std::string picture = contentOf(pngOf(Pictor::RgbGrayModel(), 1, {{0x40}}).astr());
    // The s suffix keeps the zero bytes; taken as a plain C string, the text would end at the
    // first of them.
    const Owner<Sheet> sheet = sheetWithOldImage("\xFF\xFF\1\0\3\0Old"s + picture);
    EXPECT_EQ(rendered(*sheet->m_oldImage->takeImage()), filled(1, 1, 0xFF404040));
    // OldComponent is gone by now, so this store meets the regular handling of obsolete images.
    expectRefusal(bool(storedAndLoaded(*sheet)->m_oldImage), "Should not try to save obsolete image");
    expectRefusal(sheetWithOldImage("\xFF\xFF\1\0\0\0"s)->m_oldImage->getImage()->getValid(),
                  "Unknown format");
}

TEST_F(RasterArchive, ADamagedObsoleteImageIsCorruptData) {
    // The second text stops one letter short of the name Old that loads in the test above.
    for (const std::string& data : {"\xFE\xFF\1\0\0\0"s, "\xFF\xFF\1\0\3\0Ol"s})
        EXPECT_EQ(thrownCause<Archive::Exception>([&] { sheetWithOldImage(data); }), Archive::CorruptData);
    takeWarnings();
}

TEST(ObsoleteImages, HaveTheNamesOfOldFiles) {
    // The persistent name is separate from the name of the class: ObsoleteSECJpeg has to keep
    // answering to A3PartySECJpeg, or files with that name no longer find it.
    EXPECT_EQ(ObsoleteSECJpeg().getRuntimeClass_()->getPersistentName(), AString("A3PartySECJpeg"));
    EXPECT_EQ(ObsoleteASECJpeg().getRuntimeClass_()->getPersistentName(), AString("ASECJpeg"));
}

} // namespace
