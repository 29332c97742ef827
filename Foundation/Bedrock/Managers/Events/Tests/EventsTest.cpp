#include "Bedrock/Managers/Events/Events.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Managers/Events/EventDispatcherManager.h"
#include "Bedrock/Managers/Events/EventObserverMap.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

#include <barrier>
#include <functional>
#include <future>
#include <thread>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Notes its name in `called` for every event.
class Noting : public EventObserver<MutableEventPolicy> {
public:
    Noting(std::string name, std::vector<std::string>& called) : m_name(std::move(name)), m_called(called) {}
    AString getObserverName() const override { return m_name.c_str(); }
    void handleEvent(MutableEvent& event) override {
        m_called.push_back(m_name);
        if (onEvent) onEvent(event);
    }
    std::function<void(MutableEvent&)> onEvent;

private:
    std::string m_name;
    std::vector<std::string>& m_called;
};

class Derived : public Event<Derived, ConfirmTrueEvent> {
public:
    static constexpr char s_name[] = "Derived";
};

class EventsTest : public testing::Test {
protected:
    EventsTest() {
        Derived::getDispatcherStatic();
        ConfirmFalseEvent::getDispatcherStatic();
        manageManagers().initAll();
    }
    ~EventsTest() override {
        manageManagers().exitAll(); // the dispatchers forget the observers
    }
    template <class E> std::vector<std::string> raise() {
        called.clear();
        E event;
        event.raise();
        return called;
    }

    ReportRecorder reports;
    std::vector<std::string> called;
    Noting a{"a", called}, b{"b", called}, c{"c", called};
    const ObserverId id = ObserverId::generateGenericObserverId();
    const ObserverId other = ObserverId::generateGenericObserverId();
    MutableEvent::Dispatcher& root = MutableEvent::getDispatcherStatic();
    MutableEvent::Dispatcher& middle = ConfirmTrueEvent::getDispatcherStatic();
    MutableEvent::Dispatcher& leaf = Derived::getDispatcherStatic();
};

TEST_F(EventsTest, ReachObserversOfTheirClassAndOfItsBases) {
    root.registerObserver(id, &a);
    middle.registerObserver(other, &b);
    EXPECT_THAT(raise<Derived>(), ElementsAre("a", "b"));
    EXPECT_THAT(raise<ConfirmTrueEvent>(), ElementsAre("a", "b"));
    EXPECT_THAT(raise<ConfirmFalseEvent>(), ElementsAre("a"));
}

TEST_F(EventsTest, ReachNobodyOutsideTheLifeCycle) {
    manageManagers().exitAll();
    root.registerObserver(id, &a);
    EXPECT_THAT(raise<Derived>(), IsEmpty());
}

TEST_F(EventsTest, GoToTheOverridingObserverUntilItLeaves) {
    root.registerObserver(id, &a);
    middle.registerObserver(id, &b);
    EXPECT_THAT(raise<Derived>(), ElementsAre("b"));
    EXPECT_THAT(raise<ConfirmFalseEvent>(), ElementsAre("a"));
    middle.unregisterObserver(id, &b);
    EXPECT_THAT(raise<ConfirmTrueEvent>(), ElementsAre("a"));
    EXPECT_THAT(raise<Derived>(), ElementsAre("a"));
}

TEST_F(EventsTest, StayWithAnObserverThatIsAlsoRegisteredFurtherDown) {
    root.registerObserver(id, &a);
    middle.registerObserver(id, &a);
    root.unregisterObserver(id, &a);
    EXPECT_THAT(raise<ConfirmFalseEvent>(), IsEmpty());
    EXPECT_THAT(raise<Derived>(), ElementsAre("a"));
}

TEST_F(EventsTest, FindObserversThatComeAndGoMeanwhile) {
    const ObserverId third = ObserverId::generateGenericObserverId();
    a.onEvent = [&](MutableEvent&) {
        if (called.size() > 1) return;
        root.unregisterObserver(other, &b);
        root.registerObserver(third, &c);
    };
    root.registerObserver(id, &a);
    root.registerObserver(other, &b);
    EXPECT_THAT(raise<Derived>(), ElementsAre("a", "c")) << "c took the place of b";
    EXPECT_EQ(leaf.getObserversCount(), 2);
}

