// Views of persistent objects through the data dictionary, for code that treats every class alike.
//
//     const Reflection::Type type = Reflection::Type(AObject::s_GetARunTimeClass()).getActualType(object);
//     for (const Reflection::Field field : type) show(field.getName(), field.getType(), field.getSubObjectAddress(object));
//
// To fill an object, fill its fields and then call `runUnconditionalUpgrades`. To fill a collection, call
// `clearAndResize`, fill its elements and then call `fixOrdering`.
//
// The views are small values that own nothing. Asking a type for what it is not throws
// InvalidOperationException.
#pragma once

#include "Bedrock/Archive/Dictionary/ADDEntry.h"
#include "Bedrock/Archive/Fields/FieldLocation.h"

class FullADDEntryLookup;

namespace Reflection {

class Collection;
class FieldIterator;
class Pointer;

// One of: a collection, a pointer, a basic type or a class. A string is a basic type.
class Type {
public:
    explicit Type(const ADDEntry* entry);
    explicit Type(const ARuntimeClass* cls) : m_class(cls), m_type(ADataType::Class) {}

    bool isCollection() const;
    bool isPointer() const { return !isCollection() && m_type.IsPtrType(); }
    bool isBasicType() const { return isValue() && FieldType::IsPlainDataType(m_type.getDataType()); }
    bool isClass() const { return isValue() && m_type.getDataType() == ADataType::Class; }
    // A class whose objects know their own class.
    bool isPolymorphic() const;
    // The type of `object`, which may be null: differs from this one only if that is polymorphic.
    Type getActualType(const void* object) const;
    // Whether a value of this type can hold or own an object of `target`, which must be registered as
    // accessible. A value of that class itself, or an array of them, does not count.
    bool mayIndirectlyOwn(const ARuntimeClass* target) const;

    // Of a basic type or a class. Numbers and class references have pseudo classes.
    const ARuntimeClass* getRuntimeClass() const;

    // Of a class. Its own fields come first, then those of each base class; the reference count is left out.
    FieldIterator begin() const;
    FieldIterator end() const;
    // Runs what the class and its bases do to every loaded object, bases first.
    void runUnconditionalUpgrades(void* object) const;

    // Of a pointer.
    bool isOwner() const;
    bool isConstructedOwner() const;
    bool isReference() const;
    bool isShared() const;
    Type getReferencedType() const;
    Pointer getPointer(void* slot) const;
    const void* asPointer(const void* slot) const;

    // Of a collection.
    Type getContainedType() const;
    Collection getCollection(const void* container) const;

private:
    bool isValue() const { return !isCollection() && !m_type.IsPtrType(); }

    const ARuntimeClass* m_class;
    FieldType m_type;
    const ADDEntry* m_entry = nullptr; // of a collection
};

class Field {
public:
    explicit Field(const ADDEntry* entry) : m_entry(entry) {}

    AString getName() const { return m_entry->getName(); }
    const std::string& getNameStd() const { return m_entry->getNameStd(); }
    Type getType() const { return Type(m_entry); }
    void* getSubObjectAddress(void* object) const {
        return static_cast<std::byte*>(object) + m_entry->getFieldOffset();
    }
    const void* getSubObjectAddress(const void* object) const {
        return getSubObjectAddress(const_cast<void*>(object));
    }
    bool isNonsaved() const { return m_entry->getFieldDetails().hasFlag(FieldFlag::Nonsaved); }
    bool isNoncopied() const { return m_entry->getFieldDetails().hasFlag(FieldFlag::Noncopied); }
    bool nameDuplicatesSomeBaseClassFieldName() const;
    bool operator==(const Field&) const = default;
    bool operator==(const FullADDEntryLookup& lookup) const;

private:
    const ADDEntry* m_entry;
};

class FieldIterator {
public:
    Field operator*() const;
    FieldIterator& operator++();
    bool operator==(const FieldIterator&) const = default;

private:
    friend class Type;
    FieldIterator(const ARuntimeClass* cls, int index) : m_class(cls), m_index(index) {}

    const ARuntimeClass* m_class; // null at the end
    int m_index;
};

// A pointer inside an object. Assignment writes to that pointer.
class Pointer {
public:
    Pointer(void* slot, const Type& type) : m_slot(static_cast<void**>(slot)), m_type(type) {}
    Pointer(const Pointer&) = default;

    void*& asPointer() { return *m_slot; }
    void* const& asPointer() const { return *m_slot; }
    bool isNull() const { return *m_slot == nullptr; }
    const Type& getPointerType() const { return m_type; }
    Type getReferencedType() const { return m_type.getReferencedType(); }
    bool isOwner() const { return m_type.isOwner(); }
    bool isConstructedOwner() const { return m_type.isConstructedOwner(); }
    bool isReference() const { return m_type.isReference(); }
    bool isShared() const { return m_type.isShared(); }

    // An owner takes the object over and destroys its former one; a shared pointer counts. A constructed
    // owner that is given null makes a new object. `object` must be of the referenced class.
    Pointer& operator=(void* object);
    // Points to the object of `other`, which keeps it. Throws if that is not of the referenced class, if this
    // pointer is an owner, or if it is shared and `other` is not: either would give the object two owners.
    Pointer& operator=(const Pointer& other);

private:
    void** m_slot;
    Type m_type;
};

// Yields the addresses of the elements. Iterators are equal if their indices are.
class CollectionIterator {
public:
    CollectionIterator() = default;
    CollectionIterator(const Polymorphic<FieldLocation>& location, std::size_t index, std::size_t size);
    CollectionIterator(const CollectionIterator& other)
        : CollectionIterator(other.m_location, other.m_index, other.m_size) {}
    CollectionIterator& operator=(const CollectionIterator& other);

    void* operator*() const { return m_location->address(); }
    CollectionIterator& operator++();
    bool operator==(const CollectionIterator& other) const { return m_index == other.m_index; }
    std::size_t getIndex() const { return m_index; }
    std::size_t getSize() const { return m_size; }

private:
    Polymorphic<FieldLocation> m_location;
    std::size_t m_index = 0;
    std::size_t m_size = 0;
};

class Collection {
public:
    Collection(const void* container, const ADDEntry* entry)
        : m_container(const_cast<void*>(container)), m_entry(entry) {}

    std::size_t size() const;
    bool hasFixedSize() const;
    CollectionIterator begin() const;
    CollectionIterator end() const;

    // A fixed array keeps its size and its elements, and raises `Archive::InvalidDD` if it is too short.
    void clearAndResize(std::size_t count) const;
    // Sorts a set or map whose elements were overwritten. Returns false if repeated keys had to be dropped.
    bool fixOrdering() const;

    const ADDEntry* getEntry() const { return m_entry; }
    void* getAddress() const { return m_container; }

private:
    const ContainerManager& manager() const { return *m_entry->getContainerManager(); }

    void* m_container;
    const ADDEntry* m_entry;
};

} // namespace Reflection
