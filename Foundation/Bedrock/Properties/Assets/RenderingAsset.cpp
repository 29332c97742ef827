/*
 * Copies, compares, stores and names rendering assets, and asks an edit scope to judge changes to
 * them. The collection base handles the members, and the methods here add the data that belongs to
 * the asset itself. Cloning has a second route for assets named "Decal", which rebuilds their
 * chain of surface materials link by link. Validation puts the changed property into a clone and
 * lets the scope judge that, so this asset stays as it is. Display names are loaded once and serve
 * lookups in both directions.
 */
#include "Bedrock/Properties/Assets/RenderingAsset.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Core/Values/ResourceId.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Properties/Assets/AppearanceAssetEditScopeInterface.h"
#include "Bedrock/Properties/Assets/APropertyList.h"
#include "Bedrock/Properties/Assets/APropertyReference.h"
#include "Bedrock/Properties/Assets/APropertyScalars.h"
#include "Bedrock/Properties/Assets/APropertyStorage.h"
#include "Bedrock/Properties/Assets/PropertyInternals.h"
#include "Bedrock/Raster/ARasterImage.h"
#include "Platform/Base/NeverDestroyed.h"

namespace {

constexpr const TCHAR* surfaceMaterial = u"surface_material";

// In the order of RenderingAssetType.
constexpr struct {
    const TCHAR* name;
    int id;
} displayNames[] = {
    {u"IDS_PHOTO_ASSET_INVALID", 10097},      {u"IDS_PHOTO_ASSET_GENERIC", 10088},
    {u"IDS_PHOTO_ASSET_CAMERA", 10089},       {u"IDS_PHOTO_ASSET_LIGHTING", 10090},
    {u"IDS_PHOTO_ASSET_APPEARANCE", 10091},   {u"IDS_PHOTO_ASSET_CONTENT_RPC", 10094},
    {u"IDS_PHOTO_ASSET_DECAL", 10096},        {u"IDS_PHOTO_ASSET_SETTING", 10093},
    {u"IDS_PHOTO_ASSET_ENVIRONMENT", 10092},  {u"IDS_PHOTO_ASSET_EXPOSURE", 10095},
    {u"IDS_PHOTO_ASSET_PREVIEWSCENE", 10112}, {u"IDS_PHOTO_ASSET_DAYLIGHTPORTAL", 10113},
};

// Copies name, type and all members but the surface material. Returns null for what is no asset of a known
// type.
Owner<RenderingAsset> bareCopy(const RenderingAsset* asset) {
    // A type that came from a file can be any number, and the constructor below checks its type,
    // so unknown ones are turned away first.
    if (!asset || !Enum::isValid(asset->getAssetType())) return nullptr;
    auto copy = makeOwner<RenderingAsset>(asset->getName(), asset->getAssetType());
    for (int i = 0; i < asset->size_(); ++i) {
        const AProperty* const member = asset->get_(i);
        // The surface material is left out because cloneDecal adds a new one; copied here as well,
        // it would appear twice.
        if (member && member->getName() != surfaceMaterial) copy->add(member->clone());
    }
    return copy;
}

int priorityOf(const RenderingAsset& asset) {
    // The cast gives null for a member of another class too, so a "sort_order" that is no integer
    // property also counts as 0.
    const auto* const order = dynamic_cast<const APropertyInteger*>(asset[u"sort_order"]);
    return order ? order->getValue() : 0;
}

} // namespace

BEDROCK_DEFINE_PERSISTENT(RenderingAsset,
                          .persistentName = RenderingAsset::hasPersistentName(static_cast<int*>(nullptr))) {
    DD_ENTRY(m_sLibrary);
    DD_ENTRY(m_sScene);
    DD_ENTRY(m_oImage);
    DD_ENTRY(m_eAssetType);
}

RenderingAsset::RenderingAsset() : RenderingAsset(GENERIC, RenderingAssetType::Invalid) {}

RenderingAsset::RenderingAsset(const AString& name, RenderingAssetType::Enum eType)
    : AProperties(name), m_eAssetType(eType) {
    CHECK_ENUM(eType);
}

// The preview has a single owner, so it is duplicated and not shared.
RenderingAsset::RenderingAsset(const RenderingAsset& other)
    : AProperties(other), m_title(other.m_title), m_sLibrary(other.m_sLibrary), m_sScene(other.m_sScene),
      m_oImage(other.copyImage()), m_eAssetType(other.m_eAssetType) {}

RenderingAsset::~RenderingAsset() = default;

void RenderingAsset::dump(ADumpContext& dc) const {
    // A number without a name, and All, are both printed as Invalid.
    const bool hasName = Enum::isValid(m_eAssetType) && m_eAssetType != RenderingAssetType::All;
    dc << "Rendering Asset of type 'RT_"
       << Enum::getNameAsConstChar(hasName ? m_eAssetType : RenderingAssetType::Invalid) << "':\n";
    AProperties::dump(dc);
}

void RenderingAsset::assign(const AProperty& other) {
    // The collection comes last, since replacing it may destroy `other`.
    if (const auto* const asset = dynamic_cast<const RenderingAsset*>(&other)) {
        m_oImage = asset->copyImage();
        m_title = asset->m_title;
        m_sLibrary = asset->m_sLibrary;
        m_sScene = asset->m_sScene;
        m_eAssetType = asset->m_eAssetType;
    }
    // A plain collection skips the block above, so the asset keeps its own library, scene, type,
    // title and preview.
    AProperties::assign(other);
}

RenderingAsset* RenderingAsset::clone() const {
    // If any link of the chain cannot be copied, cloneDecal gives null and the full copy is made
    // instead.
    if (getName() == u"Decal")
        if (Owner<RenderingAsset> copy = cloneDecal()) return copy.relinquish();
    return new RenderingAsset(*this);
}

