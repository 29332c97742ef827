/*
 * Tests how collections and lists find, compare and change their members, including what they
 * refuse. The collection tests work without an edit scope. The list test puts its asset under a
 * TestScope, whose verdict and recorded trial copy show when a change is let through.
 */
#include "Bedrock/Properties/Assets/Tests/Samples.h"
#include "Testing/Refusal.h"

// The null member and the null connection are there to be skipped. The search by operator[] enters
// the assets connected to `first` before it moves on to the next member, so it meets the inner `x`
// first, whereas findByName stays with the direct members. Names are case-sensitive: `X` finds
// nothing.
TEST(AProperties, SearchesTheAssetsOfAMemberBeforeTheNextMember) {
    AProperties collection(u"c");
    collection.add(nullptr);
    auto& first = addTo<APropertyInteger>(collection, u"first");
    first.getConnected().appendOne(nullptr);
    RenderingAsset& map = connectTo(first, u"Map");
    const auto& inner = addTo<APropertyInteger>(map, u"x");
    const auto& member = addTo<APropertyInteger>(collection, u"x");
    const auto& own = connectTo(collection, u"Own");

    EXPECT_EQ(collection[u"x"], &inner);
    EXPECT_EQ(collection.findByName(u"x"), &member);
    EXPECT_EQ(collection[u"Map"], &map);
    EXPECT_EQ(collection[u"Own"], &own);
    EXPECT_EQ(collection[u"X"], nullptr);
    EXPECT_EQ(first.getConnectedPropertiesNames(), Arr<AString>{u"Map"});
    EXPECT_TRUE(collection.owns(&member));
    EXPECT_FALSE(collection.owns(&inner));
}

TEST(AProperties, MatchesMembersByName) {
    const auto collectionOf = [](const std::vector<std::pair<AString, int>>& members) {
        AProperties collection;
        for (const auto& [name, value] : members) addTo<APropertyInteger>(collection, name, value);
        return collection;
    };
    EXPECT_TRUE(collectionOf({{u"a", 1}, {u"b", 2}}).isEqual(collectionOf({{u"b", 2}, {u"a", 1}})));
    EXPECT_FALSE(collectionOf({{u"a", 1}, {u"b", 2}}).isEqual(collectionOf({{u"a", 1}, {u"c", 2}})));
    // Members with the same name must be paired off one by one. Comparing with just the first `a`
    // would set 2 against 1 here and fail, and using one `a` twice would let the next case pass.
    EXPECT_TRUE(collectionOf({{u"a", 1}, {u"a", 2}}).isEqual(collectionOf({{u"a", 1}, {u"a", 2}})));
    EXPECT_FALSE(collectionOf({{u"a", 1}, {u"a", 2}}).isEqual(collectionOf({{u"a", 1}, {u"a", 1}})));
}

TEST(AProperties, RefusesBadIndices) {
    AProperties collection;
    EXPECT_EQ(refusalOf([&] { collection.get(0); }).summary,
              u"ArgumentException(index): index is out of range.");
    // A bad index raises a different exception here than in get.
    EXPECT_EQ(refusalOf([&] { collection.getConnectedProperty(-1); }).summary,
              u"ArgumentOutOfRangeException(index): index is out of range.");
    connectTo(collection, u"a");
    connectTo(collection, u"b");
    EXPECT_EQ(refusalOf([&] { collection.getSingleConnectedAsset(); }).summary,
              u"InvalidOperationException: Asset is connected to more than one asset.");
}

TEST(APropertyList, ChangesOnlyAsTheAssetAllows) {
    RenderingAsset asset;
    auto& list = addTo<APropertyList>(asset, PropertyType::Integer, u"list");
    TestScope scope(asset);
    const auto values = [&] {
        std::vector<int> result;
        for (const auto& member : list.getValue())
            result.push_back(static_cast<APropertyInteger&>(*member).getValue());
        return result;
    };
    list.addNewAssetPropertyInteger(1);
    list.addNewAssetPropertyInteger(3);
    // Inserting 2 at index 1 turns {1, 3} into {1, 2, 3}.
    list.insertNewAssetPropertyInteger(2, 1);
    EXPECT_EQ(values(), (std::vector{1, 2, 3}));
    // The trial shown to the scope already contains the change, so after acceptance it equals the
    // real list.
    EXPECT_TRUE((*scope.lastTrial)[u"list"]->isEqual(list));
    list.removeAssetProperty(0);
    // The list is given its own members back. They must keep their values, stay editable and still
    // belong to the asset.
    list.setValue(list.getValue());
    EXPECT_TRUE(list[0]->isEditable());
    EXPECT_TRUE(asset.owns(list[1]));
    static_cast<APropertyInteger*>(list[0])->setValue(2);
    EXPECT_TRUE((*scope.lastTrial)[u"list"]->isEqual(list));

    // From here on the scope rejects each trial, yet a wrong type or index is reported as such, so
    // those checks come before the scope is asked.
    scope.accepts = false;
    APropertyFloat foreign;
    EXPECT_EQ(refusalOf([&] { list.addNewAssetPropertyDouble(1); }).summary,
              u"InvalidOperationException: Invalid property type.");
    EXPECT_EQ(refusalOf([&] { list.insertNewAssetPropertyInteger(9, 0); }).summary,
              u"ArgumentException(value): Invalid value for this APropertyList property.");
    EXPECT_EQ(refusalOf([&] { list.removeAssetProperty(0); }).summary,
              u"InvalidOperationException: Failed to remove the property.");
    EXPECT_EQ(refusalOf([&] { list.setValue({}); }).summary,
              u"ArgumentException(value): The input value is invalid for this AssetPropertyList property.");
    // Two members are left, so index 2 is already out of range. The index is checked before the
    // type, which would be refused too. As `foreign` is a local, a refused call must not take
    // ownership of it.
    EXPECT_EQ(refusalOf([&] { list.insert(&foreign, 2); }).summary,
              u"ArgumentException(index): index is out of range.");
    EXPECT_EQ(refusalOf([&] { list.add(&foreign); }).summary,
              u"ArgumentException(value): Invalid property type.");
    EXPECT_EQ(values(), (std::vector{2, 3}));
}
