/*
 * Maps an output code to a shared dump context. Single outputs go to the contexts that
 * ManageLogging holds, while joined codes come from a table made once.
 */
#include "Bedrock/Journal/Logs/DumpContexts.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Journal/Logs/ManageLogging.h"

#include <array>

namespace {

struct CombinedContexts {
    // The index is the code itself, so dbgOut(5) gives the same object each time. Entries of codes
    // that the switch handles are made but not returned.
    std::array<Owner<ADumpContext>, 32> byCode;

    CombinedContexts() {
        for (unsigned code = 0; code < byCode.size(); ++code) byCode[code] = new ADumpContext(nullptr, code);
    }
};

} // namespace

ADumpContext& Logging::getDumpContextForOutputCode(unsigned code) {
    switch (code) {
    case ADumpContext::None:
        return logging().getNullDumpContext();
    case ADumpContext::Debugger:
        return getTraceDumpContext();
    case ADumpContext::Standard:
        return getFileDumpContext(false);
    case ADumpContext::LogFile:
        return getFileDumpContext(true);
    }
    auto& combined = sharedInstance<CombinedContexts>().byCode;
    // Codes from 32 up fall through to the warning and the null context.
    if (code < combined.size()) return *combined[code];
    dbgWarn(__LINE__, u"Logging", "invalid outputCode, default to none");
    return logging().getNullDumpContext();
}

ADumpContext& Logging::getFileDumpContext(bool xml) { return xml ? logging().xmlOut() : logging().dumpTxt(); }
ADumpContext& Logging::getTraceDumpContext() { return logging().getTraceDumpContext(); }
ADumpContext& Logging::getStdDumpContext(bool toFile) {
    return toFile ? getFileDumpContext(false) : getTraceDumpContext();
}
