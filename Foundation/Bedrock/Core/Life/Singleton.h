// What every process-wide object of the library is: made on first use, on any thread, and destroyed with all
// others, the newest first, when the library is unloaded.
//
// A class becomes one by deriving from `Published<itself>`, a manager by `Published<itself, Manage>`; it is
// then reached through `itself::singleton()`. For a plain value there is `sharedInstance<T>()`.
//
// There is one instance in the process, whichever module asks first (see ProcessSlot.h). The module that
// makes it stays loaded from then on, so a module must not be the first to ask while it is being unloaded.
#pragma once

#include "Bedrock/Core/Life/ProcessSlot.h"
#include "Platform/Base/Types.h"

#include <atomic>

class Singleton;

// The singletons of one library. A module that is unloaded before Bedrock keeps roots of its own, tears them
// down in its last destructor, and its singletons return them from a function `dllRoots()`.
struct DllRoots {
    std::atomic<Singleton*> singletons = nullptr;
    std::atomic<Singleton*> threadLocals = nullptr;
    bool areLeftToThreads = false; // that still run while the process ends: nothing is torn down any more
};

class Singleton {
public:
    constexpr Singleton() = default;
    // A copy is on no list.
    constexpr Singleton(const Singleton&) {}
    constexpr Singleton& operator=(const Singleton&) { return *this; }
    virtual ~Singleton() = default;

    virtual void _establishIdentity() {}
    // The object is about to be deleted: nobody may find it from here on.
    virtual void _breakIdentity() {}
    // Deletes what the object keeps for the calling thread.
    virtual void detachFromThread() {}

    // A base class hides it when its objects are also found by other ways than their published instance.
    void withdraw() {}

    // Deletes the newest first. Singletons that are made meanwhile start a new list.
    static void nukeList(std::atomic<Singleton*>& head);
    static void _nukeAllFromOneDll(DllRoots* roots) {
        if (!roots->areLeftToThreads) nukeList(roots->singletons);
    }
    static void detachList(std::atomic<Singleton*>& head, bool clear);

protected:
    virtual void _registerSingleton(DllRoots* roots);
    using Link = Singleton* Singleton::*;
    void linkToList(std::atomic<Singleton*>& head, Link link);

    Singleton* m_older = nullptr;
    Singleton* m_olderThreadLocal = nullptr;
};

class DllBasedSingleton : public Singleton {
public:
    static DllRoots& dllRoots(); // Bedrock's
};

template <class T, class Base = DllBasedSingleton> class Published : public Base {
public:
    static T& singleton() {
        T* const instance = singletonIfExists();
        return instance ? *instance : singletonfactory();
    }
    // For code that must not make one: at the end of a thread or of the process.
    static T* singletonIfExists() { return static_cast<T*>(slot().get()); }

    // T hides it to make the singletons that must outlive it, and to name the broadcasts that it receives.
    static void establishPrecursors() {}

    void _breakIdentity() override {
        slot().clear();
        this->withdraw();
    }

private:
    static ProcessSlot& slot() { return ProcessSlot::of<T>(); }

    [[gnu::noinline]] static T& singletonfactory() {
        keepModuleLoaded(__builtin_bit_cast(const void*, &construct), &T::dllRoots());
        return *static_cast<T*>(slot().getOrMake({construct, enroll}));
    }
    static void* construct() {
        T::establishPrecursors();
        return new T;
    }
    static void enroll(void* instance) { static_cast<T*>(instance)->_registerSingleton(&T::dllRoots()); }
};

template <class T> class SharedInstance final : public Published<SharedInstance<T>> {
public:
    T value{};
};

// The one T of the process.
template <class T> T& sharedInstance() { return SharedInstance<T>::singleton().value; }
