/*
 * Tests what is particular to rendering assets: cloning decals, type names, sort order, thumbnail
 * paths, images, and the registry of managers. The thumbnail tests pass paths through an asset
 * that holds just that property, and the image tests compare pixels after copying, storing and
 * repeated setting. The registry test follows reference counts to show who holds a manager.
 */
#include "Bedrock/Archive/Graph/Tests/ArchiveTesting.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Properties/Assets/Tests/Samples.h"
#include "Bedrock/Raster/Tests/RasterTest.h"
#include "Bedrock/Storage/Files/FileUtil.h"

namespace {

AString thumbnailOf(const AString& path, bool createFolder = false) {
    RenderingAsset asset;
    addTo<APropertyString>(asset, RenderingAsset::THUMBNAIL, path);
    return asset.getExternalThumbnailFile(createFolder);
}

using AssetImage = RasterTest;

} // namespace

// Cloning a decal keeps the chain of assets linked through `surface_material` but drops the scene,
// and the first link changes from an integer to a reference. In the last asset the unconnected
// `surface_material` is replaced by a new one at the end, so `kept` moves from index 1 to 0.
TEST(RenderingAsset, ClonesADecalAsABareChain) {
    RenderingAsset decal(u"Decal", RenderingAssetType::Decal);
    decal.setScene(u"Wall");
    RenderingAsset& first = connectTo(addTo<APropertyInteger>(decal, u"surface_material"), u"First");
    RenderingAsset& second = connectTo(addTo<APropertyInteger>(first, u"surface_material"), u"Second");
    addTo<APropertyInteger>(second, u"surface_material");
    addTo<APropertyInteger>(second, u"kept");

    const Owner<RenderingAsset> copy(decal.clone());
    EXPECT_EQ(copy->getScene(), u"");
    EXPECT_EQ(copy->get(0)->getType(), PropertyType::Reference);
    RenderingAsset* const last = copy->get(0)->getSingleConnectedAsset()->get(0)->getSingleConnectedAsset();
    ASSERT_EQ(last->size(), 2);
    EXPECT_EQ(last->get(0)->getName(), u"kept");
    EXPECT_EQ(last->get(1)->getName(), u"surface_material") << "so that a material can be connected";

    const Owner<AProperty> ofUnknownType(AProperty::fromString(u"15\nDecal\n0\n0\n0\nlibrary\n99"));
    EXPECT_TRUE(Owner<AProperty>(ofUnknownType->clone())->isEqual(*ofUnknownType));
}

TEST(RenderingAsset, NamesItsTypes) {
    EXPECT_EQ(RenderingAsset::getAssetTypeName(RenderingAssetType::Decal), u"Decal");
    // `All` has no name of its own, and the empty name leads to `Invalid` rather than back to
    // `All`.
    EXPECT_EQ(RenderingAsset::getAssetTypeName(RenderingAssetType::All), u"");
    EXPECT_EQ(RenderingAsset::getAssetTypeByName(u"Environment"), RenderingAssetType::Environment);
    EXPECT_EQ(RenderingAsset::getAssetTypeByName(u""), RenderingAssetType::Invalid);
}

// A sort order of the wrong type counts as 0, not as the 9 in its text: it comes after -1 and
// before 1.
TEST(RenderingAsset, SortsByItsIntegerOrder) {
    RenderingAsset early, late, mistyped;
    addTo<APropertyInteger>(early, u"sort_order", -1);
    addTo<APropertyInteger>(late, u"sort_order", 1);
    addTo<APropertyString>(mistyped, u"sort_order", u"9");
    EXPECT_TRUE(EnvironmentAssetPriorityComparer()(&early, &mistyped));
    EXPECT_TRUE(EnvironmentAssetPriorityComparer()(&mistyped, &late));
}

// A relative path with two folders or more is returned untouched, and one with fewer is put below
// the temporary folder. An absolute path keeps what follows `\temp\`, or else just its file name,
// in lower case. If the rest still contains `..`, it is cut to the file name: `..\..\home\x.png`
// becomes `x.png`. For `c:\temp\..` even the file name is `..`, so the result is empty.
TEST(RenderingAsset, KeepsThumbnailsInsideTheTemporaryFolder) {
    const AString temp = FileUtil::tempDirectory();
    const std::pair<AString, AString> cases[] = {
        {u"Maps/Wood/A.png", u"Maps/Wood/A.png"},
        {u"A.png", temp + u"A.png"},
        {u"D:/Users/Temp/Sub/A.png", temp + u"sub\\a.png"},
        {temp + u"Sub\\A.png", temp + u"sub\\a.png"},
        {u"D:\\Elsewhere\\A.png", temp + u"a.png"},
        {u"c:\\temp\\..\\..\\home\\x.png", temp + u"x.png"},
        {u"../x.png", temp + u"x.png"},
        {u"c:\\temp\\..", u""},
    };
    for (const auto& [path, expected] : cases) EXPECT_EQ(thumbnailOf(path), expected);
    EXPECT_EQ(RenderingAsset().getExternalThumbnailFile(/*createFolder=*/false), u"");

    // A new GUID gives a folder that does not exist yet, so finding it afterwards proves that the
    // call created it.
    const AString folder = FileUtil::getGUIDString().toLower();
    thumbnailOf(u"D:\\temp\\" + folder + u"\\a.png", /*createFolder=*/true);
    EXPECT_TRUE(FileUtil::dirExists(temp + folder));
}

