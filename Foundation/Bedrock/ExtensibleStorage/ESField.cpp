/*
 * Answers what a schema field holds, in which units its numbers are kept, and whether its
 * sub-schema may be read or written. Classes come from the traits, so these queries give null
 * until traits are set. Units are decided in two ways: `checkAndComputeUnitTypes` looks everything
 * up and throws on a mismatch, while `findStorageUnits` answers from the pointer that
 * `rememberStorageUnits` has kept. Both take the storage units from `storageUnitsOf`, so they
 * agree on them.
 */
#include "Bedrock/ExtensibleStorage/ESField.h"

#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Dictionary/PseudoClasses.h"
#include "Bedrock/ExtensibleStorage/ESFieldTraits.h"
#include "Bedrock/ExtensibleStorage/ESSchemaManager.h"
#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/Units/DisplayUnitTypeInfo.h"
#include "Bedrock/Units/UnitTypeInfo.h"

namespace {

// The values are indexes into the dictionary fields of a pair class, so the key must stay 0 and
// the value 1.
enum PairEntry { Key, Value };

const ARuntimeClass* classInPair(const ARuntimeClass& pair, PairEntry entry) {
    return pair.getDDTable()->fields()[entry].GetRefClass();
}

// The dictionary describes a string by its characters.
const ARuntimeClass* publicClassOf(const ARuntimeClass* cls) {
    return cls == DDImpl::getPseudoClass(ADataType::TChar) ? AString::s_GetARunTimeClass() : cls;
}

DisplayUnitType::Enum storageUnitsOf(const UnitTypeInfo& unitType) {
    return unitType.getFormatOptions(UnitSystem::Metric).getDisplayUnits();
}

} // namespace

// The schema, entry, traits and remembered storage units are pointers that are not stored. A
// loaded field has them null until they are set again.
BEDROCK_DEFINE_PERSISTENT(ESField, .schema = 1) {
    DD_ENTRY(m_documentation);
    DD_ENTRY(m_fieldName);
    DD_ENTRY(m_fieldTypeName);
    DD_ENTRY(m_containerType);
    DD_ENTRY(m_entryIndex);
    DD_ENTRY(m_subSchemaGUID);
    DD_ENTRY(m_unitType);
}

// Both names are copied out of the entry because they are stored and the entry is not. After
// loading, the type name is all that tells the type until the traits are back.
ESField::ESField(ESSchema* schema, const ADDEntry* entry, ESContainerType::Enum containerType,
                 const ESFieldTraitsBase* traits)
    : m_entry(entry), m_schema(schema), m_traits(traits), m_containerType(containerType) {
    CHECK_POINTER(schema);
    CHECK_POINTER(entry);
    CHECK_POINTER(traits);
    CHECK_ENUM(containerType);
    m_fieldName = entry->getName();
    m_fieldTypeName = entry->GetRefClass()->getClassPersistentName();
}

void ESField::setContainerType(ESContainerType::Enum containerType) {
    CHECK_ENUM(containerType);
    m_containerType = containerType;
}

// Leaves `m_storageUnits` as it was, so `rememberStorageUnits` has to run after the last change of
// the unit type.
void ESField::setUnitType(UnitType::Enum unitType) {
    CHECK_ENUM(unitType);
    m_unitType = unitType;
}

const ARuntimeClass* ESField::getFieldType() const { return m_traits ? m_traits->fieldType : nullptr; }

// The field type of a map is the class of its key-value pair, so the value class is taken from
// there. For a `vmk::Map<int, AString>`, entry 1 of the pair refers to the character class, which
// is turned into the class of `AString`.
const ARuntimeClass* ESField::getValueType() const {
    const ARuntimeClass* const fieldType = getFieldType();
    const bool isPair = fieldType && m_containerType == ESContainerType::Map;
    return publicClassOf(isPair ? classInPair(*fieldType, Value) : fieldType);
}

const ARuntimeClass* ESField::getKeyType() const {
    const ARuntimeClass* const fieldType = getFieldType();
    const bool isPair = fieldType && m_containerType == ESContainerType::Map;
    return isPair ? publicClassOf(classInPair(*fieldType, Key)) : nullptr;
}

// Classes must be identical, with one exception in one direction: a request for the Guid
// pseudo-class also fits a field of class `GUIDvalue`. Without traits the field type is null and
// nothing fits.
bool ESField::typeCompatible(const ARuntimeClass* requestedClass,
                             ESContainerType::Enum requestedContainerType) const {
    CHECK_POINTER(requestedClass);
    CHECK_ENUM(requestedContainerType);
    if (requestedContainerType != m_containerType) return false;
    return requestedClass == getFieldType() || (requestedClass == DDImpl::getPseudoClass(ADataType::Guid) &&
                                                getFieldType() == GUIDvalue::s_GetARunTimeClass());
}

// Not remembered: the schema may be erased, or get into conflict.
ESSchema* ESField::getSubSchema() const {
    return m_subSchemaGUID.isNull() ? nullptr : ESSchema::lookup(m_subSchemaGUID);
}

bool ESField::subEntityReadAccessGranted() const {
    return m_subSchemaGUID.isNull() ||
           TRANSLATED(getSchemaManager().allDefinitionsGrant(m_subSchemaGUID, &ESSchema::readAccessGranted));
}

