/*
 * Builds the sample data for tests that must cover every stored field type. The lists of value and
 * key types are expanded into a table of FieldCase entries, each able to write its sample and
 * recognise it later. The same table yields a schema with one field per entry and an entity with
 * all of them filled, so a type added to the lists is covered without further work. The remaining
 * functions make small tag entities and carry entities through stored bytes.
 */
#include "Bedrock/ExtensibleStorage/Tests/EveryFieldType.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Graph/Tests/ArchiveTesting.h"
#include "Bedrock/ExtensibleStorage/ESSchemaBuilder.h"
#include "Bedrock/Geometry/Vectors/UV.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

#include <algorithm>
#include <cstring>

BEDROCK_DEFINE_PERSISTENT(EntityShelf) { DD_ENTRY(m_entities); }

namespace {

// Differs for n = 1 and 2, and the first is not the default.
template <class T> T sampleValue(int n) {
    // The two values must differ because they also serve as the two keys of a sample map. Types
    // not named here get 77 and then -3, while a GUID starts with 0x01020304 and then 0x02040608.
    if constexpr (std::is_same_v<T, AString>)
        return n == 1 ? u"T\u00FCr" : u"a";
    else if constexpr (std::is_same_v<T, bool>)
        return n == 1;
    else if constexpr (std::is_same_v<T, ESEntity>)
        return makeTag(n);
    else if constexpr (std::is_same_v<T, GUIDvalue>)
        return GUID{0x1020304u * n, 5, 6, {7, 8, 9, 10, 11, 12, 13, 14}};
    else if constexpr (std::is_same_v<T, UV>)
        return UV(n, -0.5);
    else if constexpr (std::is_same_v<T, XYZ>)
        return XYZ(n, -0.5, 1e300);
    else
        return T(n == 1 ? 77 : -3);
}

// A simple field gets the first sample, and arrays and maps get both. A map from int to bool, for
// instance, becomes 77 to true and -3 to false.
template <class Field> Field sampleField() {
    using Value = typename ESFieldShape<Field>::Value;
    if constexpr (ESFieldShape<Field>::s_containerType == ESContainerType::Simple) {
        return sampleValue<Value>(1);
    } else if constexpr (ESFieldShape<Field>::s_containerType == ESContainerType::Array) {
        return {sampleValue<Value>(1), sampleValue<Value>(2)};
    } else {
        Field map;
        for (const int n : {1, 2}) map[sampleValue<typename Field::key_type>(n)] = sampleValue<Value>(n);
        return map;
    }
}

// Containers recurse down to their elements, with map entries compared as key and value. The
// element comparison is given both ends of both ranges, so different lengths count as different.
template <class T> bool isSame(const T& a, const T& b) {
    // Values with units are compared byte for byte, so even a change in the sign of a zero is
    // noticed. This branch comes first to keep such types away from the plain comparison below.
    if constexpr (ESValueWithUnits<T>)
        return std::memcmp(&a, &b, sizeof(T)) == 0;
    else if constexpr (std::is_same_v<T, AString>)
        return a.compare(b) == 0;
    else if constexpr (ESValue<T>)
        return a == b;
    else if constexpr (requires { a.first; })
        return isSame(a.first, b.first) && isSame(a.second, b.second);
    else
        return std::equal(a.begin(), a.end(), b.begin(), b.end(), isSame<typename T::value_type>);
}

// Key stays void for simple and array fields. The field type is baked into the lambdas, so callers
// can run them from a FieldCase without knowing that type.
template <class Field, class Key = void> FieldCase caseOf() {
    using Value = typename ESFieldShape<Field>::Value;
    // Values with units are read and written in custom units, which must fit the UT_Custom that
    // schemaOfEveryFieldType gives their fields. Being static, the constant needs no capture in
    // the lambdas.
    static constexpr auto units =
        ESValueWithUnits<Value> ? DisplayUnitType::DUT_CUSTOM : DisplayUnitType::DUT_UNDEFINED;
    FieldCase result = {
        .container = ESFieldShape<Field>::s_containerType,
        .valueName = DDImpl::typeName<Value>(),
        .valueClass = std::is_same_v<Value, AString> ? AString::s_GetARunTimeClass() : esClassOf<Value>(),
        .setSample = [](ESEntity& entity,
                        const AString& name) { entity.set(name, sampleField<Field>(), units); },
        .holdsSample =
            [](const ESEntity& entity, const AString& name) {
                return isSame(entity.get<Field>(name, units), sampleField<Field>());
            },
        .holdsDefault = [](const ESEntity& entity,
                           const AString& name) { return isSame(entity.get<Field>(name, units), Field()); }};
    if constexpr (!std::is_void_v<Key>) {
        result.keyName = DDImpl::typeName<Key>();
        result.keyClass = esClassOf<Key>();
    }
    // Key, container and value together keep the names apart. An array of entities becomes
    // _1ESEntity, a name that ESValueCheckTest.cpp spells out, so the format cannot change here
    // alone.
    result.fieldName.format("_%s%d%s", result.keyName.c_str(), int(result.container),
                            result.valueName.c_str());
    return result;
}

// Adds one simple case, one array case and one map case for each key type, so three key types
// would give five cases per value type.
template <class Value, class... Keys> void addCases(std::vector<FieldCase>& cases, ESTypeList<Keys...>) {
    cases.insert(cases.end(),
                 {caseOf<Value>(), caseOf<Arr<Value>>(), caseOf<vmk::Map<Keys, Value>, Keys>()...});
}

template <class... Values> std::vector<FieldCase> makeCases(ESTypeList<Values...>) {
    std::vector<FieldCase> cases;
    (addCases<Values>(cases, ESKeyTypes()), ...);
    return cases;
}

ESFieldBuilder addField(ESSchemaBuilder& builder, const FieldCase& type) {
    switch (type.container) {
    case ESContainerType::Simple:
        return builder.addSimpleField(type.fieldName, type.valueClass);
    case ESContainerType::Array:
        return builder.addArrayField(type.fieldName, type.valueClass);
    default:
        return builder.addMapField(type.fieldName, type.keyClass, type.valueClass);
    }
}

} // namespace

