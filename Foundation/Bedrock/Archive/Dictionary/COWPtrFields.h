// The COWPtrs in the fields of a class. Only those fields tell them from RefPtrs: a map of the former and a
// map of the latter have one pair class.
#pragma once

#include "Bedrock/Archive/Dictionary/FieldTraits.h"

// What a walk can do with a COWPtr without knowing its type.
struct COWPtrType {
    int (*countReferences)(void* object);
    void (*unshare)(void** pointer); // null if the objects cannot be copied
};

namespace DDImpl {

template <class T> constexpr auto unshareFunction() -> void (*)(void**) {
    if constexpr (std::copy_constructible<T> || requires(const T& object) { RefPtr<T>(object.clone()); })
        return [](void** pointer) { reinterpret_cast<COWPtr<T>*>(pointer)->unshare(); };
    else
        return nullptr;
}

template <class T>
constexpr COWPtrType cowPtrType = {
    .countReferences = [](void* object) -> int { return static_cast<T*>(object)->getRefCt().get(); },
    .unshare = unshareFunction<T>()};

// Visits the COWPtrs in a value, which may be a container or a pair.
template <class T> struct COWPtrsIn {
    static constexpr bool s_exist = false;
    static void visit(const T&, const COWPtrVisit&) {}
};

template <class T> struct COWPtrsIn<COWPtr<T>> {
    static constexpr bool s_exist = true;
    static void visit(const COWPtr<T>& pointer, const COWPtrVisit& visit) {
        visit(reinterpret_cast<void**>(const_cast<COWPtr<T>*>(&pointer)), cowPtrType<T>);
    }
};

template <class K, class V> struct COWPtrsIn<std::pair<K, V>> {
    using First = COWPtrsIn<std::remove_const_t<K>>;
    using Second = COWPtrsIn<V>;
    static constexpr bool s_exist = First::s_exist || Second::s_exist;
    static void visit(const std::pair<K, V>& pair, const COWPtrVisit& visit) {
        First::visit(pair.first, visit);
        Second::visit(pair.second, visit);
    }
};

template <class Container, class Element> struct COWPtrsInElements {
    static constexpr bool s_exist = COWPtrsIn<Element>::s_exist;
    static void visit(const Container& container, const COWPtrVisit& visit) {
        for (const Element& element : container) COWPtrsIn<Element>::visit(element, visit);
    }
};
template <class T, std::size_t N> struct COWPtrsIn<T[N]> : COWPtrsInElements<T[N], T> {};
template <ArrField T> struct COWPtrsIn<T> : COWPtrsInElements<T, typename T::value_type> {};
template <OrderedField T> struct COWPtrsIn<T> : COWPtrsInElements<T, typename T::value_type> {};

// The entry of a class's own field.
template <class T> ADDEntry makeMemberEntry(const AString& name, int offset) {
    ADDEntry entry = makeFieldEntry<T>(name, offset);
    if constexpr (COWPtrsIn<T>::s_exist)
        entry.setCOWPtrs([](const void* field, const COWPtrVisit& visit) {
            COWPtrsIn<T>::visit(*static_cast<const T*>(field), visit);
        });
    return entry;
}

} // namespace DDImpl
