// An entity holds one value for each field of a schema. The application attaches entities to the elements of
// a model, and an entity may be the value of a field of another one:
//
//     ESEntity entity(schema);
//     entity.set("Span", 2400.0, DisplayUnitType::DUT_MILLIMETERS);
//     entity.set("Tags", Arr<AString>{"steel", "checked"});
//     const double span = entity.get<double>("Span", DisplayUnitType::DUT_METERS);
//
// A model with entities loads only if their schemas are registered, so the application stores these, too:
// see ESSchema.h.
//
// It is a value of one pointer: copies share their storage until one of them is written. Different entities
// may be used on different threads, even if they share; one entity is not locked.
#pragma once

#include "Bedrock/Core/Containers/VisitingContinuation.h"
#include "Bedrock/ExtensibleStorage/ESBlob.h"
#include "Bedrock/ExtensibleStorage/ESSchema.h"
#include "Bedrock/ExtensibleStorage/ESValueCheck.h"

#include <span>

class FunctionId;

class ESEntity {
public:
    BEDROCK_PERSISTENT_VALUE(ESEntity)

    // An invalid entity: it has no schema and no fields.
    ESEntity() = default;
    // All fields have their defaults: zero, empty, or invalid. Both throw InvalidOperationException without
    // write access, and the second ArgumentException if `ESSchema::lookup` finds nothing.
    explicit ESEntity(ESSchema* schema);
    explicit ESEntity(const GUIDvalue& schemaGUID);
    Owner<ESEntity> copy() const { return makeOwner<ESEntity>(*this); }

    bool isValid() const { return getSchema() != nullptr; }
    ESSchema* getSchema() const { return m_blob ? m_blob->getSchema() : nullptr; }
    GUIDvalue getSchemaGUID() const; // the null GUID for an invalid entity
    const ESBlob* getBlob() const { return m_blob.get(); }
    bool recognizedField(const ESField* field) const;
    // Returns the field of that name. An unknown name and missing read access are thrown under the caller's
    // id.
    ESField* lookupField(const FunctionId& caller, const AString& fieldName) const;

    // Both throw InvalidOperationException for an invalid entity.
    bool readAccessGranted() const;
    bool writeAccessGranted() const;

    // T is exactly the field's type (ESFieldShape.h): `int`, `AString`, `Arr<XYZ>`, `vmk::Map<int,
    // ESEntity>`. A field with a unit type needs `displayUnits`. Finding a field by its name needs read
    // access, and takes longer.
    //
    // Throws InvalidOperationException without access to the schema; ArgumentException for a field of another
    // schema or type, unsuitable units, no access to the sub-schema, and a value that ESValueCheck.h refuses.
    // A failure leaves the entity unchanged.
    template <class T>
    T get(const ESField* field, DisplayUnitType::Enum displayUnits = DisplayUnitType::DUT_UNDEFINED) const;
    template <class T>
    T get(const AString& fieldName,
          DisplayUnitType::Enum displayUnits = DisplayUnitType::DUT_UNDEFINED) const {
        return get<T>(fieldToRead(fieldName), displayUnits);
    }
    template <class T>
    void set(ESField* field, const T& value,
             DisplayUnitType::Enum displayUnits = DisplayUnitType::DUT_UNDEFINED);
    template <class T>
    void set(const AString& fieldName, const T& value,
             DisplayUnitType::Enum displayUnits = DisplayUnitType::DUT_UNDEFINED) {
        set<T>(fieldToWrite(fieldName), value, displayUnits);
    }

    // Resets a field to its default. It needs write access to the field's sub-schema; access to the entity's
    // own schema is checked by the host, when it takes the entity into a model.
    void clear(ESField* field);
    void clear(const AString& fieldName);

    // Numbers compare by their bits. Invalid entities are equal; those of two schemas never are.
    bool operator==(const ESEntity& other) const;
    // The same, counted in the log summary.
    bool isEqualForPretouch(const ESEntity& other) const;

    // For the host. These check no access.

    // Visit the fields in the order of their names, until the visitor returns StopVisiting. Return its last
    // result.
    VisitingContinuation visitFields(const std::function<VisitingContinuation(ESField*)>& visitor);
    VisitingContinuation
    visitFieldsConst(const std::function<VisitingContinuation(const ESField*)>& visitor) const;

