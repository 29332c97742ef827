#include "Bedrock/Core/Classes/DetachedVTable.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/System/ExitWatch.h"

#include <algorithm>
#include <thread>
#include <utility>

// A spin lock: it is held for a few instructions.
class DetachedVTable::Lock {
public:
    explicit Lock(const DetachedVTable& table) : m_isLocked(table.m_isLocked) {
        while (m_isLocked.test_and_set(std::memory_order_acquire)) std::this_thread::yield();
    }
    Lock(const Lock&) = delete;
    ~Lock() { m_isLocked.clear(std::memory_order_release); }

private:
    std::atomic_flag& m_isLocked;
};

DetachedVTable::~DetachedVTable() {
    if (platform::isKeptAtExit(this)) return;
    clear();
    m_isDestroyed = true;
}

void DetachedVTable::clear() {
    const Lock lock(*this);
    m_size = 0;
    delete[] std::exchange(m_slots, nullptr);
}

DetachedVirtualSlot* DetachedVTable::lookupVirtual(int index) const {
    if (index >= m_size) return nullptr; // most classes have no slots, and take no lock
    const Lock lock(*this);
    return index < m_size ? m_slots[index] : nullptr;
}

bool DetachedVTable::registerVirtual(int index, DetachedVirtualSlot* slot) {
    {
        const Lock lock(*this);
        if (index >= m_size) {
            auto** const grown = new DetachedVirtualSlot* [unsigned(index) + 1] {};
            std::copy_n(m_slots, m_size.load(), grown);
            delete[] std::exchange(m_slots, grown);
            m_size = index + 1;
        }
        if (!m_slots[index]) m_slots[index] = slot;
        if (m_slots[index] == slot) return true;
    }
    dbgWarn("Trying to modify already defined virtual.");
    return false;
}

void DetachedVTable::unregisterVirtual(int index, DetachedVirtualSlot* slot) {
    if (m_isDestroyed) return;
    bool isDefined = false, isOther = false;
    {
        const Lock lock(*this);
        isDefined = index < m_size;
        isOther = isDefined && m_slots[index] && m_slots[index] != slot;
        if (isDefined && !isOther) m_slots[index] = nullptr;
    }
    if (!isDefined) dbgWarn("Trying to unregister never defined virtual.");
    if (isOther) dbgWarn("Trying to unregister wrong virtual.");
}
