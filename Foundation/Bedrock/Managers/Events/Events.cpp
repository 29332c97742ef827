#include "Bedrock/Managers/Events/Events.h"

#include "Bedrock/Diagnostics/Reports/ADumpContext.h"

void dumpEvent(ADumpContext& dc, const char* root, const char* event) { dc.printf("%s %s:\n", root, event); }

namespace {

// The library's events can be found by name from the start.
const ARuntimeClass* const g_eventClasses[] = {
    ConstEvent::s_GetARunTimeClass(), MutableEvent::s_GetARunTimeClass(),
    ConfirmTrueEvent::s_GetARunTimeClass(), ConfirmFalseEvent::s_GetARunTimeClass(),
    UIUpdateEvent::s_GetARunTimeClass()};

} // namespace
