/*
 * Tests posting, quitting, sending across threads and the numbers of registered names. The window
 * belongs to the test's own thread, which receives, while a second thread posts or sends.
 */
#include "Platform/Threads/Messages.h"

#include "Platform/Threads/Tests/BeginThread.h"

#include <gtest/gtest.h>

namespace {

constexpr DWORD Soon = 20; // for waits that must not end
// An upper bound, in milliseconds, for waits that should end.
constexpr DWORD Limit = 30'000;

struct Received {
    UINT message;
    WPARAM wParam;
};
std::vector<Received> g_received;

// The doubled wParam shows that the answer came from here: 21 becomes 42.
LRESULT record(HWND, UINT message, WPARAM wParam, LPARAM) {
    g_received.push_back({message, wParam});
    return LRESULT(wParam) * 2;
}

} // namespace

TEST(Messages, PostedOnesAreDispatchedInOrderUntilTheQueueQuits) {
    const HWND window = platform::createWindow(record);
    // Asked for before anything is posted, yet both messages must come out ahead of WM_QUIT.
    PostQuitMessage(3);
    const auto poster = beginThread(
        [&] { return UINT(PostMessageW(window, WM_USER, 1, 0) + PostMessageW(window, WM_USER + 1, 2, 0)); });
    EXPECT_EQ(WaitForSingleObject(poster.get(), Limit), WAIT_OBJECT_0);
    MSG message;
    while (GetMessageW(&message, nullptr, 0, 0)) DispatchMessageW(&message);
    ASSERT_EQ(g_received.size(), 2u);
    EXPECT_EQ(g_received[0].wParam, 1u);
    EXPECT_EQ(g_received[1].wParam, 2u);
    EXPECT_EQ(message.wParam, 3u);
    platform::destroyWindow(window);
    EXPECT_FALSE(PostMessageW(window, WM_USER, 0, 0));
}

TEST(Messages, ASentOneWakesTheWaitOfItsMaskAndIsAnswered) {
    const HWND window = platform::createWindow(record);
    CEvent event;
    const HANDLE objects[] = {event};
    PostMessageW(window, WM_USER, 0, 0);
    // The posted message is waiting, but the mask admits only sent ones.
    EXPECT_EQ(MsgWaitForMultipleObjects(1, objects, false, Soon, QS_SENDMESSAGE), WAIT_TIMEOUT);
    const auto sender = beginThread([&] { return UINT(SendMessageW(window, WM_USER, 21, 0)); });
    // 1 is the index after the only handle and stands for the queue.
    EXPECT_EQ(MsgWaitForMultipleObjects(1, objects, false, Limit, QS_SENDMESSAGE), 1u);
    MSG message;
    // Delivers the sent message before it looks at the posted one, and so lets the sender go on.
    PeekMessageW(&message, nullptr, 0, 0, PM_NOREMOVE);
    WaitForSingleObject(sender.get(), Limit);
    DWORD answer = 0;
    GetExitCodeThread(sender.get(), &answer);
    EXPECT_EQ(answer, 42u);
    platform::destroyWindow(window);
}

TEST(Messages, ANameHasOneNumber) {
    const UINT number = RegisterWindowMessageW(u"Queued_Function");
    EXPECT_GE(number, 0xC000u);
    EXPECT_EQ(RegisterWindowMessageW(u"QUEUED_function"), number);
    EXPECT_NE(RegisterWindowMessageW(u"Queued"), number);
}
