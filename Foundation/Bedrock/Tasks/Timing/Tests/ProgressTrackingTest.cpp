/*
 * Tests that an exposed snapshot reaches the journal through ProgressTracking, either by a direct
 * measureNow or by a pool task that is started and ended by broadcasts of the managers' state.
 * Writing depends on the debug mode LogCancelSnapshots.
 */
#include "Bedrock/Tasks/Timing/ProgressTracking.h"

#include "Bedrock/Diagnostics/Crashes/ManageSystemHooks.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Testing/CommentRecorder.h"
#include "Testing/DeliberateFaults.h"
#include "Testing/PrintText.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

void startInstrumentation() {
    ManageThreadPool::singleton().onApplicationOpen();
    BroadcastManagerStateChange(ManagerState::InitManagers).broadcast();
}

} // namespace

TEST(ProgressTracking, WritesTheLatestSnapshotOnce) {
    CommentRecorder journal;
    // With the mode still off this snapshot leaves no comment, and turning the mode on later does
    // not bring it back.
    SnapshotForCancel{1, 2, 0, 10, 5, 3}.expose();
    ProgressTracking::singleton().measureNow();
    DebugModes::DebugModeManager::getInstance().setMode("LogCancelSnapshots", true);
    SnapshotForCancel{7, 8, 0, 10, 1, 9}.expose();
    for (int i = 0; i < 2; ++i) ProgressTracking::singleton().measureNow();
    EXPECT_THAT(journal.comments, ElementsAre(AString("SnapshotForCancel = 7, 8, 9")));
}

TEST(ProgressTracking, ItsTaskEndsWithTheManagers) {
    startInstrumentation();
    startInstrumentation(); // the first one has ended
    BroadcastManagerStateChange(ManagerState::ExitManagers).broadcast();
    EXPECT_TRUE(ManageThreadPool::singleton().fireAllWorkers(0));
}

// The task writes its snapshot into a journal that fails, and the process must not wait for it.
TEST(ProgressTrackingDeathTest, ACrashOfItsTaskEndsTheProcess) {
    // The threadsafe style runs the test binary anew for the child process, instead of going on in
    // a fork that lacks the other threads.
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    const auto run = [] {
        systemHooks().hookUnhandledExceptionsInUIless();
        DebugModes::DebugModeManager::getInstance().setMode("LogCancelSnapshots", true);
        startInstrumentation();
        FYI::setCommentSink([](const AString& text, bool, bool, JournalCommentOutput) {
            if (text.find(u"SnapshotForCancel") >= 0) readNull();
        });
        SnapshotForCancel().expose();
        // Nobody signals this event, so the process can end only through the crash of the task.
        CEvent().Lock();
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(106), "");
}
