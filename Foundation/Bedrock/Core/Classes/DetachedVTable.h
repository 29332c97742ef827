// The detached virtual slots of one class, by the index of their kind (see DetachedVirtualSlot.h). The table
// is part of the class's record and does not own the slots. It is thread-safe.
#pragma once

#include <atomic>

class DetachedVirtualSlot;

class DetachedVTable {
public:
    constexpr DetachedVTable() = default;
    DetachedVTable(const DetachedVTable&) = delete;
    DetachedVTable& operator=(const DetachedVTable&) = delete;
    ~DetachedVTable();

    bool isEmpty() const { return m_size == 0; }
    DetachedVirtualSlot* lookupVirtual(int index) const; // null if there is none
    // Returns false, after a warning, if another slot has the index.
    bool registerVirtual(int index, DetachedVirtualSlot* slot);
    // Warns if the slot is not there. A slot may outlive the record at exit: then nothing happens.
    void unregisterVirtual(int index, DetachedVirtualSlot* slot);
    void clear();

private:
    class Lock;

    DetachedVirtualSlot** m_slots = nullptr;
    std::atomic<int> m_size = 0;
    mutable std::atomic_flag m_isLocked;
    bool m_isDestroyed = false;
};
