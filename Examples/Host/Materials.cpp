// Builds a material with a texture, edits it in an edit scope through widget definitions, and saves and loads
// it.
#include "Host.h"
#include "ModelStorage.h"

#include "Bedrock/Core/Text/NarrowString.h"
#include "Bedrock/Properties/Assets/AppearanceAssetEditScopeInterface.h"
#include "Bedrock/Properties/Assets/APropertyArrays.h"
#include "Bedrock/Properties/Assets/APropertyScalars.h"
#include "Bedrock/Properties/Assets/RenderingAssetManager.h"
#include "Bedrock/Properties/Widgets/AWidgetDefMappable.h"
#include "Bedrock/Properties/Widgets/AWidgetDefPlain.h"
#include "Bedrock/Properties/Widgets/AWidgetDefValues.h"

#include <cstdio>

namespace {

// getLibraryIdentifier returns this and unregisterManager is given it; the two must agree for the
// library to be found again.
constexpr const TCHAR* libraryIdentifier = u".ZVQ";

// Lets everything be edited, as long as the gloss stays between 0 and 1.
class MaterialEditScope : public AppearanceAssetEditScopeInterface {
public:
    explicit MaterialEditScope(RenderingAsset& material) : m_material(material) {
        material.setIsEditable(this);
    }

    // Judges a whole material with the new value in it. One without a gloss of the expected type
    // is refused, as the cast then gives null. A gloss of 2 is refused; 0 and 1 are both allowed.
    bool validateRenderingAsset(RenderingAsset* trial) const override {
        const auto* const gloss = dynamic_cast<APropertyDouble1*>(trial->findByName(u"gloss"));
        return gloss && gloss->getValue() >= 0 && gloss->getValue() <= 1;
    }
    void attachAsset(RenderingAsset* asset) override {
        std::printf("  the texture %s is connected to it\n", NarrowString(asset->getName()).nstr());
    }
    void detachAsset(RenderingAsset*) override {}
    RenderingAsset* getOwningAsset(const AProperty*) override { return &m_material; }
    void connectNewAsset(AProperty*, AString) override {} // no schema is valid
    bool isPropertyEditable(const RenderingAsset*, const AProperty*) const override { return true; }

private:
    RenderingAsset& m_material;
};

class MaterialLibrary : public RenderingAssetManager {
public:
    bool supportsLibrary(const AString& name) const override {
        return name == RenderingAsset::SYSTEM_LIBRARY;
    }
    AString getLibraryIdentifier() const override { return libraryIdentifier; }
    AString resolveFilePath(const AString& path) override { return path; }
    // Makes the control for a connected texture: a file reference bound to the texture's file
    // property. edit later reaches it as the first child of the color control.
    AWidgetDef* createWidgetDef(RenderingAsset* texture) override {
        auto* const file = new AWidgetDefImageFileReference;
        file->setProperty(texture->findByName(u"file"));
        return file;
    }
};

// The panel's list takes ownership of the control, so the returned reference holds only as long as
// the panel.
template <class Kind> Kind& addControl(AWidgetDef& panel, AProperty* property) {
    auto* const control = new Kind(&panel);
    panel.getChilds().appendOne(Owner<AWidgetDef>(control));
    control->setProperty(property);
    return *control;
}

void edit(RenderingAsset& material) {
    // Declared before the panel, so that it outlives the controls, whose changes it judges.
    const MaterialEditScope scope(material);
    AWidgetDefStackPanel panel;

    auto& slider = addControl<AWidgetDefPercent>(panel, material[u"gloss"]);
    slider.setRange(0, 1);
    // The integer is a position in thousandths: 750 on a range of 0 to 1 sets the gloss to 0.75.
    slider.setIntValue(750);
    auto& gloss = dynamic_cast<APropertyDouble1&>(*material[u"gloss"]);
    check(gloss.getValue() == 0.75, "a slider sets its property");
    check(gloss.isValidValue(1) && !gloss.isValidValue(2), "the edit scope judges a value");

    auto& color = addControl<AWidgetDefMappableColor>(panel, material[u"color"]);
    color.setValue(0x2060A0);
    auto texture = makeOwner<RenderingAsset>(u"Grain", RenderingAssetType::Colormap);
    texture->add(new APropertyString(u"file", u"pine.png"));
    // The gloss gets its copy first: registerConnection is given the owner itself and may empty
    // it.
    gloss.addCopyAsConnectedAsset(texture.get());
    color.registerConnection(texture);
    // From here the color comes from the texture and not from the value set above. The first child
    // is then the control of the texture's file, and its new text replaces pine.png.
    color.setChoice(AWidgetDefMappableChoice::Connection);
    dynamic_cast<AWidgetDefText&>(*color.getChilds()[0]).setValue(u"oak.png");
}

} // namespace

void showMaterials() {
    RenderingAsset material(u"Oak", RenderingAssetType::Appearance);
    material.add(new APropertyDouble4(u"color", DWORD(0xFFFFFF)));
    material.add(new APropertyDouble1(u"gloss", 0.2));
    // The library is registered only around the edit, where its createWidgetDef supplies the
    // texture's control. The material is saved and loaded without it.
    RenderingAssetManager::registerManager(new MaterialLibrary);
    std::puts("The material Oak is edited through a slider and a color control");
    edit(material);
    RenderingAssetManager::unregisterManager(libraryIdentifier);

    const auto path = hostFile("oak.material");
    saveModel(material, path);
    const Owner<RenderingAsset> loaded = loadModel<RenderingAsset>(path);
    if (!check(loaded && loaded->isEqual(material), "a material is saved and loaded")) return;
    // The material itself was given only color and gloss, so file is found in a texture connected
    // to it. Expecting oak.png proves that the edited value was saved and not the texture's first
    // one.
    const auto* const file = dynamic_cast<APropertyString*>((*loaded)[u"file"]);
    const auto* const gloss = dynamic_cast<APropertyDouble1*>((*loaded)[u"gloss"]);
    if (!check(gloss && file && file->getValue() == u"oak.png", "the texture keeps its edit")) return;
    std::printf("Saved and loaded, it has a gloss of %.2f, and its color comes from %s.\n", gloss->getValue(),
                NarrowString(file->getValue()).nstr());
    const AString text = AProperty::toString(loaded.get());
    std::printf("Its text form has %d characters, which begin: %s ...\n", text.getLength(),
                NarrowString(text.left(40)).nstr());
}
