// The traits of all 108 field types: 12 value types, each alone, in an array, and in a map from each of 7 key
// types.
//
// Stored form of a field, little-endian. An array or a map is a 32-bit count followed by its elements; those
// of a map come in key order, each as its key and then its value.
//
//     bool, char 1 byte    short 2    int, float, ElementId 4    double 8    GUIDvalue, UV 16    XYZ 24
//     AString    a 32-bit count, then UTF-16 code units
//     ESEntity   an owner of its block (Archive/FORMAT.md)
#include "Bedrock/ExtensibleStorage/ESEntity.h"
#include "Bedrock/ExtensibleStorage/ESValueCheck.h"
#include "Bedrock/Geometry/Vectors/UV.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

#include <algorithm>
#include <cstring>
#include <memory>

// Files depend on these: alignment decides the order of a schema's fields, and the sign the order of keys.
static_assert(alignof(GUIDvalue) == 4 && alignof(ElementId) == 4);
static_assert(alignof(UV) == 8 && alignof(XYZ) == 8 && alignof(AString) == 8 && alignof(ESEntity) == 8);
static_assert(std::is_signed_v<char>);

namespace {

using IsDeleted = vmk::Closure1<ElementId, bool>;

// Calls `visit` for every value of type Wanted in a field, in order. The keys of a map are not values.
template <class Wanted, class Field, class Visit> void forEachValue(Field& field, const Visit& visit) {
    using Shape = ESFieldShape<std::remove_const_t<Field>>;
    if constexpr (!std::is_same_v<typename Shape::Value, Wanted>)
        return;
    else if constexpr (Shape::s_containerType == ESContainerType::Simple)
        visit(field);
    else if constexpr (Shape::s_containerType == ESContainerType::Array)
        for (auto& value : field) visit(value);
    else
        for (auto& entry : field) visit(entry.second);
}

template <class Field>
concept KeyedByElementId = std::is_same_v<typename Field::key_type, ElementId>;

template <class T> void esAddDeletionParents(const T& value, vmk::Set<ElementId>* parents) {
    if constexpr (std::is_same_v<T, ElementId>) parents->insert(value);
    if constexpr (std::is_same_v<T, ESEntity>) value.addDeletionParents(parents);
}

template <class T> void esUpdateForDeletion(T& value, const IsDeleted& isDeleted) {
    if constexpr (std::is_same_v<T, ElementId>) {
        if (isDeleted(value)) value = ElementId();
    }
    if constexpr (std::is_same_v<T, ESEntity>) value.updateForDeletion_(isDeleted);
}

template <class Field> class ESFieldTraits : public ESFieldTraitsBase {
    using Shape = ESFieldShape<Field>;
    using Value = typename Shape::Value;

public:
    explicit ESFieldTraits(const ARuntimeClass* fieldType = Shape::fieldType())
        : ESFieldTraitsBase(Shape::s_containerType, fieldType, s_needsConstruction ? constructField : nullptr,
                            copyField, std::is_trivially_destructible_v<Field> ? nullptr : destroyField,
                            ESValueWithUnits<Value>) {}

    ADDEntry makeADDEntry(const AString& name) const override {
        ADDEntry entry = makeFieldEntry<Field>("_", /*offset=*/0);
        entry.setUnstoredName(name); // it may be longer than the name of a stored field
        entry.setBlobbable(destroy == nullptr);
        return entry;
    }

    void eraseSubEntities(void* storage, ESSchema* subSchema, Arr<ESSchema*>& superSchemas) const override {
        forEachValue<ESEntity>(at(storage),
                               [&](ESEntity& entity) { entity.eraseSubEntities(subSchema, superSchemas); });
    }

    void addDeletionParents(const void* storage, vmk::Set<ElementId>* parents) const override {
        if constexpr (KeyedByElementId<Field>) {
            for (const auto& [key, value] : at(storage)) {
                esAddDeletionParents(key, parents);
                esAddDeletionParents(value, parents);
            }
        } else if constexpr (s_valuesHoldIds) {
            forEachValue<Value>(at(storage),
                                [&](const Value& value) { esAddDeletionParents(value, parents); });
        }
    }

    void updateForDeletion(void* storage, const IsDeleted& isDeleted) const override {
        Field& field = at(storage);
        if constexpr (KeyedByElementId<Field>) {
            for (auto entry = field.begin(); entry != field.end();) {
                if (isDeleted(entry->first)) {
                    entry = field.erase(entry);
                    continue;
                }
                esUpdateForDeletion(entry->second, isDeleted);
                ++entry;
            }
        } else if constexpr (s_valuesHoldIds) {
            forEachValue<Value>(field, [&](Value& value) { esUpdateForDeletion(value, isDeleted); });
        }
    }

    void removeSharingOfCOWPtrs(void* storage) const override {
        forEachValue<ESEntity>(at(storage), [](ESEntity& entity) { entity.removeSharingOfCOWPtrs_(); });
    }

    int getNestingDepth(const void* storage) const override {
        int deepest = 0;
        forEachValue<ESEntity>(at(storage), [&](const ESEntity& entity) {
            deepest = std::max(deepest, entity.getNestingDepth());
        });
        return deepest;
    }

private:
    static constexpr bool s_needsConstruction = ESTypeList<AString, ElementId, GUIDvalue>::s_contains<Field>;
    static constexpr bool s_valuesHoldIds = ESTypeList<ElementId, ESEntity>::s_contains<Value>;

    static Field& at(void* storage) { return *static_cast<Field*>(storage); }
    static const Field& at(const void* storage) { return *static_cast<const Field*>(storage); }

    static void constructField(void* storage) {
        if (storage) ::new (storage) Field();
    }
    static void copyField(const void* source, void* target) {
        if (target)
            ::new (target)
                Field(esCheckAndTranslateValue(at(source), ESCopierParameters<Value>(), /*unshare=*/false));
    }
    // Leaves zero bytes, which a container or an entity takes for being empty.
    static void destroyField(void* storage) {
        std::destroy_at(&at(storage));
        std::memset(storage, 0, sizeof(Field));
    }
};

template <class K, class V> class ESMapTraits final : public ESFieldTraits<vmk::Map<K, V>> {
public:
    ESMapTraits() : ESFieldTraits<vmk::Map<K, V>>(PairSerialization::getPairClass<K, V>()) {
        ESFieldTraitsBase::registerMapTraits(esClassOf<K>(), esClassOf<V>(), this->fieldType);
    }
};

template <class Traits> void registerTraits() { static const Traits traits; }

template <class V, class... Keys> void registerFieldTypesOf(ESTypeList<Keys...>) {
    registerTraits<ESFieldTraits<V>>();
    registerTraits<ESFieldTraits<Arr<V>>>();
    (registerTraits<ESMapTraits<Keys, V>>(), ...);
}

template <class... Values> bool registerFieldTypes(ESTypeList<Values...>) {
    (registerFieldTypesOf<Values>(ESKeyTypes()), ...);
    return true;
}

// At load time, because no pair class can be made once the dictionary has been analysed.
const bool g_areRegistered = registerFieldTypes(ESValueTypes());

} // namespace
