/*
 * Checks who destroys the main channel, how long recorded failures stay, and which channel a task
 * carries to the thread that runs it. The tests share process-wide state: the main channel, the
 * count of live objects and the cached failures. Those that need a document make a Home first.
 */
#include "Bedrock/Mux/Objects/ManageMultiplexing.h"

#include "Bedrock/Diagnostics/Crashes/CrashBroadcasts.h"
#include "Bedrock/Managers/Life/APICallDepthManager.h"
#include "Bedrock/Mux/Objects/Channel.h"
#include "Bedrock/Mux/Objects/Tests/Home.h"
#include "Bedrock/Mux/Objects/ThreadSafeChannelAccess.h"
#include "Bedrock/Tasks/Parallel/ChannelSwitchingTask.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"

#include <thread>

namespace {

using namespace Mux;

// The joined thread has opened and closed an access, and its end must leave the three counted
// objects alive. They go when the main thread clears its own state.
TEST(ManageMultiplexing, DestroysTheChannelWithTheMainThreadsStateOnly) {
    const Home home;
    home.makeDocument();
    std::thread([] {
        const ChannelAccess access;
        EXPECT_EQ(ManageTasking::threadLocalEpIfExists(), access.homeChannel()->ep());
    }).join();
    EXPECT_EQ(g_liveObjects, home.ObjectsOfADocument);
    manageMultiplexing().clearLocal();
    EXPECT_EQ(g_liveObjects, 0);
    EXPECT_EQ(manageMultiplexing().mainChannel(), nullptr);
}

// The run happens in a child process. There std::exit destroys the static home while four detached
// threads go on visiting. A thread that does not find exactly one instance aborts, and the exit
// code is then not 5.
TEST(ManageMultiplexing, LeavesTheChannelToThreadsThatGoOnWhenTheProcessEnds) {
    const auto run = [] {
        static const Home home;
        home.makeDocument();
        static std::atomic<int> rounds = 0;
        for (int i = 0; i < 4; ++i)
            std::thread([] {
                for (;; ++rounds) {
                    int instances = 0;
                    const auto count = [&](const Instance&) { return ++instances, ContinueVisiting; };
                    ThreadSafeChannelAccess().visitInstancesInOneTemplateSlot(0, count);
                    if (instances != 1) std::abort();
                }
            }).detach();
        while (rounds < 1000) std::this_thread::yield();
        std::exit(5);
    };
    // Repeated, since the overlap of exit and visitors depends on timing. The pattern also demands
    // an empty stderr.
    for (int i = 0; i < 5; ++i) EXPECT_EXIT(run(), testing::ExitedWithCode(5), "^$");
}

TEST(ManageMultiplexing, KeepsFailuresUntilTheNextMultiThreadedScopeBegins) {
    ExceptionCache& failures = manageMultiplexing().local().exceptions->xcache();
    {
        const MultiThreadedScope scope;
        EXPECT_TRUE(getMainThreadInfo().assertMultiThreadedScope("test"));
        failures.addRecord(PropagationHint::NoObject, {}, "failure");
    }
    EXPECT_EQ(failures.numFatalExceptions(), 1);
    // Beginning this scope clears the record, which the end of the first scope had left in place.
    const MultiThreadedScope next;
    EXPECT_EQ(failures.numFatalExceptions(), 0);
}

TEST(ManageMultiplexing, LeavesACrashToTheCrashProtection) {
    const ChannelAccess access;
    RestrictedCleanup cleanup(SystemHooks::Crash);
    cleanup.broadcast();
    EXPECT_FALSE(cleanup.consumed);
    EXPECT_EQ(manageMultiplexing().local().exceptions->xcache().numFatalExceptions(), 1);
}

TEST(ChannelSwitchingTask, CarriesTheMainChannelOfItsCreation) {
    const ChannelSwitchingTask early(nullptr);
    const Home home;
    const ChannelSwitchingTask late(nullptr);
    // `early` was made when there was no home and keeps its null, although a main channel exists
    // by now.
    EXPECT_EQ(ThreadSafeChannelAccess(&early).homeChannel(), nullptr);
    EXPECT_EQ(ThreadSafeChannelAccess(&late).homeChannel(), manageMultiplexing().mainChannel());
    EXPECT_NE(openChannelAccess(), nullptr);
}

TEST(ChannelSwitchingTask, GivesTheThreadsThatRunItAccessToTheMainChannel) {
    const Home home;
    const ChannelSwitchingTask task(nullptr);
    const auto work = [] { EXPECT_TRUE(getMainThreadInfo().assertOstinMainChannelAccess("test")); };
    // The join keeps `task` and `work` alive for as long as the thread uses them by reference.
    std::thread([&] { task.executeRuntimeTask(Err::Success, work, {}); }).join();
}

} // namespace
