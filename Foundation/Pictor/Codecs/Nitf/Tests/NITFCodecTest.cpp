/*
 * Checks reading by building small NITF files in memory, writing them to disk and comparing the
 * decoded pixels with values worked out by hand or by a formula. Most tests go through
 * pictureOf(), which reads a whole frame as rows and notes whether damage was met; others open the
 * file themselves to reach tiles, regions, palettes or row iterators. JpegBlock, vqFile() and
 * jpeg2000Image() supply compressed data whose decoded values are known. The last test alters
 * valid files of each kind and expects no harm.
 */
#include "Pictor/Codecs/Jfif/JpegDecompressor.h"
#include "Pictor/Codecs/Jfif/Tests/FlatJpeg.h"
#include "Pictor/Codecs/Nitf/Tests/NITFFiles.h"
#include "Pictor/Codecs/Wavelet/Tests/Codestreams.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageRep.h"

#include <numeric>

namespace Pictor {
namespace {

// The entry of a mask table for a block that is not stored.
constexpr std::int64_t absent = 0xFFFFFFFF;

struct Picture {
    Rows rows;
    bool isDamaged = false;
};

// Reads all rows of a frame. The damage flag is taken last, since damage is met only while the
// rows are read.
Picture pictureOf(const Bytes& bytes, int frame = 0) {
    FileReadDescriptor file(fileOf("image.ntf", bytes));
    EXPECT_TRUE(frame == 0 || file.selectFrame(frame));
    Picture picture{rowsOf(file.createRowProvider())};
    // Cuts off the padding of the rows: 5 pixels of 1 bit keep (5 + 7) / 8 = 1 byte.
    for (Bytes& row : picture.rows)
        row.resize(std::size_t(file.size().width * file.dataModel()->bitsPerPixel() + 7) / 8);
    picture.isDamaged = file.hasMetDamage();
    return picture;
}

// A JPEG stream of a single color, which converts to bytes so that it can stand wherever the data
// of an image is built.
struct JpegBlock {
    Bytes pixel = {100}; // all have this value
    int side = 8;
    bool hasTables = true;

