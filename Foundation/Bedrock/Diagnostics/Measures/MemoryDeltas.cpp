/*
 * Compares fresh memory figures with those last written to the journal, and writes a line when one
 * of six has moved far enough or the caller insists. The first check on the main thread only
 * stores and writes the starting figures, even if forced. Later checks measure against this
 * baseline, which moves only when a line is written. The counter of user actions is independent of
 * it and merely labels the lines.
 */
#include "Bedrock/Diagnostics/Measures/MemoryDeltas.h"

#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Diagnostics/Measures/MemoryFigures.h"
#include "Bedrock/Diagnostics/Measures/ThrashingMonitor.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Storage/System/ResourceStats.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace {

// In bytes: 10,485,760, and a change of exactly this size counts.
constexpr Int64 notable = 10 << 20;

constinit std::atomic<int> g_userActions = 0;
// Of the main thread alone.
constinit bool g_isChecking = false;
constinit std::optional<MemoryFigures> g_reported;

// From 200 MB to 210 MB, `change` gives "+10 -> 210 MB".
struct Figure {
    Int64 now, before;
    AString change() const { return AString().format("%+I64d -> %I64d MB", inMB(now - before), inMB(now)); }
};

AString deltaText(Figure value, Figure peak = {}) {
    // Compares whole megabytes, so smaller movements show just the current value. A peak is added
    // only if it has risen; the default one, all zeros, adds nothing.
    const AString valueText = inMB(value.now) == inMB(value.before)
                                  ? AString().format("%I64d MB", inMB(value.now))
                                  : value.change();
    return inMB(peak.now) > inMB(peak.before) ? valueText + u", Peak " + peak.change() : valueText;
}

void writeInitialLine(const MemoryFigures& now) {
    FYI::fyiComment(AString().format("Initial VM: Avail %I64d MB, Used %I64d MB, Peak %I64d; "
                                     "RAM: Avail %I64d MB, Used %I64d MB, Peak %I64d",
                                     inMB(now.vmAvailable), inMB(now.vmUsed), inMB(now.vmPeak),
                                     inMB(now.ramAvailable), inMB(now.ramUsed), inMB(now.ramPeak)));
    SysUtil::fyiGUIResourceStats();
}

} // namespace

void SysUtil::checkMemoryDeltas(bool force) {
    // The thread test comes first, so that other threads never read the plain bool. The flag turns
    // away a check that begins while another is running.
    if (!getMainThreadInfo().isInMainThread() || g_isChecking) return;
    const TemporaryValueSetter<bool> checking(g_isChecking, true);
    const MemoryFigures now = MemoryFigures::read();
    if (DebugModes::EnableThrashingMonitor.isSet()) killOrLaunchThrashingMonitor(false);
    if (!g_reported) {
        g_reported = now;
        return writeInitialLine(now);
    }
    const MemoryFigures before = *g_reported;
    const Figure vmAvailable = {now.vmAvailable, before.vmAvailable}, vmUsed = {now.vmUsed, before.vmUsed},
                 vmPeak = {now.vmPeak, before.vmPeak}, ramAvailable = {now.ramAvailable, before.ramAvailable},
                 ramUsed = {now.ramUsed, before.ramUsed}, ramPeak = {now.ramPeak, before.ramPeak};
    const auto isNotable = [](const Figure& figure) {
        return std::abs(figure.now - figure.before) >= notable;
    };
    const Figure figures[] = {vmAvailable, vmUsed, vmPeak, ramAvailable, ramUsed, ramPeak};
    // Returning here keeps the old baseline, so slow growth is still noticed: of three rises by 4
    // MB, the third makes 12 MB and is written.
    if (!force && std::none_of(std::begin(figures), std::end(figures), isNotable)) return;
    g_reported = now;
    FYI::fyiComment(AString().format("::%d:: Delta VM: Avail %s, Used %s; RAM: Avail %s, Used %s",
                                     getUserActionCounter(), deltaText(vmAvailable),
                                     deltaText(vmUsed, vmPeak), deltaText(ramAvailable),
                                     deltaText(ramUsed, ramPeak)));
    fyiGUIResourceStats();
}

void dumpUserActionData() { SysUtil::checkMemoryDeltas(true); }
void incrementUserActionCounter() { ++g_userActions; }
int getUserActionCounter() { return g_userActions; }
