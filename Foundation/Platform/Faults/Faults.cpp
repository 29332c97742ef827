#include "Platform/Faults/Faults.h"

#include "Platform/Base/NextFunction.h"
#include "Platform/Faults/CallStack.h"
#include "Platform/Faults/CrashHeap.h"
#include "Platform/Faults/CrashLog.h"
#include "Platform/Faults/CrashStep.h"
#include "Platform/Faults/DumpFile.h"
#include "Platform/Threads/ThreadKey.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <cerrno>
#include <csetjmp>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <cxxabi.h>
#include <exception>
#include <link.h>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string_view>
#include <sys/mman.h>
#include <ucontext.h>
#include <unistd.h>
#include <utility>
#include <xmmintrin.h>

namespace {

constinit std::atomic<FaultFilter> g_filter = nullptr;
constinit std::atomic<bool> g_filterLocked = false;
constinit std::atomic<PureCallHandler> g_pureCall = nullptr;
constinit std::atomic<InvalidParameterHandler> g_invalidParameter = nullptr;
constinit std::atomic<int (*)()> g_lateExitCode = nullptr;
constinit std::atomic<platform::FaultTimeLimit> g_timeLimit = nullptr;
constinit std::atomic<int> g_fatalFaults = 0;
constinit std::atomic<int> g_parkedFaults = 0; // of these, whose threads are parked for good

constinit thread_local platform::FaultScope* t_innermost = nullptr;
constinit thread_local int t_fatalFaults = 0;
constinit thread_local std::uintptr_t t_stackTop = 0; // all of the thread's stack from here up is there

constexpr int Signals[] = {SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGTRAP, SIGABRT};
struct sigaction g_before[std::size(Signals)];
std::terminate_handler g_terminateBefore;

// The first to be asked stands first. In static memory: the heap may be what is damaged.
struct VectoredHandler {
    void* registration;
    FaultFilter function;
};
constinit VectoredHandler g_vectored[256] = {};
constinit std::size_t g_vectoredCount = 0;
constinit std::recursive_mutex g_vectoredLock; // a handler may fault, and may take itself away

bool isMainThread() { return gettid() == getpid(); }

// A parent sees the low 8 bits only: a failure must not read as success.
int exitStatus(int exitCode) { return exitCode && !(exitCode & 0xFF) ? 255 : exitCode & 0xFF; }

DWORD codeOf(int signal, const siginfo_t& info, const ucontext_t& thread) {
    switch (signal) {
    case SIGSEGV: {
        // The stack grows into what lies just below it; a large frame has moved the pointer further down
        // already. What lies above the stack is other memory, but a fiber's stack may be there.
        const auto stack = std::uintptr_t(thread.uc_mcontext.gregs[REG_RSP]);
        const auto address = reinterpret_cast<std::uintptr_t>(info.si_addr);
        const bool isNearStack = info.si_code > 0 && address + 0x10000 > stack &&
                                 address < stack + 0x800000 && (address < t_stackTop || stack > t_stackTop);
        return isNearStack ? EXCEPTION_STACK_OVERFLOW : EXCEPTION_ACCESS_VIOLATION;
    }
    case SIGBUS:
        return EXCEPTION_IN_PAGE_ERROR;
    case SIGILL:
        return EXCEPTION_ILLEGAL_INSTRUCTION;
    case SIGTRAP:
        return EXCEPTION_BREAKPOINT;
    case SIGABRT:
        return EXCEPTION_ABORTED;
    }
    switch (info.si_code) {
    case FPE_INTDIV:
        return EXCEPTION_INT_DIVIDE_BY_ZERO;
    case FPE_INTOVF:
        return EXCEPTION_INT_OVERFLOW;
    case FPE_FLTDIV:
        return EXCEPTION_FLT_DIVIDE_BY_ZERO;
    case FPE_FLTOVF:
        return EXCEPTION_FLT_OVERFLOW;
    case FPE_FLTUND: // also said of denormal operands
        return thread.uc_mcontext.fpregs->mxcsr & _MM_EXCEPT_UNDERFLOW ? EXCEPTION_FLT_UNDERFLOW
                                                                       : EXCEPTION_FLT_DENORMAL_OPERAND;
    case FPE_FLTRES:
        return EXCEPTION_FLT_INEXACT_RESULT;
    default:
        return EXCEPTION_FLT_INVALID_OPERATION;
    }
}

// The system starts a signal handler with all floating-point exceptions masked, and a throw would keep them
// so.
void restoreFloatingPoint(const ucontext_t& thread) {
    const auto& registers = *thread.uc_mcontext.fpregs;
    _mm_setcsr(registers.mxcsr & ~_MM_EXCEPT_MASK);
    const std::uint16_t control = registers.cwd;
    asm volatile("fnclex\n fldcw %0" ::"m"(control));
}

// The thread may have stopped anywhere, holding any lock. Later faults leave the time limit alone: the
// handling of the first one may have lifted it for the user to save the work.
class FatalFault {
public:
    FatalFault() {
        ++t_fatalFaults;
        if (g_fatalFaults++ == 0) limitTime(true);
    }
    ~FatalFault() {
        if (--g_fatalFaults == 0) limitTime(false);
        --t_fatalFaults;
    }

private:
    static void limitTime(bool on) {
        if (const platform::FaultTimeLimit limit = g_timeLimit) return limit(on);
        platform::endProcessWithin(on ? 20 : 0, [] { return 255; });
    }

