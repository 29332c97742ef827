// Operations on an object that is known by its address and by the class of the field that points to it.
#pragma once

#include "Bedrock/Core/Life/AObject.h"

class ADDEntry;
class ThreadSafeReferenceCount;

// These need the class flags, and so a dictionary that has been analysed.
namespace Archive {

// The class under which the object is stored. Objects of outside components are not asked.
inline const ARuntimeClass* actualClassOf(const void* object, const ARuntimeClass* declared) {
    if (!declared->hasFlag(ClassFlag::KindOfAObject) || declared->hasFlag(ClassFlag::KindOfA3PartyObject))
        return declared;
    return static_cast<const AObject*>(object)->getRuntimeClass_();
}

void destroyDynamicObject(void* object, const ARuntimeClass* declared);
// Sets a pointer of this field to null, and destroys its object if it was the last owner.
void releaseOwned(void** pointer, const ADDEntry& entry);

// Null unless the class or one of its bases lists a reference count among its fields.
ThreadSafeReferenceCount* referenceCountOf(void* object, const ARuntimeClass* cls);
inline bool isReferenceCounted(const ARuntimeClass* cls) { return cls && cls->getRefCountOffset() >= 0; }

} // namespace Archive
