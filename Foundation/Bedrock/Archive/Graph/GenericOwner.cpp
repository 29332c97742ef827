#include "Bedrock/Archive/Graph/GenericOwner.h"

#include "Bedrock/Archive/Graph/DynamicObject.h"
#include "Bedrock/Core/Ownership/RefPtr.h"

void GenericOwner::destroy() noexcept {
    const ARuntimeClass* const cls = m_class;
    void* const object = relinquish();
    if (!object || !cls) return;
    // Parts of the object may hold counted references back to it; the last of them must not delete it again.
    ThreadSafeReferenceCount* const count = Archive::referenceCountOf(object, cls);
    if (count && count->get() > 0) count->addReference();
    cls->destroyObject(object);
}
