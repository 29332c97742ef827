// The base of classes that belong to an outside component. The dictionary cannot describe their data: an
// archive manager turns it into bytes and back, and the archive only frames those.
#pragma once

#include "Bedrock/Core/Life/AObject.h"

class MyArchive;

class A3PartyObject : public AObject {
public:
    BEDROCK_PERSISTENT(A3PartyObject, AObject)
};

// Whether the class derives directly from A3PartyObject. None of its fields are stored.
bool isA3PartyObjectClass(const ARuntimeClass* cls);

namespace A3Party {

class ArchiveMgr {
public:
    using Finder = ArchiveMgr* (*)(const ARuntimeClass* cls);

    // Writes the object's data. If it writes nothing, the object is loaded as a null pointer.
    virtual void storeObject(const void* object, MyArchive& stream) = 0;
    // Returns a new object of the class, which the caller owns, or null. `stream` ends with the object's
    // data, which may be damaged.
    virtual void* loadObject(const ARuntimeClass* cls, MyArchive& stream) = 0;

    // Returns the manager of a class. Without one: a fatal diagnostic, then Archive::InvalidDD.
    static ArchiveMgr& of(const ARuntimeClass* cls);
    // Installs the function that `of` asks, and returns the former one.
    static Finder setFinder(Finder finder);

protected:
    ~ArchiveMgr() = default;
};

} // namespace A3Party
