// The shared contexts that diagnostics are dumped to. A context for several places is named by an output
// code, which joins `ADumpContext::Output` values:
//
//     dbgOut(ADumpContext::Debugger | ADumpContext::Journal).printf("%d walls\n", count);
#pragma once

#include "Bedrock/Diagnostics/Reports/ADumpContext.h"

namespace Logging {

// An invalid code gives a warning and a context that writes nowhere.
ADumpContext& getDumpContextForOutputCode(unsigned code);
// These two make their file on first use, in the folder of journals.
ADumpContext& getFileDumpContext(bool xml);
ADumpContext& getStdDumpContext(bool toFile); // else to the debugger
ADumpContext& getTraceDumpContext();

} // namespace Logging

inline ADumpContext& dbgOut(unsigned code) { return Logging::getDumpContextForOutputCode(code); }
inline ADumpContext& stdOut(bool toFile) { return Logging::getStdDumpContext(toFile); }
