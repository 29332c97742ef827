// A pointer for each thread, and a function that is called with it when the thread ends, after the
// destructors of thread_local objects. Unlike these it can be used while a module loads: a thread_local
// object with a destructor waits for the linker when a thread first uses it, and whoever loads the module may
// be waiting for that thread. The main thread keeps its pointer until the process is gone.
#pragma once

#include <pthread.h>

namespace platform {

class ThreadKey {
public:
    explicit ThreadKey(void (*destroy)(void*));
    void* get() const { return pthread_getspecific(m_key); }
    void set(void* value) const { pthread_setspecific(m_key, value); }

private:
    pthread_key_t m_key;
};

} // namespace platform
