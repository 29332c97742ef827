/*
 * Gives a function a stack of its own, so that it can stop halfway. advance() switches to that
 * fiber, and yield() or the end of run() switches back to the fiber that made the object.
 */
#include "Bedrock/Tasks/Parallel/FiberFunction.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/Base/IgnoreFailure.h"
#include "Platform/Base/Types.h"

FiberFunction::FiberFunction()
    : m_fiber(CreateFiber([](void* function) { static_cast<FiberFunction*>(function)->runToEnd(); }, this)) {
    if (!m_fiber) dbgCrash("There is no memory for a fiber (error %d)\n", GetLastError());
}

FiberFunction::~FiberFunction() {
    if (!m_fiber || GetCurrentFiber() != m_fiber.get()) return;
    [[maybe_unused]] platform::Fiber* const running = m_fiber.release(); // its stack is in use
    ignoreFailure([&] { dbgCrash("A fiber function was destroyed from within\n"); });
}

void FiberFunction::runToEnd() {
    m_hasFailed = !ignoreFailure([this] { run(); });
    m_isDone = true;
    // Must be the last step: a fiber whose function returns ends its thread.
    SwitchToFiber(m_caller);
}

void FiberFunction::advance() {
    if (m_isDone) return;
    if (!m_fiber || GetCurrentFiber() != m_caller) return dbgAssertionFailed();
    SwitchToFiber(m_fiber.get());
    // Freed here, on the caller's stack, since the fiber could not free its own while running on
    // it.
    if (m_isDone) m_fiber.reset();
}
