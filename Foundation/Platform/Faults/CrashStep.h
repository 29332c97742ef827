// The handling of a crash goes in steps, for what one of them meets may be damaged. A fault that nobody takes
// within the step, a call of abort() or an exception ends the step and not the process:
//
//     platform::tryStep([&] { writeDump(); });
//     platform::tryStep([&] { saveModel(); }); // whatever became of the dump
#pragma once

namespace platform {

// Returns whether the step came to its end. The locks of one that did not stay locked, and after a fault its
// objects are not destroyed.
bool tryStep(void (*step)(void* context), void* context);

template <class Step> bool tryStep(const Step& step) {
    return tryStep([](void* context) { (*static_cast<const Step*>(context))(); }, const_cast<Step*>(&step));
}

} // namespace platform
