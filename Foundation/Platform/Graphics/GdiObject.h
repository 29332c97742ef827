// The objects that are selected into a device context, and their handles. A handle is looked up before it is
// used, so one that was deleted makes a call fail. Handles may be made and deleted on any thread.
#pragma once

#include "Platform/Base/Types.h"

#include <memory>
#include <utility>

namespace platform {

class GdiObject {
public:
    virtual ~GdiObject() = default;
};

enum class GdiLifetime { UntilDeleted, Stock };

// Makes the address of the object a valid handle.
void registerGdiObject(std::shared_ptr<GdiObject> object, GdiLifetime lifetime = GdiLifetime::UntilDeleted);
// Returns a share in the object, which keeps it alive beyond its handle; null for a handle that is not valid.
std::shared_ptr<GdiObject> findGdiObject(const GdiObject* handle);
// The valid handles, without the stock objects.
int liveGdiObjectCount();

} // namespace platform

using HGDIOBJ = platform::GdiObject*;

// Ends the handle. A device context in which the object is selected keeps it; a stock object stays.
BOOL DeleteObject(HGDIOBJ object);

// Owns a handle.
class CGdiObject {
public:
    CGdiObject() = default;
    CGdiObject(const CGdiObject&) = delete;
    CGdiObject& operator=(const CGdiObject&) = delete;
    virtual ~CGdiObject() { DeleteObject(); }

    // Deletes the handle that it held before. Returns false, and keeps that, for a null handle.
    BOOL Attach(HGDIOBJ object);
    HGDIOBJ Detach() { return std::exchange(m_hObject, nullptr); }
    BOOL DeleteObject() { return m_hObject && ::DeleteObject(Detach()); }

    HGDIOBJ m_hObject = nullptr;
};
