/*
 * Holds one fixed table of the kinds of resource and finds a row by name in a linear scan. What
 * the lookup returns points into that shared table, so callers own nothing.
 */
#include "Bedrock/Storage/Resources/ResourceType.h"

#include "Bedrock/Core/Life/Singleton.h"
#include "Platform/System/Resources.h"

namespace {

using enum ResourceTypeBehavior;

struct ResourceTypeMap {
    // The bound and the rows must agree: one row too many does not compile, and neither does one
    // too few, as `ResourceType` has no default constructor.
    const ResourceType types[12] = {
        {u"Ascii", RT_STRING, NonLocalized},    {u"AsciiFile", RT_RCDATA, NonLocalized},
        {u"Bitmap", RT_BITMAP, NonLocalized},   {u"Cursor", RT_CURSOR, NonLocalized},
        {u"DataFile", RT_RCDATA, NonLocalized}, {u"Dialog", RT_DIALOG, ResourceOnly},
        {u"Icon", RT_ICON, NonLocalized},       {u"OptionBar", RT_DIALOG, ResourceOnly},
        {u"String", RT_STRING, ResourceOnly},   {u"DlgInit", RT_DLGINIT, ResourceOnly},
        {u"Button", 0, ResourceOnly},           {u"Control", 0, ResourceOnly},
    };
};

} // namespace

const ResourceType* ResourceType::lookup(const AString& name) {
    // Bound by reference, because the address of a copy would dangle.
    for (const ResourceType& type : sharedInstance<ResourceTypeMap>().types)
        if (type.m_name.compareNoCase(name) == 0) return &type;
    return nullptr;
}
