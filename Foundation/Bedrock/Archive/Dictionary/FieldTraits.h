// From the C++ type of a field to its dictionary entry: `makeFieldEntry<Arr<double>>("m_lengths", offset)`.
// A field may be of these types, and any other is a compile error:
//
//     bool, float, double, TCHAR, GUID, ARuntimeClassRef
//     integers and enumerations of 8, 16 or 32 bits
//     AString, ThreadSafeReferenceCount
//     a persistent class C, embedded
//     Owner<C>, RefPtr<C>, COWPtr<C>, and C*, which does not own
//     T[N], Arr<T>, vmk::Set<T>, vmk::Map<K, V> and std::pair<K, V> of any of these, nested to any depth
//
// A map's types make up the name of its elements' class, which may have 63 characters. If they need more,
// wrap the value in a persistent class.
//
// Another container joins by a specialisation of `FieldTraits` with a manager of its own.
#pragma once

#include "Bedrock/Archive/Dictionary/ADDEntry.h"
#include "Bedrock/Archive/Dictionary/PairSerialization.h"
#include "Bedrock/Archive/Fields/CollectionManagers.h"
#include "Bedrock/Archive/Fields/FieldSerializer.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Ownership/RefPtr.h"

#include <concepts>

// A specialisation has:
//     static ADDEntry entry(const AString& name, int offset); // for a field of the type
//     static std::string name();                              // of the type, in the name of a pair class
template <class T> struct FieldTraits {
    static_assert(sizeof(T) == 0,
                  "this type cannot be a persistent field: FieldTraits.h lists those that can. "
                  "A class needs BEDROCK_PERSISTENT or BEDROCK_PERSISTENT_VALUE of its own.");
};

template <class T> ADDEntry makeFieldEntry(const AString& name, int offset) {
    return FieldTraits<std::remove_cv_t<T>>::entry(name, offset);
}

namespace DDImpl {

ADDEntry makePlainEntry(const AString& name, int offset, ADataType type);
ADDEntry makeStringEntry(const AString& name, int offset);
ADDEntry makeReferenceCountEntry(const AString& name, int offset);
// Raises `Archive::InvalidDD` for a null class.
ADDEntry makeClassEntry(const AString& name, int offset, APointerType pointer, const ARuntimeClass* cls);
// A container of what `element` describes; a typedef if that is a container too.
ADDEntry makeContainerEntry(const AString& name, int offset, const ContainerManager* manager,
                            ADDEntry element);

template <class T> constexpr ADataType plainDataType() {
    if constexpr (std::is_same_v<T, bool>)
        return ADataType::Bool;
    else if constexpr (std::is_same_v<T, TCHAR>)
        return ADataType::TChar;
    else if constexpr (std::is_same_v<T, float>)
        return ADataType::Float;
    else if constexpr (std::is_same_v<T, double>)
        return ADataType::Double;
    else if constexpr (std::is_same_v<T, GUID>)
        return ADataType::Guid;
    else if constexpr (std::is_same_v<T, ARuntimeClassRef>)
        return ADataType::ClassRef;
    else if constexpr (!std::is_integral_v<T> && !std::is_enum_v<T>)
        return ADataType::None;
    else if constexpr (sizeof(T) == 1)
        return ADataType::Char;
    else if constexpr (sizeof(T) == 2)
        return ADataType::Short;
    else
        return sizeof(T) == 4 ? ADataType::Int : ADataType::None;
}

template <class T>
concept PlainValue = plainDataType<T>() != ADataType::None;

// A class with a record of its own, and not only that of a base class.
template <class T>
concept RecordedClass = std::same_as<typename T::RecordedClass, std::remove_cv_t<T>>;

// Also a class that adds nothing but functions to a persistent value.
template <class T>
concept EmbeddedClass = requires {
    &T::RecordedClass::createObject;
} && (RecordedClass<T> || (sizeof(T) == sizeof(typename T::RecordedClass) && !std::is_polymorphic_v<T>));

// The containers, and classes that add nothing but functions to one.
template <class T>
concept ArrField =
    std::derived_from<T, Arr<typename T::value_type>> && sizeof(T) == sizeof(void*) && !EmbeddedClass<T>;
template <class T>
concept OrderedField =
    requires(T& container) { container._treePointer(); } && sizeof(T) == sizeof(void*) && !EmbeddedClass<T>;

template <class T> std::string typeName() { return FieldTraits<std::remove_cv_t<T>>::name(); }

template <class T> struct PointeeTraits {
    static_assert(sizeof(T) > 0, "include the header of the class that this field points to");
    static_assert(RecordedClass<T>, "a persistent pointer must point to a class with BEDROCK_PERSISTENT or "
                                    "BEDROCK_PERSISTENT_VALUE of its own");
    static const ARuntimeClass* record() { return T::s_GetARunTimeClass(); }
    static std::string name() { return record()->getClassPersistentName(); }
};

template <class T, APointerType Pointer> struct PointerTraits {
    static ADDEntry entry(const AString& name, int offset) {
        return makeClassEntry(name, offset, Pointer, PointeeTraits<T>::record());
    }
};

template <class Element, class Manager> struct ContainerTraits {
    static_assert(!std::is_same_v<Element, ThreadSafeReferenceCount>, "a reference count stands alone");

    static ADDEntry entry(const AString& name, int offset) {
        return makeContainerEntry(name, offset, Manager::Instance(), makeFieldEntry<Element>("_", 0));
    }
};

} // namespace DDImpl

