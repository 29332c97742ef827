#include "Pictor/Codecs/Tests/FileBuilder.h"
#include "Pictor/Codecs/Tiff/Tests/TiffFiles.h"
#include "Pictor/Codecs/Tiff/TiffCodec.h"
#include "Pictor/Codecs/Tiff/TiffPrivateTag.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Pixels/ColorModels.h"

namespace Pictor {
namespace {

using TiffReader = CodecTest;

constexpr int rgb = PHOTOMETRIC_RGB;
constexpr std::uint16_t alpha = EXTRASAMPLE_UNASSALPHA;

// Entry i has the gray `first + i * step`, with that much more red.
std::function<void(TIFF*)> colorMap(int first, int step, int red = 0) {
    return [=](TIFF* tiff) {
        std::uint16_t grays[256], reds[256];
        for (int i = 0; i < 256; ++i) {
            grays[i] = std::uint16_t(first + i * step);
            reds[i] = std::uint16_t(grays[i] + red);
        }
        TIFFSetField(tiff, TIFFTAG_COLORMAP, reds, grays, grays);
    };
}

struct PixelCase {
    const char* name;
    TiffPage page;
    ModelKind kind;
    // Of each delivered sample: the stored one, or -1 for `opaque`.
    std::vector<int> channels = {0};
    std::uint32_t opaque = 0xFFFF;
    std::function<std::uint32_t(std::uint32_t)> delivered = std::identity();
    bool hasTiles = true;

