/*
 * Computes a snapshot's percentage and hands snapshots to the progress tracking.
 */
#include "Bedrock/Diagnostics/Measures/SnapshotForCancel.h"

#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Tasks/Timing/ProgressTracking.h"

int SnapshotForCancel::getPercentage() const {
    // As int, the span from -2,000,000,000 to 2,000,000,000 would overflow; an empty range must
    // not divide by zero.
    const double span = high == low ? 1 : double(high) - low;
    return int((double(position) - low) / span * 100 + 0.5);
}

void SnapshotForCancel::expose() const { ProgressTracking::singleton().expose(*this); }

bool SnapshotForCancel::verboseOut() { return DebugModes::LogCancelSnapshots.isSet(); }