    operator Bytes() const {
        const J_COLOR_SPACE colors = pixel.size() == 3 ? JCS_RGB : JCS_GRAYSCALE;
        return flatJpeg({side, side}, colors, pixel, [&](jpeg_compress_struct& info) {
            // Stores RGB as it is; a conversion to YCbCr could round the values that the tests
            // compare.
            jpeg_set_colorspace(&info, info.in_color_space);
            JQUANT_TBL& table = *info.quant_tbl_ptrs[0];
            // A flat block of 100 has one coefficient, 8 * (100 - 128) = -224, which is stored as
            // -28 with nothing lost.
            table.quantval[0] = 8; // as in the default tables 1 to 4; it keeps a flat block exact
            // In the stream these two entries look like the start of an image.
            table.quantval[1] = 255;
            // Entries 1 and 8 are neighbors in the zigzag order in which a table is written, so
            // the bytes FF D8 follow each other in the stream. A search for the start of a block's
            // stream must not stop at them.
            table.quantval[8] = 216;
            jpeg_suppress_tables(&info, !hasTables);
        });
    }
};

// 260 x 4 pixels in two blocks, which only the location table finds.
// Row r of the kernel with code c is 16 r + c % 16, and the three next values.
NitfFile vqFile(const std::string& compression = "C40.75", int blockSide = 256) {
    // Each block has 64 x 64 codes of 12 bits, which is 6144 bytes. The first three bytes give the
    // first block the codes 0xABC and 1; its others are 0.
    Bytes codes(2 * 6144);
    std::ranges::copy(Bytes{0xAB, 0xC0, 0x01}, codes.begin());
    // The bytes 00 50 00 make the second block's first code 5.
    codes[6144 + 1] = 0x50;
    // Five blocks across, because 5 x 64 columns also cover the 260 when the block side is 64;
    // with a side of 256 the last three lie outside the picture and are absent.
    NitfFile file{.images = {{.columns = 260,
                              .rows = 4,
                              .compression = compression,
                              .across = 5,
                              .blockWidth = blockSide,
                              .blockHeight = blockSide,
                              .data = maskTable({0, 6144, absent, absent, absent}).zeros(4).add(codes)}},
                  .userData = tre("RPFHDR", padded("", 48))};
    // The user data already has its final length of 48 bytes, so the positions measured here still
    // hold after it is replaced below. The codes end at this position, and the location table
    // begins there.
    const auto end = std::int64_t(file.bytes().size());
    file.userData = tre("RPFHDR", padded("", 44) + textOf(FileBuilder().big<std::uint32_t>({end})));
    FileBuilder rest;
    // These 14 bytes and two records of 10 bytes each make 34, hence end + 34 for what record 132
    // points to. Record 140 points back to the first block's codes.
    rest.zeros(6).big<std::uint16_t>({2}).zeros(6);
    rest.big<std::uint16_t>({132}).big<std::uint32_t>({0, end + 34});
    rest.big<std::uint16_t>({140}).big<std::uint32_t>({0, end - 2 * 6144}).zeros(6);
    // Offsets of the four tables, counted from end + 34: 6 bytes and four entries of 14 bytes come
    // before the first, which makes 62. Each table has 4096 codes of 4 bytes, 16384 in all.
    for (int row = 0; row < 4; ++row) rest.zeros(10).big<std::uint32_t>({62 + row * 16384});
    for (int i = 0; i < 4 * 16384; ++i)
        rest.bytes.push_back(std::uint8_t(i / 16384 * 16 + i / 4 % 16 + i % 4));
    file.images[0].data = FileBuilder{file.images[0].data}.add(rest);
    return file;
}

using NITFCodec = CodecTest;

// Two blocks of 2 x 2 hold a picture of 3 x 2, whose samples are 0x<band><row><column>.
TEST_F(NITFCodec, ReadsEveryInterleaveAsRowsAndAsTiles) {
    // The letters name the axes from the slowest to the fastest: b is the band, k the block, y the
    // row and x the column within the block.
    const std::pair<char, std::string_view> orders[] = {
        {'S', "bkyx"}, {'B', "kbyx"}, {'P', "kyxb"}, {'R', "kybx"}};
    // Distinct for each position and never 0, so a sample that is misplaced or left out shows.
    // Band 2, row 1, column 3 gives 128 + 16 + 3 + 1 = 148.
    const auto sample = [](int band, int y, int x) { return std::uint8_t(band * 64 + y * 16 + x + 1); };
    Rows colors(2), greens(2);
    for (int i = 0; i < 6; ++i) {
        const int y = i / 3, x = i % 3;
        colors[y].insert(colors[y].end(), {sample(0, y, x), sample(1, y, x), sample(2, y, x), 255});
        greens[y].push_back(sample(1, y, x));
    }
    for (const auto& [interleave, order] : orders) {
        SCOPED_TRACE(interleave);
        Bytes data(24);
        for (int i = 0; i < 24; ++i) {
            std::map<char, int> at;
            // Splits the index into positions, the fastest axis first. For "kyxb", index 5 is band
            // 5 % 3 = 2, then column 1 % 2 = 1, row 0 and block 0.
            for (int rest = i, axis = 3; axis >= 0; --axis) {
                const int extent = order[axis] == 'b' ? 3 : 2;
                at[order[axis]] = rest % extent;
                rest /= extent;
            }
            // Block 1 begins at column 2, so its second column is column 3, which the picture of 3
            // columns does not show.
            data[i] = sample(at['b'], at['y'], 2 * at['k'] + at['x']);
        }
        NitfImage image{.representation = "RGB",
                        .bands = 3,
                        .interleave = interleave,
                        .across = 2,
                        .blockWidth = 2,
                        .data = data};
        EXPECT_EQ(pictureOf(fileWith(image)).rows, colors);

        // The samples are expected as they are stored: without JPEG, this representation leads to
        // no color conversion. The mask table has no entries, so the blocks lie one after the
        // other.
        image.representation = "YCbCr601";
        image.compression = "NM";
        image.data = maskTable({}).add(data);
        EXPECT_EQ(pictureOf(fileWith(image)).rows, colors);

        // Now each band is a frame of its own, and frame 1 is the green one.
        image.representation = "MULTI";
        EXPECT_EQ(pictureOf(fileWith(image), 1).rows, greens);
        FileReadDescriptor file(fileOf("tiles.ntf", fileWith(image)));
        file.selectFrame(2);
        Bytes tile(4);
        EXPECT_TRUE(file.tileReader()->readTile(0, 1, tile.data()));
        // The tile is delivered whole, with the column 3 that lies beyond the picture's edge.
        EXPECT_EQ(tile, (Bytes{sample(2, 0, 2), sample(2, 0, 3), sample(2, 1, 2), sample(2, 1, 3)}));
        // There are only two tiles across, so column 2 of the tiles does not exist.
        EXPECT_FALSE(file.tileReader()->readTile(0, 2, tile.data()));
    }
}

TEST_F(NITFCodec, ReadsEveryDepthAndFillsWhatIsMissing) {
    const Bytes eight = {1, 2, 3, 4, 5, 6, 7, 8};
    // In the first case the blocks hold the rows 101, 011 and 110, 011. The picture takes three
    // columns of the left block and two of the right one, which gives 10111 and 01101. In "masked"
    // the offsets 2, 0 and 1 pick the bytes 3, 1 and 2, and the absent block becomes 0. The pad
    // value 0x80 0x01 is big-endian like the samples, so it appears as 1, 0x80.
    const struct {
        const char* name;
        NitfImage image;
        Rows rows;
        int frame = 0;
        bool isDamaged = false;
    } cases[] = {
        {"1 bit, blocks on whole bytes",
         {.columns = 5, .across = 2, .blockWidth = 3, .bits = 1, .data = {0b101'011'00, 0b110'011'00}},
         {{0b10111'000}, {0b01101'000}}},
        {"1 bit, by pixels",
         {.bands = 2, .interleave = 'P', .bits = 1, .data = {0b01'10'01'00, 0b01'01'0000}},
         {{0b101'00000}, {0b011'00000}},
         1},
        {"12 bits",
         {.rows = 1, .across = 2, .blockWidth = 2, .bits = 12, .data = {0xAB, 0xCD, 0xEF, 0x12, 0x30, 0}},
         {rowOf<std::uint16_t>({0xABC, 0xDEF, 0x123})}},
        {"12 bits, signed",
         {.columns = 1, .valueType = "SI", .bits = 12, .data = {0xFF, 0xE7, 0xFF}},
         {rowOf<std::int16_t>({-2}), rowOf<std::int16_t>({2047})}},
        {"16 bits", {.columns = 2, .bits = 16, .data = eight}, {{2, 1, 4, 3}, {6, 5, 8, 7}}},
        {"32 bits",
         {.columns = 1, .valueType = "R", .bits = 32, .data = eight},
         {{4, 3, 2, 1}, {8, 7, 6, 5}}},
        {"64 bits", {.columns = 1, .rows = 1, .bits = 64, .data = eight}, {{8, 7, 6, 5, 4, 3, 2, 1}}},
        {"masked",
         {.columns = 2,
          .compression = "NM",
          .across = 2,
          .down = 2,
          .blockWidth = 1,
          .blockHeight = 1,
          .data = maskTable({2, 0, absent, 1}).add(eight)},
         {{3, 1}, {0, 2}}},
        {"masked, with a pad value",
         {.columns = 1,
          .compression = "NM",
          .bands = 2,
          .down = 2,
          .blockHeight = 1,
          .bits = 16,
          .data = maskTable({0, absent}, {0x80, 1}).add(eight)},
         {{4, 3}, {1, 0x80}},
         1},
        {"one band masked",
         {.columns = 1,
          .rows = 1,
          .representation = "RGB",
          .compression = "NM",
          .bands = 3,
          .interleave = 'S',
          .data = maskTable({1, absent, 0}, {9}).add(eight)},
         {{2, 9, 1, 255}}},
        {"data ends before the next segment", {.data = {1, 2, 3, 4}}, {{1, 2, 3}, {0, 0, 0}}, 0, true},
    };
    for (const auto& test : cases) {
        // The text segment follows the image's data. In the last case the second row has one of
        // its three bytes, and the bytes of the text must not complete it: the row is expected to
        // be 0, with damage reported.
        const Picture picture =
            pictureOf(NitfFile{.images = {test.image}, .texts = {"next"}}.bytes(), test.frame);
        EXPECT_EQ(picture.rows, test.rows) << test.name;
        EXPECT_EQ(picture.isDamaged, test.isDamaged) << test.name;
    }
}

// The last of its six blocks has 76 columns and 488 rows of the picture.
TEST_F(NITFCodec, KeepsWhatATileHasWhenItIsCutOff) {
    NitfImage image{
        .columns = 1100, .rows = 1000, .across = 3, .down = 2, .blockWidth = 512, .blockHeight = 512};
    image.data.resize(6 * 512 * 512);
    std::iota(image.data.begin(), image.data.end(), 0);
    // The larger file comes first, since data is only cut off here; growing it again would append
    // zeros. The last block has 512 - 488 = 24 rows below the picture, so losing 24 harms nothing,
    // while losing 200 takes 176 rows of the picture.
    for (const int missingRows : {24, 200}) {
        image.data.resize(std::size_t((6 * 512 - missingRows) * 512));
        const FileReadDescriptor file(fileOf("cut.ntf", fileWith(image)));
        // Reads through the image representation, then again through the row provider below; both
        // must keep the same rows of the block that is cut off.
        const Rows pixels = rowsOf(Image(file).rep()->read(file.size(), {0, 0}));
        EXPECT_EQ(file.hasMetDamage(), missingRows > 24);
        EXPECT_EQ(pixels, rowsOf(file.createRowProvider()));
    }
}

TEST_F(NITFCodec, ReadsTheMaskOfVersion20WithOrWithoutEntriesForEachBand) {
    // With one entry, the block begins at byte 1 and its second band one sample later, at byte 2.
    // With an entry for each band, the second one names byte 2 itself. Either way frame 1 is 7.
    for (FileBuilder mask : {maskTable({1}), maskTable({0, 2})}) {
        const NitfImage image{
            .columns = 1, .rows = 1, .compression = "NM", .bands = 2, .data = mask.add({5, 6, 7})};
        EXPECT_EQ(pictureOf(NitfFile{.images = {image}, .version = "NITF02.00"}.bytes(), 1).rows, Rows{{7}});
    }
}

TEST_F(NITFCodec, DescribesItsFrames) {
    const struct {
        NitfImage image;
        ModelKind kind;
        Bytes paletteStart = {};
        // Its default is computed from paletteStart, which therefore has to be declared before it.
        // The case that compares only the first colors gives its size itself.
        int paletteSize = int(paletteStart.size() / 3);
    } cases[] = {
        {{.bits = 1}, ModelKind::Bitonal, {0, 0, 0, 255, 255, 255}},
        {{.representation = "RGB/LUT"}, ModelKind::Gray},
        {{.representation = "RGB/LUT", .lookupTables = "300002\1\2\3\4\5\6"},
         ModelKind::Palette,
         {1, 3, 5, 2, 4, 6}},
        {{.representation = "RGB/LUT", .lookupTables = "200300" + padded("\1\2", 600)},
         ModelKind::Palette,
         {1, 1, 1, 2, 2, 2},
         256},
        {{.bits = 12}, ModelKind::Gray16i},
        {{.valueType = "R", .bits = 32}, ModelKind::Gray32f},
    };
    // The tables are stored one after the other, {1, 2}, {3, 4}, {5, 6}, while the palette has its
    // colors together: 1, 3, 5 and 2, 4, 6. Of two tables only the first counts, as gray, and its
    // 300 entries are limited to 256.
    for (const auto& test : cases) {
        const auto file = codecByKind(CodecKind::Nitf)->openRead(fileOf("image.ntf", fileWith(test.image)));
        const auto frame = file->frame(0);
        EXPECT_EQ(frame->modelKind(), test.kind);
        EXPECT_EQ(frame->paletteSize(), test.paletteSize);
        Bytes palette(test.paletteStart.size());
        frame->getPalette(int(palette.size() / 3), palette.data());
        EXPECT_EQ(palette, test.paletteStart);
        // One image with one band makes one frame.
        EXPECT_EQ(file->frame(1), nullptr);
    }
}

TEST_F(NITFCodec, ReadsARegionBeyondFourGigabytes) {
    constexpr int side = 1000, across = 70;
    // 70 x 70 blocks of 1,000,000 bytes are 4.9 billion, more than 32 bits can count.
    constexpr std::uint64_t blockBytes = side * side, dataBytes = blockBytes * across * across;
    // Only the headers are built; dataLength announces data that is not in memory.
    const Bytes header = fileWith({.columns = side * across,
                                   .rows = side * across,
                                   .across = across,
                                   .down = across,
                                   .blockWidth = side,
                                   .blockHeight = side,
                                   .data = {},
                                   .dataLength = dataBytes});
    const FileSpecifier path = fileOf("large.ntf", header);
    // Opened for reading and writing, which keeps the header. The data begins at header.size(),
    // and nearly all of it is skipped by seeking, not written.
    std::fstream stream(testPath("large.ntf"));
    stream.seekp(std::streamoff(header.size() + dataBytes - blockBytes - 1))
        .put(7); // the last but one block's end
    // The first two pixels of the last block's last row. The file ends right after them.
    stream.seekp(std::streamoff(header.size() + dataBytes - side)).put(8).put(9).flush();

    const FileReadDescriptor file(path);
    // Starts at column 68999 of row 69999, so the region takes one pixel of the last but one block
    // and two of the last.
    Rows rows = rowsOf(file.regionRowProvider({3, 1}, {side * (across - 1) - 1, side * across - 1}));
    rows.at(0).resize(3);
    EXPECT_EQ(rows, (Rows{{7, 8, 9}}));
    // The rest of the last row is missing from the file, but the region does not need it.
    EXPECT_FALSE(file.hasMetDamage());
}

TEST_F(NITFCodec, ReadsJpegBlocks) {
    const Bytes dark = JpegBlock{{50}}, light = JpegBlock{{200}}, color = JpegBlock{{10, 120, 230}};
    // Without tables of its own, this block depends on the default ones that the last digit of the
    // compression field selects.
    const Bytes bare = JpegBlock{.hasTables = false};
    const auto two = [](const Bytes& first, const Bytes& second) {
        return FileBuilder().add(first).add(second);
    };
    // The block of 100 is stored as -28. Read with a step of 8 it is 100 again; the 114 of the
    // other default tables is what a step of 4 gives, 128 - 28 * 4 / 8. Where one block cannot be
    // decoded it becomes 0, and the other is still expected.
    const struct {
        const char* name;
        NitfImage image;
        Bytes left, right; // the pixels of the two blocks
        bool isDamaged = false;
        int frame = 0;
    } cases[] = {
        {"gray", {.compression = "C300.5", .data = two(dark, light)}, {50}, {200}},
        {"default tables", {.compression = "C300.2", .data = two(bare, light)}, {100}, {200}},
        {"other default tables", {.compression = "C30005", .data = two(bare, light)}, {114}, {200}},
        {"no tables", {.compression = "C300.0", .data = two(bare, light)}, {0}, {200}, true},
        {"color in one band", {.compression = "C300.0", .data = two(color, light)}, {0}, {200}, true},
        {"wrong size",
         {.compression = "C300.0", .data = two(JpegBlock{.side = 16}, light)},
         {0},
         {200},
         true},
        {"a stream too few", {.compression = "C300.0", .data = dark}, {50}, {0}, true},
        {"masked",
         {.compression = "M300.0", .data = maskTable({absent, 0}).add({0xFF, 0xFF}).add(dark)},
         {0},
         {50}},
        {"no block mask",
         {.compression = "M300.0", .data = maskTable({}).add(two(dark, light))},
         {50},
         {200}},
        {"color",
         {.representation = "RGB",
          .compression = "C300.0",
          .bands = 3,
          .interleave = 'P',
          .data = two(color, color)},
         {10, 120, 230, 255},
         {10, 120, 230, 255}},
        {"a band of three",
         {.compression = "C300.0", .bands = 3, .interleave = 'P', .data = two(color, color)},
         {120},
         {120},
         false,
         1},
        {"planes",
         {.representation = "YCbCr601",
          .compression = "C300.0",
          .bands = 3,
          .interleave = 'S',
          .data = two(dark, light).add(two(light, light)).add(two(dark, dark))},
         {50, 200, 50, 255},
         {200, 200, 50, 255}},
    };
    for (auto test : cases) {
        test.image.columns = 9;
        test.image.across = 2;
        test.image.blockWidth = test.image.blockHeight = 8;
        FileBuilder row;
        // Nine columns: the left block fills eight, and the right one shows only its first.
        for (int x = 0; x < 9; ++x) row.add(x < 8 ? test.left : test.right);
        // A second image with a valid JPEG stream follows. When the first has a stream too few,
        // that one must not be taken for its missing block, which would give 200 instead of 0.
        const Picture picture =
            pictureOf(NitfFile{.images = {test.image, {.data = light}}}.bytes(), test.frame);
        EXPECT_EQ(picture.rows, Rows(2, row)) << test.name;
        EXPECT_EQ(picture.isDamaged, test.isDamaged) << test.name;
    }
}

TEST_F(NITFCodec, ReadsVectorQuantizedBlocks) {
    const Picture picture = pictureOf(vqFile().bytes());
    ASSERT_EQ(picture.rows.size(), 4u);
    const Bytes& row = picture.rows[2];
    // Row 2 of a kernel starts at 32 + code % 16: 0xABC gives 32 + 12 = 44, code 1 gives 33, and
    // code 0 gives 32.
    EXPECT_EQ(Bytes(row.begin(), row.begin() + 9), (Bytes{44, 45, 46, 47, 33, 34, 35, 36, 32}));
    // Column 255 is the last of the first block, from code 0; the four columns after it are the
    // second block's code 5, 32 + 5 = 37 and up.
    EXPECT_EQ(Bytes(row.begin() + 255, row.end()), (Bytes{35, 37, 38, 39, 40}));
    EXPECT_FALSE(picture.isDamaged);
    EXPECT_EQ(pictureOf(vqFile("M40.75").bytes()).rows, picture.rows);
    // Blocks with a side other than 256 are refused when the file is opened, not when it is read.
    EXPECT_EQ(testAs(CodecKind::Nitf, vqFile("C40.75", 64).bytes()), FileOfOtherFormat);
}

// The block grid has to repeat the tiles of the codestream: 3 x 32 covers the 70 columns and 2 x
// 32 the 50 rows.
NitfImage jpeg2000Image(int bands) {
    return {.columns = 70,
            .rows = 50,
            .representation = "RGB",
            .compression = "C8N001",
            .bands = bands,
            .across = 3,
            .down = 2,
            .blockWidth = 32,
            .blockHeight = 32,
            .data = TestCodestream{.components = bands, .tileSide = 32}.bytes()};
}

TEST_F(NITFCodec, ReadsRegionsOfJpeg2000OneAfterTheOther) {
    const auto file = codecByKind(CodecKind::Nitf)->openRead(fileOf("bands.ntf", fileWith(jpeg2000Image(2))));
    // With two bands there is no composite, so frame 1 is the second band.
    const auto frame = file->frame(1);
    const auto iterator = frame->createRowIterator();
    auto& rows = dynamic_cast<SubRegionRowIteratorInterface&>(*iterator);
    DataBuffer row(2);
    // The first region spans columns 31 and 32 and rows 31 to 33, and so touches four tiles. The
    // second lies within the first tile, so the same iterator has to go back.
    for (const int corner : {31, 3}) {
        rows.setRegionStart(corner, corner);
        rows.setRegionEnd(corner + 2, corner + 1);
        rows.begin();
        for (const int y : {corner, corner + 2}) { // one row is passed over, the others are read twice
            rows.copyRow(row);
            rows.copyRow(row);
            EXPECT_EQ(row.as<std::uint8_t>()[1], TestCodestream::pattern(1, corner + 1, y));
            // The first call after the last row already leaves the region; the second must do no
            // harm either.
            rows.nextRow();
            rows.nextRow();
        }
        EXPECT_FALSE(rows.isDamaged());
    }
}

TEST_F(NITFCodec, ReadsTheSamplesOfJpeg2000AsTheyAreStored) {
    using Code = TestCodestream;
    // Two entries of three colors, and a mapping of component 0 to three channels through them. If
    // the palette were applied, the gray samples would come out as colors.
    const std::string palette = Code::box("pclr", {0, 2, 3, 7, 7, 7, 1, 2, 3, 40, 50, 60}) +
                                Code::box("cmap", {0, 0, 1, 0, 0, 0, 1, 1, 0, 0, 1, 2});
    const struct {
        const char* name;
        int bands;
        Bytes data;
    } cases[] = {
        {"reduced gray", 1, Code{.width = 281, .height = 202, .offset = 5, .step = 4}.bytes()},
        {"reduced color", 3,
         Code{.width = 280, .height = 200, .components = 3, .tileSide = 64, .step = 4}.bytes()},
        {"palette that is not NITF's", 1, Code().inJp2(palette)},
    };
    for (const auto& [name, bands, data] : cases) {
        NitfImage image = jpeg2000Image(bands);
        // The plain codestream gives the rows to compare with. The reduced ones hold one sample
        // for each 4 x 4 positions, so that 280 x 200 again makes 70 x 50.
        const Rows expected = pictureOf(fileWith(image)).rows;
        image.data = data;
        EXPECT_EQ(pictureOf(fileWith(image)).rows, expected) << name;
    }
}

TEST_F(NITFCodec, ClipsTheEdgeTilesOfJpeg2000) {
    const FileReadDescriptor file(fileOf("color.ntf", fileWith(jpeg2000Image(3))));
    // Filled with 1, so that bytes the reader does not write would show.
    Bytes tile(32 * 32 * 4, 1);
    ASSERT_TRUE(file.tileReader()->readTile(1, 2, tile.data()));
    // The tile begins at column 64 and row 32, so the picture's last pixel, column 69 of row 49,
    // is its column 5 of row 17. The pixel after it lies outside the picture and is expected to be
    // opaque black.
    const auto last = tile.begin() + (17 * 32 + 5) * 4;
    const auto sample = [](int band) { return TestCodestream::pattern(band, 69, 49); };
    EXPECT_THAT(Bytes(last, last + 8),
                testing::ElementsAre(sample(0), sample(1), sample(2), 255, 0, 0, 0, 255));
}

TEST_F(NITFCodec, RefusesACodestreamOfAnotherImage) {
    // The copies are made before the changes below, so each image disagrees with its codestream of
    // 70 x 50 and one band in its own way: the width, the bands or the height.
    NitfImage wider = jpeg2000Image(1), deeper = wider, smaller = wider;
    wider.columns = 71;
    deeper.bands = 2;
    smaller.down = 1;
    smaller.rows = 20;
    EXPECT_EQ(testAs(CodecKind::Nitf, NitfFile{.images = {wider, deeper, smaller}}.bytes()),
              FileOfOtherFormat);
}

TEST_F(NITFCodec, SurvivesDamage) {
    Bytes samples(200);
    std::iota(samples.begin(), samples.end(), 0);
    // A stored block takes 4 x 4 x 3 = 48 bytes, hence the offsets 0, 48 and 96; the second block
    // is absent and has the pad value 9.
    const NitfImage color{.columns = 7,
                          .rows = 5,
                          .representation = "RGB",
                          .coordinates = "U" + padded("", 45) + "33UXP0500444993",
                          .compression = "NM",
                          .bands = 3,
                          .interleave = 'R',
                          .across = 2,
                          .down = 2,
                          .blockWidth = 4,
                          .blockHeight = 4,
                          .data = maskTable({0, absent, 48, 96}, {9}).add(samples)};
    const NitfImage bits{.columns = 19,
                         .rows = 5,
                         .lookupTables = "100002\xFF\x01",
                         .across = 4,
                         .blockWidth = 5,
                         .bits = 1,
                         .data = samples};
    // Two bands of 12 bits by pixels put 24 bits between the samples of a band, and those of the
    // second begin in the middle of a byte.
    const NitfImage deep{
        .bands = 2, .interleave = 'P', .bits = 12, .extendedData = linearRpc(), .data = samples};
    // The second block has no tables of its own and needs the default ones that the compression
    // field names.
    const NitfImage jpeg{.columns = 12,
                         .rows = 8,
                         .compression = "C300.1",
                         .across = 2,
                         .blockWidth = 8,
                         .data = FileBuilder().add(JpegBlock()).add(JpegBlock{.hasTables = false})};
    // Each call damages a valid file, and together they cover uncompressed, JPEG, vector-quantized
    // and JPEG 2000 data, with masks, texts, lookup tables and extensions among the headers.
    expectNoHarmFromDamage(NitfFile{.images = {color, bits}, .texts = {"Note"}}.bytes(), CodecKind::Nitf);
    expectNoHarmFromDamage(NitfFile{.images = {jpeg, deep}, .version = "NITF02.00"}.bytes(), CodecKind::Nitf);
    expectNoHarmFromDamage(vqFile().bytes(), CodecKind::Nitf, {.rounds = 100});
    expectNoHarmFromDamage(fileWith(jpeg2000Image(3)), CodecKind::Nitf, {.rounds = 100});
}

} // namespace
} // namespace Pictor
