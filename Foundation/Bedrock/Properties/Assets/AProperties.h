// A collection that owns properties of any type and finds them by name. Names are compared exactly. A member
// that came from an archive may be null.
#pragma once

#include "Bedrock/Properties/Assets/AProperty.h"

class AProperties : public AProperty {
public:
    BEDROCK_PERSISTENT(AProperties, AProperty)

    explicit AProperties(const AString& name = {}) : AProperty(name) {}
    AProperties(const AProperties& other);

    void dump(ADumpContext& dc) const override;
    void assign(const AProperty& other) override;
    AProperties* clone() const override;
    // Compares the members alone, matched by name and in any order.
    bool isEqual(const AProperty& other) const override;
    PropertyType::Enum getType() const override { return PropertyType::Properties; }
    bool write(AStorage& storage) const override;
    bool read(AStorage& storage) override;

    void add(AProperty* member);            // takes ownership
    void removeByName(const AString& name); // destroys the first such member, if any
    void clear() { m_aAProperties.clear(); }

    int size() const { return size_(); }
    int size_() const { return m_aAProperties.size(); }
    bool isValidIndex(int index) const { return isValidIndex_(index); }
    bool isValidIndex_(int index) const { return index >= 0 && index < size_(); }
    AProperty* get(int index);
    const AProperty* get(int index) const;
    AProperty* get_(int index) { return m_aAProperties[index].get(); }
    const AProperty* get_(int index) const { return m_aAProperties[index].get(); }

    // Return the first member of that name, or null.
    AProperty* findByName(const AString& name) { return findByName_(name); }
    AProperty* findByName_(const AString& name);
    const AProperty* findByName_(const AString& name) const;
    // These also search connected assets: those of each member before the next member, and the collection's
    // last.
    AProperty* operator[](const AString& name);
    const AProperty* operator[](const AString& name) const;
    // Returns whether the property is a member, or a member of a list that is one.
    bool owns(const AProperty* property) const;

protected:
    void setIsEditable_(AppearanceAssetEditScopeInterface* scope) override;

private:
    OwnerArr<AProperty> m_aAProperties;
};
