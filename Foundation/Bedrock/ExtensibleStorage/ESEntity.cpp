/*
 * Gives checked access to the values that an entity keeps in its block. The work is split into
 * finding a field by name, checking rights, type and units, and locating the storage. Reading uses
 * the block as it is, while writing first unshares it, so that copies of the entity keep their
 * values. Operations on the whole entity walk the schema's field list and hand each storage
 * address to the field's traits, which know the type of the value. An invalid entity has an empty
 * field list, so these walks visit nothing.
 */
#include "Bedrock/ExtensibleStorage/ESEntity.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Walks/ObjectSameness.h"
#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/Journal/Logs/LogSummary.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr const char* invalidEntity = "This Entity is invalid.";
constexpr const char* noWriteAccess =
    "Writing of Entities of this Schema is not allowed to the current add-in.";
constexpr const char* noSubEntityWriteAccess = "This field's subschema prevents writing.";
constexpr const char* foreignField =
    "The Field belongs to a different Schema from this Entity, or this Entity is invalid.";
constexpr const char* wrongType = "Requested type does not match the field type.";

} // namespace

BEDROCK_DEFINE_PERSISTENT(ESEntity, .schema = 1) { DD_ENTRY(m_blob).asOwner(); }

// The block is made before the right is checked, because writeAccessGranted goes through the
// entity, which has no schema until then. If the check throws, the member gives up its block
// again.
ESEntity::ESEntity(ESSchema* schema) : m_blob(ESBlob::create(schema)) {
    CHECK_STATE(writeAccessGranted(), noWriteAccess);
}

ESEntity::ESEntity(const GUIDvalue& schemaGUID) { TRANSLATED(constructor_(schemaGUID)); }

void ESEntity::constructor_(const GUIDvalue& schemaGUID) {
    ESSchema* const schema = ESSchema::lookup(schemaGUID);
    // This check must come first, since the next two dereference the schema. Here the right is
    // checked before a block is made.
    CHECK_ARGUMENT(schema != nullptr, schemaGUID, "The GUID does not correspond to any Schema in memory.");
    CHECK_STATE(schema->writeAccessGranted(), noWriteAccess);
    CHECK_STATE(schema->getImpl() != nullptr, ESBlob::s_noClass);
    m_blob = ESBlob::create(schema);
}

GUIDvalue ESEntity::getSchemaGUID() const { return isValid() ? getSchema()->getGUID() : GUIDvalue(); }

// The span refers to the schema's own list, not to a copy: a change to a field through it concerns
// all entities of that schema.
std::span<ESField> ESEntity::fields() const {
    return isValid() ? std::span<ESField>(getSchema()->m_fields) : std::span<ESField>();
}

bool ESEntity::readAccessGranted() const {
    CHECK_STATE(isValid(), invalidEntity);
    return getSchema()->readAccessGranted();
}

bool ESEntity::writeAccessGranted() const {
    CHECK_STATE(isValid(), invalidEntity);
    return getSchema()->writeAccessGranted();
}

// An invalid entity recognizes no field, which is why the message for a foreign field mentions
// that case too.
bool ESEntity::recognizedField(const ESField* field) const {
    CHECK_POINTER(field);
    return isValid() && field->getSchema() == getSchema();
}

// The exceptions name `caller`, so that they point to the function that was called from outside
// and not to this helper.
ESField* ESEntity::lookupField(const FunctionId& caller, const AString& fieldName) const {
    CHECK_STATE(isValid(), invalidEntity);
    if (!readAccessGranted()) throw InvalidOperationException(caller, ESSchema::s_noReadAccess);
    if (ESField* const field = getSchema()->getField_(fieldName)) return field;
    throw ArgumentException(caller, "fieldName", "The name matches no field in this Entity's Schema.");
}

// What `lookupField` returns, or null in place of its exceptions: making a FunctionId takes longer than the
// search.
ESField* ESEntity::findReadableField(const AString& fieldName) const {
    // The order matters: readAccessGranted throws for an invalid entity, and this search must
    // return null instead.
    return isValid() && readAccessGranted() ? getSchema()->getField_(fieldName) : nullptr;
}

const ESField* ESEntity::fieldToRead(const AString& fieldName) const {
    PUBLIC_TEXT("T __cdecl ESEntity::get(const class AString &,enum DisplayUnitType::Enum) const");
    const ESField* const field = findReadableField(fieldName);
    // Null may mean an invalid entity, a missing right or an unknown name. The slow lookup repeats
    // the tests to throw the exception that fits, so the id is made only on this path.
    return field ? field : lookupField(THIS_FUNCTION_ID, fieldName);
}

