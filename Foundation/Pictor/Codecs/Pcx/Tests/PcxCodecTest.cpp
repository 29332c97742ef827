/*
 * Checks reading and writing of PCX with small files built in memory. For the reading tests
 * PcxFile turns a few named fields into the bytes of a file; for the writing tests PictureToSave
 * sends pictures through the codec. Expected pixels and bytes are spelled out by hand, apart from
 * the round trip, which compares with its own input, and the damage test, which only asks that
 * decoding does no harm.
 */
#include "Pictor/Codecs/Pcx/PcxCodec.h"

#include "Pictor/Codecs/Pcx/PcxDensityProperty.h"
#include "Pictor/Codecs/Tests/Saving.h"
#include "Pictor/Pixels/ColorModels.h"

namespace Pictor {
namespace {

using namespace Pcx;

struct PcxFile {
    // The first column is 5 and the first row 7, so reading the last column as a width would fail:
    // width 3 stores 7, and 7 - 5 + 1 = 3. Only low bytes are set, which limits the width to 251
    // and the height to 249.
    operator Bytes() const {
        Bytes file = {
            10, version, isEncoded, bits, 5, 0, 7, 0, std::uint8_t(4 + width), 0, std::uint8_t(6 + height)};
        file.resize(headerBytes);
        std::ranges::copy(colors, &file[Field::Colors]);
        file[Field::Planes] = planes;
        file[Field::LineBytes] = lineBytes;
        file[Field::PaletteKind] = paletteKind;
        file.insert(file.end(), data.begin(), data.end());
        return file;
    }

