/*
 * Follows transitions, controllers and thread locals through one service that writes down the
 * transitions it hears. The service is a singleton and its list keeps growing, so the exact
 * sequence expected below needs a service that has heard nothing before.
 */
#include "Bedrock/Tasks/Threads/MultiThreadedService.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

#include <thread>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::atomic<int> g_locals = 0;
struct Local {
    Local() { ++g_locals; }
    ~Local(); // asks for the thread's local, which is still this one
};

class Service : public Published<Service, MultiThreadedService<Local>> {
public:
    Service() { configure(Tasking::OptInEnum(1)); }
    const char* getManagerName() const override { return "Service"; }
    Owner<Local> createLocal() override { return makeOwner<Local>(); }
    Owner<Tasking::ScopedController> createController(Tasking::TaskScope& scope) override {
        return makeOwner<Tasking::ScopedController>(scope, header());
    }
    void processTransition(const Tasking::Transition& transition, void*) override {
        heard.push_back(int(transition.transition()));
    }
    std::vector<int> heard;
};

// Subtracts 1 if local() still returns this object, otherwise 0. Were the pointer cleared before
// the deletion, local() would create another object and the count would stay too high.
Local::~Local() { g_locals -= &Service::singleton().local() == this; }

TEST(MultiThreadedScope, NotifiesServicesHowWorkIsNested) {
    Service& service = Service::singleton();
    {
        const MultiThreadedScope outer;
        EXPECT_TRUE(isMultithreadedScope());
        const MultiThreadedScope inner;
    }
    EXPECT_FALSE(isMultithreadedScope());
    { const MultiThreadedScope single(false); }
    // Kind plus direction: the outer scope gives 4 and 5, around the inner one's 32 and 33; the
    // single-threaded scope gives 0 and 1.
    EXPECT_THAT(service.heard, ElementsAre(4, 32, 33, 5, 0, 1));
}

TEST(MultiThreadedScope, GivesControllersBackInReverseOrder) {
    Service& service = Service::singleton();
    MultiThreadedScope outer;
    service.optIn(outer);
    Tasking::ScopedController* const controller = service.controller();
    ASSERT_TRUE(controller);
    service.optIn(outer); // once is enough
    EXPECT_EQ(service.controller(), controller);
    {
        MultiThreadedScope inner;
        service.optIn(inner);
        EXPECT_NE(service.controller(), controller);
        // Stacks a null controller on that of the inner scope. When the scope ends, both records
        // are undone, newest first, and the outer controller is back.
        service.optOut(inner);
        EXPECT_EQ(service.controller(), nullptr);
    }
    EXPECT_EQ(service.controller(), controller);
}

TEST(MultiThreadedService, KeepsOneLocalAThread) {
    ReportRecorder reports;
    Service& service = Service::singleton();
    Local& own = service.local();
    std::thread([&] {
        // Asking for the pointer does not create a local; the call of local() below does.
        EXPECT_EQ(service.getThreadLocal(), nullptr);
        EXPECT_NE(&service.local(), &own);
        EXPECT_EQ(g_locals, 2);
    }).join();
    // The end of the thread has deleted its local, leaving that of the main thread.
    EXPECT_EQ(g_locals, 1);
    EXPECT_EQ(&service.local(), &own);
    EXPECT_THAT(reports.warnings, IsEmpty());
}

} // namespace