// A path below a library folder stays where it is, in normalized form. The empty entry must match
// nothing, and the relative one is resolved before the comparison. `D:\Materials` is not below
// `D:\Mat`, because the compared prefix ends in a backslash.
TEST(RenderingAsset, LeavesThumbnailsInAMaterialLibrary) {
    const_cast<Arr<AString>&>(getOptionsForWrite()->getMaterialLibraryPaths()) = {u"", u"D:\\Mat",
                                                                                  u"..\\Render"};
    EXPECT_EQ(thumbnailOf(u"D:/MAT/Wood/A.png"), u"d:\\mat\\wood\\a.png");
    const AString besideProgram = AutoName::unrelativizePath(u"..\\Render\\a.png").toLower();
    EXPECT_EQ(thumbnailOf(besideProgram), besideProgram);
    EXPECT_EQ(thumbnailOf(u"D:\\Materials\\A.png"), FileUtil::tempDirectory() + u"a.png");
}

TEST_F(AssetImage, SurvivesCopyingAndStoring) {
    RenderingAsset asset;
    EXPECT_EQ(asset.getImage(), nullptr);
    // This image is just a bitmap without stored bytes, so setImage has to encode it before the
    // asset can be archived.
    asset.setImage(bitmapImage(sixColors).relinquish());
    const Owner<RenderingAsset> loaded = storedAndLoaded(RenderingAsset(asset));
    EXPECT_EQ(pixelsOf(Owner<ARasterImage>(loaded->getImage())), sixColors);

    auto* const encoded = new ARasterImage(bitmapImage(sixColors)->detachHBITMAP());
    asset.setImage(encoded);
    // The asset already owns this pointer, and taking it again would destroy the image that it is
    // about to keep. The check comes first, so the picture is still intact afterwards.
    EXPECT_THROW(asset.setImage(encoded), DualOwnership);
    EXPECT_EQ(pixelsOf(Owner<ARasterImage>(asset.getImage())), sixColors);
}

TEST_F(AssetImage, ShowsATransparentPictureThatWasOpened) {
    auto opened = makeOwner<ARasterImage>();
    ASSERT_TRUE(
        opened->openImage(pngOf(Pictor::RgbModel(), 2, {{0xFF, 0, 0, 0xFF, 0, 0, 0, 0}}), nullptr, nullptr));
    RenderingAsset asset;
    asset.setImage(opened.relinquish());
    // The second pass feeds the result of getImage back in. The transparent pixel survives because
    // getImage copies the stored bytes along with the rendered bitmap.
    for (int i = 0; i < 2; ++i) {
        Owner<ARasterImage> image(asset.getImage());
        ASSERT_TRUE(image);
        EXPECT_EQ(rendered(*image), (Pixels{{red, 0}}));
        asset.setImage(image.relinquish());
    }
}

TEST(RenderingAssetManager, IsRegisteredOnceForEachIdentifier) {
    const ReportRecorder reports;
    const RenderingAsset asset;
    // Expects that no manager is registered yet. A missing registry gives null without a warning,
    // so the one recorded at the end comes from the empty identifier.
    EXPECT_EQ(TestManager::getManagerFor(&asset), nullptr);
    const RefPtr<RenderingAssetManager> upper(new TestManager(u"B")), lower(new TestManager(u"b"));
    RenderingAssetManager::registerManager(upper.get());
    // Registering the same manager again replaces its own entry, so the count stays at 2: one for
    // `upper` and one for the registry.
    RenderingAssetManager::registerManager(upper.get());
    EXPECT_EQ(upper->getRefCt().get(), 2);
    // `b` and `B` are the same key, so `lower` takes the place of `upper`, whose count falls back
    // to 1.
    RenderingAssetManager::registerManager(lower.get());
    EXPECT_EQ(upper->getRefCt().get(), 1);
    EXPECT_EQ(TestManager::getManagerFor(u"B"), lower.get());

    RenderingAssetManager::registerManager(new TestManager(u"a")); // released at the end of the process
    // Both registered managers support the asset's library, and `a` sorts before `b`.
    EXPECT_EQ(TestManager::getManagerFor(&asset)->getLibraryIdentifier(), u"a");
    RenderingAssetManager::unregisterManager(u"B");
    EXPECT_EQ(lower->getRefCt().get(), 1);
    EXPECT_EQ(TestManager::getManagerFor(u""), nullptr);
    EXPECT_EQ(reports.warnings, Texts{u"Invalid Argument : Library Identifier is Empty"});
}
