/*
 * Releases and destroys objects through the class that their field declares, and finds the
 * reference count inside them by its offset in that class.
 */
#include "Bedrock/Archive/Graph/DynamicObject.h"

#include "Bedrock/Archive/Dictionary/ADDEntry.h"
#include "Bedrock/Core/Ownership/RefPtr.h"

namespace Archive {

void destroyDynamicObject(void* object, const ARuntimeClass* declared) {
    if (declared->hasFlag(ClassFlag::KindOfAObject))
        delete static_cast<AObject*>(object);
    else
        declared->destroyObject(object);
}

void releaseOwned(void** pointer, const ADDEntry& entry) {
    // Set to null before anything is destroyed, so that code run by the destruction finds no
    // dangling pointer here. For a field that is no owner, this is all that happens.
    void* const object = std::exchange(*pointer, nullptr);
    if (!object || !entry.IsOwner()) return;
    const ARuntimeClass* const declared = entry.GetRefClass();
    if (entry.getPointerType() == APointerType::RefCounted) {
        ThreadSafeReferenceCount* const count = referenceCountOf(object, declared);
        if (!count || !count->removeReference()) return;
    }
    destroyDynamicObject(object, declared);
}

ThreadSafeReferenceCount* referenceCountOf(void* object, const ARuntimeClass* cls) {
    // A negative offset means that the class has no count.
    const int offset = cls->getRefCountOffset();
    return offset < 0 ? nullptr
                      : reinterpret_cast<ThreadSafeReferenceCount*>(static_cast<char*>(object) + offset);
}

} // namespace Archive
