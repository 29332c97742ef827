// Owns the scheduler on which pipelines, task bundles and forked tasks run, from when the application is open
// until the managers have exited. "TeamSize" in the private section "ThreadPoolMonitor" sets the number of
// its threads, 1 to 16, though there are never more than processors.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Tasks/Parallel/ThreadMonitor.h"

class ThreadPoolMonitor final : public ThreadMonitor {
public:
    enum TeamSize : LONG { Automatic = -1, Suggested = -2 };

    ThreadPoolMonitor();
    ~ThreadPoolMonitor() override;

    void startTaskScheduler();
    // True when its threads have ended within the time.
    bool finishTaskScheduler(unsigned milliseconds);
    bool isSchedulerActive() const { return m_isSchedulerActive; }

    // As many threads as there are processors for this process.
    LONG getSuggestedTeamSize() const { return m_suggested; }
    // What the settings ask for, with a name for a number only where they give one.
    LONG getConfiguredTeamSize() const { return m_configured; }
    LONG getDesiredTeamSize() const { return m_configured == Suggested ? m_suggested : m_configured; }
    LONG getRequestedTeamSize() const { return getDesiredTeamSize(); }
    LONG getEffectiveTeamSize() const {
        return getDesiredTeamSize() < 0 ? m_suggested : getDesiredTeamSize();
    }

    void fyiConfiguration(); // into the log summary

    // Names the calling thread after the scheduler if it is one of the scheduler's.
    static void tagSchedulerThread();

protected:
    void loadPrivateProfileSettings() override;

private:
    struct Scheduler;
    Owner<Scheduler> m_scheduler;
    std::atomic<bool> m_isSchedulerActive = false;
    const LONG m_suggested;
    LONG m_configured = Automatic;
    IniLong m_teamSize{u"TeamSize", Automatic, iniparameters()};
};

ThreadPoolMonitor& getThreadPoolMonitor();
