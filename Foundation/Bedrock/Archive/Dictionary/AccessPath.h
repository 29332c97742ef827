// Names one place inside a model in terms of the dictionary, such as `R::m_parts[2]->P::m_box.m_min`: a field
// of the root object, a field of the object that it holds or points to, and so on.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Ownership/RefPtr.h"
#include "Bedrock/Core/Text/AString.h"

class ADDEntry;
class ARuntimeClass;

namespace Archive {

// The index of an element in a container.
class Subscript {
public:
    explicit Subscript(int offset = 0) : m_offset(offset) {}
    void operator++() { ++m_offset; }
    int offset() const { return m_offset; }

private:
    int m_offset;
};

class FieldAccessor {
public:
    FieldAccessor() = default;
    // `cls` is the class of the object, `baseClass` the one whose table holds the field.
    FieldAccessor(const ARuntimeClass* cls, const ARuntimeClass* baseClass, const ADDEntry* field)
        : m_class(cls), m_baseClass(baseClass), m_field(field) {}

    const ARuntimeClass* Class() const { return m_class; }
    const ARuntimeClass* baseClass() const { return m_baseClass; }
    const ADDEntry* field() const { return m_field; }

    // The address of the field in the object.
    void* access(void* object) const;
    const void* access(const void* object) const { return access(const_cast<void*>(object)); }

    AString debugName() const;     // "m_parts"
    AString fullDebugName() const; // "R::m_parts"

private:
    const ARuntimeClass* m_class = nullptr;
    const ARuntimeClass* m_baseClass = nullptr;
    const ADDEntry* m_field = nullptr;
};

// A field with one subscript for each level of containers, outermost first.
class SubscriptedFieldAccessor {
public:
    SubscriptedFieldAccessor() = default;
    // A second subscript without a first is ignored.
    explicit SubscriptedFieldAccessor(const FieldAccessor& field, const Subscript* first = nullptr,
                                      const Subscript* second = nullptr);

    const FieldAccessor& fieldAccessor() const { return m_field; }
    unsigned nSubscripts() const { return unsigned(m_subscripts.size()); }
    void addSubscript(const Subscript& subscript) { m_subscripts.appendOne(subscript); }
    void removeSubscript() { m_subscripts.remove(-1); }
    // Moves to the next element of the innermost container, if there is a container.
    void operator++();

    AString debugName() const { return withSubscripts(m_field.debugName()); }
    AString fullDebugName() const { return withSubscripts(m_field.fullDebugName()); }

private:
    AString withSubscripts(AString name) const;

    FieldAccessor m_field;
    Arr<Subscript> m_subscripts;
};

// The last step of a path, sharing the steps before it with other paths. Only its count is thread-safe.
class RefCountedSubscriptedFieldAccessor {
public:
    using Ptr = RefPtr<const RefCountedSubscriptedFieldAccessor>;

    RefCountedSubscriptedFieldAccessor() = default;
    RefCountedSubscriptedFieldAccessor(const SubscriptedFieldAccessor& accessor, Ptr parent)
        : m_accessor(accessor), m_parent(std::move(parent)) {}
    RefCountedSubscriptedFieldAccessor(const RefCountedSubscriptedFieldAccessor&) = default;
    RefCountedSubscriptedFieldAccessor(RefCountedSubscriptedFieldAccessor&&) = default;
    ~RefCountedSubscriptedFieldAccessor();

    const SubscriptedFieldAccessor& accessor() const { return m_accessor; }
    SubscriptedFieldAccessor& accessor() { return m_accessor; }
    const Ptr& parent() const { return m_parent; } // null at the root
    ThreadSafeReferenceCount& getRefCt() const { return m_refCount; }

private:
    mutable ThreadSafeReferenceCount m_refCount;
    SubscriptedFieldAccessor m_accessor;
    mutable Ptr m_parent;
};

class AccessPath {
public:
    AccessPath() = default;
    explicit AccessPath(const SubscriptedFieldAccessor& step) { append(step); }
    // The steps of a chain; none for null.
    explicit AccessPath(const RefCountedSubscriptedFieldAccessor* last);

    const Arr<SubscriptedFieldAccessor>& steps() const { return m_steps; } // root first
    void append(const SubscriptedFieldAccessor& step) { m_steps.appendOne(step); }
    void clear() { m_steps.clear(); }

    // Those of the first step; null for an empty path.
    const ARuntimeClass* rootClass() const;
    const ARuntimeClass* baseClass() const;
    AString debugName() const;

private:
    Arr<SubscriptedFieldAccessor> m_steps;
};

} // namespace Archive
