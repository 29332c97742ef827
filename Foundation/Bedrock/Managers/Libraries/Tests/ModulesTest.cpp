// What several modules share, and what they leave behind when they are freed.
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Managers/Libraries/ADynamicLinkLibrary.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

#include <future>
#include <latch>
#include <thread>

namespace {

using testing::ExitedWithCode;

// The library object is a temporary, gone before the caller uses the function, so callers rely on
// the module staying loaded without it.
template <class Signature> Signature* functionOf(const char* module, const char* name) {
    return reinterpret_cast<Signature*>(ADynamicLinkLibrary().getProcAddress(module, name));
}

// Asks each twin for an address and compares the two. A class in an unnamed namespace belongs to
// each module alone, so its singletons must differ.
TEST(Modules, ShareSingletonsOfClassesThatOnlyTheyKnow) {
    const auto isShared = [](const char* name) {
        void* const first = functionOf<void*()>("TwinA.dll", name)();
        return first == functionOf<void*()>("TwinB.dll", name)();
    };
    EXPECT_TRUE(isShared("sharedSingleton"));
    EXPECT_TRUE(isShared("firstRecord"));
    EXPECT_FALSE(isShared("fileLocalSingleton"));
}

TEST(Modules, ShareEventsAndDepths) {
    manageManagers().initAll();
    // The observer is registered through one twin and the event raised through the other, so a
    // false answer shows that both use one dispatcher.
    functionOf<void()>("TwinA.dll", "registerVeto")();
    EXPECT_FALSE(functionOf<bool()>("TwinB.dll", "isConfirmed")());
    // TwinA opens the scope and calls into TwinB, which must see the depth that the other module
    // has raised.
    EXPECT_TRUE(functionOf<bool(bool (*)())>("TwinA.dll", "callAsEventHandler")(
        functionOf<bool()>("TwinB.dll", "isInEventHandler")));
    manageManagers().exitAll();
}

TEST(Modules, AreWarnedOfDifferentEventsWithOneName) {
    const ReportRecorder reports;
    functionOf<void()>("TwinA.dll", "useEvent")();
    EXPECT_THAT(reports.warnings, testing::IsEmpty());
    functionOf<void()>("TwinB.dll", "useEvent")();
    // The second use of the same event must not add a warning, so the count stays at 1.
    functionOf<void()>("TwinB.dll", "useEvent")();
    EXPECT_EQ(reports.warnings.size(), 1u);
}

// In the second case the function belongs to TwinUser, but the singleton's code lies in TwinA,
// which it is linked with. So TwinA has to stay, while TwinUser can go.
TEST(Modules, StayLoadedForWhatTheyLeaveBehind) {
    const struct {
        const char *module, *function;
        const TCHAR* stays;
    } cases[] = {{"TwinB.dll", "addCallee", u"TwinB"},
                 {"TwinUser.dll", "singletonOfNeededLibrary", u"TwinA"}};
    for (const auto& c : cases) {
        ADynamicLinkLibrary library;
        library.getProcAddress(c.module, c.function)();
        library.freeLibrary();
        EXPECT_TRUE(GetModuleHandleW(c.stays)) << c.function;
    }
    EXPECT_FALSE(GetModuleHandleW(u"TwinUser"));
}

std::latch g_constructorHasBegun(1), g_initialiserHasBegun(1);

// Its constructor stops halfway until the initialiser of SlowStarter.dll runs, and then needs the
// linker itself.
struct LoadsLibrary {
    LoadsLibrary() {
        g_constructorHasBegun.count_down();
        g_initialiserHasBegun.wait();
        EXPECT_TRUE(ADynamicLinkLibrary().loadLibrary("Loadable.dll", true));
    }
};

struct MadeByInitialiser {};

// One thread is inside a singleton's constructor and wants the linker's lock; this one holds that
// lock in an initialiser and wants to make another singleton. If making singletons took one lock
// for all classes, each thread would wait for the other for ever.
TEST(Modules, MakeSingletonsWhileAnotherSingletonLoadsALibrary) {
    const std::jthread other([] { sharedInstance<LoadsLibrary>(); });
    g_constructorHasBegun.wait();
    EXPECT_TRUE(ADynamicLinkLibrary().loadLibrary("SlowStarter.dll", true));
}

TEST(Modules, HaveNoEmptyName) { EXPECT_FALSE(ADynamicLinkLibrary().loadLibrary("", true)); }

// Loads on another thread from an exit handler, and waits for the result.
void loadOnOtherThread() {
    // The exit handler waits for this thread, so the load must be refused at once; waiting for the
    // end of the process would hang both.
    const bool isLoaded =
        std::async([] { return ADynamicLinkLibrary().loadLibrary("Importer.dll", false); }).get();
    std::fputs(isLoaded ? "loaded" : "refused", stderr);
}

// Runs once with no load before and once after one. Exit handlers run in reverse order, so
// anything the earlier load registers comes before loadOnOtherThread.
TEST(Modules, AreRefusedToOtherThreadsOnceTheProcessEnds) {
    for (const bool hasLoadedBefore : {false, true})
        EXPECT_EXIT(
            {
                std::atexit(loadOnOtherThread);
                if (hasLoadedBefore) ADynamicLinkLibrary().loadLibrary("Loadable.dll", false);
                std::exit(7);
            },
            ExitedWithCode(7), "^refused$");
}

TEST(Modules, AreLoadedAndFreedWhileTheProcessEnds) {
    const auto endWhileBusy = [] {
        // Static, because the detached threads go on using it while the process ends.
        static std::atomic<int> rounds = 0;
        for (int i = 0; i < 2; ++i)
            std::thread([] {
                for (;; ++rounds) {
                    ADynamicLinkLibrary library;
                    library.loadLibrary("Importer.dll", true);
                    library.freeLibrary();
                }
            }).detach();
        while (rounds < 3) std::this_thread::yield();
        // Three rounds are done by now, so the threads are in the midst of loading and freeing
        // when the exit begins.
        std::exit(7);
    };
    // Where the exit meets the threads is a matter of chance, hence ten runs; each must end with
    // code 7 and print nothing.
    for (int run = 0; run < 10; ++run) EXPECT_EXIT(endWhileBusy(), ExitedWithCode(7), "^$");
}

} // namespace

extern "C" void onModuleStart();
// Runs inside the load of SlowStarter.dll. It lets the waiting constructor go on before it makes
// its own singleton, so that the two overlap.
void onModuleStart() {
    g_initialiserHasBegun.count_down();
    sharedInstance<MadeByInitialiser>();
}
