/*
 * Writes TIFF files through a FileWriteDescriptor and checks what comes back, both as pixels
 * through FileReadDescriptor and as raw tags through TiffDirectory. A test calls begin() to get a
 * fresh writer and its first frame, sets properties, hands over rows with write(), then reads the
 * same path again. The writer is shared state that stays empty until begin() or a direct emplace,
 * so compress() and write() must come after that. Later tests limit the disk space or the image
 * size and check which exception is thrown and what is left of the file.
 */
#include "Pictor/Codecs/Tiff/Tests/TiffFiles.h"
#include "Pictor/Codecs/Tiff/TiffDirectory.h"
#include "Pictor/Codecs/Tiff/TiffPrivateTag.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Testing/FullDisk.h"

#include <filesystem>

namespace Pictor {
namespace {

class TiffWriter : public CodecTest {
protected:
    // A new file, and the description of its first frame.
    void begin(const DataModel& model, const Size2i& size) {
        // Replacing the writer destroys the one before it, so a loop can call begin() again; that
        // has to happen before the old file is removed.
        writer.emplace(codecByKind(CodecKind::Tiff));
        // setFileSpecifier() refuses a file that exists, so the result of the previous round must
        // go first.
        std::filesystem::remove(testPath("out.tif"));
        ASSERT_TRUE(writer->setFileSpecifier(path));
        writer->createImageFrame(model, size);
    }
    // Returns the number of frames in the file after this one, or 0 if the rows do not have the
    // frame's size.
    int write(const DataModel& model, int width, const Rows& rows) {
        return writer->writeRows(std::make_unique<RowsInMemory>(model, width, rows));
    }
    // False if the property refuses the code for the current frame or the writer refuses the
    // property. A refused code is not passed on to the writer.
    bool compress(TiffCompressionCode code) {
        auto compression = listed<TiffCompression>(*writer);
        return compression->selectCompressionCode(code) && writer->setProperty(*compression);
    }
    // The tags of the first directory. The handle is a temporary of this statement, which is
    // enough because TiffDirectory copies what it reads.
    TiffDirectory stored() const {
        return TiffDirectory(TiffHandle::openForReading(BoundedReader(path))->get());
    }
    Rows readBack() const { return rowsOf(FileReadDescriptor(path).createRowProvider()); }

    // Empty for a model that is not bitonal, so the comparison of file and model holds for the
    // other kinds too.
    static std::vector<std::uint32_t> twoColorsOf(const DataModel& model) {
        const auto* const bits = dynamic_cast<const BitonalModel*>(&model);
        std::vector<std::uint32_t> colors(bits ? 2 : 0);
        if (bits) bits->getColours(2, colors.data());
        return colors;
    }

    // Scrambled pixels in the layout of the model. RGB with 24 used bits still takes 32 per pixel,
    // and its top byte is set to 255 because that is what reading must give.
    static Rows noise(const DataModel& model, const Size2i& size) {
        const bool isOpaque = model.kind() == ModelKind::Rgb && model.bitsUsed() == 24;
        TiffPage page{.width = size.width, .height = size.height, .bits = model.bitsPerPixel()};
        if (isOpaque) page.value = [](int x, int y, int) { return scrambled(x, y, 0) | 0xFF000000; };
        return bandOf(page, 0);
    }

