/*
 * Delivers events to observers while other threads may be changing the registrations. Each
 * dispatcher keeps its observers twice: in a map by id, for registration, and in blocks of atomic
 * places, which are read without a lock when an event is raised. Registering and unregistering
 * update both and pass the change down the tree, until a dispatcher has an observer of its own
 * under that id. Once threads share a dispatcher, callTracked notes each observer in a Call record
 * before calling it. unregisterObserver clears the place, releases the lock and then waits in
 * awaitCalls for records that still name the observer.
 */
#include "Bedrock/Managers/Events/EventDispatcher.h"

#include "Bedrock/Core/Life/ThreadLocal.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Managers/Events/EventDispatcherManager.h"
#include "Platform/Threads/ForkSafety.h"
#include "Platform/Threads/Threads.h"

#include <algorithm>
#include <chrono>
#include <linux/membarrier.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

// Is not recursive: the internal functions count on their caller to hold it. Events are delivered
// without it, so observers may register others.
constinit std::mutex g_treeLock; // of all dispatchers' links and observers
const TCHAR* const s_file = u"EventDispatcher";

// Of the thread that loaded the library.
[[gnu::tls_model("initial-exec")]] constinit thread_local bool t_isMainThread = false;
[[gnu::constructor]] void markMainThread() { t_isMainThread = true; }

// Which observer a thread is calling. A thread has a record for each level of events that observers raise in
// turn, and leaves them to others when it ends.
struct Call {
    std::atomic<const void*> observer = nullptr;
    std::atomic<pthread_t> thread = 0;
    std::atomic<const void*> awaited = nullptr; // whose calls the thread waits for, as it unregisters it
    Call* next = nullptr;                       // of all records
    Call* nextFree = nullptr;                   // of the thread's that are not in use
};

constinit std::atomic<Call*> g_calls = nullptr; // never freed
[[gnu::tls_model("initial-exec")]] constinit thread_local Call* t_freeCalls = nullptr;

struct LeaveCalls final : Published<LeaveCalls, ThreadLocalSingleton> {
    void detachFromThread() override {
        while (Call* const call = t_freeCalls) {
            // The record is unlinked before it is given up: once thread is 0, another thread may
            // claim it and write nextFree.
            t_freeCalls = std::exchange(call->nextFree, nullptr);
            call->thread = 0;
        }
    }
};

// Is needed when all of the thread's records are in use: for its first tracked event, and for each
// level deeper than it has reached before. Three nested events take three records, which the
// thread's later events use again.
[[gnu::noinline]] Call* acquireCall() {
    LeaveCalls::singleton();
    platform::hearThreadEnd();
    for (Call* call = g_calls; call; call = call->next) {
        pthread_t nobody = 0;
        if (call->thread.compare_exchange_strong(nobody, pthread_self())) return call;
    }
    Call* const call = new Call{.thread = pthread_self(), .next = g_calls};
    while (!g_calls.compare_exchange_weak(call->next, call)) {}
    return call;
}

// To call an observer costs two plain writes: awaitCalls orders them for both sides.
class Calling {
public:
    Calling() : m_call(t_freeCalls ? t_freeCalls : acquireCall()) { t_freeCalls = m_call->nextFree; }
    Calling(const Calling&) = delete;
    Calling& operator=(const Calling&) = delete;
    ~Calling() {
        m_call->observer.store(nullptr, std::memory_order_release);
        m_call->nextFree = t_freeCalls;
        t_freeCalls = m_call;
    }

    // Returns the observer of the place, which stays until the next call.
    template <class T> T* begin(const std::atomic<T*>& place) const {
        // The observer is announced first, then the place is read again. If it has changed in
        // between, unregisterObserver may have checked the records before the announcement
        // arrived, so the attempt is dropped and the new content announced instead.
        for (;;) {
            T* const observer = place.load(std::memory_order_relaxed);
            m_call->observer.store(observer, std::memory_order_release);
            // Only keeps the compiler from moving the second read before the store. The processor
            // may still do so, which the barrier in awaitCalls makes up for.
            std::atomic_signal_fence(std::memory_order_seq_cst);
            if (place.load(std::memory_order_acquire) == observer) [[likely]]
                return observer;
        }
    }

private:
    Call* const m_call;
};

bool isCallingOnThisThread(const void* observer) {
    for (const Call* call = g_calls; call; call = call->next)
        if (observer && call->observer == observer && call->thread == pthread_self()) return true;
    return false;
}

void noteAwaited(const void* observer) {
    // Marks the records of all levels: another thread may be waiting for an outer call while an
    // inner one does the unregistering.
    for (Call* call = g_calls; call; call = call->next)
        if (call->thread == pthread_self()) call->awaited = observer;
}

