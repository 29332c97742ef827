// A lock for objects of static storage: it works before any constructor has run and after all destructors
// have. A thread enters it through a `CriticalBlock::Lock` on its stack, and may enter it again through
// another.
#pragma once

#include "Platform/Threads/Threads.h"

class CriticalBlock {
public:
    enum EnteringPolicy { Wait = 0, Try = 1 };

    class Lock {
    public:
        explicit Lock(CriticalBlock& block) : m_block(block) {}
        Lock(CriticalBlock& block, EnteringPolicy policy) : m_block(block) { enter(policy); }
        Lock(const Lock&) = delete;
        Lock& operator=(const Lock&) = delete;
        ~Lock() { leave(); }

        // Returns whether this lock now holds the block.
        bool enter(EnteringPolicy policy) {
            if (m_hasEntered) return true;
            if (policy == Wait)
                EnterCriticalSection(&m_block.m_section);
            else if (!TryEnterCriticalSection(&m_block.m_section))
                return false;
            return m_hasEntered = true;
        }
        bool leave() {
            if (m_hasEntered) LeaveCriticalSection(&m_block.m_section);
            m_hasEntered = false;
            return true;
        }

    private:
        CriticalBlock& m_block;
        bool m_hasEntered = false;
    };

    constexpr CriticalBlock() = default;
    CriticalBlock(const CriticalBlock&) = delete;
    CriticalBlock& operator=(const CriticalBlock&) = delete;

private:
    CRITICAL_SECTION m_section;
};
