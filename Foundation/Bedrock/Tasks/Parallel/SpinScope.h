// A spin lock for sections of a few instructions. The mutex is created on first use, so it may be a load-time
// object.
//
//     constinit TbbMutex g_mutex;
//     const SpinScope lock(g_mutex);
#pragma once

#include <atomic>

class TbbMutexImpl;

class TbbMutex {
public:
    constexpr TbbMutex() = default;
    TbbMutex(const TbbMutex&) = delete;
    TbbMutex& operator=(const TbbMutex&) = delete;
    ~TbbMutex();

    TbbMutexImpl& getMutex();

private:
    std::atomic<TbbMutexImpl*> m_impl = nullptr;
};

class SpinScope {
public:
    explicit SpinScope(TbbMutex& mutex);
    SpinScope(const SpinScope&) = delete;
    SpinScope& operator=(const SpinScope&) = delete;
    ~SpinScope();

private:
    TbbMutexImpl& m_mutex;
};
