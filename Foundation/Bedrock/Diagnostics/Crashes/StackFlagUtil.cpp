/*
 * Keeps one process-wide flag, set when a region begins and cleared when one ends. The count of
 * open regions never affects the flag; it only triggers a warning if it falls below zero.
 */
#include "Bedrock/Diagnostics/Crashes/StackFlagUtil.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <atomic>

namespace {

constinit std::atomic<int> g_depth = 0;
constinit std::atomic<bool> g_isOn = false;

void warnIf(bool outOfStep, int line) {
    if (outOfStep) dbgWarn(line, u"StackFlagUtil", "StackFlag out of synch");
}

} // namespace

StackFlag::StackFlag(StackFlagType, bool on) {
    warnIf(g_depth++ < 0, 18);
    g_isOn = on;
}

StackFlag::~StackFlag() {
    warnIf(g_depth-- <= 0, 24);
    g_isOn = false;
}

bool StackFlagCheck::isFlagOn(StackFlagType) { return g_isOn; }
