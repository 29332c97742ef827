// Keeps every event dispatcher and enables dispatching from "InitManagers" to "ExitManagers". After that the
// dispatchers drop their links and observers, so that all may be destroyed in any order.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Managers/Events/EventDispatcher.h"

class BroadcastManagerStateChange;

class EventDispatcherManager : public Published<EventDispatcherManager, Manage> {
public:
    const char* getManagerName() const override { return "EventDispatcherManager"; }
    static void establishPrecursors();

    static bool isAlive() { return s_isAlive.load(std::memory_order_relaxed); }

    template <class Policy> void addDispatcher(EventDispatcher<Policy>* dispatcher) {
        all(dispatcher).push_back(dispatcher);
    }
    template <class Policy> void removeDispatcher(EventDispatcher<Policy>* dispatcher) {
        std::erase(all(dispatcher), dispatcher);
    }

    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast);
    // The tree of dispatchers, then the observers by their ids.
    void dumpEventDispatchers(ADumpContext& dc);

private:
    template <class Policy> using Dispatchers = std::vector<EventDispatcher<Policy>*>;
    Dispatchers<ConstEventPolicy>& all(const EventDispatcher<ConstEventPolicy>*) {
        return m_constDispatchers;
    }
    Dispatchers<MutableEventPolicy>& all(const EventDispatcher<MutableEventPolicy>*) {
        return m_mutableDispatchers;
    }

    static std::atomic<bool> s_isAlive; // every event asks
    Dispatchers<ConstEventPolicy> m_constDispatchers;
    Dispatchers<MutableEventPolicy> m_mutableDispatchers;
};

inline EventDispatcherManager& getEventDispatcherManager() { return EventDispatcherManager::singleton(); }