    const platform::CrashHeapScope m_heap;
};

// A step of the handling of a crash; see CrashStep.h.
struct Step {
    Step* const outer;
    platform::FaultScope* const innermostScope = t_innermost;
    sigjmp_buf start = {};
};
constinit thread_local Step* t_step = nullptr;

// The first thing to do. The message of an exception lies on the heap.
void tellReason(const EXCEPTION_RECORD& record) {
    if (platform::tryStep([&] { platform::writeToCrashLog(platform::describeFault(record)); })) return;
    char text[64];
    const int length = std::snprintf(text, sizeof text, "Exception 0x%08X at %p", record.ExceptionCode,
                                     record.ExceptionAddress);
    platform::writeToCrashLog({text, std::size_t(length)});
}

} // namespace

namespace platform {

struct FaultSearch {
    EXCEPTION_POINTERS* fault;
    const ucontext_t* translatable; // null: no exception may leave here

    // Handlers run as if the scopes inside them were gone: a fault of their own must not come back to them.
    struct Position {
        FaultScope* const innermost = t_innermost;
        ~Position() { t_innermost = innermost; }
    };

    static bool hasTranslator() {
        for (const FaultScope* scope = t_innermost; scope; scope = scope->m_outer)
            if (scope->m_throws) return true;
        return false;
    }

    // False when the program is to go on where it was.
    bool run() const {
        // Vectored handlers may repair a fault in the program's own code, as often as they like.
        std::optional<FatalFault> fatal;
        if (!translatable) fatal.emplace();
        VectoredHandler handlers[std::size(g_vectored)];
        std::unique_lock lock(g_vectoredLock);
        VectoredHandler* const end = std::copy_n(g_vectored, g_vectoredCount, handlers);
        lock.unlock();
        for (const VectoredHandler* handler = handlers; handler != end; ++handler) {
            LONG answer = EXCEPTION_CONTINUE_SEARCH;
            const auto ask = [&] { answer = handler->function(fault); };
            if (fatal)
                tryStep(ask);
            else
                ask();
            if (answer == EXCEPTION_CONTINUE_EXECUTION) return false;
        }
        if (!fatal && !hasTranslator()) fatal.emplace();
        const FaultFilter filter = g_filter;
        if (filter && fatal && t_fatalFaults == 1) tellReason(*fault->ExceptionRecord);
        const Position position;
        for (FaultScope* scope = t_innermost; scope; scope = scope->m_outer) {
            t_innermost = scope->m_outer;
            if (scope->m_throws && !translatable) continue;
            if (scope->m_throws) restoreFloatingPoint(*translatable);
            const bool isDue = !std::exchange(scope->m_told, !scope->m_throws);
            if (isDue && fatal)
                tryStep([&] { scope->m_function(scope->m_context, fault); });
            else if (isDue)
                scope->m_function(scope->m_context, fault);
        }
        if (t_step) {
            fatal.reset();
            siglongjmp(t_step->start, 1);
        }
        if (!filter) return true;
        if (!fatal) fatal.emplace();
        if (filter(fault) != EXCEPTION_EXECUTE_HANDLER) return true;
        if (isMainThread()) TerminateProcess(int(fault->ExceptionRecord->ExceptionCode));
        g_parkedFaults += t_fatalFaults;
        for (;;) pause();
    }
};

} // namespace platform

