/*
 * Plays scripts given as functions through the manager, the thread pool and a recording play
 * filter, and calls the idle functions by hand in place of a message loop. `setScript` installs a
 * script, and `play` starts it and plays a number of its events; from there the tests end, nest or
 * restart the playback. `s_running` tells whether a worker is still inside an endless script. The
 * manager is a singleton, so tests in one process share its state.
 */
#include "Bedrock/Journal/Playback/ManageWorkstationInput.h"

#include "Bedrock/Journal/Playback/ActiveScript.h"
#include "Bedrock/Journal/Records/JournalBroadcasts.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Testing/RecordingPlayFilter.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>
#include <thread>

using testing::ElementsAre;

namespace {

std::atomic<int> s_running = 0;

void sendWithoutEnd(JournalFilter& journal) {
    // The destructor also runs when the exception of a stopped stream unwinds the script, so a
    // count of 0 means that the worker has left it.
    struct Running {
        Running() { ++s_running; }
        ~Running() { --s_running; }
    } const running;
    for (;;) journal.Maximize();
}

void sendThree(JournalFilter& journal) {
    journal.Command(u"Architecture", u"Wall");
    journal.RibbonEvent(u"Roof");
    journal.Close(u"Plan", u"1");
}

class Playback : public testing::Test {
protected:
    Playback() { ManageThreadPool::singleton().onApplicationOpen(); }

