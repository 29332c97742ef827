// Decides for one kind of work whether it may run on several threads of the scheduler, and how. It reads the
// private settings of the section that has its name, first of all "ForceSerial".
#pragma once

#include "Bedrock/Tasks/Parallel/TuningConfiguration.h"

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>

class CostAccumulator;
class MultiThreadedScope;

// In which order a stage of a pipeline takes its items.
enum class PipelineFilterMode : std::int32_t {
    ControllerOrdering = 101, // as the controller says
    SerialInOrder = 102,      // one at a time, in the order of the input
    SerialOutOfOrder = 103,   // one at a time
    Parallel = 104,
    ParallelIfAllowed = 105, // else as the controller says
};

enum class SchedulerTaskMode : std::int32_t { OnThisThread = 0, Spawned = 1 };

class ThreadMonitor : public TuningConfiguration {
public:
    explicit ThreadMonitor(const TCHAR* monitorName);
    ~ThreadMonitor() override; // waits for what was forked

    AString getMonitorName() const { return getConfigurationName(); }
    AString getMeasurementFile() const { return getIniStringValue(m_measurementFile); }
    void refreshPrivateProfileSettings(bool force);

    // The first result is cached for good. It is false before the application is open.
    virtual bool okForParallel() const { return !getForceSerial(); }
    bool getForceSerial() const;
    static bool forceSerialBySystemConfig();

    virtual CostAccumulator& useCostAccumulator(); // of work that names none
    virtual void optInMultiThreadedServices(MultiThreadedScope&) {}
    // For pipelines: how many items may be under way, and what `ControllerOrdering` stands for.
    virtual std::size_t getInFlightCharacteristic() const { return 8; }
    virtual PipelineFilterMode getOrderingCharacteristic() const { return PipelineFilterMode::SerialInOrder; }
    virtual AString getResultString() const { return "()"; }

    // Any thread may fork. What a spawned function throws comes out of destroyRootTask(): the first exception
    // of all.
    void forkTask(SchedulerTaskMode mode, const std::function<void()>& function);
    // Waits for all that was forked. Several threads may wait at once, but no forked function; one of them
    // gets the exception.
    void destroyRootTask();

protected:
    virtual void loadPrivateProfileSettings() { preloadFromProfile(); }
    virtual bool isParallelByDefault() const { return true; }
    // "On", "Off" or "Default", from the user's settings; false when there is no such setting.
    virtual bool getPerformanceOptimizationsSetting(AString*) const { return false; }
    static AString getPerformanceOptimizationsSettingImpl(const AString& key);

private:
    bool forceSerialByUserConfig() const;

    struct TbbRootTask;
    std::mutex m_mutex;
    std::recursive_mutex m_waiting;
    std::shared_ptr<TbbRootTask> m_rootTask; // what was forked and not awaited yet

    bool m_areSettingsLoaded = false;
    mutable std::atomic<int> m_forceSerial = -1; // not decided yet
    IniLong m_forceSerialSetting{u"ForceSerial", 0, iniparameters()};
    IniString m_measurementFile{u"MeasurementFile", {}, iniparameters()};
};
