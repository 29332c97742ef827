#include "Bedrock/Diagnostics/Measures/ThrashingMonitor.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"

#include <gmock/gmock.h>
#include <thread>

using testing::ElementsAre;

TEST(ThrashingMonitor, NotesAHundredFaultsASecond) {
    CommentRecorder notes;
    PageFaultRate rate({5, 0}, 10);
    rate.add({103, 10}); // 98 faults in a second
    rate.add({150, 15});
    rate.add({203, 20}); // 100 since the last whole second
    rate.add({1000, 19});
    rate.add({453, 45}); // 250 in 2.5 seconds
    rate.add({454, 55});
    EXPECT_THAT(notes.comments,
                ElementsAre(AString("Thrashing? 100 hard page faults in 1.000 seconds = 100.0 Hz"),
                            AString("Thrashing? 250 hard page faults in 2.500 seconds = 100.0 Hz")));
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
