#include "Bedrock/Core/Life/Singleton.h"

#include "Bedrock/Core/Ownership/Owner.h"
#include "Platform/System/Modules.h"

#include <mutex>

namespace {

constinit DllRoots g_roots;
constinit std::recursive_mutex g_creation; // outlives every static object

} // namespace

SingletonCreation::SingletonCreation() { g_creation.lock(); }
SingletonCreation::~SingletonCreation() { g_creation.unlock(); }

DllRoots& DllBasedSingleton::dllRoots() { return g_roots; }

void Singleton::_registerSingleton(DllRoots* roots) {
    _establishIdentity();
    linkToList(roots->singletons, &Singleton::m_older);
}

void Singleton::linkToList(std::atomic<Singleton*>& head, Link link) {
    this->*link = head;
    while (!head.compare_exchange_weak(this->*link, this)) {
    }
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

bool Singleton::isAnyOf(HMODULE module, const DllRoots& roots) {
    for (const Singleton* singleton = roots.singletons; singleton; singleton = singleton->m_older) {
        const void* const virtualFunctions = *reinterpret_cast<const void* const*>(singleton);
        if (platform::moduleAt(virtualFunctions) == module) return true;
    }
    return false;
}
