/*
 * Checks how pictures travel between files, memory buffers, bitmaps and the bytes an image keeps
 * as its stored form. A typical test builds a small picture, sends it through a save, a reopening
 * or a copy of the stored bytes, and compares the rendered pixels with the ones it began with. The
 * fixture supplies a started library and a warning list that must be empty at the end, so a
 * failure is tested along with its message. Other tests take away disk space or stop the library,
 * and the last ones cover scaled bitmap resources and the arithmetic of fitting a preview into a
 * frame.
 */
#include "Bedrock/Archive/Walks/ObjectSameness.h"
#include "Bedrock/Options/Switches/ManageDPISettings.h"
#include "Bedrock/Raster/Tests/RasterTest.h"
#include "Bedrock/Storage/Resources/PreviewUtil.h"
#include "Bedrock/Storage/Resources/ResourceSelector.h"
#include "Pictor/Codecs/CodecTable.h"
#include "Platform/Files/FileSystem.h"
#include "Testing/FullDisk.h"
#include "Testing/PeakMemory.h"

#include <random>
#include <thread>

// The empty entry ends the table. Number 7 is the one bitmap here, and the resource test relies on
// number 8 being absent.
extern "C" const Resource platformResources[] = {{RT_BITMAP, 7, checkerFile, sizeof checkerFile}, {}};

