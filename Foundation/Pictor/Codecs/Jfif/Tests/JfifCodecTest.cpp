/*
 * Tests the JFIF codec from outside, through the file descriptors that callers use. Streams are
 * encoded in memory by flatJpeg, some are then cut or altered at a marker, and the reader's rows,
 * verdicts and exceptions are compared with what is expected. The writer's tests go the other way:
 * they save rows to a file or stream, read the result back, and check that a failed save leaves no
 * file behind.
 */
#include "Pictor/Codecs/Jfif/JfifProperties.h"
#include "Pictor/Codecs/Jfif/JpegDecompressor.h"
#include "Pictor/Codecs/Jfif/Tests/FlatJpeg.h"
#include "Pictor/Codecs/Tests/ImageFiles.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Testing/FullDisk.h"

#include <filesystem>

namespace Pictor {
namespace {

// A flat image, described by what differs from the defaults. Neither 19 nor 21 is a multiple of 8,
// so the blocks at the right and bottom edges are only partly covered.
struct Jpeg {
    J_COLOR_SPACE colors = JCS_RGB;
    Bytes pixel = {200, 100, 50}; // all have this value
    int width = 19;
    int height = 21;
    bool isProgressive = false;
    bool isArithmetic = false;
};

Bytes encoded(Jpeg image) {
    return flatJpeg({image.width, image.height}, image.colors, image.pixel, [&](jpeg_compress_struct& info) {
        // Quality 100 keeps the rounding small enough for the tolerance of 1 in the color test.
        jpeg_set_quality(&info, 100, /*force_baseline=*/TRUE);
        if (image.isProgressive) jpeg_simple_progression(&info);
        info.arith_code = image.isArithmetic;
    });
}

// Index of the 0xFF of the first such marker, so cutting there removes the marker too. Gives the
// file's size when there is none.
std::size_t markerAt(const Bytes& file, std::uint8_t marker) {
    return std::size_t(std::ranges::search(file, Bytes{0xFF, marker}).begin() - file.begin());
}
constexpr std::uint8_t startOfFrame = 0xC0, startOfScan = 0xDA;

// The fixed seed gives the same rows in each run. Noise compresses badly, which makes the output
// large for its pixel count.
Rows noise(int rowBytes, int height) {
    std::mt19937 random(1);
    Rows rows(height, Bytes(rowBytes));
    for (Bytes& row : rows) std::ranges::generate(row, [&] { return std::uint8_t(random()); });
    return rows;
}

class JfifCodec : public CodecTest {
protected:
    // A writer of a gray frame.
    std::unique_ptr<FileWriteDescriptor> writer(const char* name, const Size2i& size) {
        auto file = std::make_unique<FileWriteDescriptor>(codec);
        file->setFileSpecifier(specifierOf(testPath(name)));
        file->createImageFrame(RgbGrayModel(), size);
        return file;
    }
    static RowProviderPtr grayRows(const Rows& rows) {
        // Gray has one byte per pixel, so the length of a row is also the width.
        return std::make_unique<RowsInMemory>(RgbGrayModel(), int(rows[0].size()), rows);
    }

