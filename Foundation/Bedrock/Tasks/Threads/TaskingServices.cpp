/*
 * Carries the announcements of scopes to services along a list of headers that grows until it is
 * destroyed. A scope sets kind and direction in its own Transition and walks the list; a header
 * drops what does not concern its service and passes on the rest. A header joins the list when its
 * service is constructed, but is skipped until the service registers. Controllers form a stack: a
 * scope records the one it replaces and puts it back when it ends.
 */
#include "Bedrock/Tasks/Threads/TaskingServices.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Threads/MultiThreadedService.h"
#include "Platform/Base/IgnoreFailure.h"

#include <mutex>
#include <utility>

using namespace Tasking;

namespace {

constinit std::mutex g_appending;

// Open multi-threaded scopes. The steps from 0 to 1 and back to 0 mark the outermost one.
constinit std::atomic<int> g_multiThreadedScopes = 0;

TransitionKind kindOfScope(bool isMultiThreaded, bool isOutermost) {
    if (!isMultiThreaded) return TransitionKind::SingleThreaded;
    return isOutermost ? TransitionKind::MultiThreaded : TransitionKind::NestedMultiThreaded;
}

} // namespace

void Transition::broadcastTransition(TransitionKind kind, EnterOrLeave direction) {
    m_kind = kind;
    m_direction = direction;
    ServiceHeader::broadcastToServices(*this);
}

void Transition::notifyOneServiceOfTransition(ServiceHeader& header, TransitionKind kind,
                                              EnterOrLeave direction) {
    m_kind = kind;
    m_direction = direction;
    header.filterTransition(*this);
}

// In the order in which they were made. Other threads walk the list while it grows.
struct ServiceHeader::List {
    ~List() {
        for (ServiceHeader* header = first; header;) delete std::exchange(header, header->m_next);
    }
    static List& all() { return sharedInstance<List>(); }

    std::atomic<ServiceHeader*> first = nullptr;
    std::atomic<ServiceHeader*>* end = &first;
};

ServiceHeader& ServiceHeader::instantiate() {
    List& all = List::all();
    const std::lock_guard lock(g_appending);
    // Complete, with a null successor, before it is linked: a walker sees either the old end or a
    // whole header. The lock orders appenders alone.
    ServiceHeader* const header = new ServiceHeader;
    *all.end = header;
    all.end = &header->m_next;
    return *header;
}

void ServiceHeader::broadcastToServices(const Transition& transition) {
    for (ServiceHeader* header = List::all().first; header; header = header->m_next)
        header->filterTransition(transition);
}

void ServiceHeader::detachAllFromCurrentThread() {
    for (ServiceHeader* header = List::all().first; header; header = header->m_next)
        if (ServiceInterface* const service = header->service()) service->clearLocal();
}

bool ServiceHeader::isOptedInToScope(const TaskScope* scope) const {
    const ScopedController* const controller = m_controller;
    return controller && controller->sameScope(scope);
}

void ServiceHeader::filterTransition(const Transition& transition) {
    ServiceInterface* const service = m_service;
    if (!service) return;
    void* local = nullptr;
    // A service that creates locals but has none on this thread has nothing to do with the task
    // and is skipped. One without locals hears of it with a null pointer.
    if (transition.kind() == TransitionKind::Task && createsLocals()) {
        local = getThreadLocal();
        if (!local) return;
    }
    if (transition.kind() == TransitionKind::Controller && !isOptedInToScope(transition.scope())) return;
    service->processTransition(transition, local);
}

void ServiceInterface::_registerSingleton(DllRoots* roots) {
    Manage::_registerSingleton(roots);
    // Comes last: until now broadcasts skip this header, so transitions do not reach a service
    // that is still being built.
    m_header.setService(this);
}

MultiThreadedScope::MultiThreadedScope(bool multiThreaded) : m_isMultiThreaded(multiThreaded) {
    getMainThreadInfo().assertMainOrDrawingThread("MultiThreadedScope");
    // A single-threaded scope leaves the count alone. Of two nested scopes, the outer finds 0 and
    // announces MultiThreaded, the inner finds 1 and announces NestedMultiThreaded.
    const bool isOutermost = multiThreaded && g_multiThreadedScopes++ == 0;
    try {
        m_transition.broadcastTransition(kindOfScope(multiThreaded, isOutermost), EnterOrLeave::Enter);
    } catch (...) {
        // No destructor runs after a constructor throws, so the count is taken back here.
        if (multiThreaded) --g_multiThreadedScopes;
        throw;
    }
}

MultiThreadedScope::~MultiThreadedScope() {
    clearScopedControllers();
    const bool isOutermost = m_isMultiThreaded && --g_multiThreadedScopes == 0;
    // A fault of a service does not keep a scope from ending.
    ignoreFailure([&] {
        m_transition.broadcastTransition(kindOfScope(m_isMultiThreaded, isOutermost), EnterOrLeave::Leave);
    });
}

void MultiThreadedScope::optInService(MultiThreadedServiceBase& service) {
    replaceController(service.header(), service.createController(*this));
    // Goes out after the installation because the filter asks the installed controller for its
    // scope. If createController returned nothing, the service hears nothing.
    m_transition.notifyOneServiceOfTransition(service.header(), TransitionKind::Controller,
                                              EnterOrLeave::Enter);
}

void MultiThreadedScope::optOutService(MultiThreadedServiceBase& service) {
    replaceController(service.header(), nullptr);
}

void MultiThreadedScope::replaceController(ServiceHeader& header, Owner<ScopedController> controller) {
    ScopedController* const installed = controller.get();
    // Recorded before the exchange: if the vector cannot grow, the header still holds its former
    // controller.
    m_optedIns.push_back({&header, header.controller(), std::move(controller)});
    header.exchangeController(installed);
}

void MultiThreadedScope::clearScopedControllers() noexcept {
    // Announced while the controllers still stand in their headers; afterwards the filter would
    // reject it.
    ignoreFailure([&] { m_transition.broadcastTransition(TransitionKind::Controller, EnterOrLeave::Leave); });
    for (; !m_optedIns.empty(); m_optedIns.pop_back()) // the last one opted in stands in the header
        m_optedIns.back().header->exchangeController(m_optedIns.back().former);
}

bool isMultithreadedScope() { return g_multiThreadedScopes > 0; }
bool vmk::isMultithreadedForSlowCompactSet() { return isMultithreadedScope(); }
