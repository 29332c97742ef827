/*
 * Implements what properties have in common: deep copies, comparison, storage, connected assets
 * and the link to an edit scope. A new connection is first tried on a copy: the property is cloned
 * with the asset as its sole connection, put into a copy of its list if it is in one, and shown to
 * the owning asset that the scope names. Only if that accepts it does connect() store the asset
 * and attach it to the scope. Checked operations test the scope and their arguments, then call the
 * form with the trailing underscore. Changes that replace parts take the property out of its scope
 * first and enter it again afterwards.
 */
#include "Bedrock/Properties/Assets/AProperty.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Properties/Assets/AppearanceAssetEditScopeInterface.h"
#include "Bedrock/Properties/Assets/APropertyList.h"
#include "Bedrock/Properties/Assets/APropertyStorage.h"
#include "Bedrock/Properties/Assets/PropertyInternals.h"
#include "Bedrock/Properties/Assets/RenderingAsset.h"

#include <algorithm>

using namespace PropertyInternals;

namespace {

constexpr const char* alreadyConnected = "Asset property is already connected to one asset.";

RenderingAsset* asAsset(const Owner<AProperty>& entry) { return dynamic_cast<RenderingAsset*>(entry.get()); }

// Returns a copy of the asset's list that holds `entry`, with `trial` in its place; null if there is none.
Owner<AProperty> listWithTrial(const RenderingAsset& asset, const AProperty* entry, Owner<AProperty>& trial) {
    for (int i = 0; i < asset.size_(); ++i) {
        const auto* const list = dynamic_cast<const APropertyList*>(asset.get_(i));
        if (!list || !list->owns(entry)) continue;
        // The index is looked up in the original list, because the clone holds copies at other
        // addresses. The loop needs no bound, as owns() has just found the entry. For [p, q, r]
        // and q it stops at 1, so the result is [p, trial, r].
        int index = 0;
        while ((*list)[index] != entry) ++index;
        Owner<APropertyList> changed(list->clone());
        changed->removeAssetProperty_(index);
        // `trial` gives up its property after the insertion, not before, so that the property has
        // an owner if insert_ throws.
        changed->insert_(trial.get(), index);
        (void)trial.relinquish();
        return changed;
    }
    // `trial` is untouched on this path, and the caller goes on with it.
    return nullptr;
}

// Maps types that hold their value in the same form to one of them. An enumeration is thus
// compatible with an integer and an asset with a collection, which lets assign and isEqual of a
// collection cast the other side.
PropertyType::Enum valueForm(PropertyType::Enum type) {
    if (type == PropertyType::Enumeration) return PropertyType::Integer;
    if (type == PropertyType::Asset) return PropertyType::Properties;
    return type;
}

} // namespace

Owner<AProperty> PropertyInternals::cloneOf(const Owner<AProperty>& property) {
    // clone() is virtual, so the copy keeps the type of the original, and null stays null.
    return Owner<AProperty>(property ? property->clone() : nullptr);
}

OwnerArr<AProperty> PropertyInternals::clonesOf(const OwnerArr<AProperty>& properties) {
    // The array is created at full size and then filled, so each clone has the index of its
    // original, and null entries keep their places.
    OwnerArr<AProperty> clones(properties.size());
    std::ranges::transform(properties, clones.begin(), cloneOf);
    return clones;
}

int PropertyInternals::indexOfName(const OwnerArr<AProperty>& properties, const AString& name) {
    for (int i = 0; i < properties.size(); ++i)
        if (properties[i] && properties[i]->getName() == name) return i;
    return -1;
}

void PropertyInternals::setScopeOfAll(const OwnerArr<AProperty>& properties,
                                      AppearanceAssetEditScopeInterface* scope) {
    for (const auto& property : properties)
        if (property) property->setIsEditable(scope);
}

int PropertyInternals::countPresent(const OwnerArr<AProperty>& properties) {
    return int(std::ranges::count_if(properties, [](const auto& property) { return bool(property); }));
}

// The read-only flag and the link to the edit scope are not listed here, and write() does not
// store them either. The copy constructor does take over the flag.
BEDROCK_DEFINE_PERSISTENT(AProperty) {
    DD_ENTRY(m_sName);
    DD_ENTRY(m_aChild);
    DD_ENTRY(m_aConnected);
}

AProperty::AProperty(const AProperty& other)
    : AObject(other), ReferenceableClass(other), m_sName(other.m_sName), m_aChild(cloneOf(other.m_aChild)),
      m_aConnected(clonesOf(other.m_aConnected)), m_readOnly(other.m_readOnly) {}

AProperty::~AProperty() = default;

void AProperty::dump(ADumpContext& dc) const { dc.printf("%s", toString(this)); }

bool AProperty::isCompatible(const AProperty& other) const {
    return valueForm(getType()) == valueForm(other.getType());
}

void AProperty::assign(const AProperty& other) {
    if (!isCompatible(other)) return;
    // The copy is made before anything changes, because `other` may be inside the child or a
    // connected asset that is replaced. It holds the base parts alone; derived classes assign
    // their own value. After the swaps it owns the former parts and destroys them on return, when
    // they have left the scope.
    AProperty copy(other);
    changeOutsideScope([&] {
        m_sName = copy.m_sName;
        m_readOnly = copy.m_readOnly;
        m_aChild.swap(copy.m_aChild);
        m_aConnected.swap(copy.m_aConnected);
    });
}

