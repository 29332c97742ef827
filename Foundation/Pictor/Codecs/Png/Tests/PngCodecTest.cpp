/*
 * Tests the PNG codec in both directions, mostly through streams in memory. pngFile builds inputs
 * with libpng directly, so reading is checked against files that the codec's own writer did not
 * make, while the fixture's write sends a model, rows and properties through FileWriteDescriptor
 * and returns the bytes to be read back. Pixels come first, then properties, then files that are
 * cut short, damaged or untruthful about their sizes. Those tests patch bytes at fixed offsets and
 * recompute checksums where the change has to get past the CRC check.
 */
#include "Pictor/Codecs/Png/PngCodec.h"

#include "Pictor/Codecs/Png/PngProperties.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Codecs/Tests/ImageFiles.h"
#include "Pictor/Pixels/ColorModels.h"

#include <functional>
#include <png.h>
#include <random>
#include <sys/resource.h>
#include <unistd.h>
#include <zlib.h>

namespace Pictor {
namespace {

// What another program writes: rows as the format stores them.
Bytes pngFile(int width, int bitDepth, int colorType, bool isInterlaced, Rows rows,
              const std::function<void(png_structp, png_infop)>& setChunks = {}) {
    // libpng gets the address of this buffer as its I/O pointer, and the callback below appends to
    // it, so the file grows in the order in which libpng writes it.
    Bytes file;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_set_write_fn(
        png, &file,
        [](png_structp self, png_bytep bytes, std::size_t count) {
            auto& target = *static_cast<Bytes*>(png_get_io_ptr(self));
            target.insert(target.end(), bytes, bytes + count);
        },
        nullptr);
    png_set_IHDR(png, info, png_uint_32(width), png_uint_32(rows.size()), bitDepth, colorType,
                 isInterlaced ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE, 0, 0);
    // Red and green are only a default palette: setChunks runs later and may replace them with a
    // png_set_PLTE of its own. Both have to come before png_write_info, which writes the chunks
    // that stand ahead of the pixels.
    if (colorType == PNG_COLOR_TYPE_PALETTE) {
        const png_color colors[] = {{255, 0, 0}, {0, 255, 0}};
        png_set_PLTE(png, info, colors, 2);
    }
    if (setChunks) setChunks(png, info);
    // libpng takes pointers to writable rows, so the function works on its own copy of them.
    // png_write_image is given whole rows even for an interlaced file and makes the Adam7 passes
    // itself.
    std::vector<png_bytep> pointers;
    for (Bytes& row : rows) pointers.push_back(row.data());
    png_write_info(png, info);
    png_write_image(png, pointers.data());
    png_write_end(png, info);
    png_destroy_write_struct(&png, &info);
    return file;
}

// Walks the chunks behind the 8-byte signature and rewrites each CRC. A chunk is a 4-byte length,
// a 4-byte type, the data and a 4-byte CRC over type and data, hence the 12 extra bytes per step
// and the length + 4 bytes that are summed. For the header chunk at 8 with its 13 bytes of data,
// the CRC lies at 8 + 8 + 13 = 29 and the next chunk at 33.
void repairChecksums(Bytes& file) {
    for (std::size_t chunk = 8; chunk + 12 <= file.size();) {
        const std::size_t length = bigEndian<std::uint32_t>(&file[chunk]);
        // The loop condition guarantees 12 more bytes, so the subtraction cannot wrap. A damaged
        // length that points past the end stops the walk, because the start of the next chunk is
        // then unknown.
        if (length > file.size() - chunk - 12) return;
        putBigEndian<std::uint32_t>(&file[chunk + 8 + length],
                                    std::uint32_t(crc32(0, &file[chunk + 4], uInt(length + 4))));
        chunk += 12 + length;
    }
}

class PngCodec : public CodecTest {
protected:
    const ImageFormatCodec* const codec = codecByKind(CodecKind::Png);