// The search asks for read access even though the caller wants to write; checkWrite tests the
// right to write.
ESField* ESEntity::fieldToWrite(const AString& fieldName) const {
    PUBLIC_TEXT("void __cdecl ESEntity::set(const class AString &,const T &,enum DisplayUnitType::Enum)");
    ESField* const field = findReadableField(fieldName);
    return field ? field : lookupField(THIS_FUNCTION_ID, fieldName);
}

ESEntity::Conversion ESEntity::checkRead(const ESField* field, const ARuntimeClass* requestedClass,
                                         ESContainerType::Enum requestedContainerType,
                                         DisplayUnitType::Enum displayUnits) const {
    PUBLIC_TEXT("T __cdecl ESEntity::get(const class ESField *,enum DisplayUnitType::Enum) const");
    CHECK_POINTER(field);
    // Comes before the test of the access right: it also refuses an invalid entity, for which
    // readAccessGranted would throw an exception of its own.
    CHECK_ARGUMENT(recognizedField(field), field, foreignField);
    CHECK_STATE(readAccessGranted(), ESSchema::s_noReadAccess);
    CHECK_ARGUMENT(field->subEntityReadAccessGranted(), field, "This field's subschema prevents reading.");
    CHECK_ARGUMENT(field->typeCompatible(requestedClass, requestedContainerType), field, wrongType);
    // A reader gets the value converted from the stored units to the requested ones. When
    // findStorageUnits has no answer, the full computation below fills in both ends.
    if (DisplayUnitType::Enum stored; field->findStorageUnits(displayUnits, &stored))
        return {stored, displayUnits};
    Conversion conversion;
    field->checkAndComputeUnitTypes(displayUnits, ESCopyDirection::Read, &conversion.from, &conversion.to);
    return conversion;
}

ESEntity::Conversion ESEntity::checkWrite(const ESField* field, const ARuntimeClass* requestedClass,
                                          ESContainerType::Enum requestedContainerType,
                                          DisplayUnitType::Enum displayUnits) const {
    PUBLIC_TEXT("void __cdecl ESEntity::set(class ESField *,const T &,enum DisplayUnitType::Enum)");
    CHECK_POINTER(field);
    CHECK_ARGUMENT(recognizedField(field), field, foreignField);
    CHECK_STATE(writeAccessGranted(), noWriteAccess);
    CHECK_ARGUMENT(field->subEntityWriteAccessGranted(), field, noSubEntityWriteAccess);
    CHECK_ARGUMENT(field->typeCompatible(requestedClass, requestedContainerType), field, wrongType);
    // The reverse of checkRead: the caller's value is in `displayUnits` and must become the stored
    // units. With D requested and S stored, a read returns {S, D} and a write {D, S}.
    if (DisplayUnitType::Enum stored; field->findStorageUnits(displayUnits, &stored))
        return {displayUnits, stored};
    Conversion conversion;
    field->checkAndComputeUnitTypes(displayUnits, ESCopyDirection::Write, &conversion.from, &conversion.to);
    return conversion;
}

// Tests the field and the type but no access rights, which are the concern of checkRead. The
// address leads into a block that other entities may share, so nothing may be written through it.
const void* ESEntity::locateFieldForRead(const ESField* field, const ARuntimeClass* requestedClass,
                                         ESContainerType::Enum requestedContainerType) const {
    CHECK_POINTER(field);
    CHECK_POINTER(requestedClass);
    CHECK_ENUM(requestedContainerType);
    CHECK_ARGUMENT(recognizedField(field), field, foreignField);
    CHECK_ARGUMENT(field->typeCompatible(requestedClass, requestedContainerType), field, wrongType);
    return m_blob->storageOf(*field);
}

void* ESEntity::locateFieldForWrite(ESField* field, const ARuntimeClass* requestedClass,
                                    ESContainerType::Enum requestedContainerType) {
    CHECK_POINTER(field);
    CHECK_POINTER(requestedClass);
    CHECK_ENUM(requestedContainerType);
    CHECK_ARGUMENT(recognizedField(field), field, foreignField);
    CHECK_ARGUMENT(field->typeCompatible(requestedClass, requestedContainerType), field, wrongType);
    return locateFieldForWrite_(*field);
}

// When two entities share a block, the one that writes gets a block of its own here and the other
// keeps the old values. An address taken before this call may still lead into the old block, so it
// must be fetched again.
void* ESEntity::locateFieldForWrite_(const ESField& field) { return m_blob.unshare()->storageOf(field); }

void ESEntity::clear(ESField* field) {
    CHECK_POINTER(field);
    CHECK_ARGUMENT(recognizedField(field), field, foreignField);
    CHECK_ARGUMENT(field->subEntityWriteAccessGranted(), field, noSubEntityWriteAccess);
    TRANSLATED(clear_(field));
}

