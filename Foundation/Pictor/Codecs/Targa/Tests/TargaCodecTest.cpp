/*
 * Tests reading and writing of Targa images with small files whose bytes are spelled out here.
 * TargaFile turns a few fields into header, id, data and, if asked, a footer; fileOf puts them on
 * disk, FileReadDescriptor opens them, and rowsOf collects the rows in stored order, before any
 * orientation is applied. The write tests go the other way round: PictureToSave saves rows, and
 * the result is opened again and compared. The fixture registers the codecs first, since
 * codecByKind has none to give before that.
 */
#include "Pictor/Codecs/Targa/TargaCodec.h"

#include "Pictor/Codecs/Targa/TargaProperties.h"
#include "Pictor/Codecs/Tests/Saving.h"
#include "Pictor/Pixels/ColorModels.h"

namespace Pictor {
namespace {

enum ImageType : std::uint8_t {
    Mapped = 1,
    Color = 2,
    Gray = 3,
    MappedRuns = 9,
    ColorRuns = 10,
    GrayRuns = 11
};

// Left at its defaults this is a gray image of one pixel. A case overrides only the fields it is
// about, in the order of their declaration, as designated initializers demand.
struct TargaFile {
    operator Bytes() const {
        Bytes file = {
            2, mapLength > 0, type, 0, 0, std::uint8_t(mapLength), std::uint8_t(mapLength >> 8), entryBits};
        // The id of two letters, announced by the leading 2 of the header, shifts everything after
        // it, so a reader that fails to skip it gets wrong colors.
        file.insert(file.end(), {0, 0, 0, 0, width, 0, height, 0, bits, descriptor, 'i', 'd'});
        file.insert(file.end(), data.begin(), data.end());
        // The length is given because the text starts with zeros; 26 also takes in the zero that
        // ends the literal: 8 + 17 + 1.
        const Bytes footer = bytesOfText({"\0\0\0\0\0\0\0\0TRUEVISION-XFILE.", 26});
        if (hasFooter) file.insert(file.end(), footer.begin(), footer.end());
        return file;
    }

