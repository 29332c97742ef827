/*
 * Checks the order, case folding and iteration of String3Map, then the listing of a UsernameSet
 * and the test for a rectangle's extent.
 */
#include "Bedrock/Core/Text/String3Map.h"

#include "Bedrock/Core/Text/Username.h"
#include "Bedrock/Core/Values/ScreenRectangle.h"
#include "Testing/PrintText.h"

#include <optional>

TEST(String3Map, WalksItsOwnTriplesInTheOrderOfTheKeys) {
    std::optional<String3Map> source(std::in_place);
    source->insert(u"b", u"x", u"3");
    source->insert(u"a", u"y", u"2");
    source->insert(u"a", u"x", u"0");
    source->insert(u"A", u"X", u"1");
    source->initNext();
    // The copy is made after initNext and outlives its source, so its walk must refer to its own
    // triples and not to those of the source.
    String3Map map = *source;
    source.reset();

    AString walk, key1, key2, value;
    while (map.getNext(&key1, &key2, &value)) walk.append(key1 + key2 + value + u" ");
    // Inserting A and X replaced the value 0 by 1 but kept the keys as first spelled.
    EXPECT_EQ(walk, u"ax1 ay2 bx3 ");
    EXPECT_TRUE(map.lookup(u"B", u"X", &value));
    EXPECT_FALSE(map.lookup(u"b", u"y", &value));
    // The failed lookup has left the value of the one before it.
    EXPECT_EQ(value, u"3");
    map.clear();
    EXPECT_FALSE(map.getNext(nullptr, nullptr, nullptr));
}

TEST(UsernameSet, HoldsEachUserOnceAndListsThemAll) {
    const UsernameSet names = {"b", "A", "c", "a"};
    AString text = u"by ";
    names.format(&text, u", ");
    EXPECT_EQ(text, u"by A, b, c");
    EXPECT_EQ(Username("a"), Username("A"));
}

TEST(ScreenRectangle, IsNormalizedOnlyWithAnExtent) {
    EXPECT_TRUE(ScreenRectangle(1, 1, 2, 2).copy()->isNormalized());
    EXPECT_FALSE(ScreenRectangle(1, 1, 1, 2).isNormalized());
    EXPECT_FALSE(ScreenRectangle(1, 2, 2, 2).isNormalized());
}
