// One named, typed value of a rendering asset. Any property may own a child, and "connected" assets, such as
// the texture that drives a color.
//
//     RenderingAsset paint(u"Paint", RenderingAssetType::Appearance);
//     auto* const gloss = new APropertyDouble1(u"gloss", 0.2);
//     paint.add(gloss);
//     paint.setIsEditable(&scope);
//     gloss->setValue(0.8); // throws unless the scope allows the edit and accepts the changed asset
//
// Operations without a trailing underscore are those that add-ins call: they check the edit scope and their
// arguments. One thread uses an asset and its properties at a time.
#pragma once

#include "Bedrock/Core/Containers/OwnerArr.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Ownership/ReferenceableClass.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Interface/PropertyEnums.h"

class AppearanceAssetEditScopeInterface;
class RenderingAsset;

class AProperty : public AObject, public ReferenceableClass {
public:
    BEDROCK_PERSISTENT(AProperty, AObject)

    class AStorage;
    static constexpr const TCHAR* defaultName = u"Undefined";

    explicit AProperty(const AString& name = defaultName) : m_sName(name) {}
    AProperty(const AProperty& other); // the copy is outside any edit scope
    AProperty& operator=(const AProperty&) = delete;
    ~AProperty() override;

    void dump(ADumpContext& dc) const override;
    // Copies all but the link to the edit scope, which the new parts enter. `other` may be a part of this
    // property. One of another type changes nothing; enumerations and integers count as one type here, and so
    // do collections and assets.
    virtual void assign(const AProperty& other);
    // The caller owns the result.
    virtual AProperty* clone() const;
    // Types count as in `assign`. Names are not compared, and children only if both exist and the names
    // agree.
    virtual bool isEqual(const AProperty& other) const;
    virtual PropertyType::Enum getType() const { return PropertyType::Unknown; }
    // The property's record without its type: see APropertyStorage.h. An override calls its base first.
    virtual bool write(AStorage& storage) const;
    virtual bool read(AStorage& storage);

    // Returns a new property with default values, owned by the caller. For Unknown, the 64-bit types and List
    // it warns and returns null.
    static AProperty* getProperty(PropertyType::Enum type);
    static AString getTypeName(PropertyType::Enum type);
    // The text form keeps six digits of a real number. It omits units, what references hold, and an asset's
    // title, scene and image. Returns the empty text for null or on failure.
    static AString toString(const AProperty* property);
    // The caller owns the result. Returns null for a text that is incomplete or malformed, or holds a list.
    static AProperty* fromString(const AString& text);

    const AString& getName() const { return m_sName; }
    void setName(const AString& name) { setName_(name); }
    void setName_(const AString& name) { m_sName = name; }
    Owner<AProperty>& getChild() { return m_aChild; }
    const Owner<AProperty>& getChild() const { return m_aChild; }
    bool getReadOnly() const { return getReadOnly_(); }
    bool getReadOnly_() const { return m_readOnly; }
    void setReadOnlyInternal(bool readOnly) { setReadOnlyInternal_(readOnly); }
    void setReadOnlyInternal_(bool readOnly) { m_readOnly = readOnly; }

    // --- connected assets. Pointers that are returned stay owned by this property. An entry may be null.

    OwnerArr<AProperty>& getConnected() { return m_aConnected; }
    const OwnerArr<AProperty>& getConnected() const { return m_aConnected; }
    int getNumberOfConnectedProperties() const { return getNumberOfConnectedProperties_(); }
    int getNumberOfConnectedProperties_() const { return m_aConnected.size(); }
    const AProperty* getConnectedProperty(int index) const;
    const AProperty* getConnectedProperty_(int index) const { return m_aConnected[index].get(); }
    const AProperty* getConnectedProperty(const AString& name) const { return getConnectedProperty_(name); }
    const AProperty* getConnectedProperty_(const AString& name) const;
    // These two leave null entries out.
    Arr<const AProperty*> getAllConnectedProperties() const { return getAllConnectedProperties_(); }
    Arr<const AProperty*> getAllConnectedProperties_() const;
    Arr<AString> getConnectedPropertiesNames() const { return getConnectedPropertiesNames_(); }
    Arr<AString> getConnectedPropertiesNames_() const;
    // Null if there is none. Throws InvalidOperationException if there are several.
    RenderingAsset* getSingleConnectedAsset();
    RenderingAsset* getSingleConnectedAsset_();
    // Returns the first connected asset of that name, or the first such property anywhere inside one; else
    // null.
    AProperty* getPropertyOfConnectedProperty(const AString& name);
    const AProperty* getPropertyOfConnectedProperty(const AString& name) const;