namespace {

// Where the system's own code was called that now ends the program.
void* callerOf(void* systemCode) {
    void* frames[64];
    void** const end = frames + platform::walkStack(frames, int(std::size(frames)));
    void** const caller = std::find_if(std::find(frames, end, systemCode), end, platform::isOwnCode);
    return caller == end ? systemCode : static_cast<char*>(*caller) - 1;
}

// A call to where no code is, as through a null pointer, counts as a fault of the call: the stack is followed
// from there. Put back before the thread goes on.
class CallToNowhere {
public:
    CallToNowhere(ucontext_t& thread, bool isFetch)
        : m_address(thread.uc_mcontext.gregs[REG_RIP]), m_stack(thread.uc_mcontext.gregs[REG_RSP]) {
        if (!isFetch) return;
        const greg_t next = *reinterpret_cast<const greg_t*>(m_stack);
        dl_find_object caller;
        if (_dl_find_object(reinterpret_cast<void*>(next), &caller)) return;
        m_registers = thread.uc_mcontext.gregs;
        m_registers[REG_RIP] = next - 1;
        m_registers[REG_RSP] = m_stack + greg_t(sizeof next);
    }
    void putBack() const {
        if (!m_registers) return;
        m_registers[REG_RIP] = m_address;
        m_registers[REG_RSP] = m_stack;
    }

private:
    greg_t m_address, m_stack;
    greg_t* m_registers = nullptr;
};

void onSignal(int signal, siginfo_t* info, void* context) {
    auto& thread = *static_cast<ucontext_t*>(context);
    restoreFloatingPoint(thread);
    platform::endWalkThatFaulted();
    const CallToNowhere call(thread, signal == SIGSEGV && thread.uc_mcontext.gregs[REG_ERR] & 0x10);
    void* const address = reinterpret_cast<void*>(thread.uc_mcontext.gregs[REG_RIP]);
    EXCEPTION_RECORD record{.ExceptionCode = codeOf(signal, *info, thread), .ExceptionAddress = address};
    if (signal == SIGSEGV || signal == SIGBUS) {
        const auto access = thread.uc_mcontext.gregs[REG_ERR];
        record.NumberParameters = 2;
        record.ExceptionInformation[0] = access & 0x10 ? 8 : access & 2 ? 1 : 0;
        // The processor does not tell an address that no memory can have.
        record.ExceptionInformation[1] =
            info->si_code == SI_KERNEL ? ~std::uintptr_t(0) : reinterpret_cast<std::uintptr_t>(info->si_addr);
    }
    if (signal == SIGABRT) record.ExceptionAddress = callerOf(address);
    EXCEPTION_POINTERS fault = {&record, &thread};
    const bool isFault = info->si_code > 0 && signal != SIGABRT;
    const bool isOver =
        platform::FaultSearch{&fault, isFault && platform::isOwnCode(address) ? &thread : nullptr}.run();
    call.putBack();
    if (!isOver) return;
    // Nobody took it: back to who handled the signal before. The faulting instruction runs again and meets
    // them.
    const auto index = std::find(std::begin(Signals), std::end(Signals), signal) - Signals;
    sigaction(signal, &g_before[index], nullptr);
    if (!isFault || signal == SIGTRAP) std::raise(signal);
}

[[noreturn]] void onTerminate() {
    const std::type_info* const type = abi::__cxa_current_exception_type();
    EXCEPTION_RECORD record{.ExceptionCode = type ? EXCEPTION_THROWN : EXCEPTION_ABORTED,
                            .ExceptionAddress = callerOf(__builtin_return_address(0))};
    record.NumberParameters = type != nullptr;
    record.ExceptionInformation[0] = reinterpret_cast<std::uintptr_t>(type);
    ucontext_t thread;
    getcontext(&thread);
    EXCEPTION_POINTERS fault = {&record, &thread};
    platform::FaultSearch{&fault, nullptr}.run();
    std::signal(SIGABRT, SIG_DFL); // it was reported already
    if (g_terminateBefore) g_terminateBefore();
    std::abort();
}

// A thread may still fail while the process is ending.
[[gnu::destructor]] void awaitLastFatalFaults() { platform::awaitFatalFaults(); }

void install() {
    static const bool installed = [] {
        struct sigaction action = {};
        action.sa_sigaction = onSignal;
        action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
        for (std::size_t i = 0; i < std::size(Signals); ++i) sigaction(Signals[i], &action, &g_before[i]);
        g_terminateBefore = std::set_terminate(onTerminate);
        return true;
    }();
    (void)installed;
    platform::prepareThreadForFaults();
}

// The crash sequence writes files and may let the user save the work, all of it on this stack: it is as large
// as a thread's own. Pages never touched cost nothing.
constexpr std::size_t SignalStackSize = std::size_t{8} << 20;
constinit thread_local stack_t t_signalStackBefore = {};

void dropSignalStack(void* memory) {
    if (sigaltstack(&t_signalStackBefore, nullptr) == 0) munmap(memory, SignalStackSize);
}

void unblock(std::span<const int> signals) {
    sigset_t set;
    sigemptyset(&set);
    for (const int signal : signals) sigaddset(&set, signal);
    pthread_sigmask(SIG_UNBLOCK, &set, nullptr);
}

constexpr std::intptr_t NoTimer = -1;
constinit std::atomic<std::intptr_t> g_timer = NoTimer; // of the time limit

// Its signal goes to the calling thread: another one may be taking those of the process with sigwait().
std::intptr_t startTimer(timespec time) {
    unblock(std::array{SIGALRM});
    sigevent event = {};
    event.sigev_notify = SIGEV_THREAD_ID;
    event.sigev_signo = SIGALRM;
    event.sigev_value.sival_ptr = &g_timer;
    event._sigev_un._tid = gettid();
    timer_t timer;
    if (timer_create(CLOCK_MONOTONIC, &event, &timer)) return NoTimer;
    const itimerspec expiry = {.it_interval = {1, 0}, .it_value = time};
    timer_settime(timer, 0, &expiry, nullptr);
    return reinterpret_cast<std::intptr_t>(timer);
}

// Returns what was left of the time.
timespec stopTimer(std::intptr_t timer) {
    itimerspec left = {};
    if (timer == NoTimer) return left.it_value;
    timer_gettime(reinterpret_cast<timer_t>(timer), &left);
    timer_delete(reinterpret_cast<timer_t>(timer));
    return left.it_value;
}

void onTimeUp(int, siginfo_t* info, void*) {
    if (info->si_value.sival_ptr != &g_timer) return; // the program's own alarm, which must not end a dump
    static constinit std::atomic<bool> isEnding = false;
    const int exitCode = g_lateExitCode.load()();
    if (isEnding.exchange(true)) _exit(exitStatus(exitCode)); // the end hangs as well
    TerminateProcess(exitCode);
}

} // namespace

