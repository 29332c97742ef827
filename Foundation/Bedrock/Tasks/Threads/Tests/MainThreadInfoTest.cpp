/*
 * Checks how work reaches the main thread and what is answered when no application is there to
 * ask. The functor tests create a window, post a functor and pump messages; Told notes its run and
 * its deletion in g_told, so that one list shows order and ownership together. That list is not
 * cleared here, so a test that expects exact contents needs a process in which no earlier test has
 * filled it.
 */
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Managers/Life/APICallDepthManager.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"
#include "Bedrock/Tasks/Threads/MessageBoxHook.h"
#include "Platform/Threads/Messages.h"
#include "Platform/Threads/Threads.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

#include <thread>

namespace {

using testing::ElementsAre;
using testing::ExitedWithCode;

TEST(MainThreadInfo, WarnsOrThrowsWhenWorkRunsOnTheWrongThread) {
    ReportRecorder reports;
    EXPECT_TRUE(getMainThreadInfo().assertMainThread("regenerate"));
    DWORD id = 0;
    std::thread([&] {
        // The percent sign shows that the tag is inserted as text and not read as a format. The
        // expected string doubles it because it passes through format itself.
        const ThreadTagScope tag("a%sb");
        id = GetCurrentThreadId();
        EXPECT_FALSE(getMainThreadInfo().assertMainThread("regenerate"));
        // Within an API call the same check throws instead of returning false, and adds no second
        // warning to the list below.
        const IncrementAPICallDepth call;
        EXPECT_THROW(getMainThreadInfo().assertMainThread("regenerate"), InvalidOperationException);
    }).join();
    EXPECT_THAT(reports.warnings,
                ElementsAre(AString().format("regenerate must be run in main thread - instead it was run in "
                                             "(id = %d, tag = a%%sb).",
                                             id)));
    EXPECT_THAT(reports.files, ElementsAre(u"MainThreadInfoTest"));
}

std::vector<std::string> g_told;

class Told : public QueuedFunctor {
public:
    explicit Told(std::string name) : m_name(std::move(name)) {}
    ~Told() override { g_told.push_back("delete " + m_name); }
    void operator()() const override { g_told.push_back("run " + m_name); }

private:
    std::string m_name;
};

class QueuedFunctorTest : public testing::Test {
protected:
    // As the application's main window does.
    static LRESULT procedure(HWND, UINT message, WPARAM, LPARAM address) {
        // Messages from 0xC000 up are registered by name at run time. The lower ones, such as
        // those sent while a window is created, carry no functor.
        if (message >= 0xC000) getMainThreadInfo().receiveFunctorFromMainWindow(s_status, address);
        return 0;
    }
    void pump() {
        // PeekMessageW does not wait, so the loop ends once the queue is empty. It sees the
        // messages of the calling thread, which must be the one that created the window.
        MSG message;
        while (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) DispatchMessageW(&message);
    }
    // Static because the window procedure has no fixture object. A test sets it before it pumps.
    static inline QueuedDeferralStatus s_status = QueuedDeferralStatus::Delivered;
    ReportRecorder reports;
};

TEST_F(QueuedFunctorTest, StaysWithItsOwnerWithoutAWindow) {
    Owner<QueuedFunctor> functor(new Told("a"));
    // With no window set, the call leaves the functor with the caller, who can still run or delete
    // it.
    getMainThreadInfo().postFunctorToMainWindow(functor);
    EXPECT_TRUE(functor);
}

TEST_F(QueuedFunctorTest, RunsOnTheMainThreadInOrder) {
    getMainThreadInfo().setMainWnd(platform::createWindow(procedure));
    // Posting empties the Owner. The poster has ended before the pump starts, so the functors must
    // outlive their thread.
    std::thread([] {
        for (const char* const name : {"a", "b"}) {
            Owner<QueuedFunctor> functor(new Told(name));
            getMainThreadInfo().postFunctorToMainWindow(functor);
            EXPECT_FALSE(functor);
        }
    }).join();
    EXPECT_THAT(g_told, ElementsAre());
    pump();
    // A functor is deleted right after its run, before the next one starts.
    EXPECT_THAT(g_told, ElementsAre("run a", "delete a", "run b", "delete b"));
}

TEST_F(QueuedFunctorTest, ThatNobodyPostedIsWarnedOf) {
    static int warnings = 0;
    dbg::setWarnSink([](DbgWarnInfo&) {
        ++warnings;
        postQueuedFunction([](void*) {}, nullptr); // as diagnostics do that cannot show a warning now
    });
    // Nobody posted this address, so it must be reported and not called. The sink posts a function
    // during the warning, which must not lead to a second one.
    getMainThreadInfo().receiveFunctorFromMainWindow(QueuedDeferralStatus::Delivered, 4711);
    EXPECT_EQ(warnings, 1);
}

TEST_F(QueuedFunctorTest, RunsWhenDiscardedOnlyIfItSaysSo) {
    getMainThreadInfo().setMainWnd(platform::createWindow(procedure));
    s_status = QueuedDeferralStatus::Discarded;
    Owner<QueuedFunctor> a(new Told("a")), b(new Told("b"));
    getMainThreadInfo().postFunctorToMainWindow(a);
    getMainThreadInfo().postFunctorToMainWindow(b, QueuedFunctor::RunAlsoWhenDiscarded);
    pump();
    // Both are deleted, but b alone runs, since it was posted with RunAlsoWhenDiscarded.
    EXPECT_THAT(g_told, ElementsAre("delete a", "run b", "delete b"));
}

TEST_F(QueuedFunctorTest, EndsTheProcessWithItsCode) {
    getMainThreadInfo().setMainWnd(platform::createWindow(procedure));
    Owner<QueuedFunctor> functor(new Told("a"));
    getMainThreadInfo().postFunctorToMainWindow(functor, QueuedFunctor::EndProcess, 9);
    // The pump runs in a child process, which ends with the 9 given on posting; the test itself
    // goes on.
    EXPECT_EXIT(pump(), ExitedWithCode(9), "");
}

TEST(MessageBoxHook, ReturnsTheDefaultButtonWithoutAnApplication) {
    // The button expected with no default flag, with 0x100 for the second and with 0x200 for the
    // third. A box with too few buttons falls back to its first: type 4 offers 6 and 7, so 0x200
    // gives 6 again.
    struct Case {
        unsigned type, none, second, third;
    } cases[] = {{0, 1, 1, 1}, {1, 1, 2, 1}, {2, 3, 4, 5}, {3, 6, 7, 2},
                 {4, 6, 7, 6}, {5, 4, 2, 4}, {6, 6, 7, 6}};
    const DisplayMessageBox show = getUIIFunInst_displayMessageBox();
    for (const Case& c : cases) {
        EXPECT_EQ(show(u"", c.type, 0), c.none) << c.type;
        EXPECT_EQ(show(u"", c.type | 0x100, 0), c.second) << c.type;
        EXPECT_EQ(show(u"", c.type | 0x200, 0), c.third) << c.type;
    }
    setUIIFunInst_displayMessageBox([](const TCHAR*, unsigned, unsigned) { return 42u; });
    EXPECT_EQ(getUIIFunInst_displayMessageBox()(u"", 0, 0), 42u);
    // The installed function is passed over, and type 0 gives its one button, 1.
    EXPECT_EQ(getUIIFunInst_displayMessageBox(true)(u"", 0, 0), 1u);
}

} // namespace
