/*
 * Runs conversions from end to end: rows held in memory are put behind `insertConversion`, read
 * through the resulting provider and compared byte by byte. One table of conversions serves two
 * tests. The first checks the stated output of short rows; the second fills long rows with random
 * pixels and requires the row loops to agree with `convertPixel`, which takes one pixel at a time.
 * The other tests look at what the bytes do not show: opacities in the output model, conversions
 * that must be refused, the dither pattern and the conversion used for saving.
 */
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/Tests/RowsInMemory.h"

#include <Imath/half.h>
#include <limits>
#include <random>

namespace Pictor {
namespace {

using Order = ChannelOrder;

// Rounds each value to a half and writes its bits low byte first, the byte order in which the
// conversions meet them in memory on a little-endian processor.
Bytes halves(std::initializer_list<float> values) {
    Bytes bytes;
    for (const float value : values) {
        const std::uint16_t bits = Imath::half(value).bits();
        bytes.push_back(bits & 255);
        bytes.push_back(bits >> 8);
    }
    return bytes;
}
Bytes floats(std::initializer_list<float> values) { return bytesOf<float>(values); }
Bytes words(std::initializer_list<std::uint16_t> values) { return bytesOf<std::uint16_t>(values); }
Bytes longs(std::initializer_list<std::uint32_t> values) { return bytesOf<std::uint32_t>(values); }

// Touches only the two ends of the table, since these are the levels that a conversion to bits
// looks at.
RgbGrayModel grayWithOpacities(std::uint8_t black, std::uint8_t white) {
    RgbGrayModel model;
    model.setTableEntry(0, black);
    model.setTableEntry(255, white);
    return model;
}

BitonalModel bitonalWithOpacities(std::uint8_t clear, std::uint8_t set) {
    BitonalModel model;
    model.setTableEntry(0, clear);
    model.setTableEntry(1, set);
    return model;
}

// One row of the table: the input row of `width` pixels and the exact bytes that must come out.
// The models are held by reference and have to outlive the table.
struct Conversion {
    const DataModel& from;
    int width;
    Bytes row;
    const DataModel& to;
    Bytes expected;
};

class ConversionsTest : public SessionTest {
protected:
    // Builds the source and puts the conversion behind it. A missing conversion is reported but
    // does not stop the test; the provider then comes back unconverted.
    static RowProviderPtr convert(const DataModel& from, int width, Rows rows, const DataModel& to) {
        RowProviderPtr provider = std::make_unique<RowsInMemory>(from, width, std::move(rows));
        if (!insertConversion(provider, to)) ADD_FAILURE() << "no conversion";
        return provider;
    }