Owner<RenderingAsset> RenderingAsset::cloneDecal() const {
    Owner<RenderingAsset> first = bareCopy(this);
    if (!first) return nullptr;
    RenderingAsset* last = first.get();
    const AProperty* material = findByName_(surfaceMaterial);
    // `last` is the copy being extended. For A linked to B linked to C, the copy of A gets a
    // reference owning a copy of B, and that one a reference owning a copy of C. The loop ends at
    // an asset without a surface material.
    while (material) {
        auto* const reference = new APropertyReference(surfaceMaterial);
        last->add(reference);
        // A link with no connected property, or with several, ends the chain with an empty
        // reference.
        if (material->getNumberOfConnectedProperties_() != 1) break;
        const auto* const source = dynamic_cast<const RenderingAsset*>(material->getConnectedProperty_(0));
        Owner<RenderingAsset> copy = bareCopy(source);
        // This also protects the use of `source` below, which is null when the connected property
        // is no asset.
        if (!copy) return nullptr;
        // Taken before the move, which empties `copy` but leaves the asset itself where it is.
        last = copy.get();
        reference->getConnected().appendOne(std::move(copy));
        material = source->findByName_(surfaceMaterial);
    }
    return first;
}

bool RenderingAsset::isEqual(const AProperty& other) const {
    const auto* const asset = dynamic_cast<const RenderingAsset*>(&other);
    if (!asset) return AProperties::isEqual(other);
    return AProperties::isEqual(other) && m_eAssetType == asset->m_eAssetType &&
           m_sScene == asset->m_sScene && m_sLibrary.compareNoCase(asset->m_sLibrary) == 0 &&
           getName() == asset->getName();
}

bool RenderingAsset::write(AStorage& storage) const {
    AProperties::write(storage);
    // The read method takes these two in the same order. Scene, title and preview are not written.
    storage.addToken(m_sLibrary);
    storage.addInteger(m_eAssetType);
    return true;
}

bool RenderingAsset::read(AStorage& storage) {
    AProperties::read(storage);
    m_sLibrary = storage.nextToken();
    m_eAssetType = RenderingAssetType::Enum(storage.nextInteger(/*fallback=*/-1));
    // Tested before the library, since a failed storage yields empty tokens and the warning would
    // then mislead.
    if (storage.hasFailed()) return false;
    if (!m_sLibrary.isEmpty()) return true;
    dbgWarn("RenderingAsset Library cannot be empty");
    return false;
}

const Arr<AString>& RenderingAsset::getTypeNames() {
    static const NeverDestroyed<Arr<AString>> names([] {
        Arr<AString> loaded;
        for (const auto& [name, id] : displayNames) loaded.appendOne(AString().loadStr(ResourceId(name, id)));
        // The table fills the first twelve places, 0 to 11. The types after them get empty names,
        // so they can still be used as an index.
        loaded.resize(RenderingAssetType::Decalmap + 1);
        return loaded;
    }());
    return *names;
}

const AString& RenderingAsset::getAssetTypeName(RenderingAssetType::Enum type) {
    CHECK_ENUM(type);
    return getAssetTypeName_(type);
}

const AString& RenderingAsset::getAssetTypeName_(RenderingAssetType::Enum type) {
    static const NeverDestroyed<AString> none;
    const Arr<AString>& names = getTypeNames();
    // Both bounds are needed for numbers that came from a file. The shared empty string lets the
    // method return a reference in that case too.
    return type >= 0 && type < names.size() ? names[type] : *none;
}

RenderingAssetType::Enum RenderingAsset::getAssetTypeByName_(const AString& name) {
    const Arr<AString>& names = getTypeNames();
    const AString* const found = std::ranges::find(names, name);
    // Without the test for an empty name, the search would stop at the first type that has no
    // display name and return it.
    if (name.isEmpty() || found == names.end()) return RenderingAssetType::Invalid;
    return RenderingAssetType::Enum(found - names.begin());
}

bool RenderingAsset::isValidProperty(AProperty* pProperty) const {
    // Ownership is taken before the checks, so the property is destroyed even when one of them
    // throws.
    Owner<AProperty> candidate(pProperty);
    CHECK_POINTER(pProperty);
    CHECK_IN_EDIT_SCOPE();
    return isValidProperty_(candidate.relinquish());
}

bool RenderingAsset::isValidProperty_(AProperty* property) const {
    Owner<AProperty> candidate(property);
    const AProperty* const existing = findByName_(candidate->getName());
    const AppearanceAssetEditScopeInterface* const scope = getEditScope_();
    // A property whose name no member has is refused without asking the scope.
    if (!existing || !scope) return false;

    const auto* const existingList = dynamic_cast<const APropertyList*>(existing);
    // A single item offered to a list is tried at its end: [a, b] and c become [a, b, c]. A
    // candidate that is itself a list replaces the whole list.
    if (existingList && candidate->getType() != PropertyType::List) {
        Owner<APropertyList> list(existingList->clone());
        list->add(candidate.get());
        (void)candidate.relinquish();
        candidate = std::move(list);
    }
    const Owner<RenderingAsset> trial(clone());
    // The old member goes first, so that the trial does not hold two of the same name. `existing`
    // belongs to this asset, not to the trial, and stays valid.
    trial->removeByName(existing->getName());
    trial->add(candidate.relinquish());
    return scope->validateRenderingAsset(trial.get());
}

bool EnvironmentAssetPriorityComparer::operator()(const RenderingAsset* a, const RenderingAsset* b) const {
    // Both pointers must be non-null. Equal orders give false both ways, as a sort requires.
    return priorityOf(*a) < priorityOf(*b);
}
