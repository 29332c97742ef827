/*
 * Keeps one queue of posted and sent messages for each thread that needs one, and the list of live
 * windows, all under the lock of the waitable objects. A posted message is copied into the queue
 * of the window's thread. A sent one stays on the sender's stack: only its address is queued, and
 * the sender waits for an event until the receiver has stored the result. Sent messages are
 * delivered when a thread looks into its queue, and also while it waits for an answer of its own.
 * Window procedures run with the lock released, so they may call these functions again.
 */
#include "Platform/Threads/Messages.h"

#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Base/Text.h"
#include "Platform/Threads/ThreadKey.h"
#include "Platform/Threads/Threads.h"
#include "Platform/Threads/Waitable.h"

#include <algorithm>
#include <deque>

namespace {

struct SentMessage {
    MSG message;
    LRESULT result = 0;
    CEvent answered{};
};

// Guarded, with the windows, by the lock of the waitable objects.
class Queue final : public platform::Waitable {
public:
    // A message outside the mask leaves the wait asleep: 0x08 has come, the mask is 0x40, and
    // their common bits are 0.
    bool isSignalled() const override { return m_unseen & m_wakeMask; }
    // Kinds outside the mask stay unseen for a later wait: 0x48 with mask 0x40 leaves 0x08.
    void consume() override { m_unseen &= ~m_wakeMask; }

    void arrived(DWORD kind) {
        m_unseen |= kind;
        handOver();
    }
    // Messages that a look left in the queue no longer end a wait. Otherwise GetMessageW would
    // spin on a message outside its filter.
    void seen() { m_unseen = 0; }
    void wakeFor(DWORD mask) { m_wakeMask = mask; }

    std::deque<MSG> posted;
    std::deque<SentMessage*> sent;
    bool quitting = false;
    int exitCode = 0;

private:
    DWORD m_unseen = 0; // kinds of messages that came since the thread last looked
    DWORD m_wakeMask = 0;
};

} // namespace

// Its address is the HWND. The queue is not owned: dropQueue removes the windows of a queue before
// the queue goes.
struct WindowRecord {
    Queue* queue;
    WNDPROC procedure;
};

namespace {

// Held by pointer, so that a record keeps its address, and the handle its meaning, when the vector
// grows.
std::vector<std::unique_ptr<WindowRecord>>& windows() {
    static NeverDestroyed<std::vector<std::unique_ptr<WindowRecord>>> windows;
    return *windows;
}

// A window that is gone is a handle like any other: callers may still try it.
bool exists(HWND window) {
    // Compares addresses without reading through the handle, which may point to a freed record.
    // The caller holds the lock.
    return std::any_of(windows().begin(), windows().end(),
                       [&](const auto& known) { return known.get() == window; });
}

bool refuseWindow() {
    SetLastError(ERROR_INVALID_WINDOW_HANDLE);
    return false;
}

// Takes the messages of the given windows out of the queue; who waits for an answer is let go.
template <class Doomed> void dropWindows(Queue& queue, Doomed doomed) {
    std::vector<SentMessage*> unanswered;
    {
        const auto lock = platform::lockWaitables();
        std::erase_if(queue.posted, [&](const MSG& message) { return doomed(message.hwnd); });
        // Collected before they are erased, since the senders must still be woken below.
        std::copy_if(queue.sent.begin(), queue.sent.end(), std::back_inserter(unanswered),
                     [&](const SentMessage* sent) { return doomed(sent->message.hwnd); });
        std::erase_if(queue.sent, [&](const SentMessage* sent) { return doomed(sent->message.hwnd); });
        // The windows go last, because the test of dropQueue reads them through the handles in the
        // messages. They go under the same lock as their messages, so no new one can slip in
        // between.
        std::erase_if(windows(), [&](const auto& window) { return doomed(window.get()); });
    }
    // These senders return the initial result, 0.
    for (SentMessage* sent : unanswered) sent->answered.SetEvent();
}

void dropQueue(void* ended) {
    const std::unique_ptr<Queue, platform::HandleCloser> queue(static_cast<Queue*>(ended));
    // Messages without a window don't match here and go with the queue.
    dropWindows(*queue, [&](HWND window) { return window && window->queue == queue.get(); });
}

Queue& ownQueue() {
    static const platform::ThreadKey s_queue(dropQueue);
    if (!s_queue.get()) s_queue.set(new Queue);
    return *static_cast<Queue*>(s_queue.get());
}

// Answers with the lock held under which there were no more.
std::unique_lock<std::mutex> deliverSentMessages(Queue& queue) {
    auto lock = platform::lockWaitables();
    while (!queue.sent.empty()) {
        SentMessage& sent = *queue.sent.front();
        // Out of the queue before the lock is released, so that a nested delivery or dropWindows
        // can't find it again.
        queue.sent.pop_front();
        lock.unlock();
        sent.result = DispatchMessageW(&sent.message);
        // The result must be stored by now. Once the event is set, the sender may return and its
        // message is gone.
        sent.answered.SetEvent();
        lock.lock();
    }
    return lock;
}

} // namespace

