// Threads, what they wait for, and the locks between them. A critical section guards data; an event or a
// semaphore carries a signal from one thread to another. CMultiLock waits for several of them,
// WaitForMultipleObjects also for threads.
#pragma once

#include "Platform/Threads/Handles.h"

#include <memory>
#include <pthread.h>
#include <vector>

inline constexpr DWORD INFINITE = 0xFFFFFFFF;
enum : DWORD { WAIT_OBJECT_0 = 0, WAIT_TIMEOUT = 258, WAIT_FAILED = 0xFFFFFFFF };

// Recursive, and usable before any constructor has run.
struct CRITICAL_SECTION {
    pthread_mutex_t mutex = PTHREAD_RECURSIVE_MUTEX_INITIALIZER_NP;
};

inline void InitializeCriticalSection(CRITICAL_SECTION* section) { *section = {}; }
inline void DeleteCriticalSection(CRITICAL_SECTION* section) { pthread_mutex_destroy(&section->mutex); }
inline void EnterCriticalSection(CRITICAL_SECTION* section) { pthread_mutex_lock(&section->mutex); }
inline BOOL TryEnterCriticalSection(CRITICAL_SECTION* section) {
    return !pthread_mutex_trylock(&section->mutex);
}
inline void LeaveCriticalSection(CRITICAL_SECTION* section) { pthread_mutex_unlock(&section->mutex); }

HANDLE CreateEventW(void* security, BOOL manualReset, BOOL signalled, const TCHAR* name);
BOOL SetEvent(HANDLE event);
BOOL ResetEvent(HANDLE event);
HANDLE CreateSemaphoreW(void* security, LONG initial, LONG maximum, const TCHAR* name);
BOOL ReleaseSemaphore(HANDLE semaphore, LONG count, LONG* previous);

DWORD WaitForSingleObject(HANDLE handle, DWORD milliseconds);
// Any: the lowest signalled index, and only that object's signal is used up. All: taken together or not at
// all.
DWORD WaitForMultipleObjects(DWORD count, const HANDLE* handles, BOOL all, DWORD milliseconds);
// Also ends, with the index `count`, when a message of the kinds in `wakeMask` arrives for the calling
// thread.
DWORD MsgWaitForMultipleObjects(DWORD count, const HANDLE* handles, BOOL all, DWORD milliseconds,
                                DWORD wakeMask);

class CSyncObject {
public:
    CSyncObject(const CSyncObject&) = delete;
    CSyncObject& operator=(const CSyncObject&) = delete;
    virtual ~CSyncObject() = default;

    virtual BOOL Lock(DWORD milliseconds = INFINITE) {
        return WaitForSingleObject(m_hObject, milliseconds) == 0;
    }
    virtual BOOL Unlock() = 0;
    operator HANDLE() const { return m_hObject; }

    HANDLE m_hObject = nullptr;

protected:
    constexpr CSyncObject() = default;
    explicit CSyncObject(HANDLE handle) : m_hObject(handle) {}
};

// Not for CMultiLock: a critical section has no handle.
class CCriticalSection final : public CSyncObject {
public:
    constexpr CCriticalSection() = default;
    BOOL Lock(DWORD milliseconds = INFINITE) override;
    BOOL Unlock() override { return !pthread_mutex_unlock(&m_sect.mutex); }

    CRITICAL_SECTION m_sect;
};

class CEvent final : public CSyncObject {
public:
    explicit CEvent(BOOL signalled = false, BOOL manualReset = false, const TCHAR* name = nullptr)
        : CSyncObject(CreateEventW(nullptr, manualReset, signalled, name)) {}
    ~CEvent() override { CloseHandle(m_hObject); }
    BOOL SetEvent() { return ::SetEvent(m_hObject); }
    BOOL ResetEvent() { return ::ResetEvent(m_hObject); }
    BOOL Unlock() override { return true; }
};

class CSemaphore final : public CSyncObject {
public:
    explicit CSemaphore(LONG initial = 1, LONG maximum = 1, const TCHAR* name = nullptr)
        : CSyncObject(CreateSemaphoreW(nullptr, initial, maximum, name)) {}
    ~CSemaphore() override { CloseHandle(m_hObject); }
    BOOL Unlock() override { return Unlock(1); }
    BOOL Unlock(LONG count, LONG* previous = nullptr) { return ReleaseSemaphore(m_hObject, count, previous); }
};

// Holds one object for a scope.
class CSingleLock {
public:
    explicit CSingleLock(CSyncObject* object, BOOL lockNow = false) : m_object(object) {
        if (lockNow) Lock();
    }
    CSingleLock(const CSingleLock&) = delete;
    CSingleLock& operator=(const CSingleLock&) = delete;
    ~CSingleLock() { Unlock(); }

    BOOL Lock(DWORD milliseconds = INFINITE) { return m_locked = m_object->Lock(milliseconds); }
    BOOL Unlock() {
        if (m_locked) m_locked = !m_object->Unlock();
        return !m_locked;
    }
    BOOL IsLocked() const { return m_locked; }

private:
    CSyncObject* m_object;
    BOOL m_locked = false;
};

// Waits for several objects, and releases what it acquired at the end of the scope.
class CMultiLock {
public:
    CMultiLock(CSyncObject* const objects[], DWORD count, BOOL lockNow = false);
    CMultiLock(const CMultiLock&) = delete;
    CMultiLock& operator=(const CMultiLock&) = delete;
    ~CMultiLock() { Unlock(); }

    // The result is that of MsgWaitForMultipleObjects.
    DWORD Lock(DWORD milliseconds = INFINITE, BOOL waitForAll = true, DWORD wakeMask = 0);
    BOOL Unlock();
    BOOL IsLocked(DWORD index) const { return m_held[index] != 0; }

private:
    std::vector<CSyncObject*> m_objects;
    std::vector<DWORD> m_held; // times each was taken
};

namespace platform {
struct HandleCloser {
    void operator()(HANDLE handle) const { CloseHandle(handle); }
};
using OwnedHandle = std::unique_ptr<HandleRecord, HandleCloser>;
} // namespace platform

using AFX_THREADPROC = UINT (*)(void*);

// Starts a thread. The handle is signalled when the thread has ended; dropping it lets the thread run on.
// Null when no thread could be made.
platform::OwnedHandle AfxBeginThread(AFX_THREADPROC body, void* argument, int priority = 0,
                                     UINT stackSize = 0);
// The value that the body returned; 259 while the thread runs.
BOOL GetExitCodeThread(HANDLE thread, DWORD* exitCode);
DWORD GetCurrentThreadId();

inline constexpr DWORD TLS_OUT_OF_INDEXES = 0xFFFFFFFF;
// One pointer per thread; a new slot reads null on every thread.
DWORD TlsAlloc();
BOOL TlsFree(DWORD slot);
void* TlsGetValue(DWORD slot);
BOOL TlsSetValue(DWORD slot, void* value);

namespace platform {

// Shown by debuggers and the process list, cut to 15 bytes.
void setThreadName(const char* name);

// Callbacks that run on each thread when it starts and when it ends. Starts are reported for all threads (in
// the sanitizer builds only for those begun by AfxBeginThread), ends for those begun by AfxBeginThread and
// any other thread that has set a TLS value or called hearThreadEnd(). The thread_local objects are gone by
// then; TLS values are still there. Neither is reported for the main thread.
using ThreadNotice = void (*)();
void onThreadStart(ThreadNotice notice);
void onThreadEnd(ThreadNotice notice);
void forgetThreadNotice(ThreadNotice notice);
void hearThreadEnd();

} // namespace platform
