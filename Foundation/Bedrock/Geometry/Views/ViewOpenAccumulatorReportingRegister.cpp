/*
 * Registration appends to one shared list; clear() and report() both walk it through callAll,
 * which differs only in the flag it passes on. BlockReporter raises the atomic status before it
 * clears and drops it after it has reported.
 */
#include "Bedrock/Geometry/Views/ViewOpenAccumulatorReportingRegister.h"

#include "Bedrock/Core/Life/ProcessSlot.h"
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Platform/Base/IgnoreFailure.h"

#include <atomic>
#include <bit>

using Register = ViewOpenAccumulatorReportingRegister;

namespace {

struct Callbacks {
    Arr<Register::Callback> all;
};

// Initialised at compile time, so a static initialiser may use it at any moment.
constinit std::atomic<bool> g_isOpeningView = false;

void callAll(bool doReport) {
    if (!getMainThreadInfo().assertMainThread("ViewOpenAccumulatorReportingRegister")) return;
    const Arr<Register::Callback>& callbacks = Register::getVOAR();
    // A callback that throws ends the pass: those registered after it are not called.
    for (int i = 0; i < callbacks.size(); ++i) callbacks[i](doReport); // the array may grow and move
}

} // namespace

Register::ViewOpenAccumulatorReportingRegister(Callback callback) {
    if (!callback) return;
    keepModuleLoaded(std::bit_cast<const void*>(callback));
    getVOAR().appendOne(callback);
}

Arr<Register::Callback>& Register::getVOAR() { return sharedInstance<Callbacks>().all; }

void Register::clear() { callAll(/*doReport=*/false); }
void Register::report() { callAll(/*doReport=*/true); }

bool Register::getViewOpenStatus() { return g_isOpeningView; }
void Register::setViewOpenStatus(bool isOpening) { g_isOpeningView = isOpening; }

Register::BlockReporter::BlockReporter() {
    setViewOpenStatus(true);
    try {
        clear();
    } catch (...) {
        // The destructor does not run for an object whose constructor threw, so the status is
        // reset here.
        setViewOpenStatus(false);
        throw;
    }
}

Register::BlockReporter::~BlockReporter() {
    const bool hasReported = ignoreFailure(report);
    // Comes before the warning, so that the status is reset even if warning fails.
    setViewOpenStatus(false);
    // A warning may end a test run by throwing; a destructor must not.
    ignoreFailure([&] {
        if (!hasReported) dbgWarn("A callback threw an exception while the opening of a view was reported.");
    });
}
