/*
 * Connects widgets with the typed properties they edit, holding no value here. An accessor fetches
 * the bound property with requireProperty and has checkClass compare its class, with the warning
 * text for a mismatch; only then is the value touched. When either step yields null, a read
 * returns false, an empty string or a default date, and a write changes nothing. The image path
 * accessors build on the text ones and also ask for a manager.
 */
#include "Bedrock/Properties/Widgets/AWidgetDefValues.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Properties/Assets/APropertyArrays.h"
#include "Bedrock/Properties/Assets/APropertyScalars.h"
#include "Bedrock/Properties/Assets/APropertyTime.h"
#include "Bedrock/Properties/Assets/RenderingAssetManager.h"
#include "Bedrock/Storage/Files/FileUtil.h"

namespace {
constexpr const char* notBoolean = "Unsupported type for Boolean";
// Names the base class because the kinds derived from AWidgetDefText share its accessors and so
// this text.
constexpr const char* notText = "Unsupported property type in AWidgetDefText";
constexpr const char* notDate = "Unsupported type for Date";
constexpr const char* notTime = "Unsupported type for Time";
} // namespace

bool AWidgetDefBoolean::getValue() const {
    AProperty* const any = requireProperty();
    const auto* const property = checkClass<APropertyBoolean>(any, notBoolean);
    // False can mean a stored false or no usable property; only the warning tells them apart.
    return property && property->getValue();
}

void AWidgetDefBoolean::setValue(bool value) {
    AProperty* const any = requireProperty();
    if (auto* const property = checkClass<APropertyBoolean>(any, notBoolean))
        property->setValueInternal(value);
}

AString AWidgetDefText::getValue() const {
    AProperty* const any = requireProperty();
    const auto* const property = checkClass<APropertyString>(any, notText);
    return property ? property->getValue() : AString();
}

void AWidgetDefText::setValue(const AString& value) {
    AProperty* const any = requireProperty();
    if (auto* const property = checkClass<APropertyString>(any, notText)) property->setValueInternal(value);
}

RenderingAssetManager* AWidgetDefImageFileReference::requireManager() {
    // Looked up at each access, so a manager that is registered after the widget was made is still
    // found.
    RenderingAssetManager* const manager = RenderingAssetManager::getManagerFor(AString(u".ZVQ"));
    if (!manager) dbgWarn("RenderingAsset Manager is NULL");
    return manager;
}

AString AWidgetDefImageFileReference::getValue() const {
    RenderingAssetManager* const manager = requireManager();
    const AString stored = AWidgetDefText::getValue();
    if (!manager) return stored;
    const AString resolved = manager->resolveFilePath(stored);
    // The check keeps a path that leads nowhere in its stored form: with "missing.png" and no such
    // file, the caller gets "missing.png" back and not the manager's longer path.
    return FileUtil::fileExists(resolved) || FileUtil::dirExists(resolved) ? resolved : stored;
}

void AWidgetDefImageFileReference::setValue(const AString& value) {
    // The manager is only required to exist. The value is stored as given and is resolved again at
    // each read.
    if (requireManager()) AWidgetDefText::setValue(value);
}

COleDateTime AWidgetDefDate::getValue() const {
    AProperty* const any = requireProperty();
    // A date has no property class of its own here; the Double3 does the conversion in both
    // directions.
    const auto* const property = checkClass<APropertyDouble3>(any, notDate);
    return property ? property->getValueAsDate() : COleDateTime();
}

void AWidgetDefDate::setValue(COleDateTime value) {
    AProperty* const any = requireProperty();
    if (auto* const property = checkClass<APropertyDouble3>(any, notDate)) property->setValueAsDate(value);
}

COleDateTime AWidgetDefTime::getValue() const {
    AProperty* const any = requireProperty();
    const auto* const property = checkClass<APropertyTime>(any, notTime);
    return property ? property->getValue() : COleDateTime();
}

void AWidgetDefTime::setValue(COleDateTime value) {
    AProperty* const any = requireProperty();
    if (auto* const property = checkClass<APropertyTime>(any, notTime)) property->setValueInternal(value);
}