#if !defined __SANITIZE_ADDRESS__ && !defined __SANITIZE_THREAD__ // these replace them themselves
namespace {

using MaskFunction = int(int, const sigset_t*, sigset_t*);
constinit NextFunction<MaskFunction> g_maskThread("pthread_sigmask"), g_maskProcess("sigprocmask");
[[gnu::constructor]] void findMaskFunctions() {
    g_maskThread.find();
    g_maskProcess.find();
}

int maskAllButFaults(NextFunction<MaskFunction>& mask, int how, const sigset_t* set, sigset_t* before) {
    if (!set || how == SIG_UNBLOCK) return mask(how, set, before);
    sigset_t others = *set;
    for (const int signal : Signals) sigdelset(&others, signal);
    return mask(how, &others, before);
}

} // namespace

// In place of the C library's own, for programs linked with this library. A fault whose signal is blocked
// ends the process at once, and many a library blocks all signals on its threads.
int pthread_sigmask(int how, const sigset_t* set, sigset_t* before) noexcept {
    return maskAllButFaults(g_maskThread, how, set, before);
}
int sigprocmask(int how, const sigset_t* set, sigset_t* before) noexcept {
    return maskAllButFaults(g_maskProcess, how, set, before);
}
#endif

void* AddVectoredExceptionHandler(ULONG first, FaultFilter handler) {
    static std::uintptr_t s_last = 0;
    install();
    const std::lock_guard lock(g_vectoredLock);
    if (g_vectoredCount == std::size(g_vectored)) return nullptr;
    VectoredHandler* const end = g_vectored + g_vectoredCount++;
    VectoredHandler* const place = first ? g_vectored : end;
    std::move_backward(place, end, end + 1);
    *place = {reinterpret_cast<void*>(++s_last), handler};
    return place->registration;
}

ULONG RemoveVectoredExceptionHandler(void* registration) {
    const std::lock_guard lock(g_vectoredLock);
    VectoredHandler* const end = g_vectored + g_vectoredCount;
    VectoredHandler* const found = std::find_if(g_vectored, end, [&](const VectoredHandler& handler) {
        return handler.registration == registration;
    });
    if (found == end) return false;
    std::move(found + 1, end, found);
    --g_vectoredCount;
    return true;
}