    // Returns whether the edit scope would accept `asset` as the only connection; false outside a scope.
    bool isValidConnectedAsset(const RenderingAsset* pRenderingAsset) const;
    bool isValidConnectedAsset_(const RenderingAsset* asset) const;
    // Takes ownership of an asset that is valid. Any other is not connected and stays the caller's.
    void addConnectedAsset(RenderingAsset* pRenderingAsset);
    void addConnectedAsset_(RenderingAsset* asset);
    // Has the edit scope make and connect an asset.
    void addConnectedAsset(AString schema);
    void addConnectedAsset_(AString schema);
    void addCopyAsConnectedAsset(RenderingAsset* pRenderingAsset);
    void addCopyAsConnectedAsset_(RenderingAsset* asset);
    void removeConnectedAsset(); // destroys all entries
    void removeConnectedAsset_();
    bool canHaveConnectedAsset_() const { return m_aConnected.empty(); }
    bool isValidIndex_(int index) const { return index >= 0 && index < m_aConnected.size(); }

    // --- the edit scope

    // Links this property, its members and its connected assets to the scope; null takes them out of theirs.
    void setIsEditable(AppearanceAssetEditScopeInterface* scope) { setIsEditable_(scope); }
    void setEditScope_(AppearanceAssetEditScopeInterface* scope); // links this property alone
    AppearanceAssetEditScopeInterface* getEditScope_() const;
    bool isInAppearanceAssetEditScope() const { return isInAppearanceAssetEditScope_(); }
    bool isInAppearanceAssetEditScope_() const { return m_editScope.ptr() != nullptr; }
    bool canValidate() const { return canValidate_(); }
    bool canValidate_() const { return isInAppearanceAssetEditScope_(); }
    // Outside a scope the checked forms throw InvalidOperationException, and the others return false.
    bool isEditable() const;
    bool isEditable_() const;
    bool isValidSchemaIdentifier(AString schema) const;
    bool isValidSchemaIdentifier_(AString schema) const;

protected:
    virtual void setIsEditable_(AppearanceAssetEditScopeInterface* scope);
    AppearanceAssetEditScopeInterface* getEditScope() const { return getEditScope_(); }
    void setEditScope(AppearanceAssetEditScopeInterface* scope) { setEditScope_(scope); }

    // Replaces parts of this property. The edit scope is notified of all connected assets that leave and
    // enter.
    template <class Change> void changeOutsideScope(const Change& change) {
        AppearanceAssetEditScopeInterface* const scope = getEditScope_();
        if (scope) setIsEditable_(nullptr);
        change();
        if (scope) setIsEditable_(scope);
    }

    // Returns whether `other` holds its value in the same form as this property.
    bool isCompatible(const AProperty& other) const;
    // Returns whether the owning asset would be valid with `trial` in place of this property; true outside a
    // scope.
    bool isAcceptedByOwner(Owner<AProperty> trial) const;

private:
    bool canHaveConnectedAsset() const { return canHaveConnectedAsset_(); }
    bool isValidIndex(int index) const { return isValidIndex_(index); }
    void connect(Owner<RenderingAsset> asset);

    AString m_sName;
    Owner<AProperty> m_aChild;
    OwnerArr<AProperty> m_aConnected;
    bool m_readOnly = false;
    ProxyLink m_editScope;
};
