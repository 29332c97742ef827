// The C++ types that a field may have, and what each is called at run time. A field is one of the twelve
// value types, an `Arr` of one, or a `vmk::Map` from one of the seven key types to one:
//
//     using Shape = ESFieldShape<vmk::Map<AString, double>>;
//     const bool suits = field.getFieldType() == Shape::fieldType() &&
//                        field.getContainerType() == Shape::s_containerType;
#pragma once

#include "Bedrock/Archive/Dictionary/FieldTraits.h"
#include "Bedrock/Archive/Dictionary/PseudoClasses.h"
#include "Bedrock/Core/Values/GUIDvalue.h"
#include "Bedrock/ExtensibleStorage/ESFieldTraits.h"

class ESEntity;
class UV;
class XYZ;

template <class... Types> struct ESTypeList {
    template <class T> static constexpr bool s_contains = (std::is_same_v<T, Types> || ...);
};

using ESValueTypes =
    ESTypeList<AString, bool, char, double, ElementId, ESEntity, float, GUIDvalue, int, short, UV, XYZ>;
using ESKeyTypes = ESTypeList<AString, bool, char, ElementId, GUIDvalue, int, short>;

template <class T>
concept ESValue = ESValueTypes::s_contains<T>;
template <class T>
concept ESKey = ESKeyTypes::s_contains<T>;
template <class T>
concept ESValueWithUnits = ESTypeList<double, float, UV, XYZ>::s_contains<T>;

// The class that stands for a value or a key: a pseudo class for numbers, bool and strings.
template <ESValue T> const ARuntimeClass* esClassOf() {
    if constexpr (std::is_same_v<T, AString>)
        return DDImpl::getPseudoClass(ADataType::TChar);
    else if constexpr (std::is_class_v<T>)
        return T::s_GetARunTimeClass();
    else
        return DDImpl::getPseudoClass(DDImpl::plainDataType<T>());
}

// Has `Value`, `s_containerType`, and `fieldType()`: the class under which the field's traits are registered.
template <class Field> struct ESFieldShape {
    static_assert(sizeof(Field) == 0,
                  "this type cannot be a field of a schema: see ESValueTypes and ESKeyTypes");
};

template <ESValue T> struct ESFieldShape<T> {
    using Value = T;
    static constexpr ESContainerType::Enum s_containerType = ESContainerType::Simple;
    static const ARuntimeClass* fieldType() { return esClassOf<T>(); }
};

template <ESValue T> struct ESFieldShape<Arr<T>> {
    using Value = T;
    static constexpr ESContainerType::Enum s_containerType = ESContainerType::Array;
    static const ARuntimeClass* fieldType() {
        return std::is_same_v<T, AString> ? AString::s_GetARunTimeClass() : esClassOf<T>();
    }
};

template <ESKey K, ESValue V> struct ESFieldShape<vmk::Map<K, V>> {
    using Value = V;
    static constexpr ESContainerType::Enum s_containerType = ESContainerType::Map;
    static const ARuntimeClass* fieldType() {
        return ESFieldTraitsBase::findMapFieldType(esClassOf<K>(), esClassOf<V>());
    }
};
