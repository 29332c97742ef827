/*
 * Checks how names and ids are matched, and which map answers to a name when maps are made,
 * destroyed, removed or renamed. The maps reach the shared manager by being given a name, and
 * lookups there show who holds it. The tests use the same few names in one manager, so each relies
 * on its maps letting go of them at the end.
 */
#include "Bedrock/Storage/Resources/ResourceMap.h"
#include "Bedrock/Managers/Libraries/ManageResourceMap.h"
#include "Platform/System/Modules.h"
#include "Testing/PrintText.h"

namespace {

// "A" and "a" are one name with two ids, "A" and "B" two names with one id. The null name ends the
// list.
constexpr ResourceName names[] = {{"A", 5}, {"B", 5}, {"a", 7}, {nullptr, 0}};

} // namespace

// "A" gives 7, as the later "a" replaces its 5, while id 5 gives "A", which stands before "B". An
// unknown name gives 0 and an unknown id an empty text.
TEST(ResourceMap, TheFirstNameOfAnIdAndTheLastIdOfANameCount) {
    const ResourceSymbolBinding binding(nullptr, names);
    EXPECT_EQ(binding.getSymbolId(u"A"), 7u);
    EXPECT_EQ(binding.getSymbolId(u"b"), 5u);
    EXPECT_EQ(binding.getSymbolId(u"C"), 0u);
    EXPECT_EQ(binding.getSymbolName(5), u"A");
    EXPECT_EQ(binding.getSymbolName(6), u"");
}

TEST(ResourceMap, IsFoundByNameWhileItExists) {
    const HMODULE module = GetModuleHandleW(u"Bedrock");
    ManageResourceMap& manager = manageResourceMap();
    Owner<ResourceMap> map = ResourceMap::createFileBasedResourceMap(nullptr, module, names);
    map->setProjectSetName(u"View");
    // Asked in other letters than it was named, as case does not count.
    EXPECT_EQ(manager.lookupDll(u"view"), map.get());

    map.destroy();
    EXPECT_FALSE(manager.lookupDll(u"View"));
    // The destroyed map must have freed its name, or this one could not be found under it.
    map = ResourceMap::createFileBasedResourceMap(nullptr, module, names); // as a reloaded module does
    map->setProjectSetName(u"View");
    EXPECT_EQ(manager.lookupDll(u"View"), map.get());
}

TEST(ResourceMap, ThatHasLostItsNameToAnotherLeavesItToThat) {
    const HMODULE module = GetModuleHandleW(u"Bedrock");
    const Owner<ResourceMap> first = ResourceMap::createFileBasedResourceMap(nullptr, module, names);
    const Owner<ResourceMap> second = ResourceMap::createFileBasedResourceMap(nullptr, module, names);
    for (ResourceMap* const map : {first.get(), second.get()}) map->setProjectSetName(u"View");
    // The second map has taken the name, so removing the first must leave the entry alone.
    manageResourceMap().removeMap(first.get());
    EXPECT_EQ(manageResourceMap().lookupDll(u"View"), second.get());
    manageResourceMap().removeMap(second.get());
    EXPECT_FALSE(manageResourceMap().lookupDll(u"View"));
}

// The product map starts without a module of its own. When the other map is given the same name,
// its module becomes the product's source of non-localized resources, and its former name leads
// nowhere.
TEST(ResourceMap, TheFirstProductMapTakesOverTheOthersResources) {
    const HMODULE module = GetModuleHandleW(u"Bedrock");
    const Owner<ResourceMap> product = ResourceMap::createFileBasedResourceMap(names, nullptr, nullptr);
    const Owner<ResourceMap> other = ResourceMap::createFileBasedResourceMap(nullptr, module, names);
    product->setProjectSetName(u"Ostin");
    other->setProjectSetName(u"View");
    EXPECT_EQ(manageResourceMap().lookupDll(u"View"), other.get());
    other->setProjectSetName(u"Ostin");
    EXPECT_EQ(product->getNonLocalized()->getInstance(), module);
    EXPECT_FALSE(manageResourceMap().lookupDll(u"View"));
}