AProperty* AProperty::clone() const { return new AProperty(*this); }

bool AProperty::isEqual(const AProperty& other) const {
    if (!isCompatible(other)) return false;
    // Children count only between properties of the same name that both have one, so a missing
    // child makes no difference.
    if (m_sName == other.m_sName && m_aChild && other.m_aChild && !m_aChild->isEqual(*other.m_aChild))
        return false;
    // Connected assets are compared by position, and their number must agree. Two null entries
    // match, but [null, a] differs from [a].
    return std::ranges::equal(m_aConnected, other.m_aConnected, [](const auto& a, const auto& b) {
        return a && b ? a->isEqual(*b) : !a && !b;
    });
}

bool AProperty::write(AStorage& storage) const {
    // The order here is the format: read() takes the name, the child flag, the child and the
    // connected assets in the same sequence.
    storage.addToken(m_sName);
    storage.addInteger(m_aChild ? 1 : 0);
    storage.writeProperty(m_aChild.get());
    storage.writeProperties(m_aConnected);
    return true;
}

bool AProperty::read(AStorage& storage) {
    m_sName = storage.nextToken();
    if (m_sName.isEmpty() && !storage.hasFailed()) dbgWarn("Properties with no name - impossible?");
    // A missing flag gives -1, which like 0 means that no child follows. A missing count below
    // gives 0 connected assets.
    if (storage.nextInteger(/*fallback=*/-1) == 1) m_aChild = storage.readProperty();
    m_aConnected = storage.readProperties(storage.nextInteger(/*fallback=*/0));
    // An empty name makes the read fail even if the storage reports no failure.
    return !m_sName.isEmpty() && !storage.hasFailed();
}

// --- connected assets

const AProperty* AProperty::getConnectedProperty(int index) const {
    CHECK(isValidIndex(index), ArgumentOutOfRangeException, "index", badIndex);
    return getConnectedProperty_(index);
}

const AProperty* AProperty::getConnectedProperty_(const AString& name) const {
    const int index = indexOfName(m_aConnected, name);
    return index < 0 ? nullptr : m_aConnected[index].get();
}

Arr<const AProperty*> AProperty::getAllConnectedProperties_() const {
    Arr<const AProperty*> entries;
    for (const auto& entry : m_aConnected)
        if (entry) entries.appendOne(entry.get());
    return entries;
}

Arr<AString> AProperty::getConnectedPropertiesNames_() const {
    Arr<AString> names;
    for (const AProperty* entry : getAllConnectedProperties_()) names.appendOne(entry->getName());
    return names;
}

RenderingAsset* AProperty::getSingleConnectedAsset() { return TRANSLATED(getSingleConnectedAsset_()); }

RenderingAsset* AProperty::getSingleConnectedAsset_() {
    CHECK_STATE(m_aConnected.size() <= 1, "Asset is connected to more than one asset.");
    // A single entry may still be null, and the result is null then too.
    return m_aConnected.empty() ? nullptr : asAsset(m_aConnected[0]);
}

AProperty* AProperty::getPropertyOfConnectedProperty(const AString& name) {
    return const_cast<AProperty*>(std::as_const(*this).getPropertyOfConnectedProperty(name));
}

const AProperty* AProperty::getPropertyOfConnectedProperty(const AString& name) const {
    for (const auto& entry : m_aConnected) {
        const RenderingAsset* const asset = asAsset(entry);
        if (!asset) continue;
        if (asset->getName() == name) return asset;
        // This is the collection's operator[], which calls back into this method for the
        // connections of its members. A whole chain of assets is therefore searched before the
        // next entry is tried.
        if (const AProperty* const found = (*asset)[name]) return found;
    }
    return nullptr;
}

bool AProperty::isValidConnectedAsset(const RenderingAsset* pRenderingAsset) const {
    CHECK_POINTER(pRenderingAsset);
    return isValidConnectedAsset_(pRenderingAsset);
}

bool AProperty::isValidConnectedAsset_(const RenderingAsset* asset) const {
    // isAcceptedByOwner returns true outside a scope, so this test is what makes the answer false
    // there.
    if (!canValidate_()) return false;
    Owner<AProperty> trial(clone());
    trial->m_aConnected.clear();
    // The trial gets a clone, so `asset` is neither changed nor owned by it, whatever the outcome.
    trial->m_aConnected.appendOne(Owner<AProperty>(asset->clone()));
    return isAcceptedByOwner(std::move(trial));
}

void AProperty::connect(Owner<RenderingAsset> asset) {
    // The pointer is kept because the move below empties `asset`. The new asset is linked to the
    // scope before the scope is told of it.
    RenderingAsset* const connected = asset.get();
    m_aConnected.appendOne(std::move(asset));
    AppearanceAssetEditScopeInterface* const scope = getEditScope_();
    connected->setIsEditable(scope);
    if (scope) scope->attachAsset(connected);
}