    static std::vector<Conversion> conversions();
};

std::vector<Conversion> ConversionsTest::conversions() {
    // Static, because the returned conversions refer to these models after the function has ended.
    // The 24-bit model still has four bytes for each pixel: gray 7 is expected as 7, 7, 7, 255.
    static const RgbModel rgba, rgb(24), bgra(1, Order::BlueFirst);
    static const RgbGrayModel gray;
    static const BitonalModel bitonal;
    // The lowest byte is red and the highest is opacity: an opaque red, then a blue with opacity
    // 0x80. Their grays are 76 and 29, which tells them apart after a conversion to gray as well.
    static const std::uint32_t redAndBlue[] = {0xFF0000FF, 0x80FF0000};
    static const BitonalModel coloured(2, redAndBlue);
    // Has two colours, while a row below also uses index 2; that one must come out as opaque
    // black, 0xFF000000, or gray 0.
    static const RgbPaletteModel palette(2, redAndBlue);
    static const RgbModel16i rgb16i, bgr16i(1, Order::BlueFirst);
    static const RgbModel16f rgb16f, bgr16f(1, Order::BlueFirst);
    static const RgbModel32f rgb32f, bgr32f(0, Order::BlueFirst);
    // Bit 15 is opacity in the first two models and part of a colour in the third, so 0x7FFF must
    // come out transparent from Rgb555, whereas Rgb565 pixels are opaque whatever their bits.
    static const RgbModel5b rgb555(1, Order::RedFirst, PackedLayout::Rgb555),
        bgr555(1, Order::BlueFirst, PackedLayout::Rgb555), rgb565(0, Order::RedFirst, PackedLayout::Rgb565);
    static const RgbModel10 rgb10(1, Order::RedFirst), bgr10(1, Order::BlueFirst);
    // The 12-bit model is stored in 16-bit words, which can exceed its range: 4096 and 65535 are
    // expected to give the same gray as 4095, which is 254.
    static const RgbGrayModel16i gray16i(SampleFormat::Unsigned, 16), gray12i(SampleFormat::Unsigned, 12),
        signed16i(SampleFormat::Signed, 16);
    static const RgbGrayModel32i gray32i(SampleFormat::Unsigned, 32), gray24i(SampleFormat::Unsigned, 24);
    static const RgbGrayModel16f gray16f;
    static const RgbGrayModel32f gray32f;
    // Expected where 65535 goes into a half: the largest finite half is 65504, and 65535 rounds
    // beyond it.
    constexpr float infinity = std::numeric_limits<float>::infinity();

    // Expected numbers follow from a few rules. Gray weighs red, green and blue by 0.299, 0.587
    // and 0.114: 1000, 2000, 3000 give 299 + 1174 + 342 = 1815, and with blue first 2185. From 8
    // to 16 bits a level is multiplied by 257, so 1 becomes 257 and 255 becomes 65535. Rows of
    // nine or ten pixels to or from bits make the last byte a partly filled one: nine grays end in
    // 0x80, a single set bit followed by zeros.
    return {
        {rgba, 4, {255, 0, 0, 9, 0, 255, 0, 9, 0, 0, 255, 9, 255, 255, 255, 9}, gray, {76, 150, 29, 255}},
        {rgba, 1, {10, 20, 30, 255}, rgb32f, floats({10 / 255.F, 20 / 255.F, 30 / 255.F, 1})},
        {bgra, 1, {10, 20, 30, 255}, rgb32f, floats({30 / 255.F, 20 / 255.F, 10 / 255.F, 1})},
        {bgra, 1, {51, 0, 255, 255}, rgb16f, halves({1, 0, 0.2F, 1})},
        {rgba, 1, {1, 2, 3, 4}, bgra, {3, 2, 1, 4}},
        {bgra, 1, {1, 2, 3, 4}, rgba, {1, 2, 3, 4}},

        {gray, 9, {0, 127, 128, 255, 200, 1, 255, 0, 130}, bitonal, {0x3A, 0x80}},
        {gray, 2, {0, 7}, rgb, {0, 0, 0, 255, 7, 7, 7, 255}},
        {gray, 2, {1, 255}, rgb16i, words({257, 257, 257, 65535, 65535, 65535, 65535, 65535})},
        {gray, 1, {51}, rgb16f, halves({0.2F, 0.2F, 0.2F, 1})},
        {gray, 1, {51}, rgb32f, floats({0.2F, 0.2F, 0.2F, 1})},
        {gray, 3, {0, 128, 255}, rgb10, longs({0xC0000000, 513 * 0x100401 + 0xC0000000, 0xFFFFFFFF})},

        {bitonal, 10, {0xA0, 0xC0}, gray, {255, 0, 255, 0, 0, 0, 0, 0, 255, 255}},
        {coloured, 2, {0x40}, gray, {76, 29}},
        {coloured, 1, {0x80}, rgb16i, words({29 * 257, 29 * 257, 29 * 257, 65535})},
        {coloured,
         9,
         {0x01, 0x00},
         rgba,
         longs({redAndBlue[0], redAndBlue[0], redAndBlue[0], redAndBlue[0], redAndBlue[0], redAndBlue[0],
                redAndBlue[0], redAndBlue[1], redAndBlue[0]})},
        {bitonal, 2, {0x40}, rgb16i, words({0, 0, 0, 65535, 65535, 65535, 65535, 65535})},
        {bitonal, 2, {0x40}, rgb16f, halves({0, 0, 0, 1, 1, 1, 1, 1})},
        {bitonal, 2, {0x40}, rgb32f, floats({0, 0, 0, 1, 1, 1, 1, 1})},
        {bitonal, 2, {0x40}, bgr555, words({0x8000, 0xFFFF})},
        {bitonal, 2, {0x40}, rgb10, longs({0xC0000000, 0xFFFFFFFF})},

        {palette, 3, {0, 1, 2}, gray, {76, 29, 0}},
        {palette, 3, {0, 1, 2}, rgba, longs({redAndBlue[0], redAndBlue[1], 0xFF000000})},

        {rgb16i, 1, words({65535, 32768, 0, 65534}), rgba, {255, 127, 0, 254}},
        {rgb16i, 2, words({65535, 0, 0, 0, 65535, 65535, 65535, 0}), gray, {76, 255}},
        {bgr16i, 1, words({65535, 0, 0, 0}), gray, {29}},
        {rgb16i, 1, words({1, 2, 3, 4}), bgr16i, words({3, 2, 1, 4})},
        {rgb16i, 1, words({1000, 2000, 3000, 65535}), gray16i, words({1815})},
        {bgr16i, 1, words({1000, 2000, 3000, 65535}), gray16i, words({2185})},

        {rgb16f, 2, halves({0, 0, 0, 1, 1, 1, 1, 1}), gray, {0, 255}},
        {rgb16f, 1, halves({0.25F, 0.5F, 0.75F, 1}), rgb32f, floats({0.75F, 0.5F, 0.25F, 1})},
        {bgr16f, 1, halves({0.25F, 0.5F, 0.75F, 1}), rgb32f, floats({0.25F, 0.5F, 0.75F, 1})},
        {rgb16f, 1, halves({0.25F, 0.5F, 0.75F, 1}), bgr16f, halves({0.75F, 0.5F, 0.25F, 1})},
        {rgb16f, 1, halves({0, 0, 0, 5}), gray16f, halves({0})},
        {bgr32f, 1, floats({0.25F, 0.5F, 0.75F, 9}), rgb16f, halves({0.75F, 0.5F, 0.25F, 1})},
        {rgb32f, 2, floats({0, 0, 0, 1, 1, 1, 1, 1}), gray, {0, 255}},
        {bgr32f, 1, floats({1, 0, 0, 1}), gray32f, floats({0.114F})},

        {rgb555, 2, words({0xFFFF, 0x7FFF}), rgba, {255, 255, 255, 255, 255, 255, 255, 0}},
        {rgb565, 2, words({0xFFFF, 16 | 32 << 5}), rgba, {255, 255, 255, 255, 131, 129, 0, 255}},
        {bgr555, 1, words({0x7C00}), rgba, {255, 0, 0, 0}},
        {bgr555, 1, words({0x7C00}), gray, {76}},
        {rgb555, 1, words({0x7C00}), gray, {29}},
        {rgb555, 1, words({0x83FF}), rgb32f, floats({1, 1, 0, 0})},
        {rgb565, 1, words({0x07FF}), rgb16f, halves({1, 1, 0, 1})},
        {rgb555, 1, words({0x8001}), bgr555, words({0x8400})},

        {rgb10, 1, longs({1023 | 512 << 10 | 1U << 30}), rgba, {255, 127, 0, 85}},
        {bgr10, 1, longs({1023 | 2U << 30}), rgba, {0, 0, 255, 170}},
        {rgb10, 1, longs({0xFFFFFFFF}), gray, {255}},
        {bgr10, 1, longs({1023}), gray, {29}},
        {rgb10, 1, longs({0xC00003FF}), rgb16f, halves({1, 0, 0, 1})},
        {rgb10, 1, longs({0xC00003FF}), rgb32f, floats({1, 0, 0, 1})},

        {gray16i, 2, words({65535, 32768}), gray, {254, 127}},
        {gray12i, 2, words({4095, 2048}), rgb, {254, 254, 254, 255, 127, 127, 127, 255}},
        {gray12i, 2, words({4096, 65535}), gray, {254, 254}},
        {gray16i, 1, words({300}), rgb16i, words({300, 300, 300, 65535})},
        {gray16i, 2, words({300, 65535}), gray16f, halves({300, infinity})},
        {gray16i, 1, words({300}), gray32f, floats({300})},
        {gray16i, 1, words({300}), gray32i, longs({300})},
        {signed16i, 2, words({0xFFFB, 5}), gray32i, longs({0xFFFFFFFB, 5})},
        {signed16i, 2, words({0xFFFB, 5}), gray16f, halves({-5, 5})},
        {signed16i, 2, words({0xFFFB, 5}), gray32f, floats({-5, 5})},
        {gray32i, 2, longs({0xFFFFFFFF, 0x80000000}), gray, {255, 127}},
        {gray24i, 1, longs({0x00FFFFFF}), gray, {254}},
        {rgba, 1, {255, 0, 0, 9}, gray32i, longs({76})},
        {gray16f, 5, halves({1, 0.5F, 1.5F, infinity, -0.01F}), gray, {255, 127, 126, 0, 254}},
        {gray16f, 1, halves({0.5F}), rgb, {127, 127, 127, 255}},
        {gray16f, 1, halves({0.5F}), rgb16f, halves({0.5F, 0.5F, 0.5F, 1})},
        {gray32f, 2, floats({0.25F, 1e30F}), gray, {63, 0}},
        {gray32f, 1, floats({0.25F}), rgb32f, floats({0.25F, 0.25F, 0.25F, 1})},

        {rgb16f,
         4,
         halves({0, 0.25F, 8, 1, 1, 1, 1, 0.5F, -1, 1, 1, 1.01F, infinity, 1, 1, 1}),
         rgba,
         {0, 97, 255, 255, 164, 164, 164, 127, 0, 164, 164, 255, 0, 164, 164, 255}},
        {bgr16f, 1, halves({0, 0.25F, 8, 1}), rgba, {255, 97, 0, 255}},
        {bgr32f, 1, floats({0, 0.25F, 8, 1}), rgba, {255, 97, 0, 255}},
    };
}

TEST_F(ConversionsTest, GiveTheStatedRows) {
    for (const Conversion& c : conversions()) {
        // Names the two kinds in any failure below, as a loop would otherwise not tell which
        // conversion failed.
        SCOPED_TRACE(testing::Message() << "from kind " << int(c.from.kind()) << " to " << int(c.to.kind()));
        const RowProviderPtr provider = convert(c.from, c.width, {c.row}, c.to);
        // The source has a single row, so this also requires that exactly one row comes out.
        EXPECT_THAT(readRows(*provider), testing::ElementsAre(c.expected));
    }
}

// Long rows go through vector loops in pieces; the last pixels and single pixels do not.
TEST_F(ConversionsTest, GiveTheSameForAPixelAnywhere) {
    // 611 is 2 * 256 + 99: two full pieces and a shorter one. Neither 611 nor 99 is a multiple of
    // 8, 32 or 64, so vector loops of these widths leave pixels for the plain loops.
    constexpr int width = 611;
    // The fixed seed gives the same rows in each run, so a failure can be repeated.
    std::minstd_rand random(1);
    for (const Conversion& c : conversions()) {
        SCOPED_TRACE(testing::Message() << "from kind " << int(c.from.kind()) << " to " << int(c.to.kind()));
        // Comes to 0 for bitonal sources, whose pixels are smaller than a byte; they are skipped
        // below because a pixel cannot be cut out of the row by bytes.
        const int pixelBytes = c.from.bitsPerPixel() / 8;
        // A dithered result depends on the position of the pixel, so it cannot be compared with
        // that of a pixel converted alone.
        const bool isDithered = c.to.kind() == ModelKind::Rgb &&
                                (c.from.kind() == ModelKind::Rgb16f || c.from.kind() == ModelKind::Rgb32f);
        if (pixelBytes == 0 || isDithered) continue;
        Bytes row(static_cast<std::size_t>(width) * pixelBytes);
        // The assignment keeps the low eight bits of each random number. For floating-point
        // sources the mask 0xBF then clears bit 6 of every second byte. In the high byte of a half
        // or a float this is the top bit of the exponent, which therefore never becomes all ones,
        // the mark of infinities and NaNs.
        for (std::uint8_t& byte : row) byte = random();
        // No infinities and no numbers that are none.
        if (c.from.sampleFormat() >= SampleFormat::Half)
            for (std::size_t i = 1; i < row.size(); i += 2) row[i] &= 0xBF;

        const RowProviderPtr provider = convert(c.from, width, {row}, c.to);
        const Bytes converted = readRows(*provider)[0];
        // No conversion in the table leads from a model to itself, so a filter is expected here
        // and not the bare source. `convertPixel` is a method of filters, not of providers in
        // general.
        const auto* filter = dynamic_cast<const ImageFilter*>(provider.get());
        for (int x = 0; x < width; ++x) {
            // The pixel starts out in the terms of the source, as `convertPixel` requires, and is
            // changed in place to one of the output.
            ImagePixel pixel(c.from.dataType());
            std::memcpy(pixel.value, &row[static_cast<std::size_t>(x) * pixelBytes], pixelBytes);
            filter->convertPixel(pixel);
            const int outputBits = provider->dataModel()->bitsPerPixel();
            // Bit outputs are unpacked first, with the highest bit as the leftmost pixel: for x =
            // 10 this is byte 1 shifted down by 5. Wider outputs are cut out as whole bytes.
            const Bytes expected = outputBits == 1 ? Bytes{std::uint8_t(converted[x / 8] >> (7 - x % 8) & 1)}
                                                   : Bytes(converted.begin() + x * outputBits / 8,
                                                           converted.begin() + (x + 1) * outputBits / 8);
            // Compares only as many bytes as an output pixel has; what lies behind them in `value`
            // does not matter. The first difference ends the test, since the pixels after it would
            // mostly repeat the failure.
            ASSERT_EQ(Bytes(pixel.value, pixel.value + expected.size()), expected) << "pixel " << x;
        }
    }
}

TEST_F(ConversionsTest, CarryOpacitiesToTheOutputModel) {
    // The temporary provider, and the model that belongs to it, last until the number has been
    // read from them.
    const auto bitsFrom = [](const DataModel& from, const DataModel& to) {
        return convert(from, 1, {{0}}, to)->dataModel()->bitsUsed();
    };
    // A new gray model is opaque at all levels, so its RGB output is marked as 24 bits. In the
    // next line one level with opacity 254 is enough for 32, although the only pixel in the row
    // has level 0.
    EXPECT_EQ(bitsFrom(RgbGrayModel(), RgbModel()), 24U);
    EXPECT_EQ(bitsFrom(grayWithOpacities(255, 254), RgbModel()), 32U);

    // Kept in a variable, because `bitonal` refers to a model that dies with its provider.
    // `toGray` is kept for the same reason.
    const auto toBits = convert(grayWithOpacities(3, 9), 1, {{0}}, BitonalModel());
    const auto& bitonal = dynamic_cast<const BitonalModel&>(*toBits->dataModel());
    EXPECT_EQ(bitonal.tableEntry(0), 3);
    EXPECT_EQ(bitonal.tableEntry(1), 9);

    const auto toGray = convert(bitonalWithOpacities(3, 9), 1, {{0}}, RgbGrayModel());
    // The clear bit becomes level 0 and the set bit level 255, and their opacities move there.
    // Level 1 has no bit behind it and keeps the opacity 255 of a new model.
    const auto& gray = dynamic_cast<const RgbGrayModel&>(*toGray->dataModel());
    EXPECT_EQ(gray.tableEntry(0), 3);
    EXPECT_EQ(gray.tableEntry(255), 9);
    EXPECT_EQ(gray.tableEntry(1), 255);

    // Two colours of one gray: the later one decides.
    const std::uint32_t colours[] = {0x10808080, 0xFF000000, 0x20808080};
    // The first and third colours both have gray 128, with opacities 0x10 and 0x20.
    const auto fromPalette = convert(RgbPaletteModel(3, colours), 1, {{0}}, RgbGrayModel());
    EXPECT_EQ(dynamic_cast<const RgbGrayModel&>(*fromPalette->dataModel()).tableEntry(128), 0x20);
}

TEST_F(ConversionsTest, DoNotExistWhereTheyWouldLoseColour) {
    const auto exists = [](const DataModel& from, const DataModel& to) {
        // The source has no rows, as connecting a conversion is all that is asked here and none is
        // read.
        RowProviderPtr provider = std::make_unique<RowsInMemory>(from, 1, Rows());
        return insertConversion(provider, to);
    };
    // Gives the second palette other colours than the first, which has the same number of entries.
    const std::uint32_t colours[] = {1, 2};
    EXPECT_FALSE(exists(RgbModel(), RgbPaletteModel(256)));
    EXPECT_FALSE(exists(RgbModel(), BitonalModel()));
    EXPECT_FALSE(exists(RgbPaletteModel(2), RgbPaletteModel(2, colours)));
    EXPECT_FALSE(exists(RgbModel16i(), RgbModel16f()));
    // Packed pixels change their layout only together with their order, and then it stays.
    EXPECT_TRUE(exists(RgbModel5b(0, Order::RedFirst, PackedLayout::Rgb555),
                       RgbModel5b(0, Order::BlueFirst, PackedLayout::Rgb565)));
    // Asks the model directly for a change of layout alone, with the order kept.
    // `insertConversion` above was given a change of both.
    const RgbModel5b packed(0, Order::RedFirst, PackedLayout::Rgb555);
    EXPECT_FALSE(packed.canConvertTo(RgbModel5b(0, Order::RedFirst, PackedLayout::Rgb565)));
}

// The brightness between two levels decides how many pixels of a pattern of 4 x 4 get the higher one.
TEST_F(ConversionsTest, DitherForDisplay) {
    // Five pixels of four halves each, one more than the pattern is wide, so that its repetition
    // becomes visible.
    const Bytes white = halves({1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1});
    const auto provider = convert(RgbModel16f(), 5, {white, white, white, white, white}, RgbModel());
    Rows reds;
    // Takes the first byte of each four-byte pixel. Red is enough, since the input has equal
    // colours.
    for (const Bytes& row : readRows(*provider)) reds.push_back({row[0], row[4], row[8], row[12], row[16]});
    // The fifth row repeats the first and the fifth column the first, which shows the period of 4.
    // Within one 4 x 4 block, five of the sixteen pixels get 165, so the brightness lies roughly a
    // third of the way from 164 to 165.
    EXPECT_THAT(reds, testing::ElementsAre(Bytes{164, 164, 164, 164, 164}, Bytes{165, 164, 165, 164, 165},
                                           Bytes{164, 165, 164, 164, 164}, Bytes{165, 164, 165, 164, 165},
                                           Bytes{164, 164, 164, 164, 164}));
}

TEST_F(ConversionsTest, ToRgbForSavingServeEveryModelWithColour) {
    const auto convertedKind = [](const DataModel& from) {
        // Sixteen bytes hold one pixel of even the widest model used here, four floats.
        const auto provider = createRgbConversion(std::make_unique<RowsInMemory>(from, 1, Rows{Bytes(16)}));
        return provider->dataModel()->kind();
    };
    // Clones, because the models have different classes and the array holds them through pointers
    // to their common base.
    const std::unique_ptr<DataModel> models[] = {RgbModel(1, Order::BlueFirst).clone(),
                                                 RgbGrayModel().clone(),
                                                 BitonalModel().clone(),
                                                 RgbPaletteModel(4).clone(),
                                                 RgbModel5b(1, Order::RedFirst, PackedLayout::Rgb555).clone(),
                                                 RgbModel10(1, Order::RedFirst).clone(),
                                                 RgbModel16i().clone(),
                                                 RgbModel16f().clone(),
                                                 RgbModel32f().clone(),
                                                 RgbGrayModel16i(SampleFormat::Unsigned, 16).clone(),
                                                 RgbGrayModel32f().clone()};
    for (const auto& model : models) EXPECT_EQ(convertedKind(*model), ModelKind::Rgb) << int(model->kind());
    // A model of kind Plain has no colours to convert, and the provider is expected to come back
    // with its model's kind unchanged.
    EXPECT_EQ(convertedKind(DataModel(SampleFormat::Unsigned, PixelSize::Bits8, 8)), ModelKind::Plain);
}

} // namespace
} // namespace Pictor
