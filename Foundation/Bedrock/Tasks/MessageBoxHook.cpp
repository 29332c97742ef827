/*
 * Keeps one replaceable function that answers message boxes and hands it to callers, or a built-in
 * one that shows nothing and returns the default button's answer.
 */
#include "Bedrock/Tasks/MessageBoxHook.h"

#include <atomic>

namespace {

constinit std::atomic<DisplayMessageBox> g_displayMessageBox = nullptr;

unsigned answerDefaultButton(const TCHAR*, unsigned type, unsigned) {
    // By type: no flag, the second button the default, the third.
    static constexpr unsigned char answers[][3] = {{1, 1, 1}, {1, 2, 1}, {3, 4, 5}, {6, 7, 2},
                                                   {6, 7, 6}, {4, 2, 4}, {6, 7, 6}};
    const unsigned buttons = type & 0xF;
    if (buttons >= std::size(answers)) return 1;
    const bool second = type & 0x100;
    const bool third = type & 0x200;
    // With both flags set, only rows 2 and 3 use the third column: type 0x303 gives 2, while 0x304
    // takes the second and gives 7.
    if (second && third) return answers[buttons][buttons == 2 || buttons == 3 ? 2 : 1];
    return answers[buttons][third ? 2 : second];
}

} // namespace

void setUIIFunInst_displayMessageBox(DisplayMessageBox function) { g_displayMessageBox = function; }

DisplayMessageBox getUIIFunInst_displayMessageBox(bool useDefault) {
    const DisplayMessageBox installed = g_displayMessageBox;
    return installed && !useDefault ? installed : answerDefaultButton;
}
