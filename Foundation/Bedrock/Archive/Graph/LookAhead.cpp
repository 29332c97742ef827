/*
 * Collects, once per class, the offsets of the pointers and strings that lie directly in its
 * objects, so that later objects of that class are announced without another walk over its fields.
 */
#include "Bedrock/Archive/Graph/LookAhead.h"

#include "Bedrock/Archive/Walks/FieldAccess.h"

static_assert(sizeof(AString) == sizeof(void*), "a string is the address of its characters");

void LookAhead::select(const ARuntimeClass* cls) {
    const auto [offsets, isNew] = m_offsetsByClass.insert(cls);
    m_class = cls;
    m_offsets = &offsets;
    // A class already in the map skips this loop.
    for (; isNew && cls; cls = Archive::walkedBaseOf(cls)) {
        for (const ADDEntry& entry : Archive::ownFieldsOf(cls)) {
            if (!entry.IsStorable()) continue;
            if (Archive::isString(entry)) offsets.ofStrings.push_back(entry.getFieldOffset());
            if (entry.IsPtrType() && !entry.IsCollType())
                offsets.ofPointers.push_back(entry.getFieldOffset());
        }
    }
}
