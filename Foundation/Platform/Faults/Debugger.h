// Debugger output and message boxes. The library opens no windows: the host, or a test, installs its own
// functions.
#pragma once

#include "Platform/Base/Types.h"

enum : UINT {
    MB_OK = 0,
    MB_OKCANCEL = 1,
    MB_ABORTRETRYIGNORE = 2,
    MB_YESNOCANCEL = 3,
    MB_YESNO = 4,
    MB_RETRYCANCEL = 5,
    MB_CANCELTRYCONTINUE = 6,
    MB_ICONERROR = 0x10,
    MB_DEFBUTTON2 = 0x100,
    MB_DEFBUTTON3 = 0x200,
    MB_TASKMODAL = 0x2000,
    MB_SETFOREGROUND = 0x10000,
};

void OutputDebugStringW(const TCHAR* text);

// Returns the number of the button pressed: 1 OK, 2 Cancel, 3 Abort, 4 Retry, 5 Ignore, 6 Yes, 7 No.
int MessageBoxW(HWND owner, const TCHAR* text, const TCHAR* caption, UINT type);
int AfxMessageBox(const TCHAR* text, UINT type = MB_OK, UINT help = 0);

namespace platform {

// Without a function the text is lost, or goes to stderr when the environment has PLATFORM_DEBUG.
using DebugOutput = void (*)(const TCHAR* text);
DebugOutput setDebugOutput(DebugOutput function);

// Without a function the text goes to the debugger and the default button is returned.
using MessageBoxFunction = int (*)(const TCHAR* text, const TCHAR* caption, UINT type);
MessageBoxFunction setMessageBox(MessageBoxFunction function);
int defaultButton(UINT type);

} // namespace platform
