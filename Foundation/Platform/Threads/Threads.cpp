#include "Platform/Threads/Threads.h"

#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Faults/Faults.h"
#include "Platform/Threads/Waitable.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <unistd.h>
#include <utility>

namespace {

constexpr DWORD StillActive = 259;

// Held by the thread that runs and by the handle.
class Thread final : public platform::Waitable {
public:
    Thread(AFX_THREADPROC body, void* argument) : m_body(body), m_argument(argument) {}

    bool isSignalled() const override { return m_ended; }
    DWORD close() override {
        if (--m_holders == 0) delete this;
        return ERROR_SUCCESS;
    }
    void run() { m_exitCode = m_body(m_argument); }
    void end() {
        {
            const auto lock = platform::lockWaitables();
            m_ended = true;
            handOver();
        }
        close();
    }
    DWORD exitCode() const {
        const auto lock = platform::lockWaitables();
        return m_ended ? m_exitCode : StillActive;
    }

private:
    const AFX_THREADPROC m_body;
    void* const m_argument;
    std::atomic<int> m_holders{2};
    DWORD m_exitCode = 0;
    bool m_ended = false;
};

// Values of this kind are destroyed after all thread_local objects: whoever waits for the thread finds
// nothing of it left.
pthread_key_t endOfThreadKey() {
    static const pthread_key_t key = [] {
        pthread_key_t made;
        pthread_key_create(&made, [](void* thread) { static_cast<Thread*>(thread)->end(); });
        return made;
    }();
    return key;
}

struct Notices {
    std::mutex mutex;
    std::vector<platform::ThreadNotice> start, end;
};

Notices& notices() {
    static NeverDestroyed<Notices> notices;
    return *notices;
}

void notify(const std::vector<platform::ThreadNotice> Notices::*list) {
    std::unique_lock lock(notices().mutex);
    const std::vector<platform::ThreadNotice> copy = notices().*list;
    lock.unlock();
    for (const platform::ThreadNotice notice : copy) notice();
}

bool succeeded(int error) {
    if (error) SetLastError(platform::errorFromErrno(error));
    return error == 0;
}

bool isMainThread() { return gettid() == getpid(); }

struct EndOfThread {
    bool heard = false;
    ~EndOfThread() {
        if (!isMainThread()) notify(&Notices::end);
    }
};
thread_local EndOfThread t_endOfThread;

void* runThread(void* argument) {
    const auto thread = static_cast<Thread*>(argument);
    pthread_setspecific(endOfThreadKey(), thread);
    platform::hearThreadEnd();
    notify(&Notices::start);
    thread->run();
    return nullptr;
}

} // namespace

platform::OwnedHandle AfxBeginThread(AFX_THREADPROC body, void* argument, int, UINT stackSize) {
    endOfThreadKey();
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
    if (stackSize) pthread_attr_setstacksize(&attributes, std::max(stackSize, 64 * 1024u));
    const auto thread = new Thread(body, argument);
    pthread_t id;
    const int error = pthread_create(&id, &attributes, runThread, thread);
    pthread_attr_destroy(&attributes);
    if (succeeded(error)) return platform::OwnedHandle(thread);
    thread->close();
    thread->close();
    return nullptr;
}

BOOL GetExitCodeThread(HANDLE handle, DWORD* exitCode) {
    const auto thread = platform::recordOf<Thread>(handle);
    if (!thread) return false;
    *exitCode = thread->exitCode();
    return true;
}

DWORD GetCurrentThreadId() {
    static thread_local DWORD t_id = 0;
    static const int forgetInChild = pthread_atfork(nullptr, nullptr, [] { t_id = 0; });
    (void)forgetInChild;
    if (!t_id) t_id = DWORD(gettid());
    return t_id;
}

DWORD TlsAlloc() {
    pthread_key_t key;
    return succeeded(pthread_key_create(&key, nullptr)) ? key : TLS_OUT_OF_INDEXES;
}

BOOL TlsFree(DWORD slot) { return succeeded(pthread_key_delete(slot)); }

void* TlsGetValue(DWORD slot) {
    SetLastError(ERROR_SUCCESS); // a null value is told from a failure by the last error
    return pthread_getspecific(slot);
}

BOOL TlsSetValue(DWORD slot, void* value) {
    platform::hearThreadEnd();
    return succeeded(pthread_setspecific(slot, value));
}

namespace platform {

void setThreadName(const char* name) {
    char cut[16] = {};
    std::strncpy(cut, name, sizeof cut - 1);
    pthread_setname_np(pthread_self(), cut);
}

void onThreadStart(ThreadNotice notice) {
    const std::lock_guard lock(notices().mutex);
    notices().start.push_back(notice);
}

void onThreadEnd(ThreadNotice notice) {
    const std::lock_guard lock(notices().mutex);
    notices().end.push_back(notice);
}

void forgetThreadNotice(ThreadNotice notice) {
    const std::lock_guard lock(notices().mutex);
    std::erase(notices().start, notice);
    std::erase(notices().end, notice);
}

void hearThreadEnd() {
    if (std::exchange(t_endOfThread.heard, true)) return;
    prepareThreadForFaults();
}

} // namespace platform
