/*
 * Feeds invented readings to the rate arithmetic, then takes the real monitor thread from launch
 * to stop. The recorder collects the journal notes, so the outcome is judged by their text or
 * their number.
 */
#include "Bedrock/Diagnostics/Measures/ThrashingMonitor.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"

#include <gmock/gmock.h>
#include <thread>

using testing::ElementsAre;

TEST(ThrashingMonitor, NotesAHundredFaultsASecond) {
    CommentRecorder notes;
    PageFaultRate rate({5, 0});
    rate.add({103, 1000}); // 98 faults in a second
    // Only 500 ms after the last accepted reading, so it is skipped and 103 at 1000 stays the base
    // for the next one.
    rate.add({150, 1500});
    rate.add({203, 2000}); // 100 since the last whole second
    // A clock that steps back gives -100 ms, which is skipped in the same way.
    rate.add({1000, 1900});
    rate.add({453, 4500}); // 250 in 2.5 seconds
    rate.add({454, 5500});
    EXPECT_THAT(notes.comments,
                ElementsAre(AString("Thrashing? 100 hard page faults in 1.000 seconds = 100.0 Hz"),
                            AString("Thrashing? 250 hard page faults in 2.500 seconds = 100.0 Hz")));
    // Seconds without a note count too: 98 + 100 + 250 + 1 = 449.
    EXPECT_EQ(rate.total(), 449u);
}

TEST(ThrashingMonitor, IsLaunchedOnceAndEndsWhenItIsStopped) {
    CommentRecorder notes;
    SysUtil::killOrLaunchThrashingMonitor(true);
    std::thread([] { SysUtil::killOrLaunchThrashingMonitor(false); }).join();
    EXPECT_THAT(notes.comments, ElementsAre());
    SysUtil::killOrLaunchThrashingMonitor(false);
    SysUtil::killOrLaunchThrashingMonitor(true);
    EXPECT_EQ(notes.comments.size(), 4u); // launched, the first count, the last count, the total
    SysUtil::killOrLaunchThrashingMonitor(false);
    EXPECT_EQ(notes.comments.size(), 4u);
}
