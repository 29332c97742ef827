/*
 * Tests how sampling is toggled, both without a profiler, where it is unavailable, and with one,
 * where the state changes and the journal tells so.
 */
#include "Bedrock/Journal/Records/JournalDataClass.h"
#include "Bedrock/Managers/Sessions/ManageTuning.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

TEST(Tuning, WithoutAProfilerWarnsOnce) {
    const ReportRecorder reports;
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(manageTuning().toggleSampling(u"test"), SamplingState::NotAvailable);
    // Both calls fail, but the second must not warn again.
    EXPECT_EQ(reports.warnings.size(), 1u);
}

TEST(Tuning, ResumesSamplingFirst) {
    const CommentRecorder journal;
    dbgAssent(true);
    EXPECT_EQ(manageTuning().toggleSampling(u"Walk"), SamplingState::Running);
    EXPECT_EQ(journal.comments.back(), u"Walk: successfully toggled sampling to state 2");
    JournalDataClass::getClass(u"ToggleSampling")->instantiate()->executeDirective();
    // The directive was given no name, so the text starts with the colon. State 1 after state 2
    // shows that it toggled the same sampling back.
    EXPECT_EQ(journal.comments.back(), u": successfully toggled sampling to state 1");
}
