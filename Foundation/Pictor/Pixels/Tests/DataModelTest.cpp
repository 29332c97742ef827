/*
 * Checks how pixel models compare, how long rows are, which palette entries may be read or
 * written, and how data buffers depend on a session. Refusals are thrown as pointers to
 * exceptions; messageOf turns one into its text, so a check also fails when nothing is thrown. The
 * buffer tests need an open session, from the fixture or opened by the test itself.
 */
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/Tests/RowsInMemory.h"
#include "Pictor/Session/Exceptions.h"

namespace Pictor {
namespace {

using testing::ElementsAre;
using Order = ChannelOrder;

// Catching by pointer also matches classes derived from Exception, while other types escape to the
// test framework. The text is copied into the result before the owner deletes the exception.
template <class Exception, class Action> std::string messageOf(const Action& action) {
    try {
        action();
    } catch (Exception* exception) {
        const std::unique_ptr<PICTORException> owner(exception);
        return exception->message().utf8();
    }
    return "nothing thrown";
}

TEST(DataModel, RowsAreFilledUpToEightBytes) {
    // Size 0 packs a pixel into one bit: 64 pixels fill eight bytes exactly and the 65th starts
    // another eight. An empty row and the unknown size 6 give 0.
    const struct {
        int width;
        std::uint32_t pixelSize, bytes;
    } cases[] = {{1, 0, 8},  {64, 0, 8}, {65, 0, 16}, {3, 1, 8}, {3, 2, 8}, {5, 2, 16},
                 {3, 3, 16}, {3, 4, 24}, {3, 5, 48},  {0, 3, 0}, {10, 6, 0}};
    for (const auto& [width, pixelSize, bytes] : cases)
        EXPECT_EQ(alignedRowBytes(width, PixelSize(pixelSize)), bytes)
            << width << " pixels of size " << pixelSize;
}

TEST(DataModel, SampleFormatDoesNotTellModelsApart) {
    const DataModel model(SampleFormat::Signed16, PixelSize::Bits32, 24);
    EXPECT_EQ(model.dataType(), PixelType::Plain32);
    // The models differ in sample format alone and count as equal; 24 against 32 bits does
    // separate them.
    EXPECT_TRUE(model.equals(DataModel(SampleFormat::Signed, PixelSize::Bits32, 24)));
    EXPECT_TRUE(model.differs(DataModel(SampleFormat::Signed16, PixelSize::Bits32, 32)));
}

TEST(DataModel, ColorModelsDifferByKindBitsAndOrder) {
    const std::unique_ptr<DataModel> models[] = {
        RgbModel().clone(),
        RgbModel(24).clone(),
        RgbModel(1, Order::BlueFirst).clone(),
        RgbPaletteModel(4).clone(),
        RgbGrayModel().clone(),
        BitonalModel().clone(),
        RgbModel16i().clone(),
        RgbModel16f(48).clone(),
        RgbModel16f(1, Order::BlueFirst).clone(),
        RgbModel32f().clone(),
        RgbModel5b(0, Order::RedFirst, PackedLayout::Rgb555).clone(),
        RgbModel10(0, Order::RedFirst).clone(),
        RgbModel10(1, Order::RedFirst).clone(),
        RgbGrayModel16i(SampleFormat::Unsigned, 12).clone(),
        RgbGrayModel16i(SampleFormat::Unsigned, 8).clone(),
        RgbGrayModel16f().clone(),
        RgbGrayModel32f().clone(),
        RgbGrayModel32i(SampleFormat::Unsigned, 16).clone(),
    };
    // Here a == b compares the held pointers, so a model must equal itself and no other in the
    // list, asked in both directions.
    for (const auto& a : models)
        for (const auto& b : models)
            EXPECT_EQ(a->equals(*b), a == b) << int(a->kind()) << " and " << int(b->kind());
    EXPECT_TRUE(RgbModel().equals(RgbModel(0, Order::RedFirst, PixelSize::Bits64, 32)));
    EXPECT_EQ(RgbModel16i(1, Order::BlueFirst).dataType(), PixelType::Rgba16iSwapped);
}

TEST(DataModel, UnknownChannelOrdersAreRefused) {
    EXPECT_EQ(messageOf<PICTORException>([] { RgbModel(1, Order(3)); }),
              "RgbModel::constructor invalid channel order");
    EXPECT_EQ(messageOf<PICTORException>([] { RgbModel32f(1, Order::None); }),
              "RgbModel32f::constructor invalid channel order");
}

TEST(Palette, EntriesOutsideOfItAreRefused) {
    std::uint32_t colours[300] = {0xFF112233, 0xFF445566, 0x80778899};
    EXPECT_EQ(RgbPaletteModel(300, colours).entryCount(), 256);
    EXPECT_EQ(RgbPaletteModel(2, 300, colours).entryCount(), 4);
    EXPECT_EQ(RgbPaletteModel(3, colours).entry(200), 0xFF000000);

    RgbPaletteModel palette(100);
    // Writing is bounded by 256, not by the entry count: 250 + 6 just fits and leaves the count at
    // 100, while 250 + 7 is refused.
    palette.setEntries(250, 6, colours);
    EXPECT_EQ(palette.entryCount(), 100);
    const auto set = [&](int start, int count) {
        return messageOf<RgbPaletteModelException>([&] { palette.setEntries(start, count, colours); });
    };
    const auto get = [&](int start, int count) {
        return messageOf<RgbPaletteModelException>([&] { palette.getEntries(start, count, colours); });
    };
    EXPECT_EQ(set(250, 7), "Attempt to set invalid palette entries");
    EXPECT_EQ(set(0, -1), "Attempt to set invalid palette entries");
    // Reading is bounded by the entry count instead: 99 + 2 exceeds 100.
    EXPECT_EQ(get(99, 2), "Attempt to get invalid palette entries");
    // The sum 1 + 0x7FFFFFFF overflows an int, so the range check must not rely on it.
    EXPECT_EQ(get(1, 0x7FFFFFFF), "Attempt to get invalid palette entries");
    EXPECT_EQ(messageOf<BitonalModelException>([&] { BitonalModel(1, colours).getColours(3, colours); }),
              "Attempt to get invalid palette entries");
}

TEST(Palette, FindsTheNearestColourAndTheFirstOfEquals) {
    const std::uint32_t colours[] = {0xFF000000, 0xFFFFFFFF, 0xFF808080, 0xFF808080};
    const RgbPaletteModel palette(4, colours);
    // The channels 120, 130 and 140 lie nearest to the grey of 128. Entries 2 and 3 are identical,
    // and the lower index wins.
    EXPECT_EQ(palette.findNearestEntry(120 | 130 << 8 | 140 << 16), 2);
    EXPECT_EQ(palette.findNearestEntry(0x00FFFFFF), 1);
}

TEST(ImagePixel, ClearsOnlyTheBytesOfItsType) {
    ImagePixel pixel(PixelType::Rgb5);
    // A non-zero pattern shows where clearing stops: an Rgb5 pixel takes two bytes, and the bytes
    // behind it keep their 7.
    std::memset(pixel.value, 7, sizeof pixel.value);
    pixel.clear();
    EXPECT_THAT(Bytes(pixel.value, pixel.value + 4), ElementsAre(0, 0, 7, 7));
}

using DataBufferTest = SessionTest;

TEST_F(DataBufferTest, CopiesOtherBuffers) {
    DataBuffer source(3);
    std::memcpy(source.data(), "abc", 3);
    DataBuffer copy(100);
    copy.assign(source);
    copy.assign(copy);
    ASSERT_EQ(copy.size(), 3);
    EXPECT_EQ(std::memcmp(copy.constData(), "abc", 3), 0);
    copy.assign(DataBuffer());
    EXPECT_EQ(copy.size(), 0);
    EXPECT_EQ(copy.data(), nullptr);
}

TEST(DataBuffer, OutlivesTheSession) {
    initializeSession(FileSpecifier(), 0);
    DataBuffer buffer(10);
    destroySession();
    // Even resizing to the present size needs a session. The buffer is destroyed later still, when
    // the test ends and the session is gone.
    EXPECT_EQ(messageOf<PICTORSettingsException>([&] { buffer.resize(10); }),
              "Session probably not initialized correctly if at all.");
}

} // namespace
} // namespace Pictor
