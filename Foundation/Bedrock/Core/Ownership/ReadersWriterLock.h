// A readers-writer lock. It is not recursive for writers. Readers have priority and can starve a writer. It
// may be unlocked by another thread than the one that locked it.
#pragma once

#include "Platform/Threads/Threads.h"

class ReadersWriterLock {
public:
    void lockForRead() {
        const CSingleLock lock(&m_readersLock, true);
        if (m_readers == 0) m_gate.Lock();
        ++m_readers;
    }
    void unlockForRead() {
        const CSingleLock lock(&m_readersLock, true);
        if (--m_readers == 0) m_gate.Unlock();
    }
    void lockForWrite() { m_gate.Lock(); }
    void unlockForWrite() { m_gate.Unlock(); }

private:
    int m_readers = 0;
    CSemaphore m_gate; // held by one writer or by the readers together
    CCriticalSection m_readersLock;
};
