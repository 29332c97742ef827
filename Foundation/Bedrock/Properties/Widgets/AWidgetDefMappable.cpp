/*
 * Switches a property between a plain value and a connected asset, and reads or writes its color.
 * The asset has one owner at a time: the property's connection list while Connection is chosen,
 * otherwise the widget. setChoice moves it between the two, and registerConnection puts a new
 * asset wherever the current choice says. Both replace a connection through connectInstead, which
 * keeps an edit scope informed.
 */
#include "Bedrock/Properties/Widgets/AWidgetDefMappable.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Properties/Assets/AppearanceAssetEditScopeInterface.h"
#include "Bedrock/Properties/Assets/APropertyArrays.h"
#include "Bedrock/Properties/Assets/RenderingAssetManager.h"

namespace {

using Choice = AWidgetDefMappableChoice;

constexpr const char* notColor = "Unsupported type for color";

// If this throws, `object` is still the caller's.
template <class Element, class Object> void moveToFront(OwnerArr<Element>& array, Owner<Object>& object) {
    // Growing the array is the step that may fail, so it comes before the ownership moves. The
    // rotation then keeps the order of the others: a, b, x becomes x, a, b.
    array.appendOne(nullptr);
    array.last() = std::move(object);
    std::rotate(array.begin(), array.end() - 1, array.end());
}

// Puts the asset in the place of the first connected one, also in its edit scope.
void connectInstead(OwnerArr<AProperty>& connected, Owner<RenderingAsset>& asset) {
    if (connected.empty()) connected.appendOne(nullptr);
    Owner<AProperty>& first = connected[0];
    // The scope is read and the old asset detached while that asset still exists; the assignment
    // to `first` below destroys it. An empty slot has no scope, so nobody is notified.
    AppearanceAssetEditScopeInterface* const scope = first ? first->getEditScope_() : nullptr;
    if (scope) {
        first->setIsEditable(nullptr);
        scope->detachAsset(dynamic_cast<RenderingAsset*>(first.get()));
    }
    // `asset` is empty after the move, so the pointer is taken beforehand.
    RenderingAsset* const successor = asset.get();
    first = std::move(asset);
    if (scope) {
        successor->setIsEditable(scope);
        scope->attachAsset(successor);
    }
}

} // namespace

void AWidgetDefMappable::getChoicesForUI(Arr<Choice>* choices) const {
    if (choices) choices->concat({m_noSingleValue ? Choice::None : Choice::SingleValue, Choice::Connection});
}

void AWidgetDefMappable::setChoice(Choice choice) {
    if (choice == m_choice) return;
    AProperty* const property = requireProperty();
    if (!property) return;
    OwnerArr<AProperty>& connected = property->getConnected();
    if (choice == Choice::Connection) {
        // More connections than were left behind means that the first one is back, so it is
        // replaced instead of being pushed down. If one stayed and there are now two, the held
        // asset takes index 0; if there is still one, it is inserted before it.
        if (m_heldAsset && connected.size() > m_otherConnections)
            connectInstead(connected, m_heldAsset);
        else if (m_heldAsset)
            moveToFront(connected, m_heldAsset);
    } else if (m_choice == Choice::Connection) {
        // Returns before m_choice changes, so the widget stays on Connection.
        if (connected.empty()) return dbgWarn("The widget doesnt have connection");
        Owner<AProperty> first = std::move(connected[0]);
        connected.remove(0);
        m_otherConnections = connected.size();
        // Only a RenderingAsset can be held. A first connection of another kind is destroyed with
        // `first`, and the widget then holds nothing.
        const bool isAsset = first && first->isKindOf(RenderingAsset::s_GetARunTimeClass());
        m_heldAsset = isAsset ? static_cast<RenderingAsset*>(first.relinquish()) : nullptr;
    }
    m_choice = choice;
}

void AWidgetDefMappable::registerConnection(Owner<RenderingAsset>& asset) {
    if (!asset) return dbgWarn("RenderingAsset for the connection is NULL");
    RenderingAssetManager* const manager = RenderingAssetManager::getManagerFor(asset.get());
    if (!manager) return dbgWarn("RenderingAsset Manager is NULL");
    // The caller and the widget would both own this asset. The check precedes the creation of
    // definitions, so the throw leaves the children unchanged.
    if (asset.get() == m_heldAsset.get()) throw DualOwnership();
    // Made while `asset` still owns the object, since either branch below empties it. A null
    // definition does not stop the connection.
    Owner<AWidgetDef> definition(manager->createWidgetDef(asset.get()));
    if (definition) moveToFront(getChilds(), definition);
    if (m_choice == Choice::Connection && getProperty())
        connectInstead(getProperty()->getConnected(), asset);
    else
        m_heldAsset = std::move(asset);
}

void AWidgetDefColorBase::getChoicesForUI(Arr<Choice>* choices) const {
    // ColorOnly is tested first, so it outweighs the other two options and offers nothing.
    if (!choices || getColorOnly()) return;
    if (getImageOnly() || getBump())
        choices->concat({Choice::None, Choice::Connection});
    else
        AWidgetDefMappable::getChoicesForUI(choices);
}

DWORD AWidgetDefColorBase::getValue() const {
    // Double3 is tried without a warning, so that one is given only when the property is neither
    // Double3 nor Double4.
    if (const auto* const rgb = dynamic_cast<const APropertyDouble3*>(getProperty()))
        return rgb->getValueAsColor_();
    AProperty* const any = requireProperty();
    const auto* const rgba = checkClass<APropertyDouble4>(any, notColor);
    return rgba ? rgba->getValueAsColor() : 0;
}

void AWidgetDefColorBase::setValue(DWORD color) {
    if (auto* const rgb = dynamic_cast<APropertyDouble3*>(getProperty())) return rgb->setValueAsColor_(color);
    AProperty* const any = requireProperty();
    if (auto* const rgba = checkClass<APropertyDouble4>(any, notColor)) rgba->setValueAsColorInternal_(color);
}
