/*
 * Builds small pictures byte by byte and checks the rows, palettes and test results that the codec
 * gives for them. The helpers bitmap, indexed and direct each make one raster opcode with its
 * data, and pictureOf puts such operations between a version 2 header and the end opcode. The
 * cases cover the kinds of rasters, both versions, refused files and damaged ones; the arithmetic
 * of the transfer modes is tested without a file.
 */
#include "Pictor/Codecs/Pict/PictDrawing.h"
#include "Pictor/Codecs/Tests/FileBuilder.h"
#include "Pictor/Pixels/ColorModels.h"

namespace Pictor {
namespace {

using Word = std::uint16_t;

// Every picture here has one row of two pixels.
const Bytes area = FileBuilder().big<Word>({0, 0, 1, 2});

Bytes words(std::initializer_list<std::int64_t> values) { return FileBuilder().big<Word>(values); }

// A comment at its end makes the file long enough.
Bytes pictureOf(const std::vector<Bytes>& operations) {
    // The file has 1060 bytes without operations, just above the 1024 that the header check
    // demands; 506 of them are the comment. The stated size is 0, which version 2 does not check.
    // Opcode 0xC00 takes the 24 zeros as its data.
    FileBuilder file;
    file.zeros(514).add(area).big<Word>({0x11, 0x2FF, 0xC00}).zeros(24);
    for (const Bytes& operation : operations) file.add(operation).zeros(operation.size() % 2);
    return file.big<Word>({0xA1, 0, 500}).zeros(500).big<Word>({0xFF});
}

// Row bytes of 2 are below 8, so the row is stored without packing. The two highest bits are the
// pixels: 0x40 is white, then black.
Bytes bitmap(std::uint8_t bits, int mode = 0, const Bytes& destination = area) {
    return FileBuilder()
        .big<Word>({0x90, 2})
        .add(area)
        .add(area)
        .add(destination)
        .big<Word>({mode})
        .add({bits, 0});
}

Bytes indexed(const Bytes& row, int colorIndex = 1) {
    FileBuilder map;
    // Row bytes of 8 with the pixel map flag are the fewest that are packed, so a row holds 8
    // indexes of which two show. The last 16 zeros take in the seed of the color table.
    map.big<Word>({0x98, 0x8008}).add(area).zeros(16).big<Word>({0, 8, 1, 8}).zeros(16);
    map.big<Word>({0, 1, colorIndex, 0x1100, 0x2200, 0x3300, 0, 0, 0, 0});
    return map.add(area).add(area).zeros(2).add(row);
}

// A width of two gives 4 bytes at 16 bits, stored unpacked, and 8 at 32 bits, which are packed.
Bytes direct(int pixelSize, int components, const Bytes& row) {
    FileBuilder map;
    map.big<Word>({0x9A}).zeros(6).add(area).zeros(18).big<Word>({pixelSize, components}).zeros(14);
    return map.add(area).add(area).zeros(2).add(row);
}

// Four bytes follow the length: one literal 1, then 257 - 0xFA = 7 times 5, together the 8 bytes
// of the row.
const Bytes indexedRow = {4, 0, 1, 0xFA, 5};

using PictCodec = CodecTest;

TEST_F(PictCodec, DrawsEachKindOfRaster) {
    const Bytes colored = {1, 3, 5, 255, 2, 4, 6, 255};
    // The skipped opcodes of the first case carry 0xFF as data, so a wrong length would take it
    // for the end opcode. In the last three cases four bytes per pixel show that the picture
    // became RGB.
    const struct {
        const char* name;
        std::vector<Bytes> operations;
        Bytes row;
    } cases[] = {
        {"bitmap behind other opcodes",
         {words({0x280, 0xFF, 0xFF, 0x8055, 0xA100, 0, 2, 0xFF}), bitmap(0x40)},
         {0, 1}},
        {"indices", {indexed(indexedRow)}, {1, 5}},
        {"indices, wide length", {indexed({0, 4, 0, 1, 0xFA, 5})}, {1, 5}},
        {"16 bits", {direct(16, 3, {0x7C, 0, 0, 0x21})}, {248, 0, 0, 255, 0, 8, 8, 255}},
        {"three planes", {direct(32, 3, {7, 5, 1, 2, 3, 4, 5, 6})}, colored},
        {"four planes, wide length", {direct(32, 4, {0, 9, 0xFF, 0, 5, 1, 2, 3, 4, 5, 6})}, colored},
        {"index beyond the palette, dithered or",
         {indexed(indexedRow), bitmap(0, 64 + 1)},
         {0x11, 0x22, 0x33, 255, 0, 0, 0, 255}},
        {"a copy hides what it covers",
         {bitmap(0x80), bitmap(0x80, 1), indexed(indexedRow)},
         {0x11, 0x22, 0x33, 255, 0, 0, 0, 255}},
        {"one bitmap that is no copy", {bitmap(0x80, 36)}, {0, 0, 0, 255, 255, 255, 255, 255}},
    };
    for (const auto& test : cases) {
        const FileReadDescriptor file(fileOf("drawing.pct", pictureOf(test.operations)));
        EXPECT_EQ(rowsOf(file.createRowProvider()), Rows{test.row}) << test.name;
    }
}

TEST_F(PictCodec, Version1HasOpcodesOfOneByteAndASizeThatFitsTheFile) {
    const auto sized = [](int size) -> Bytes {
        const Bytes operation = bitmap(0x80);
        FileBuilder file;
        // Opcodes of version 1 have one byte, so the leading zero of the bitmap's opcode is
        // dropped. The operation then has an odd length and gets no padding.
        file.zeros(512).big<Word>({size}).add(area).add({0x11, 1}).add(
            {operation.begin() + 1, operation.end()});
        return file.zeros(500).add({0xFF});
    };
    const int size = int(sized(0).size()) - 512;
    EXPECT_EQ(rowsOf(FileReadDescriptor(fileOf("old.pct", sized(size))).createRowProvider()), (Rows{{1, 0}}));
    // One byte more than the file holds makes the difference -1, which is 65535 in 16 bits and no
    // longer below 512.
    EXPECT_EQ(testAs(CodecKind::Pict, sized(size + 1)), FileOfOtherFormat);
}

TEST_F(PictCodec, LeavesFilesThatBeginLikeAnotherFormat) {
    Bytes file = pictureOf({bitmap(0x40)});
    EXPECT_EQ(testAs(CodecKind::Pict, file), FileReadable);
    // The signature lies within the 512 bytes before the picture, so the picture itself is
    // unchanged and the signature alone decides.
    std::ranges::copy("\x89PNG\r\n\x1A\n", file.begin());
    EXPECT_EQ(testAs(CodecKind::Pict, file), FileOfOtherFormat);
}

TEST_F(PictCodec, ThePaletteCoversEveryIndex) {
    const FileReadDescriptor file(fileOf("drawing.pct", pictureOf({indexed(indexedRow)})));
    const auto& palette = dynamic_cast<const RgbPaletteModel&>(*file.dataModel());
    EXPECT_EQ(palette.entry(1), 0xFF332211);
    // The table has two colors, yet the pixels use index 5, so the palette was extended with
    // black.
    EXPECT_EQ(palette.entry(5), 0xFF000000);
}

TEST_F(PictCodec, RefusesWhatItCannotDraw) {
    // With a width of 2, flag 0x81 unpacks to 128 bytes, over the limit of 8 + 8, while flag 0
    // gives one index where two are needed. A raster read before the damage does not save the
    // picture.
    const std::pair<const char*, std::vector<Bytes>> cases[] = {
        {"vectors only", {words({0x30, 0, 0, 1, 1})}},
        {"region of size 0", {words({1, 0}), bitmap(0)}},
        {"length past the end", {bitmap(0), words({0xD0, 0xFFFF, 0xFFFA})}},
        {"narrowed", {bitmap(0, 0, words({0, 0, 1, 1}))}},
        {"color outside its table", {indexed(indexedRow, /*colorIndex=*/2)}},
        {"row too long", {indexed({2, 0x81, 0})}},
        {"row too short", {indexed({2, 0, 0})}},
    };
    for (const auto& [name, operations] : cases) {
        EXPECT_EQ(testAs(CodecKind::Pict, pictureOf(operations)), FileEncodingUnsupported) << name;
        EXPECT_FALSE(readsAnImage(pictureOf(operations), CodecKind::Pict)) << name;
    }
}

TEST(QuickDrawModes, ArithmeticIsPinnedOrWraps) {
    // Destination channels of 0xE000 and 0x1000 reach both edges: AddOver wraps 0x10000 to 0 and
    // SubOver wraps -0x2000 to 0xE000, while AddPin and SubPin stop at 0x8000.
    const std::pair<TransferMode, PictColor> cases[] = {
        {TransferMode::Blend, {0x8000, 0x2000, 0}},   {TransferMode::AddPin, {0x8000, 0x4000, 0}},
        {TransferMode::AddOver, {0, 0x4000, 0}},      {TransferMode::SubPin, {0xC000, 0x8000, 0x8000}},
        {TransferMode::SubOver, {0xC000, 0xE000, 0}}, {TransferMode::AddMax, {0xE000, 0x3000, 0}},
        {TransferMode::AdMin, {0x2000, 0x1000, 0}},   {TransferMode::SrcXor, {0x3FFF, 0xDFFF, 0xFFFF}},
    };
    for (const auto& [mode, expected] : cases)
        EXPECT_EQ(
            combineQuickDrawPixel({mode, {0x8000, 0x8000, 0x8000}}, {0x2000, 0x3000, 0}, {0xE000, 0x1000, 0}),
            expected)
            << int(mode);
}

TEST_F(PictCodec, DamageDoesNoHarm) {
    expectNoHarmFromDamage(pictureOf({indexed(indexedRow)}), CodecKind::Pict, {.rounds = 2000});
    // These operations reach the code that the first picture does not: unpacked rows, 16-bit
    // pixels, planes and several records drawn over each other.
    expectNoHarmFromDamage(pictureOf({bitmap(1), direct(16, 3, {1, 2, 3, 4}), direct(32, 3, {2, 0xFB, 1})}),
                           CodecKind::Pict, {.rounds = 2000});
}

} // namespace
} // namespace Pictor
