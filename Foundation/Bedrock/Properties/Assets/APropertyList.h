// An ordered list that owns properties of one type. In an edit scope a change is first tried on a copy, which
// the owning asset must accept; a refused change throws and leaves the list as it was.
#pragma once

#include "Bedrock/Properties/Assets/AProperty.h"

namespace PublicFrame {
struct Site;
}

class APropertyList : public AProperty {
public:
    BEDROCK_PERSISTENT(APropertyList, AProperty)

    explicit APropertyList(PropertyType::Enum propertyType = PropertyType::Integer,
                           const AString& name = defaultName);
    APropertyList(const APropertyList& other);

    void assign(const AProperty& other) override;
    APropertyList* clone() const override;
    bool isEqual(const AProperty& other) const override;
    PropertyType::Enum getType() const override { return PropertyType::List; }
    bool write(AStorage& storage) const override;
    bool read(AStorage& storage) override; // appends to the members
    // Returns a new member to read into, owned by the caller; an integer for Enumeration. For types other
    // than that, Integer, Float, Double1 and Double4 it warns and returns null.
    AProperty* createMember() const;

    PropertyType::Enum getMemberType() const { return m_memberType; }
    int size() const { return m_value.size(); }
    bool isValidIndex(int index) const { return isValidIndex_(index); }
    bool isValidIndex_(int index) const { return index >= 0 && index < size(); }
    AProperty* operator[](int index) { return m_value[index].get(); }
    const AProperty* operator[](int index) const { return m_value[index].get(); }
    bool owns(const AProperty* property) const;
    bool isValidPropertyType(AProperty* pProperty) const;
    bool isValidPropertyType_(AProperty* property) const;

    // These four do not consult the owning asset. They take ownership unless they throw. Every checked
    // insertion needs the index of an existing member, and inserts in front of it.
    void add(AProperty* value);
    void add_(AProperty* member) { insert_(member, size()); }
    void insert(AProperty* value, int index);
    void insert_(AProperty* member, int index);

    // These make a member with the list's name. A color is packed as in APropertyArrays.h.
    void addNewAssetAsColor(DWORD color);
    void addNewAssetAsColor_(DWORD color);
    void addNewAssetPropertyDouble(double value);
    void addNewAssetPropertyDouble_(double value);
    void addNewAssetPropertyInteger(int value);
    void addNewAssetPropertyInteger_(int value);
    void insertNewAssetAsColor(DWORD color, int index);
    void insertNewAssetAsColor_(DWORD color, int index);
    void insertNewAssetPropertyDouble(double value, int index);
    void insertNewAssetPropertyDouble_(double value, int index);
    void insertNewAssetPropertyInteger(int value, int index);
    void insertNewAssetPropertyInteger_(int value, int index);
    void removeAssetProperty(int index);
    void removeAssetProperty_(int index);

    // All members at once, copied in either direction. The copies are in the list's edit scope.
    OwnerArr<AProperty> getValue() const;
    OwnerArr<AProperty> getValue_() const;
    bool isValidValue(const OwnerArr<AProperty>& value) const;
    bool isValidValue_(const OwnerArr<AProperty>& values) const;
    void setValue(const OwnerArr<AProperty>& value);
    void setValue_(const OwnerArr<AProperty>& values) { setValueInternal_(values); }
    void setValueInternal(const OwnerArr<AProperty>& values) { setValueInternal_(values); }
    void setValueInternal_(const OwnerArr<AProperty>& values);
    void copyValue(const APropertyList& other); // these copies are outside any edit scope

protected:
    void setIsEditable_(AppearanceAssetEditScopeInterface* scope) override;

private:
    // Throws on behalf of `operation`.
    void insertValidated(Owner<AProperty> member, int index, const PublicFrame::Site& operation);

    OwnerArr<AProperty> m_value;
    PropertyType::Enum m_memberType;
};
