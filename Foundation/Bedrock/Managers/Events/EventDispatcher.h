// How events reach their observers. Each event class has one dispatcher. Dispatchers form a tree like the
// classes, so an observer of a base class is also notified of the events of derived classes.
//
// An observer is registered under an id. Another observer that is registered under the same id for a derived
// class replaces it there. Dispatchers created after a registration do not inherit it.
#pragma once

#include "Bedrock/Core/Containers/FriendOf.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Text/AString.h"

#include <atomic>
#include <vector>

class ADumpContext;
class ConstEvent;
class DocContextTypeObject; // the application's
class MutableEvent;

struct ConstEventPolicy {
    using Root = ConstEvent;
    using Event = const ConstEvent; // observers read it
};
struct MutableEventPolicy {
    using Root = MutableEvent;
    using Event = MutableEvent; // observers may modify it
};

class ObserverId {
public:
    struct Type {
        enum Enum { Uninitialized = -1, DocContext, UILess, APIPreEvent, APIPostEvent, Generic };
    };

    ObserverId() = default;
    static ObserverId getDocContextObserverId(int context, FriendOf<DocContextTypeObject>) {
        return {Type::DocContext, context};
    }
    static ObserverId getUILessObserverId() { return {Type::UILess, 0}; }
    static ObserverId getAPIPreEventObserverId() { return {Type::APIPreEvent, -1}; }
    static ObserverId getAPIPostEventObserverId() { return {Type::APIPostEvent, -1}; }
    static ObserverId generateGenericObserverId() { return {Type::Generic, s_nextGenericId++}; }

    bool isValid() const { return m_type != Type::Uninitialized; }
    AString getDescription() const;
    friend auto operator<=>(const ObserverId&, const ObserverId&) = default;

private:
    ObserverId(Type::Enum type, int value) : m_type(type), m_value(value) {}

    static std::atomic<int> s_nextGenericId;

    Type::Enum m_type = Type::Uninitialized;
    int m_value = -1;
};

template <class Policy> class EventObserver {
public:
    virtual ~EventObserver() = default; // the observer must be unregistered first
    virtual AString getObserverName() const = 0;
    virtual void handleEvent(typename Policy::Event& event) = 0;
};

template <class Policy> class EventDispatcher {
public:
    using Event = typename Policy::Event;
    using Observer = EventObserver<Policy>;

    // The name must outlive the dispatcher.
    EventDispatcher(const char* uniqueName, EventDispatcher* parent);
    EventDispatcher(const EventDispatcher& other); // on nobody's list
    EventDispatcher& operator=(const EventDispatcher&) = delete;
    virtual ~EventDispatcher();

    void registerObserver(ObserverId id, Observer* pObserver);
    void unregisterObserver(ObserverId id, Observer* pObserver);

    // Observers are called in order of registration, except that a new one takes the first freed slot. They
    // may register and unregister observers during the call.
    void raiseEvent(typename Policy::Event& event, FriendOf<typename Policy::Root>) {
        if (!isDispatching()) return;
        for (std::size_t slot = 0; slot < m_dispatchList.size(); ++slot)
            if (Observer* const observer = m_dispatchList[slot]) observer->handleEvent(event);
    }

    const char* getUniqueName() const { return m_uniqueName; }
    EventDispatcher* getASuper() { return m_parent; }
    int getObserversCount() const { return int(m_dispatchList.size()); } // with places that are free

private:
    friend class EventDispatcherManager;

    struct ObserverEntry {
        Observer* observer;
        bool isDirect;    // registered here, not with an ancestor
        std::size_t slot; // in m_dispatchList
    };

    static bool isDispatching();
    void registerObserverInternal(ObserverId id, Observer* observer, bool isDirect);
    void unregisterObserverInternal(ObserverId id, Observer* observer, bool isDirect);
    void forgetAllPointersToPossiblyStaticObjects();
    void dumpRecursive(ADumpContext& dc) const;

    const char* m_uniqueName;
    EventDispatcher* m_parent;
    std::vector<EventDispatcher*> m_children;
    vmk::Map<ObserverId, ObserverEntry> m_observers;
    std::vector<Observer*> m_dispatchList; // null: a free place
    bool m_isCopy = false;
};

extern template class EventDispatcher<ConstEventPolicy>;
extern template class EventDispatcher<MutableEventPolicy>;
