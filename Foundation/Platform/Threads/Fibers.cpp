#undef _FORTIFY_SOURCE // its check of longjmp takes another stack for an error
#include "Platform/Threads/Fibers.h"

#include "Platform/Base/Types.h"
#include "Platform/Faults/Faults.h"
#include "Platform/Threads/ThreadKey.h"

#include <cstring>
#include <cxxabi.h>
#include <exception>
#include <pthread.h>
#include <setjmp.h>
#include <sys/mman.h>
#include <ucontext.h>
#include <xmmintrin.h>

#if defined(__SANITIZE_ADDRESS__)
#include <sanitizer/asan_interface.h>
#include <sanitizer/common_interface_defs.h>
#elif defined(__SANITIZE_THREAD__)
#include <sanitizer/tsan_interface.h>
#endif

namespace {

// What the C++ runtime keeps for each thread: the exceptions being handled, and how many are in flight.
struct ExceptionState {
    void* caught = nullptr;
    unsigned uncaught = 0;

    static ExceptionState exchange(const ExceptionState& next) {
        void* const globals = abi::__cxa_get_globals();
        ExceptionState former;
        std::memcpy(&former, globals, sizeof former);
        std::memcpy(globals, &next, sizeof next);
        return former;
    }
};

// Tells the sanitizers which stack is in use.
class StackNotice {
public:
#if defined(__SANITIZE_ADDRESS__)
    void setStack(void* memory, std::size_t size) {
        m_memory = memory;
        m_size = size;
    }
    void leaveFor(const StackNotice& next) {
        __sanitizer_start_switch_fiber(&m_fakeStack, next.m_memory, next.m_size);
    }
    // The bounds of a thread's own stack are learned when it is left.
    void arriveFrom(StackNotice& former) {
        __sanitizer_finish_switch_fiber(m_fakeStack, &former.m_memory, &former.m_size);
    }
    void dropStack() {
        if (m_fakeStack) freeFakeStack();
        ASAN_UNPOISON_MEMORY_REGION(m_memory, m_size);
    }

private:
    // The sanitizer frees the one of a fiber that is left for good: it is made to believe that for a moment.
    __attribute__((no_sanitize("address"))) void freeFakeStack() {
        void* current;
        const void* memory;
        std::size_t size;
        __sanitizer_start_switch_fiber(&current, m_memory, m_size);
        __sanitizer_finish_switch_fiber(m_fakeStack, &memory, &size);
        __sanitizer_start_switch_fiber(nullptr, memory, size);
        __sanitizer_finish_switch_fiber(current, nullptr, nullptr);
    }

    void* m_fakeStack = nullptr;
    const void* m_memory = nullptr;
    std::size_t m_size = 0;
#elif defined(__SANITIZE_THREAD__)
    void setStack(void*, std::size_t) { m_fiber = __tsan_create_fiber(0); }
    void dropStack() { __tsan_destroy_fiber(m_fiber); }
    void leaveFor(const StackNotice& next) {
        m_fiber = __tsan_get_current_fiber();
        __tsan_switch_to_fiber(next.m_fiber, 0);
    }
    void arriveFrom(StackNotice&) {}

private:
    void* m_fiber = nullptr;
#else
    void setStack(void*, std::size_t) {}
    void dropStack() {}
    void leaveFor(const StackNotice&) {}
    void arriveFrom(StackNotice&) {}
#endif
};

std::size_t threadStackSize() {
    pthread_attr_t attributes;
    std::size_t size = 0;
    if (pthread_getattr_default_np(&attributes)) return 0;
    pthread_attr_getstacksize(&attributes, &size);
    pthread_attr_destroy(&attributes);
    return size;
}

} // namespace

struct platform::Fiber {
    ucontext_t start; // until it is begun
    jmp_buf position; // from then on
    bool isBegun = true;
    unsigned floatControl = _mm_getcsr();
    ExceptionState exceptions;
    FaultScope* faultScopes = nullptr;
    Fiber* former = nullptr; // ran before this one
    StackNotice notice;
    FiberEntry entry = nullptr;
    void* argument = nullptr;
};

namespace {

constinit thread_local platform::Fiber* t_current = nullptr;

// Comes first on a new stack, and next on one that was switched back to.
void arrive() { t_current->notice.arriveFrom(t_current->former->notice); }

void enterFiber() {
    arrive();
    t_current->entry(t_current->argument);
    std::terminate(); // there is nothing to return to
}

} // namespace

void platform::FiberDeleter::operator()(Fiber* fiber) const {
    const stack_t stack = fiber->start.uc_stack;
    fiber->notice.dropStack();
    delete fiber;
    munmap(stack.ss_sp, stack.ss_size);
}

platform::OwnedFiber CreateFiber(FiberEntry entry, void* argument) {
    constexpr std::size_t guard = 4096; // a stack that overflows meets it
    const std::size_t size = threadStackSize() + guard;
    void* const stack = mmap(nullptr, size, PROT_READ | PROT_WRITE,
                             MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE | MAP_STACK, -1, 0);
    if (stack == MAP_FAILED) {
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return nullptr;
    }
    mprotect(stack, guard, PROT_NONE);
    platform::OwnedFiber fiber(new platform::Fiber);
    fiber->isBegun = false;
    fiber->entry = entry;
    fiber->argument = argument;
    fiber->notice.setStack(stack, size);
    getcontext(&fiber->start);
    fiber->start.uc_stack = {.ss_sp = stack, .ss_flags = 0, .ss_size = size};
    fiber->start.uc_link = nullptr;
    makecontext(&fiber->start, enterFiber, 0);
    return fiber;
}

platform::Fiber* GetCurrentFiber() {
    static const platform::ThreadKey s_ofThread([](void* fiber) {
        t_current = nullptr;
        delete static_cast<platform::Fiber*>(fiber);
    });
    if (!t_current) {
        t_current = new platform::Fiber;
        s_ofThread.set(t_current);
    }
    return t_current;
}

void SwitchToFiber(platform::Fiber* fiber) {
    platform::Fiber* const from = GetCurrentFiber();
    if (fiber == from) return;
    from->exceptions = ExceptionState::exchange(fiber->exceptions);
    from->faultScopes = platform::exchangeFaultScopes(fiber->faultScopes);
    from->floatControl = _mm_getcsr();
    _mm_setcsr(fiber->floatControl);
    fiber->former = from;
    t_current = fiber;
    from->notice.leaveFor(fiber->notice);
    if (!_setjmp(from->position)) {
        // A jump spares the system calls with which a context brings its signal mask.
        if (fiber->isBegun) _longjmp(fiber->position, 1);
        fiber->isBegun = true;
        setcontext(&fiber->start);
    }
    arrive();
}
