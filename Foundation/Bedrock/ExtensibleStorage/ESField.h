// One field of a schema: its name, its type, the quantity that its numbers measure, and the schema of its
// sub-entities. Fields are made by `ESSchemaBuilder` and belong to their schema. Queries are thread-safe.
#pragma once

#include "Bedrock/Core/Ownership/ReferenceableClass.h"
#include "Bedrock/Core/Values/GUIDvalue.h"
#include "Bedrock/Interface/ExtensibleStorageEnums.h"
#include "Bedrock/Units/UnitEnums.h"

class ADDEntry;
class DisplayUnitTypeInfo;
class ESFieldTraitsBase;
class ESSchema;

class ESField : public ReferenceableClass {
public:
    BEDROCK_PERSISTENT_VALUE(ESField)

    ESField() = default;

    AString getFieldName() const { return m_fieldName; }
    AString getDocumentation() const { return m_documentation; }
    ESSchema* getSchema() { return m_schema; }
    const ESSchema* getSchema() const { return m_schema; }

    ESContainerType::Enum getContainerType() const { return m_containerType; }
    // The three classes are null for a loaded field until its schema has been set up.
    const ARuntimeClass* getValueType() const;
    const ARuntimeClass* getKeyType() const;                     // null unless the field is a map
    const ARuntimeClass* getFieldType() const;                   // see ESFieldTraitsBase::fieldType
    AString getFieldTypeName() const { return m_fieldTypeName; } // the persistent name of the field type

    GUIDvalue getSubSchemaGUID() const { return m_subSchemaGUID; }
    // Returns what `ESSchema::lookup` finds now; null for a field that holds no entities.
    ESSchema* getSubSchema() const;
    // True without a sub-schema. While its GUID is in conflict, every definition must grant the access.
    bool subEntityReadAccessGranted() const;
    bool subEntityWriteAccessGranted() const;

    // Numbers are kept in the metric default unit of the unit type.
    UnitType::Enum getUnitType() const { return m_unitType; }
    // A field takes every unit of its dimension; UT_Custom takes only DUT_CUSTOM, UT_Undefined only
    // DUT_UNDEFINED.
    bool compatibleDisplayUnitType(DisplayUnitType::Enum type) const;
    // Gives the conversion for a value that is read or written in `displayUnits`. Throws ArgumentException if
    // they are not compatible, and InternalException for the direction Copy.
    void checkAndComputeUnitTypes(DisplayUnitType::Enum displayUnits, ESCopyDirection::Enum direction,
                                  DisplayUnitType::Enum* from, DisplayUnitType::Enum* to) const;

    // Where the value lies in a block. The entry is null until the schema has its class.
    const ADDEntry* getEntry() const { return m_entry; }
    int getEntryIndex() const { return m_entryIndex; }
    const ESFieldTraitsBase* getTraits() const { return m_traits; }

    // Compares the definitions, whichever schemas they belong to.
    bool operator==(const ESField& other) const;
    // Whether the fields have one name, and a value of one means the same in the other.
    bool holdsTheSame(const ESField& other) const;

protected:
    ESField(ESSchema* schema, const ADDEntry* entry, ESContainerType::Enum containerType,
            const ESFieldTraitsBase* traits);

    bool typeCompatible(const ARuntimeClass* requestedClass,
                        ESContainerType::Enum requestedContainerType) const;

    void setContainerType(ESContainerType::Enum containerType);
    void setUnitType(UnitType::Enum unitType);
    void setDocumentation(AString documentation) { m_documentation = std::move(documentation); }
    void setSubSchemaGUID(const GUIDvalue& subSchemaGUID) { m_subSchemaGUID = subSchemaGUID; }
    void setSchema(ESSchema* schema) { m_schema = schema; }
    void setEntry(const ADDEntry* entry) { m_entry = entry; }
    void setEntryIndex(int entryIndex) { m_entryIndex = entryIndex; }
    void setTraits(const ESFieldTraitsBase* traits) { m_traits = traits; }

private:
    friend class ESEntity;
    friend class ESFieldBuilder;
    friend class ESSchema;
    friend class ESSchemaBuilder;

    void checkAndComputeUnitTypes_(DisplayUnitType::Enum displayUnits, ESCopyDirection::Enum direction,
                                   DisplayUnitType::Enum* from, DisplayUnitType::Enum* to) const;

    // Once the unit type is final, as it is for every field of an entity.
    void rememberStorageUnits();
    // Returns true, and the units in which values are kept, if `displayUnits` plainly suit the field.
    // Otherwise the slower `checkAndComputeUnitTypes` decides.
    bool findStorageUnits(DisplayUnitType::Enum displayUnits, DisplayUnitType::Enum* storageUnits) const;

    AString m_documentation;
    const ADDEntry* m_entry = nullptr;
    AString m_fieldName;
    AString m_fieldTypeName;
    ESSchema* m_schema = nullptr;
    const ESFieldTraitsBase* m_traits = nullptr;
    const DisplayUnitTypeInfo* m_storageUnits = nullptr;
    ESContainerType::Enum m_containerType = ESContainerType::Simple;
    int m_entryIndex = -1;
    GUIDvalue m_subSchemaGUID;
    UnitType::Enum m_unitType = UnitType::UT_Undefined;
};
