// How a process ends that uses the library.
#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Core/Life/ThreadLocal.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"
#include "Testing/PrintText.h"

#include <cstdlib>
#include <thread>

namespace {

using testing::ExitedWithCode;

// Prints its letter when destroyed, so stderr shows the order of destruction. Each letter makes a
// type of its own, with its own published instance.
template <char name> class Loud : public Published<Loud<name>> {
public:
    ~Loud() override { std::fprintf(stderr, "%c", name); }
};

struct MakesSingletonWhenDestroyed {
    ~MakesSingletonWhenDestroyed() { Loud<'s'>::singleton(); }
};

class MakesSingletonInTeardown : public Published<MakesSingletonInTeardown> {
public:
    ~MakesSingletonInTeardown() override { Loud<'t'>::singleton(); }
};

// At exit the static object is destroyed first and makes `s`, which is then the newest on the
// list. Teardown goes on with `b`, then the silent MakesSingletonInTeardown, whose destructor puts
// `t` on a new list, then `a`. The new list comes last, which gives `sbat`.
TEST(Ending, DestroysSingletonsNewestFirstAndThoseMadeMeanwhileLast) {
    EXPECT_EXIT(
        {
            static const MakesSingletonWhenDestroyed object;
            Loud<'a'>::singleton();
            MakesSingletonInTeardown::singleton();
            Loud<'b'>::singleton();
            std::exit(3);
        },
        ExitedWithCode(3), "^sbat$");
}

// The empty output shows that `a` was not destroyed, since its destructor would have printed.
// `running` may be a local because std::exit does not unwind this stack, so the detached threads
// can go on using it.
TEST(Ending, KeepsItsExitCodeWhileThreadsAreBusyInTheLibrary) {
    EXPECT_EXIT(
        {
            Loud<'a'>::singleton(); // is left to the threads
            std::atomic<int> running = 0;
            for (int i = 0; i < 4; ++i)
                std::thread([&running] {
                    // Counts the passes of all four threads together, not the threads.
                    for (++running;; ++running) {
                        const ThreadTagScope tag("busy");
                        manageManagers().isExitBegun();
                        const AString folder = bootstrapInfo().installedDirectory;
                        AString().format("%s", tasking().getThreadTagForPrint());
                    }
                }).detach();
            while (running < 1000) std::this_thread::yield();
            std::exit(7);
        },
        ExitedWithCode(7), "^$");
}

TEST(Bootstrap, KnowsWhereTheProgramAndTheLibraryAre) {
    const BootstrapInfo& info = bootstrapInfo();
    EXPECT_EQ(info.phase, 0);
    EXPECT_EQ(info.executableName, u"CoreLife_tests");
    EXPECT_EQ(info.installedDirectory + u"\\CoreLife_tests", info.executablePath);
    EXPECT_EQ(info.configurationFolder(), info.startDirectory);
    EXPECT_EQ(info.versionString, u"20190808_0900(x64)");
    EXPECT_GT(info.journalsFolder.find(u"\\Corvanta\\Ostin\\"), 0);
}

} // namespace