TEST_F(EventsTest, ReachAnObserverThatReplacesAnotherMeanwhile) {
    const ObserverId third = ObserverId::generateGenericObserverId();
    b.onEvent = [&](MutableEvent&) {
        root.unregisterObserver(id, &a); // the first place is free
        leaf.registerObserver(third, &a);
    };
    root.registerObserver(id, &a);
    root.registerObserver(other, &b);
    root.registerObserver(third, &c);
    EXPECT_THAT(raise<Derived>(), ElementsAre("a", "b", "a")) << "a took the place of c";
}

TEST_F(EventsTest, NeverReachAnObserverThatHasLeftOnAnotherThread) {
    struct Leaving final : EventObserver<MutableEventPolicy> {
        ~Leaving() override { isThere = false; }
        AString getObserverName() const override { return "Leaving"; }
        void handleEvent(MutableEvent&) override { EXPECT_TRUE(isThere); }
        std::atomic<bool> isThere = true;
    };
    std::atomic<bool> isOver = false;
    std::thread worker([&] {
        while (!isOver) Derived().raise();
    });
    const auto comeAndGo = [](MutableEvent::Dispatcher& dispatcher) {
        for (int i = 0; i < 2000; ++i) {
            Leaving observer;
            const ObserverId own = ObserverId::generateGenericObserverId();
            dispatcher.registerObserver(own, &observer);
            dispatcher.unregisterObserver(own, &observer);
        }
    };
    std::thread other([&] { comeAndGo(leaf); });
    comeAndGo(root);
    other.join();
    isOver = true;
    worker.join();
}

