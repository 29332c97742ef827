#include "Bedrock/Properties/Assets/APropertyList.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Properties/Assets/APropertyArrays.h"
#include "Bedrock/Properties/Assets/APropertyScalars.h"
#include "Bedrock/Properties/Assets/APropertyStorage.h"
#include "Bedrock/Properties/Assets/PropertyInternals.h"

using namespace PropertyInternals;

namespace {
constexpr const char* wrongType = "Invalid property type.";
}

BEDROCK_DEFINE_PERSISTENT(APropertyList) {
    DD_ENTRY(m_value);
    DD_ENTRY(m_memberType);
}

APropertyList::APropertyList(PropertyType::Enum propertyType, const AString& name)
    : AProperty(name), m_memberType(propertyType) {
    CHECK_ENUM(propertyType);
}

APropertyList::APropertyList(const APropertyList& other)
    : AProperty(other), m_value(clonesOf(other.m_value)), m_memberType(other.m_memberType) {}

void APropertyList::assign(const AProperty& other) {
    if (!isCompatible(other)) return;
    const auto& list = static_cast<const APropertyList&>(other);
    OwnerArr<AProperty> members = clonesOf(list.m_value);
    const PropertyType::Enum memberType = list.m_memberType;
    changeOutsideScope([&] {
        AProperty::assign(other);
        m_memberType = memberType;
        m_value.swap(members);
    });
}

APropertyList* APropertyList::clone() const { return new APropertyList(*this); }

bool APropertyList::isEqual(const AProperty& other) const {
    return AProperty::isEqual(other) &&
           std::ranges::equal(m_value, static_cast<const APropertyList&>(other).m_value,
                              [](const auto& a, const auto& b) { return a && b && a->isEqual(*b); });
}

bool APropertyList::write(AStorage& storage) const {
    AProperty::write(storage);
    storage.addInteger(countPresent(m_value));
    for (const auto& member : m_value)
        if (member) member->write(storage);
    return true;
}

bool APropertyList::read(AStorage& storage) {
    AProperty::read(storage);
    int count;
    if (!storage.nextToken().toInt(&count)) return false;
    for (int i = 0; i < count; ++i) {
        Owner<AProperty> member(createMember());
        if (!member || !member->read(storage)) return false;
        m_value.appendOne(std::move(member));
    }
    return true;
}

AProperty* APropertyList::createMember() const {
    switch (m_memberType) {
    case PropertyType::Enumeration:
        return new APropertyInteger;
    case PropertyType::Integer:
    case PropertyType::Float:
    case PropertyType::Double1:
    case PropertyType::Double4:
        return getProperty(m_memberType);
    default:
        dbgWarn("Unsupported property list type");
        return nullptr;
    }
}

bool APropertyList::owns(const AProperty* property) const {
    return property &&
           std::ranges::any_of(m_value, [&](const auto& member) { return member.get() == property; });
}

bool APropertyList::isValidPropertyType(AProperty* pProperty) const {
    CHECK_POINTER(pProperty);
    return isValidPropertyType_(pProperty);
}

bool APropertyList::isValidPropertyType_(AProperty* property) const {
    return property && property->getType() == m_memberType;
}

void APropertyList::setIsEditable_(AppearanceAssetEditScopeInterface* scope) {
    setScopeOfAll(m_value, scope);
    AProperty::setIsEditable_(scope);
}

// --- single members

void APropertyList::add(AProperty* value) {
    CHECK_POINTER(value);
    CHECK_ARGUMENT(isValidPropertyType(value), value, wrongType);
    add_(value);
}

void APropertyList::insert(AProperty* value, int index) {
    CHECK_POINTER(value);
    CHECK_ARGUMENT(isValidIndex(index), index, badIndex);
    CHECK_ARGUMENT(isValidPropertyType(value), value, wrongType);
    insert_(value, index);
}

void APropertyList::insert_(AProperty* member, int index) {
    if (index < 0 || index > size()) {
        dbgCrash("APropertyList: no such place to insert at");
        delete member;
        return;
    }
    member->setIsEditable(getEditScope_());
    m_value.appendOne(nullptr); // the last step that can throw
    m_value.last() = member;
    std::rotate(m_value.begin() + index, m_value.end() - 1, m_value.end());
}

void APropertyList::insertValidated(Owner<AProperty> member, int index, const PublicFrame::Site& operation) {
    const auto insertInto = [index](APropertyList& list, Owner<AProperty> owned) {
        list.insert_(owned.get(), index);
        (void)owned.relinquish();
    };
    if (canValidate_()) {
        Owner<APropertyList> trial(clone());
        insertInto(*trial, cloneOf(member));
        if (!isAcceptedByOwner(std::move(trial)))
            PublicFrame::raise<ArgumentException>(operation, "value",
                                                  "Invalid value for this APropertyList property.");
    }
    insertInto(*this, std::move(member));
}

void APropertyList::addNewAssetAsColor(DWORD color) {
    CHECK_EDITABLE();
    TRANSLATED(addNewAssetAsColor_(color));
}

