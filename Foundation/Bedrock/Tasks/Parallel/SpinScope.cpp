/*
 * Creates a TBB spin mutex on first use, without a lock, and holds it for the life of a SpinScope.
 */
#include "Bedrock/Tasks/Parallel/SpinScope.h"

#include "Bedrock/Core/Ownership/Owner.h"

#include <tbb/spin_mutex.h>

class TbbMutexImpl : public tbb::spin_mutex {};

TbbMutex::~TbbMutex() { const Owner<TbbMutexImpl> impl(m_impl); }

TbbMutexImpl& TbbMutex::getMutex() {
    TbbMutexImpl* impl = m_impl;
    if (impl) return *impl;
    Owner<TbbMutexImpl> made(new TbbMutexImpl);
    // If two threads create one at once, the loser's is destroyed and `impl` now holds the
    // winner's.
    return m_impl.compare_exchange_strong(impl, made.get()) ? *made.relinquish() : *impl;
}

SpinScope::SpinScope(TbbMutex& mutex) : m_mutex(mutex.getMutex()) { m_mutex.lock(); }
SpinScope::~SpinScope() { m_mutex.unlock(); }
