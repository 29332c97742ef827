/*
 * Switches event delivery on and off with the life of the managers and prints who observes what.
 * The broadcast for InitManagers sets the flag that raiseEvent checks through isDispatching; the
 * one for ExitManagers clears it and makes the listed dispatchers drop their links. The dump walks
 * the two trees from their roots, then regroups the observers of the listed dispatchers by id.
 */
#include "Bedrock/Managers/Events/EventDispatcherManager.h"

#include "Bedrock/Core/Life/BroadcastType.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Managers/Events/Events.h"
#include "Bedrock/Managers/Life/Broadcasts.h"

#include <algorithm>

constinit std::atomic<bool> EventDispatcherManager::s_isAlive = false;

void EventDispatcherManager::establishPrecursors() {
    BroadcastType::addReceiver<&EventDispatcherManager::processBroadcastManagerStateChange>();
}

unsigned EventDispatcherManager::processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
    const auto release = [](auto& dispatchers) {
        for (auto* const dispatcher : dispatchers) dispatcher->forgetAllPointersToPossiblyStaticObjects();
        // A dispatcher that is destroyed later finds itself in no list, which std::erase accepts.
        dispatchers.clear();
    };
    if (broadcast.state() == ManagerState::InitManagers) s_isAlive = true;
    if (broadcast.state() == ManagerState::ExitManagers) {
        // Comes before the release, so that new events are already turned away while the
        // dispatchers drop their observers one after the other.
        s_isAlive = false;
        release(m_constDispatchers);
        release(m_mutableDispatchers);
    }
    return 0;
}

void EventDispatcherManager::dumpEventDispatchers(ADumpContext& dc) {
    struct Registration {
        AString observer;
        const char* dispatcher;
        bool isDirect;
    };
    // An observer has an entry in its own dispatcher and in those that inherit it, so one id can
    // gather several registrations.
    vmk::Map<ObserverId, std::vector<Registration>> byId;
    const auto collect = [&](const auto& dispatchers) {
        for (const auto* const dispatcher : dispatchers)
            for (const auto& [id, entry] : dispatcher->m_observers)
                byId[id].push_back(
                    {entry.observer->getObserverName(), dispatcher->getUniqueName(), entry.isDirect});
    };

    dc.printf("%s", "<<< Event hierarchy >>>\n");
    {
        const auto indent = dc.addIndent(2);
        ConstEvent::getDispatcherStatic().dumpRecursive(dc);
        MutableEvent::getDispatcherStatic().dumpRecursive(dc);
    }
    dc.printf("%s", "\n<<< Observers >>>\n");
    {
        const auto indent = dc.addIndent(2);
        collect(m_constDispatchers);
        collect(m_mutableDispatchers);
        for (const auto& [id, registrations] : byId) {
            // There is always a first one, since an id enters the map only together with a
            // registration.
            const AString& first = registrations.front().observer;
            const bool isOneObserver =
                std::all_of(registrations.begin(), registrations.end(),
                            [&](const Registration& r) { return r.observer == first; });
            // Observers are compared by name. If all registrations of an id say "A", it is printed
            // once in front; with "A" and "B", each line gets its own name in brackets.
            if (isOneObserver) dc.printf("%s ", first);
            dc.printf("ObserverId=%s\n", id.getDescription());
            const auto deeper = dc.addIndent(3);
            for (const Registration& registration : registrations) {
                dc.printf("%s", registration.dispatcher);
                if (!registration.isDirect) dc.printf(" (inherited)");
                if (!isOneObserver) dc.printf(" (%s)", registration.observer);
                dc.printf("\n");
            }
        }
    }
    dc.printf("%s", "\n");
}