    static RecordingPlayFilter& setScript(const Script& script) {
        Owner<RecordingPlayFilter> filter(new RecordingPlayFilter(script));
        RecordingPlayFilter& result = *filter;
        workstationInput().setScriptForPlayback(std::move(filter), ScriptDef(u"journal.txt", true, false));
        return result;
    }
    static void play(int events) {
        // One step more than events: `play(1)` makes two calls, and the second plays the first
        // event. Each must report more to do, so the step that finds the end cannot be among them.
        for (int i = 0; i <= events; ++i) EXPECT_TRUE(workstationInput().onAppIdle()); // the first starts it
    }
};

TEST_F(Playback, EachIdleStepPlaysOneEvent) {
    // Static, as the callee captures nothing and is not removed after the test.
    static std::vector<std::string> steps;
    BroadcastType::addCallee(BroadcastJournalStatus::s_name, [](BroadcastType& broadcast) {
        const int status = int(static_cast<BroadcastJournalStatus&>(broadcast).journalStatus());
        steps.push_back(std::to_string(status));
        return 0u;
    });
    RecordingPlayFilter& filter = setScript(sendThree);
    EXPECT_TRUE(workstationInput().hasStreamToPlay());
    EXPECT_FALSE(workstationInput().onModalIdle());
    EXPECT_FALSE(workstationInput().streamFilter()) << "a modal loop starts no script";
    filter.line = 12;
    filter.onPlay = [&] {
        steps.push_back(filter.received.back().text);
        int line = 0;
        // On the main thread the function would ask the filter; another thread gets the line
        // stored for the event.
        std::thread([&] { line = workstationInput().getCurrentlyPlayingLineNumber(); }).join();
        EXPECT_EQ(line, 12);
    };
    EXPECT_TRUE(workstationInput().onAppIdle());
    EXPECT_THAT(filter.received, testing::IsEmpty());
    EXPECT_TRUE(workstationInput().onAppIdle());
    EXPECT_TRUE(workstationInput().onModalIdle());
    EXPECT_THAT(steps, ElementsAre("2", R"(Command("Architecture", "Wall"))", "3", "2",
                                   R"(RibbonEvent("Roof"))", "3"));
    EXPECT_TRUE(workstationInput().onAppIdle());
    EXPECT_FALSE(workstationInput().onAppIdle());
    EXPECT_EQ(filter.ends, 1);
}

TEST_F(Playback, CodeMayPlayBufferedEventsItself) {
    EXPECT_FALSE(workstationInput().getBufferedEvent());
    setScript(sendThree);
    play(1);
    // `play(1)` used up the first event. Peeking leaves the second in the stream, so the next call
    // returns it again.
    EXPECT_EQ(workstationInput().peekBufferedEvent()->text, R"(RibbonEvent("Roof"))");
    EXPECT_EQ(workstationInput().getBufferedEvent()->text, R"(RibbonEvent("Roof"))");
    EXPECT_EQ(workstationInput().getBufferedEvent()->text, R"(Close("Plan", "1"))");
    EXPECT_FALSE(workstationInput().getBufferedEvent());
}

TEST_F(Playback, NothingIsPlayedWhileItIsSuspended) {
    RecordingPlayFilter& filter = setScript(sendThree);
    workstationInput().setSuspensionCallback(makeOwner<SuspensionCallback>());
    // True without any progress: the script has not even been started.
    EXPECT_TRUE(workstationInput().onAppIdle());
    EXPECT_TRUE(workstationInput().onModalIdle());
    EXPECT_FALSE(workstationInput().streamFilter());
    workstationInput().setSuspensionCallback({});
    play(3);
    EXPECT_EQ(filter.played, 3u);
}

TEST_F(Playback, WhateverEndsItEndsTheScriptInItsMiddle) {
    const std::pair<const char*, void (*)()> ends[] = {
        {"stop", [] { workstationInput().stopRoboticInput(); }},
        {"another engine", [] { workstationInput().launchScriptEngine({}); }},
        {"another script", [] { setScript(sendThree); }},
        {"no script", [] { workstationInput().destroyScriptDef(); }},
        {"the end of the managers", [] { manageManagers().exitAll(); }},
    };
    // Called once for all cases, so the one that exits the managers has to be the last.
    manageManagers().initAll();
    for (const auto& [name, end] : ends) {
        SCOPED_TRACE(name);
        setScript(sendWithoutEnd);
        play(3);
        EXPECT_EQ(s_running, 1);
        end();
        EXPECT_EQ(s_running, 0);
    }
}

TEST_F(Playback, TheEndOfTheProgramEndsTheScript) {
    // Runs in a child process. `std::exit` does not unwind this function, so the clean-up at exit
    // must end the script; its message goes to stderr, where the death test looks.
    const auto playAndExit = [] {
        setScript([](JournalFilter& journal) {
            try {
                for (;;) journal.Maximize();
            } catch (const AbortScriptPlayback&) {
                std::fputs("The script has ended", stderr);
            }
        });
        play(3);
        std::exit(0);
    };
    EXPECT_EXIT(playAndExit(), testing::ExitedWithCode(0), "The script has ended");
}

TEST_F(Playback, AnEventMayEndItsOwnScript) {
    // The first hook runs while the stream brings the event, which is then never played; the
    // second runs while the filter plays it. The idle step returns false in the first case and
    // true in the second, so its result is not tested.
    for (const auto when : {&RecordingPlayFilter::onNextReceived, &RecordingPlayFilter::onPlay}) {
        RecordingPlayFilter& filter = setScript(sendWithoutEnd);
        play(1);
        filter.*when = [] { workstationInput().destroyScriptDef(); };
        workstationInput().onAppIdle();
        EXPECT_FALSE(workstationInput().hasStreamToPlay());
        EXPECT_EQ(s_running, 0);
    }
}

TEST_F(Playback, ADialogPlaysTheEventsBehindTheOneThatOpenedIt) {
    RecordingPlayFilter& filter = setScript(sendThree);
    // Nests: event 1 opens a loop that plays event 2, which opens one that plays event 3, whose
    // own loop finds the end. Two idle steps thus play all three.
    filter.onPlay = [] { workstationInput().onModalIdle(); };
    play(1);
    EXPECT_EQ(filter.played, 3u);
    EXPECT_FALSE(workstationInput().onAppIdle());
}

TEST_F(Playback, AScriptMayStartAgainInItsMiddle) {
    const RecordingPlayFilter& first = setScript(sendThree);
    play(2);
    // Takes the place of the idle step that starts a script, so the next step plays the first
    // event again.
    EXPECT_TRUE(workstationInput().activeScript()->runJournalFile());
    EXPECT_TRUE(workstationInput().onAppIdle());
    EXPECT_THAT(first.texts(), ElementsAre(R"(Command("Architecture", "Wall"))", R"(RibbonEvent("Roof"))",
                                           R"(Command("Architecture", "Wall"))"));

    Owner<RecordingPlayFilter> other(new RecordingPlayFilter(sendThree));
    const RecordingPlayFilter& second = *other;
    workstationInput().activeScript()->playFilter(std::move(other));
    // Four steps for three events: with the new filter the script has to be started first.
    play(3);
    EXPECT_EQ(second.played, 3u);
}

TEST_F(Playback, AScriptThatCannotStartIsNotWaitedFor) {
    struct Unreadable : RecordingPlayFilter {
        void runScript(const ScriptDef&) override { throw std::runtime_error("no such journal"); }
    };
    workstationInput().setScriptForPlayback(makeOwner<Unreadable>(), ScriptDef(u"journal.txt", true, false));
    EXPECT_THROW(workstationInput().onAppIdle(), std::runtime_error);
    // Returns instead of waiting for a first event that nobody will post.
    EXPECT_FALSE(workstationInput().onAppIdle());
}

// Nothing here opens the pool, so the launch fails and stops the stream: the first step still
// reports true, and the second finds the end.
TEST(PlaybackWithoutWorkers, EndsAtOnce) {
    const ReportRecorder reports;
    workstationInput().setScriptForPlayback(makeOwner<RecordingPlayFilter>(sendWithoutEnd),
                                            ScriptDef(u"journal.txt", true, false));
    EXPECT_TRUE(workstationInput().onAppIdle());
    EXPECT_FALSE(workstationInput().onAppIdle());
}

TEST_F(Playback, AHarnessThatHasNoMoreToPlayFails) {
    const ReportRecorder reports;
    // Having no script is harmless in an interactive run, but fatal under a harness.
    EXPECT_FALSE(workstationInput().onAppIdle());
    getMainThreadInfo().isNonInteractive() = true;
    EXPECT_THROW(workstationInput().onAppIdle(), DbgCrashException);
    EXPECT_THAT(reports.crashes,
                ElementsAre("journal failure: exhausted journal events while in test harness"));
}

} // namespace
