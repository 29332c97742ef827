/*
 * Provokes real faults and checks who hears of them, in which order, and how the process ends.
 * Where the program is to survive, a translator turns the fault into a `Fault` that codeOf
 * catches. Where it is to die, a death test runs the failure in a child process, whose filter
 * passes the fault on as exit code. Handlers, filter and signal settings are shared by the whole
 * process, so tests that change them in the surviving process have to leave it usable for the
 * next. The rest covers the crash heap, the watchdog and the floating-point words.
 */
#include "Platform/Faults/Faults.h"

#include "Platform/Faults/CrashHeap.h"
#include "Platform/Faults/CrashStep.h"
#include "Platform/Faults/FloatingPoint.h"
#include "Platform/Threads/Tests/BeginThread.h"
#include "Testing/DeliberateFaults.h"

#include <gtest/gtest.h>

#include <csignal>
#include <cstdlib>
#include <cstring>
#include <malloc.h>
#include <stdexcept>
#include <string>
#include <sys/mman.h>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

namespace {

struct Fault {
    DWORD code;
};
void throwFault(void*, EXCEPTION_POINTERS* fault) { throw Fault{fault->ExceptionRecord->ExceptionCode}; }

// Fails inside strlen, which is code of the C library and not linked with this one, so no
// translator may throw from there. The sanitizer is off because it would object to the null
// argument first.
[[gnu::no_sanitize("undefined")]] void measureNull() {
    g_zero = int(std::strlen(reinterpret_cast<const char*>(std::uintptr_t(g_zero))));
}
void callAbort() { std::abort(); }
void throwText() { throw std::runtime_error("nobody catches this"); }

// Returns 0 when nothing failed. It needs a translator with throwFault around it; without one the
// fault goes on to the filter.
DWORD codeOf(void (*fails)()) {
    try {
        fails();
    } catch (const Fault& fault) {
        return fault.code;
    }
    return 0;
}

// Ends the process with a code that tells the fault, from the filter or from a parked worker's process.
LONG exitWithCode(EXCEPTION_POINTERS* fault) {
    // An exit status has only 8 bits: 0xC0000005 becomes 0x05 and 0xE06D7363 becomes 0x63.
    TerminateProcess(int(fault->ExceptionRecord->ExceptionCode & 0xFF));
}

// Being noexcept, it makes an exception on the main thread an uncaught one; otherwise the test
// framework would catch it. For a worker, the main thread is still waiting when the filter ends
// the process.
void failOn(bool worker, void (*fails)()) noexcept {
    SetUnhandledExceptionFilter(exitWithCode);
    if (worker)
        WaitForSingleObject(beginThread([=] {
                                fails();
                                return 0u;
                            }).get(),
                            INFINITE);
    fails();
}

// In this style the child starts the test program anew instead of going on from a fork, which may
// not be relied on with several threads. It runs the test again up to the death test, including
// the handlers set before it.
class DeathTest : public testing::Test {
protected:
    DeathTest() { testing::FLAGS_gtest_death_test_style = "threadsafe"; }
};
using FaultsDeathTest = DeathTest;

} // namespace

TEST(FaultTranslator, TurnsEachFaultIntoAnExceptionAgainAndAgain) {
    SKIP_UNDER_TSAN();
    const platform::FaultTranslator translator(throwFault);
    const UINT masks = _control87(0, 0);
    // Clears the mask bit, so that the division traps. Once the masks are back, the same division
    // goes through and codeOf returns 0.
    _control87(0, _EM_ZERODIVIDE);
    // A single round would not show whether the first fault left its signal blocked, or the stack
    // for handling it in use.
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(codeOf(readNull), EXCEPTION_ACCESS_VIOLATION);
        EXPECT_EQ(codeOf(callNull), EXCEPTION_ACCESS_VIOLATION);
        EXPECT_EQ(codeOf(divideByZero), EXCEPTION_INT_DIVIDE_BY_ZERO);
        EXPECT_EQ(codeOf(divideFloatByZero), EXCEPTION_FLT_DIVIDE_BY_ZERO);
    }
    _control87(masks, _MCW_EM);
    EXPECT_EQ(codeOf(divideFloatByZero), 0u);
}

