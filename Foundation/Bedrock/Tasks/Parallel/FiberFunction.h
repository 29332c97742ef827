// A function that pauses in the middle and is resumed by its caller, both on one thread. A derived class does
// the work in `run`:
//
//     class Reader final : public FiberFunction {
//         void run() override {
//             while (readLine()) yield();
//         }
//     };
//     for (Reader reader; !reader.done();) reader.advance();
#pragma once

#include "Platform/Threads/Fibers.h"

class FiberFunction {
public:
    FiberFunction();
    FiberFunction(const FiberFunction&) = delete;
    FiberFunction& operator=(const FiberFunction&) = delete;
    virtual ~FiberFunction(); // of an unfinished one, what lies on its stack is not destroyed

    // Runs until the function yields or ends. Only where the object was made, not from its own `run`.
    void advance();
    bool done() const { return m_isDone; }
    bool failed() const { return m_hasFailed; } // it ended by an exception

protected:
    virtual void run() = 0;
    void yield() { SwitchToFiber(m_caller); }

private:
    void runToEnd();

    platform::Fiber* const m_caller = GetCurrentFiber();
    platform::OwnedFiber m_fiber;
    bool m_isDone = false;
    bool m_hasFailed = false;
};
