/*
 * Checks the size of the thread team, the decision between serial and parallel work, and the
 * forking of functions. The decision depends on the user's choice, the settings, the process and
 * the scheduler, and a monitor keeps it once made, so the order of opening the pool, writing
 * settings and asking matters throughout. The Forking tests run with two settings and wait through
 * destroyRootTask(), which also delivers an exception from the forked functions.
 */
#include "Bedrock/Tasks/Parallel/ThreadMonitor.h"

#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Bedrock/Tasks/Parallel/ThreadPoolMonitor.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"
#include "Testing/PrivateSettings.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

#include <thread>

namespace {

// A configured size of -1 stands for automatic, in which case the effective size is the suggested
// one.
struct TeamSize {
    const char* setting;
    LONG configured;
    const TCHAR* shown;
    unsigned warnings = 0;
    friend void PrintTo(const TeamSize& test, std::ostream* out) { *out << test.setting; }
};

class TeamSizes : public testing::TestWithParam<TeamSize> {};

TEST_P(TeamSizes, AreOneToSixteen) {
    setPrivateSettings(std::string("[ThreadPoolMonitor]\n") + GetParam().setting);
    const ReportRecorder reports;
    ThreadPoolMonitor& monitor = getThreadPoolMonitor();
    monitor.startTaskScheduler();
    EXPECT_EQ(monitor.getRequestedTeamSize(), GetParam().configured);
    EXPECT_EQ(monitor.getEffectiveTeamSize(),
              GetParam().configured > 0 ? GetParam().configured : monitor.getSuggestedTeamSize());

    const CommentRecorder journal;
    monitor.fyiConfiguration();
    getLogSummary().flushSummary();
    EXPECT_THAT(journal.comments,
                testing::Contains(AString().format("...ConfiguredPoolSize = %s", GetParam().shown)));
    EXPECT_EQ(reports.warnings.size(), GetParam().warnings);
}

INSTANTIATE_TEST_SUITE_P(ThreadPoolMonitor, TeamSizes,
                         testing::Values(TeamSize{"", -1, u"automatic"}, TeamSize{"TeamSize=4", 4, u"4"},
                                         TeamSize{"TeamSize=0", -1, u"automatic", 1},
                                         TeamSize{"TeamSize=17", -1, u"automatic", 1}));

TEST(ThreadMonitor, StaysWithItsFirstAnswer) {
    const ThreadMonitor early(u"Early"), late(u"Late"), serial(u"Serial");
    // This question settles the matter for early, as the scheduler is not active yet. The other
    // two are asked after the pool has opened, so serial also sees the setting written after it
    // was made.
    EXPECT_FALSE(early.okForParallel());
    setPrivateSettings("[Serial]\nForceSerial=1\n");
    ManageThreadPool::singleton().onApplicationOpen();
    EXPECT_FALSE(early.okForParallel());
    EXPECT_TRUE(late.okForParallel());
    EXPECT_FALSE(serial.okForParallel());

    // Any process but the master works serially. It takes a new monitor to see this, since late
    // would keep its answer.
    getMainThreadInfo().setProcessIndex(1);
    EXPECT_FALSE(ThreadMonitor(u"Worker process").okForParallel());
}

class AskingTheUser final : public ThreadMonitor {
public:
    AskingTheUser(const char* answer, bool isParallelByDefault)
        : ThreadMonitor(u"Asking"), m_answer(answer), m_isParallelByDefault(isParallelByDefault) {}

private:
    bool getPerformanceOptimizationsSetting(AString* setting) const override {
        *setting = m_answer;
        return true;
    }
    bool isParallelByDefault() const override { return m_isParallelByDefault; }

