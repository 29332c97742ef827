// One object per thread: `ThreadLocal<T>::ofThisThread()` constructs the calling thread's T on first use. It
// is deleted when the thread ends.
#pragma once

#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Core/Life/ThreadLocalPointer.h"
#include "Bedrock/Core/Ownership/Owner.h"

class ThreadLocalSingleton : public DllBasedSingleton {
public:
    void detachFromThread() override = 0;

    // Every thread-local singleton drops what it keeps for the calling thread.
    static void detachAllFromThread(DllRoots* roots, bool clear) { detachList(roots->threadLocals, clear); }

protected:
    void _registerSingleton(DllRoots* roots) override {
        Singleton::_registerSingleton(roots);
        linkToList(roots->threadLocals, &ThreadLocalSingleton::m_olderThreadLocal);
    }
};

template <class T> class ThreadLocal final : public Published<ThreadLocal<T>, ThreadLocalSingleton> {
public:
    static T& ofThisThread() {
        ThreadLocalPointer& pointer = ThreadLocal::singleton().m_pointer;
        if (void* const value = pointer) return *static_cast<T*>(value);
        Owner<T> value(new T());
        pointer = value.get();
        return *value.relinquish();
    }
    // Null when the thread has none yet.
    static T* ofThisThreadIfExists() {
        const ThreadLocal* const holder = ThreadLocal::singletonIfExists();
        return holder ? static_cast<T*>(holder->m_pointer.ptr()) : nullptr;
    }

    void detachFromThread() override {
        const Owner<T> value(static_cast<T*>(m_pointer.ptr()));
        if (value) m_pointer = nullptr;
    }

private:
    ThreadLocalPointer m_pointer;
};