    const FileSpecifier path = specifierOf(testPath("out.tif"));
    // Tests reset it to finish with the file before they check what is on the disk.
    std::optional<FileWriteDescriptor> writer;
    const RgbGrayModel gray;
};

TEST_F(TiffWriter, EveryModelComesBackInEveryLosslessForm) {
    using enum TiffCompressionCode;
    const std::uint32_t colors[] = {0xFF000001, 0xFF00FF00, 0xFFFF8040}, paper[] = {0xFFFFFFFF, 0xFF000000};
    const std::uint32_t yellowAndBlue[] = {0xFF00FFFF, 0xFFFF0000};
    // Some models use fewer bits than their type holds, such as 11 of 16 or 31 of 32; that number
    // must survive as well.
    const std::unique_ptr<DataModel> models[] = {
        BitonalModel(2, paper).clone(),
        BitonalModel(2, yellowAndBlue).clone(),
        gray.clone(),
        RgbPaletteModel(3, colors).clone(),
        RgbModel(24).clone(),
        RgbModel(32).clone(),
        RgbGrayModel16i(SampleFormat::Signed16, 16).clone(),
        RgbGrayModel16i(SampleFormat::Unsigned16, 11).clone(),
        RgbGrayModel32i(SampleFormat::Signed, 31).clone(),
        RgbGrayModel32i(SampleFormat::Signed, 32).clone(),
        RgbGrayModel32i(SampleFormat::Unsigned, 32).clone(),
        RgbGrayModel32f().clone(),
        DataModel(SampleFormat::Signed, PixelSize::Bits32, 32).clone()};
    // Neither side fits the blocks: 37 is two tiles of 16 and 5 pixels, 35 is four strips of 8 and
    // 3 rows. A bitonal row ends with 5 bits in its last byte. Padding that leaks into the picture
    // would show.
    const Size2i size{37, 35};
    for (const auto& model : models)
        for (const TiffCompressionCode code :
             {None, ModifiedHuffmanWords, Group3, Group4, Lzw, PackBits, Deflate})
            for (const int organization : {0, 1, 2}) {
                SCOPED_TRACE(testing::Message()
                             << int(model->kind()) << " " << int(code) << " " << organization);
                begin(*model, size);
                auto layout = listed<TiffDataOrganization>(*writer);
                // Not every model takes every code and layout. A refused combination is skipped,
                // and the next begin() removes its file.
                if (!compress(code) || !layout->setOrganization(organization)) continue;
                // Both sizes are set whatever the organization is, so each must be accepted even
                // where it has no use.
                ASSERT_TRUE(layout->setTileSize(16, 16) && layout->setRowsPerStrip(8) &&
                            writer->setProperty(*layout));
                EXPECT_EQ(listed<TiffDataOrganization>(*writer)->organization(), organization);
                const Rows rows = noise(*model, size);
                ASSERT_EQ(write(*model, size.width, rows), 1);

                const FileReadDescriptor file(path);
                EXPECT_EQ(rowsOf(file.createRowProvider()), rows);
                EXPECT_EQ(file.dataModel()->kind(), model->kind());
                EXPECT_EQ(file.dataModel()->bitsUsed(), model->bitsUsed());
                EXPECT_EQ(isSigned(file.dataModel()->sampleFormat()), isSigned(model->sampleFormat()));
                EXPECT_EQ(listed<TiffDataOrganization>(file)->organization(), organization);
                // Compares two truths: None must store plain data, and each other code must not
                // fall back to it.
                EXPECT_EQ(stored().compression == COMPRESSION_NONE, code == None);
                EXPECT_EQ(twoColorsOf(*file.dataModel()), twoColorsOf(*model));
                if (model->kind() != ModelKind::Palette) continue;
                // Colors hold red in the low byte: 0xFFFF8040 gives 64, 128, 255. The three
                // entries are followed by zeros up to 256, the full table for 8 bits.
                Bytes palette = {1, 0, 0, 0, 255, 0, 64, 128, 255};
                palette.resize(3 * 256);
                EXPECT_EQ(stored().palette, palette);
            }
}

// An uncompressed image of 480 rows stays in one strip, while 481 rows with Lzw are cut into
// strips of 100. Jpeg codes blocks of 8 rows, so 100 is rounded up to 104.
TEST_F(TiffWriter, TallImagesGetStripsThatSuitTheirCompression) {
    for (const auto& [height, code, rowsPerStrip] : {std::tuple(480, TiffCompressionCode::None, 480u),
                                                     {481, TiffCompressionCode::Lzw, 100u},
                                                     {481, TiffCompressionCode::Jpeg, 104u}}) {
        // One flat gray value comes back exactly even from Jpeg, which would alter noise.
        const Rows rows(height, Bytes(9, 80));
        begin(gray, {9, height});
        ASSERT_TRUE(compress(code));
        ASSERT_EQ(write(gray, 9, rows), 1);
        EXPECT_EQ(stored().rowsPerStrip, rowsPerStrip);
        EXPECT_EQ(readBack(), rows);
    }
}

TEST_F(TiffWriter, FourBitsArePackedHighNibbleFirst) {
    const DataModel model(ModelKind::Gray, SampleFormat::Unsigned, PixelSize::Bits8, 4);
    begin(model, {5, 1});
    ASSERT_EQ(write(model, 5, {{1, 2, 3, 4, 15}}), 1);
    // The pixels follow the header of 8 bytes. Five samples need three bytes, and the last one,
    // 15, leaves a low nibble of zero.
    EXPECT_EQ(BoundedReader(path).readBlock(8, 3), (Bytes{0x12, 0x34, 0xF0}));
    // Reading widens 4 bits to 8 by a factor of 17, so 1 becomes 17 and 15 becomes 255.
    EXPECT_EQ(readBack(), (Rows{{17, 34, 51, 68, 255}}));
}

// The writer accepts an inverted photometric interpretation and a transparency for each model, yet
// the samples must read back as they were handed over.
TEST_F(TiffWriter, PropertiesNeverChangeThePicture) {
    const RgbGrayModel32f heights;
    const RgbModel color(24);
    for (const DataModel* const model : std::initializer_list<const DataModel*>{&gray, &heights, &color}) {
        begin(*model, {4, 2});
        EXPECT_TRUE(writer->setProperty(TiffPhotometricInterpretation(/*isMinimumBlack=*/false)));
        EXPECT_TRUE(writer->setProperty(TiffTransparency()));
        const Rows rows = noise(*model, {4, 2});
        ASSERT_EQ(write(*model, 4, rows), 1);
        EXPECT_EQ(readBack(), rows);
    }
    // Looks at the file of the last round, the RGB one, where the transparency became an
    // unassociated alpha sample.
    EXPECT_EQ(stored().extraSamples, std::vector<std::uint16_t>{EXTRASAMPLE_UNASSALPHA});
}

TEST_F(TiffWriter, CopiedPropertiesDoNotDescribeConvertedSamples) {
    // A copied MaxSampleValue would do harm: readGray32Bits() returns 0 when it finds that tag, so
    // the 32-bit gray model would no longer come back with its kind.
    const auto range = [](TIFF* tiff) {
        TIFFSetField(tiff, TIFFTAG_MINSAMPLEVALUE, 0);
        TIFFSetField(tiff, TIFFTAG_MAXSAMPLEVALUE, 255);
    };
    const RgbGrayModel32f heights;
    const RgbGrayModel32i wide(SampleFormat::Unsigned, 32);
    const DataModel plain(SampleFormat::Signed, PixelSize::Bits32, 32);
    for (const TiffPage& page :
         {TiffPage{.moreTags = range}, TiffPage{.bits = 16, .format = SAMPLEFORMAT_INT},
          TiffPage{.bits = 32, .format = SAMPLEFORMAT_IEEEFP}})
        for (const DataModel* const model :
             std::initializer_list<const DataModel*>{&gray, &heights, &wide, &plain}) {
            SCOPED_TRACE(testing::Message() << page.bits << " bits to kind " << int(model->kind()));
            const FileReadDescriptor source(tiffFile(page));
            begin(*model, {4, 2});
            ASSERT_TRUE(writer->copyProperties(source));
            const Rows rows = noise(*model, {4, 2});
            ASSERT_EQ(write(*model, 4, rows), 1);
            const FileReadDescriptor file(path);
            EXPECT_EQ(rowsOf(file.createRowProvider()), rows);
            EXPECT_EQ(file.dataModel()->kind(), model->kind());
            EXPECT_EQ(file.dataModel()->sampleFormat(), model->sampleFormat());
        }
}

TEST_F(TiffWriter, PropertiesOfADrawingInTwoColorsAreCopied) {
    const auto tags = [](TIFF* tiff) {
        // Entry 0 is red and entry 1 is cyan, since green and blue share one array.
        std::uint16_t reds[] = {65535, 0}, others[] = {0, 65535};
        TIFFSetField(tiff, TIFFTAG_COLORMAP, reds, others, others);
        TIFFSetField(tiff, TIFFTAG_IMAGEDESCRIPTION, "pipes");
    };
    const FileReadDescriptor source(
        tiffFile({.bits = 1, .photometric = PHOTOMETRIC_PALETTE, .moreTags = tags}));
    begin(*source.dataModel(), source.size());
    ASSERT_TRUE(writer->copyProperties(source));
    EXPECT_EQ(writer->writeRows(source.createRowProvider()), 1);
    EXPECT_EQ(tagText(TiffHandle::openForReading(BoundedReader(path))->get(), TIFFTAG_IMAGEDESCRIPTION),
              "pipes");
    // The same source is refused once the frame is gray instead of bitonal.
    begin(gray, source.size());
    EXPECT_FALSE(writer->copyProperties(source));
}

TEST_F(TiffWriter, PropertiesComeBack) {
    const RgbGrayModel16i model(SampleFormat::Signed, 16);
    begin(model, {2, 1});
    EXPECT_FALSE(compress(TiffCompressionCode::PackBits));
    EXPECT_FALSE(listed<TiffDataOrganization>(*writer)->setOrganization(TiffDataOrganization::Tiles));
    EXPECT_FALSE(writer->setProperty(FormatCodecBooleanProperty(/*value=*/true)));
    TiffVoidDataProperty noData;
    // Without a data type the property has no value to store; it is accepted after the type and
    // number are set below.
    EXPECT_FALSE(writer->setProperty(noData));
    noData.setDataType(TiffVoidDataProperty::Int16);
    noData.setInt16(-9999);
    TiffText artist(TiffPropertyIndex::Artist);
    EXPECT_FALSE(artist.setValue(u"wide"));
    artist.setValue(AsciiStringBuffer("Ada"));
    TiffPrivateTag doubles(40000, TIFF_DOUBLE);
    const double values[] = {1.5, -2};
    doubles.setData(values, 2);
    for (const auto& property : {noData.clone(), artist.clone(), doubles.clone(),
                                 TiffDensity(300, 150, DensityUnits::PerCentimetre).clone()})
        EXPECT_TRUE(writer->setProperty(*property));
    // Four bytes make two samples of 16 bits.
    ASSERT_EQ(write(model, 2, {{1, 2, 3, 4}}), 1);

    const FileReadDescriptor file(path);
    EXPECT_EQ(listed<TiffVoidDataProperty>(file)->value(), -9999);
    StringBuffer text;
    listed<TiffText>(file)->getValue(text);
    EXPECT_EQ(text.utf8(), "Ada");
    double x, y;
    DensityUnits units;
    listed<TiffDensity>(file)->getDensity(x, y);
    listed<TiffDensity>(file)->getUnits(units);
    EXPECT_EQ(std::tuple(x, y, units), std::tuple(300, 150, DensityUnits::PerCentimetre));
    privateTagName(40000, text);
    double read[2] = {};
    // The cast to a reference throws if the property has another type, which fails the test.
    EXPECT_TRUE(dynamic_cast<const TiffPrivateTag&>(*file.property(text)).copyData(read));
    EXPECT_THAT(read, testing::ElementsAreArray(values));
}

TEST_F(TiffWriter, AFrameThatFailsLeavesTheEarlierOnes) {
    const Rows small = noise(gray, {5, 4}), large = noise(gray, {300, 600});
    begin(gray, {5, 4});
    EXPECT_EQ(write(gray, 5, small), 1);
    // No new frame was created, so the 5 by 4 description still applies.
    EXPECT_EQ(write(gray, 300, large), 0); // not the frame's size
    writer->createImageFrame(gray, {300, 600});
    EXPECT_EQ(write(gray, 300, large), 2);
    {
        // The frame has 180000 bytes of pixels. Another one would bring the file to more than
        // 360000, past this limit. The limit ends with the block, before the writer is closed.
        const FullDisk disk(200000);
        EXPECT_EQ(failureThrownBy<FileIOException>([&] { write(gray, 300, large); }),
                  FileIOFailure::WriteFailed);
    }
    writer.reset();
    FileReadDescriptor file(path);
    EXPECT_EQ(file.frameCount(), 2);
    EXPECT_EQ(rowsOf(file.createRowProvider()), small);
    file.selectFrame(1);
    EXPECT_EQ(rowsOf(file.createRowProvider()), large);
}

TEST_F(TiffWriter, AFullDiskFailsTheSaveAndLeavesNoFile) {
    // Header and pixels take 8 + 10000 bytes, so 10010 leaves two for the directory.
    for (const int room : {4, 5000, 10010}) { // in the header, the pixels, the directory
        begin(gray, {100, 100});
        const FullDisk disk(room);
        EXPECT_EQ(failureThrownBy<FileIOException>([&] { write(gray, 100, noise(gray, {100, 100})); }),
                  FileIOFailure::WriteFailed);
        // The disk is still full here. As no frame was completed, the file itself must go.
        writer.reset();
        EXPECT_FALSE(std::filesystem::exists(testPath("out.tif")));
    }
}

// An application learns from libtiff's messages that a TIFF of its own did not fit on the disk.
TEST_F(TiffWriter, LibtiffReportsOnlyTheFilesOfTheApplication) {
    // Returns what reaches stderr while at most 5000 bytes fit on the disk.
    const auto reportOf = [](auto use) {
        const FullDisk disk(5000);
        testing::internal::CaptureStderr();
        use();
        return testing::internal::GetCapturedStderr();
    };
    begin(gray, {100, 100});
    EXPECT_EQ(reportOf([&] {
                  failureThrownBy<FileIOException>([&] { write(gray, 100, noise(gray, {100, 100})); });
              }),
              "");
    EXPECT_NE(reportOf([] { tiffFile({.width = 100, .height = 100}); }), "");
    // Created outside reportOf(), so messages about writing it are not counted.
    const FileSpecifier untagged = tiffFile({.samples = 4, .photometric = PHOTOMETRIC_RGB});
    EXPECT_EQ(reportOf([&] { FileReadDescriptor(untagged).createRowProvider(); }), "");
}

TEST_F(TiffWriter, APictureAboveFourGigabytesIsRefusedBeforeItIsWritten) {
    // 66000 * 66000 is 4356000000, more than the 4294967296 that 32 bits can address. The rows are
    // empty because the size must be refused before they are used.
    constexpr int side = 66000;
    begin(gray, {side, side});
    const Rows none(side);
    EXPECT_EQ(failureThrownBy<FormatCodecException>([&] { write(gray, side, none); }),
              CodecFailure::InvalidSize);
}

TEST_F(TiffWriter, AnExistingFileIsLeftAlone) {
    // Does not use begin(), which would remove the file under test.
    writer.emplace(codecByKind(CodecKind::Tiff));
    EXPECT_FALSE(writer->setFileSpecifier(fileOf("out.tif", {1, 2, 3})));
    writer.reset();
    EXPECT_EQ(bytesOf("out.tif"), (Bytes{1, 2, 3}));
}

} // namespace
} // namespace Pictor
