/*
 * Passes each notification of the web-services library on to a list of observers, through one
 * process-wide object. Adding and removing edit the list under the lock and then call
 * `updateRegistration`, which brings the registration with the library in line with the list.
 * `notify` walks a copy of the list whose entries are shared, so an observer removed during its
 * own callback lives until that walk ends.
 */
#include "Bedrock/Cloud/SignOn/WebServicesObservers.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/Base/IgnoreFailure.h"
#include "Platform/Base/NeverDestroyed.h"

#include <algorithm>
#include <functional>

using Corvanta::WebServices::WebServicesManager;

namespace observers_impl {

NativeWebServicesObserver& NativeWebServicesObserver::instance() {
    static NeverDestroyed<NativeWebServicesObserver> observer; // the library's threads may outlive ours
    return *observer;
}

void NativeWebServicesObserver::add(Owner<ICvWebServicesObserver>& observer, Place place) {
    if (!observer) return;
    // The id is asked for before locking because it is the observer's own code, and the mutex is
    // not recursive.
    const GUIDvalue id = observer->getId();
    {
        const std::lock_guard lock(m_lock);
        // With a duplicate id the function returns before the move, so the caller's `observer` is
        // left as it was.
        if (std::ranges::find(m_entries, id, &Entry::id) != m_entries.end()) return;
        const auto position = place == Place::First ? m_entries.begin() : m_entries.end();
        (*m_entries.insert(position, std::make_shared<Entry>(id)))->observer = std::move(observer);
    }
    updateRegistration();
}

void NativeWebServicesObserver::remove(const GUIDvalue& id) {
    std::shared_ptr<Entry> removed; // destroyed outside the lock
    {
        const std::lock_guard lock(m_lock);
        const auto found = std::ranges::find(m_entries, id, &Entry::id);
        if (found == m_entries.end()) return;
        removed = std::move(*found);
        m_entries.erase(found);
    }
    updateRegistration();
}

void NativeWebServicesObserver::removeAll() {
    Entries removed;
    {
        const std::lock_guard lock(m_lock);
        // After the swap the old entries are destroyed at return, when the lock is free again,
        // since an observer's destructor may call back into this class.
        removed.swap(m_entries);
    }
    updateRegistration();
}

// One thread at a time calls the library, and repeats until the changes that others made meanwhile are
// applied.
void NativeWebServicesObserver::updateRegistration() {
    WebServicesManager* const manager = WebServicesManager::GetInstance();
    std::unique_lock lock(m_lock);
    // Without a manager the list is kept but nothing is registered, so a later call has to do it.
    if (!manager || m_isUpdatingRegistration) return;
    m_isUpdatingRegistration = true;
    // Equal values mean a mismatch. After the first add, false == false leads to `AddObserver`; if
    // that observer is removed meanwhile, true == true leads to another round with
    // `RemoveObserver`.
    while (m_isRegistered == m_entries.empty()) {
        const bool isWanted = !m_entries.empty();
        lock.unlock();
        if (isWanted)
            manager->AddObserver(this);
        else
            manager->RemoveObserver(this);
        lock.lock();
        m_isRegistered = isWanted;
    }
    m_isUpdatingRegistration = false;
}

template <class Notification> void NativeWebServicesObserver::notify(Notification notification) {
    std::unique_lock lock(m_lock);
    const Entries entries = m_entries;
    lock.unlock();
    for (const std::shared_ptr<Entry>& entry : entries) {
        lock.lock();
        // Looks for the same entry, not the same id, so an observer put in during this walk under
        // an old id is not called for it.
        const bool isStillListed = std::ranges::find(m_entries, entry) != m_entries.end();
        lock.unlock();
        // An exception must not pass through the library that notifies.
        if (isStillListed && !ignoreFailure([&] { std::invoke(notification, *entry->observer); }))
            dbgWarn(
                AString().format("An observer of the web services has failed: %s", entry->id.asAString()));
    }
}

bool NativeWebServicesObserver::AboutToLogout() {
    bool isAllowed = true;
    // `&=` does not short-circuit, so the remaining observers are still asked after one has
    // refused.
    notify([&](ICvWebServicesObserver& observer) { isAllowed &= observer.AboutToLogout(); });
    return isAllowed;
}

} // namespace observers_impl