    AString m_answer;
    bool m_isParallelByDefault;
};

TEST(ThreadMonitor, DoesWhatTheUserChose) {
    ManageThreadPool::singleton().onApplicationOpen();
    // The first two answers contradict the default, so the result shows that the user's choice
    // wins. Case does not matter.
    EXPECT_TRUE(AskingTheUser("On", false).okForParallel());
    EXPECT_FALSE(AskingTheUser("off", true).okForParallel());
    EXPECT_TRUE(AskingTheUser("Default", true).okForParallel());
    EXPECT_FALSE(AskingTheUser("Default", false).okForParallel());
}

class Forking : public testing::TestWithParam<const char*> {};

TEST_P(Forking, RunsEveryFunctionAndReportsTheFirstException) {
    setPrivateSettings(GetParam());
    ManageThreadPool::singleton().onApplicationOpen();
    ThreadMonitor monitor(u"Forking");
    std::atomic<int> runs = 0;
    for (int i = 0; i < 200; ++i)
        monitor.forkTask(SchedulerTaskMode::Spawned, [&runs] {
            ++runs;
            throw 7;
        });
    // All 200 functions throw; one exception is kept and the others are dropped.
    EXPECT_THROW(monitor.destroyRootTask(), int);
    EXPECT_EQ(runs, 200);
    // The exception was delivered above and nothing is left to wait for, so this call returns
    // quietly.
    monitor.destroyRootTask();
}

TEST_P(Forking, WaitsForWhatTheFunctionsFork) {
    setPrivateSettings(GetParam());
    ManageThreadPool::singleton().onApplicationOpen();
    ThreadMonitor monitor(u"Forking");
    std::atomic<int> runs = 0;
    // Each call forks two more until depth is 0, so a depth of 10 makes 2^11 - 1 = 2047 calls. The
    // functions refer to fork itself, which must therefore outlive the wait below.
    const std::function<void(int)> fork = [&](int depth) {
        ++runs;
        for (int i = 0; depth && i < 2; ++i)
            monitor.forkTask(SchedulerTaskMode::Spawned, [&fork, depth] { fork(depth - 1); });
    };
    // Joined before the wait, so that the first forks are certain to be known to the monitor by
    // then.
    std::thread(fork, 10).join();
    monitor.destroyRootTask();
    EXPECT_EQ(runs, 2047);
}

TEST_P(Forking, KeepsEveryWaiterUntilTheEnd) {
    setPrivateSettings(GetParam());
    ManageThreadPool::singleton().onApplicationOpen();
    ThreadMonitor monitor(u"Forking");
    std::atomic<bool> isDone = false;
    monitor.forkTask(SchedulerTaskMode::Spawned, [&isDone] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50)); // the work
        isDone = true;
    });
    // Two threads wait for the same work. The one that comes second finds no root task to wait
    // for, yet must not return before the first one has finished.
    const auto wait = [&] {
        monitor.destroyRootTask();
        EXPECT_TRUE(isDone);
    };
    // Declared after the monitor and isDone, so it is joined before either is destroyed.
    const std::jthread other(wait);
    wait();
}

// When just one thread is allowed, forkTask runs the function itself before it returns; a team of
// one takes the tests through that path.
INSTANTIATE_TEST_SUITE_P(ThreadMonitor, Forking, testing::Values("", "[ThreadPoolMonitor]\nTeamSize=1\n"));

TEST(ThreadMonitor, LetsTheProcessEndWhileItsFunctionsRun) {
    // The functions never end, so a monitor that was destroyed would wait forever; it is therefore
    // left allocated. The counter on the stack stays valid because std::exit does not unwind. The
    // pattern demands that nothing is written to stderr.
    EXPECT_EXIT(
        {
            ManageThreadPool::singleton().onApplicationOpen();
            static ThreadMonitor* const monitor = new ThreadMonitor(u"Endless");
            std::atomic<int> runs = 0;
            for (int i = 0; i < 4; ++i)
                monitor->forkTask(SchedulerTaskMode::Spawned, [&runs] {
                    for (;;) ++runs;
                });
            while (!runs) std::this_thread::yield();
            std::exit(7);
        },
        testing::ExitedWithCode(7), "^$");
}

} // namespace
