// Watches the application's responsiveness: how often per second long operations check for the user's cancel,
// and how far they have come. A task on a worker measures once per second and reports to the log summary and,
// on demand, the journal. It also writes the system inventory to the journal while the application is idle.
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
