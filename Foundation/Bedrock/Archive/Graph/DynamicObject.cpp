#include "Bedrock/Archive/Graph/DynamicObject.h"

namespace Archive {

void destroyDynamicObject(void* object, const ARuntimeClass* declared) {
    if (declared->hasFlag(ClassFlag::KindOfAObject))
        delete static_cast<AObject*>(object);
    else
        declared->destroyObject(object);
}

ThreadSafeReferenceCount* referenceCountOf(void* object, const ARuntimeClass* cls) {
    const int offset = cls->getRefCountOffset();
    return offset < 0 ? nullptr
                      : reinterpret_cast<ThreadSafeReferenceCount*>(static_cast<char*>(object) + offset);
}

} // namespace Archive
