// Lets any number of readers in at once, and one writer alone. Whoever holds it for writing may not ask for
// it again; readers come before writers, so they can keep one waiting. Any thread may unlock for another.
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
