/*
 * Prints the heading line of an event's dump, "root event:".
 */
#include "Bedrock/Managers/Events.h"

#include "Bedrock/Diagnostics/ADumpContext.h"

void dumpEvent(ADumpContext& dc, const char* root, const char* event) { dc.printf("%s %s:\n", root, event); }
