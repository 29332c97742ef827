/*
 * Keeps a table from the addresses of live objects to shares in them, guarded by one mutex.
 * Registering adds an entry, a lookup copies its share out under the lock, and deletion removes
 * it, so an object lives on while a caller or a context still holds a share.
 */
#include "Platform/Graphics/GdiObject.h"

#include "Platform/Base/NeverDestroyed.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>

namespace {

struct Handles {
    struct Entry {
        std::shared_ptr<platform::GdiObject> object;
        platform::GdiLifetime lifetime;
    };
    std::mutex mutex;
    std::unordered_map<const platform::GdiObject*, Entry> entries;
};

Handles& handles() {
    static NeverDestroyed<Handles> s_handles;
    return *s_handles;
}

} // namespace

namespace platform {

void registerGdiObject(std::shared_ptr<GdiObject> object, GdiLifetime lifetime) {
    // Taken before the move below empties `object`.
    const GdiObject* const handle = object.get();
    const std::lock_guard lock(handles().mutex);
    handles().entries[handle] = {std::move(object), lifetime};
}

// The address is just a key and is never followed, so a stale handle can be passed in.
std::shared_ptr<GdiObject> findGdiObject(const GdiObject* handle) {
    const std::lock_guard lock(handles().mutex);
    const auto found = handles().entries.find(handle);
    return found == handles().entries.end() ? nullptr : found->second.object;
}

int liveGdiObjectCount() {
    const std::lock_guard lock(handles().mutex);
    return int(std::ranges::count_if(
        handles().entries, [](const auto& entry) { return entry.second.lifetime != GdiLifetime::Stock; }));
}

} // namespace platform

BOOL DeleteObject(HGDIOBJ object) {
    std::shared_ptr<platform::GdiObject> last; // destroyed after the lock is released
    const std::lock_guard lock(handles().mutex);
    const auto found = handles().entries.find(object);
    if (found == handles().entries.end()) {
        SetLastError(ERROR_INVALID_HANDLE);
        return false;
    }
    // Reports success although the entry stays, so callers may delete whatever SelectObject gave
    // them.
    if (found->second.lifetime == platform::GdiLifetime::Stock) return true;
    last = std::move(found->second.object);
    handles().entries.erase(found);
    return true;
}

BOOL CGdiObject::Attach(HGDIOBJ object) {
    if (!object) return false;
    // Attaching the handle that is already held must not delete it.
    if (object != m_hObject) DeleteObject();
    m_hObject = object;
    return true;
}
