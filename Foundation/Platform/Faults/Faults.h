// What happens when the program fails: faults of the processor, aborts and exceptions that nobody catches.
// All of them reach, in this order, the vectored handlers, the fault scopes of the thread (the one begun last
// first), and the filter for what nobody handled.
#pragma once

#include "Platform/Base/Types.h"

struct ucontext_t;
using CONTEXT = ucontext_t;

enum : DWORD {
#define FAULT(name, code, isFloatingPoint) name = code,
#include "Platform/Faults/FaultCodes.def"
#undef FAULT
    EXCEPTION_ABORTED = 0x40000015, // abort() was called
    EXCEPTION_THROWN =
        0xE06D7363, // a thrown object; the first information, when there is one, is its std::type_info
};

struct EXCEPTION_RECORD {
    DWORD ExceptionCode = 0;
    DWORD ExceptionFlags = 0;
    EXCEPTION_RECORD* ExceptionRecord = nullptr;
    void* ExceptionAddress = nullptr; // of the instruction
    DWORD NumberParameters = 0;
    std::uintptr_t ExceptionInformation[15] =
        {}; // for an access violation: 0 read, 1 write, 8 execute; the address
};

struct EXCEPTION_POINTERS {
    EXCEPTION_RECORD* ExceptionRecord;
    CONTEXT* ContextRecord;
};

enum : LONG {
    EXCEPTION_CONTINUE_EXECUTION = -1,
    EXCEPTION_CONTINUE_SEARCH = 0,
    EXCEPTION_EXECUTE_HANDLER = 1
};
using FaultFilter = LONG (*)(EXCEPTION_POINTERS*);

void* AddVectoredExceptionHandler(ULONG first, FaultFilter handler);
ULONG RemoveVectoredExceptionHandler(void* registration);

// The filter runs on the faulting thread, before its stack is unwound and after the fault was described in
// the crash log (CrashLog.h). If it returns EXCEPTION_EXECUTE_HANDLER, the process ends if this is the main
// thread; any other thread is parked for good, so that the main thread can finish what the filter passed to
// it. Otherwise the process dies as it would without a filter. Returns the previous filter.
FaultFilter SetUnhandledExceptionFilter(FaultFilter filter);

// Called when a pure virtual function is, and when a checked function is given what it cannot work with.
using PureCallHandler = void (*)();
using InvalidParameterHandler = void (*)(const TCHAR* expression, const TCHAR* function, const TCHAR* file,
                                         UINT line, std::uintptr_t reserved);
PureCallHandler _set_purecall_handler(PureCallHandler handler);
InvalidParameterHandler _set_invalid_parameter_handler(InvalidParameterHandler handler);

// Ends the process in order on the main thread; on another one, which must not run destructors beside the
// others, at once.
[[noreturn]] void ExitProcess(int exitCode);
[[noreturn]] void TerminateProcess(int exitCode);
enum : UINT { SEM_NOGPFAULTERRORBOX = 2 };
UINT SetErrorMode(UINT mode); // remembered only; returns the mode before

namespace platform {

// While locked, SetUnhandledExceptionFilter installs nothing and returns null.
void lockUnhandledExceptionFilter(bool locked);

// Calls its function for every fault and every thrown object that leaves the scope, and lets them continue.
// For an uncaught exception it is called before the stack is unwound.
class FaultScope {
public:
    using Function = void (*)(void* context, EXCEPTION_POINTERS*);
    explicit FaultScope(Function function, void* context = nullptr) : FaultScope(function, context, false) {}
    FaultScope(const FaultScope&) = delete;
    FaultScope& operator=(const FaultScope&) = delete;
    ~FaultScope();

protected:
    FaultScope(Function function, void* context, bool throws);

private:
    friend struct FaultSearch;
    FaultScope* m_outer;
    Function m_function;
    void* m_context;
    int m_exceptions;
    bool m_throws;
    bool m_told = false;
};

// Turns faults into exceptions: its function throws. It is called only for faults in code that can let an
// exception out of any instruction, which is code that was linked with this library.
class FaultTranslator : public FaultScope {
public:
    explicit FaultTranslator(Function function) : FaultScope(function, nullptr, true) {}
};

// For switching stacks: replaces the calling thread's fault scopes and returns the previous ones.
FaultScope* exchangeFaultScopes(FaultScope* innermost);

// Gives the calling thread a stack to handle the overflow of its own on, and unblocks the signals of faults.
// Called at the start of every thread; in the sanitizer builds only for threads that use Threads.h.
void prepareThreadForFaults();

// Starts a watchdog that ends the process after `seconds`, since a crash may have hit while a lock was held.
// `exitCode` is called at that moment. A limit that runs already is not extended, but it moves to the calling
// thread, which must live on. 0 seconds cancels it.
void endProcessWithin(UINT seconds, int (*exitCode)());

// A fault that no translator takes is handled on the crash heap and under a time limit. The function switches
// that limit on when the first such fault begins, and off should the program survive it. It must not
// allocate. Null stands for a watchdog of 20 seconds.
using FaultTimeLimit = void (*)(bool on);
void setFaultTimeLimit(FaultTimeLimit limit);

// Whether the calling thread is handling such a fault, or an exception that nobody catches.
bool isHandlingFatalFault();

// For a thread that ends the process: waits while another one handles such a fault, which ends the process
// with an exit code of its own, or goes on.
void awaitFatalFaults();

// Called by DebugBreak(); a test may put its own in place.
using BreakFunction = void (*)();
extern BreakFunction debugBreak;

void reportInvalidParameter(const TCHAR* expression, const TCHAR* function, const TCHAR* file, UINT line);

} // namespace platform

inline void DebugBreak() { platform::debugBreak(); }