namespace PairSerialization {

// The class of the elements of a `vmk::Map<K, V>`. Null as for `getOrCreateClass`.
template <class K, class V> const ARuntimeClass* getPairClass() {
    using Pair = std::pair<std::remove_const_t<K>, V>;
    constexpr int secondOffset = (sizeof(K) + alignof(V) - 1) / alignof(V) * alignof(V);
    return getOrCreateClass(
        DDImpl::typeName<K>().c_str(), DDImpl::typeName<V>().c_str(), makeFieldEntry<K>, makeFieldEntry<V>, 0,
        secondOffset, alignof(Pair), sizeof(Pair), []() -> void* { return new Pair(); },
        [](void* pair) { delete static_cast<Pair*>(pair); });
}

} // namespace PairSerialization

template <DDImpl::PlainValue T> struct FieldTraits<T> {
    static constexpr ADataType s_type = DDImpl::plainDataType<T>();

    static ADDEntry entry(const AString& name, int offset) {
        return DDImpl::makePlainEntry(name, offset, s_type);
    }
    static std::string name() {
        constexpr bool isUnsigned =
            std::is_unsigned_v<T> && s_type >= ADataType::Char && s_type <= ADataType::Int;
        return std::string(isUnsigned ? "unsigned " : "") + nameOfDataType(s_type);
    }
};

// Alone or in a pair, a string is stored as its characters; in a container, as an object of class AString.
template <> struct FieldTraits<AString> {
    static ADDEntry entry(const AString& name, int offset) { return DDImpl::makeStringEntry(name, offset); }
    static std::string name() { return "AString"; }
};

template <> struct FieldTraits<ThreadSafeReferenceCount> {
    static ADDEntry entry(const AString& name, int offset) {
        return DDImpl::makeReferenceCountEntry(name, offset);
    }
};

template <DDImpl::EmbeddedClass T> struct FieldTraits<T> {
    static ADDEntry entry(const AString& name, int offset) {
        return DDImpl::makeClassEntry(name, offset, APointerType::None, T::s_GetARunTimeClass());
    }
    static std::string name() { return T::s_GetARunTimeClass()->getClassPersistentName(); }
};

template <class T> requires(!DDImpl::PlainValue<T*>)
struct FieldTraits<T*> : DDImpl::PointerTraits<T, APointerType::Plain> {
    static std::string name() { return DDImpl::PointeeTraits<T>::name() + "*"; }
};

template <class T> struct FieldTraits<Owner<T>> : DDImpl::PointerTraits<T, APointerType::Owner> {
    static std::string name() { return "Owner< " + DDImpl::PointeeTraits<T>::name() + " >"; }
};

// The class must list its `ThreadSafeReferenceCount` among its fields.
template <class T> struct FieldTraits<RefPtr<T>> : DDImpl::PointerTraits<T, APointerType::RefCounted> {
    static std::string name() { return "RefPtr< " + DDImpl::PointeeTraits<T>::name() + " >"; }
};
template <class T> struct FieldTraits<COWPtr<T>> : FieldTraits<RefPtr<T>> {};

template <class K, class V> struct FieldTraits<std::pair<K, V>> {
    static ADDEntry entry(const AString& name, int offset) {
        return DDImpl::makeClassEntry(name, offset, APointerType::None,
                                      PairSerialization::getPairClass<K, V>());
    }
    static std::string name() {
        return "std::pair< " + DDImpl::typeName<K>() + ", " + DDImpl::typeName<V>() + " >";
    }
};

template <class T, std::size_t N>
struct FieldTraits<T[N]> : DDImpl::ContainerTraits<T, FixedSizedArrayContainerManager<sizeof(T), N>> {
    static std::string name() { return DDImpl::typeName<T>() + "[" + std::to_string(N) + "]"; }
};

template <DDImpl::ArrField T>
struct FieldTraits<T>
    : DDImpl::ContainerTraits<typename T::value_type, ArrCollectionManager<Arr<typename T::value_type>>> {
    static std::string name() { return "Arr< " + DDImpl::typeName<typename T::value_type>() + " >"; }
};

template <DDImpl::OrderedField T>
struct FieldTraits<T>
    : DDImpl::ContainerTraits<typename T::value_type, OrderedContainerCollectionManager<T>> {
    static std::string name() {
        static_assert(std::is_same_v<typename T::key_compare, std::less<typename T::key_type>>,
                      "pair classes cannot tell orders apart: wrap this container in a persistent class");
        const std::string key = DDImpl::typeName<typename T::key_type>();
        if constexpr (requires { typename T::mapped_type; })
            return "Map< " + key + ", " + DDImpl::typeName<typename T::mapped_type>() + " >";
        else
            return "Set< " + key + " >";
    }
};