TEST_F(EventsTest, HoldAnObserverThatAnotherThreadRegisteredMeanwhile) {
    std::future<void> leaving;
    a.onEvent = [&](MutableEvent&) { std::thread([&] { root.registerObserver(other, &b); }).join(); };
    b.onEvent = [&](MutableEvent&) {
        leaving = std::async(std::launch::async, [&] { root.unregisterObserver(other, &b); });
        EXPECT_EQ(leaving.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
    };
    root.registerObserver(id, &a);
    EXPECT_THAT(raise<Derived>(), ElementsAre("a", "b"));
}

TEST_F(EventsTest, HoldAnObserverThatLeavesInItsOwnCallsOnTwoThreads) {
    struct Leaving final : EventObserver<MutableEventPolicy> {
        AString getObserverName() const override { return "Leaving"; }
        void handleEvent(MutableEvent&) override {
            calls.arrive_and_wait();
            dispatcher.unregisterObserver(own, this);
            auto owner = std::async(std::launch::async, [this] { dispatcher.unregisterObserver(own, this); });
            EXPECT_EQ(owner.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
            owners[next++] = std::move(owner);
        }
        MutableEvent::Dispatcher& dispatcher = MutableEvent::getDispatcherStatic();
        const ObserverId own = ObserverId::generateGenericObserverId();
        std::barrier<> calls{2};
        std::atomic<int> next = 0;
        std::future<void> owners[2]; // they end after the calls
    } observer;
    root.registerObserver(observer.own, &observer);
    std::thread first([] { Derived().raise(); }), second([] { Derived().raise(); });
    first.join();
    second.join();
}

TEST_F(EventsTest, LetObserversRemoveEachOtherOnTwoThreads) {
    MutableEvent::Dispatcher& sibling = ConfirmFalseEvent::getDispatcherStatic();
    std::vector<std::string> calledElsewhere;
    Noting d{"d", calledElsewhere};
    std::barrier<> calls{2};
    a.onEvent = [&](MutableEvent&) {
        calls.arrive_and_wait();
        sibling.unregisterObserver(other, &d);
    };
    d.onEvent = [&](MutableEvent&) {
        calls.arrive_and_wait();
        middle.unregisterObserver(id, &a);
    };
    middle.registerObserver(id, &a);
    sibling.registerObserver(other, &d);
    const auto start = std::chrono::steady_clock::now();
    std::thread first([] { ConfirmTrueEvent().raise(); }), second([] { ConfirmFalseEvent().raise(); });
    first.join();
    second.join();
    root.unregisterObserver(id, nullptr); // nothing is there, nor anybody to wait for
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(4));
}

TEST_F(EventsTest, AskEveryObserverAndOneVetoDecides) {
    const auto ask = [&] {
        ConfirmTrueEvent question;
        question.raise();
        return question;
    };
    EXPECT_TRUE(ask().getRetval());
    root.registerObserver(id, &a);
    middle.registerObserver(other, &b);
    middle.registerObserver(ObserverId::getUILessObserverId(), &c);
    b.onEvent = [](MutableEvent& event) { static_cast<ConfirmTrueEvent&>(event).setRetvalFalse(); };
    const ConfirmTrueEvent answered = ask();
    EXPECT_FALSE(answered.getRetval());
    EXPECT_THAT(called, ElementsAre("a", "b", "c"));
}

TEST_F(EventsTest, RefuseRegistrationsThatMakeNoSense) {
    root.registerObserver(id, &a);
    EXPECT_THROW(root.registerObserver(ObserverId(), &b), ArgumentException);
    EXPECT_THROW(root.registerObserver(other, nullptr), ArgumentNullException);
    EXPECT_THROW(root.registerObserver(id, &b), ArgumentException);
    EXPECT_THROW(root.unregisterObserver(id, &b), ArgumentException);
    EXPECT_THROW(middle.unregisterObserver(id, &a), ArgumentException) << "it is only inherited";
    root.unregisterObserver(other, &b); // nothing is there
    EXPECT_THAT(raise<Derived>(), ElementsAre("a"));
}

TEST_F(EventsTest, SurvivesDispatchersThatDieInAnyOrder) {
    auto parent = std::make_unique<MutableEvent::Dispatcher>("parent", &root);
    auto child = std::make_unique<MutableEvent::Dispatcher>("child", parent.get());
    const MutableEvent::Dispatcher copy(*child);
    parent.reset();
    EXPECT_EQ(child->getASuper(), nullptr);
    root.registerObserver(id, &a);
    child->registerObserver(id, &a);
}

TEST_F(EventsTest, AreShownWithWhoObservesThem) {
    root.registerObserver(id, &a);
    leaf.registerObserver(id, &b);
    root.registerObserver(other, &c);
    const CString path = inTestFolder(u"events.txt");
    const auto dump = [&] {
        ADumpContext dc(new CStdioFile(path, CFile::modeCreate | CFile::modeWrite));
        getEventDispatcherManager().dumpEventDispatchers(dc);
    };
    dump();
    EXPECT_THAT(contentOf(path), testing::StartsWith(R"(<<< Event hierarchy >>>
  ConstEvent
     APIStartupCompleted
     OptionUIUseHardwareAccelChangeEvent
     EventPreTouchElement
     EventMarkAtomTouched
     ViewRedrawEvent
  MutableEvent
     VerifyFieldProperties
     ConfirmTrueEvent
        Derived
     ConfirmFalseEvent

<<< Observers >>>
  AProperties ObserverId=(Generic 0)
     VerifyFieldProperties
)"));
    EXPECT_THAT(contentOf(path), testing::EndsWith(R"(
  ObserverId=(Generic 34)
     MutableEvent (a)
     VerifyFieldProperties (inherited) (a)
     ConfirmTrueEvent (inherited) (a)
     Derived (b)
     ConfirmFalseEvent (inherited) (a)
  c ObserverId=(Generic 35)
     MutableEvent
     VerifyFieldProperties (inherited)
     ConfirmTrueEvent (inherited)
     Derived (inherited)
     ConfirmFalseEvent (inherited)

)"));
    manageManagers().exitAll();
    dump(); // the dispatchers have no name any more
}

TEST(EventDispatcher, MadeAfterTheEndForgetsAParentThatIsDestroyed) {
    using Dispatcher = MutableEvent::Dispatcher;
    manageManagers().initAll();
    auto parent = std::make_unique<Dispatcher>("Parent", nullptr);
    manageManagers().exitAll();
    Dispatcher child("Child", parent.get());
    parent.reset();
    EXPECT_EQ(child.getASuper(), nullptr);
}

TEST(EventObserverMap, OwnsOneObserverAName) {
    ReportRecorder reports;
    std::vector<std::string> called;
    EventObserverMap observers;
    Owner<EventObserverMap::Observer> first(new Noting("a", called)), second(new Noting("a", called));
    const auto* const kept = first.get();
    observers.setObserver(first);
    EXPECT_THROW(observers.setObserver(second), InvalidOperationException);
    EXPECT_TRUE(second);
    EXPECT_EQ(observers.getObserver("a"), kept);
    observers.releaseObserver("a");
    reports.warnings.clear();
    observers.releaseObserver("a");
    EXPECT_THAT(reports.warnings,
                ElementsAre(AString("the observer for this event was already released/removed")));
}

} // namespace
