// The locks and events of the imaging library. Code asks the session's runtime for one through the
// interfaces.
#pragma once

#include <condition_variable>
#include <mutex>

namespace Pictor {

class MutexLock {
public:
    virtual ~MutexLock() = default;
    virtual void lock() = 0;
    virtual void unlock() = 0;
};

class ReadManyWriteOneLock {
public:
    virtual ~ReadManyWriteOneLock() = default;
    virtual bool lockRead() = 0;
    virtual void unlockRead() = 0;
    virtual bool lockWrite() = 0;
    virtual void unlockWrite() = 0;
};

// Stays signalled until it is reset.
class Event {
public:
    virtual ~Event() = default;
    virtual bool wait(unsigned milliseconds) = 0;
    virtual bool wait() = 0;
    virtual void set(bool signalled) = 0;
};

// A thread may lock it again; the outermost unlock releases it.
class Light_Mutex : public MutexLock {
public:
    void lock() override { m_mutex.lock(); }
    void unlock() override { m_mutex.unlock(); }

private:
    std::recursive_mutex m_mutex;
};

// Readers go before a waiting writer, since a thread that reads a tile may read it once more. Any thread may
// unlock.
class WinReadWriteLock : public ReadManyWriteOneLock {
public:
    bool lockRead() override;
    void unlockRead() override;
    bool lockWrite() override;
    void unlockWrite() override;

private:
    std::mutex m_mutex;
    std::condition_variable m_free;
    int m_readers = 0;
    bool m_writing = false;
};

class WinEvent : public Event {
public:
    bool wait(unsigned milliseconds) override;
    bool wait() override;
    void set(bool signalled) override;

private:
    std::mutex m_mutex;
    std::condition_variable m_changed;
    bool m_signalled = false;
};

} // namespace Pictor
