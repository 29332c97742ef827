/*
 * Pins the packed word of a field type, which files contain, and the description derived from it,
 * including values that the enumerations do not name.
 */
#include "Bedrock/Archive/Fields/FieldType.h"

#include "Bedrock/Core/Text/AString.h"

#include <gtest/gtest.h>

namespace {

TEST(FieldType, HasTheWordAndTheDescriptionThatFilesAndMessagesUse) {
    const struct {
        FieldType type;
        std::uint32_t word;
        const char* description;
    } cases[] = {
        {{ADataType::Int}, 0x0004, "int"},
        {{ADataType::Double, APointerType::Owner, ACollType::Collection},
         0x5107,
         "collection of owner of double"},
        {{ADataType::TChar, APointerType::None, ACollType::String}, 0x6008, "string of TCHAR"},
        {{ADataType::Class, APointerType::Plain, ACollType::FixedArray}, 0x130E, "array of pointer to class"},
        {{ADataType::Class, APointerType::RefCounted}, 0x040E, "ref-counted pointer to class"},
        {{ADataType(12), APointerType(-1), ACollType(-1)},
         0xFF0C,
         "unknown collection of unknown pointer to unknown type"},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(one.type.word(), one.word);
        // Starts from the word, as for a type read from a file. In 0x130E, 1 is the fixed array, 3
        // the plain pointer and 0E the class.
        EXPECT_EQ(FieldType::fromWord(one.word).getDescription(), AString(one.description));
    }
    // The nibble 0xF is sign-extended to -1, not read as 15.
    EXPECT_EQ(FieldType::fromWord(0xF000).getCollType(), ACollType(-1));
    // Bits 0 to 20 survive; those above the flags are dropped.
    EXPECT_EQ(FieldType::fromWord(0xFFFFFFFF).word(), 0x1FFFFFu);
}

} // namespace
