/*
 * Hands out slot numbers from a 64-bit atomic mask in which a set bit is a free slot.
 */
#include "Bedrock/Tasks/Parallel/EventVector.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <algorithm>
#include <bit>

EventVector::EventVector(int count) {
    m_count = std::clamp(count, 1, 64);
    // 3 slots shift by 61 and leave 0b111; the clamp keeps the shift within 0 to 63.
    m_free = ~UInt64(0) >> (64 - m_count);
    if (count != m_count) dbgCrash("An EventVector cannot have %d slots\n", count);
}

unsigned short EventVector::lockAvailableIndex() {
    // Clears the lowest set bit: 0b1100 becomes 0b1000 and slot 2 is returned. A failed exchange
    // reloads `free`.
    for (UInt64 free = m_free;;) {
        if (!free) {
            m_free.wait(0);
            free = m_free;
        } else if (m_free.compare_exchange_weak(free, free & (free - 1)))
            return static_cast<unsigned short>(std::countr_zero(free));
    }
}

void EventVector::unlockIndex(unsigned short index) {
    if (index >= m_count) return dbgAssertionFailed();
    m_free |= UInt64(1) << index;
    m_free.notify_one();
}
