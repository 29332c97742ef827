// Small numbers that threads take and give back, such as the slots of a table that each of them works in.
#pragma once

#include "Platform/Base/Types.h"

#include <atomic>

class EventVector {
public:
    explicit EventVector(int count); // 1 to 64 numbers, from 0 on
    EventVector(const EventVector&) = delete;
    EventVector& operator=(const EventVector&) = delete;

    // Takes and returns the lowest free number. Blocks while there is none.
    unsigned short lockAvailableIndex();
    void unlockIndex(unsigned short index);
    int getSlotCount() const { return m_count; }

private:
    std::atomic<UInt64> m_free = 0; // one bit for each
    int m_count = 0;
};
