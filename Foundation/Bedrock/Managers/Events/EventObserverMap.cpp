/*
 * Keeps at most one observer for each name and deletes it on release or with the map; lookups lend
 * out a plain pointer that is valid until then.
 */
#include "Bedrock/Managers/Events/EventObserverMap.h"

#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

EventObserverMap::~EventObserverMap() {
    while (!m_observers.empty()) m_observers.erase(m_observers.begin());
}

void EventObserverMap::setObserver(Owner<Observer>& oObserver) {
    const FunctionId function(u"Events", __LINE__, "EventObserverMap::setObserver");
    if (!oObserver) throw ArgumentNullException(function, "oObserver");
    // A new name gets an empty entry here, so a filled one means a duplicate. Ownership moves only
    // after both checks.
    Owner<Observer>& place = m_observers[oObserver->getObserverName()];
    if (place) throw InvalidOperationException(function, "The observer was already created!");
    place = std::move(oObserver);
}

EventObserverMap::Observer* EventObserverMap::getObserver(const AString& name) const {
    const auto found = m_observers.find(name);
    return found == m_observers.end() ? nullptr : found->second.get();
}

void EventObserverMap::releaseObserver(const AString& name) {
    // Releasing an unknown name only warns.
    if (!m_observers.erase(name))
        dbgWarn(__LINE__, u"Events", "the observer for this event was already released/removed");
}