void AProperty::addConnectedAsset(RenderingAsset* pRenderingAsset) {
    CHECK_POINTER(pRenderingAsset);
    addConnectedAsset_(pRenderingAsset);
}

void AProperty::addConnectedAsset_(RenderingAsset* asset) {
    for (const auto& entry : m_aConnected)
        if (entry.get() == asset) throw DualOwnership();
    // Ownership is taken only after the asset has been accepted, so a refused one is still the
    // caller's.
    if (isValidConnectedAsset_(asset)) connect(Owner<RenderingAsset>(asset));
}

void AProperty::addConnectedAsset(AString schema) {
    CHECK_EDITABLE();
    CHECK_IN_EDIT_SCOPE();
    // The entries are counted whether null or not, so a null entry also blocks a new connection.
    CHECK_STATE(canHaveConnectedAsset(), alreadyConnected);
    CHECK_ARGUMENT(isValidSchemaIdentifier(schema), schema, "The schema name is not valid.");
    TRANSLATED(addConnectedAsset_(schema));
}

void AProperty::addConnectedAsset_(AString schema) {
    // Outside a scope nothing happens, since it is the scope that makes the asset.
    if (auto* const scope = getEditScope_()) scope->connectNewAsset(this, std::move(schema));
}

void AProperty::addCopyAsConnectedAsset(RenderingAsset* pRenderingAsset) {
    CHECK_POINTER(pRenderingAsset);
    CHECK_EDITABLE();
    CHECK_IN_EDIT_SCOPE();
    CHECK_STATE(canHaveConnectedAsset(), alreadyConnected);
    TRANSLATED(addCopyAsConnectedAsset_(pRenderingAsset));
}

void AProperty::addCopyAsConnectedAsset_(RenderingAsset* asset) {
    Owner<RenderingAsset> copy(asset->clone());
    // A refused copy is destroyed with its owner on return.
    if (isValidConnectedAsset_(copy.get())) connect(std::move(copy));
}

void AProperty::removeConnectedAsset() {
    CHECK_EDITABLE();
    CHECK_IN_EDIT_SCOPE();
    TRANSLATED(removeConnectedAsset_());
}

void AProperty::removeConnectedAsset_() {
    for (const auto& entry : m_aConnected) {
        if (!entry) continue;
        entry->setIsEditable(nullptr);
        // The scope is told while the asset still exists; the entries are destroyed after the
        // loop. This property itself stays in the scope.
        if (auto* const scope = getEditScope_()) scope->detachAsset(asAsset(entry));
    }
    m_aConnected.clear();
}

// --- the edit scope

void AProperty::setIsEditable_(AppearanceAssetEditScopeInterface* scope) {
    for (const auto& entry : m_aConnected) {
        if (!entry) continue;
        entry->setIsEditable(scope);
        if (scope)
            scope->attachAsset(asAsset(entry));
        else if (auto* const former = getEditScope_())
            former->detachAsset(asAsset(entry));
    }
    // The link is replaced last, because the loop reads the former scope from it in order to
    // detach the assets.
    setEditScope_(scope);
}

void AProperty::setEditScope_(AppearanceAssetEditScopeInterface* scope) { m_editScope = ProxyLink(scope); }

AppearanceAssetEditScopeInterface* AProperty::getEditScope_() const {
    return static_cast<AppearanceAssetEditScopeInterface*>(m_editScope.ptr());
}

bool AProperty::isEditable() const {
    CHECK_STATE(isInAppearanceAssetEditScope(),
                "The asset property is not editable. Asset can be edited only in an edit scope.");
    return TRANSLATED(isEditable_());
}

bool AProperty::isEditable_() const {
    AppearanceAssetEditScopeInterface* const scope = getEditScope_();
    if (!scope) return false;
    // The scope decides about a property as part of an asset, so one without an owning asset is
    // not editable.
    const RenderingAsset* const owner = scope->getOwningAsset(this);
    return owner && scope->isPropertyEditable(owner, this);
}

bool AProperty::isValidSchemaIdentifier(AString schema) const {
    PUBLIC_TEXT("bool __cdecl AProperty::isValidSchemaIdentifier(const class AString) const");
    CHECK_IN_EDIT_SCOPE();
    return TRANSLATED(isValidSchemaIdentifier_(schema));
}

bool AProperty::isValidSchemaIdentifier_(AString schema) const {
    const AppearanceAssetEditScopeInterface* const scope = getEditScope_();
    return scope && scope->validateSchemaIdentifier(std::move(schema));
}

bool AProperty::isAcceptedByOwner(Owner<AProperty> trial) const {
    AppearanceAssetEditScopeInterface* const scope = getEditScope_();
    if (!scope) return true;
    const RenderingAsset* const owner = scope->getOwningAsset(this);
    if (!owner) return false;
    // A property in a list is not a direct member of the owner, so the whole list with the trial
    // in it is tested instead. `trial` is empty when the list is assigned to it, as its property
    // has moved into the list.
    if (Owner<AProperty> list = listWithTrial(*owner, this, trial)) trial = std::move(list);
    return owner->isValidProperty(trial.relinquish());
}
