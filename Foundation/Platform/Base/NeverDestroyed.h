// A function-local static whose destructor never runs, so that it stays usable in other objects' destructors
// at exit and on threads that outlive `main`.
//
//     Registry& registry() {
//         static NeverDestroyed<Registry> instance;
//         return *instance;
//     }
#pragma once

#include <new>

template <class T> class NeverDestroyed {
public:
    template <class... Arguments>
    explicit NeverDestroyed(Arguments&&... arguments)
        : m_object(new (m_storage) T(static_cast<Arguments&&>(arguments)...)) {}
    NeverDestroyed(const NeverDestroyed&) = delete;
    NeverDestroyed& operator=(const NeverDestroyed&) = delete;

    T& operator*() { return *m_object; }
    const T& operator*() const { return *m_object; }
    T* operator->() { return m_object; }
    const T* operator->() const { return m_object; }

private:
    alignas(T) unsigned char m_storage[sizeof(T)];
    T* const m_object;
};
