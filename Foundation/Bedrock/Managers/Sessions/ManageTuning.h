// Pauses and resumes the sampling of a performance profiler, where one is installed, so that a measured run
// holds only what is of interest.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Managers/Libraries/ADynamicLinkLibrary.h"

#include <mutex>

enum class SamplingState : int { NotAvailable = 0, Paused = 1, Running = 2 };

class ManageTuning : public Published<ManageTuning, Manage> {
public:
    const char* getManagerName() const override { return "ManageTuning"; }

    // Pauses or resumes sampling, which starts paused, and returns the new state. The profiler is looked for
    // once, and only while diagnostics may be shown. `caller` is written to the journal.
    SamplingState toggleSampling(const AString& caller);

private:
    void findProfiler();

    std::mutex m_lock;
    bool m_isInitialised = false;
    ADynamicLinkLibrary m_profiler;
    FARPROC m_pause = nullptr;
    FARPROC m_resume = nullptr;
    SamplingState m_state = SamplingState::Paused;
};

inline ManageTuning& manageTuning() { return ManageTuning::singleton(); }
