/*
 * Checks how a text buffer copies, compares, measures and converts bytes that carry an encoding,
 * and how an exception keeps its message in one. Lengths count bytes and normally include the
 * closing zero, but a buffer may also be filled without it.
 */
#include "Pictor/Session/Exceptions.h"
#include "Pictor/Session/WindowsRunTime.h"

#include <gtest/gtest.h>

using namespace Pictor;

TEST(StringBuffer, CopiesItselfAndPartsOfItself) {
    StringBuffer text(u"abc");
    text.copyFrom(text);
    EXPECT_EQ(text.wide(), u"abc");
    // Skips the two bytes of a and takes the four of b and c, without a closing zero, from the
    // very buffer that is overwritten.
    text.assign(4, text.data() + 2, utf16Text);
    EXPECT_EQ(text.wide(), u"bc");
}

TEST(StringBuffer, OnlyTextsAreEqual) {
    // A buffer without text equals nothing, not even another one, whereas two empty file
    // specifiers do match.
    EXPECT_FALSE(StringBuffer() == StringBuffer());
    EXPECT_TRUE(StringBuffer(u"a") == StringBuffer(u"a"));
    EXPECT_FALSE(StringBuffer(u"a") == AsciiStringBuffer("a"));
    EXPECT_TRUE(FileSpecifier() == FileSpecifier());
    EXPECT_FALSE(FileSpecifier(StringBuffer(u"a")) ==
                 FileSpecifier(StringBuffer(u"a"), FileSpecifier::descriptor));
}

TEST(StringBuffer, TellsTheBytesOfText) {
    const char16_t startsWithZeroByte[] = {0x4E00, 0x0100, 0};
    // The closing zero counts, so abc takes 4 bytes, or 8 in UTF-16. Empty and null texts give 2,
    // the encodings 7 and -1 give 0. In little-endian memory startsWithZeroByte begins with a 0,
    // where a search for a single zero byte would stop at once.
    const struct {
        const void* text;
        int encoding, length;
    } cases[] = {{"abc", asciiText, 4},   {u"abc", utf16Text, 8},     {"", utf8Text, 2}, {u"", utf16Text, 2},
                 {nullptr, asciiText, 2}, {startsWithZeroByte, 2, 6}, {"abc", 7, 0},     {"abc", -1, 0}};
    for (const auto& [text, encoding, length] : cases) EXPECT_EQ(encodedByteLength(text, encoding), length);
}

TEST(StringBuffer, ConvertsBetweenEncodingsEvenWithoutItsEnd) {
    const std::u16string wide = u"Plan \u00E4\u4E00\U0001F3E0";
    const std::string narrow = "Plan \xC3\xA4\xE4\xB8\x80\xF0\x9F\x8F\xA0";
    // 18 bytes here and 14 in UTF-8, both without the closing zero. The UTF-8 result must have
    // one, hence the + 1 below.
    const StringBuffer wideWithoutEnd(int(wide.size()) * 2, wide.data(), utf16Text);
    const StringBuffer narrowWithoutEnd(int(narrow.size()), narrow.data(), utf8Text);
    const WindowsRunTime runTime;
    StringBuffer target;
    runTime.convertString(narrowWithoutEnd, target, utf16Text);
    EXPECT_TRUE(target == StringBuffer(wide));
    runTime.convertString(wideWithoutEnd, target, utf8Text);
    EXPECT_TRUE(target == StringBuffer(int(narrow.size()) + 1, narrow.c_str(), utf8Text));
    runTime.convertString(wideWithoutEnd, target, asciiText);
    EXPECT_EQ(target.encoding(), multibyteText);
}

TEST(Exceptions, AreCaughtAsTheirBase) {
    try {
        throw new ImageException("StaticImage::paste", ImageFailure::WrongModel);
    } catch (PICTORException* exception) {
        // Deletes through the base, which needs a virtual destructor for that.
        const std::unique_ptr<PICTORException> owner(exception);
        EXPECT_STREQ(exception->message().data(), "StaticImage::paste");
        EXPECT_EQ(exception->message().byteLength(), 19);
        EXPECT_EQ(dynamic_cast<ImageException&>(*exception).code(), 1u);
    }
}