namespace {

using enum ImageFileFormat;
using RasterFiles = RasterTest;
// For saves whose outcome is not meant to depend on the quality.
constexpr ImageFileQuality anyQuality = ImageFileQuality::Default;

// Counts files in subfolders too, but not the folders themselves. Comparing the count before and
// after a save reveals temporary files left behind.
int filesInTestFolder() {
    const std::filesystem::recursive_directory_iterator folder(platform::toNative(GetTempPathW()));
    return int(std::ranges::count_if(folder, [](const auto& entry) { return entry.is_regular_file(); }));
}

// The bytes may come from a temporary string that is gone before the picture is rendered, so
// callers count on the image not needing them after construction.
ARasterImage fromBuffer(const std::string& bytes, ImageFileFormat format) {
    return ARasterImage(reinterpret_cast<const unsigned char*>(bytes.data()), unsigned(bytes.size()), format);
}

// The fixed seed makes two calls with the same side return the same pixels, which the full-disk
// test needs to compare results. Random colours hardly compress, so the encoded files stay large.
// Or-ing with black makes each pixel opaque.
Pixels noise(int side) {
    std::mt19937 random(1);
    Pixels pixels = filled(side, side, 0);
    for (auto& row : pixels) std::ranges::generate(row, [&] { return std::uint32_t(random()) | black; });
    return pixels;
}

// The fixture has already started the library once, so the start here makes two. The first stop
// leaves one and the library lives, the second ends it, and the third is one too many. If that
// third stop took the count below zero, the single start after it would not bring the library
// back.
TEST_F(RasterFiles, StartsAreCountedAndAStopTooManyChangesNothing) {
    ARasterImage::initializePictor();
    ARasterImage::destroyPictor();
    EXPECT_TRUE(Pictor::PICTORSession::live());
    ARasterImage::destroyPictor();
    ARasterImage::destroyPictor();
    EXPECT_FALSE(Pictor::PICTORSession::live());
    // Also balances the stop in the fixture's destructor.
    ARasterImage::initializePictor();
    takeWarnings();
    EXPECT_GT(ARasterImage(newBitmap(sixColors)).getCompressedRawData().size(), 0);
}

TEST_F(RasterFiles, ThreadsStartAndStopTheLibraryAsTheyLike) {
    const AString path = pngOf(Pictor::RgbGrayModel(), 1, {{0x40}});
    // Gives up the fixture's own start, so that the count can really drop to zero while the
    // threads run. The PNG has to be written before this.
    ARasterImage::destroyPictor();
    std::atomic<int> opened = 0, stored = 0;
    {
        // The threads join when this block ends, so the counters are final before they are
        // compared: 4 threads times 25 rounds give 100.
        std::vector<std::jthread> threads;
        for (int i = 0; i < 4; ++i)
            threads.emplace_back([&] {
                for (int round = 0; round < 25; ++round) {
                    ARasterImage::initializePictor();
                    if (ARasterImage(path, None).getValid()) ++opened;
                    ARasterImage::destroyPictor();
                    // This thread has just given back its start, so the library may be stopped or
                    // held up by another thread. The stored form has to be produced either way.
                    const Owner<ARasterImage> painted = bitmapImage(noise(100))->copyStoredForm();
                    if (painted->getCompressedRawData().size() > 0) ++stored;
                }
            });
    }
    ARasterImage::initializePictor();
    EXPECT_EQ(opened, 100);
    EXPECT_EQ(stored, 100);
}

TEST_F(RasterFiles, APictureOutlivesAStopOfTheLibrary) {
    ARasterImage fromFile(pngOf(Pictor::RgbGrayModel(), 1, {{0x40}, {0x50}}), None);
    ARasterImage pasted(newBitmap(sixColors));
    ARasterImage::destroyPictor();
    // Stopping the library makes the picture invalid for the time being. After the restart the
    // same object can be saved again without being reopened by the test.
    EXPECT_FALSE(fromFile.getValid());
    EXPECT_FALSE(fromFile.save(pathOf(u"stopped.bmp"), Bmp, anyQuality));
    takeWarnings();
    ARasterImage::initializePictor();
    ASSERT_TRUE(fromFile.save(pathOf(u"later.bmp"), Bmp, anyQuality));
    ARasterImage later(pathOf(u"later.bmp"), None);
    // The grey sample 0x40 is spread over the three colour channels and gets full alpha, hence
    // 0xFF404040.
    EXPECT_EQ(rendered(later), (Pixels{{0xFF404040}, {0xFF505050}}));
    EXPECT_EQ(rendered(pasted), sixColors);
}

TEST_F(RasterFiles, ANameDoesNotCostAPictureItsTransparency) {
    const AString path = pathOf(u"picture.jpg");
    const Pixels withHole = {{red, 0}};
    // The file is a PNG with a misleading .jpg name. With a transparent pixel the stored form must
    // be PNG, whose second byte is 'P', and the hole must still be 0. The opaque picture has to be
    // stored in some other format, so both comparisons are false there and match the false on the
    // right.
    for (const Pixels& pixels : {withHole, Pixels{{red, red}}}) {
        ASSERT_TRUE(ARasterImage(newBitmap(pixels)).save(path, Png, anyQuality));
        const Owner<ARasterImage> stored = ARasterImage(path, None).copyStoredForm();
        EXPECT_EQ(stored->getCompressedRawData()[1] == 'P', pixels == withHole);
        EXPECT_EQ(rendered(*stored)[0][1] == 0, pixels == withHole);
    }
}

TEST_F(RasterFiles, APictureSurvivesEachLosslessFormatFromFileAndBuffer) {
    ARasterImage original(newBitmap(sixColors, 24));
    // Different values for the two directions expose an exchange of them. 254 and 127 dots per
    // inch are exactly 10000 and 5000 per metre, the unit in which PNG and BMP record resolution.
    original.setDpiX(254);
    original.setDpiY(127);
    // The extension says nothing about the format, so saving must go by the argument and opening
    // by the content.
    const AString path = pathOf(u"picture.unknown");
    const int filesBefore = filesInTestFolder();
    for (const ImageFileFormat format : {Png, Bmp, Tiff, Targa}) {
        SCOPED_TRACE(int(format));
        ASSERT_TRUE(original.save(path, format, anyQuality));
        ARasterImage fromFile(path, None);
        EXPECT_EQ(rendered(fromFile), sixColors);
        ARasterImage fromMemory = fromBuffer(contentOf(path.astr()), format);
        EXPECT_EQ(rendered(fromMemory), sixColors);
        if (format == Targa) continue; // it has no resolution
        EXPECT_NEAR(fromFile.getDpiX(), 254, 0.05);
        EXPECT_NEAR(fromMemory.getDpiY(), 127, 0.05);
    }
    // All four rounds write to the same path, so a single new file is expected. A higher count
    // means that a save or an opening left a temporary file.
    EXPECT_EQ(filesInTestFolder(), filesBefore + 1);
}

TEST_F(RasterFiles, AFileClaimsAResolutionOnlyIfItIsKnown) {
    const AString path = pathOf(u"picture.tif");
    for (const double dpi : {0.0, 300.0}) {
        ARasterImage original(40, 30, dpi, dpi, ImageBitsPerPixel::Bits32, /*compress=*/false);
        // The resolution has to pass through both the crop and the resize. It stays 300 although
        // the resize halves the side from 20 to 10 pixels.
        const Owner<ARasterImage> part = original.crop({0, 0, 20, 20})->resize(10, 10, /*keepAspect=*/false);
        ASSERT_TRUE(part->save(path, None, anyQuality));
        // With 0 the resolution is unknown, and the reopened picture then reports the default of
        // 72.
        EXPECT_NEAR(ARasterImage(path, None).getDpiX(), dpi > 0 ? dpi : 72, 0.01);
    }
}

TEST_F(RasterFiles, ABitmapIsMadeOfThePictureWhateverSizeIsStoredBesideIt) {
    ARasterImage original(newBitmap(sixColors));
    const Owner<ARasterImage> stored[] = {makeOwner<ARasterImage>(),
                                          bitmapImage(filled(500, 1, red))->copyStoredForm()};
    for (const Owner<ARasterImage>& image : stored) {
        // Replaces the stored bytes behind the image's back. The second image still remembers 500
        // x 1, yet the rendering must have the 3 x 2 pixels that the bytes describe.
        image->getCompressedRawData() = original.getCompressedRawData();
        EXPECT_EQ(rendered(*image), sixColors);
    }
}

TEST_F(RasterFiles, AGifPictureIsStoredAsPng) {
    using namespace std::string_literals;
    // The s suffix keeps the zero bytes inside the literal. Built from a plain pointer, the string
    // would end at the first of them.
    const std::string redAndBlue =
        "GIF87a\2\0\1\0\x80\0\0\xFF\0\0\0\0\xFF,\0\0\0\0\2\0\1\0\0\2\2\x44\x0A\0;"s;
    ARasterImage image = fromBuffer(redAndBlue, Gif);
    const Arr<char>& stored = image.getCompressedRawData();
    const std::string png(stored.begin(), stored.end());
    EXPECT_TRUE(png.starts_with("\x89PNG"));
    ARasterImage reopened = fromBuffer(png, Png);
    EXPECT_EQ(rendered(reopened), (Pixels{{red, blue}}));
}

TEST_F(RasterFiles, ATurnedTiffExchangesItsResolutions) {
    // The fields fill 12 bytes without padding, the size of a TIFF directory entry, so the array
    // can be appended as raw memory. This needs a little-endian machine, to agree with the "II" at
    // the start of the file.
    struct Tag {
        std::uint16_t number, type;
        std::uint32_t count, value;
    };
    // Three values are offsets that follow from the layout. Ten bytes of header and count plus ten
    // entries of 12 bytes end at 130, and the closing zero takes 4 more. So the resolutions lie at
    // 134 and 142 and the two pixels at 150. Adding or removing an entry moves all three and
    // changes the count in the header.
    constexpr Tag tags[] = {{256, 3, 1, 2},   {257, 3, 1, 1}, {258, 3, 1, 8}, {262, 3, 1, 1},
                            {273, 4, 1, 150}, {274, 3, 1, 6}, {279, 4, 1, 2}, {282, 5, 1, 134},
                            {283, 5, 1, 142}, {296, 3, 1, 2}};
    constexpr std::uint32_t end[] = {0, 300, 1, 150, 1}; // of the directory, and both resolutions
    std::string tiff("II*\0\x08\0\0\0\x0A\0", 10);
    tiff.append(reinterpret_cast<const char*>(tags), sizeof tags);
    tiff.append(reinterpret_cast<const char*>(end), sizeof end);
    tiff += "ab";
    const ARasterImage image = fromBuffer(tiff, Tiff);
    // Orientation 6 is a quarter turn: the stored 2 x 1 pixels become 1 x 2, and 300 by 150
    // becomes 150 by 300.
    EXPECT_EQ(std::pair(image.getWidth(), image.getHeight()), std::pair(1, 2));
    EXPECT_EQ(std::pair(image.getDpiX(), image.getDpiY()), std::pair(150.0, 300.0));
}

TEST_F(RasterFiles, TheQualityReachesTheJpegCodec) {
    const AString path = pathOf(u"picture.jpg");
    ARasterImage decoded(newBitmap(noise(64), 24));
    decoded.setDpiX(300);
    decoded.setDpiY(300);
    const auto bitmapOnly = bitmapImage(noise(64));
    // The order matters: the image with the resolution comes last, so the file left on disk is the
    // one that must report 300 below.
    for (ARasterImage* image : {bitmapOnly.get(), &decoded}) {
        std::size_t previousSize = 0;
        for (const auto quality : {ImageFileQuality::Low, ImageFileQuality::Medium, ImageFileQuality::High}) {
            ASSERT_TRUE(image->save(path, None, quality));
            const std::size_t size = contentOf(path.astr()).size();
            // exchange returns the size of the previous quality and records the new one. The first
            // comparison is with 0 and shows that something was written at all.
            EXPECT_GT(size, std::exchange(previousSize, size));
        }
    }
    EXPECT_EQ(fromBuffer(contentOf(path.astr()), Jpeg).getDpiX(), 300);
}

TEST_F(RasterFiles, TheStoredBytesAreDecodedOnDemandAndKeepAlphaAndOneBitPictures) {
    // Carries nothing but the stored bytes into an empty image. That image is not valid until the
    // save asks for its pixels, which shows that decoding happens on demand. No resolution was
    // known, so the reopened file reports 72.
    const auto restored = [](ARasterImage&& image) {
        ARasterImage copy;
        copy.getCompressedRawData() = image.getCompressedRawData();
        EXPECT_FALSE(copy.getValid());
        EXPECT_TRUE(copy.save(pathOf(u"copy.png"), None, anyQuality));
        ARasterImage reopened(pathOf(u"copy.png"), None);
        EXPECT_EQ(reopened.getDpiX(), 72);
        return rendered(reopened);
    };
    // The colour under a fully transparent pixel is not kept: 0x00123456 comes back as 0.
    EXPECT_EQ(restored(ARasterImage(newBitmap({{red, 0x00123456}}))), (Pixels{{red, 0}}));
    // The bits of 0x80 start with 1 and 0, so the pixels are white and black. One-bit pictures are
    // rendered with a zero alpha byte, unlike the opaque black of a new 32-bit image below.
    EXPECT_EQ(restored(ARasterImage(pngOf(Pictor::BitonalModel(), 2, {{0x80}}), None)),
              (Pixels{{0xFFFFFF, 0}}));
    EXPECT_EQ(restored(ARasterImage(2, 1, ImageBitsPerPixel::Bits1, /*compress=*/true)),
              filled(2, 1, 0xFFFFFF));
    EXPECT_EQ(restored(ARasterImage(2, 1, ImageBitsPerPixel::Bits32, /*compress=*/true)),
              filled(2, 1, black));
}

TEST_F(RasterFiles, APictureThatCannotBeWrittenInTheFormatIsStoredAsItCame) {
    const AString path = pngOf(Pictor::RgbPaletteModel(2), 2, {{0, 1}});
    ARasterImage image(path, Jpeg);
    const Arr<char>& stored = image.getCompressedRawData();
    // The palette picture is requested as JPEG, and what is stored is the PNG file byte for byte.
    // For GIF the test just asks that something is stored.
    EXPECT_EQ(std::string(stored.begin(), stored.end()), contentOf(path.astr()));
    EXPECT_GT(ARasterImage(path, Gif).getCompressedRawData().size(), 0);
}

TEST_F(RasterFiles, ACompressedTiffIsStoredAsItCame) {
    const AString path = pathOf(u"site.tif");
    ASSERT_TRUE(bitmapImage(filled(300, 300, red))->save(path, None, anyQuality));
    const std::string file = contentOf(path.astr());
    ARasterImage fromFile(path, None), fromMemory = fromBuffer(file, Tiff);
    for (ARasterImage* image : {&fromFile, &fromMemory}) {
        const Arr<char>& stored = image->getCompressedRawData();
        // Compares before copyStoredForm is called, so the bytes are those kept on opening. Both
        // ways in, by path and by buffer, must keep the file unchanged.
        EXPECT_TRUE(std::string_view(stored.data(), std::size_t(stored.size())) == file);
        EXPECT_EQ(rendered(*image->copyStoredForm()), filled(300, 300, red));
    }
}

TEST_F(RasterFiles, APictureOfSeveralFilesIsStoredWhole) {
    writeContent(pathOf(u"site.hdr").astr(),
                 "BYTEORDER I\nLAYOUT BIL\nNROWS 1\nNCOLS 2\nNBANDS 1\nNBITS 16\n");
    // Matches the header: one row of two 16-bit samples, low byte first, so the values are 0x2010
    // and 0x7030. The data file means nothing without its header, so the stored form has to
    // combine both.
    writeContent(pathOf(u"site.bil").astr(), "\x10\x20\x30\x70");
    ARasterImage image(pathOf(u"site.bil"), None);
    ASSERT_TRUE(image.getValid());
    const Pixels imported = rendered(image);
    // Kept for comparison and not followed after the reopening. A different address shows that
    // internalOpen decoded the stored bytes anew instead of keeping the image made from the files.
    const Pictor::Image* const decoded = image.getImage();
    image.internalOpen();
    EXPECT_NE(image.getImage(), decoded);
    EXPECT_EQ(rendered(image), imported);
}

TEST_F(RasterFiles, APictureMadeWhileTheDiskIsFullIsStoredAllTheSame) {
    const auto bytesOf = [](ARasterImage&& image) { return std::move(image.getCompressedRawData()); };
    const auto pasted = [&] { return bytesOf(ARasterImage(newBitmap(noise(100)))); };
    const auto blank = [&] {
        return bytesOf(ARasterImage(9, 9, ImageBitsPerPixel::Bits32, /*compress=*/true));
    };
    // Must be made before the disk fills up, as the reference for the same two pictures made
    // without room.
    const Arr<char> expected[] = {pasted(), blank()};
    const FullDisk disk(10);
    EXPECT_EQ(pasted(), expected[0]);
    // The pasted bitmap must be stored without a complaint, while the blank picture may warn.
    EXPECT_EQ(takeWarnings(), std::vector<AString>());
    EXPECT_EQ(blank(), expected[1]);
    takeWarnings(); // it cannot be opened
}

TEST_F(RasterFiles, APictureIsStoredThoughTheTemporaryFolderHasALongPath) {
    // A single name of 250 characters stays below the usual limit of 255 for one name, so the path
    // as a whole is long without any part being refused. The folder has to exist before TMP points
    // to it.
    const std::string folder = platform::toNative(pathOf(std::u16string(250, u'f').c_str()).astr());
    std::filesystem::create_directory(folder);
    setenv("TMP", folder.c_str(), 1);
    EXPECT_GT(ARasterImage(newBitmap(sixColors)).getCompressedRawData().size(), 0);
}

TEST_F(RasterFiles, APictureThatFailsForWantOfRoomSaysSo) {
    const AString path = pngOf(Pictor::RgbGrayModel(), 2, {{1, 2}});
    // Opened while there is still room, so that its stored bytes are available for the second
    // failure, the reopening.
    ARasterImage stored(path, None);
    const FullDisk disk(10);
    EXPECT_FALSE(ARasterImage(path, None).getValid());
    EXPECT_EQ(takeWarnings(),
              std::vector{AString("Error opening file: Tiles did not get to the paging file or back")});
    stored.internalOpen();
    const std::vector<AString> warnings = takeWarnings();
    // Stops the test here if the list is empty, since the next line reads its first element.
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_TRUE(std::u16string_view(warnings[0].astr()).ends_with(u"the disk is full."));
}

TEST_F(RasterFiles, WhatIsNoPictureWarnsAndKeepsTheOldImage) {
    ARasterImage image(newBitmap(sixColors));
    // A copy, not a reference: it is compared later with what the image holds after the failed
    // calls.
    const Arr<char> stored = image.getCompressedRawData();
    const std::string png(stored.begin(), stored.end());
    // Opens into the existing image instead of a new one. Each refusal must leave that image as it
    // was, which the rendering after these calls confirms.
    const auto open = [&](const std::string& content) {
        writeContent(pathOf(u"bad.png").astr(), content);
        return image.openImage(pathOf(u"bad.png"), nullptr, nullptr);
    };
    expectRefusal(image.openImage(u"C:\\none", nullptr, nullptr),
                  "Failed to load file from C:\\none. the file doesn't exist");
    expectRefusal(open("plain text"), "Unknown format");
    expectRefusal(fromBuffer(png.substr(0, 20), Png).getValid(), "Error opening file");
    expectRefusal(fromBuffer(png, None).getValid(), "Invalid format for reading image from buffer.");
    // The closing chunk of a PNG takes 12 bytes, so cutting off 25 reaches into the chunk before
    // it. The start of the file is intact and the failure comes later than with the first 20 bytes
    // alone.
    const std::string withoutPixels = png.substr(0, png.size() - 25);
    expectRefusal(open(withoutPixels), "Error opening file");
    expectRefusal(fromBuffer(withoutPixels, Png).getValid(), "Error opening file");
    image.copyFileToStorage(u"C:\\none");
    // The condition is false when the storage kept its size, so here a "refusal" means that the
    // old bytes are still there.
    expectRefusal(image.getCompressedRawData().size() != stored.size(),
                  "Can not read the file. Image will not display");
    EXPECT_EQ(rendered(image), sixColors);

    const Owner<ARasterImage> damaged = image.copyStoredForm();
    // Damages a copy, and the error appears when rendering decodes the shortened bytes.
    damaged->getCompressedRawData().resize(int(withoutPixels.size()));
    expectRefusal(rendered(*damaged) == sixColors, "Error opening file");
}

TEST_F(RasterFiles, AFailedSaveKeepsTheOldFile) {
    ARasterImage image(newBitmap(noise(100)));
    const AString path = pathOf(u"old.png");
    writeContent(path.astr(), "old");
    // Counted after the old file is written, so the failed saves must leave the number unchanged.
    const int filesBefore = filesInTestFolder();
    {
        const FullDisk disk(1000);
        // These two failures must be silent. A warning from them would still be in the list at the
        // next expectRefusal, which accepts exactly one.
        EXPECT_FALSE(image.save(path, Png, anyQuality));
        EXPECT_FALSE(bitmapImage(noise(100))->save(path, Png, anyQuality));
    }
    expectRefusal(image.save(path, Gif, anyQuality), "Invalid File Format");
    EXPECT_FALSE(image.save(pathOf(u"missing\\new.png"), Png, anyQuality));
    EXPECT_EQ(contentOf(path.astr()), "old");
    EXPECT_EQ(filesInTestFolder(), filesBefore);
}

TEST_F(RasterFiles, SavesUnderALongPath) {
    const AString folder = pathOf(std::u16string(250, u'f').c_str());
    std::filesystem::create_directory(platform::toNative(folder.astr()));
    const AString path = folder + u"\\picture.png";
    EXPECT_TRUE(ARasterImage(newBitmap(sixColors)).save(path, None, anyQuality));
    // Skips the first byte of the PNG signature, which is not a letter.
    EXPECT_EQ(contentOf(path.astr()).substr(1, 3), "PNG");
}

TEST_F(RasterFiles, ASaveFollowsALinkAndKeepsAPrivateFilePrivate) {
    const AString path = pathOf(u"private.png"), link = pathOf(u"link.png");
    writeContent(path.astr(), "old");
    platform::makePrivate(path.astr());
    // The target is relative to the folder of the link. Saving through the link must rewrite the
    // file it points to; replacing the link itself would leave "old" in private.png.
    std::filesystem::create_symlink("private.png", platform::toNative(link.astr()));
    EXPECT_TRUE(ARasterImage(newBitmap(sixColors)).save(link, None, anyQuality));
    EXPECT_EQ(contentOf(path.astr()).substr(1, 3), "PNG");
    EXPECT_TRUE(isPrivate(path.astr()));
}

TEST_F(RasterFiles, ABitmapAloneIsSavedByItsExtensionWhileTheManagersRun) {
    const AString path = pathOf(u"bitmap.bmp");
    const Pixels colors = {{0xFF0000, 0x0000FF}, {0x00FF00, 0xFFFFFF}};
    ASSERT_TRUE(bitmapImage(colors)->save(path, Png, anyQuality));
    // For an image that has just a bitmap the extension wins over the Png argument. A pasted
    // picture, as in the .jpg test above, follows the argument instead.
    EXPECT_EQ(contentOf(path.astr()).substr(0, 2), "BM");
    auto image = makeOwner<ARasterImage>();
    image->openBitmap(path);
    EXPECT_EQ(pixelsOf(image), colors);
    expectRefusal(image->save(path, Targa, anyQuality), "Obsolete Targa case");
    // The fixture's destructor calls exitAll again, so a second call has to be harmless. The save
    // after it must fail without a warning.
    manageManagers().exitAll();
    EXPECT_FALSE(image->save(path, Png, anyQuality));
}

TEST_F(RasterFiles, ABitmapTakesNoMemoryForPixelsThatItsFileOnlyClaims) {
    // A GIF of 16384 x 16384 pixels without data.
    constexpr char gif[] = "GIF89a\0\x40\0\x40\0\0\0,\0\0\0\0\0\x40\0\x40\0\2\1\4\0;";
    const AString path = pathOf(u"huge.gif");
    // The explicit length keeps the zero bytes within the data and drops the one that ends the
    // literal.
    writeContent(path.astr(), std::string(gif, sizeof gif - 1));
    const std::int64_t before = peakMemoryKB();
    ARasterImage image;
    image.openBitmap(path);
    expectRefusal(image.getValid(), "Can't load bitmap from file");
    // At four bytes each the claimed pixels would need 1 GiB. The limit is 100 MB, since the peak
    // is counted in KB.
    EXPECT_LT(peakMemoryKB() - before, 100 * 1024);
}

TEST_F(RasterFiles, ABitmapShowsWhatIsDrawnOnItThoughThePictureBeforeItHadHoles) {
    const AString path = pathOf(u"holes.png");
    ASSERT_TRUE(ARasterImage(newBitmap({{red, 0}})).save(path, None, anyQuality));
    ARasterImage image(path, None);
    // Rendering first makes the image use its transparency, which must not show through after
    // openBitmap.
    EXPECT_EQ(rendered(image), (Pixels{{red, 0}}));
    image.openBitmap(path);
    // The temporary drawing context is gone at the end of this statement, before the bitmap is
    // rendered.
    platform::BitmapDC(image.getCBitmap()->GetSafeHandle()).FillSolidRect(wholeOf(image), RGB(0, 0, 255));
    EXPECT_EQ(rendered(image), filled(2, 1, blue));
}

TEST_F(RasterFiles, ASerializableImageShowsTheBitmap) {
    for (const bool keepAlpha : {false, true}) {
        EXPECT_EQ(rendered(*bitmapImage(sixColors)->createSerializableImage(keepAlpha, Png)), sixColors);
        EXPECT_EQ(rendered(*ARasterImage(newBitmap(sixColors)).createSerializableImage(keepAlpha, Png)),
                  sixColors);
    }
    const auto withHole = bitmapImage({{red, 0}});
    // Rendering a bare bitmap ignores its alpha and shows the hole as opaque black. The
    // serializable image made with keepAlpha brings the hole back.
    EXPECT_EQ(rendered(*withHole), (Pixels{{red, black}}));
    EXPECT_EQ(rendered(*withHole->createSerializableImage(/*keepAlpha=*/true, Png)), (Pixels{{red, 0}}));
    ARasterImage painted(newBitmap({{red, 0}}));
    platform::BitmapDC(painted.getCBitmap()->GetSafeHandle()).FillSolidRect(wholeOf(painted), RGB(0, 0, 255));
    // Drawing over a pasted picture covers its hole, so even keepAlpha must give two opaque
    // pixels.
    EXPECT_EQ(rendered(*painted.createSerializableImage(/*keepAlpha=*/true, Png)), filled(2, 1, blue));
    // A 24-bit bitmap has no alpha to keep, so no image is returned.
    EXPECT_FALSE(
        bitmapImage(sixColors, ImageBitsPerPixel::Bits24)->createSerializableImage(/*keepAlpha=*/true, Png));
}

TEST_F(RasterFiles, ASerializableImageStoresTheSameByWayOfPngAndTiff) {
    const auto original = bitmapImage(sixColors); // without a resolution
    const auto viaPng = original->createSerializableImage(/*keepAlpha=*/false, Png);
    const auto viaTiff = original->createSerializableImage(/*keepAlpha=*/false, Tiff);
    // Rules out that the comparison below succeeds because both images are empty.
    EXPECT_GT(viaPng->getCompressedRawData().size(), 0);
    EXPECT_TRUE(areObjectsSame(viaPng.get(), viaTiff.get(), viaPng->getRuntimeClass_(), ExactComparison));
}

TEST_F(RasterFiles, ResourcesAreEnlargedByTheScaleOfTheDisplay) {
    const CoreId id(u"IDB_CHECKER", 7);
    EXPECT_EQ(pixelsOf(makeOwner<ARasterImage>(7U)), checkerPixels);
    for (const int side : {2, 3}) {
        // 96 of 96 keeps the 2 x 2 size, and 144 of 96 is 1.5, which makes 3 x 3. Enlarging
        // repeats the second row and column and mixes no colours.
        manageDPISettings().setScale(48 * side, 96);
        const Pixels expected = side == 2 ? checkerPixels
                                          : Pixels{{0xFF0000, 0x8080, 0x8080},
                                                   {0x8080, 0xFF0000, 0xFF0000},
                                                   {0x8080, 0xFF0000, 0xFF0000}};
        CBitmap plain, keyed;
        auto image = makeOwner<ARasterImage>();
        ASSERT_TRUE(id.loadCoreBitmap(&plain) && id.loadCoreTransparentBitmap(&keyed) &&
                    id.loadCoreImage(image.get()));
        EXPECT_EQ(pixelsOf(plain.GetSafeHandle()), expected);
        EXPECT_EQ(pixelsOf(keyed.GetSafeHandle()), expected);
        EXPECT_EQ(pixelsOf(image), expected);
        EXPECT_EQ(image->getWidth(), side);
    }
    LONG width = 0;
    int depth = 0;
    // The scale is still 1.5 here, yet the original width of 2 is reported.
    ResourceSelector::getOriginalImageInfo(id.getCoreResourceId(), &width, nullptr, &depth);
    EXPECT_EQ(std::pair(width, depth), std::pair(2, 4));
    CBitmap none;
    EXPECT_FALSE(CoreId(u"IDB_NONE", 8).loadCoreTransparentBitmap(&none));
    expectRefusal(ARasterImage().load(nullptr, 8), "Can't load bitmap from resources");
}

TEST(PreviewUtil, FitsAPictureIntoBothSidesOfAFrame) {
    // The width limits the scale to 0.64, which gives 128 x 64. The 64 spare rows are split
    // evenly, 32 above and 32 below.
    EXPECT_EQ(PreviewUtil::fitInto({200, 100}, {128, 128}), CRect(0, 32, 128, 96));
    EXPECT_EQ(PreviewUtil::fitInto({100, 200}, {128, 128}), CRect(32, 0, 96, 128));
    EXPECT_EQ(PreviewUtil::fitInto({200, 100}, {100, 20}), CRect(30, 0, 70, 20));
    // A single spare row cannot be halved, so it stays at the bottom.
    EXPECT_EQ(PreviewUtil::fitInto({200, 100}, {100, 51}), CRect(0, 0, 100, 50));
}

TEST(PreviewUtil, FillsAFrameWhoseSidesWereRounded) {
    // Scaling by 318 / 255 gives a height of 18.7, so a frame made for this picture may have 18 or
    // 19 rows. A strict fit to 18 would be 306 wide and leave a strip, but the whole frame is
    // expected.
    EXPECT_EQ(PreviewUtil::fitInto({255, 15}, {318, 18}), CRect(0, 0, 318, 18));
    EXPECT_EQ(PreviewUtil::fitInto({15, 255}, {19, 318}), CRect(0, 0, 19, 318));
}

} // namespace
