/*
 * Checks that a string may be an argument of its own change.
 */
#include "Bedrock/Core/AString.h"

#include "Testing/PrintText.h"

TEST(AString, IsFormattedFromItsOwnText) {
    AString text(u"wall");
    EXPECT_EQ(text.format(u"%s(%d)", text, 2), u"wall(2)");
    EXPECT_EQ(text.append(text), u"wall(2)wall(2)");
}
