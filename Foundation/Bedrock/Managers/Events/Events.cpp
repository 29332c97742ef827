#include "Bedrock/Managers/Events/Events.h"

#include "Bedrock/Diagnostics/Reports/ADumpContext.h"

void dumpEvent(ADumpContext& dc, const char* root, const char* event) { dc.printf("%s %s:\n", root, event); }