    // Version 3 has no trailer. With the header colors left black, an 8-bit file is a palette
    // image, so its rows come out as the bare indexes.
    std::uint8_t version = 3;
    bool isEncoded = true;
    std::uint8_t planes = 1, bits = 8;
    int width = 1, height = 1;
    std::uint8_t lineBytes = 1;
    std::uint8_t paletteKind = 1;
    Bytes colors = {};
    Bytes data = {0};
};

using PcxCodec = CodecTest;

// The gray cases check the spread of levels: planes 0xA0 and 0x60 hold the indexes 1, 2 and 3,
// which become 85, 170 and 255. In the last two cases the missing pixels are expected as zeros,
// together with the damage flag.
TEST_F(PcxCodec, ReadsEachLayout) {
    const struct {
        const char* name;
        PcxFile file;
        Rows rows;
        bool isDamaged = false;
    } cases[] = {
        {"padding as a run",
         {.height = 2, .lineBytes = 2, .data = {1, 0xC1, 0xFF, 2, 0xC1, 0xFF}},
         {{1}, {2}}},
        {"a run over three lines",
         {.width = 2, .height = 3, .lineBytes = 2, .data = {1, 0xC4, 7, 2}},
         {{1, 7}, {7, 7}, {7, 2}}},
        {"not encoded",
         {.isEncoded = false, .height = 2, .lineBytes = 2, .data = {0xC5, 0, 9, 0}},
         {{0xC5}, {9}}},
        {"4 bits", {.bits = 4, .width = 3, .lineBytes = 2, .data = {0x1F, 0x20}}, {{1, 15, 2}}},
        {"4 bits of gray", {.bits = 4, .width = 2, .paletteKind = grayPalette, .data = {0x1F}}, {{17, 255}}},
        {"4 planes", {.planes = 4, .bits = 1, .width = 3, .data = {0x80, 0x40, 0x20, 0xA0}}, {{9, 2, 12}}},
        {"2 planes of gray",
         {.planes = 2, .bits = 1, .width = 3, .paletteKind = grayPalette, .data = {0xA0, 0x60}},
         {{85, 170, 255}}},
        {"true color",
         {.planes = 3, .width = 2, .lineBytes = 2, .data = {1, 0xC2, 2, 3, 4, 5}},
         {{1, 2, 4, 255, 2, 3, 5, 255}}},
        {"lines too short",
         {.planes = 3, .width = 2, .data = {1, 2, 3}},
         {{1, 2, 3, 255, 0, 0, 0, 255}},
         true},
        {"cut off", {.width = 2, .height = 2, .lineBytes = 2, .data = {1, 0xC5}}, {{1, 0}, {0, 0}}, true},
    };
    for (const auto& test : cases) {
        const FileReadDescriptor file(fileOf("picture.pcx", test.file));
        EXPECT_EQ(rowsOf(file.createRowProvider()), test.rows) << test.name;
        // Asked after the rows are read, because decoding is what notices the flaws.
        EXPECT_EQ(file.hasMetDamage(), test.isDamaged) << test.name;
    }
}

// Whatever order the file uses, the model lists white and then black, and the bits must follow.
// With black first 0x80 becomes 0x7F, of which 4 pixels leave 0x70; with white first it stays.
TEST_F(PcxCodec, ABitonalPictureIsNoNegative) {
    const struct {
        Bytes colors;
        std::uint8_t row;
    } cases[] = {{{}, 0x70}, {{0, 0, 0, 255, 255, 255}, 0x70}, {{255, 255, 255, 0, 0, 0}, 0x80}};
    for (const auto& test : cases) {
        const FileReadDescriptor file(
            fileOf("bits.pcx", PcxFile{.bits = 1, .width = 4, .colors = test.colors, .data = {0x80}}));
        std::uint32_t colors[2];
        dynamic_cast<const BitonalModel&>(*file.dataModel()).getColours(2, colors);
        EXPECT_THAT(colors, testing::ElementsAre(0xFFFFFFFF, 0xFF000000));
        EXPECT_EQ(rowsOf(file.createRowProvider()), Rows{{test.row}});
    }
}

// Each case is tried twice because testing stops at signature and depth: a negative width still
// passes there and is refused only on opening.
TEST_F(PcxCodec, RefusesWhatItCannotDecode) {
    const struct {
        const char* name;
        PcxFile file;
        FileTest test;
    } cases[] = {
        {"version 4", {.version = 4}, FileOfOtherFormat},
        {"2 bits", {.bits = 2}, FileEncodingUnsupported},
        {"24 bits in one plane", {.bits = 24}, FileEncodingUnsupported},
        {"2 planes of 4 bits", {.planes = 2, .bits = 4}, FileEncodingUnsupported},
        {"negative width", {.width = -2}, FileReadable},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(codecByKind(CodecKind::Pcx)->testFile(fileOf("a.pcx", test.file), nullptr), test.test)
            << test.name;
        EXPECT_FALSE(readsAnImage(test.file, CodecKind::Pcx)) << test.name;
    }
}

// The 64 fives need a full run and a lone byte, 200 a run of 1, and the pair of ones a run of 2.
// Cutting 128 and 768 bytes off leaves the marker as the last byte.
TEST_F(PcxCodec, RunsEndAt63BytesAndHighBytesBecomeRuns) {
    Bytes row(64, 5);
    row.insert(row.end(), {200, 1, 1, 2});
    const Bytes file = PictureToSave{RgbGrayModel(), 68, {row}}.savedAs(CodecKind::Pcx);
    EXPECT_EQ(Bytes(file.begin() + 128, file.end() - 768),
              (Bytes{255, 5, 5, 193, 200, 194, 1, 2, trailerMarker}));
}

TEST_F(PcxCodec, WhatIsWrittenReadsTheSame) {
    std::array<std::uint32_t, 256> colors;
    // Colors that fall from white are no gray ramp, so the file has to come back as a palette
    // image.
    for (std::uint32_t i = 0; i < colors.size(); ++i) colors[i] = 0xFFFFFFFF - 0x010305 * i;
    const RgbPaletteModel palette(256, colors.data());
    const BitonalModel bitonal(2, std::array{0xFFFFFFFF, 0xFF000000}.data());
    const RgbGrayModel gray;
    const PictureToSave pictures[] = {{palette, 3, {{0, 255, 255}, {192, 1, 2}}},
                                      {gray, 3, {{0, 100, 255}, {1, 1, 1}}},
                                      {bitonal, 20, {{0xFF, 0x00, 0x50}, {0x01, 0x01, 0x00}}}};
    for (const PictureToSave& picture : pictures) {
        const Bytes bytes = picture.savedAs(CodecKind::Pcx, [](FileWriteDescriptor& writer) {
            // Two different numbers would reveal swapped axes.
            EXPECT_TRUE(writer.setProperty(PcxDensityProperty(300, 150)));
        });
        // The name does not end in pcx, so it gives no hint of the format.
        const FileReadDescriptor file(fileOf("written.bin", bytes));
        EXPECT_TRUE(file.dataModel()->equals(picture.model));
        EXPECT_EQ(rowsOf(file.createRowProvider()), picture.rows);
        double x = 0, y = 0;
        dynamic_cast<FormatCodecDensity&>(*file.property(PropertyId::Density)).getDensity(x, y);
        EXPECT_EQ(std::pair(x, y), std::pair(300.0, 150.0));
    }
}

TEST_F(PcxCodec, RefusesToWriteWhatDoesNotFit) {
    EXPECT_FALSE(PcxFormatCodec().canWrite(RgbGrayModel(), {65536, 1}));
    // A palette of 16 entries falls short of the 256 that isConsistent asks for.
    const auto saveSmallPalette = [] {
        PictureToSave{RgbPaletteModel(16), 1, {{0}}}.savedAs(CodecKind::Pcx);
    };
    EXPECT_EQ(failureThrownBy<FormatCodecException>(saveSmallPalette), CodecFailure::ParametersMismatch);
    const auto saveNowhere = [] {
        FileWriteDescriptor writer(codecByKind(CodecKind::Pcx));
        writer.createImageFrame(RgbGrayModel(), {1, 1});
        writer.writeRows(std::make_unique<RowsInMemory>(RgbGrayModel(), 1, Rows{{0}}));
    };
    EXPECT_EQ(failureThrownBy<FormatCodecException>(saveNowhere), CodecFailure::InvalidArgument);
    PictureToSave{RgbGrayModel(), 300, Rows(60, Bytes(300))}.expectFailureOnFullDisk(CodecKind::Pcx);
}

TEST_F(PcxCodec, DamageDoesNoHarm) {
    // Decodes to 24 bytes, just what 3 planes of 4 bytes in 2 rows and 4 planes of 2 bytes in 3
    // rows take. In the true-color file the run of 0xFF crosses the end of a row, so its second
    // byte is dropped and noted as a flaw.
    const Bytes data = {0xC9, 1, 2, 3, 0xC2, 0xFF, 4, 0xCA, 5};
    for (const Bytes& file :
         std::vector<Bytes>{PcxFile{.planes = 3, .width = 3, .height = 2, .lineBytes = 4, .data = data},
                            PcxFile{.planes = 4,
                                    .bits = 1,
                                    .width = 11,
                                    .height = 3,
                                    .lineBytes = 2,
                                    .paletteKind = 2,
                                    .data = data},
                            PictureToSave{RgbGrayModel(), 5, Rows(4, Bytes(5, 200))}.savedAs(CodecKind::Pcx)})
        expectNoHarmFromDamage(file, CodecKind::Pcx);
}

} // namespace
} // namespace Pictor