    Rows expected() const {
        TiffPage pixels = page;
        pixels.hasPlanes = false;
        pixels.samples = int(channels.size());
        pixels.bits = page.bits == 1 ? 1 : std::max(int(std::bit_ceil(unsigned(page.bits))), 8);
        pixels.value = [&](int x, int y, int i) {
            return channels[i] < 0 ? opaque : delivered(page.at(x, y, channels[i]));
        };
        Rows rows;
        for (int y = 0; y < page.height; ++y) rows.push_back(pixels.row(y, 0, page.width, 0));
        return rows;
    }
};

TEST_F(TiffReader, EveryLayoutGivesTheSamePixels) {
    using enum ModelKind;
    const auto inverted = [](std::uint32_t value) { return ~value; };
    const PixelCase cases[] = {
        {"bits, 0 white", {.bits = 1, .photometric = PHOTOMETRIC_MINISWHITE}, Bitonal},
        {.name = "bits, 0 black", .page = {.bits = 1}, .kind = Bitonal, .delivered = inverted},
        {"bits, light entry first",
         {.bits = 1, .photometric = PHOTOMETRIC_PALETTE, .moreTags = colorMap(60000, -50000)},
         Bitonal},
        {.name = "bits, dark entry first",
         .page = {.bits = 1, .photometric = PHOTOMETRIC_PALETTE, .moreTags = colorMap(0, 50000)},
         .kind = Bitonal,
         .delivered = inverted},
        {.name = "gray 4",
         .page = {.bits = 4},
         .kind = Gray,
         .delivered = [](std::uint32_t value) { return 17 * value; },
         .hasTiles = false},
        {.name = "palette 2",
         .page = {.bits = 2, .photometric = PHOTOMETRIC_PALETTE, .moreTags = colorMap(0, 9)},
         .kind = Palette,
         .hasTiles = false},
        {"palette of grays", {.photometric = PHOTOMETRIC_PALETTE, .moreTags = colorMap(0, 257)}, Gray},
        {.name = "gray 8, 0 white",
         .page = {.photometric = PHOTOMETRIC_MINISWHITE},
         .kind = Gray,
         .delivered = inverted},
        {"gray and alpha", {.samples = 2, .extra = {alpha}}, Gray},
        {.name = "gray 11", .page = {.bits = 11}, .kind = Gray16i, .hasTiles = false},
        {.name = "gray 16",
         .page = {.bits = 16, .format = SAMPLEFORMAT_INT},
         .kind = Gray16i,
         .hasTiles = false},
        {"float", {.bits = 32, .format = SAMPLEFORMAT_IEEEFP}, Gray32f},
        {"float, called extra", {.bits = 32, .extra = {0}, .format = SAMPLEFORMAT_IEEEFP}, Gray32f},
        {.name = "float and mask",
         .page = {.bits = 32, .samples = 2, .extra = {alpha}, .format = SAMPLEFORMAT_IEEEFP},
         .kind = Gray32f,
         .hasTiles = false},
        {"int 32", {.bits = 32, .format = SAMPLEFORMAT_INT}, Plain},
        {"rgb", {.samples = 3, .photometric = rgb}, Rgb, {0, 1, 2, -1}},
        {"rgb, called palette", {.samples = 3, .photometric = PHOTOMETRIC_PALETTE}, Rgb, {0, 1, 2, -1}},
        {"rgba", {.samples = 4, .extra = {alpha}, .photometric = rgb}, Rgb, {0, 1, 2, 3}},
        {"rgb and an untagged sample", {.samples = 4, .photometric = rgb}, Rgb, {0, 1, 2, 3}},
        {"alpha among others", {.samples = 6, .extra = {0, alpha, 0}, .photometric = rgb}, Rgb, {0, 1, 2, 4}},
        {.name = "rgb 16",
         .page = {.bits = 16, .samples = 3, .photometric = rgb},
         .kind = Rgb16i,
         .channels = {0, 1, 2, -1},
         .hasTiles = false},
        {.name = "rgb float",
         .page = {.bits = 32, .samples = 3, .photometric = rgb, .format = SAMPLEFORMAT_IEEEFP},
         .kind = Rgb32f,
         .channels = {0, 1, 2, -1},
         .opaque = std::bit_cast<std::uint32_t>(1.0f),
         .hasTiles = false},
    };
    for (const PixelCase& pixels : cases) {
        const Rows expected = pixels.expected();
        for (int layout = 0; layout < 16; ++layout) {
            SCOPED_TRACE(testing::Message() << pixels.name << ", layout " << layout);
            TiffPage page = pixels.page;
            page.compression = layout & 1 ? COMPRESSION_LZW : COMPRESSION_NONE;
            page.hasPlanes = layout & 2;
            page.tile = layout & 4 ? 16 : 0;
            const FileSpecifier path = tiffFile(page, layout & 8 ? "wb" : "w");
            if (page.tile && !pixels.hasTiles) {
                EXPECT_EQ(codecByKind(CodecKind::Tiff)->testFile(path, nullptr), FileEncodingUnsupported);
                continue;
            }
            const FileReadDescriptor file(path);
            EXPECT_EQ(file.dataModel()->kind(), pixels.kind);
            ASSERT_EQ(rowsOf(file.createRowProvider()), expected);
            EXPECT_FALSE(file.hasMetDamage());
            const int pixelBits = file.dataModel()->bitsPerPixel();
            const auto part = [&](int y, int left, int count) {
                const auto first = expected[y].begin() + left * pixelBits / 8;
                return Bytes(first, first + count * pixelBits / 8);
            };
            EXPECT_EQ(rowsOf(file.regionRowProvider({16, 2}, {8, 15})),
                      (Rows{part(15, 8, 16), part(16, 8, 16)}));
            if (!file.tileReader()) continue;
            const std::size_t line = alignedRowBytes(16, file.dataModel()->pixelSizeCode());
            Bytes tile(16 * line, 0xAB);
            ASSERT_TRUE(file.tileReader()->readTile(/*tileRow=*/2, /*tileColumn=*/1, tile.data()));
            EXPECT_EQ(Bytes(&tile[2 * line], &tile[2 * line + 2 * pixelBits]), part(34, 16, 16));
            EXPECT_EQ(tile.back(), 0);
        }
    }
}

TEST_F(TiffReader, FaxCodesInBothBitOrders) {
    for (const int compression : {COMPRESSION_CCITTRLE, COMPRESSION_CCITTRLEW, COMPRESSION_CCITTFAX3,
                                  COMPRESSION_CCITTFAX4, COMPRESSION_NONE})
        for (const int order : {FILLORDER_MSB2LSB, FILLORDER_LSB2MSB}) {
            const TiffPage page{
                .bits = 1,
                .photometric = PHOTOMETRIC_MINISWHITE,
                .compression = compression,
                .moreTags = [&](TIFF* tiff) { TIFFSetField(tiff, TIFFTAG_FILLORDER, order); }};
            EXPECT_EQ(rowsOf(FileReadDescriptor(tiffFile(page)).createRowProvider()), bandOf(page, 0))
                << compression;
        }
}

TEST_F(TiffReader, AGroup3StripThatEndsTooEarlyKeepsItsRows) {
    const TiffPage page{.bits = 1,
                        .photometric = PHOTOMETRIC_MINISWHITE,
                        .compression = COMPRESSION_CCITTFAX3,
                        .rowsPerStrip = 40,
                        .moreTags = [](TIFF* tiff) { TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, 36); }};
    const FileReadDescriptor file(tiffFile(page));
    Rows expected = bandOf(page, 0);
    expected.emplace_back(5);
    EXPECT_EQ(rowsOf(file.createRowProvider()), expected);
    EXPECT_TRUE(file.hasMetDamage());
}

TEST_F(TiffReader, ABlankFaxPageMayNotBeEndless) {
    const Bytes code(1 << 20, 0xFF);
    const auto testOf = [&](int width) {
        const auto blank = [&](TIFF* tiff) {
            TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, width);
            TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, 60000);
            TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, 60000);
            TIFFWriteRawStrip(tiff, 0, const_cast<std::uint8_t*>(code.data()), tmsize_t(code.size()));
        };
        tiffFile({.height = 0, .bits = 1, .compression = COMPRESSION_CCITTFAX4, .moreTags = blank});
        return testAs(CodecKind::Tiff, bytesOf("a.tif"));
    };
    EXPECT_EQ(testOf(100'000), FileReadable);
    EXPECT_EQ(testOf(8'388'480), FileEncodingUnsupported);
}

TEST_F(TiffReader, OtherColorSpacesBecomeRgbWithRowsAsStored) {
    const auto bottomUp = [](TIFF* tiff) { TIFFSetField(tiff, TIFFTAG_ORIENTATION, ORIENTATION_BOTLEFT); };
    const auto cyanByRow = [](int, int y, int ink) { return ink == 0 ? 255 - 5 * y : ink == 3 ? 0 : 155; };
    const auto redByRow = [](int, int y, int channel) { return channel == 0 ? 5 * y : 100; };
    for (const int tile : {0, 16})
        for (const TiffPage& page : {TiffPage{.samples = 4,
                                              .photometric = PHOTOMETRIC_SEPARATED,
                                              .hasPlanes = true,
                                              .tile = tile,
                                              .value = cyanByRow,
                                              .moreTags = bottomUp},
                                     TiffPage{.samples = 4,
                                              .photometric = PHOTOMETRIC_SEPARATED,
                                              .tile = tile,
                                              .rowsPerStrip = 2,
                                              .value = cyanByRow,
                                              .moreTags = bottomUp},
                                     TiffPage{.samples = 3,
                                              .photometric = PHOTOMETRIC_YCBCR,
                                              .compression = COMPRESSION_JPEG,
                                              .tile = tile,
                                              .rowsPerStrip = 16,
                                              .value = redByRow,
                                              .moreTags = bottomUp}}) {
            const FileReadDescriptor file(tiffFile(page));
            EXPECT_EQ(file.orientation(), Orientation::BottomLeft);
            const Rows rows = rowsOf(file.createRowProvider());
            const int tolerance = page.compression == COMPRESSION_JPEG ? 8 : 0;
            for (int y = 0; y < page.height; ++y)
                EXPECT_THAT(Bytes(rows[y].end() - 4, rows[y].end()),
                            testing::Pointwise(testing::FloatNear(tolerance), {5 * y, 100, 100, 255}));
        }
}

TEST_F(TiffReader, CompressedStripsAreDividedByAssociatedAlpha) {
    const Bytes stored = {64, 200, 0, 128, /**/ 9, 9, 9, 0};
    const TiffPage page{.width = 2,
                        .height = 1,
                        .samples = 4,
                        .extra = {EXTRASAMPLE_ASSOCALPHA},
                        .photometric = rgb,
                        .compression = COMPRESSION_LZW,
                        .value = [&](int x, int, int i) { return stored[4 * x + i]; }};
    EXPECT_EQ(rowsOf(FileReadDescriptor(tiffFile(page)).createRowProvider()),
              (Rows{{127, 255, 0, 128, 0, 0, 0, 0}}));
}

TEST_F(TiffReader, ColorsThatWereMultipliedByAlphaAreDividedInEveryLayout) {
    const Bytes multiplied = {64, 100, 0, 128, /**/ 0, 0, 0, 0}, plain = {64, 200, 0, 128, /**/ 9, 9, 9, 0};
    const Bytes divided = {127, 199, 0, 128, /**/ 0, 0, 0, 0};
    for (const int compression : {COMPRESSION_NONE, COMPRESSION_LZW})
        for (const auto& [hasPlanes, tile] : {std::pair(false, 0), {true, 0}, {false, 16}, {true, 16}})
            for (const Bytes& stored : {multiplied, plain}) {
                const TiffPage page{.width = 2,
                                    .height = 1,
                                    .samples = 4,
                                    .extra = {EXTRASAMPLE_ASSOCALPHA},
                                    .photometric = rgb,
                                    .compression = compression,
                                    .hasPlanes = hasPlanes,
                                    .tile = tile,
                                    .value = [&](int x, int, int i) { return stored[(4 * x + i) % 8]; }};
                // Compressed strips are always divided.
                if (stored == plain && compression != COMPRESSION_NONE && !hasPlanes && !tile) continue;
                EXPECT_EQ(rowsOf(FileReadDescriptor(tiffFile(page)).createRowProvider()),
                          Rows{stored == plain ? plain : divided})
                    << compression << hasPlanes << tile;
            }
}

TEST_F(TiffReader, ASoftCornerTellsWhetherColorsWereMultipliedByAlpha) {
    const struct {
        const char* name;
        int color, delivered;
        int colorOfOnePixel = color;
        int compression = COMPRESSION_LZW;
    } cases[] = {
        {.name = "not multiplied", .color = 200, .delivered = 200},
        {.name = "multiplied", .color = 80, .delivered = 204},
        {.name = "multiplied, then scaled", .color = 80, .delivered = 204, .colorOfOnePixel = 105},
        {.name = "JPEG", .color = 80, .delivered = 80, .compression = COMPRESSION_JPEG},
    };
    for (const auto& [name, color, delivered, colorOfOnePixel, compression] : cases) {
        const auto sample = [&](int x, int y, int i) {
            if (x < 80 || y < 80) return 255;
            return i == 3 ? 100 : x == 80 && y == 80 ? colorOfOnePixel : color;
        };
        const TiffPage page{.width = 96,
                            .height = 96,
                            .samples = 4,
                            .extra = {EXTRASAMPLE_ASSOCALPHA},
                            .photometric = rgb,
                            .compression = compression,
                            .tile = 16,
                            .value = sample};
        const FileSpecifier path = tiffFile(page);
        const auto isDelivered =
            testing::Pointwise(testing::FloatNear(2), {delivered, delivered, delivered, 100});
        const Bytes row = rowsOf(FileReadDescriptor(path).createRowProvider()).back();
        EXPECT_THAT(Bytes(row.end() - 4, row.end()), isDelivered) << name;
        Bytes tile(4 * 16 * 16);
        ASSERT_TRUE(FileReadDescriptor(path).tileReader()->readTile(5, 5, tile.data()));
        EXPECT_THAT(Bytes(tile.end() - 4, tile.end()), isDelivered) << name;
    }
}

TEST_F(TiffReader, LargeStripsInPlanesAreReadRowByRow) {
    constexpr int width = 4096, height = 2600;
    const TiffPage page{.width = width,
                        .height = height,
                        .samples = 2,
                        .extra = {0},
                        .compression = COMPRESSION_PACKBITS,
                        .hasPlanes = true,
                        .rowsPerStrip = height - 10,
                        .value = [](int x, int y, int band) { return x / 1000 + y + band; }};
    FileReadDescriptor file(tiffFile(page));
    ASSERT_TRUE(file.selectFrame(1));
    const Rows rows = rowsOf(file.regionRowProvider({2, 20}, {999, height - 20}));
    for (int i = 0; i < 20; ++i) EXPECT_EQ(rows[i], page.row(height - 20 + i, 999, 2, 1));
}

TEST_F(TiffReader, BandsAndPagesAreFramesAndTheRestIsSkipped) {
    const TiffPage bands{.bits = 16, .samples = 2, .extra = {0}}, last{.width = 3};
    FileReadDescriptor file(
        tiffFileOfPages({{.bits = 24}, bands, {.bits = 1, .photometric = PHOTOMETRIC_MASK}, last}));
    ASSERT_EQ(file.frameCount(), 3);
    const RowProviderPtr first = file.createRowProvider();
    file.selectFrame(2);
    EXPECT_EQ(rowsOf(file.createRowProvider()), bandOf(last, 0));
    file.selectFrame(1);
    EXPECT_EQ(rowsOf(file.createRowProvider()), bandOf(bands, 1));
    EXPECT_EQ(rowsOf(first), bandOf(bands, 0));
}

TEST_F(TiffReader, RefusesWhatItWouldDeliverWrongly) {
    const auto described = [](std::uint32_t tag, const char* text) {
        return [=](TIFF* tiff) { TIFFSetField(tiff, tag, text); };
    };
    const auto tall = [](int height) {
        return [height](TIFF* tiff) {
            for (const int tag : {TIFFTAG_IMAGELENGTH, TIFFTAG_ROWSPERSTRIP}) TIFFSetField(tiff, tag, height);
        };
    };
    const struct {
        const char* name;
        TiffPage page;
        FileTest expected = FileEncodingUnsupported;
    } cases[] = {
        {"24 bits", {.bits = 24}},
        {"signed bytes", {.format = SAMPLEFORMAT_INT}},
        {"float bands", {.bits = 32, .samples = 3, .format = SAMPLEFORMAT_IEEEFP}},
        {"bits with alpha", {.bits = 1, .samples = 2, .extra = {alpha}}},
        {"inks of 16 bits", {.bits = 16, .samples = 4, .photometric = PHOTOMETRIC_SEPARATED}},
        {"inks with alpha", {.samples = 5, .extra = {alpha}, .photometric = PHOTOMETRIC_SEPARATED}},
        {"bands marked as colors",
         {.samples = 5,
          .photometric = rgb,
          .moreTags = described(TIFFTAG_SOFTWARE, "IMAGINE\nCopyright 1991 - 1999 by ERDAS, Inc.")}},
        {"pixels that no file of this size has", {.height = 8, .moreTags = tall(1 << 30)}},
        {"planes that together no file of this size has",
         {.height = 8, .samples = 3, .photometric = rgb, .hasPlanes = true, .moreTags = tall(3 << 20)}},
        {"band list",
         {.samples = 4,
          .photometric = rgb,
          .hasPlanes = true,
          .moreTags = described(TIFFTAG_IMAGEDESCRIPTION, bandList)},
         FileOfOtherFormat},
    };
    const TiffFormatCodec codec;
    for (const auto& [name, page, expected] : cases) {
        const FileSpecifier path = tiffFile(page);
        EXPECT_EQ(codec.testFile(path, nullptr), expected) << name;
        EXPECT_EQ(codec.openRead(path)->frameCount(), 0) << name;
    }
    EXPECT_EQ(codec.testFile(tiffFile(TiffPage(), "w8"), nullptr), FileOfOtherFormat);
    EXPECT_EQ(codec.testFile(fileOf("a.tif", {'I', 'I', 42, 0, 8, 0, 0, 0}), nullptr), FileOfOtherFormat);
    EXPECT_EQ(TiffFormatCodec(LzwSupport::None).testFile(tiffFile({.compression = COMPRESSION_LZW}), nullptr),
              FileEncodingUnsupported);
}

TEST_F(TiffReader, OrientationPaletteAndUsedBitsFollowTheTags) {
    using enum Orientation;
    int tag = 0;
    for (const Orientation expected :
         {TopLeft, TopRight, BottomRight, BottomLeft, LeftTop, RightTop, RightBottom, LeftBottom}) {
        const auto turn = [&](TIFF* tiff) { TIFFSetField(tiff, TIFFTAG_ORIENTATION, ++tag); };
        EXPECT_EQ(FileReadDescriptor(tiffFile({.moreTags = turn})).orientation(), expected);
    }
    for (const int scale : {1, 256}) { // some programs store 8-bit values in the 16-bit map
        const auto file = codecByKind(CodecKind::Tiff)
                              ->openRead(tiffFile({.bits = 2,
                                                   .photometric = PHOTOMETRIC_PALETTE,
                                                   .moreTags = colorMap(0, 10 * scale, scale)}));
        const auto frame = file->frame(0);
        Bytes colors(3 * frame->paletteSize());
        frame->getPalette(frame->paletteSize(), colors.data());
        EXPECT_EQ(colors, (Bytes{1, 0, 0, 11, 10, 10, 21, 20, 20, 31, 30, 30}));
    }
    const auto twelveBits = [](TIFF* tiff) { TIFFSetField(tiff, TIFFTAG_MAXSAMPLEVALUE, 4095); };
    EXPECT_EQ(FileReadDescriptor(tiffFile({.bits = 16, .moreTags = twelveBits})).dataModel()->bitsUsed(),
              12u);
}

TEST_F(TiffReader, MissingPixelsAreNoDataAndAreReported) {
    const auto noData = [](TIFF* tiff) {
        TiffPrivateTag text(TiffVoidDataProperty::tag, TIFF_ASCII);
        text.setData("-9999", 6);
        text.applyToTiff(tiff);
    };
    const TiffPage page{
        .bits = 16, .format = SAMPLEFORMAT_INT, .compression = COMPRESSION_ADOBE_DEFLATE, .moreTags = noData};
    tiffFile(page);
    Bytes bytes = bytesOf("a.tif");
    std::fill_n(&bytes[8], 20, 0xFF); // the first strip
    const FileReadDescriptor file(fileOf("a.tif", bytes));
    const Rows rows = rowsOf(file.createRowProvider());
    EXPECT_EQ(littleEndian<std::int16_t>(&rows[7][72]), -9999);
    EXPECT_EQ(rows[8], bandOf(page, 0)[8]);
    EXPECT_TRUE(file.hasMetDamage());
}

TEST_F(TiffReader, RefusesTagsThatNameTheSameBytesAgainAndAgain) {
    constexpr int sharedBytes = 1 << 20;
    const auto fileWith = [](int sharingTags, int type = TIFF_BYTE, int valueBytes = 1) -> Bytes {
        using Word = std::uint16_t;
        using Long = std::uint32_t;
        FileBuilder file;
        file.text("II").little<Word>({42}).little<Long>({8}).little<Word>({8 + sharingTags});
        for (const int tag :
             {TIFFTAG_IMAGEWIDTH, TIFFTAG_IMAGELENGTH, TIFFTAG_BITSPERSAMPLE, TIFFTAG_COMPRESSION,
              TIFFTAG_PHOTOMETRIC, TIFFTAG_STRIPOFFSETS, TIFFTAG_ROWSPERSTRIP, TIFFTAG_STRIPBYTECOUNTS})
            file.little<Word>({tag, TIFF_SHORT}).little<Long>({1, tag == TIFFTAG_BITSPERSAMPLE ? 8 : 1});
        for (int tag = 0; tag < sharingTags; ++tag)
            file.little<Word>({40000 + tag, type}).little<Long>({sharedBytes / valueBytes, 8});
        return file.zeros(4 + sharedBytes);
    };
    EXPECT_EQ(testAs(CodecKind::Tiff, fileWith(2)), FileReadable);
    EXPECT_EQ(testAs(CodecKind::Tiff, fileWith(100)), FileOfOtherFormat);
    EXPECT_EQ(testAs(CodecKind::Tiff, fileWith(100, TIFF_LONG8, 8)), FileOfOtherFormat);
}

TEST_F(TiffReader, AHugeTiledFileGivesARegionAtOnce) {
    constexpr int side = 100000, tile = 256; // 10 GB of pixels, of which the file has one tile
    initializeLibtiff();
    TIFF* const tiff = TIFFOpen(testPath("a.tif").c_str(), "w");
    for (const int tag : {TIFFTAG_IMAGEWIDTH, TIFFTAG_IMAGELENGTH}) TIFFSetField(tiff, tag, side);
    for (const int tag : {TIFFTAG_TILEWIDTH, TIFFTAG_TILELENGTH}) TIFFSetField(tiff, tag, tile);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_ADOBE_DEFLATE);
    Bytes pixels(tile * tile, 7);
    TIFFWriteTile(tiff, pixels.data(), 300 * tile, 200 * tile, 0, 0);
    TIFFClose(tiff);

    const Image image{FileReadDescriptor(specifierOf(testPath("a.tif")))};
    EXPECT_EQ(rowsOf(image.rep()->read({2, 2}, {300 * tile - 1, 200 * tile - 1})), (Rows{{0, 0}, {0, 7}}));
}

TEST_F(TiffReader, DamageDoesNoHarm) {
    const auto placed = [](TIFF* tiff) {
        setDoubles(tiff, GeoTiffTag::PixelScale, {2, 2, 0});
        setDoubles(tiff, GeoTiffTag::TiePoints, {0, 0, 0, 1000, 5000, 0});
        setGeoKeys(tiff, {{1024, 1}, {1025, 1}, {3076, 9001}});
    };
    for (TiffPage page :
         {TiffPage{.samples = 3, .photometric = rgb, .hasPlanes = true, .moreTags = placed},
          TiffPage{
              .samples = 3, .photometric = PHOTOMETRIC_YCBCR, .compression = COMPRESSION_JPEG, .tile = 16},
          TiffPage{.samples = 4, .photometric = PHOTOMETRIC_SEPARATED, .compression = COMPRESSION_LZW},
          TiffPage{.bits = 1, .compression = COMPRESSION_CCITTRLEW}}) {
        page.width = 18;
        page.height = 10;
        tiffFile(page);
        expectNoHarmFromDamage(bytesOf("a.tif"), CodecKind::Tiff, {.rounds = 300});
    }
}

} // namespace
} // namespace Pictor
