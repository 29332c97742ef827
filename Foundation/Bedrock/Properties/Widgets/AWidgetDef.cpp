/*
 * Holds the shared behavior of widget definitions: looking up layout bits by widget type, and
 * falling back to an empty name or a warning when no property is bound.
 */
#include "Bedrock/Properties/Widgets/AWidgetDef.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/Base/NeverDestroyed.h"

AWidgetDef::~AWidgetDef() = default;

std::uint32_t AWidgetDef::getLayoutOptions() const {
    switch (getWidgetType()) {
// The header builds the enumerators from the same rows, so a new row in the .def file reaches both
// places.
#define KIND(name, type, layoutOptions)                                                                      \
    case WidgetType::name:                                                                                   \
        return layoutOptions;
#include "Bedrock/Properties/Widgets/WidgetKinds.def"
#undef KIND
    default:
        return 0;
    }
}

const AString& AWidgetDef::getName() const {
    // The name is returned by reference, so the empty one has to outlive the call.
    static const NeverDestroyed<AString> none;
    return m_property ? m_property->getName() : *none;
}

AProperty* AWidgetDef::requireProperty(const char* warning, SourcePlace place) const {
    if (!m_property) dbgWarn(warning, DbgWarnSeverity::Warn, place);
    return m_property.get();
}

void AWidgetDef::warnOfWrongType(const char* warning, SourcePlace place) {
    dbgWarn(warning, DbgWarnSeverity::Warn, place);
}
