/*
 * Checks how broadcasts travel: which managers a life-cycle step reaches, in what order, and when
 * a sender is told that someone acted. The `Listener` managers write what they hear into global
 * lists, which the tests compare with the expected sequence. A manager takes part once its
 * `singleton()` has been called, so the order of those calls sets the order of notification.
 */
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

class Pulse final : public Broadcast<Pulse> {
public:
    static constexpr char s_name[] = "Pulse";
    explicit Pulse(int type) : type(type) {}
    const int type;
};

// Nothing here clears these lists, yet tests compare them whole, so each test counts on finding
// them empty.
std::vector<std::string> g_heard;
std::vector<bool> g_exitBegun; // as each of them was heard

// Each pair of arguments is a class of its own, with its own singleton and its own receivers. Thus
// one template supplies several managers that differ in name and in answer.
template <char name, unsigned answer = 1> class Listener : public Published<Listener<name, answer>, Manage> {
public:
    const char* getManagerName() const override { return "Listener"; }
    static void establishPrecursors() {
        BroadcastType::addReceiver<&Listener::processBroadcastManagerStateChange>();
        BroadcastType::addReceiver<&Listener::processPulse>();
    }
    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
        // The inner parentheses build the string first. Without them, `name + " "` would add a
        // number to a pointer.
        g_heard.push_back(name + (" " + std::to_string(int(broadcast.state()))));
        if (broadcast.state() == ManagerState::InitManagers) {
            EXPECT_TRUE(manageManagers().isInitFinished());
            // `initAll()` clears this flag only after all managers have been notified.
            EXPECT_TRUE(getMainThreadInfo().preThreading());
        }
        g_exitBegun.push_back(manageManagers().isExitBegun());
        return answer;
    }
    unsigned processPulse(Pulse& pulse) { return pulse.type == 1 ? answer : 0; }
};

TEST(LifeCycle, ReachesManagersInTheOrderOfTheirMakingAndBack) {
    Listener<'a'>::singleton();
    Listener<'b'>::singleton();
    manageManagers().initAll();
    EXPECT_FALSE(getMainThreadInfo().preThreading());
    manageManagers().initDesktop();
    manageManagers().exitAll();
    manageManagers().afterExitAll();
    // Each entry is a listener and the number of a state. State 0 runs from a to b, the later ones
    // from b to a. There is no 1, because `ManageManagers` does not send ApplicationOpen.
    EXPECT_THAT(g_heard, ElementsAre("a 0", "b 0", "b 2", "a 2", "b 3", "a 3", "b 4", "a 4"));
    // Two entries for each of the four steps. Only the last step follows the end of `exitAll()`,
    // where the flag is set.
    EXPECT_THAT(g_exitBegun, ElementsAre(false, false, false, false, false, false, true, true));
}

TEST(LifeCycle, WarnsOfStepsOutOfTurnAndTakesThem) {
    ReportRecorder reports;
    Listener<'a'>::singleton();
    // The first warning comes because nothing was initialized. This call also sets `isExitBegun`,
    // which makes the following `initAll()` untimely in its turn.
    manageManagers().exitAll();
    manageManagers().initAll();
    EXPECT_THAT(reports.warnings, ElementsAre(AString("untimely completion of Managers"),
                                              AString("untimely initialization of Managers")));
    EXPECT_THAT(g_heard, ElementsAre("a 3", "a 0"));
}

// Makes another manager while a broadcast is under way, a different one for DesktopOpen than for
// the other states.
class Joins : public Published<Joins, Manage> {
public:
    const char* getManagerName() const override { return "Joins"; }
    static void establishPrecursors() {
        BroadcastType::addReceiver<&Joins::processBroadcastManagerStateChange>();
    }
    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
        if (broadcast.state() == ManagerState::DesktopOpen)
            Listener<'d'>::singleton();
        else
            Listener<'i'>::singleton();
        return 0;
    }
};

