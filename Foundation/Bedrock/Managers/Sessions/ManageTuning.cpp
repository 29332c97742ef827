/*
 * Switches a profiler's sampling on and off through two procedures looked up in its library. A
 * call from code and a `ToggleSampling` entry in a journal both end in `toggleSampling()`, which
 * keeps the state.
 */
#include "Bedrock/Managers/Sessions/ManageTuning.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Journal/Records/JournalDataClass.h"
#include "Bedrock/Journal/Records/JournalDataKinds.h"

namespace {

// In a journal: its text tells who toggles.
class ToggleSampling final : public JournalDataAttribute {
public:
    void executeDirective() override { manageTuning().toggleSampling(m_text1); }
    JournalDataClass& getJournalDataClass() const override { return s_class; }

private:
    static JournalDataClass s_class;
};

JournalDataClass ToggleSampling::s_class(newJournalData<ToggleSampling>, "ToggleSampling", "1.833", true,
                                         true, true);

} // namespace

void ManageTuning::findProfiler() {
    // Set before the search, so a failed one is not repeated. The caller holds `m_lock`.
    if (std::exchange(m_isInitialised, true)) return;
    if (dbgAssent() && m_profiler.loadLibrary("VTuneAPI32e.dll", true)) {
        m_pause = m_profiler.getProcAddress("VTPause", true);
        m_resume = m_profiler.getProcAddress("VTResume", true);
    }
    if (!m_pause)
        dbgWarn("VTuneAPI::initAPI could not getProcAddresses from VTuneAPI32e.dll", DbgWarnSeverity::Info);
}

SamplingState ManageTuning::toggleSampling(const AString& caller) {
    // Held across the lookup, the call and the change of state, so two threads that toggle at once
    // get Running and then Paused, not the same state twice.
    const std::lock_guard lock(m_lock);
    findProfiler();
    const bool isRunning = m_state == SamplingState::Running;
    const FARPROC toggle = isRunning ? m_pause : m_resume;
    // The state is left as it was.
    if (!toggle) return SamplingState::NotAvailable;
    toggle();
    m_state = isRunning ? SamplingState::Paused : SamplingState::Running;
    FYI::fyiComment(AString().format("%s: successfully toggled sampling to state %d", caller, int(m_state)),
                    true);
    return m_state;
}