// Checks nothing itself; its callers must have tested the field and the rights.
void ESEntity::clear_(ESField* field) {
    void* const storage = locateFieldForWrite_(*field);
    const ESFieldTraitsBase& traits = *field->getTraits();
    // The old value must be destroyed before its bytes are overwritten, or whatever it owns would
    // be lost. Zeroing and default construction then leave the field as it is in a new block.
    if (traits.destroy) traits.destroy(storage);
    std::memset(storage, 0, field->getEntry()->sizeOfField());
    if (traits.defaultConstruct) traits.defaultConstruct(storage);
}

void ESEntity::clear(const AString& fieldName) {
    CHECK_STATE(isValid(), invalidEntity);
    TRANSLATED(clear_(fieldName));
}

void ESEntity::clear_(const AString& fieldName) {
    ESField* field = findReadableField(fieldName);
    if (!field) field = lookupField(THIS_FUNCTION_ID, fieldName);
    // Repeated here so that the exception names the argument `fieldName`, which is what this
    // caller passed.
    CHECK_ARGUMENT(field->subEntityWriteAccessGranted(), fieldName, noSubEntityWriteAccess);
    clear_(field);
}

bool ESEntity::operator==(const ESEntity& other) const {
    if (getSchema() != other.getSchema()) return false;
    // Goes from cheap to costly: entities with the same schema are equal if they are invalid or
    // share one block, and only otherwise are the values compared, through the schema's class.
    return !isValid() || m_blob == other.m_blob ||
           areObjectsSame(getBlob(), other.getBlob(), getSchema()->getImpl(), ExactComparison);
}

bool ESEntity::isEqualForPretouch(const ESEntity& other) const {
    const bool isEqual = *this == other;
    // The conditional yields the chosen counter itself, so the increment reaches it and not a
    // copy.
    ++(isEqual ? _countEqual() : _countNotEqual());
    return isEqual;
}

VisitingContinuation ESEntity::visitFields(const std::function<VisitingContinuation(ESField*)>& visitor) {
    for (ESField& field : fields())
        if (visitor(&field) == StopVisiting) return StopVisiting;
    return ContinueVisiting;
}

VisitingContinuation
ESEntity::visitFieldsConst(const std::function<VisitingContinuation(const ESField*)>& visitor) const {
    // The cast lets one loop serve both forms; the visitor still sees const fields.
    return const_cast<ESEntity*>(this)->visitFields([&](ESField* field) { return visitor(field); });
}

int ESEntity::getNestingDepth() const {
    if (!isValid()) return 0;
    int deepest = 0;
    for (const ESField& field : fields())
        deepest = std::max(deepest, field.getTraits()->getNestingDepth(m_blob->storageOf(field)));
    // The entity itself counts as one level: if its deepest field reports 1, the result is 2; if
    // all report 0, it is 1. An invalid entity has depth 0.
    return deepest + 1;
}

void ESEntity::addDeletionParents(vmk::Set<ElementId>* partialParentIds) const {
    PUBLIC_TEXT(
        "void __cdecl ESEntity::addDeletionParents(class vmk::Set<class ElementId,struct std::less<class "
        "ElementId>,class tnallc<class ElementId> > *) const");
    CHECK_POINTER(partialParentIds);
    for (const ESField& field : fields())
        field.getTraits()->addDeletionParents(m_blob->storageOf(field), partialParentIds);
}

// Each field is located for writing, so the entity stops sharing its block even if no id in it
// turns out to be deleted. addDeletionParents only reads and leaves the sharing alone.
void ESEntity::updateForDeletion_(const vmk::Closure1<ElementId, bool>& isDeleted) {
    for (const ESField& field : fields())
        field.getTraits()->updateForDeletion(locateFieldForWrite_(field), isDeleted);
}

// `superSchemas` must be sorted by GUID, as it is searched by halving. If A holds B and B holds C,
// erasing C from an entity of A with B in the list descends into the field of B and clears the
// field of C there.
void ESEntity::eraseSubEntities(ESSchema* subSchema, Arr<ESSchema*>& superSchemas) {
    CHECK_POINTER(subSchema);
    for (ESField& field : fields()) {
        const GUIDvalue held = field.getSubSchemaGUID();
        // Fields that hold no entities, and those whose schema is neither the erased one nor in
        // the list, are passed over before anything is unshared.
        if (held.isNull()) continue;
        if (held == subSchema->getGUID())
            clear_(&field);
        else if (std::ranges::binary_search(superSchemas, held, std::less<>(), &ESSchema::getGUID))
            field.getTraits()->eraseSubEntities(locateFieldForWrite_(field), subSchema, superSchemas);
    }
}

// A block of its own is not enough, since values copied into it may still share storage with their
// source. The block is therefore unshared first, once for all fields, and the traits then do the
// same inside each value.
void ESEntity::removeSharingOfCOWPtrs_() {
    ESBlob* const block = m_blob.unshare();
    for (const ESField& field : fields()) field.getTraits()->removeSharingOfCOWPtrs(block->storageOf(field));
}
