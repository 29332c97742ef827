// Watches how responsive the application is: how often a second long operations look whether the user has
// cancelled them, and how far they have come. A task on a worker measures it once a second; the log summary
// and, on demand, the journal tell. It also has the machine described in the journal while nothing else is to
// be done.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Diagnostics/Measures/MeasureSampleRate.h"
#include "Bedrock/Diagnostics/Measures/SnapshotForCancel.h"
#include "Bedrock/Managers/Sessions/SystemInventory.h"
#include "Bedrock/Tasks/Pool/TaskRunHandle.h"

#include <optional>

class BroadcastCrashStatus;
class BroadcastManagerStateChange;

class InstrumentationTask final : public Task {
public:
    unsigned produceResults() override;
    CostAccumulator& getCostAccumulator() const override;
};

class ProgressTracking : public Published<ProgressTracking, Manage> {
public:
    ~ProgressTracking() override;
    const char* getManagerName() const override { return "ProgressTracking"; }
    static void establishPrecursors();

    // Each check for the user's cancel calls it, on any thread.
    void sampleNow() { m_sampleRate.sampleNow(); }
    void expose(const SnapshotForCancel& snapshot);

    void measureNow();
    void onIdle(); // of the main thread

    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& notice);
    unsigned processBroadcastCrashStatus(BroadcastCrashStatus& notice);

private:
    MeasureSampleRate m_sampleRate{"Sample rate:"};
    std::mutex m_lock;
    std::optional<SnapshotForCancel> m_newSnapshot; // until it is in the journal
    Owner<AutoCancelTaskHandle<InstrumentationTask>> m_instrumentation;
    Owner<SystemInventory> m_systemInventory; // from the opening of the desktop on
};
