/*
 * Pins down the promises that codecs rely on: property lists own copies, ranged values and
 * selections refuse what lies outside, transparency answers only for its own kind and width, and
 * message inserts work in any order. Each test builds its objects itself and shares no state with
 * the others, apart from the pattern tests, which run through one helper that applies a chain of
 * insert steps to a fresh FormatString.
 */
#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Properties/LocalizedText.h"

#include <cmath>
#include <gtest/gtest.h>

namespace Pictor {
namespace {

TEST(CodecProperties, AListKeepsCopiesInOrderAndFindsTheFirst) {
    FormatCodecPropertySetIterator list;
    for (int i = 0; i < 11; ++i) {
        const FormatCodecIntProperty property(0, 20, i, i % 2 ? PropertyId::Text : PropertyId::Compression);
        list.add(&property);
    }
    // Adding null must leave the list alone: the count below stays at 11.
    list.add(nullptr);
    const FormatCodecPropertySetIterator copy(list);
    int i = 0;
    for (list.start(); !list.isDone(); list.next(), ++i)
        EXPECT_EQ(dynamic_cast<FormatCodecIntProperty&>(*list.current()).value(), i);
    EXPECT_EQ(i, 11);
    // Stepping on from the end stays at the end, so the index does not grow past the count.
    EXPECT_EQ(list.next(), 11);
    EXPECT_EQ(list.current(), nullptr);

    // Odd values carry PropertyId::Text, so the first match is 1. Changing it in the copy must not
    // reach the original list.
    auto& found = dynamic_cast<FormatCodecIntProperty&>(*copy.findById(PropertyId::Text));
    EXPECT_EQ(found.value(), 1);
    found.setValue(15);
    EXPECT_EQ(dynamic_cast<FormatCodecIntProperty&>(*list.findById(PropertyId::Text)).value(), 1);
}

TEST(CodecProperties, ValuesOutsideTheRangeAreRefused) {
    FormatCodecIntProperty quality(1, 100, 75);
    EXPECT_FALSE(quality.setValue(0));
    EXPECT_FALSE(quality.setValue(101));
    EXPECT_EQ(quality.value(), 75);
    EXPECT_TRUE(quality.setValue(50));
    int standard = 0;
    quality.getDefault(standard);
    EXPECT_EQ(standard, 75);
    // NaN compares false with both bounds, so a check that only asks whether a value is below or
    // above the range would let it in.
    EXPECT_FALSE(FormatCodecDoubleProperty(0, 1, 0.5).setValue(std::nan("")));

    FormatCodecExclusivePropertySetInterface choice;
    choice.add(&quality);
    choice.add(&quality);
    choice.setSelection(1);
    // Both neighbours of the valid indices 0 and 1 are tried, and the earlier selection has to
    // survive.
    for (int index : {-1, 2}) choice.setSelection(index);
    EXPECT_EQ(choice.selection(), 1);
    EXPECT_EQ(choice.member(-1), nullptr);
    EXPECT_EQ(choice.member(2), nullptr);
}

TEST(CodecProperties, ADateKnowsHowPreciseItIs) {
    EXPECT_EQ(FormatCodecDateProperty(2019, 0, 0).precision(), FormatCodecDateProperty::YearOnly);
    EXPECT_EQ(FormatCodecDateProperty(2019, 8, 0).precision(), FormatCodecDateProperty::YearAndMonth);
    EXPECT_EQ(FormatCodecDateProperty(2019, 8, 15).precision(), FormatCodecDateProperty::FullDate);
}

TEST(CodecProperties, TransparencyAnswersOnlyWhatItHolds) {
    FormatCodecTransparency colors(TransparencyKind::Colors);
    std::uint8_t out[256] = {};
    EXPECT_FALSE(colors.getColors24(out));
    const std::uint8_t two[] = {1, 2, 3, 4, 5, 6};
    colors.setColors24(2, two);
    EXPECT_EQ(colors.entryCount(), 2);
    // The table holds 24-bit entries, so asking for 32 bits fails; only getColors24As32 widens
    // them, with a 0 after each three bytes.
    EXPECT_FALSE(colors.getColors32(out));
    ASSERT_TRUE(colors.getColors24As32(out));
    EXPECT_EQ(std::vector(out, out + 8), (std::vector<std::uint8_t>{1, 2, 3, 0, 4, 5, 6, 0}));

    FormatCodecTransparency gray(TransparencyKind::GrayTable);
    // The wrong setter for this kind is ignored, so there is still no gray table to return.
    gray.setPaletteAlpha(out);
    EXPECT_FALSE(gray.getGrayTable(out));
    gray.setGrayTable(out);
    EXPECT_TRUE(gray.getGrayTable(out));
}

TEST(FormatString, InsertsComeInAnyOrder) {
    const auto filled = [](const char16_t* pattern, auto... steps) {
        FormatString format;
        format.setFormat(StringBuffer(pattern));
        // The fold stops at the first step that fails, and the text is read all the same, so a
        // test can see what the pattern looks like at that point.
        const bool isComplete = (steps(format) && ...);
        StringBuffer text;
        format.getText(text);
        return std::pair(isComplete, text.utf8());
    };
    const auto text = [](int insert, const char* value) {
        return [=](FormatString& format) { return format.insertText(insert, AsciiStringBuffer(value)); };
    };
    const auto number = [](int insert, std::uint32_t value) {
        return [=](FormatString& format) { return format.insertNumber(insert, value); };
    };
    using Result = std::pair<bool, std::string>;
    EXPECT_EQ(filled(u"%1!s! %2!s!", text(1, "North"), text(2, "Zone")), Result(true, "North Zone"));
    EXPECT_EQ(filled(u"%1!s! %2", text(2, "Zone"), text(1, "North")), Result(true, "North Zone"));
    // Flags and width reach printf: 255 under 04X is padded to 00FF.
    EXPECT_EQ(filled(u"%1!04X!/%2!u!", number(1, 255), number(2, 42)), Result(true, "00FF/42"));
    // The key of insert 1 begins that of insert 10 too.
    EXPECT_EQ(filled(u"%10!s! %1!s!", text(1, "x")), Result(true, "x0!s! %1!s!"));
    // In turn: a conversion that stores instead of printing, one for text, one without a closing
    // mark, two letters, a width that needs a second argument, and a pattern that has no insert 1.
    for (const char16_t* refused : {u"%1!n!", u"%1!s!", u"%1!d", u"%1!dd!", u"%1!*d!", u"%2!d!"})
        EXPECT_FALSE(filled(refused, number(1, 7)).first) << StringBuffer(refused).utf8();
}

} // namespace
} // namespace Pictor
