/*
 * Tests the two stored forms of properties, the binary archive and the text. Both are checked by
 * writing a sample asset, reading it back and comparing. The text reader is also given cut,
 * altered and oversized input, for which it must return null, and single properties read prepared
 * tokens to show what is left of their value after a refusal.
 */
#include "Bedrock/Archive/Graph/Tests/ArchiveTesting.h"
#include "Bedrock/Properties/Assets/APropertyStorage.h"
#include "Bedrock/Properties/Assets/Tests/Samples.h"

#include <cmath>

namespace {

Owner<AProperty> parsed(const AString& text) { return Owner<AProperty>(AProperty::fromString(text)); }

// `tokens` are those behind the base's.
bool readInto(AProperty& property, const Arr<AString>& tokens) {
    // The base reads a name and two numbers first. With both at 0, the property's own tokens
    // follow directly.
    Arr<AString> record = {u"name", u"0", u"0"};
    record.concat(tokens);
    AProperty::AStorage storage(record);
    return property.read(storage);
}

} // namespace

TEST(PropertyArchive, GivesBackEveryKind) {
    const Owner<RenderingAsset> asset = allKinds();
    asset->setScene(u"Sphere");
    // Has more digits than the text form keeps; the archive must return them in full.
    addTo<APropertyDistance>(*asset, u"metric", 1.23456789, DisplayUnitType::DUT_METERS);
    const Owner<RenderingAsset> loaded = storedAndLoaded(*asset);
    EXPECT_TRUE(loaded->isEqual(*asset));
    EXPECT_EQ(static_cast<APropertyDistance*>((*loaded)[u"metric"])->getUnit(), DisplayUnitType::DUT_METERS);
    EXPECT_EQ(static_cast<APropertyList*>((*loaded)[u"list"])->getMemberType(), PropertyType::Double4);
    EXPECT_EQ(loaded->getClassPersistentName(), u"Asset");
    // The lowest byte is written first, so this number appears as the bytes 1 to 8 in rising
    // order; `\10` is octal for 8.
    EXPECT_NE(stored(APropertyLonglong(u"n", 0x0807060504030201)).find("\1\2\3\4\5\6\7\10"),
              std::string::npos);
}

TEST(PropertyText, HasItsFixedLayout) {
    const APropertyDouble1 number(u"abc", 1.2345678);
    // Each token is preceded by its length, so `abc` becomes `{3, abc},`. Doubles are rounded to
    // six significant digits: 1.2345678 is written as 1.23457, which is 7 characters.
    EXPECT_EQ(AProperty::toString(&number), u"{1, 6},{3, abc},{1, 0},{1, 0},{7, 1.23457},");
    // The reader also takes one token per line, and passes over blank lines and surrounding
    // spaces.
    EXPECT_TRUE(parsed(u" 4\n\nabc \n0\n0\n12\n")->isEqual(APropertyInteger(u"abc", 12)));
    EXPECT_EQ(AProperty::toString(nullptr), u"");
}

TEST(PropertyText, GivesBackEveryKindThatItCanHold) {
    const ReportRecorder reports;
    const Owner<RenderingAsset> asset = textKinds();
    addTo<APropertyInteger>(addTo<AProperties>(*asset), u"in a nameless collection", 5);
    addTo<APropertyDouble1>(*asset, u"infinite", -INFINITY);
    // NaN differs from itself under ==, so this passes only if isEqual treats two of them as
    // equal.
    addTo<APropertyFloat>(*asset, u"no number", NAN);
    EXPECT_TRUE(parsed(AProperty::toString(asset.get()))->isEqual(*asset));
    EXPECT_EQ(reports.warnings, Texts{u"Properties with no name - impossible?"});
}

// The texts must be the same to the letter, so null entries may not be included in the written
// counts either.
TEST(PropertyText, LeavesNullEntriesOut) {
    AProperties withNulls(u"c"), without(u"c");
    withNulls.add(nullptr);
    withNulls.getConnected().appendOne(nullptr);
    for (AProperties* collection : {&withNulls, &without}) addTo<APropertyInteger>(*collection, u"n", 1);
    EXPECT_EQ(AProperty::toString(&withNulls), AProperty::toString(&without));
}

