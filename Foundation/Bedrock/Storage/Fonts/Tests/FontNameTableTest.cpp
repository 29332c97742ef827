/*
 * Checks readFamilyNames against one small hand-made name table. Its header is followed by records
 * of six numbers each, the last two being a string's length and offset in bytes, and then by the
 * text those offsets point into. The first test reads the table whole, the second cut short or
 * altered.
 */
#include "Bedrock/Storage/Fonts/FontNameTable.h"

#include "Testing/PrintText.h"

#include <vector>

namespace {

constexpr DWORD german = 0x407, swissGerman = 0x807, british = 0x809;

std::vector<BYTE> bigEndian(std::initializer_list<unsigned> numbers) {
    std::vector<BYTE> bytes;
    for (const unsigned number : numbers) bytes.insert(bytes.end(), {BYTE(number >> 8), BYTE(number)});
    return bytes;
}

// clang-format off
const std::vector<BYTE> table = bigEndian({
    0, 6, 78,
    1, 0, 0,       1, 2, 0,  // another platform
    3, 1, british, 2, 2, 0,  // not the family
    3, 1, british, 1, 4, 8,  // beyond the end
    3, 1, german,  1, 4, 2,
    3, 1, british, 1, 5, 0,  // an odd length
    3, 0, british, 1, 2, 8,
    u'A', u'B', u'C', u'D', u'E'});
// clang-format on

TEST(FontNameTable, TakesTheFamilyNamesThatLieInsideIt) {
    // The table has German but no Swiss German: 0x407 and 0x807 share the primary language 7, so
    // "BC" counts as local.
    const FontFamilyNames names = FontNameTable::readFamilyNames(table, swissGerman, u"@");
    EXPECT_EQ(names.english, u"@AB");
    EXPECT_EQ(names.local, u"@BC");
    EXPECT_EQ(names.all, (Arr<AString>{u"@BC", u"@AB", u"@E"}));
}

TEST(FontNameTable, ADamagedTableDoesNoHarm) {
    const auto countNames = [](const std::vector<BYTE>& bytes) {
        return FontNameTable::readFamilyNames(bytes, german, u"").all.size();
    };
    for (std::size_t at = 0; at < table.size(); ++at) {
        EXPECT_LT(countNames({table.begin(), table.begin() + std::ptrdiff_t(at)}), 3);
        std::vector<BYTE> altered = table;
        altered[at] ^= 0x41;
        // A change adds at most one name to the three.
        EXPECT_LE(countNames(altered), at < 4 ? 0 : 4); // another format, or more records than fit
    }
}

} // namespace
