#include "Bedrock/Managers/Events/EventDispatcher.h"

#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Managers/Events/EventDispatcherManager.h"

#include <algorithm>
#include <mutex>

namespace {
constinit std::mutex g_treeLock; // dispatchers are made on first use, on any thread
const TCHAR* const s_file = u"EventDispatcher";
} // namespace

constinit std::atomic<int> ObserverId::s_nextGenericId = 0;

AString ObserverId::getDescription() const {
    switch (m_type) {
    case Type::Uninitialized:
        return "(Uninitialized)";
    case Type::DocContext:
        return AString().format("(DocContext %d)", m_value);
    case Type::UILess:
        return AString().format("(UILess %d)", m_value);
    case Type::APIPreEvent:
        return AString().format("(APIPreEvent %d)", m_value);
    case Type::APIPostEvent:
        return AString().format("(APIPostEvent %d)", m_value);
    case Type::Generic:
        return AString().format("(Generic %d)", m_value);
    }
    dbgWarn("Unknown enum value. Please fix ObserverId::getDescription().");
    return AString().format("(UNKNOWN %d)", m_value);
}

template <class Policy>
EventDispatcher<Policy>::EventDispatcher(const char* uniqueName, EventDispatcher* parent)
    : m_uniqueName(uniqueName), m_parent(parent) {
    EventDispatcherManager& manager = getEventDispatcherManager();
    const std::lock_guard lock(g_treeLock);
    manager.addDispatcher(this);
    if (parent) parent->m_children.push_back(this);
}

template <class Policy>
EventDispatcher<Policy>::EventDispatcher(const EventDispatcher& other)
    : m_uniqueName(other.m_uniqueName), m_parent(other.m_parent), m_children(other.m_children),
      m_observers(other.m_observers), m_dispatchList(other.m_dispatchList), m_isCopy(true) {}

template <class Policy> EventDispatcher<Policy>::~EventDispatcher() {
    if (m_isCopy) return; // what it points to may be gone
    const std::lock_guard lock(g_treeLock);
    if (EventDispatcherManager* const manager = EventDispatcherManager::singletonIfExists())
        manager->removeDispatcher(this);
    if (m_parent) std::erase(m_parent->m_children, this);
    for (EventDispatcher* const child : m_children) child->m_parent = nullptr;
}

template <class Policy> bool EventDispatcher<Policy>::isDispatching() {
    return getEventDispatcherManager().isAlive();
}

template <class Policy> void EventDispatcher<Policy>::registerObserver(ObserverId id, Observer* pObserver) {
    const auto refuse = [](const char* message) {
        throw ArgumentException(FunctionId(s_file, __LINE__, "EventDispatcher::registerObserver"), "id",
                                message);
    };
    if (!id.isValid())
        refuse("id is not valid. A valid ObserverId can be constructed with "
               "EventDispatcher::generateDynamicObserverId().");
    if (!pObserver)
        throw ArgumentNullException(FunctionId(s_file, __LINE__, "EventDispatcher::registerObserver"),
                                    "pObserver");
    const auto found = m_observers.find(id);
    if (found != m_observers.end() && found->second.isDirect)
        refuse("This event already has an observer linked to this id");
    registerObserverInternal(id, pObserver, true);
}

template <class Policy>
void EventDispatcher<Policy>::registerObserverInternal(ObserverId id, Observer* observer, bool isDirect) {
    const auto found = m_observers.find(id);
    if (found != m_observers.end()) {
        if (found->second.isDirect) return; // holds for the dispatchers below as well
        m_dispatchList[found->second.slot] = nullptr;
    }
    const auto free = std::find(m_dispatchList.begin(), m_dispatchList.end(), nullptr);
    const std::size_t slot = std::size_t(free - m_dispatchList.begin());
    if (free == m_dispatchList.end())
        m_dispatchList.push_back(observer);
    else
        *free = observer;
    m_observers[id] = {observer, isDirect, slot};
    for (EventDispatcher* const child : m_children) child->registerObserverInternal(id, observer, false);
}

template <class Policy> void EventDispatcher<Policy>::unregisterObserver(ObserverId id, Observer* pObserver) {
    const auto found = m_observers.find(id);
    if (found == m_observers.end()) return;
    if (!found->second.isDirect || found->second.observer != pObserver)
        throw ArgumentException(
            FunctionId(s_file, __LINE__, "EventDispatcher::unregisterObserver"), "pObserver",
            "unregisterObserver() was called in a different way from registerObserverDynamic()");
    unregisterObserverInternal(id, pObserver, true);
    if (!m_parent) return;
    const auto inherited = m_parent->m_observers.find(id);
    if (inherited != m_parent->m_observers.end())
        registerObserverInternal(id, inherited->second.observer, false);
}

template <class Policy>
void EventDispatcher<Policy>::unregisterObserverInternal(ObserverId id, Observer* observer, bool isDirect) {
    const auto found = m_observers.find(id);
    if (found == m_observers.end() || found->second.isDirect != isDirect) return; // it has one of its own
    if (found->second.observer != observer)
        throw InternalException(FunctionId(s_file, __LINE__, "EventDispatcher::unregisterObserverInternal"),
                                "Expected this different EventObserver to be an override");
    m_dispatchList[found->second.slot] = nullptr;
    m_observers.erase(found);
    for (EventDispatcher* const child : m_children) child->unregisterObserverInternal(id, observer, false);
}

template <class Policy> void EventDispatcher<Policy>::forgetAllPointersToPossiblyStaticObjects() {
    const std::lock_guard lock(g_treeLock);
    m_uniqueName = nullptr;
    if (m_parent) std::erase(m_parent->m_children, this);
    m_parent = nullptr;
    for (EventDispatcher* const child : m_children) child->m_parent = nullptr;
    m_children.clear();
    m_observers.clear();
    m_dispatchList.clear();
}

template <class Policy> void EventDispatcher<Policy>::dumpRecursive(ADumpContext& dc) const {
    dc.printf("%s\n", m_uniqueName);
    const auto indent = dc.addIndent(3);
    for (const EventDispatcher* const child : m_children) child->dumpRecursive(dc);
}

template class EventDispatcher<ConstEventPolicy>;
template class EventDispatcher<MutableEventPolicy>;
