/*
 * Prints the headings of event dumps and compares the sizes of event classes of the same name.
 */
#include "Bedrock/Managers/Events/Events.h"

#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

void dumpEvent(ADumpContext& dc, const char* root, const char* event) { dc.printf("%s %s:\n", root, event); }

// A mismatch, such as 48 and 56 bytes, is reported but stops nothing.
bool checkEventSize(const char* event, std::size_t sizeInFirstModule, std::size_t size) {
    if (size == sizeInFirstModule) return true;
    dbgWarn(AString().format("Two modules have different event classes named \"%s\": put each in a namespace "
                             "of its own",
                             event));
    return false;
}
