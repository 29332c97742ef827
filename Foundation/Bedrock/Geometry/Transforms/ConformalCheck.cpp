/*
 * Tests transforms for distortion and reports the offending calls while a debug mode is on. With
 * the mode off, failsConformalCheck() returns before it computes anything about the transform. The
 * report takes one snapshot of the stack and reads function names from it by level, first to
 * exempt a known caller and then to list the rest.
 */
#include "Bedrock/Geometry/Transforms/ConformalCheck.h"

#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Diagnostics/Stacks/CallStackUtil.h"
#include "Bedrock/Geometry/Transforms/Trf.h"

#include <algorithm>

namespace {

constexpr int OperationLevel = 2;
constexpr int CallerLevel = 3;
// Exclusive: at most the five levels 2 to 6 are listed.
constexpr int EndOfReportedLevels = 7;
constexpr const TCHAR* ExemptCaller = u"GViewportAlgoBase::initViewportInfo"; // distorts on purpose

// Transforms that are made before the mode is constructed read its zeroed storage as "off".
DebugModes::DebugMode g_checkMode("CheckForNonConformalTransforms", DebugModeCategory::Tools,
                                  "Check if non-conformal transforms are created; if so, issue a DBG_WARN.");

AString functionAt(const CallStackInfo& stack, int level) {
    // A missing record warns and yields a placeholder name, so the listing can go on.
    if (const Owner<StackRecord> record = CallStackUtil::getStackRecordByLevel(stack, level))
        return record->functionName;
    dbgWarn("CallStackUtil::getStackRecordByLevel returned a null Owner.");
    return "Unknown function.";
}

} // namespace

bool isCheckingConformality() { return g_checkMode.isSet(); }

bool failsConformalCheck(const Trf& trf) { return g_checkMode.isSet() && !trf.isConformal(); }

void reportNonConformalTrf() {
    const Owner<CallStackInfo> stack = CallStackUtil::snapCallStack(/*keep=*/false, EndOfReportedLevels);
    if (!stack) return dbgWarn("CallStackUtil::snapCallStack returned a null Owner.");
    // The count is checked first, since a shallow stack has no level 3. An exempt caller returns
    // before anything is written.
    if (stack->count > CallerLevel && functionAt(*stack, CallerLevel) == ExemptCaller) return;

    FYI::fyiComment("Non-conformal transform encountered. Partial call stack:\n");
    // A stack of five levels gives 2, 3 and 4. Levels with an empty name are skipped.
    for (int level = OperationLevel; level < std::min(stack->count, EndOfReportedLevels); ++level)
        if (const AString name = functionAt(*stack, level); !name.isEmpty()) FYI::fyiComment(name + "\n");
    FYI::fyiComment("End if call stack\n");
    dbgWarn("Non-conformal transform! Check output journal file for partial call stack.");
}
