/*
 * Hands debugger text and message boxes to functions the host installs, and does without them
 * otherwise. A message box without a function becomes a line of debugger output, so it passes
 * through that hook too, and then takes its answer from the table in defaultButton(). Both hooks
 * are atomic.
 */
#include "Platform/Faults/Debugger.h"

#include "Platform/Base/Text.h"
#include "Platform/Base/Utf8.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>

namespace {

constinit std::atomic<platform::DebugOutput> g_debugOutput = nullptr;
constinit std::atomic<platform::MessageBoxFunction> g_messageBox = nullptr;

} // namespace

void OutputDebugStringW(const TCHAR* text) {
    // Loaded once: the hook may be exchanged for null between the test and the call.
    if (const platform::DebugOutput function = g_debugOutput) return function(text);
    if (std::getenv("PLATFORM_DEBUG")) std::fputs(platform::utf8(text).c_str(), stderr);
}

int MessageBoxW(HWND, const TCHAR* text, const TCHAR* caption, UINT type) {
    if (const platform::MessageBoxFunction function = g_messageBox) return function(text, caption, type);
    const CString title = caption;
    OutputDebugStringW((title.IsEmpty() ? title : title + u": ") + text + u"\n");
    return platform::defaultButton(type);
}

int AfxMessageBox(const TCHAR* text, UINT type, UINT) { return MessageBoxW(nullptr, text, nullptr, type); }

namespace platform {

DebugOutput setDebugOutput(DebugOutput function) { return g_debugOutput.exchange(function); }
MessageBoxFunction setMessageBox(MessageBoxFunction function) { return g_messageBox.exchange(function); }

int defaultButton(UINT type) {
    // By type: no flag, the second button the default, the third.
    static constexpr unsigned char answers[][3] = {{1, 1, 1}, {1, 2, 1}, {3, 4, 5}, {6, 7, 2},
                                                   {6, 7, 6}, {4, 2, 4}, {6, 7, 6}};
    const UINT buttons = type & 0xF;
    if (buttons >= std::size(answers)) return 1;
    const bool second = type & MB_DEFBUTTON2;
    const bool third = type & MB_DEFBUTTON3;
    // With both flags, types 2 and 3 take the third column, the others the second: 0x302 gives 5,
    // 0x304 gives 7.
    if (second && third) return answers[buttons][buttons == 2 || buttons == 3 ? 2 : 1];
    return answers[buttons][third ? 2 : second];
}

} // namespace platform
