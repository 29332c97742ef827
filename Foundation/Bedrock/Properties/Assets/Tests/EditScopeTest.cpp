/*
 * Tests the agreement between an asset and its edit scope. A setter needs a scope that calls the
 * property editable and then accepts a trial copy of the asset with the change made; otherwise the
 * asset stays as it was. Connecting and disconnecting assets is reported to the scope, and
 * TestScope's flags and its records of calls and trials make each of these steps visible.
 */
#include "Bedrock/Properties/Assets/Tests/Samples.h"
#include "Testing/Refusal.h"

#include <functional>

TEST(EditScope, DecidesOnEverySetter) {
    const Owner<RenderingAsset> asset = allKinds();
    // The first argument serves just to deduce the class for the cast. The member is looked up by
    // name at each call, in the asset as it then is.
    const auto member = [&]<class Class>(const Class&, const TCHAR* name) {
        return static_cast<Class*>((*asset)[name]);
    };
    // Each value differs from what the asset holds at that point, or the final check for a change
    // would fail. The two rows for `double4` run one after the other, and the second replaces the
    // color set by the first.
    const struct {
        const TCHAR* parameter;
        const TCHAR* publicClass;
        std::function<void()> set;
    } cases[] = {
        {u"value", u"Boolean", [&] { member(APropertyBoolean(), u"boolean")->setValue(false); }},
        {u"value", u"Enum", [&] { member(APropertyEnum(), u"enum")->setValue(1); }},
        {u"value", u"Integer", [&] { member(APropertyInteger(), u"integer")->setValue(1); }},
        {u"value", u"Float", [&] { member(APropertyFloat(), u"float")->setValue(1); }},
        {u"value", u"Double", [&] { member(APropertyDouble1(), u"double")->setValue(1); }},
        {u"value", u"Distance", [&] { member(APropertyDistance(), u"distance")->setValue(1); }},
        {u"value", u"String", [&] { member(APropertyString(), u"string")->setValue(u"new"); }},
        {u"xyz", u"DoubleArray3d", [&] { member(APropertyDouble3(), u"double3")->setValueAsXYZ({1, 1, 1}); }},
        {u"color", u"DoubleArray4d", [&] { member(APropertyDouble4(), u"double4")->setValueAsColor(255); }},
        {u"value", u"DoubleArray4d",
         [&] { member(APropertyDouble4(), u"double4")->setValueAsDoubles({4, 3, 2, 1}); }},
    };
    for (const auto& [parameter, publicClass, set] : cases) {
        const RenderingAsset before(*asset);
        // No scope is set at this point. That holds for later rows too, because the scope of the
        // previous pass has ended with its block.
        EXPECT_EQ(refusalOf(set).summary,
                  u"InvalidOperationException: The asset property is not editable. Asset can be "
                  u"edited only in an edit scope.");
        TestScope scope(*asset);
        scope.allowsEdits = false;
        EXPECT_EQ(refusalOf(set).summary, u"InvalidOperationException: The asset property is not editable.");
        scope.allowsEdits = true;
        scope.accepts = false;
        // For the XYZ row this gives "ArgumentException(xyz): The input value is invalid for this
        // AssetPropertyDoubleArray3d property."
        EXPECT_EQ(refusalOf(set).summary,
                  AString().format("ArgumentException(%s): The input value is invalid for this "
                                   "AssetProperty%s property.",
                                   parameter, publicClass));
        // Compared after all three refusals, so none of them may leave a partial change behind.
        EXPECT_TRUE(asset->isEqual(before));
        scope.accepts = true;
        set();
        EXPECT_FALSE(asset->isEqual(before));
        EXPECT_TRUE(asset->isEqual(*scope.lastTrial));
    }
}

// A refusal carries the signature of the operation that raised it, so the expected text must match
// the declaration, parameter types included.
TEST(EditScope, NamesTheOperationThatRefused) {
    RenderingAsset asset;
    auto& color = addTo<APropertyDouble4>(asset, u"color");
    EXPECT_EQ(refusalOf([] { APropertyString().isValidValue(u""); }).id.getFunction(),
              u"bool __cdecl APropertyString::isValidValue(const class AString) const");
    TestScope scope(asset);
    scope.accepts = false;
    EXPECT_EQ(refusalOf([&] { color.setValueAsColor_(1); }).id.getFunction(),
              u"void __cdecl APropertyDouble4::setValueAsColor_(unsigned long)");
    scope.accepts = true;
    // When the scope names no owning asset, the property is not editable and the validity check
    // answers false instead of throwing, although the scope accepts.
    scope.owner = nullptr;
    EXPECT_FALSE(color.isEditable());
    EXPECT_FALSE(color.isValidValue(DWORD(1)));
}

