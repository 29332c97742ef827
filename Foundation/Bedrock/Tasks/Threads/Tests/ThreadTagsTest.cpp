/*
 * Checks the tags by which threads are told apart, the starting of threads in a forked child, and
 * the notes of function scopes. Tags are read in two ways, from the thread's own block and from
 * the map by thread id, and the two must agree while a thread lives. Tests that look at another
 * thread join it, wait for it or exchange flags with it before they read what it left.
 */
#include "Bedrock/Diagnostics/Reports/FyiScope.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"
#include "Platform/Threads/Threads.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

using testing::ElementsAre;

AString tagInMap() { return getThreadIdToTagMap().getThreadTagString(GetCurrentThreadId()); }

TEST(ThreadTags, ShowTheInnermostScopeOfAThread) {
    // An untagged thread prints as blank, followed by its most recent tag, which is empty here.
    EXPECT_EQ(tasking().getThreadTagForPrint(), u"<blank> : [was ]");
    {
        const ThreadTagScope outer("outer");
        {
            const ThreadTagScope inner("inner");
            EXPECT_EQ(tasking().getThreadTagForPrint(), u"inner");
            EXPECT_EQ(tagInMap(), u"inner");
            // A new thread has a block of its own and inherits nothing from the scopes of its
            // starter.
            std::thread([] { EXPECT_EQ(tasking().getThreadTagForPrint(), u"<blank> : [was ]"); }).join();
        }
        EXPECT_EQ(tasking().getThreadTagForPrint(), u"outer");
    }
    // Names outer and not inner, because the most recent tag is the one that the outermost scope
    // left.
    EXPECT_EQ(tasking().getThreadTagForPrint(), u"<blank> : [was outer]");
}

TEST(ThreadTags, StayUnlessTheyAreForced) {
    EXPECT_TRUE(tasking().tagThisThread("first", false));
    EXPECT_FALSE(tasking().tagThisThread("second", false));
    EXPECT_EQ(tagInMap(), u"first");
    EXPECT_TRUE(tasking().tagThisThread("second", true));
    EXPECT_EQ(tagInMap(), u"second");
}

TEST(ThreadTags, ArePreparedForThreadsThatStartMeanwhile) {
    // Static, so that the lambda needs no capture and can convert to a plain thread function.
    static AString tag;
    static DWORD id;
    const auto note = [](void*) -> UINT {
        tag = tasking().getThreadTagForPrint();
        id = GetCurrentThreadId();
        return 0;
    };
    // Two ways to start a thread: through AfxBeginThread, and through std::thread, which is told
    // nothing of tags. Both wait for the end of the thread, so its tag and id can be read
    // afterwards.
    const auto startOwn = [=] { WaitForSingleObject(AfxBeginThread(note, nullptr).get(), INFINITE); };
    const auto startForeign = [=] { std::thread(note, nullptr).join(); };
    {
        const ThreadTagPreparationScope scope(ThreadTagTable::Tbb);
        startOwn();
        EXPECT_EQ(tag, u"Tbb");
        EXPECT_EQ(getThreadIdToTagMap().getThreadTagString(id), u"") << "it has ended";
#if !defined __SANITIZE_ADDRESS__ && !defined __SANITIZE_THREAD__ // these start threads themselves
        startForeign();
        EXPECT_EQ(tag, u"Tbb");
        EXPECT_EQ(getThreadIdToTagMap().getThreadTagString(id), u"") << "it has ended";
#endif
    }
    // The scope has put the former value back, so threads that start from now on are untagged.
    startOwn();
    EXPECT_EQ(tag, u"<blank> : [was ]");
    startForeign();
    EXPECT_EQ(tag, u"<blank> : [was ]");
}

TEST(ThreadTags, AreListedForAllThreads) {
    std::atomic<bool> isTagged = false, isListed = false;
    std::thread other([&] {
        const ThreadTagScope tag("reader");
        isTagged = true;
        isTagged.notify_one();
        isListed.wait(false);
    });
    // Holds the listing back until the other thread is tagged; isListed then keeps that thread in
    // its scope until the listing is done. A wait returns at once if the flag is already set, so
    // no wake-up is lost.
    isTagged.wait(false);
    CommentRecorder notes;
    getThreadIdToTagMap().listAllThreads();
    isListed = true;
    isListed.notify_one();
    other.join();
    const auto isTold = [&](const TCHAR* text) {
        return std::ranges::any_of(notes.comments, [&](const AString& note) { return note.find(text) >= 0; });
    };
    EXPECT_TRUE(isTold(u"All the threads in Ostin Process"));
    EXPECT_TRUE(isTold(u"tag = reader."));
}

TEST(Threads, StartInAForkedChildWhateverOthersWereDoing) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "the sanitizers have locks of their own, which can stay locked in the child";
#endif
    std::atomic<bool> isOver = false;
    // Starts and ends threads without pause, so that a fork may fall in the middle of it. The
    // child has just the thread that forked: a lock held by another at that moment would stay
    // locked there. Whether a fork hits such a moment is chance, hence 200 tries.
    std::thread others([&] {
        while (!isOver) std::thread([] {}).join();
    });
    for (int i = 0; i < 200; ++i) {
        const pid_t child = fork();
        if (!child) {
            // If the child hangs, the alarm kills it after 20 seconds, and WIFEXITED is then
            // false.
            alarm(20);
            std::thread([] {}).join();
            // Leaves at once, without the exit handlers and static destructors that belong to the
            // parent's test run.
            _exit(7);
        }
        int status = 0;
        waitpid(child, &status, 0);
        ASSERT_TRUE(WIFEXITED(status)) << "it hung";
    }
    isOver = true;
    others.join();
}

TEST(FyiScope, NotesWhenAFunctionIsEnteredAndLeft) {
    CommentRecorder notes;
    FYI::g_FyiFilter = FYI::VerboseNotes;
    {
        // Its level is Notes while the filter stands at VerboseNotes, so it must leave no comment.
        const FyiFunctionScope silent(FYI::Notes, "silent");
        const FyiFunctionScope load(FYI::VerboseNotes, "load");
    }
    EXPECT_THAT(notes.comments, ElementsAre(AString("->load"), AString("<-load")));
}

} // namespace
