/*
 * Starts threads, makes their end something to wait for, reports starts and ends to registered
 * notices, and keeps the slots for thread values. AfxBeginThread hands a Thread object to
 * runThread, which arranges the end, calls begin() and runs the body. When the thread returns, the
 * system clears its keys in order: first the end notices run, then Thread::end() signals the
 * waiters. That order rests on createLaterKey. Where pthread_create is replaced, threads of other
 * makers pass through begin() too.
 */
#include "Platform/Threads/Threads.h"

#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Base/NextFunction.h"
#include "Platform/Faults/Faults.h"
#include "Platform/Faults/FloatingPoint.h"
#include "Platform/Threads/ForkSafety.h"
#include "Platform/Threads/ThreadKey.h"
#include "Platform/Threads/Waitable.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <climits>
#include <cstring>
#include <new>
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
        // Whichever of the two holders lets go last deletes the object.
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
        // Only after the lock is released, and as the last step: the object may be gone
        // afterwards.
        close();
    }
    DWORD exitCode() const {
        const auto lock = platform::lockWaitables();
        // run() stores the code without the lock. It is read only once m_ended is seen under the
        // lock, and so after it was written. A body that returns 259 itself looks as if it were
        // still running.
        return m_ended ? m_exitCode : StillActive;
    }

private:
    const AFX_THREADPROC m_body;
    void* const m_argument;
    std::atomic<int> m_holders{2};
    DWORD m_exitCode = 0;
    bool m_ended = false;
};

// Initialised at compile time, so that it is ready for threads that start before other static
// objects are constructed.
constinit std::mutex g_noticesLock;
[[gnu::constructor]] void prepareForForks() { platform::releaseInForkedChildren<g_noticesLock>(); }

struct Notices {
    std::vector<platform::ThreadNotice> start, end;
};

Notices& notices() {
    static NeverDestroyed<Notices> notices;
    return *notices;
}

void notify(const std::vector<platform::ThreadNotice> Notices::* list) {
    std::unique_lock lock(g_noticesLock);
    // Called from a copy without the lock, so that a notice may itself register or forget notices.
    const std::vector<platform::ThreadNotice> copy = notices().*list;
    lock.unlock();
    for (const platform::ThreadNotice notice : copy) notice();
}

// The pthread functions return their error instead of setting errno.
bool succeeded(int error) {
    if (error) SetLastError(platform::errorFromErrno(error));
    return error == 0;
}

bool isMainThread() { return gettid() == getpid(); }

void reportEnd(void*) {
    if (!isMainThread()) notify(&Notices::end);
}

// The system clears a thread's values in the order of their keys. This one comes before all others of the
// library, so that the notices of the end find these in place.
pthread_key_t endNoticeKey() {
    static const pthread_key_t key = [] {
        pthread_key_t made = 0;
        pthread_key_create(&made, reportEnd);
        return made;
    }();
    return key;
}

// Keys must be greater than that of the end notices. One that is too early is held while the next
// is tried, so that the system can't hand it out again, and is deleted afterwards. With 0 received
// and the end key at 1, it holds 0, gets 2 and then frees 0. An error is passed up, and the held
// keys are freed all the same.
int createLaterKey(pthread_key_t* key, void (*destroy)(void*)) {
    if (const int error = pthread_key_create(key, destroy)) return error;
    if (*key > endNoticeKey()) return 0;
    const pthread_key_t earlier = *key;
    const int error = createLaterKey(key, destroy);
    pthread_key_delete(earlier);
    return error;
}

const platform::ThreadKey& endOfThreadKey() {
    static const platform::ThreadKey key([](void* thread) { static_cast<Thread*>(thread)->end(); });
    return key;
}

// Plain flags without a destructor, so a thread can use them while a module loads.
constinit thread_local bool t_isStartReported = false;
constinit thread_local bool t_isEndAwaited = false;

void begin() {
    platform::prepareThreadForFaults();
    // A thread of AfxBeginThread may come here twice, from runPreparedThread and from runThread.
    // Only the first pass reports it.
    if (std::exchange(t_isStartReported, true)) return;
    // Inherited from the thread that began this one, where floating-point exceptions may trap for a while.
    _control87(_MCW_EM, _MCW_EM);
    notify(&Notices::start);
}

void* runThread(void* argument) {
    const auto thread = static_cast<Thread*>(argument);
    endOfThreadKey().set(thread);
    platform::hearThreadEnd();
    begin();
    thread->run();
    // The Thread holds the exit code. Returning makes the system clear the keys, which leads to
    // Thread::end().
    return nullptr;
}

