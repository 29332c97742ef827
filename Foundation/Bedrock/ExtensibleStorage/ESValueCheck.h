// Every value that enters or leaves a field, or is copied with its block, passes `esCheckAndTranslateValue`.
// It returns a copy of the value, converted between display units if it has any, and throws ArgumentException
// for a number that is not finite (before or after the conversion), a string that is too long, or a
// sub-entity of the wrong schema.
//
// `unshare` is for a value that enters a field. No sub-entity of the result then shares a block with the
// given value, at any depth, and an entity that could not be saved whole is refused: one whose schema has
// been erased and defined differently since, and one that is 1000 deep already. Thread-safe.
#pragma once

#include "Bedrock/ExtensibleStorage/ESFieldShape.h"
#include "Bedrock/Units/UnitEnums.h"

// T is a value type; a container takes the parameters of its values. The defaults convert nothing, and accept
// an entity of any schema.
template <class T> struct ESCopierParameters {};

template <ESValueWithUnits T> struct ESCopierParameters<T> {
    DisplayUnitType::Enum from = DisplayUnitType::DUT_UNDEFINED;
    DisplayUnitType::Enum to = DisplayUnitType::DUT_UNDEFINED;
};

template <> struct ESCopierParameters<ESEntity> {
    GUIDvalue subSchemaGUID; // an invalid entity is always accepted
};

// With equal units, these return the value bit for bit.
float esCheckAndTranslateValue(const float& value, const ESCopierParameters<float>& parameters, bool unshare);
double esCheckAndTranslateValue(const double& value, const ESCopierParameters<double>& parameters,
                                bool unshare);
UV esCheckAndTranslateValue(const UV& value, const ESCopierParameters<UV>& parameters, bool unshare);
XYZ esCheckAndTranslateValue(const XYZ& value, const ESCopierParameters<XYZ>& parameters, bool unshare);

// The limit is 16,777,216 characters. With the debug mode "DontAbortLoadForTooManyExceptions", a longer
// string only warns.
AString esCheckAndTranslateValue(const AString& value, const ESCopierParameters<AString>& parameters,
                                 bool unshare);
ESEntity esCheckAndTranslateValue(const ESEntity& value, const ESCopierParameters<ESEntity>& parameters,
                                  bool unshare);

template <class T>
concept ESUncheckedValue = ESTypeList<bool, char, short, int, ElementId, GUIDvalue>::s_contains<T>;

template <ESUncheckedValue T> T esCheckAndTranslateValue(const T& value, const ESCopierParameters<T>&, bool) {
    return value;
}

template <class T>
Arr<T> esCheckAndTranslateValue(const Arr<T>& values, const ESCopierParameters<T>& parameters, bool unshare) {
    if (values.empty()) return {};
    if constexpr (ESUncheckedValue<T>) {
        return values;
    } else {
        Arr<T> result;
        result.reserve(values.size());
        for (const T& value : values) result.appendOne(esCheckAndTranslateValue(value, parameters, unshare));
        return result;
    }
}

template <class K, class V>
vmk::Map<K, V> esCheckAndTranslateValue(const vmk::Map<K, V>& entries,
                                        const ESCopierParameters<V>& parameters, bool unshare) {
    vmk::Map<K, V> result;
    for (const auto& [key, value] : entries) {
        result.insert(result.end(), {esCheckAndTranslateValue(key, ESCopierParameters<K>(), unshare),
                                     esCheckAndTranslateValue(value, parameters, unshare)});
    }
    return result;
}
