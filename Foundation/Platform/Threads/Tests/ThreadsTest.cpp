/*
 * Tests waits for one or several objects, the locks, the life of a thread from start to end
 * notice, and the slots for thread values. Waits of 0 or Soon milliseconds show that an object is
 * not to be had. Threads started by the tests hand back results as exit codes.
 */
#include "Platform/System/Modules.h"
#include "Platform/Threads/Tests/BeginThread.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <unistd.h>

namespace {

constexpr DWORD Soon = 20; // for waits that must not end
constexpr DWORD Limit = 30'000;

} // namespace

TEST(Wait, ForAnyTakesOnlyTheLowestSignalledObject) {
    CEvent first, second(true), third(true);
    CSyncObject* const objects[] = {&first, &second, &third};
    CMultiLock wait(objects, 3);
    // Takes the second event alone and resets it, so the next wait finds the third, and the one
    // after that nothing.
    EXPECT_EQ(wait.Lock(0, false), 1u);
    EXPECT_EQ(wait.Lock(0, false), 2u);
    EXPECT_EQ(wait.Lock(0, false), WAIT_TIMEOUT);
}

TEST(Wait, ForAllTakesTogetherOrNotAtAll) {
    CEvent event;
    CSemaphore semaphore(1, 1);
    CSyncObject* const objects[] = {&semaphore, &event};
    {
        CMultiLock wait(objects, 2);
        // The semaphore is free but the event is not set, so the wait must fail without keeping
        // the semaphore.
        EXPECT_EQ(wait.Lock(Soon, true), WAIT_TIMEOUT);
        EXPECT_TRUE(semaphore.Lock(0)) << "a wait in vain kept the semaphore";
        // Back to a count of 1, which the next wait for both needs.
        semaphore.Unlock();
        event.SetEvent();
        EXPECT_EQ(wait.Lock(0, true), 0u);
        EXPECT_FALSE(event.Lock(0));
        EXPECT_FALSE(semaphore.Lock(0));
    }
    EXPECT_TRUE(semaphore.Lock(0)) << "the scope gives the semaphore back";
}

TEST(Wait, EachSignalOfAnAutoResetEventWakesOneThread) {
    // The second argument makes done a manual-reset event: set once, it ends all eight threads. It
    // stands first among their objects, so its index 0 ends the loop.
    CEvent event, done(false, true);
    std::atomic<int> woken = 0;
    std::vector<platform::OwnedHandle> threads;
    for (int i = 0; i < 8; ++i) {
        threads.push_back(beginThread([&] {
            const HANDLE objects[] = {done, event};
            while (WaitForMultipleObjects(2, objects, false, INFINITE) == 1) ++woken;
            return 0;
        }));
    }
    for (int i = 1; i <= 1000; ++i) {
        // The next signal waits until this one is counted. Setting an event that is still set
        // would merge two signals into one.
        event.SetEvent();
        while (woken != i) std::this_thread::yield();
    }
    done.SetEvent();
    for (const auto& thread : threads) EXPECT_EQ(WaitForSingleObject(thread.get(), Limit), WAIT_OBJECT_0);
    EXPECT_EQ(woken, 1000);
}

TEST(Wait, RefusesWhatCannotBeWaitedFor) {
    const HANDLE none = nullptr;
    EXPECT_EQ(WaitForMultipleObjects(1, &none, false, 0), WAIT_FAILED);
    EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE);
}

TEST(CSemaphore, CountsUpToItsMaximum) {
    CSemaphore semaphore(0, 2);
    LONG previous = -1;
    // 0 + 3 exceeds 2, so nothing is added at all: the next call still finds a previous count of
    // 0.
    EXPECT_FALSE(semaphore.Unlock(3, &previous));
    EXPECT_TRUE(semaphore.Unlock(2, &previous));
    EXPECT_EQ(previous, 0);
    EXPECT_TRUE(semaphore.Lock(0) && semaphore.Lock(0));
    EXPECT_FALSE(semaphore.Lock(0));
}

TEST(CCriticalSection, IsRecursiveAndKeepsOthersOut) {
    CCriticalSection section;
    CSingleLock outer(&section, true);
    CSingleLock inner(&section, true);
    // The section was entered twice, so one exit still leaves it locked.
    inner.Unlock();
    // Needs another thread, since the owner could always enter again. The exit code is 1 if the
    // lock was got within the time, 0 if not.
    const auto tryElsewhere = [&] {
        DWORD entered = 0;
        const auto thread = beginThread([&] {
            CSingleLock other(&section);
            return UINT(other.Lock(Soon));
        });
        WaitForSingleObject(thread.get(), Limit);
        GetExitCodeThread(thread.get(), &entered);
        return entered;
    };
    EXPECT_EQ(tryElsewhere(), 0u);
    outer.Unlock();
    EXPECT_EQ(tryElsewhere(), 1u);
}

TEST(Thread, IsSignalledOnceNothingOfItIsLeft) {
    // Static, so that the lambdas without captures and the local class can reach them.
    static std::atomic<int> started, ended;
    static std::atomic<bool> destroyed;
    platform::onThreadStart([] { ++started; });
    platform::onThreadEnd([] { ++ended; });
    struct Local {
        int value = 1;
        ~Local() { destroyed = true; }
    };
    CEvent go;
    const auto thread = beginThread([&] {
        static thread_local Local local;
        go.Lock();
        return UINT(local.value + 6);
    });
    DWORD exitCode = 0;
    EXPECT_TRUE(GetExitCodeThread(thread.get(), &exitCode));
    // The code reported for a thread that is still running.
    EXPECT_EQ(exitCode, 259u);
    go.SetEvent();
    ASSERT_EQ(WaitForSingleObject(thread.get(), Limit), WAIT_OBJECT_0);
    // The wait may end only after the thread's own objects are destroyed and the end notices have
    // run.
    EXPECT_TRUE(destroyed);
    EXPECT_EQ(started, 1);
    EXPECT_EQ(ended, 1);
    GetExitCodeThread(thread.get(), &exitCode);
    EXPECT_EQ(exitCode, 7u);

    const DWORD slot = TlsAlloc();
    std::thread([&] { TlsSetValue(slot, &exitCode); }).join();
    EXPECT_EQ(ended, 2) << "a thread of another maker that set a value is reported too";
#if !defined __SANITIZE_ADDRESS__ && !defined __SANITIZE_THREAD__
    // The start of such a thread is reported by the library's pthread_create, which sanitizer
    // builds leave out.
    EXPECT_EQ(started, 2);
#endif
}

TEST(Thread, StartsAndUsesTheLibraryWhileAModuleLoadsAndWaitsForIt) {
    alarm(60); // instead of a wait for ever
    // The module joins a thread in a static constructor. If that thread needed the linker, both
    // would wait for each other.
    EXPECT_TRUE(LoadLibraryW(u"ThreadStarter.dll"));
}

TEST(Tls, ANewSlotReadsNullOnEveryThread) {
    const DWORD old = TlsAlloc();
    int value;
    // Leaves a value behind in the old slot, whose number the new one may get again.
    TlsSetValue(old, &value);
    TlsFree(old);
    const DWORD slot = TlsAlloc();
    // A stale error must be cleared, or the null value would look like a failure.
    SetLastError(5);
    EXPECT_EQ(TlsGetValue(slot), nullptr);
    EXPECT_EQ(GetLastError(), ERROR_SUCCESS);
}
