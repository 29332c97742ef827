// The base of managers that take part in multi-threaded work. `MultiThreadedService<T>` also keeps one T per
// thread, created on that thread's first call of `local()` and deleted when the thread ends.
//
//     class ManageScratch : public Published<ManageScratch, MultiThreadedService<Scratch>> {
//     public:
//         ManageScratch() { configure(Tasking::OptInEnum(1)); }
//         const char* getManagerName() const override { return "ManageScratch"; }
//         Owner<Scratch> createLocal() override { return makeOwner<Scratch>(); }
//         void processTransition(const Tasking::Transition&, void*) override {}
//     };
#pragma once

#include "Bedrock/Tasks/Threads/TaskingServices.h"

class MultiThreadedServiceBase : public Tasking::ServiceInterface {
public:
    Owner<Tasking::ScopedController> createController(Tasking::TaskScope&) override { return {}; }
    void clearLocal() override {}

    void optIn(MultiThreadedScope& scope) {
        if (!header().isOptedInToScope(&scope)) scope.optInService(*this);
    }
    void optOut(MultiThreadedScope& scope) { scope.optOutService(*this); }

    void _setThreadLocal(void* local) const { header().localpointer() = local; }

protected:
    // A concrete service calls it once, in its constructor.
    void configure(Tasking::OptInEnum optIn) {
        internal_configure();
        header().engage(optIn);
    }
    virtual void internal_configure() {}
};

class _MultiThreadedServiceWithLocal : public MultiThreadedServiceBase {
protected:
    void internal_configure() override { header().localpointer().engage(); }
    static void makeTaskBlock(); // must exist before a thread's local does
};

template <class T> class MultiThreadedService : public _MultiThreadedServiceWithLocal {
public:
    virtual Owner<T> createLocal() = 0;

    T& local() {
        if (void* const local = getThreadLocal()) return *static_cast<T*>(local);
        makeTaskBlock();
        Owner<T> made = createLocal();
        _setThreadLocal(made.get());
        return *made.relinquish();
    }
    // Deletes the object before clearing the pointer: code called by its destructor may ask for it, and would
    // otherwise create another.
    void clearLocal() override {
        Owner<T> local(static_cast<T*>(getThreadLocal()));
        if (!local) return;
        local.destroy();
        _setThreadLocal(nullptr);
    }
};