// The stack is 1 MiB of a mapping that has one more page, made inaccessible, above it. Stacks grow
// downwards, so a fault in that page is close to the stack and yet no overflow of it.
TEST(FaultTranslator, TakesMemoryAboveTheStackForNoOverflow) {
    SKIP_UNDER_TSAN();
    constexpr std::size_t Size = 1024 * 1024;
    static char* const stack = static_cast<char*>(
        mmap(nullptr, Size + 4096, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
    mprotect(stack + Size, 4096, PROT_NONE);
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstack(&attributes, stack, Size);
    static DWORD s_code;
    const auto run = [](void*) -> void* {
        const platform::FaultTranslator translator(throwFault);
        s_code = codeOf([] {
            volatile char deeper[8192]; // than what prepared the thread
            deeper[0] = 0;
            g_zero = *static_cast<volatile char*>(stack + Size) + deeper[0];
        });
        return nullptr;
    };
    pthread_t thread;
    ASSERT_EQ(pthread_create(&thread, &attributes, run, nullptr), 0);
    pthread_join(thread, nullptr);
    EXPECT_EQ(s_code, EXCEPTION_ACCESS_VIOLATION);
}

// The fault reaches `innermost` first, as 'f'. Then `inner` throws, and that exception leaves
// `outer`, as 't', before the catch adds the dot.
TEST(FaultScope, ReceivesWhatPassesItInnermostFirst) {
    SKIP_UNDER_TSAN();
    std::string heard;
    const auto hear = [](void* context, EXCEPTION_POINTERS* fault) {
        *static_cast<std::string*>(context) +=
            fault->ExceptionRecord->ExceptionCode == EXCEPTION_THROWN ? 't' : 'f';
    };
    const platform::FaultTranslator translator(throwFault);
    EXPECT_EQ(codeOf(readNull), EXCEPTION_ACCESS_VIOLATION);
    try {
        const platform::FaultScope outer(hear, &heard);
        const platform::FaultTranslator inner(throwFault);
        const platform::FaultScope innermost(hear, &heard);
        readNull();
    } catch (const Fault&) {
        heard += '.';
    }
    EXPECT_EQ(heard, "ft.") << "the inner scope hears the fault, the outer one what it was turned into";
    {
        // An exception that is caught within the scope does not leave it and is not heard.
        const platform::FaultScope quiet(hear, &heard);
        try {
            throw 1;
        } catch (int) {}
    }
    EXPECT_EQ(heard, "ft.");
}

TEST(VectoredHandler, ComesFirstAndMayResume) {
    SKIP_UNDER_TSAN();
    static std::string order;
    const auto second = AddVectoredExceptionHandler(0, [](EXCEPTION_POINTERS*) -> LONG {
        order += '2';
        return 0;
    });
    // Registered later but with 1, so it goes before the handler that is already there.
    const auto first = AddVectoredExceptionHandler(1, [](EXCEPTION_POINTERS*) -> LONG {
        order += '1';
        return 0;
    });
    const platform::FaultTranslator translator(throwFault);
    codeOf(readNull);
    EXPECT_EQ(order, "12");
    EXPECT_TRUE(RemoveVectoredExceptionHandler(first));
    EXPECT_FALSE(RemoveVectoredExceptionHandler(first));
    codeOf(readNull);
    // The handler that is left has added one more '2' to "12".
    EXPECT_EQ(order, "122");
    RemoveVectoredExceptionHandler(second);
    const auto resume = AddVectoredExceptionHandler(
        1, [](EXCEPTION_POINTERS*) -> LONG { return EXCEPTION_CONTINUE_EXECUTION; });
    // Raised rather than caused by an instruction: after a bad access, continuing would repeat the
    // access and fail again.
    std::raise(SIGTRAP);
    RemoveVectoredExceptionHandler(resume);
}

TEST_F(FaultsDeathTest, TheFilterReceivesWhatNobodyHandledOnEveryThread) {
    const struct {
        const char* name;
        void (*fails)();
        int status;
    } cases[] = {
        {"null", readNull, 0x05},
        {"division", divideByZero, 0x94},
        {"stack", overflowStack, 0xFD},
        {"exception", throwText, 0x63},
        {"abort", callAbort, 0x15},
        {"breakpoint", DebugBreak, 0x03},
        {"in libc", measureNull, 0x05},
        {"no code", [] { reinterpret_cast<void (*)()>(std::uintptr_t(g_zero))(); }, 0x05},
    };
    // Sixteen processes, as each failure happens once on the main thread and once on a worker.
    for (const auto& c : cases)
        for (const bool worker : {false, true})
            EXPECT_EXIT(failOn(worker, c.fails), testing::ExitedWithCode(c.status), "") << c.name << worker;
}

// Linux kills a process whose fault signal is blocked without calling the handler, so blocking all
// signals must not reach those of faults.
TEST_F(FaultsDeathTest, TheFilterReceivesFaultsInEveryStateOfTheProcess) {
#if defined __SANITIZE_ADDRESS__ || defined __SANITIZE_THREAD__
    GTEST_SKIP() << "the sanitizer stands in for the functions that see to it";
#endif
    const auto blockAllSignals = [] {
        sigset_t all;
        sigfillset(&all);
        pthread_sigmask(SIG_BLOCK, &all, nullptr);
    };
    // In the last case atexit returns 0 on success. The exit code 0xFD can therefore only come
    // from the filter, after the overflow while exiting.
    const struct {
        const char* name;
        void (*run)();
        int status;
    } cases[] = {
        {"signals blocked", readNull, 0x05},
        {"signals blocked, stack overflow", overflowStack, 0xFD},
        {"overflow in an exit handler", [] { std::exit(std::atexit(overflowStack)); }, 0xFD},
    };
    for (const auto& c : cases)
        EXPECT_EXIT((SetUnhandledExceptionFilter(exitWithCode), blockAllSignals(), c.run()),
                    testing::ExitedWithCode(c.status), "")
            << c.name;
}

// The inner step fails and returns false, while the outer one carries on and returns true. A fault
// that got past both would reach the filter and end the test program with 1.
TEST(CrashStep, EndsWithWhatFailsInItAndLetsTheNextOneCome) {
    SKIP_UNDER_TSAN();
    SetUnhandledExceptionFilter([](EXCEPTION_POINTERS*) -> LONG { TerminateProcess(1); });
    for (void (*const fails)() : {readNull, overflowStack, callAbort, throwText}) {
        // Starts as true, so that only a returned false passes the check below.
        bool isInnerDone = true;
        EXPECT_TRUE(platform::tryStep([&] { isInnerDone = platform::tryStep([=] { fails(); }); }));
        EXPECT_FALSE(isInnerDone);
    }
    EXPECT_FALSE(platform::isHandlingFatalFault());
}

TEST_F(FaultsDeathTest, TheFilterMayAllocateWhenTheHeapIsDamaged) {
#if defined __SANITIZE_ADDRESS__ || defined __SANITIZE_THREAD__
    GTEST_SKIP() << "the sanitizer has a heap of its own";
#endif
    // Runs without a limit and with 1 GiB of address space, where the filter's allocation must
    // succeed as well.
    const auto run = [](rlim_t addressSpace) {
        const rlimit limit = {addressSpace, RLIM_INFINITY};
        setrlimit(RLIMIT_AS, &limit);
        std::thread([] { pause(); }).detach(); // with a second thread, the heap is locked where it fails
        SetUnhandledExceptionFilter([](EXCEPTION_POINTERS*) -> LONG {
            const std::string text(5000, 'x');
            TerminateProcess(text[4999] == 'x' ? 8 : 9);
        });
        // Ends a filter that hangs on the locked heap; death by this signal does not pass for exit
        // code 8.
        alarm(20);
        // The pointers are volatile so that the compiler cannot drop the allocations together with
        // their frees.
        void* volatile block = std::malloc(3000);
        void* volatile next = std::malloc(3000);
        std::free(block);
        std::free(block);
        std::free(next);
    };
    for (const rlim_t addressSpace : {RLIM_INFINITY, rlim_t(1) << 30})
        EXPECT_EXIT(run(addressSpace), testing::ExitedWithCode(8), "double free");
}

// A filter that declines must not change the cause of death a parent process sees: SIGSEGV for the
// bad access, SIGABRT for the uncaught exception, whose text still gets printed.
TEST_F(FaultsDeathTest, WithoutATakerTheProcessDiesOfTheTrueSignal) {
    const auto decline = [] {
        SetUnhandledExceptionFilter([](EXCEPTION_POINTERS*) -> LONG { return EXCEPTION_CONTINUE_SEARCH; });
    };
    EXPECT_EXIT((decline(), readNull()), testing::KilledBySignal(SIGSEGV), "");
    EXPECT_EXIT((decline(), std::thread(throwText).join()), testing::KilledBySignal(SIGABRT),
                "nobody catches this");
}

TEST_F(FaultsDeathTest, AParkedWorkerLeavesTheEndToTheMainThread) {
    static CEvent parked;
    const auto run = [] {
        SetUnhandledExceptionFilter([](EXCEPTION_POINTERS*) -> LONG {
            parked.SetEvent();
            return EXCEPTION_EXECUTE_HANDLER;
        });
        const auto worker = beginThread([] {
            readNull();
            return 0u;
        });
        parked.Lock();
        // Running into the timeout is the success here: the worker has neither ended nor taken the
        // process with it, and the main thread is free to choose 7.
        if (WaitForSingleObject(worker.get(), 20) == WAIT_TIMEOUT) TerminateProcess(7);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(7), "");
}

TEST_F(FaultsDeathTest, APureVirtualCallIsReportedAndEndsTheProcess) {
    struct Base {
        Base() { callEarly(this); }
        // While the constructor of Base runs, the object is still a Base and its entry for
        // `missing` is the pure one. The attributes keep the compiler from seeing through the call
        // and resolving it itself.
        [[gnu::noipa, gnu::optimize("no-devirtualize")]] static void callEarly(Base* base) {
            base->missing();
        }
        virtual void missing() = 0;
        virtual ~Base() = default;
    };
    struct Derived : Base {
        void missing() override {}
    };
    _set_purecall_handler([] { TerminateProcess(9); });
    EXPECT_EXIT(Derived(), testing::ExitedWithCode(9), "");
}

TEST_F(FaultsDeathTest, AFailureNeverReadsAsSuccessAndNothingHangs) {
    // The low 8 bits of 256 are zero, which a parent would take for success.
    EXPECT_EXIT(ExitProcess(256), testing::ExitedWithCode(255), "");
    const auto hang = [] {
        static sigset_t alarm;
        sigemptyset(&alarm);
        sigaddset(&alarm, SIGALRM);
        // Blocked before the thread starts, which inherits the mask. With another thread
        // collecting SIGALRM, a watchdog that waits for an ordinary alarm of the process would
        // never hear it.
        pthread_sigmask(SIG_BLOCK, &alarm, nullptr);
        std::thread([] {
            for (int signal;;)
                sigwait(&alarm, &signal); // as a program does that takes its signals on one thread
        }).detach();
        platform::endProcessWithin(1, [] { return 106; });
        for (;;) pause();
    };
    EXPECT_EXIT(hang(), testing::ExitedWithCode(106), "");
}

TEST(Watchdog, LeavesTheAlarmSignalAsItFoundIt) {
    std::signal(SIGALRM, SIG_IGN);
    // Covers a start, a second start while the first runs, a cancellation, and one with nothing
    // left to cancel. Afterwards the handler has to be the SIG_IGN set above.
    for (const UINT seconds : {100, 200, 0, 0}) platform::endProcessWithin(seconds, [] { return 106; });
    EXPECT_EQ(std::signal(SIGALRM, SIG_DFL), SIG_IGN);
}

// Blocks cross the border both ways: ordinary ones are grown and freed on the crash heap, and
// those made there are freed after its scope has ended. Growing to 5000 bytes must keep the first
// 100.
TEST(CrashHeap, ExchangesBlocksOfEveryKindWithTheOrdinaryOne) {
    const auto makeBlocks = [] {
        void* aligned = nullptr;
        EXPECT_EQ(posix_memalign(&aligned, 256, 100), 0);
        EXPECT_EQ(std::uintptr_t(aligned) % 256, 0u);
        std::vector<void*> blocks{aligned, malloc(100), calloc(10, 10), aligned_alloc(64, 128), valloc(100)};
        for (void* const block : blocks) std::memset(block, 'x', 100);
        return blocks;
    };
    const auto growAndFree = [](const std::vector<void*>& blocks) {
        for (void* const block : blocks) {
            EXPECT_GE(malloc_usable_size(block), 100u);
            char* const grown = static_cast<char*>(realloc(block, 5000));
            EXPECT_EQ(std::string(grown, 100), std::string(100, 'x'));
            free(grown);
        }
    };
    std::vector<void*> blocks = makeBlocks();
    {
        const platform::CrashHeapScope heap;
        growAndFree(blocks);
        growAndFree(makeBlocks());
        blocks = makeBlocks();
    }
    growAndFree(blocks);
}

TEST(FloatingPoint, WordsKeepTheirBitsAcrossTheProcessorsOwn) {
    const UINT before = _control87(0, 0);
    // Together the four words use each rounding and each denormal mode once, along with the bits
    // that are only remembered.
    for (const UINT word : {0x0008001Fu, 0x00000300u | _EM_DENORMAL | _DN_FLUSH,
                            0x00000110u | _PC_53 | _IC_AFFINE | _DN_SAVE_OPERANDS_FLUSH_RESULTS,
                            0x00000201u | _DN_FLUSH_OPERANDS_SAVE_RESULTS}) {
        _control87(word, ~0u);
        EXPECT_EQ(_control87(0, 0), word);
    }
    _fpreset();
    EXPECT_EQ(_control87(0, 0), UINT(_MCW_EM));
    _control87(before, ~0u);
    // Volatile, so that the division happens at run time and raises its flag. The second _clearfp
    // shows that the first one cleared it.
    volatile double zero = 0;
    zero = 1 / zero;
    EXPECT_TRUE(_clearfp() & _EM_ZERODIVIDE);
    EXPECT_EQ(_clearfp(), 0u);
}
