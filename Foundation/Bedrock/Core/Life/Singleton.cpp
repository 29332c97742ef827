#include "Bedrock/Core/Life/Singleton.h"

#include "Bedrock/Core/Ownership/Owner.h"

namespace {

constinit DllRoots g_roots;

} // namespace

DllRoots& DllBasedSingleton::dllRoots() { return g_roots; }

void Singleton::_registerSingleton(DllRoots* roots) {
    _establishIdentity();
    linkToList(roots->singletons, &Singleton::m_older);
}

void Singleton::linkToList(std::atomic<Singleton*>& head, Link link) {
    this->*link = head;
    while (!head.compare_exchange_weak(this->*link, this)) {}
}

void Singleton::nukeList(std::atomic<Singleton*>& head) {
    for (Singleton* newest = head.exchange(nullptr); newest;) {
        const Owner<Singleton> doomed(newest);
        doomed->_breakIdentity();
        newest = doomed->m_older;
    }
}

void Singleton::detachList(std::atomic<Singleton*>& head, bool clear) {
    for (Singleton* newest = clear ? head.exchange(nullptr) : head.load(); newest;
         newest = newest->m_olderThreadLocal)
        newest->detachFromThread();
}
