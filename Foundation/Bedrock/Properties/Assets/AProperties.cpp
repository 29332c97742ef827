/*
 * Copies, compares, stores and searches one array of owned members, in which an entry may be null.
 * In assign, write, read and the change of edit scope, the base version deals with the name, child
 * and connected assets, and the code here adds the members. Lookup comes in two kinds: findByName_
 * looks at the members alone, while operator[] also descends into connected assets, which call it
 * again for their own members.
 */
#include "Bedrock/Properties/Assets/AProperties.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Properties/Assets/APropertyList.h"
#include "Bedrock/Properties/Assets/APropertyStorage.h"
#include "Bedrock/Properties/Assets/PropertyInternals.h"

using namespace PropertyInternals;

BEDROCK_DEFINE_PERSISTENT(AProperties) { DD_ENTRY(m_aAProperties); }

AProperties::AProperties(const AProperties& other)
    : AProperty(other), m_aAProperties(clonesOf(other.m_aAProperties)) {}

void AProperties::dump(ADumpContext& dc) const {
    for (const auto& member : m_aAProperties) {
        if (!member) continue;
        member->dump(dc);
        dc << "\n";
    }
}

void AProperties::assign(const AProperty& other) {
    if (!isCompatible(other)) return;
    // The members are cloned before anything changes, because `other` may be a part of this
    // collection and be destroyed along the way. The swap leaves the former members in `members`,
    // so they live until they have left the edit scope.
    OwnerArr<AProperty> members = clonesOf(static_cast<const AProperties&>(other).m_aAProperties);
    changeOutsideScope([&] {
        // The link to the scope is null by now, so the nested changeOutsideScope in the base just
        // makes its change, and the outer one enters all new parts afterwards.
        AProperty::assign(other);
        m_aAProperties.swap(members);
    });
}

AProperties* AProperties::clone() const { return new AProperties(*this); }

bool AProperties::isEqual(const AProperty& other) const {
    if (!isCompatible(other)) return false;
    const auto& collection = static_cast<const AProperties&>(other);
    if (size_() != collection.size_()) return false;
    for (int i = 0; i < size_(); ++i) {
        const AProperty* const theirs = collection.get_(i);
        if (!theirs) {
            dbgWarn("AProperty is NULL");
            continue;
        }
        // With [a, b] here and [b, a] there, index 0 offers a for b, so the lookup by name finds b
        // at index 1.
        const AProperty* ours = get_(i); // tried first, since a name may repeat
        if (!ours || ours->getName() != theirs->getName()) ours = findByName_(theirs->getName());
        // The exact type is compared as well, since isEqual lets an integer match an enumeration.
        if (!ours || ours->getType() != theirs->getType() || !ours->isEqual(*theirs)) return false;
    }
    return true;
}

bool AProperties::write(AStorage& storage) const {
    AProperty::write(storage);
    storage.writeProperties(m_aAProperties);
    return true;
}

bool AProperties::read(AStorage& storage) {
    AProperty::read(storage);
    m_aAProperties = storage.readProperties(storage.nextInteger(/*fallback=*/-1));
    return !storage.hasFailed();
}

void AProperties::add(AProperty* member) {
    m_aAProperties.appendOne(Owner<AProperty>(member));
    if (member && canValidate_()) member->setIsEditable(getEditScope_());
}

void AProperties::removeByName(const AString& name) {
    const int index = indexOfName(m_aAProperties, name);
    if (index >= 0) m_aAProperties.remove(index);
}

AProperty* AProperties::get(int index) {
    CHECK_ARGUMENT(isValidIndex(index), index, badIndex);
    return get_(index);
}

const AProperty* AProperties::get(int index) const {
    CHECK_ARGUMENT(isValidIndex(index), index, badIndex);
    return get_(index);
}

AProperty* AProperties::findByName_(const AString& name) {
    return const_cast<AProperty*>(std::as_const(*this).findByName_(name));
}

const AProperty* AProperties::findByName_(const AString& name) const {
    const int index = indexOfName(m_aAProperties, name);
    return index < 0 ? nullptr : get_(index);
}

AProperty* AProperties::operator[](const AString& name) {
    return const_cast<AProperty*>(std::as_const(*this)[name]);
}

const AProperty* AProperties::operator[](const AString& name) const {
    // The search is depth first: if member `a` has a connected asset that holds `x`, and the next
    // member is `x` itself, the one inside the asset is returned, whereas findByName_ returns the
    // member.
    for (const auto& member : m_aAProperties) {
        if (!member) continue;
        if (member->getName() == name) return member.get();
        if (const AProperty* const found = member->getPropertyOfConnectedProperty(name)) return found;
    }
    return getPropertyOfConnectedProperty(name);
}

bool AProperties::owns(const AProperty* property) const {
    // Without this test, null would match a null entry.
    if (!property) return false;
    for (const auto& member : m_aAProperties) {
        if (member.get() == property) return true;
        const auto* const list = dynamic_cast<const APropertyList*>(member.get());
        if (list && list->owns(property)) return true;
    }
    return false;
}

void AProperties::setIsEditable_(AppearanceAssetEditScopeInterface* scope) {
    setScopeOfAll(m_aAProperties, scope);
    AProperty::setIsEditable_(scope);
}