const std::vector<FieldCase>& everyFieldType() {
    // The table is built on first use and kept until the program ends, so callers may hold on to
    // the reference.
    static const std::vector<FieldCase> cases = makeCases(ESValueTypes());
    return cases;
}

ESSchema* schemaOfEveryFieldType() {
    ESSchemaBuilder builder(GUIDvalue(u"e5e5e5e5-0108-4108-8108-010801080108"));
    builder.setSchemaName("Everything");
    for (const FieldCase& type : everyFieldType()) {
        ESFieldBuilder field = addField(builder, type);
        // The units and the sub-schema must be set before finish, and they must match the samples:
        // custom units for numbers and the tag schema for entities.
        if (field.needsUnits()) field.setUnitType(UnitType::UT_Custom);
        if (field.needsSubSchemaGUID()) field.setSubSchemaGUID(tagSchema()->getGUID());
    }
    return builder.finish();
}

// Fields are found by the names in the table, which is the same table that the schema was built
// from.
ESEntity entityWithEverySample() {
    ESEntity entity(schemaOfEveryFieldType());
    for (const FieldCase& type : everyFieldType()) type.setSample(entity, type.fieldName);
    return entity;
}

ESSchema* tagSchema() {
    // The schema is built once, so all tags share one schema object and one GUID, which the error
    // text in ESValueCheckTest.cpp repeats.
    static ESSchema* const schema = [] {
        ESSchemaBuilder builder(GUIDvalue(u"7a67a67a-0001-4001-8001-000100010001"));
        builder.setSchemaName("Tag").addSimpleField("Id", ElementId::s_GetARunTimeClass());
        return builder.finish();
    }();
    return schema;
}

ESEntity makeTag(int id) {
    ESEntity tag(tagSchema());
    tag.set("Id", ElementId(id));
    return tag;
}

// The shelf only gives the array an object that can be stored; loadedEntities reads the same type
// back.
std::string storedEntities(const Arr<ESEntity>& entities) {
    EntityShelf shelf;
    shelf.m_entities = entities;
    return stored(shelf);
}

Arr<ESEntity> loadedEntities(const std::string& bytes) {
    const Owner<EntityShelf> shelf = TestReader(bytes).load<EntityShelf>();
    // A null shelf gives an empty array, so an empty result alone does not prove that anything was
    // loaded.
    return shelf ? shelf->m_entities : Arr<ESEntity>();
}