void APropertyList::addNewAssetAsColor_(DWORD color) {
    CHECK_STATE(m_memberType == PropertyType::Double4, wrongType);
    insertValidated(makeOwner<APropertyDouble4>(getName(), color), size(), PUBLIC_FRAME_SITE);
}

void APropertyList::addNewAssetPropertyDouble(double value) {
    CHECK_EDITABLE();
    TRANSLATED(addNewAssetPropertyDouble_(value));
}

void APropertyList::addNewAssetPropertyDouble_(double value) {
    CHECK_STATE(m_memberType == PropertyType::Double1, wrongType);
    insertValidated(makeOwner<APropertyDouble1>(getName(), value), size(), PUBLIC_FRAME_SITE);
}

void APropertyList::addNewAssetPropertyInteger(int value) {
    CHECK_EDITABLE();
    TRANSLATED(addNewAssetPropertyInteger_(value));
}

void APropertyList::addNewAssetPropertyInteger_(int value) {
    CHECK_STATE(m_memberType == PropertyType::Integer, wrongType);
    insertValidated(makeOwner<APropertyInteger>(getName(), value), size(), PUBLIC_FRAME_SITE);
}

void APropertyList::insertNewAssetAsColor(DWORD color, int index) {
    CHECK_ARGUMENT(isValidIndex(index), index, badIndex);
    CHECK_EDITABLE();
    TRANSLATED(insertNewAssetAsColor_(color, index));
}

void APropertyList::insertNewAssetAsColor_(DWORD color, int index) {
    CHECK_STATE(m_memberType == PropertyType::Double4, wrongType);
    insertValidated(makeOwner<APropertyDouble4>(getName(), color), index, PUBLIC_FRAME_SITE);
}

void APropertyList::insertNewAssetPropertyDouble(double value, int index) {
    CHECK_ARGUMENT(isValidIndex(index), index, badIndex);
    CHECK_EDITABLE();
    TRANSLATED(insertNewAssetPropertyDouble_(value, index));
}

void APropertyList::insertNewAssetPropertyDouble_(double value, int index) {
    CHECK_STATE(m_memberType == PropertyType::Double1, wrongType);
    insertValidated(makeOwner<APropertyDouble1>(getName(), value), index, PUBLIC_FRAME_SITE);
}

void APropertyList::insertNewAssetPropertyInteger(int value, int index) {
    CHECK_ARGUMENT(isValidIndex(index), index, badIndex);
    CHECK_EDITABLE();
    TRANSLATED(insertNewAssetPropertyInteger_(value, index));
}

void APropertyList::insertNewAssetPropertyInteger_(int value, int index) {
    CHECK_STATE(m_memberType == PropertyType::Integer, wrongType);
    insertValidated(makeOwner<APropertyInteger>(getName(), value), index, PUBLIC_FRAME_SITE);
}

void APropertyList::removeAssetProperty(int index) {
    CHECK_ARGUMENT(isValidIndex(index), index, badIndex);
    CHECK_EDITABLE();
    TRANSLATED(removeAssetProperty_(index));
}

void APropertyList::removeAssetProperty_(int index) {
    if (!isValidIndex_(index)) return dbgCrash("APropertyList: no such member to remove");
    if (canValidate_()) {
        Owner<APropertyList> trial(clone());
        trial->m_value.remove(index);
        CHECK_STATE(isAcceptedByOwner(std::move(trial)), "Failed to remove the property.");
    }
    m_value.remove(index);
}

// --- all members

OwnerArr<AProperty> APropertyList::getValue() const {
    PUBLIC_TEXT("class OwnerArr<class AProperty> __cdecl APropertyList::getValue(void) const");
    return TRANSLATED(getValue_());
}

OwnerArr<AProperty> APropertyList::getValue_() const {
    OwnerArr<AProperty> members = clonesOf(m_value);
    setScopeOfAll(members, getEditScope_());
    return members;
}

bool APropertyList::isValidValue(const OwnerArr<AProperty>& value) const {
    PUBLIC_TEXT("bool __cdecl APropertyList::isValidValue(const class OwnerArr<class AProperty> &) const");
    CHECK_IN_EDIT_SCOPE();
    return TRANSLATED(isValidValue_(value));
}

bool APropertyList::isValidValue_(const OwnerArr<AProperty>& values) const {
    for (const auto& value : values)
        if (!isValidPropertyType_(value.get())) return false;
    if (!canValidate_()) return true;
    Owner<APropertyList> trial(clone());
    trial->setValueInternal_(values);
    return isAcceptedByOwner(std::move(trial));
}

void APropertyList::setValue(const OwnerArr<AProperty>& value) {
    PUBLIC_TEXT("void __cdecl APropertyList::setValue(const class OwnerArr<class AProperty> &)");
    CHECK_EDITABLE();
    CHECK_VALUE(value, "AssetPropertyList");
    TRANSLATED(setValue_(value));
}

void APropertyList::setValueInternal_(const OwnerArr<AProperty>& values) {
    m_value = clonesOf(values);
    setScopeOfAll(m_value, getEditScope_());
}

void APropertyList::copyValue(const APropertyList& other) { m_value = clonesOf(other.m_value); }
