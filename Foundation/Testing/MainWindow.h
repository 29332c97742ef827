// Gives a test the application's main window, which runs what other threads post to the main thread.
#pragma once

#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Platform/Threads/Messages.h"

inline void makeMainWindow() {
    getMainThreadInfo().setMainWnd(platform::createWindow([](HWND, UINT, WPARAM, LPARAM functor) -> LRESULT {
        getMainThreadInfo().receiveFunctorFromMainWindow(QueuedDeferralStatus::Delivered, functor);
        return 0;
    }));
}
