// One untyped pointer per thread, null until that thread stores one. `ThreadLocalPointer` holds its slot for
// its whole lifetime; `ControlledLocalPointer` acquires and frees it on demand. Neither owns what it points
// to. For an object per thread use `ThreadLocal<T>`.
#pragma once

#include "Platform/Base/Types.h"

class ThreadLocalPointer {
public:
    ThreadLocalPointer();
    ThreadLocalPointer(const ThreadLocalPointer&) = delete;
    ~ThreadLocalPointer();

    ThreadLocalPointer& operator=(const ThreadLocalPointer&) = delete;
    ThreadLocalPointer& operator=(void* pointer);
    void* ptr() const;
    operator void*() const { return ptr(); }
    explicit operator bool() const { return ptr() != nullptr; }
    bool operator!() const { return !ptr(); }

private:
    DWORD m_slot;
};

class ControlledLocalPointer {
public:
    constexpr ControlledLocalPointer() = default;
    ControlledLocalPointer(const ControlledLocalPointer&) = delete;
    ~ControlledLocalPointer() { disengage(); }

    void engage();
    void disengage(); // every thread loses its value
    bool isEngaged() const { return m_isEngaged; }

    ControlledLocalPointer& operator=(const ControlledLocalPointer&) = delete;
    ControlledLocalPointer& operator=(void* pointer);
    void* ptr() const;
    operator void*() const { return ptr(); }
    explicit operator bool() const { return ptr() != nullptr; }
    bool operator!() const { return !ptr(); }

    // The pointer to each thread's task block, once there is one. A thread needs its task block before any
    // other value, since that is what clears them when the thread ends.
    static const ControlledLocalPointer* s_taskBlock;

private:
    static constexpr DWORD s_noSlot = 0xFFFFFFFF;

    DWORD m_slot = s_noSlot;
    bool m_isEngaged = false;
};
