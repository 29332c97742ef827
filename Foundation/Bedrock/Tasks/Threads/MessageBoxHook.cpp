/*
 * Keeps the application's message box function in one atomic pointer and falls back to an answer
 * worked out from the flags alone.
 */
#include "Bedrock/Tasks/Threads/MessageBoxHook.h"

#include "Platform/Faults/Debugger.h"

#include <atomic>

namespace {

constinit std::atomic<DisplayMessageBox> g_displayMessageBox = nullptr;

unsigned answerDefaultButton(const TCHAR*, unsigned type, unsigned) {
    return unsigned(platform::defaultButton(type));
}

} // namespace

void setUIIFunInst_displayMessageBox(DisplayMessageBox function) { g_displayMessageBox = function; }

DisplayMessageBox getUIIFunInst_displayMessageBox(bool useDefault) {
    // Read once, so that the test and the result agree even if another thread installs a function
    // in between.
    const DisplayMessageBox installed = g_displayMessageBox;
    return installed && !useDefault ? installed : answerDefaultButton;
}
