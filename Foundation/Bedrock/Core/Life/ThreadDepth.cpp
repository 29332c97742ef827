/*
 * Reports the warning for ThreadDepth, whose header thus needs no diagnostics include.
 */
#include "Bedrock/Core/Life/ThreadDepth.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

void warnOfNegativeDepth(const char* warning, SourcePlace place) {
    dbgWarn(warning, DbgWarnSeverity::Warn, place);
}