// Waits until no other thread calls the observer, which is in no place any more. Calls that wait here for
// each other go on. So does everybody after 5 seconds: the observer may be stuck, or need what the caller
// has.
void awaitCalls(const void* observer) {
    if (!observer || !g_calls) return;
    // Puts a full memory barrier into every running thread of the process. After it, either a
    // caller's announcement is visible here, or that caller sees the changed place. So it must
    // come after the place is cleared and before the records are read.
    if (syscall(SYS_membarrier, MEMBARRIER_CMD_PRIVATE_EXPEDITED, 0, 0))
        usleep(1000); // by then the other processors' writes have arrived as well
    noteAwaited(observer);
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(5);
    // Say thread 1 is in observer X and unregisters Y, while thread 2 is in Y and unregisters X.
    // Thread 1 finds thread 2's record with Y and awaited X, which it is calling itself, so it
    // goes on at once. Calls on the own thread are skipped, or an observer that unregisters itself
    // would wait for its own return. All records share one end, so several stuck calls do not add
    // up.
    for (const Call* call = g_calls; call; call = call->next)
        while (call->observer == observer && call->thread != pthread_self() &&
               !isCallingOnThisThread(call->awaited) && std::chrono::steady_clock::now() < end)
            usleep(100);
    noteAwaited(nullptr);
}

// A forked child has no other thread that could end a call.
void forgetCallsOfOthers() {
    // Records copied in the middle of a call would otherwise hold up awaitCalls in the child for
    // the full time.
    for (Call* call = g_calls; call; call = call->next)
        if (call->thread != pthread_self()) call->observer = nullptr;
}

[[gnu::constructor]] void prepare() {
    // The kernel refuses the expedited command to a process that has not registered for it, and
    // awaitCalls would then sleep each time.
    syscall(SYS_membarrier, MEMBARRIER_CMD_REGISTER_PRIVATE_EXPEDITED, 0, 0); // for awaitCalls
    platform::releaseInForkedChildren<g_treeLock>();
    pthread_atfork(nullptr, nullptr, forgetCallsOfOthers);
}

} // namespace

// Values need to differ only within a type: UILess 0 and Generic 0 are different ids, as the type
// is compared first.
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

// Free places are copied too, which keeps the order of calls. The entries are then pointed to the
// copy's own places, or a registration in the copy would write into the original's.
template <class Policy>
EventDispatcher<Policy>::EventDispatcher(const EventDispatcher& other)
    : m_uniqueName(other.m_uniqueName), m_parent(other.m_parent), m_children(other.m_children),
      m_observers(other.m_observers), m_isCopy(true) {
    for (const Places& block : other.m_dispatchList)
        for (std::size_t i = 0; i < block.used; ++i) {
            Place* const own = appendPlace();
            *own = block.places[i].load();
            for (auto& [id, entry] : m_observers)
                if (entry.place == &block.places[i]) entry.place = own;
        }
}

template <class Policy> EventDispatcher<Policy>::~EventDispatcher() {
    if (m_isCopy) return; // what it points to may be gone
    const std::lock_guard lock(g_treeLock);
    if (EventDispatcherManager* const manager = EventDispatcherManager::singletonIfExists())
        manager->removeDispatcher(this);
    if (m_parent) std::erase(m_parent->m_children, this);
    for (EventDispatcher* const child : m_children) child->m_parent = nullptr;
}

template <class Policy> bool EventDispatcher<Policy>::isDispatching() {
    // Comes before raiseEvent reads m_isShared, so that the first event from another thread is
    // already tracked.
    noteThread();
    return EventDispatcherManager::isAlive();
}

template <class Policy>
void EventDispatcher<Policy>::callTracked(Event& event, const Places* block, std::size_t i) const {
    const Calling calling;
    // Goes on where raiseEvent stopped: from i = 5, it visits places 5 to 15 of a full block, then
    // the next block from 0.
    for (; block; block = block->next, i = 0)
        for (; i < block->used; ++i)
            if (Observer* const observer = calling.begin(block->places[i])) observer->handleEvent(event);
}

template <class Policy> void EventDispatcher<Policy>::noteThread() {
    if (!t_isMainThread && !m_isShared.load(std::memory_order_relaxed)) m_isShared = true;
}

// A block's used count never shrinks: 17 registrations in a row fill blocks of 16 and 1, and after
// 3 removals this still returns 17.
template <class Policy> int EventDispatcher<Policy>::getObserversCount() const {
    std::size_t count = 0;
    for (const Places* block = m_firstPlaces; block; block = block->next) count += block->used;
    return int(count);
}