    const ImageFormatCodec* const codec = codecByKind(CodecKind::Jfif);
};

// Inks are stored inverted, so each color is scaled by the black channel: 255 * 128 / 255 = 128,
// 100 * 128 / 255 = 50 and 0 stays 0.
TEST_F(JfifCodec, DeliversGrayOrOpaqueColor) {
    const struct {
        const char* name;
        Jpeg file;
        Bytes pixel;
    } cases[] = {
        {"gray", {.colors = JCS_GRAYSCALE, .pixel = {77}}, {77}},
        {"color", {}, {200, 100, 50, 255}},
        {"progressive", {.isProgressive = true}, {200, 100, 50, 255}},
        {"inverted inks", {.colors = JCS_CMYK, .pixel = {255, 100, 0, 128}}, {128, 50, 0, 255}},
    };
    for (const auto& [name, file, pixel] : cases) {
        const Rows rows = rowsOf(FileReadDescriptor(fileOf("a.jpeg", encoded(file))).createRowProvider());
        ASSERT_EQ(rows.size(), 21u) << name;
        ASSERT_EQ(rows.back().size(), 19 * pixel.size()) << name;
        for (std::size_t i = 0; i < rows.back().size(); ++i)
            EXPECT_NEAR(rows.back()[i], pixel[i % pixel.size()], 1) << name;
    }
}

TEST_F(JfifCodec, TellsFilesApart) {
    const Bytes sound = encoded({});
    const auto cutAt = [&](std::size_t length) { return Bytes(sound.data(), sound.data() + length); };
    Bytes giant = sound;
    // Height and width stand 5 bytes behind the start of the marker, after its 2 bytes, the length
    // and the precision. Both become 0xF0F0 = 61680, some 3.8 billion pixels claimed by a very
    // small file.
    std::fill_n(&giant[markerAt(sound, startOfFrame) + 5], 4, 0xF0);
    const auto test = [&](const Bytes& bytes) { return codec->testFile(fileOf("a.jpg", bytes), nullptr); };
    EXPECT_EQ(test(sound), FileReadable);
    EXPECT_EQ(test(cutAt(markerAt(sound, startOfFrame))), FileOfOtherFormat);
    EXPECT_EQ(test(cutAt(markerAt(sound, startOfScan))), FileTruncated);
    EXPECT_EQ(test(encoded({.isArithmetic = true})), FileEncodingUnsupported);
    EXPECT_EQ(test(giant), FileTruncated);
    EXPECT_FALSE(readsAnImage(giant, CodecKind::Jfif));
    // Either way all 21 rows are delivered. Only the cut of 10 bytes, which takes 8 from the
    // scan's data, is reported as damage.
    for (const std::size_t missing : {2, 10}) { // the end marker alone, and pixels too
        const FileReadDescriptor file(fileOf("a.jpg", cutAt(sound.size() - missing)));
        EXPECT_EQ(rowsOf(file.createRowProvider()).size(), 21u);
        EXPECT_EQ(file.hasMetDamage(), missing > 2);
    }
    // Two components without a known color space cannot be turned into gray or color.
    EXPECT_FALSE(readsAnImage(encoded({.colors = JCS_UNKNOWN, .pixel = {1, 2}}), CodecKind::Jfif));
}

TEST_F(JfifCodec, HundredsOfScansAreRefused) {
    const Bytes sound = encoded({.isProgressive = true});
    const auto lastScan = std::ranges::find_end(sound, Bytes{0xFF, startOfScan}).begin();
    const auto failureWith = [&](int repetitions) {
        Bytes file = sound;
        // Inserts before the 2 bytes of the end marker. The copy is taken from the untouched
        // stream, because inserting into a vector invalidates iterators to it.
        for (int i = 0; i < repetitions; ++i) file.insert(file.end() - 2, lastScan, sound.end() - 2);
        const FileReadDescriptor read(fileOf("a.jpg", file));
        return failureThrownBy<FormatCodecException>([&] { rowsOf(read.createRowProvider()); });
    };
    // More than 16 scans, but at 19 x 21 = 399 pixels each they stay far below the limit on pixels
    // passed. With 600 copies the limit of 500 scans applies, whatever the image's size.
    EXPECT_EQ(failureWith(100), std::nullopt);
    EXPECT_EQ(failureWith(600), CodecFailure::CorruptFile);
}

TEST_F(JfifCodec, QualityDensityAndCommentsAreStored) {
    const Rows rows = noise(32, 32);
    JfifDensity density;
    // JFIF stores whole numbers, so 301 and 72 are expected back.
    density.setDensity(300.9, 72.2);
    density.setUnits(DensityUnits::PerInch);
    const auto file = writer("a.jpg", {32, 32});
    EXPECT_TRUE(file->setProperty(density));
    EXPECT_TRUE(file->setProperty(JfifCompression()));
    // The zero inside the text shows that the length is kept and the text does not end there.
    EXPECT_TRUE(file->setProperty(JfifComment(StringBuffer(3, "a\0b", asciiText), 10)));
    // Too long for one marker; 65530 bytes of it come back.
    EXPECT_TRUE(file->setProperty(JfifComment(StringBuffer(70000, asciiText), 10)));
    EXPECT_FALSE(file->setProperty(FormatCodecBooleanProperty(/*value=*/true)));
    ASSERT_EQ(file->writeRows(grayRows(rows)), 1);
    // The file already has its one frame, so nothing more is written.
    EXPECT_EQ(file->writeRows(grayRows(rows)), 0);

    const FileReadDescriptor read(specifierOf(testPath("a.jpg")));
    const Bytes stored = bytesOf("a.jpg");
    // At quality 100 all 64 divisors are 1, which makes the table easy to find in the file.
    EXPECT_FALSE(std::ranges::search(stored, Bytes(64, 1)).empty())
        << "the quantization table of quality 100";
    const auto list = read.properties();
    // The density and two comments, the comments in the order in which they were set.
    ASSERT_EQ(list->count(), 3);
    double x, y;
    DensityUnits units;
    dynamic_cast<JfifDensity&>(*list->current()).getDensity(x, y);
    dynamic_cast<JfifDensity&>(*list->current()).getUnits(units);
    EXPECT_EQ(std::tuple(x, y, units), std::tuple(301, 72, DensityUnits::PerInch));
    StringBuffer text;
    list->next();
    dynamic_cast<JfifComment&>(*list->current()).getValue(text);
    EXPECT_EQ(std::string(text.data(), text.byteLength()), std::string("a\0b", 3));
    list->next();
    dynamic_cast<JfifComment&>(*list->current()).getValue(text);
    EXPECT_EQ(text.byteLength(), 65530);
}

// The fourth byte goes in as 7 and comes back as 255, since alpha is not stored. No property was
// set, and none is reported on reading.
TEST_F(JfifCodec, ColorComesBackThroughAStream) {
    MemoryStream stream;
    FileWriteDescriptor file(codec);
    file.setOutputStream(&stream);
    file.createImageFrame(RgbModel(32), {1, 1});
    ASSERT_EQ(file.writeRows(std::make_unique<RowsInMemory>(RgbModel(32), 1, Rows{{200, 100, 50, 7}})), 1);
    const FileReadDescriptor read(&stream, codec);
    const Bytes pixel = rowsOf(read.createRowProvider()).at(0);
    EXPECT_THAT(pixel, testing::Pointwise(testing::FloatNear(3), {200, 100, 50, 255}));
    EXPECT_EQ(read.properties()->count(), 0);
}

TEST_F(JfifCodec, RowsMustFillTheFrame) {
    const auto failure = [&](int width, int height) {
        return failureThrownBy<FormatCodecException>(
            [&] { writer("a.jpg", {8, 3})->writeRows(grayRows(noise(width, height))); });
    };
    EXPECT_EQ(failure(7, 3), CodecFailure::RowsMismatch);
    // One row too few is noticed only when the compressor is finished, after the file was made;
    // the next check shows that the file is gone again.
    EXPECT_EQ(failure(8, 2), CodecFailure::CorruptFile);
    EXPECT_FALSE(std::filesystem::exists(testPath("a.jpg")));
    // Writing to the same name works only because the failed attempts left nothing there. Rows 3
    // and 4 are dropped, so the image keeps its height of 3.
    EXPECT_EQ(failure(8, 5), std::nullopt);
    EXPECT_EQ(FileReadDescriptor(specifierOf(testPath("a.jpg"))).size(), (Size2i{8, 3}));
}

TEST_F(JfifCodec, AFullDiskFailsTheSave) {
    // The 4096 pixels of the small image stay in the compressor's buffer until the end; the 65536
    // of the large one overflow it while rows are still arriving.
    for (const int side : {64, 256}) { // shows when the file is closed, and midway
        const FullDisk disk(1000);
        EXPECT_EQ(failureThrownBy<FileIOException>(
                      [&] { writer("a.jpg", {side, side})->writeRows(grayRows(noise(side, side))); }),
                  FileIOFailure::WriteFailed);
        EXPECT_FALSE(std::filesystem::exists(testPath("a.jpg")));
    }
}

TEST_F(JfifCodec, DamageDoesNoHarm) {
    // Two unlike streams, so that damage meets both sequential and progressive decoding, and both
    // three and four components.
    for (const Jpeg& file : {Jpeg{}, Jpeg{.colors = JCS_CMYK, .pixel = {1, 2, 3, 4}, .isProgressive = true}})
        expectNoHarmFromDamage(encoded(file), CodecKind::Jfif, {.rounds = 300});
}

} // namespace
} // namespace Pictor
