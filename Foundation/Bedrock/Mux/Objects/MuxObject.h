// The root of the objects through which threads reach model data. TypeGraph.h shows how they hang together,
// and ChannelAccess.h how they are made and used. Each is held by one MuxOwner.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"
#include "Bedrock/Core/Values/Err.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

namespace Mux {

class ChannelAccess;
class MuxOwner;

// A false condition is a fatal diagnostic. Should that return, DbgCrashException is thrown.
inline void require(bool condition, SourcePlace place = SourcePlace::current()) {
    if (condition) return;
    dbgAssertionFailed(place);
    throw DbgCrashException();
}

template <class T> T& required(T* pointer, SourcePlace place = SourcePlace::current()) {
    require(pointer != nullptr, place);
    return *pointer;
}

class MuxObject {
public:
    BEDROCK_CLASS_ALLOCATION
    MuxObject(const MuxObject&) = delete;
    MuxObject& operator=(const MuxObject&) = delete;
    virtual ~MuxObject() = default;

    // Called by MuxSeeder::dispose before the instantiator destroys the object, but not when a sweep erases
    // it.
    virtual Err onMuxDetach(ChannelAccess&) { return Err::Success; }
    // Called on every surviving object at the end of a sweep. The result is ignored.
    virtual Err refreshCachedLinks(ChannelAccess&) { return Err::Success; }
    Err onMuxAttach(ChannelAccess&) { return Err::Success; }

    // Null before an owner adopts the object, and in its destructor.
    MuxOwner* selfOwner() const { return m_selfOwner; }
    // Having no owner is a fatal diagnostic.
    MuxOwner& requiredOwner() const { return required(m_selfOwner); }
    UINT getTemplateSlot() const; // 0 without an owner

protected:
    MuxObject() = default;

private:
    friend class MuxOwner;

    MuxOwner* m_selfOwner = nullptr;
};

} // namespace Mux
