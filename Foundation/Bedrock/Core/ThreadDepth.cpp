/*
 * Passes the caller's warning on to dbgWarn with ThreadDepth as its source.
 */
#include "Bedrock/Core/ThreadDepth.h"

#include "Bedrock/Core/AString.h"
#include "Bedrock/Diagnostics/Dbg.h"

void warnOfNegativeDepth(const char* warning) { dbgWarn(__LINE__, u"ThreadDepth", warning); }