FaultFilter SetUnhandledExceptionFilter(FaultFilter filter) {
    if (g_filterLocked) return nullptr;
    if (filter) install();
    return g_filter.exchange(filter);
}

PureCallHandler _set_purecall_handler(PureCallHandler handler) { return g_pureCall.exchange(handler); }

InvalidParameterHandler _set_invalid_parameter_handler(InvalidParameterHandler handler) {
    return g_invalidParameter.exchange(handler);
}

// In place of the C++ runtime's own, for programs linked with this library.
void abi::__cxa_pure_virtual() {
    if (const PureCallHandler handler = g_pureCall) handler();
    std::abort();
}

void ExitProcess(int exitCode) {
    if (isMainThread()) std::exit(exitStatus(exitCode));
    std::fflush(nullptr);
    TerminateProcess(exitCode);
}

void TerminateProcess(int exitCode) { _exit(exitStatus(exitCode)); }

UINT SetErrorMode(UINT mode) {
    static constinit std::atomic<UINT> current = 0;
    return current.exchange(mode);
}

namespace platform {

constinit BreakFunction debugBreak = [] { std::raise(SIGTRAP); };

void lockUnhandledExceptionFilter(bool locked) { g_filterLocked = locked; }

FaultScope::FaultScope(Function function, void* context, bool throws)
    : m_outer(t_innermost), m_function(function), m_context(context),
      m_exceptions(std::uncaught_exceptions()), m_throws(throws) {
    install();
    t_innermost = this;
}

FaultScope::~FaultScope() {
    t_innermost = m_outer;
    if (m_throws || m_told || std::uncaught_exceptions() <= m_exceptions) return;
    EXCEPTION_RECORD record{.ExceptionCode = EXCEPTION_THROWN,
                            .ExceptionAddress = __builtin_return_address(0)};
    ucontext_t thread;
    getcontext(&thread);
    EXCEPTION_POINTERS fault = {&record, &thread};
    m_function(m_context, &fault);
}

FaultScope* exchangeFaultScopes(FaultScope* innermost) { return std::exchange(t_innermost, innermost); }

bool tryStep(void (*step)(void*), void* context) {
    Step here{.outer = t_step};
    const bool isFirstRun = !sigsetjmp(here.start, 0);
    bool isDone = false;
    if (isFirstRun) {
        t_step = &here;
        try {
            step(context);
            isDone = true;
        } catch (...) { // what was thrown may lie in the damaged heap
        }
    }
    t_step = here.outer;
    t_innermost = here.innermostScope;
    return isDone;
}

void prepareThreadForFaults() {
    static const ThreadKey s_signalStack(dropSignalStack);
    if (s_signalStack.get()) return;
    unblock(Signals);
    t_stackTop = reinterpret_cast<std::uintptr_t>(__builtin_frame_address(0));
    void* const memory = mmap(nullptr, SignalStackSize, PROT_READ | PROT_WRITE,
                              MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (memory == MAP_FAILED) return;
    const stack_t stack = {.ss_sp = memory, .ss_flags = 0, .ss_size = SignalStackSize};
    sigaltstack(&stack, &t_signalStackBefore);
    s_signalStack.set(memory);
}

void endProcessWithin(UINT seconds, int (*exitCode)()) {
    static constinit std::atomic<bool> isRunning = false;
    static struct sigaction before;
    const timespec left = stopTimer(g_timer.exchange(NoTimer));
    if (seconds == 0) {
        if (isRunning.exchange(false)) sigaction(SIGALRM, &before, nullptr);
        return;
    }
    g_lateExitCode = exitCode;
    struct sigaction action = {};
    action.sa_sigaction = onTimeUp;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    if (!isRunning.exchange(true)) sigaction(SIGALRM, &action, &before);
    const bool isLimited = left.tv_sec || left.tv_nsec;
    stopTimer(g_timer.exchange(startTimer(isLimited ? left : timespec{.tv_sec = seconds, .tv_nsec = 0})));
}

void setFaultTimeLimit(FaultTimeLimit limit) { g_timeLimit = limit; }
bool isHandlingFatalFault() { return t_fatalFaults > 0; }

void awaitFatalFaults() {
    while (g_fatalFaults - g_parkedFaults > t_fatalFaults) usleep(10'000);
}

void reportInvalidParameter(const TCHAR* expression, const TCHAR* function, const TCHAR* file, UINT line) {
    if (const InvalidParameterHandler handler = g_invalidParameter)
        handler(expression, function, file, line, 0);
}

} // namespace platform