#if !defined __SANITIZE_ADDRESS__ && !defined __SANITIZE_THREAD__ // these replace it themselves
using ThreadBody = void* (*)(void*);
struct ThreadStart {
    ThreadBody body;
    void* argument;
};

void* runPreparedThread(void* argument) {
    // The heap copy is freed here, before the body runs, so it isn't lost if the body never
    // returns.
    const ThreadStart start = *std::unique_ptr<ThreadStart>(static_cast<ThreadStart*>(argument));
    begin();
    return start.body(start.argument);
}

constinit NextFunction<int(pthread_t*, const pthread_attr_t*, ThreadBody, void*)>
    g_createThread("pthread_create");
[[gnu::constructor]] void findCreateThread() { g_createThread.find(); }
#endif

} // namespace

#if !defined __SANITIZE_ADDRESS__ && !defined __SANITIZE_THREAD__
// In place of the C library's own, for programs linked with this library: threads that others start can
// overflow their stacks as well, and are reported.
int pthread_create(pthread_t* thread, const pthread_attr_t* attributes, ThreadBody body,
                   void* argument) noexcept {
    // Callers expect an error code and the function is noexcept, so a lack of memory must not
    // throw.
    std::unique_ptr<ThreadStart> start(new (std::nothrow) ThreadStart{body, argument});
    const int error = start ? g_createThread(thread, attributes, runPreparedThread, start.get()) : EAGAIN;
    // Now the new thread frees it. After a failure the pointer still owns it.
    if (!error) static_cast<void>(start.release());
    return error;
}
#endif

platform::OwnedHandle AfxBeginThread(AFX_THREADPROC body, void* argument, int, UINT stackSize) {
    // Makes the key before the thread starts, so that runThread has only to set it.
    endOfThreadKey();
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    // Nobody joins the thread. Its end is learned from the Thread object.
    pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
    // 0 keeps the default size, and 4096 is raised to 65536.
    if (stackSize) pthread_attr_setstacksize(&attributes, std::max(stackSize, 64 * 1024u));
    const auto thread = new Thread(body, argument);
    pthread_t id;
    const int error = pthread_create(&id, &attributes, runThread, thread);
    pthread_attr_destroy(&attributes);
    if (succeeded(error)) return platform::OwnedHandle(thread);
    // No thread runs, so both shares are given back here, and the second call deletes the object.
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
    // The one thread of a forked child has a new id, so the remembered one must go. The static
    // makes the registration happen once.
    static const int forgetInChild = pthread_atfork(nullptr, nullptr, [] { t_id = 0; });
    (void)forgetInChild;
    if (!t_id) t_id = DWORD(gettid());
    return t_id;
}

DWORD TlsAlloc() {
    pthread_key_t key;
    // The key is the slot number. As it comes after that of the end notices, these can still read
    // the slot.
    return succeeded(createLaterKey(&key, nullptr)) ? key : TLS_OUT_OF_INDEXES;
}

BOOL TlsFree(DWORD slot) { return succeeded(pthread_key_delete(slot)); }

void* TlsGetValue(DWORD slot) {
    SetLastError(ERROR_SUCCESS); // a null value is told from a failure by the last error
    return pthread_getspecific(slot);
}

BOOL TlsSetValue(DWORD slot, void* value) {
    // Lets the end notices run for threads that were not started by AfxBeginThread too.
    platform::hearThreadEnd();
    return succeeded(pthread_setspecific(slot, value));
}

namespace platform {

void setThreadName(const char* name) {
    // Linux takes at most 15 characters and a null, and refuses longer names instead of cutting
    // them.
    char cut[16] = {};
    std::strncpy(cut, name, sizeof cut - 1);
    pthread_setname_np(pthread_self(), cut);
}

void onThreadStart(ThreadNotice notice) {
    const std::lock_guard lock(g_noticesLock);
    notices().start.push_back(notice);
}

void onThreadEnd(ThreadNotice notice) {
    const std::lock_guard lock(g_noticesLock);
    notices().end.push_back(notice);
}

// A notify() already under way works on its copy and may still call the notice after this returns.
void forgetThreadNotice(ThreadNotice notice) {
    const std::lock_guard lock(g_noticesLock);
    std::erase(notices().start, notice);
    std::erase(notices().end, notice);
}

void hearThreadEnd() {
    if (std::exchange(t_isEndAwaited, true)) return;
    // The value itself is not used, but it must not be null: the system calls a key's destructor
    // only for other values.
    pthread_setspecific(endNoticeKey(), &t_isEndAwaited);
    prepareThreadForFaults();
}

ThreadKey::ThreadKey(void (*destroy)(void*)) {
    if (createLaterKey(&m_key, destroy)) m_key = PTHREAD_KEYS_MAX; // no key: it keeps nothing
}

} // namespace platform
