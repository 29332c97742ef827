/*
 * Tests the summary through the shared LogSummary, with a CommentRecorder catching what would go
 * to the journal. Since that object outlives a single test, tests that compare counts flush it
 * first.
 */
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"

#include <gmock/gmock.h>
#include <thread>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::vector<AString> summary() {
    const CommentRecorder notes;
    getLogSummary().flushSummary();
    return notes.comments;
}

} // namespace

TEST(LogSummary, ReportsWhatChangedSinceTheLastTime) {
    summary();
    EXPECT_THAT(summary(), IsEmpty());
    ++_countPeeks();
    accessScalable().setString(u"on");
    accessScalable().setCount(5);
    accessCompactCaching() += 3;
    // The operator returns the count before the addition: 3 here, leaving -1 to be reported.
    EXPECT_EQ(accessCompactCaching() += -4, 3);
    // Scalable has both a text and the count 5; only the text is reported, and the flush below
    // shows that the 5 is gone too.
    EXPECT_THAT(summary(), ElementsAre(AString("Log Summary"), AString(".Count"), AString("...Peeks = 1"),
                                       AString(".Marshalling"), AString("...CompactCaching = -1"),
                                       AString(".Tuning"), AString("...Scalable = on")));
    EXPECT_THAT(summary(), IsEmpty());
}

TEST(LogSummary, FindsOnlyItemsThatExist) {
    ASSERT_TRUE(getLogSummary().getItemIfExists(u"Count", u"StampingDelay"));
    EXPECT_FALSE(getLogSummary().getItemIfExists(u"Count", u"Nothing"));
    EXPECT_FALSE(getLogSummary().getItemIfExists(u"Nothing", u"Peeks"));
}

TEST(LogSummary, LosesNoCountWhileItIsWritten) {
    summary();
    const CommentRecorder notes;
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([] {
            for (int n = 0; n < 10'000; ++n) ++_countPeeks();
        });
    // These flushes run while 8 threads add 10,000 each, so the total is split over several
    // reports.
    for (int i = 0; i < 100; ++i) getLogSummary().flushSummary();
    for (std::thread& thread : threads) thread.join();
    getLogSummary().flushSummary();
    int sum = 0;
    // Headings have no equals sign and are skipped; "...Peeks = 123" adds 123.
    for (const AString& text : notes.comments)
        if (const int equals = text.find(u'='); equals >= 0) sum += _wtoi(text.mid(equals + 1));
    EXPECT_EQ(sum, 80'000);
}
