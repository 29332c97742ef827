#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Properties/Assets/APropertyArrays.h"
#include "Bedrock/Properties/Assets/APropertyInt64.h"
#include "Bedrock/Properties/Assets/APropertyReference.h"
#include "Bedrock/Properties/Assets/APropertyScalars.h"
#include "Bedrock/Properties/Assets/APropertyTime.h"
#include "Bedrock/Properties/Assets/PropertyInternals.h"
#include "Bedrock/Properties/Assets/RenderingAsset.h"

namespace {

template <class Class> AProperty* create() { return new Class; }

struct Kind {
    PropertyType::Enum type;
    const TCHAR* name;
    AProperty* (*create)(); // null: the factory does not make it
};

constexpr Kind kinds[] = {
    {PropertyType::Properties, u"Properties", create<AProperties>},
    {PropertyType::Boolean, u"Boolean", create<APropertyBoolean>},
    {PropertyType::Enumeration, u"Enum", create<APropertyEnum>},
    {PropertyType::Integer, u"Integer", create<APropertyInteger>},
    {PropertyType::Float, u"Float", create<APropertyFloat>},
    {PropertyType::Double1, u"Double", create<APropertyDouble1>},
    {PropertyType::Double2, u"DoubleArray2d", create<APropertyDouble2>},
    {PropertyType::Double3, u"DoubleArray3d", create<APropertyDouble3>},
    {PropertyType::Double4, u"DoubleArray4d", create<APropertyDouble4>},
    {PropertyType::Double44, u"Double44", create<APropertyDouble44>},
    {PropertyType::String, u"String", create<APropertyString>},
    {PropertyType::Time, u"Time", create<APropertyTime>},
    {PropertyType::Distance, u"Distance", create<APropertyDistance>},
    {PropertyType::Asset, u"Asset", create<RenderingAsset>},
    {PropertyType::Reference, u"Reference", create<APropertyReference>},
    {PropertyType::Longlong, u"Int64", nullptr},
    {PropertyType::ULonglong, u"UInt64", nullptr},
    {PropertyType::List, u"List", nullptr},
    {PropertyType::Float3, u"FloatArray", create<APropertyFloat3>},
};

const Kind* findKind(PropertyType::Enum type) {
    for (const Kind& kind : kinds)
        if (kind.type == type) return &kind;
    return nullptr;
}

} // namespace

AProperty* AProperty::getProperty(PropertyType::Enum type) {
    const Kind* const kind = findKind(type);
    if (kind && kind->create) return kind->create();
    dbgWarn("Invalid value type for the property. Perhaps Old RPC ?");
    return nullptr;
}

AString AProperty::getTypeName(PropertyType::Enum type) {
    if (const Kind* const kind = findKind(type)) return kind->name;
    dbgWarn("Invalid value type for the property.");
    return u"Unknown";
}

Owner<AProperty> PropertyInternals::createForReading(PropertyType::Enum type) {
    if (type == PropertyType::Longlong) return makeOwner<APropertyLonglong>();
    if (type == PropertyType::ULonglong) return makeOwner<APropertyULonglong>();
    return Owner<AProperty>(AProperty::getProperty(type));
}
