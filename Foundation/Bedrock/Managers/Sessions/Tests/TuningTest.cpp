#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Journal/Records/JournalDataClass.h"
#include "Bedrock/Managers/Sessions/ManageTuning.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

TEST(Tuning, WithoutAProfilerWarnsOnce) {
    const ReportRecorder reports;
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(manageTuning().toggleSampling(u"test"), SamplingState::NotAvailable);
    EXPECT_EQ(reports.warnings.size(), 1u);
}

TEST(Tuning, ResumesSamplingFirst) {
    static AString comment;
    FYI::setCommentSink([](const AString& text, bool, bool, JournalCommentOutput) { comment = text; });
    dbgAssent(true);
    EXPECT_EQ(manageTuning().toggleSampling(u"Walk"), SamplingState::Running);
    EXPECT_EQ(comment, u"Walk: successfully toggled sampling to state 2");
    JournalDataClass::getClass(u"ToggleSampling")->instantiate()->executeDirective();
    EXPECT_EQ(comment, u": successfully toggled sampling to state 1");
}
