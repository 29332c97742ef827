// Fibers: work with a stack of its own, between which one thread passes control by hand. Each has its own
// exceptions in flight and its own fault scopes. A fiber never leaves the thread that first ran it.
#pragma once

#include <memory>

namespace platform {
struct Fiber;
struct FiberDeleter {
    void operator()(Fiber* fiber) const; // frees the stack; what still lies on it is not destroyed
};
using OwnedFiber = std::unique_ptr<Fiber, FiberDeleter>;
} // namespace platform

// It runs at the first switch to the fiber. At its end it switches to another one for good.
using FiberEntry = void (*)(void* argument);

// Null, with the last error set, when there is no memory for a stack as large as a thread's.
platform::OwnedFiber CreateFiber(FiberEntry entry, void* argument);
// Returns the running fiber. Every thread is a fiber too, without conversion.
platform::Fiber* GetCurrentFiber();
void SwitchToFiber(platform::Fiber* fiber);
