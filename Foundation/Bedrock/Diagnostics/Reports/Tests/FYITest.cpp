/*
 * Checks the thread prefix of notes and the filter that decides which notes reach the journal.
 * Setting a debug mode leaves the filter as it was; the broadcast rebuilds it, so each change of
 * mode here is followed by one. A CommentRecorder shows what got through.
 */
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Platform/Threads/Threads.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"

#include <gmock/gmock.h>
#include <thread>

using DebugModes::DebugModeManager;
using testing::ElementsAre;

TEST(FYI, NamesTheThreadUnlessItIsTheMainThread) {
    CommentRecorder notes;
    FYI::fyiWithThread("main");
    DWORD id = 0;
    std::thread([&] {
        id = GetCurrentThreadId();
        FYI::fyiWithThread("worker");
    }).join();
    EXPECT_THAT(notes.comments, ElementsAre(AString("main"), AString().format("[%08x]worker", id)));
}

TEST(FYI, FollowsTheDebugModes) {
    CommentRecorder notes;
    DebugModeManager& modes = DebugModeManager::getInstance();
    modes.setMode("VerboseJournal", true);
    EXPECT_EQ(FYI::g_FyiFilter, 1u);
    BroadcastDebugModesInitialized().broadcast();
    EXPECT_EQ(FYI::g_FyiFilter, 3u);
    notes.comments.clear();

    modes.setMode("JournalFilterComments", true);
    BroadcastDebugModesInitialized().broadcast();
    // Bit 1 is gone because Filtered has taken the place of Notes, so the two plain comments below
    // are dropped.
    EXPECT_EQ(FYI::g_FyiFilter, 14u);
    FYI::fyiComment("dropped");
    FYI::fyiWithThread("dropped");
    FYI::fyiFunctionTransition(u"regenerate", false); // not a comment of the kind that is filtered
    // A null name writes nothing, so one transition is expected, not two.
    FYI::fyiFunctionTransition(nullptr, false);
    EXPECT_THAT(notes.comments, ElementsAre(AString("<-regenerate")));
}