TEST(LifeCycle, ReachesManagersMadeMeanwhileOnTheWayUpOnly) {
    Joins::singleton();
    manageManagers().initAll();
    EXPECT_THAT(g_heard, ElementsAre("i 0"));
    manageManagers().initDesktop();
    // On the way up, i was made behind the current position and was still reached. On the way
    // back, d is newer than where the iteration began, so there is no "d 2".
    EXPECT_THAT(g_heard, ElementsAre("i 0", "i 2"));
}

class FailsOnce : public Published<FailsOnce, Manage> {
public:
    FailsOnce() {
        static bool hasFailed = false;
        // `std::exchange` returns the old value, so the first construction throws and later ones
        // succeed.
        if (!std::exchange(hasFailed, true)) throw 7;
    }
    const char* getManagerName() const override { return "FailsOnce"; }
    static void establishPrecursors() {
        BroadcastType::addReceiver<&FailsOnce::processBroadcastManagerStateChange>();
    }
    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
        if (broadcast.state() == ManagerState::InitManagers) ++starts;
        return 0;
    }
    int starts = 0;
};

TEST(LifeCycle, NotifiesAManagerOnceThoughItsFirstConstructionFailed) {
    EXPECT_THROW(FailsOnce::singleton(), int);
    const FailsOnce& manager = FailsOnce::singleton();
    manageManagers().initAll();
    // The failed attempt must not leave a second notification behind, which would bring the count
    // to 2.
    EXPECT_EQ(manager.starts, 1);
}

bool isAnswered(int type) {
    Pulse pulse(type);
    return sendBroadcast(pulse);
}

TEST(Broadcast, IsAcceptedWhenAReceiverActedOnIt) {
    EXPECT_FALSE(isAnswered(1));
    Listener<'x', 2>::singleton();
    // The listener x does receive the pulse, but its answer of 2 does not count as having acted on
    // it. The answer 1 of y does.
    EXPECT_FALSE(isAnswered(1));
    Listener<'y', 1>::singleton();
    EXPECT_TRUE(isAnswered(1));
    EXPECT_FALSE(isAnswered(2));
}

namespace other_add_in {
class Pulse final : public Broadcast<Pulse> {
public:
    static constexpr char s_name[] = "Pulse";
    // With type 1 a `Listener` would answer 1 if this pulse reached it, so the false result below
    // shows that it was not delivered.
    const int type = 1;
};
} // namespace other_add_in

TEST(Broadcast, IsNotReceivedAsAnotherClassOfTheSameName) {
    Listener<'x'>::singleton();
    other_add_in::Pulse pulse;
    EXPECT_FALSE(sendBroadcast(pulse));
}

TEST(Broadcast, NotesWhoActedOnIt) {
    // Static, because the sink is a lambda without captures and could not reach a local variable.
    static std::vector<AString> comments;
    FYI::setCommentSink(
        [](const AString& text, bool, bool, JournalCommentOutput) { comments.push_back(text); });
    Listener<'a'>::singleton();
    BroadcastManagerStateChange broadcast(ManagerState::ExitManagers);
    broadcast.broadcast();
    EXPECT_THAT(comments, IsEmpty());
    broadcast.setLoggingOption(BroadcastType::AlwaysLog);
    broadcast.broadcast();
    // The note joins the manager's name, the broadcast's `s_name` and the text from
    // `formatBroadcastTypeData()`.
    EXPECT_THAT(comments, Contains(AString("Listener received BroadcastManagerStateChange (ExitManagers)")));
}

TEST(Broadcast, FindsItsReceiversUnderItsNameInAnyCase) {
    // Compares addresses: both spellings must lead to the same list, not merely to equal ones.
    EXPECT_EQ(&BroadcastType::getCallees("broadcastheartbeat"),
              &BroadcastType::getCallees("BroadcastHeartbeat"));
}

} // namespace
