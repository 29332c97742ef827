// Notifies managers when work begins and ends on other threads. A service derives from `MultiThreadedService`
// (MultiThreadedService.h) and receives every transition. Code that starts threads or runs tasks opens a
// scope, which announces the transitions.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Life/ThreadLocalPointer.h"

#include <vector>

class MultiThreadedServiceBase;

namespace Tasking {

class ScopedController;
class ServiceHeader;
class ServiceInterface;
class TaskScope;

enum class TransitionKind : std::int32_t {
    None = -1,
    SingleThreaded = 0, // a scope that is not multi-threaded
    MultiThreaded = 4,  // the process enters or leaves multi-threaded work
    Task = 8,           // a task on the calling thread
    Controller = 16,    // a service's controller is installed for a scope, or about to be removed
    NestedMultiThreaded = 32,
};
enum class EnterOrLeave : std::int32_t { Enter = 0, Leave = 1 };

// Kind and direction in one: 0, 1, 4, 5, 8, 9, 16, 17, 32, 33.
enum class TransitionEnum : std::int32_t {};

enum class OptInEnum : std::int32_t {}; // each service's own

class Transition {
public:
    Transition(const TaskScope* scope, unsigned scopeNumber) : m_scope(scope), m_scopeNumber(scopeNumber) {}

    const TaskScope* scope() const { return m_scope; }
    unsigned scopeNumber() const { return m_scopeNumber; }
    TransitionKind kind() const { return m_kind; }
    EnterOrLeave direction() const { return m_direction; }
    TransitionEnum transition() const { return TransitionEnum(int(m_kind) + int(m_direction)); }

    // Notifies every service, in order of construction.
    void broadcastTransition(TransitionKind kind, EnterOrLeave direction);
    void notifyOneServiceOfTransition(ServiceHeader& header, TransitionKind kind, EnterOrLeave direction);

private:
    const TaskScope* m_scope;
    unsigned m_scopeNumber;
    TransitionKind m_kind = TransitionKind::None;
    EnterOrLeave m_direction = EnterOrLeave::Enter;
};

class TaskScope {
public:
    explicit TaskScope(unsigned scopeNumber = 0xFFFFFFFF) : m_transition(this, scopeNumber) {}
    TaskScope(const TaskScope&) = delete;
    TaskScope& operator=(const TaskScope&) = delete;
    virtual ~TaskScope() = default;

protected:
    Transition m_transition;
};

// What a service does differently within one scope.
class ScopedController {
public:
    ScopedController(const TaskScope& scope, ServiceHeader& header) : m_scope(scope), m_header(header) {}
    virtual ~ScopedController() = default;
    const TaskScope& scope() const { return m_scope; }
    ServiceHeader& header() const { return m_header; }
    bool sameScope(const TaskScope* scope) const { return &m_scope == scope; }

private:
    const TaskScope& m_scope;
    ServiceHeader& m_header;
};

// The registry's record of a service. It outlives the service.
class ServiceHeader {
public:
    static ServiceHeader& instantiate();
    static void broadcastToServices(const Transition& transition);
    // Every service forgets what it keeps for the calling thread.
    static void detachAllFromCurrentThread();

    ServiceInterface* service() const { return m_service; }
    void setService(ServiceInterface* service) { m_service = service; }
    ScopedController* controller() const { return m_controller; }
    ScopedController* exchangeController(ScopedController* controller) {
        return m_controller.exchange(controller);
    }
    bool isOptedInToScope(const TaskScope* scope) const;

    OptInEnum optInEnum() const { return m_optIn; }
    void engage(OptInEnum optIn) { m_optIn = optIn; }
    bool createsLocals() const { return m_local.isEngaged(); }
    ControlledLocalPointer& localpointer() { return m_local; }
    void* getThreadLocal() const { return createsLocals() ? m_local.ptr() : nullptr; }

    // Delivers it to the service if it concerns it.
    void filterTransition(const Transition& transition);

private:
    struct List;

    std::atomic<ServiceHeader*> m_next = nullptr;
    std::atomic<ServiceInterface*> m_service = nullptr;
    std::atomic<ScopedController*> m_controller = nullptr;
    OptInEnum m_optIn{};
    ControlledLocalPointer m_local;
};

class ServiceInterface : public Manage {
public:
    ServiceInterface() : m_header(ServiceHeader::instantiate()) {}

    // `local` is what the service keeps for the calling thread; only a task's transition brings it.
    virtual void processTransition(const Transition& transition, void* local) = 0;
    virtual Owner<ScopedController> createController(TaskScope& scope) = 0;
    // Deletes what the service keeps for the calling thread.
    virtual void clearLocal() = 0;

    ServiceHeader& header() const { return m_header; }
    ScopedController* controller() const { return m_header.controller(); }
    OptInEnum optInEnum() const { return m_header.optInEnum(); }
    bool createsLocals() const { return m_header.createsLocals(); }
    void* getThreadLocal() const { return m_header.getThreadLocal(); }

    // Other threads announce transitions at any time, so the service is found only while it is whole.
    void withdraw() { m_header.setService(nullptr); }

protected:
    void _registerSingleton(DllRoots* roots) override;

private:
    ServiceHeader& m_header;
};

} // namespace Tasking

// Declares that other threads work on the model during the scope. Open it on the main or the drawing thread.
class MultiThreadedScope : public Tasking::TaskScope {
public:
    explicit MultiThreadedScope(bool multiThreaded = true);
    ~MultiThreadedScope() override;

    // Gives the service a controller for this scope, or takes the one it has away for as long.
    void optInService(MultiThreadedServiceBase& service);
    void optOutService(MultiThreadedServiceBase& service);

private:
    struct OptedIn {
        Tasking::ServiceHeader* header;
        Tasking::ScopedController* former;
        Owner<Tasking::ScopedController> installed;
    };
    void replaceController(Tasking::ServiceHeader& header, Owner<Tasking::ScopedController> controller);
    void clearScopedControllers() noexcept;

    std::vector<OptedIn> m_optedIns;
    bool m_isMultiThreaded;
};

// True while a multi-threaded scope is open.
bool isMultithreadedScope();
namespace vmk {
bool isMultithreadedForSlowCompactSet(); // the same, for the templates of other libraries
}