    // The following reach sub-entities at any depth.

    // 0 for an invalid entity, 1 for one without valid sub-entities.
    int getNestingDepth() const;
    // Adds every element id that is a value or a key, valid or not.
    void addDeletionParents(vmk::Set<ElementId>* partialParentIds) const;
    // Makes the ids of deleted elements invalid, and erases the map entries that have one as their key.
    void updateForDeletion(const vmk::Closure1<ElementId, bool>& isDeleted) { updateForDeletion_(isDeleted); }
    void updateForDeletion_(const vmk::Closure1<ElementId, bool>& isDeleted);
    // Clears the fields that hold entities of `subSchema`. `superSchemas` is from
    // `ESSchema::computeSuperSchemas`.
    void eraseSubEntities(ESSchema* subSchema, Arr<ESSchema*>& superSchemas);
    // Afterwards no block is shared with another entity.
    void removeSharingOfCOWPtrs() { removeSharingOfCOWPtrs_(); }
    void removeSharingOfCOWPtrs_();

private:
    struct Conversion {
        DisplayUnitType::Enum from;
        DisplayUnitType::Enum to;
    };

    template <class Value>
    static ESCopierParameters<Value> copierParameters(const ESField& field, const Conversion& conversion);

    // The checks of `get` and `set`.
    const ESField* fieldToRead(const AString& fieldName) const;
    ESField* fieldToWrite(const AString& fieldName) const;
    Conversion checkRead(const ESField* field, const ARuntimeClass* requestedClass,
                         ESContainerType::Enum requestedContainerType,
                         DisplayUnitType::Enum displayUnits) const;
    Conversion checkWrite(const ESField* field, const ARuntimeClass* requestedClass,
                          ESContainerType::Enum requestedContainerType,
                          DisplayUnitType::Enum displayUnits) const;

    // These check the field and its type, but no access.
    const void* locateFieldForRead(const ESField* field, const ARuntimeClass* requestedClass,
                                   ESContainerType::Enum requestedContainerType) const;
    void* locateFieldForWrite(ESField* field, const ARuntimeClass* requestedClass,
                              ESContainerType::Enum requestedContainerType);
    void* locateFieldForWrite_(const ESField& field);

    void constructor_(const GUIDvalue& schemaGUID);
    void clear_(ESField* field);
    void clear_(const AString& fieldName);
    ESField* findReadableField(const AString& fieldName) const;
    std::span<ESField> fields() const;

    COWPtr<ESBlob> m_blob;
};

template <class Value>
ESCopierParameters<Value> ESEntity::copierParameters(const ESField& field, const Conversion& conversion) {
    if constexpr (ESValueWithUnits<Value>)
        return {conversion.from, conversion.to};
    else if constexpr (std::is_same_v<Value, ESEntity>)
        return {field.getSubSchemaGUID()};
    else
        return {};
}

template <class T> T ESEntity::get(const ESField* field, DisplayUnitType::Enum displayUnits) const {
    using Shape = ESFieldShape<T>;
    const ARuntimeClass* const fieldType = Shape::fieldType();
    const Conversion conversion = checkRead(field, fieldType, Shape::s_containerType, displayUnits);
    const void* const storage = locateFieldForRead(field, fieldType, Shape::s_containerType);
    return esCheckAndTranslateValue(*static_cast<const T*>(storage),
                                    copierParameters<typename Shape::Value>(*field, conversion),
                                    /*unshare=*/false);
}

template <class T> void ESEntity::set(ESField* field, const T& value, DisplayUnitType::Enum displayUnits) {
    using Shape = ESFieldShape<T>;
    const ARuntimeClass* const fieldType = Shape::fieldType();
    const Conversion conversion = checkWrite(field, fieldType, Shape::s_containerType, displayUnits);
    // Copied first: an entity that is put into its own field would otherwise own itself.
    T checked = esCheckAndTranslateValue(value, copierParameters<typename Shape::Value>(*field, conversion),
                                         /*unshare=*/true);
    *static_cast<T*>(locateFieldForWrite(field, fieldType, Shape::s_containerType)) = std::move(checked);
}