    // Saves the rows as one frame and returns the bytes of the file. They are copied while the
    // writer still exists, so writeRows must have completed the file by the time it returns. A
    // property that the writer refuses fails the calling test without ending it.
    Bytes write(const DataModel& model, int width, Rows rows,
                std::initializer_list<const FormatCodecPropertyInterface*> properties = {}) {
        MemoryStream stream;
        FileWriteDescriptor writer(codec);
        writer.setOutputStream(&stream);
        writer.createImageFrame(model, {width, int(rows.size())});
        for (const auto* property : properties) EXPECT_TRUE(writer.setProperty(*property));
        EXPECT_EQ(writer.writeRows(std::make_unique<RowsInMemory>(model, width, std::move(rows))), 1);
        return stream.bytes;
    }
};

TEST_F(PngCodec, ReadsEveryPixelFormatPlainAndInterlaced) {
    // Each row has three pixels, packed from the highest bit down. 0x1C begins with 00 01 11, so
    // the samples 0, 1 and 3 are scaled by 85 to 0, 85 and 255. In 1-bit gray 0xA0 is 101 and
    // arrives as 010, which is 0x40, because white is a clear bit after reading and the five
    // unused bits must be zero. Of 16-bit samples only the high byte is kept; the 99s are the low
    // bytes that must vanish.
    const struct {
        const char* name;
        int bitDepth, colorType;
        Bytes stored;
        ModelKind kind;
        Bytes delivered;
    } cases[] = {
        {"1-bit gray", 1, PNG_COLOR_TYPE_GRAY, {0xA0}, ModelKind::Bitonal, {0x40}},
        {"2-bit gray", 2, PNG_COLOR_TYPE_GRAY, {0x1C}, ModelKind::Gray, {0, 85, 255}},
        {"8-bit gray", 8, PNG_COLOR_TYPE_GRAY, {1, 2, 3}, ModelKind::Gray, {1, 2, 3}},
        {"16-bit gray", 16, PNG_COLOR_TYPE_GRAY, {1, 99, 2, 99, 3, 99}, ModelKind::Gray, {1, 2, 3}},
        {"1-bit palette", 1, PNG_COLOR_TYPE_PALETTE, {0xA0}, ModelKind::Bitonal, {0xA0}},
        {"4-bit palette", 4, PNG_COLOR_TYPE_PALETTE, {0x01, 0x10}, ModelKind::Palette, {0, 1, 1}},
        {"gray with alpha",
         8,
         PNG_COLOR_TYPE_GRAY_ALPHA,
         {1, 9, 2, 8, 3, 7},
         ModelKind::Rgb,
         {1, 1, 1, 9, 2, 2, 2, 8, 3, 3, 3, 7}},
        {"RGB",
         8,
         PNG_COLOR_TYPE_RGB,
         {1, 2, 3, 4, 5, 6, 7, 8, 9},
         ModelKind::Rgb,
         {1, 2, 3, 255, 4, 5, 6, 255, 7, 8, 9, 255}},
        {"RGB with alpha",
         8,
         PNG_COLOR_TYPE_RGB_ALPHA,
         {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12},
         ModelKind::Rgb,
         {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}},
    };
    for (const auto& test : cases) {
        for (const bool isInterlaced : {false, true}) {
            SCOPED_TRACE(testing::Message() << test.name << (isInterlaced ? ", interlaced" : ""));
            const FileReadDescriptor file(
                fileOf("image.png",
                       pngFile(3, test.bitDepth, test.colorType, isInterlaced, std::vector(4, test.stored))));
            EXPECT_EQ(file.dataModel()->kind(), test.kind);
            EXPECT_EQ(rowsOf(file.createRowProvider()), std::vector(4, test.delivered));
            // A second provider from the same descriptor must deliver all four rows again, so
            // reading may not use up the file.
            EXPECT_EQ(rowsOf(file.createRowProvider()).size(), 4u);
        }
    }
}

TEST_F(PngCodec, WhatIsWrittenReadsTheSame) {
    const std::uint32_t colors[] = {0xFF0000FF, 0x8000FF00, 0xFF123456};
    const Rows rgba = {{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}, Bytes(12, 200)};
    // Alpha sits at offsets 3, 7 and 11 of a three-pixel row. Where no transparency is set, it
    // must read back as 255 whatever was written.
    Rows opaque = rgba;
    for (Bytes& row : opaque) row[3] = row[7] = row[11] = 255;
    const PngTransparency alphaChannel(TransparencyKind::AlphaChannel);
    const PngInterlacing interlacing(true);
    const struct {
        const char* name;
        std::unique_ptr<DataModel> model;
        Rows written, read;
        std::initializer_list<const FormatCodecPropertyInterface*> properties;
    } cases[] = {
        {"RGBA", RgbModel(32).clone(), rgba, rgba, {&alphaChannel}},
        {"RGBA, interlaced", RgbModel(32).clone(), rgba, rgba, {&interlacing, &alphaChannel}},
        {"RGBA, nothing said about alpha", RgbModel(32).clone(), rgba, opaque, {}},
        {"palette",
         RgbPaletteModel(2, 3, colors).clone(),
         {{0, 1, 2}, {2, 1, 0}},
         {{0, 1, 2}, {2, 1, 0}},
         {}},
        {"gray", RgbGrayModel().clone(), {{0, 100, 255}, {1, 2, 3}}, {{0, 100, 255}, {1, 2, 3}}, {}},
        // White is a set bit here, and a clear one in every file.
        {"bits", BitonalModel().clone(), {{0xA0}, {0x40}}, {{0x40}, {0xA0}}, {}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        MemoryStream stream(write(*test.model, 3, test.written, test.properties));
        const FileReadDescriptor reader(&stream, codec);
        EXPECT_EQ(reader.dataModel()->kind(), test.model->kind());
        EXPECT_EQ(rowsOf(reader.createRowProvider()), test.read);
        // Byte 28 is the interlace method: 8 bytes of signature, 8 of chunk length and type, then
        // width and height at 16 and 20, and four single bytes at 24 to 27 before it. Only the
        // interlaced case has two properties, so their number tells which value to expect.
        EXPECT_EQ(stream.bytes[28], test.properties.size() == 2); // interlaced
    }
}

TEST_F(PngCodec, ALargePictureIsCompressedInBlocksThatReadAsOne) {
    std::mt19937 random(1);
    // 900 rows of 2800 bytes are 2,520,000 bytes, almost five blocks. The fixed seed makes the
    // slightly noisy gradient the same in every run, and alpha is 255 throughout because no
    // transparency is passed, so any other value would not come back.
    Rows rows(900, Bytes(4 * 700)); // several blocks of 512 KB
    for (std::size_t y = 0; y < rows.size(); ++y)
        for (std::size_t i = 0; i < rows[y].size(); ++i)
            rows[y][i] = i % 4 == 3 ? 255 : std::uint8_t(i / 16 + y / 4 + random() % 4);
    MemoryStream stream(write(RgbModel(32), 700, rows));
    EXPECT_EQ(rowsOf(FileReadDescriptor(&stream, codec).createRowProvider()), rows);
}

// Three rows of 524,288 gray bytes give three blocks. The expected bytes are made before the limit
// is set, and the limited run must produce exactly the same ones, so the output may not depend on
// whether threads could be started.
TEST_F(PngCodec, ALargePictureIsSavedThoughTheSystemGivesNoThreads) {
    constexpr int width = 1 << 19; // a row is a block of its own
    const Rows rows = {Bytes(width, 1), Bytes(width, 2), Bytes(width, 3)};
    const Bytes expected = write(RgbGrayModel(), width, rows);
    // Runs in the child process of EXPECT_EXIT, because neither the lowered limit nor the change
    // of user could be taken back for the tests that follow. The child reports through its exit
    // code: 0 only if the bytes are equal, 1 otherwise.
    const auto run = [&] {
        constexpr rlimit one = {1, 1};
        setrlimit(RLIMIT_NPROC, &one);
        if (getuid() == 0 && setuid(65534) != 0) _exit(1); // for root there is no limit
        _exit(write(RgbGrayModel(), width, rows) == expected ? 0 : 1);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

// The frame is three pixels wide. Rows of width 2 are refused before a file appears, and the frame
// can still be written afterwards with rows that fit. Once it is written, a further writeRows
// returns 0 and must leave the finished file readable.
TEST_F(PngCodec, AWriterRefusesRowsOfAnotherSize) {
    const FileSpecifier target = specifierOf(testPath("narrow.png"));
    FileWriteDescriptor writer(codec);
    writer.setFileSpecifier(target);
    writer.createImageFrame(RgbGrayModel(), {3, 1});
    EXPECT_EQ(writer.writeRows(std::make_unique<RowsInMemory>(RgbGrayModel(), 2, Rows{Bytes{1, 2}})), 0);
    EXPECT_NE(access(testPath("narrow.png").c_str(), F_OK), 0);
    EXPECT_EQ(writer.writeRows(std::make_unique<RowsInMemory>(RgbGrayModel(), 3, Rows{Bytes{1, 2, 3}})), 1);
    EXPECT_EQ(writer.writeRows(std::make_unique<RowsInMemory>(RgbGrayModel(), 3, Rows{Bytes{1, 2, 3}})), 0);
    EXPECT_EQ(codec->testFile(target, nullptr), FileReadable);
}

// PNG stores whole pixels per metre: 72 per inch is 2834.6, kept as 2834 and read as 28.34 per
// centimetre. Each round saves what the last one read, so a conversion that lost a unit by
// rounding 28.34 * 100 down would drift away from that value.
TEST_F(PngCodec, DensitiesSurviveEverySave) {
    FormatCodecDensity density(72, 72, DensityUnits::PerInch);
    for (int save = 0; save < 5; ++save) {
        MemoryStream stream(write(RgbGrayModel(), 1, {{1}}, {&density}));
        const auto read = FileReadDescriptor(&stream, codec).property(PropertyId::Density);
        double x = 0, y = 0;
        DensityUnits units = DensityUnits::None;
        dynamic_cast<FormatCodecDensity&>(*read).getDensity(x, y);
        dynamic_cast<FormatCodecDensity&>(*read).getUnits(units);
        EXPECT_DOUBLE_EQ(x, 28.34);
        EXPECT_EQ(units, DensityUnits::PerCentimetre);
        density = FormatCodecDensity(x, y, units);
    }
}

// The chunk holds whole numbers, and without a unit they express only the shape of a pixel. 4 by 3
// can therefore become 4000 by 3000 with the same ratio, while 72 by 72 and 16 by 9 must stay as
// they are.
TEST_F(PngCodec, WithoutAUnitOnlySmallOrFractionalDensitiesAreEnlarged) {
    using Numbers = std::pair<double, double>;
    for (const auto& [set, stored] : {std::pair(Numbers(72, 72), Numbers(72, 72)),
                                      {{16, 9}, {16, 9}},
                                      {{4, 3}, {4000, 3000}},
                                      {{0.5, 2}, {5000, 2000}}}) {
        const FormatCodecDensity density(set.first, set.second, DensityUnits::None);
        MemoryStream stream(write(RgbGrayModel(), 1, {{1}}, {&density}));
        Numbers read;
        dynamic_cast<FormatCodecDensity&>(*FileReadDescriptor(&stream, codec).property(PropertyId::Density))
            .getDensity(read.first, read.second);
        EXPECT_EQ(read, stored);
    }
}

TEST_F(PngCodec, PropertiesComeBackFromAFile) {
    std::uint8_t alpha[256] = {10, 20, 30};
    PngTransparency transparency(TransparencyKind::PaletteAlpha);
    transparency.setPaletteAlpha(alpha);
    // The first text fits Latin-1 and comes back as a PngText. The second is Cyrillic, which
    // Latin-1 lacks, so it must not show up among those texts.
    const PngText author(PngPropertyIndex::FirstText, AsciiStringBuffer("J\u00fcrgen"));
    const PngText title(PngPropertyIndex::LastText, AsciiStringBuffer("\u0416"));
    const PngScale scale(2, 3, 1), noScale;
    // Both intents are set on one frame, and the later one must replace the earlier: 2 is read
    // back, and only once.
    const PngSRGB formerIntent(1), intent(2);
    const std::uint32_t colors[] = {1, 2, 3};
    MemoryStream stream(write(RgbPaletteModel(8, 3, colors), 1, {{1}},
                              {&transparency, &author, &title, &scale, &formerIntent, &intent}));
    const FileReadDescriptor file(&stream, codec);
    EXPECT_EQ(dynamic_cast<const RgbPaletteModel&>(*file.dataModel()).entryAlpha(2), 30);

    std::vector<std::string> texts;
    const auto list = file.properties();
    int found = 0;
    for (list->start(); !list->isDone(); list->next()) {
        if (const auto* const text = dynamic_cast<const PngText*>(list->current())) {
            StringBuffer value;
            text->getValue(value);
            texts.push_back(value.utf8());
        } else if (const auto* const readScale = dynamic_cast<const PngScale*>(list->current())) {
            double height = 0;
            dynamic_cast<const FormatCodecDoubleProperty&>(*readScale->member(1)).getValue(height);
            EXPECT_EQ(height, 3);
            ++found;
        } else if (const auto* const readIntent = dynamic_cast<const PngSRGB*>(list->current())) {
            EXPECT_EQ(readIntent->selection(), 2);
            ++found;
        }
    }
    // One scale and one intent; a third hit would mean that the replaced intent was written too.
    EXPECT_EQ(found, 2);
    EXPECT_EQ(texts, std::vector<std::string>{"J\u00fcrgen"}); // the other one is international
    write(RgbGrayModel(), 1, {{1}}, {&noScale});               // a scale without a unit is left out
}

// The checks are those inside write: the property is accepted and the frame is still saved.
TEST_F(PngCodec, AnInfiniteScaleIsLeftOut) {
    const PngScale scale(std::numeric_limits<double>::infinity(), 1, 1);
    write(RgbGrayModel(), 1, {{1}}, {&scale});
}

// Swapping the bits renumbers the two colours, so everything that names an index must follow. 0x0F
// arrives as 0xF0, the alpha 9 of file entry 0 moves to entry 1, and the background, index 0 in
// the file, is reported as 1.
TEST_F(PngCodec, IndexesFollowTheColorsOfBits) {
    // Black is the first colour of the file and the second of the delivered bits.
    MemoryStream stream(pngFile(8, 1, PNG_COLOR_TYPE_PALETTE, false, {{0x0F}}, [](auto png, auto info) {
        const png_color colors[] = {{0, 0, 0}, {255, 0, 0}};
        png_set_PLTE(png, info, colors, 2);
        const png_byte alpha[] = {9, 255};
        png_set_tRNS(png, info, alpha, 2, nullptr);
        const png_color_16 background = {};
        png_set_bKGD(png, info, &background);
    }));
    const FileReadDescriptor file(&stream, codec);
    EXPECT_EQ(rowsOf(file.createRowProvider()), Rows{{0xF0}});
    std::uint8_t alpha[256];
    const auto transparency = file.property(PropertyId::Transparency);
    dynamic_cast<const FormatCodecTransparency&>(*transparency).getPaletteAlpha(alpha);
    EXPECT_EQ(alpha[1], 9);
    ImagePixel color;
    const auto background = file.property(PropertyId::Color);
    dynamic_cast<const FormatCodecColorProperty&>(*background).getColor(color);
    EXPECT_EQ(color.value[0], 1);
}

// Claims 8,000,000 by 8,000,000 pixels, 64 trillion bytes of gray, in a file made for three. Width
// and height lie at 16 and 20. The CRC at 29 is recomputed over the 4 type bytes and 13 data bytes
// from 12 on, so that the refusal comes from the size and not from a bad checksum.
TEST_F(PngCodec, RefusesSizesThatTheDataCannotHold) {
    Bytes file = pngFile(3, 8, PNG_COLOR_TYPE_GRAY, false, {{1, 2, 3}});
    const auto patch = [&](std::size_t offset, std::uint32_t value) {
        for (std::size_t i = 0; i < 4; ++i) file[offset + i] = std::uint8_t(value >> (24 - 8 * i));
    };
    patch(16, 8000000);
    patch(20, 8000000);
    patch(29, std::uint32_t(crc32(0, &file[12], 17)));
    const FileSpecifier huge = fileOf("huge.png", file);
    EXPECT_EQ(codec->testFile(huge, nullptr), FileTruncated);
    EXPECT_EQ(failureThrownBy<FileDescriptorException>([&] { FileReadDescriptor open(huge); }),
              DescriptorFailure::CannotOpen);
}

// Cutting 22 bytes removes the 12-byte end chunk, the CRC and the zlib checksum of 4 bytes each,
// and the last 2 bytes of compressed data. The picture is all black, which would be delivered as
// 0xFF, so a last row of 0 can only be the white filling.
TEST_F(PngCodec, RowsThatAreMissingAreWhite) {
    for (const bool isInterlaced : {false, true}) {
        Bytes file = pngFile(8, 1, PNG_COLOR_TYPE_GRAY, isInterlaced, std::vector(9, Bytes{0}));
        file.resize(file.size() - 22); // without the end of the pixels
        MemoryStream stream(file);
        EXPECT_EQ(rowsOf(FileReadDescriptor(&stream, codec).createRowProvider()).back(), Bytes{0});
    }
}

TEST_F(PngCodec, AChunkThatLiesAboutItsLengthCostsNothing) {
    Bytes file = pngFile(3, 8, PNG_COLOR_TYPE_GRAY, false, {{1, 2, 3}},
                         [](png_structp png, png_infop info) { png_set_gAMA(png, info, 0.5); });
    // The signature takes 8 bytes and the header chunk 25, so this is where the gAMA chunk begins.
    // Its length becomes 0x7B000004 and its type a text, whose data a reader would normally load
    // whole. Fifty attempts in five seconds leave 100 ms for each, too little to fill that much
    // memory every time.
    constexpr std::size_t secondChunk = 33;
    file[secondChunk] = 0x7B; // two gigabytes
    std::copy_n("tEXt", 4, &file[secondChunk + 4]);
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < 50; ++i) EXPECT_FALSE(readsAnImage(file, CodecKind::Png));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
}

// Each text shrinks to little in the file but unpacks to 7 MB, 112 MB for all sixteen. Two of
// them, 14 MB, are kept; the others are dropped without making the image unreadable.
TEST_F(PngCodec, ManyTextsThatUnpackToMegabytesAreLeftOut) {
    std::string megabytes(7 << 20, 'a');
    char keyword[] = "Comment";
    png_text text = {};
    text.compression = PNG_TEXT_COMPRESSION_zTXt;
    text.key = keyword;
    text.text = megabytes.data();
    text.text_length = megabytes.size();
    const std::vector<png_text> texts(16, text);
    const FileReadDescriptor file(fileOf(
        "texts.png", pngFile(1, 8, PNG_COLOR_TYPE_GRAY, false, {{7}}, [&](png_structp png, png_infop info) {
            png_set_text(png, info, texts.data(), int(texts.size()));
        })));
    EXPECT_EQ(rowsOf(file.createRowProvider()), Rows{{7}});
    const auto list = file.properties();
    int textCount = 0;
    for (list->start(); !list->isDone(); list->next())
        textCount += dynamic_cast<PngText*>(list->current()) != nullptr;
    EXPECT_EQ(textCount, 2);
}

// The checksums are recomputed after damage, since otherwise a changed byte would mostly be caught
// by its CRC and the code behind that check would hardly run. The second picture adds packed
// indexes, a palette, transparency and density, which the RGB one does not have.
TEST_F(PngCodec, DamageDoesNoHarm) {
    const auto rows = std::vector(9, Bytes{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12});
    for (const bool isInterlaced : {false, true})
        expectNoHarmFromDamage(pngFile(4, 8, PNG_COLOR_TYPE_RGB, isInterlaced, rows), CodecKind::Png,
                               {.repair = repairChecksums});
    expectNoHarmFromDamage(pngFile(12, 4, PNG_COLOR_TYPE_PALETTE, false, std::vector(9, Bytes(6, 0x10)),
                                   [](png_structp png, png_infop info) {
                                       const png_byte alpha[] = {1, 2};
                                       png_set_tRNS(png, info, alpha, 2, nullptr);
                                       png_set_pHYs(png, info, 1, 1, 1);
                                   }),
                           CodecKind::Png, {.repair = repairChecksums});
}

} // namespace
} // namespace Pictor
