// How events reach their observers. Each event class has one dispatcher. Dispatchers form a tree like the
// classes, so an observer of a base class is also notified of the events of derived classes.
//
// An observer is registered under an id. Another observer that is registered under the same id for a derived
// class replaces it there. Dispatchers created after a registration do not inherit it.
//
// Events may be raised, and observers registered and unregistered, on any thread. An observer is called on
// the thread that raises the event.
#pragma once

#include "Bedrock/Core/Containers/FriendOf.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Text/AString.h"

#include <atomic>
#include <list>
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
    // Waits while another thread is calling the observer, but no longer than 5 seconds, and no other thread
    // calls it afterwards. So do not hold a lock that the observer needs. Observers that remove each other on
    // two threads do not wait. (An event that only the main thread has raised and observed so far is not
    // waited for.)
    void unregisterObserver(ObserverId id, Observer* pObserver);

    // Observers are called in order of registration, except that a new one takes the place of the one that it
    // replaces, or else the first freed place. They may register and unregister observers during the call.
    void raiseEvent(Event& event, FriendOf<typename Policy::Root>) {
        if (!m_firstPlaces || !isDispatching()) return;
        for (const Places* block = m_firstPlaces; block; block = block->next)
            for (std::size_t i = 0; i < block->used; ++i)
                if (Observer* const observer = block->places[i].load(std::memory_order_acquire)) {
                    if (m_isShared.load(std::memory_order_relaxed)) return callTracked(event, block, i);
                    observer->handleEvent(event);
                }
    }

    const char* getUniqueName() const { return m_uniqueName; }
    EventDispatcher* getASuper() { return m_parent; }
    int getObserversCount() const; // with places that are free

private:
    friend class EventDispatcherManager;

    // Other threads read the places without a lock, so none moves, and none is freed before the dispatcher.
    using Place = std::atomic<Observer*>; // null: free
    struct Places {
        Place places[16] = {};
        std::atomic<std::size_t> used = 0;
        std::atomic<Places*> next = nullptr;
    };
    struct ObserverEntry {
        Observer* observer;
        bool isDirect; // registered here, not with an ancestor
        Place* place;
    };

    void noteThread(); // the calling one, for m_isShared
    bool isDispatching();
    void callTracked(Event& event, const Places* block, std::size_t i) const; // from this place on
    Place* appendPlace();
    Place* findFreePlace();
    void registerObserverInternal(ObserverId id, Observer* observer, bool isDirect);
    void unregisterObserverInternal(ObserverId id, Observer* observer, bool isDirect);
    void forgetAllPointersToPossiblyStaticObjects();
    void dumpRecursive(ADumpContext& dc) const;

    const char* m_uniqueName;
    EventDispatcher* m_parent;
    std::vector<EventDispatcher*> m_children;
    vmk::Map<ObserverId, ObserverEntry> m_observers;
    std::list<Places> m_dispatchList;
    std::list<Places> m_formerDispatchList; // of before the end of the managers
    std::atomic<Places*> m_firstPlaces = nullptr;
    // Set once another thread than the main one raises the event or observes it. Only then are calls tracked
    // for unregisterObserver, which takes up to twice the time.
    std::atomic<bool> m_isShared = false;
    bool m_isCopy = false;
};

extern template class EventDispatcher<ConstEventPolicy>;
extern template class EventDispatcher<MutableEventPolicy>;
