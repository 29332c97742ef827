// Messages between threads. Each thread has a queue; a window is an address in the queue of the thread that
// made it, with a procedure that handles what arrives. The host makes its main window here, and so do tests.
#pragma once

#include "Platform/Base/Types.h"

using WPARAM = std::uintptr_t;
using LPARAM = std::intptr_t;
using LRESULT = std::intptr_t;
using WNDPROC = LRESULT (*)(HWND, UINT message, WPARAM, LPARAM);

struct MSG {
    HWND hwnd;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
};

enum : UINT { WM_QUIT = 0x12, WM_USER = 0x400 };
enum : UINT { PM_NOREMOVE = 0, PM_REMOVE = 1 };
// What may wake a wait.
enum : DWORD { QS_POSTMESSAGE = 0x08, QS_SENDMESSAGE = 0x40 };

// The same number, from 0xC000 up, for the same name in any letter case.
UINT RegisterWindowMessageW(const TCHAR* name);

BOOL PostMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
// Runs the procedure on the window's thread as soon as that thread checks its queue, and returns its result.
LRESULT SendMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
// Both deliver sent messages first. Messages outside first to last stay in the queue (0 and 0: all).
BOOL PeekMessageW(MSG* message, HWND window, UINT first, UINT last, UINT remove);
BOOL GetMessageW(MSG* message, HWND window, UINT first, UINT last); // false for WM_QUIT
LRESULT DispatchMessageW(const MSG* message);
void PostQuitMessage(int exitCode);

namespace platform {

HWND createWindow(WNDPROC procedure);
// Messages that still wait for the window are dropped.
BOOL destroyWindow(HWND window);
int liveWindowCount();

} // namespace platform