bool ESField::subEntityWriteAccessGranted() const {
    return m_subSchemaGUID.isNull() ||
           TRANSLATED(getSchemaManager().allDefinitionsGrant(m_subSchemaGUID, &ESSchema::writeAccessGranted));
}

bool ESField::compatibleDisplayUnitType(DisplayUnitType::Enum type) const {
    CHECK_ENUM(type);
    if (m_unitType == UnitType::UT_Undefined) return type == DisplayUnitType::DUT_UNDEFINED;
    if (m_unitType == UnitType::UT_Custom) return type == DisplayUnitType::DUT_CUSTOM;
    // Undefined and custom units are settled above by exact match, before a dimension is needed.
    // From here on the dimension decides: a field kept in meters also takes millimeters, but no
    // unit of area.
    const UnitTypeInfo* const unitType = UnitTypeInfo::getUnitTypeInfo_(m_unitType);
    if (!unitType) return true; // from a newer release

    const DisplayUnitTypeInfo* const stored =
        DisplayUnitTypeInfo::getDisplayUnitTypeInfo(storageUnitsOf(*unitType));
    const DisplayUnitTypeInfo* const requested = DisplayUnitTypeInfo::getDisplayUnitTypeInfo(type);
    return stored && requested && stored->getUnitDimension() == requested->getUnitDimension();
}

void ESField::checkAndComputeUnitTypes(DisplayUnitType::Enum displayUnits, ESCopyDirection::Enum direction,
                                       DisplayUnitType::Enum* from, DisplayUnitType::Enum* to) const {
    CHECK_POINTER(from);
    CHECK_POINTER(to);
    CHECK_ENUM(displayUnits);
    CHECK_ENUM(direction);
    CHECK_ARGUMENT(compatibleDisplayUnitType(displayUnits), displayUnits,
                   "The displayUnits value is not compatible with the field description.");
    resetOutput(from);
    resetOutput(to);
    checkAndComputeUnitTypes_(displayUnits, direction, from, to);
}

// Expects units that have passed the compatibility check. For a field kept in meters and a caller
// using millimeters, reading gives meters to millimeters, and writing the reverse. `Copy` is
// refused because the conditions below would treat it as a write.
void ESField::checkAndComputeUnitTypes_(DisplayUnitType::Enum displayUnits, ESCopyDirection::Enum direction,
                                        DisplayUnitType::Enum* from, DisplayUnitType::Enum* to) const {
    CHECK(direction != ESCopyDirection::Copy, InternalException, "Improper routing of ESCopier checks.");
    const UnitTypeInfo* const unitType = UnitTypeInfo::getUnitTypeInfo_(m_unitType);
    // If the unit type is unknown, the caller's units stand at both ends, so the number is kept as
    // it is given.
    const DisplayUnitType::Enum storageUnits = unitType ? storageUnitsOf(*unitType) : displayUnits;
    *from = direction == ESCopyDirection::Read ? storageUnits : displayUnits;
    *to = direction == ESCopyDirection::Read ? displayUnits : storageUnits;
}

// A null result is meaningful: it sends `findStorageUnits` to its branch for fields without known
// units. Negative unit types are not looked up at all.
void ESField::rememberStorageUnits() {
    const UnitTypeInfo* const unitType =
        m_unitType >= 0 ? UnitTypeInfo::getUnitTypeInfo_(m_unitType) : nullptr;
    m_storageUnits =
        unitType ? DisplayUnitTypeInfo::getDisplayUnitTypeInfo(storageUnitsOf(*unitType)) : nullptr;
}

// False is no refusal: a unit type without an entry in the table fails here, yet
// `compatibleDisplayUnitType` accepts it. The output is written even then, so use it only after
// true.
bool ESField::findStorageUnits(DisplayUnitType::Enum displayUnits,
                               DisplayUnitType::Enum* storageUnits) const {
    if (!m_storageUnits) {
        *storageUnits = displayUnits;
        return (m_unitType == UnitType::UT_Undefined && displayUnits == DisplayUnitType::DUT_UNDEFINED) ||
               (m_unitType == UnitType::UT_Custom && displayUnits == DisplayUnitType::DUT_CUSTOM);
    }
    *storageUnits = m_storageUnits->getDisplayUnitType();
    // Equal units need no table lookup, which makes this the shortest way through.
    if (displayUnits == *storageUnits) return true;
    const DisplayUnitTypeInfo* const requested = DisplayUnitTypeInfo::getDisplayUnitTypeInfo(displayUnits);
    return requested && requested->getUnitDimension() == m_storageUnits->getUnitDimension();
}

// Stricter than `holdsTheSame`: position and documentation count here, although neither changes
// what a value means.
bool ESField::operator==(const ESField& other) const {
    return holdsTheSame(other) && m_entryIndex == other.m_entryIndex &&
           m_documentation == other.m_documentation;
}

bool ESField::holdsTheSame(const ESField& other) const {
    // A loaded field that is not set up knows its type only by name.
    const bool haveSameType = m_traits && other.m_traits ? getFieldType() == other.getFieldType()
                                                         : m_fieldTypeName == other.m_fieldTypeName;
    // The remembered storage units are left out, since they follow from the unit type.
    return m_fieldName == other.m_fieldName && haveSameType && m_unitType == other.m_unitType &&
           m_subSchemaGUID == other.m_subSchemaGUID && m_containerType == other.m_containerType;
}
