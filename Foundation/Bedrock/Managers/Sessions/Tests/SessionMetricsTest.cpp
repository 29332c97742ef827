/*
 * Tests what is counted when a session both crashes and closes, and that nothing is stored while
 * metrics are off. The expected numbers need empty statistics and a fresh process, as the flags
 * behind these functions are never reset.
 */
#include "Bedrock/Managers/Sessions/SessionMetrics.h"

#include "Bedrock/Core/Text/AString.h"
#include "Testing/PrintText.h"

TEST(SessionMetrics, CountACrashedSessionThatIsClosedInBothWaysButItsTimeOnce) {
    SessionMetrics::areMetricsNeeded() = true;
    SessionMetrics::onStartedSession();
    SessionMetrics::onCrashedSession();
    int crashes = 0;
    Int64 processor = 0, calendar = 0;
    SessionMetrics::getCrashStatistics(&crashes, &processor, &calendar);
    EXPECT_EQ(crashes, 1);
    EXPECT_TRUE(processor > 0 && calendar > 0);

    // The first call counts a clean close despite the crash, the second must change nothing.
    for (int i = 0; i < 2; ++i) SessionMetrics::onClosedSession();
    AString started, closed, calendarText, processorText;
    ASSERT_TRUE(SessionMetrics::getSessionCountStrings(&started, &closed, &calendarText));
    // This is the only session on record, so its own time equals the stored sum.
    EXPECT_EQ(started + u" " + closed + u" " + calendarText, AString().format("1 1 %I64i", calendar));
    ASSERT_TRUE(SessionMetrics::getUptimeValueStrings(&processorText, &calendarText));
    EXPECT_EQ(processorText, AString().format("%I64i", processor));
    EXPECT_EQ(calendarText, AString().format("%I64i", calendar));
}

TEST(SessionMetrics, AreNotKeptOfOtherPrograms) {
    AString started = u"as it was", closed, calendar;
    EXPECT_EQ(SessionMetrics::incrementMetricCount(u"Count"), 0);
    EXPECT_FALSE(SessionMetrics::getSessionCountStrings(&started, &closed, &calendar));
    EXPECT_EQ(started, u"as it was");
    // Switched on merely to look: the refused count above must not have been stored.
    SessionMetrics::areMetricsNeeded() = true;
    EXPECT_EQ(SessionMetrics::getMetricCount(u"Count"), 0);
}
