/*
 * Checks the exact bytes that serializers store and what they do when they load, skip or run out
 * of data. One table takes the plain types through all of this; the other tests cover the special
 * rules for bools, one-byte characters and reference counts. Literals with zero bytes carry the
 * suffix `s`, since a plain literal would end at the first zero.
 */
#include "Bedrock/Archive/Fields/FieldSerializer.h"

#include "Bedrock/Archive/Fields/Tests/StoredBytes.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Testing/CommentRecorder.h"
#include "Testing/MemoryBytes.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

namespace {

struct OneClass : ClassTagMap {
    std::uint16_t tagOfClass(const ARuntimeClass* cls) const override {
        // Null gives 0, since the class of tag 0x10C is not null. The two bytes of the tag differ,
        // so the table below also shows their order, 0x0C first.
        return cls == classOfTag(0x10C) ? 0x10C : 0;
    }
    const ARuntimeClass* classOfTag(std::uint16_t tag) const override {
        return tag == 0x10C ? AObject::s_GetARunTimeClass() : nullptr;
    }
};

TEST(FieldSerializer, StoresLoadsAndSkipsEachPlainType) {
    const AArchiveOptions options{.classMaps = std::make_shared<OneClass>()};
    const struct {
        ADataType type;
        std::string inMemory;
        std::string stored;
    } cases[] = {
        {ADataType::Bool, bytesOfValue(true), "\1"},
        {ADataType::Char, bytesOfValue('x'), "x"},
        {ADataType::Short, bytesOfValue(short(-2)), "\xFE\xFF"},
        {ADataType::Int, bytesOfValue(0x01020304), "\4\3\2\1"},
        {ADataType::Long, bytesOfValue(DWORD(5)), "\5\0\0\0"s},
        {ADataType::Float, bytesOfValue(1.0f), "\0\0\x80\x3F"s},
        {ADataType::Double, bytesOfValue(-2.0), "\0\0\0\0\0\0\0\xC0"s},
        {ADataType::TChar, bytesOfValue(u'\x20AC'), "\xAC\x20"},
        {ADataType::Guid, "0123456789abcdef", "0123456789abcdef"},
        {ADataType::ClassRef, bytesOfValue(AObject::s_GetARunTimeClass()), "\x0C\1"},
        {ADataType::ClassRef, bytesOfValue(ARuntimeClassRef()), "\0\0"s},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(nameOfDataType(one.type));
        const FieldSerializer& serializer = *serializerOfDataType(one.type);
        // Aligned for the widest type, because serializers access the field through a typed
        // pointer.
        alignas(8) char source[16] = {};
        // The asterisks reveal a write beyond the size of a value. The 17th char holds the
        // literal's terminator.
        alignas(8) char target[17] = "****************";
        one.inMemory.copy(source, sizeof source);
        EXPECT_EQ(serializer.fieldSize(), one.inMemory.size());
        EXPECT_EQ(bytesStoredBy([&](MyArchive& ar) { serializer.Serialize(source, ar, options); }),
                  one.stored);

        const auto load = [&](MyArchive& ar) { serializer.Serialize(target, ar, options); };
        const auto skipAndLoad = [&](MyArchive& ar) {
            serializer.Serialize(nullptr, ar, options);
            load(ar);
        };
        // A value of zeros comes first and is skipped. The real one loads correctly only if
        // skipping consumed exactly its size. Zeros are valid for each type, so skipping a bool
        // here leaves no comment about corruption.
        EXPECT_EQ(loadFrom(std::string(one.stored.size(), 0) + one.stored, skipAndLoad), NothingThrown);
        // Tries each shorter stream, from empty to one byte short.
        for (std::size_t length = 0; length < one.stored.size(); ++length)
            EXPECT_EQ(loadFrom(std::string(length, 1), load), CArchiveException::endOfFile);
        // Runs after the failed loads, so it also proves that they left the value loaded before
        // them untouched.
        EXPECT_EQ(std::string(target, 16), one.inMemory + std::string(16 - one.inMemory.size(), '*'));
    }
}

TEST(FieldSerializer, AcceptsFourBytesAsBoolAndSkipsAnyOther) {
    const FieldSerializer& serializer = *SerialSimple<bool>::Instance();
    bool value = false;
    const auto load = [&](MyArchive& ar) { serializer.Serialize(&value, ar, {}); };
    for (const char byte : {'T', 'F', '\1', '\0'}) {
        EXPECT_EQ(loadFrom({byte}, load), NothingThrown);
        EXPECT_EQ(value, byte == 'T' || byte == 1);
    }
    // The same byte raises an exception here, where the value is wanted, and passes below, where
    // it is skipped.
    EXPECT_EQ(loadFrom("\2", load), Archive::CorruptData);

    CommentRecorder journal;
    // Twelve skips exceed the limit of ten comments. The counter lasts as long as the process, so
    // tests that run earlier must not skip a corrupt bool.
    for (int i = 0; i < 12; ++i)
        EXPECT_EQ(loadFrom("\2", [&](MyArchive& ar) { serializer.Serialize(nullptr, ar, {}); }),
                  NothingThrown);
    EXPECT_EQ(journal.comments.size(), 10u);
}

TEST(FieldSerializer, WidensOneByteCharactersWithTheirSign) {
    TCHAR text[2] = {};
    loadFrom("A\xE9", [&](MyArchive& ar) {
        for (TCHAR& unit : text) TCHARSerializer::Instance()->Serialize(&unit, ar, {.charConverting = true});
    });
    EXPECT_EQ(text[0], u'A');
    // The byte 0xE9 is negative as a signed char, so the upper byte is filled with ones.
    EXPECT_EQ(text[1], 0xFFE9);
}

TEST(FieldSerializer, WritesAReferenceCountButNeverLoadsOrCopiesIt) {
    const FieldSerializer& serializer = *ReferenceCountSerializer::Instance();
    int count = 3;
    const int other = 9;
    EXPECT_EQ(bytesStoredBy([&](MyArchive& ar) { serializer.Serialize(&count, ar, {}); }), "\3\0\0\0"s);
    loadFrom("\7\0\0\0"s, [&](MyArchive& ar) { serializer.Serialize(&count, ar, {}); });
    serializer.copy(&count, &other);
    // Neither the 7 from the stream nor the 9 from `copy` may arrive.
    EXPECT_EQ(count, 3);
}

} // namespace
