// Properties of every kind, an edit scope and a manager for the tests of assets and widgets.
#pragma once

#include "Bedrock/Properties/Assets/AppearanceAssetEditScopeInterface.h"
#include "Bedrock/Properties/Assets/APropertyArrays.h"
#include "Bedrock/Properties/Assets/APropertyInt64.h"
#include "Bedrock/Properties/Assets/APropertyList.h"
#include "Bedrock/Properties/Assets/APropertyReference.h"
#include "Bedrock/Properties/Assets/APropertyScalars.h"
#include "Bedrock/Properties/Assets/APropertyTime.h"
#include "Bedrock/Properties/Assets/RenderingAsset.h"
#include "Bedrock/Properties/Assets/RenderingAssetManager.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <climits>
#include <gtest/gtest.h>

using Texts = std::vector<AString>;

// The collection takes ownership, and the returned reference is good for as long as the member
// stays in it. Arguments are deduced by value, so arrays and string literals reach the constructor
// as pointers.
template <class Class, class... Arguments> Class& addTo(AProperties& collection, Arguments... arguments) {
    auto* const member = new Class(arguments...);
    collection.add(member);
    return *member;
}

// Adds a connection without looking for an existing one. Calling it twice on one property leaves
// two assets, which getSingleConnectedAsset refuses.
inline RenderingAsset& connectTo(AProperty& property, const AString& name) {
    auto* const asset = new RenderingAsset(name, RenderingAssetType::Colormap);
    property.getConnected().appendOne(Owner<AProperty>(asset));
    return *asset;
}

// One member of each kind that the text form can hold, none with its default value.
inline Owner<RenderingAsset> textKinds() {
    // Each array property reads as many leading entries as it has components, up to 16 for
    // `double44`. The numbers need no more than six significant digits, as the text form keeps no
    // more.
    constexpr double numbers[] = {1, -2.5, 3e20, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16};
    constexpr float floats[] = {0.1f, 2, -3};
    auto asset = makeOwner<RenderingAsset>(u"All", RenderingAssetType::Appearance);
    addTo<APropertyBoolean>(*asset, u"boolean", true).getChild() = new APropertyInteger(u"child", INT_MIN);
    addTo<APropertyEnum>(*asset, u"enum", 7);
    addTo<APropertyInteger>(*asset, u"integer", INT_MAX);
    addTo<APropertyFloat>(*asset, u"float", 0.3f);
    addTo<APropertyDouble1>(*asset, u"double", 0.25);
    addTo<APropertyDouble2>(*asset, u"double2", numbers);
    addTo<APropertyDouble3>(*asset, u"double3", numbers);
    addTo<APropertyString>(connectTo(addTo<APropertyDouble4>(*asset, u"double4", numbers), u"Map"), u"file",
                           u"");
    addTo<APropertyDouble44>(*asset, u"double44", numbers);
    addTo<APropertyFloat3>(*asset, u"float3", floats);
    // The separators of the text form, a line break and a non-ASCII letter show that a string is
    // read by its length and not up to a delimiter.
    addTo<APropertyString>(*asset, u"string", u"a, b},{2, \n\u00e9");
    addTo<APropertyTime>(*asset, u"time", 44259.75);
    addTo<APropertyDistance>(*asset, u"distance", 12.5);
    // Needs more than 32 bits, so a value cut to an int would be noticed.
    addTo<APropertyLonglong>(*asset, u"int64", -(Int64(1) << 40) - 5);
    // This is 2^63, one more than the largest signed 64-bit value.
    addTo<APropertyULonglong>(*asset, u"uint64", UInt64(1) << 63);
    addTo<APropertyReference>(*asset, u"empty reference");
    addTo<APropertyInteger>(addTo<AProperties>(*asset, u"collection"), u"inner", 3);
    addTo<RenderingAsset>(*asset, u"asset", RenderingAssetType::Camera);
    return asset;
}

// Adds the kinds that the text form cannot give back: a list, a filled reference and a bare
// property. It suits archive and scope tests, while the text written from it must be refused on
// reading.
inline Owner<RenderingAsset> allKinds() {
    Owner<RenderingAsset> asset = textKinds();
    addTo<APropertyList>(*asset, PropertyType::Double4, u"list").addNewAssetAsColor_(0x102030);
    addTo<APropertyReference>(*asset, u"reference", new APropertyString(u"nested", u"text"));
    addTo<AProperty>(*asset, u"bare");
    return asset;
}

// Stands in for a real edit scope: the flags decide its answers, and `calls` and `lastTrial`
// record what it was asked. A test may change the flags between two operations.
class TestScope : public AppearanceAssetEditScopeInterface {
public:
    // Hooking in happens in the constructor's body, when `calls` is already built, because assets
    // connected to `edited` are reported during this call.
    explicit TestScope(RenderingAsset& edited) : owner(&edited) { edited.setIsEditable(this); }

    bool validateSchemaIdentifier(AString schema) const override { return schema == u"Bitmap"; }
    bool validateRenderingAsset(RenderingAsset* trial) const override {
        // Keeps a copy, so a test can still compare the trial after the setter has returned. It is
        // made for rejected trials too.
        lastTrial = trial->clone();
        return accepts;
    }
    void attachAsset(RenderingAsset* asset) override { note(u"attach ", asset); }
    void detachAsset(RenderingAsset* asset) override { note(u"detach ", asset); }
    // Gives the same answer for each property; a test sets `owner` to null to play a property
    // without an owning asset.
    RenderingAsset* getOwningAsset(const AProperty*) override { return owner; }
    // Uses the schema name as the asset's name, so a test can find the new asset by it.
    void connectNewAsset(AProperty* property, AString schema) override { connectTo(*property, schema); }
    bool isPropertyEditable(const RenderingAsset*, const AProperty*) const override { return allowsEdits; }

    RenderingAsset* owner;
    bool accepts = true;
    bool allowsEdits = true;
    Texts calls;
    mutable Owner<RenderingAsset> lastTrial;

private:
    void note(const AString& call, const RenderingAsset* asset) {
        // The suffix records whether the asset could validate at the moment of the call, which
        // cannot be told from its state later.
        calls.push_back(call + asset->getName() + (asset->canValidate() ? u" inside" : u" outside"));
    }
};

// Takes its identifier from the test, so two managers can be made to collide, and makes the
// protected lookups public. Instances share one supported library, so the choice between them
// rests on the identifier.
class TestManager : public RenderingAssetManager {
public:
    explicit TestManager(const AString& identifier) : m_identifier(identifier) {}
    using RenderingAssetManager::getManagerFor;

    bool supportsLibrary(const AString& name) const override {
        return name == RenderingAsset::SYSTEM_LIBRARY;
    }
    AString getLibraryIdentifier() const override { return m_identifier; }
    AWidgetDef* createWidgetDef(RenderingAsset*) override { return nullptr; }
    // The fixed prefix makes a resolved path recognizable: `a.png` becomes `C:\a.png`.
    AString resolveFilePath(const AString& path) override { return u"C:\\" + path; }

private:
    AString m_identifier;
};