    std::uint8_t type = Gray;
    // Wider than a byte, so that a map can have 256 entries, stored as 0 and 1, or too many.
    int mapLength = 0;
    std::uint8_t entryBits = 0;
    std::uint8_t width = 1, height = 1;
    std::uint8_t bits = 8;
    std::uint8_t descriptor = 0;
    Bytes data = Bytes(8); // the color map, then the rows
    bool hasFooter = false;
};

using TargaCodec = CodecTest;

// The file holds blue first, the rows red first. 0x20, 0x7C is 0x7C20: red 31 becomes 255, green 1
// becomes 8. A packet byte with the top bit set is a run, and its low seven bits hold the count
// less one: 0x82 repeats a pixel three times, here one in the first row and two in the second,
// while 2 announces three separate pixels.
TEST_F(TargaCodec, ReadsEveryDepthAlsoWithPacketsThatCrossRows) {
    const struct {
        const char* name;
        TargaFile file;
        Rows rows;
        std::uint32_t bitsUsed;
        bool isDamaged = false;
    } cases[] = {
        {"15 bits", {.type = Color, .bits = 15, .data = {0x20, 0x7C}}, {{255, 8, 0, 255}}, 24},
        {"24 bits", {.type = Color, .bits = 24, .data = {1, 2, 3}}, {{3, 2, 1, 255}}, 24},
        {"32 bits", {.type = Color, .bits = 32, .data = {1, 2, 3, 4}}, {{3, 2, 1, 4}}, 32},
        {"a run of 16 bits",
         {.type = ColorRuns, .height = 2, .bits = 16, .data = {0x81, 0x1F, 0}},
         {{0, 0, 255, 255}, {0, 0, 255, 255}},
         24},
        {"a run of 24 bits",
         {.type = ColorRuns, .width = 2, .height = 2, .bits = 24, .data = {0, 1, 2, 3, 0x82, 4, 5, 6}},
         {{3, 2, 1, 255, 6, 5, 4, 255}, {6, 5, 4, 255, 6, 5, 4, 255}},
         24},
        {"raw packet",
         {.type = GrayRuns, .width = 2, .height = 2, .data = {0x80, 9, 2, 1, 2, 3}},
         {{9, 1}, {2, 3}},
         8},
        {"cut off", {.type = GrayRuns, .width = 2, .height = 2, .data = {3, 7}}, {{7, 0}, {0, 0}}, 8, true},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        const FileReadDescriptor file(fileOf("picture.bin", test.file));
        EXPECT_EQ(rowsOf(file.createRowProvider()), test.rows);
        EXPECT_EQ(file.dataModel()->bitsUsed(), test.bitsUsed);
        // Asked after the rows have been read: in the cut file the header is whole, and only the
        // packet of four pixels lacks three of them, which stay 0.
        EXPECT_EQ(file.hasMetDamage(), test.isDamaged);
    }
}

// Rounding 15 bits down to one byte would end the map after 256 bytes, and both the last entry and
// the pixel would be read from the zeros.
TEST_F(TargaCodec, AMapEntryOf15BitsTakesTwoBytes) {
    Bytes data(2 * 255);
    data.insert(data.end(), {0x00, 0x7C, /* the pixel: */ 255});
    const FileReadDescriptor file(fileOf(
        "map.tga",
        TargaFile{.type = Mapped, .mapLength = 256, .entryBits = 15, .data = data, .hasFooter = true}));
    EXPECT_EQ(dynamic_cast<const RgbPaletteModel&>(*file.dataModel()).entry(255), 0xFF0000FF);
    EXPECT_EQ(rowsOf(file.createRowProvider()), Rows{{255}});
}

TEST_F(TargaCodec, TheDescriptorGivesTheOrientation) {
    using enum Orientation;
    // The descriptor lives outside the loop's body and so keeps its value: 0, 0x10, 0x20, 0x30.
    // Bit 4 means from the right, bit 5 from the top.
    for (std::uint8_t descriptor = 0;
         const Orientation expected : {BottomLeft, BottomRight, TopLeft, TopRight}) {
        EXPECT_EQ(FileReadDescriptor(fileOf("a.tga", TargaFile{.descriptor = descriptor})).orientation(),
                  expected);
        descriptor += 0x10;
    }
}

// With a footer the file is known to be Targa, so a bad depth or width changes from another format
// to an unsupported encoding.
TEST_F(TargaCodec, WhatTheTestRefusesDoesNotOpen) {
    const struct {
        const char* name;
        TargaFile file;
        FileTest test;
    } cases[] = {
        {"gray of 32 bits", {.bits = 32}, FileOfOtherFormat},
        {"the same with a footer", {.bits = 32, .hasFooter = true}, FileEncodingUnsupported},
        {"color of 8 bits", {.type = Color, .hasFooter = true}, FileEncodingUnsupported},
        {"no width", {.width = 0}, FileOfOtherFormat},
        {"no width, with a footer", {.width = 0, .hasFooter = true}, FileEncodingUnsupported},
        {"no map", {.type = Mapped, .entryBits = 24}, FileEncodingUnsupported},
        {"map too long", {.type = Mapped, .mapLength = 300, .entryBits = 24}, FileEncodingUnsupported},
        {"interleaved", {.descriptor = 0x40}, FileEncodingUnsupported},
    };
    const ImageFormatCodec& codec = *codecByKind(CodecKind::Targa);
    for (const auto& test : cases) {
        EXPECT_EQ(codec.testFile(fileOf("tested.tga", test.file), nullptr), test.test) << test.name;
        // Here the codec is named and its test does not decide, so opening or reading must refuse
        // by itself.
        EXPECT_FALSE(readsAnImage(test.file, CodecKind::Targa)) << test.name;
    }
}

// The same pixels are saved twice: without the transparency they take three bytes each and read
// back with alpha 255, with it they take four and keep 4 and 0. The palette of three colors is
// stored as 256 entries of three bytes, 768 in all.
TEST_F(TargaCodec, WhatIsWrittenReadsTheSameFromTheBottomUp) {
    const std::uint32_t colors[] = {0xFF00FF00, 0xFF0000FF, 0xFF123456};
    const RgbPaletteModel palette(3, colors);
    const RgbModel rgba(32);
    const RgbGrayModel gray;
    const Rows clear = {{1, 2, 3, 4}, {5, 6, 7, 0}};
    const struct {
        PictureToSave picture;
        Rows stored;
        std::size_t bytesBeforeFooter;
        bool setsTransparency = false;
    } cases[] = {
        {{rgba, 1, clear}, {{5, 6, 7, 255}, {1, 2, 3, 255}}, 18 + 6},
        {{rgba, 1, clear}, {clear[1], clear[0]}, 18 + 8 + 495, true},
        {{gray, 2, {{1, 2}, {3, 4}}}, {{3, 4}, {1, 2}}, 18 + 4},
        {{palette, 2, {{0, 1}, {2, 0}}}, {{2, 0}, {0, 1}}, 18 + 768 + 4},
    };
    for (const auto& test : cases) {
        const Bytes bytes = test.picture.savedAs(CodecKind::Targa, [&](FileWriteDescriptor& writer) {
            // The property is set only where the case asks for it, and then it has to be accepted.
            EXPECT_EQ(test.setsTransparency && writer.setProperty(TargaTransparency()),
                      test.setsTransparency);
        });
        EXPECT_EQ(bytes.size(), test.bytesBeforeFooter + 74);
        const FileReadDescriptor file(fileOf("written.tga", bytes));
        EXPECT_EQ(file.orientation(), Orientation::BottomLeft);
        EXPECT_EQ(file.dataModel()->kind(), test.picture.model.kind());
        EXPECT_EQ(rowsOf(file.createRowProvider()), test.stored);
        if (const auto* const read = dynamic_cast<const RgbPaletteModel*>(file.dataModel())) {
            EXPECT_EQ(read->entry(2), colors[2]);
        }
    }
}

TEST_F(TargaCodec, AFullDiskFailsTheSave) {
    PictureToSave{RgbGrayModel(), 300, Rows(60, Bytes(300))}.expectFailureOnFullDisk(CodecKind::Targa);
}

TEST_F(TargaCodec, DamageDoesNoHarm) {
    // A run of five pixels crosses from the first row into the second, and four separate ones fill
    // up the nine.
    expectNoHarmFromDamage(TargaFile{.type = MappedRuns,
                                     .mapLength = 2,
                                     .entryBits = 24,
                                     .width = 3,
                                     .height = 3,
                                     .data = {1, 2, 3, 4, 5, 6, 0x84, 1, 3, 0, 1, 0, 1},
                                     .hasFooter = true},
                           CodecKind::Targa);
    expectNoHarmFromDamage(PictureToSave{RgbModel(24), 3, Rows(4, Bytes(12, 7))}.savedAs(CodecKind::Targa),
                           CodecKind::Targa);
}

} // namespace
} // namespace Pictor