UINT RegisterWindowMessageW(const TCHAR* name) {
    static NeverDestroyed<std::vector<CString>> registered;
    std::vector<CString>& names = *registered;
    const auto lock = platform::lockWaitables();
    const auto known = std::find_if(names.begin(), names.end(),
                                    [&](const CString& other) { return other.CompareNoCase(name) == 0; });
    // A new name gets the next index: the third one is 0xC002. The number is taken before
    // push_back, which may invalidate the iterators.
    const UINT number = UINT(0xC000 + (known - names.begin()));
    if (known == names.end()) names.push_back(name);
    return number;
}

BOOL PostMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    Queue& own = ownQueue();
    const auto lock = platform::lockWaitables();
    if (window && !exists(window)) return refuseWindow();
    // Without a window the message goes to the calling thread itself.
    Queue& queue = window ? *window->queue : own;
    queue.posted.push_back({window, message, wParam, lParam});
    queue.arrived(QS_POSTMESSAGE);
    return true;
}

LRESULT SendMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    SentMessage sent{.message = {window, message, wParam, lParam}};
    Queue& own = ownQueue();
    {
        const auto lock = platform::lockWaitables();
        if (!exists(window)) return refuseWindow();
        if (window->queue != &own) {
            window->queue->sent.push_back(&sent);
            window->queue->arrived(QS_SENDMESSAGE);
            // Null now means that another thread has the message. For a window of its own the
            // thread calls the procedure directly, past the queue.
            window = nullptr;
        }
    }
    if (window) return window->procedure(window, message, wParam, lParam);
    // Two threads that send to each other at the same time answer each other.
    const HANDLE answered = sent.answered;
    // Index 0 is the answer, 1 the thread's own queue. Posted messages don't end this wait and
    // stay where they are.
    while (MsgWaitForMultipleObjects(1, &answered, false, INFINITE, QS_SENDMESSAGE) == 1)
        deliverSentMessages(own);
    return sent.result;
}

BOOL PeekMessageW(MSG* message, HWND window, UINT first, UINT last, UINT remove) {
    Queue& queue = ownQueue();
    const auto lock = deliverSentMessages(queue);
    // Still under the lock of the last delivery, so whatever arrives later counts as unseen again.
    queue.seen();
    const auto found = std::find_if(queue.posted.begin(), queue.posted.end(), [&](const MSG& posted) {
        return (!window || posted.hwnd == window) &&
               (!(first || last) || (posted.message >= first && posted.message <= last));
    });
    if (found != queue.posted.end()) {
        *message = *found;
        if (remove & PM_REMOVE) queue.posted.erase(found);
        return true;
    }
    // WM_QUIT is never an entry of the queue. It is reported once no posted message matches,
    // whatever the filter, so messages posted after PostQuitMessage still come first.
    if (!queue.quitting) return false;
    *message = {nullptr, WM_QUIT, WPARAM(queue.exitCode), 0};
    if (remove & PM_REMOVE) queue.quitting = false;
    return true;
}

BOOL GetMessageW(MSG* message, HWND window, UINT first, UINT last) {
    while (!PeekMessageW(message, window, first, last, PM_REMOVE)) {
        // A message that came since the look has left its bit set, so this wait ends at once.
        MsgWaitForMultipleObjects(0, nullptr, false, INFINITE, QS_POSTMESSAGE | QS_SENDMESSAGE);
    }
    return message->message != WM_QUIT;
}

LRESULT DispatchMessageW(const MSG* message) {
    WNDPROC procedure = nullptr;
    {
        const auto lock = platform::lockWaitables();
        // A window destroyed in the meantime gives the result 0.
        if (exists(message->hwnd)) procedure = message->hwnd->procedure;
    }
    return procedure ? procedure(message->hwnd, message->message, message->wParam, message->lParam) : 0;
}

void PostQuitMessage(int exitCode) {
    Queue& queue = ownQueue();
    const auto lock = platform::lockWaitables();
    queue.quitting = true;
    queue.exitCode = exitCode;
    queue.arrived(QS_POSTMESSAGE);
}

DWORD MsgWaitForMultipleObjects(DWORD count, const HANDLE* handles, BOOL all, DWORD milliseconds,
                                DWORD wakeMask) {
    if (!wakeMask) return WaitForMultipleObjects(count, handles, all, milliseconds);
    Queue& queue = ownQueue();
    {
        const auto lock = platform::lockWaitables();
        queue.wakeFor(wakeMask);
    }
    // The queue is waited for along with the handles, and reported with the index after theirs.
    return platform::waitForObjects(count, handles, all, milliseconds, &queue);
}

HWND platform::createWindow(WNDPROC procedure) {
    Queue& queue = ownQueue();
    const auto lock = lockWaitables();
    return windows().emplace_back(new WindowRecord{&queue, procedure}).get();
}

int platform::liveWindowCount() {
    const auto lock = lockWaitables();
    return int(windows().size());
}

BOOL platform::destroyWindow(HWND window) {
    Queue* queue;
    {
        const auto lock = lockWaitables();
        if (!exists(window)) return refuseWindow();
        queue = window->queue;
    }
    // Called with the lock released, because dropWindows takes it itself.
    dropWindows(*queue, [&](HWND known) { return known == window; });
    return true;
}