TEST(EditScope, IsNotifiedOfConnections) {
    RenderingAsset asset, map(u"Map", RenderingAssetType::Colormap);
    auto& color = addTo<APropertyDouble4>(asset, u"color");
    // Builds a chain in which `Outer` hangs on the color and `Inner` on a member of `Outer`, to
    // show the order of the notifications.
    connectTo(addTo<APropertyFloat>(connectTo(color, u"Outer"), u"amount"), u"Inner");
    TestScope scope(asset);
    EXPECT_EQ(refusalOf([&] { color.addConnectedAsset(u"Bitmap"); }).summary,
              u"InvalidOperationException: Asset property is already connected to one asset.");
    color.removeConnectedAsset();
    EXPECT_EQ(refusalOf([&] { color.addConnectedAsset(u"Wood"); }).summary,
              u"ArgumentException(schema): The schema name is not valid.");

    // A rejected connection is dropped without an exception, unlike a rejected value, and leaves
    // no entry in `calls`.
    scope.accepts = false;
    color.addConnectedAsset(&map);
    color.addCopyAsConnectedAsset(&map);
    EXPECT_EQ(color.getSingleConnectedAsset(), nullptr);
    scope.accepts = true;
    color.addCopyAsConnectedAsset(&map);
    EXPECT_TRUE(asset.isEqual(*scope.lastTrial));
    asset.setIsEditable(nullptr);
    // The inner asset is reported before the outer one, both on attaching and on detaching. An
    // asset can already validate when its attachment is reported, and no longer can when its
    // detachment is. Ending the scope detaches `Map` just as a removal would.
    EXPECT_EQ(scope.calls, (Texts{u"attach Inner inside", u"attach Outer inside", u"detach Inner outside",
                                  u"detach Outer outside", u"attach Map inside", u"detach Map outside"}));

    asset.setIsEditable(&scope);
    color.removeConnectedAsset();
    // The scope makes the new asset through connectNewAsset and names it after the schema, so it
    // can be found as `Bitmap`.
    color.addConnectedAsset(u"Bitmap");
    EXPECT_NE(color.getConnectedProperty(u"Bitmap"), nullptr);
}

TEST(EditScope, AlsoHoldsWhatIsAssignedOrAdded) {
    RenderingAsset asset;
    connectTo(addTo<APropertyDouble4>(asset, u"color"), u"Map");
    addTo<APropertyList>(asset, PropertyType::Integer, u"list").addNewAssetPropertyInteger_(1);
    const Owner<RenderingAsset> before(asset.clone());
    TestScope scope(asset);
    // Assigning replaces the contents, so the old `Map` is detached and the copied one attached to
    // the same scope.
    asset.assign(*before);
    EXPECT_EQ(scope.calls, (Texts{u"attach Map inside", u"detach Map outside", u"attach Map inside"}));
    // These setters would throw if the assigned members, the list's members or a member added
    // later were not under the scope.
    static_cast<APropertyDouble4*>(asset[u"color"])->setValueAsColor(255);
    static_cast<APropertyInteger*>((*static_cast<APropertyList*>(asset[u"list"]))[0])->setValue(2);
    addTo<APropertyInteger>(asset, u"new").setValue(3);
}

// isValidProperty takes over its candidate and destroys it whatever the result, even when it
// throws. A caller must not use the pointer afterwards.
TEST(EditScope, JudgesACandidateThatIsAlwaysDestroyed) {
    RenderingAsset asset;
    addTo<APropertyInteger>(asset, u"plain");
    addTo<APropertyList>(asset, PropertyType::Integer, u"list").addNewAssetPropertyInteger_(1);
    // Gives "valid", the text of the refusal, or an empty text when the answer is false without an
    // exception.
    const auto outcome = [&](AProperty* candidate) {
        const WeakPointer<AProperty> link(candidate);
        bool isValid = false;
        const AString refusal = refusalOf([&] { isValid = asset.isValidProperty(candidate); }).summary;
        EXPECT_FALSE(link);
        return isValid ? AString(u"valid") : refusal;
    };
    EXPECT_EQ(outcome(new APropertyInteger(u"plain")),
              u"InvalidOperationException: Cannot check validity for a property "
              u"not being edited in AppearanceAssetEditScope.");
    const TestScope scope(asset);
    // An unknown name is merely not valid, while a wrong type for a known name is refused with an
    // exception.
    EXPECT_EQ(outcome(new APropertyInteger(u"missing")), u"");
    EXPECT_EQ(outcome(new APropertyInteger(u"plain")), u"valid");
    EXPECT_EQ(outcome(new APropertyFloat(u"list")), u"ArgumentException(value): Invalid property type.");
    EXPECT_EQ(outcome(new APropertyInteger(u"list")), u"valid");
    // A candidate named after a list is tried as a further member: the one already there plus the
    // candidate make 2. It is added in the trial and not in the asset itself.
    EXPECT_EQ(static_cast<APropertyList*>((*scope.lastTrial)[u"list"])->size(), 2);
}
