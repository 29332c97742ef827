// Owns observers by their names. One that is registered with a dispatcher unregisters itself in its
// destructor.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Managers/Events/EventDispatcher.h"

class EventObserverMap {
public:
    using Observer = EventObserver<MutableEventPolicy>;

    EventObserverMap() = default;
    ~EventObserverMap(); // deletes them in the order of their names

    // Takes ownership of the observer. If its name is already taken, throws and leaves it with the caller.
    void setObserver(Owner<Observer>& oObserver);
    Observer* getObserver(const AString& name) const; // null when there is none
    void releaseObserver(const AString& name);

private:
    vmk::Map<AString, Owner<Observer>> m_observers;
};