// The new place is null until the caller fills it, so a raising thread that already sees the
// higher count just skips it.
template <class Policy> auto EventDispatcher<Policy>::appendPlace() -> Place* {
    if (m_dispatchList.empty() || m_dispatchList.back().used == std::size(m_dispatchList.back().places)) {
        std::atomic<Places*>& link = m_dispatchList.empty() ? m_firstPlaces : m_dispatchList.back().next;
        link = &m_dispatchList.emplace_back();
    }
    Places& last = m_dispatchList.back();
    return &last.places[last.used++];
}

template <class Policy> auto EventDispatcher<Policy>::findFreePlace() -> Place* {
    for (Places& block : m_dispatchList)
        for (std::size_t i = 0; i < block.used; ++i)
            if (!block.places[i]) return &block.places[i];
    return appendPlace();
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
    std::unique_lock lock(g_treeLock);
    const auto found = m_observers.find(id);
    if (found != m_observers.end() && found->second.isDirect) {
        lock.unlock();
        refuse("This event already has an observer linked to this id");
    }
    registerObserverInternal(id, pObserver, true);
}

template <class Policy>
void EventDispatcher<Policy>::registerObserverInternal(ObserverId id, Observer* observer, bool isDirect) {
    const auto found = m_observers.find(id);
    if (found != m_observers.end() && found->second.isDirect) return; // holds for the dispatchers below too
    // Must precede the store to the place: a thread that reads the new observer there with acquire
    // order then also sees m_isShared set, and tracks the call.
    noteThread();
    // In the place of the former observer, an event that is raised meanwhile reaches one of the two.
    Place* const place = found != m_observers.end() ? found->second.place : findFreePlace();
    *place = observer;
    m_observers[id] = {observer, isDirect, place};
    for (EventDispatcher* const child : m_children) child->registerObserverInternal(id, observer, false);
}

template <class Policy> void EventDispatcher<Policy>::unregisterObserver(ObserverId id, Observer* pObserver) {
    std::unique_lock lock(g_treeLock);
    const auto found = m_observers.find(id);
    if (found == m_observers.end()) {
        lock.unlock();
        return awaitCalls(pObserver); // it may have unregistered itself in a call that goes on
    }
    if (!found->second.isDirect || found->second.observer != pObserver) {
        lock.unlock();
        throw ArgumentException(
            FunctionId(s_file, __LINE__, "EventDispatcher::unregisterObserver"), "pObserver",
            "unregisterObserver() was called in a different way from registerObserverDynamic()");
    }
    // The id falls back to the parent's observer. With X at the parent and Y here, removing Y puts
    // X into Y's place, and into those of children that inherited Y. The entry must first be
    // marked as inherited, or registerObserverInternal would return at once.
    if (m_parent && m_parent->m_observers.contains(id)) {
        found->second.isDirect = false;
        registerObserverInternal(id, m_parent->m_observers.find(id)->second.observer, false);
    } else {
        unregisterObserverInternal(id, pObserver, true);
    }
    // The observer that is waited for may itself need the lock to register or unregister
    // something, and could not finish while it is held here.
    lock.unlock();
    awaitCalls(pObserver);
}

template <class Policy>
void EventDispatcher<Policy>::unregisterObserverInternal(ObserverId id, Observer* observer, bool isDirect) {
    const auto found = m_observers.find(id);
    if (found == m_observers.end() || found->second.isDirect != isDirect) return; // it has one of its own
    if (found->second.observer != observer)
        throw InternalException(FunctionId(s_file, __LINE__, "EventDispatcher::unregisterObserverInternal"),
                                "Expected this different EventObserver to be an override");
    noteThread();
    *found->second.place = nullptr;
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
    // A thread may still be walking the blocks. New events now find no first block, a walk under
    // way finds only null places, and splice moves the list nodes without copying or freeing them,
    // so the walk's pointers stay valid.
    m_firstPlaces = nullptr;
    for (Places& block : m_dispatchList)
        for (Place& place : block.places) place = nullptr;
    m_formerDispatchList.splice(m_formerDispatchList.end(), m_dispatchList);
}

template <class Policy> void EventDispatcher<Policy>::dumpRecursive(ADumpContext& dc) const {
    dc.printf("%s\n", m_uniqueName);
    const auto indent = dc.addIndent(3);
    for (const EventDispatcher* const child : m_children) child->dumpRecursive(dc);
}

// The member functions are defined in this file, so a further policy needs its own line here to
// link.
template class EventDispatcher<ConstEventPolicy>;
template class EventDispatcher<MutableEventPolicy>;