// The channels are held as doubles, which the text rounds, and reading must still arrive at the
// same byte. The factor puts one value into three channels: 16 gives 0x101010.
TEST(PropertyText, KeepsEveryColorByte) {
    for (DWORD byte = 0; byte < 256; ++byte) {
        const APropertyDouble4 color(u"c", byte * 0x010101);
        EXPECT_EQ(static_cast<APropertyDouble4&>(*parsed(AProperty::toString(&color))).getValueAsColor(),
                  byte * 0x010101);
    }
}

TEST(PropertyText, SurvivesEveryCutAndAlteration) {
    const ReportRecorder reports;
    const AString text = AProperty::toString(textKinds().get());
    for (int i = 0; i < text.getLength(); ++i) {
        // Even a text that lacks just its last character is refused.
        EXPECT_FALSE(parsed(text.left(i))) << i;
        // The result is not checked, since some alterations still give a readable text; the call
        // must merely return. The loop also runs over the literal's terminating null, so seven
        // characters are tried at each position.
        for (const TCHAR unit : u"019-{,") parsed(text.left(i) + AString(unit, 1) + text.mid(i + 1));
    }
}

TEST(PropertyText, RefusesWhatItCannotReadWhole) {
    const ReportRecorder reports;
    AString deep;
    // Each level announces another one inside it. The reader has to give up before 20000 nested
    // calls use up the stack.
    for (int i = 0; i < 20000; ++i) deep += u"16\nn\n1\n";
    // The short texts hold a member count with nothing behind it, a negative count, a missing
    // value, a negative length and a length beyond the end. A count or length must be checked
    // before memory is reserved for it.
    for (const AString& text :
         Texts{u"1\nc\n0\n0\n2000000000\n", u"4\nn\n0\n-1\n5\n", u"13\nn\n0\n0\n", u"{-1, },",
               u"{2000000000, 4},", deep, AProperty::toString(allKinds().get())})
        EXPECT_FALSE(parsed(text));
}

TEST(PropertyText, KeepsAValueWhoseTokenIsRefused) {
    APropertyDouble3 point(u"p", XYZ(7, 8, 9).asVec3dPtr());
    // Reading stops at the first refused token: 7 has become 1, but 8 and 9 stay, and the 3 is not
    // used.
    EXPECT_FALSE(readInto(point, {u"1", u"x", u"3"}));
    EXPECT_EQ(point.getValueAsDoubles(), (Arr<double>{1, 8, 9}));

    APropertyULonglong wide(u"w", 3);
    // The first token is 2^64, one above the largest value. A token must also be used up whole, so
    // `12x` is refused and the 3 remains.
    for (const TCHAR* token : {u"18446744073709551616", u"12x", u""}) EXPECT_FALSE(readInto(wide, {token}));
    EXPECT_EQ(wide.getValue(), 3u);
    // A minus sign is accepted and wraps around, so -1 gives the largest value.
    EXPECT_TRUE(readInto(wide, {u"-1"}));
    EXPECT_EQ(wide.getValue(), ~UInt64(0));

    APropertyInteger narrow;
    EXPECT_FALSE(readInto(narrow, {u"2147483648"}));
    APropertyTime time(u"t", 2.0);
    EXPECT_FALSE(readInto(time, {u"Invalid DateTime"}));
    EXPECT_EQ(time.getValue().m_dt, 2);
}

// A member's record in a list has no type of its own; the list supplies it. Reading does not clear
// the list first, so the second read brings the size to 2.
TEST(PropertyText, AppendsToAListThatKnowsItsMemberType) {
    const ReportRecorder reports;
    const Arr<AString> oneMember = {u"1", u"m", u"0", u"0", u"42"};
    APropertyList list(PropertyType::Enumeration);
    EXPECT_TRUE(readInto(list, oneMember));
    EXPECT_TRUE(readInto(list, oneMember));
    ASSERT_EQ(list.size(), 2);
    // Members of an enumeration list report the integer type, yet equal an APropertyEnum of the
    // same name and value.
    EXPECT_EQ(list[1]->getType(), PropertyType::Integer);
    EXPECT_TRUE(list[1]->isEqual(APropertyEnum(u"m", 42)));

    APropertyList strings(PropertyType::String);
    EXPECT_FALSE(readInto(strings, oneMember));
    EXPECT_EQ(reports.warnings, Texts{u"Unsupported property list type"});
}
