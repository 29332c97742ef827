// What all walks need to step through the classes, fields and elements of an object.
#pragma once

#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Core/Life/AObject.h"

#include <memory>

namespace Archive {

// The class whose fields come before those of `cls`; null if there is none.
inline const ARuntimeClass* walkedBaseOf(const ARuntimeClass* cls) {
    const ARuntimeClass* const base = cls->getBaseClass();
    return base == AObject::s_GetARunTimeClass() ? nullptr : base;
}

inline std::span<const ADDEntry> ownFieldsOf(const ARuntimeClass* cls) {
    return cls->getDDTable() ? cls->getDDTable()->fields() : std::span<const ADDEntry>();
}

inline void* fieldOf(void* object, const ADDEntry& entry) {
    return static_cast<std::byte*>(object) + entry.getFieldOffset();
}

inline void*& pointerAt(void* element) { return *static_cast<void**>(element); }

inline bool isString(const ADDEntry& entry) {
    return entry.getFieldDetails().getCollType() == ACollType::String;
}

inline bool isCollection(const ADDEntry& entry) {
    return entry.getFieldDetails().getCollType() == ACollType::Collection;
}

inline bool isShared(const ADDEntry& entry) { return entry.getPointerType() == APointerType::RefCounted; }

inline std::size_t countOf(const ADDEntry& entry, void* field) {
    return entry.IsCollType() ? entry.getContainerManager()->size(field) : 1;
}

// Unlike `ADDEntry::sizeOfElement`, also for elements that are collections themselves.
inline std::size_t elementSizeOf(const ADDEntry& entry) {
    return entry.IsRecursive() ? entry.getSubEntry()->sizeOfField() : entry.sizeOfElement();
}

// The bytes of `count` elements, unless they lie in the field itself.
inline UInt64 heapBytesOf(const ADDEntry& entry, std::size_t count) {
    return isCollection(entry) || isString(entry) ? count * elementSizeOf(entry) : 0;
}

struct OpenClass {
    const ARuntimeClass* cls;
    const OpenClass* outer;
};

// Whether `matches(entry)` is true for the innermost entry of a field of the class, of its bases, or of the
// classes that are embedded in them. Callers leave `outer` out.
template <class Matches>
bool hasFieldThat(const Matches& matches, const ARuntimeClass* cls, const OpenClass* outer = nullptr) {
    for (const OpenClass* open = outer; open; open = open->outer)
        if (open->cls == cls) return false; // it holds itself in a container
    const OpenClass open = {cls, outer};
    for (; cls; cls = walkedBaseOf(cls)) {
        for (const ADDEntry& field : ownFieldsOf(cls)) {
            const ADDEntry& entry = field.innermostEntry();
            if (matches(entry)) return true;
            if (entry.IsEmbeddedObject() && hasFieldThat(matches, entry.GetRefClass(), &open)) return true;
        }
    }
    return false;
}

// Whether all elements are one block of raw bytes. Needs the dictionary analysis.
inline bool isRawContainer(const ADDEntry& entry, void* field) {
    if (entry.IsPtrType()) return false;
    const ADDTable* const table = entry.GetRefClass()->getDDTable();
    return ADDEntry::isBlobbable(table && table->isBlobbable(), &entry, entry.getContainerManager(), field);
}

// Steps through the elements of a field. Only elements that do not lie side by side cost virtual calls.
class ElementCursor {
public:
    // At one object, or at none.
    explicit ElementCursor(void* only = nullptr) : m_element(static_cast<std::byte*>(only)) {}
    // At the first element of a field that is not empty.
    ElementCursor(const ADDEntry& entry, void* field) : ElementCursor(field) {
        if (entry.IsCollType()) enter(entry, field);
    }

    void* address() const { return m_element; }
    // There must be a next element.
    void operator++() {
        if (!m_location) {
            m_element += m_stride;
            return;
        }
        ++*m_location;
        m_element = static_cast<std::byte*>(m_location->address());
    }

private:
    void enter(const ADDEntry& entry, void* field) {
        const ContainerManager& manager = *entry.getContainerManager();
        m_element = static_cast<std::byte*>(manager.firstElement(field));
        if (m_element) {
            m_stride = elementSizeOf(entry);
            return;
        }
        const SimpleFieldLocation<sizeof(void*)> holder(field);
        m_location.reset(manager.begin_(holder, 0, /*lazy=*/false, /*storage=*/nullptr));
        m_element = static_cast<std::byte*>(m_location->address());
    }

    std::byte* m_element;
    std::size_t m_stride = 0;
    std::unique_ptr<FieldLocation> m_location;
};

} // namespace Archive
