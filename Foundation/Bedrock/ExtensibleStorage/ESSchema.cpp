/*
 * Holds a schema's definition, builds the run-time class that lays out its entities, and passes
 * registration, conflicts and erasure on to the schema manager. A definition starts as plain data.
 * `setupDataDictionary` then checks it, finds the traits of its fields, sorts them and builds the
 * class, and the fields point into the table of that class from then on. Field queries by an
 * add-in first pass the access check, which a hook of the host decides, while `getField_` leaves
 * that check out.
 */
#include "Bedrock/ExtensibleStorage/ESSchema.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/ExtensibleStorage/ESFieldTraits.h"
#include "Bedrock/ExtensibleStorage/ESSchemaClass.h"
#include "Bedrock/ExtensibleStorage/ESSchemaManager.h"
#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"

#include <algorithm>
#include <bitset>

namespace {

// The exact comparison breaks ties, so names such as "Width" and "width" get a fixed order and
// stand side by side.
bool comesFirstByName(const ESField& a, const ESField& b) {
    const int order = a.getFieldName().compareNoCase(b.getFieldName());
    return order != 0 ? order < 0 : a.getFieldName().compare(b.getFieldName()) < 0;
}

// Each entry of the class must belong to exactly one field.
bool haveValidEntryIndices(const Arr<ESField>& fields) {
    // Comes first because the bitset has room for just this many indices. After that, indices that
    // are in range and distinct must fill every slot: with three fields, 2, 0, 1 passes, 0, 0, 2
    // fails on the repeated 0, and 0, 1, 3 fails because 3 is out of range.
    if (fields.size() > ESSchema::s_maxFields) return false;
    std::bitset<ESSchema::s_maxFields> isTaken;
    for (const ESField& field : fields) {
        const int index = field.getEntryIndex();
        if (index < 0 || index >= fields.size() || isTaken[index]) return false;
        isTaken[index] = true;
    }
    return true;
}

const ESFieldTraitsBase* findTraits(const ESField& field) {
    // The type name is resolved only for a field that has no traits yet, such as one that was
    // loaded.
    if (field.getTraits()) return field.getTraits();
    // Files may know the class of a string array by its run-time name.
    const ARuntimeClass* const fieldType =
        field.getFieldTypeName() == u"AString"
            ? AString::s_GetARunTimeClass()
            : dictionaryAnalysis().getRuntimeClassForPersistentName(field.getFieldTypeName());
    return ESFieldTraitsBase::find(field.getContainerType(), fieldType);
}

// Only reports: the caller carries on in any process. `place` is a default argument, so it is
// evaluated anew for each call.
void warnUnlessMaster(const char* message, SourcePlace place = SourcePlace::current()) {
    if (!getMainThreadInfo().isMaster()) dbgWarn(message, DbgWarnSeverity::Warn, place);
}

} // namespace

// `m_class` and `m_ownId` are left out and so are not stored. A loaded schema has no class until
// `setupDataDictionary` has run.
BEDROCK_DEFINE_PERSISTENT(ESSchema, .schema = 3) {
    DD_ENTRY(m_documentation);
    DD_ENTRY(m_fields);
    DD_ENTRY(m_schemaName);
    DD_ENTRY(m_vendorId);
    DD_ENTRY(m_applicationGUID);
    DD_ENTRY(m_guid);
    DD_ENTRY(m_readAccessLevel);
    DD_ENTRY(m_writeAccessLevel);
}

bool (*ESSchema::s_checkAccess)(ESAccessLevel::Enum, const AString&, const GUIDvalue&) = nullptr;
void (*ESSchema::s_eraseSchema)(ESSchema*, Arr<ESSchema*>&) = nullptr;
ADocument* (*ESSchema::s_lookupDocument)(const DataAccessTokenBase&) = nullptr;

ESSchema::ESSchema() = default;

ESSchema::ESSchema(GUIDvalue guid) : m_guid(guid) {}

ESSchema::ESSchema(const ESSchema& other)
    : ReferenceableClass(other), m_documentation(other.m_documentation), m_fields(other.m_fields),
      m_schemaName(other.m_schemaName), m_vendorId(other.m_vendorId),
      m_applicationGUID(other.m_applicationGUID), m_guid(other.m_guid),
      m_readAccessLevel(other.m_readAccessLevel), m_writeAccessLevel(other.m_writeAccessLevel) {
    // The copied fields must not refer to the other schema or to the table of its class, which may
    // be destroyed before this copy. The entries stay null until the copy is set up itself.
    for (ESField& field : m_fields) {
        field.setSchema(this);
        field.setEntry(nullptr);
    }
}

ESSchema::~ESSchema() = default;

bool ESSchema::operator==(const ESSchema& other) const {
    // The built class takes no part. The fields are compared in their present order, so both
    // schemas should have been set up, which sorts them, before they are compared.
    return m_guid == other.m_guid && m_schemaName == other.m_schemaName &&
           m_documentation == other.m_documentation && m_fields == other.m_fields &&
           m_vendorId == other.m_vendorId && m_applicationGUID == other.m_applicationGUID &&
           m_readAccessLevel == other.m_readAccessLevel && m_writeAccessLevel == other.m_writeAccessLevel;
}

bool ESSchema::hasSameFields(const ESSchema& other) const {
    const auto areSame = [](const ESField& a, const ESField& b) {
        return a.getEntryIndex() == b.getEntryIndex() && a.holdsTheSame(b);
    };
    // Fields are compared pair by pair, and a different number of them makes the result false. The
    // schema's own name, documentation, vendor and access levels do not matter here. The entry
    // index does, as it is the field's place in the class.
    return this == &other || std::ranges::equal(m_fields, other.m_fields, areSame);
}

void ESSchema::setReadAccessLevel(ESAccessLevel::Enum readAccessLevel) {
    CHECK_ENUM(readAccessLevel);
    m_readAccessLevel = readAccessLevel;
}

void ESSchema::setWriteAccessLevel(ESAccessLevel::Enum writeAccessLevel) {
    CHECK_ENUM(writeAccessLevel);
    m_writeAccessLevel = writeAccessLevel;
}

bool ESSchema::checkAccess(ESAccessLevel::Enum accessLevel) const {
    // A level read from a file has not passed through the setters, so it is checked here, even
    // when no hook is set.
    CHECK_ENUM(accessLevel);
    return !s_checkAccess || s_checkAccess(accessLevel, m_vendorId, m_applicationGUID);
}

bool ESSchema::readAccessGranted() const { return TRANSLATED(checkAccess(m_readAccessLevel)); }

bool ESSchema::writeAccessGranted() const { return TRANSLATED(checkAccess(m_writeAccessLevel)); }

ESField* ESSchema::getField(const AString& name) {
    CHECK_STATE(readAccessGranted(), s_noReadAccess);
    return getField_(name);
}

ESField* ESSchema::getField_(const AString& name) {
    // Until the class is built the fields may be in any order. Names that differ only in case are neighbors
    // after that.
    ESField* const first =
        m_class ? std::ranges::lower_bound(m_fields, name, std::less<AString>(), &ESField::m_fieldName)
                : m_fields.begin();
    // The binary search only gives a starting point; this scan looks for the exact name. If there
    // is none, it runs to the end of the fields.
    ESField* const found = std::ranges::find(first, m_fields.end(), name, &ESField::m_fieldName);
    return found == m_fields.end() ? nullptr : found;
}

// The pointers lead into `m_fields`. They must not be kept across `setupDataDictionary`, which may
// replace the array with a sorted one.
Arr<ESField*> ESSchema::listFields() {
    CHECK_STATE(readAccessGranted(), s_noReadAccess);
    Arr<ESField*> fields;
    for (ESField& field : m_fields) fields.appendOne(&field);
    return fields;
}

Arr<ESField> ESSchema::sortedByName(const Arr<ESField>& fields) {
    Arr<ESField> sorted = fields;
    std::ranges::sort(sorted, comesFirstByName);
    return sorted;
}

// The traits and entries are gathered in local vectors first. If a check fails on the way, the
// function returns before it has replaced the class or touched the order, traits or entries of the
// fields.
void ESSchema::setupDataDictionary() {
    for (ESField& field : m_fields) field.setSchema(this);
    if (!haveValidEntryIndices(m_fields))
        return dbgWarn(AString().format("The fields of schema %s are damaged.", m_guid.asAString()));

    // Both vectors go by entry index, not by position in `m_fields`, so the sort below does not
    // disturb them. If "b" comes first with index 1 and "a" second with index 0, their traits go
    // to slots 1 and 0; after the sort "a" comes first and still reads slot 0.
    std::vector<const ESFieldTraitsBase*> traits(m_fields.size());
    std::vector<ADDEntry> entries(m_fields.size());
    for (const ESField& field : m_fields) {
        const int index = field.getEntryIndex();
        traits[index] = findTraits(field);
        if (!traits[index]) {
            return dbgWarn(
                AString().format("Could not find traits for field '%s'. This is probably a file saved "
                                 "with a mid-release version of Ostin.",
                                 field.getFieldTypeName()));
        }
        entries[index] = traits[index]->makeADDEntry(field.getFieldName());
    }

    // Must happen before the class is set, since `getField_` takes a class as the sign that the
    // fields are sorted, and before the loop below, which fills in the final field objects.
    if (!std::ranges::is_sorted(m_fields, comesFirstByName)) m_fields = sortedByName(m_fields);
    m_class = makeOwner<ESSchemaClass>(this, std::move(entries));
    for (ESField& field : m_fields) {
        field.setTraits(traits[field.getEntryIndex()]);
        field.rememberStorageUnits();
        // Points into the table that `m_class` owns, so it is valid only as long as that class.
        field.setEntry(&m_class->table().fields()[field.getEntryIndex()]);
    }
}

void ESSchema::dropClass() { m_class.destroy(); }

const ARuntimeClass* ESSchema::getImpl() const { return m_class ? &m_class->runtimeClass() : nullptr; }

const ADDTable* ESSchema::getTable() const { return m_class ? &m_class->table() : nullptr; }

const PersistentClass* ESSchema::getPersistentClass() const {
    return m_class ? &m_class->persistentClass() : nullptr;
}

ESSchema* ESSchema::lookup(GUIDvalue guid) { return TRANSLATED(getSchemaManager().lookup(guid)); }

Arr<ESSchema*> ESSchema::listSchemas() { return getSchemaManager().listRegistered(); }

// On success the owner ends up empty, whether its schema was registered or gave way to an earlier
// one, so callers must go on with the returned pointer. On null from a conflict the caller still
// has the schema and can deposit it.
ESSchema* ESSchema::store(Owner<ESSchema>* schema) {
    CHECK_POINTER(schema);
    if (!*schema) {
        dbgAssertionFailed();
        return nullptr;
    }
    ESSchema* const registered = getSchemaManager().add(*schema);
    if (registered) schema->destroy();
    return registered;
}

void ESSchema::depositConflictingSchema(Owner<ESSchema>* schema, ADocument* aDoc) {
    CHECK_POINTER(schema);
    CHECK_POINTER(aDoc);
    warnUnlessMaster("Must be in master process to deposit conflicting schema");
    if (!*schema) return dbgAssertionFailed();
    getSchemaManager().deposit(std::move(*schema), aDoc);
}

// The document's definition comes first. The ordinary lookup is a fallback for a GUID in conflict;
// without a conflict the result is null even if a schema is registered.
ESSchema* ESSchema::lookupConflictingSchema(GUIDvalue guid, ADocument* aDoc) {
    if (ESSchema* const definition = getSchemaManager().findConflicting(guid, aDoc)) return definition;
    return getSchemaManager().isInConflict(guid) ? lookup(guid) : nullptr;
}

// Without the hook the document is null, which is why the overload called here does not insist on
// one.
ESSchema* ESSchema::lookupConflictingSchema(GUIDvalue guid, const DataAccessTokenBase& token) {
    return lookupConflictingSchema(guid, s_lookupDocument ? s_lookupDocument(token) : nullptr);
}

Arr<ESSchema*> ESSchema::lookupConflictingSchemas(ADocument* aDoc) {
    CHECK_POINTER(aDoc);
    return getSchemaManager().listConflicting(aDoc);
}

void ESSchema::releaseConflictingSchemas(ADocument* aDoc) {
    CHECK_POINTER(aDoc);
    releaseConflictingSchemas_(aDoc);
}

void ESSchema::releaseConflictingSchemas_(ADocument* aDoc) {
    const bool areAllRestored = getSchemaManager().release(aDoc);
    // Thrown after the manager has done its release, not in place of it.
    CHECK(areAllRestored, InternalException, "SchemaManager confused.");
}

Arr<ESSchema*> ESSchema::computeSuperSchemas(ESSchema* schema, ADocument* aDoc) {
    CHECK_POINTER(schema);
    return getSchemaManager().superSchemasOf(*schema, aDoc);
}

void ESSchema::eraseSchemaAndAllEntities(ESSchema* schema, bool skipWriteCheck) {
    CHECK_POINTER(schema);
    TRANSLATED(eraseSchemaAndAllEntities_(schema, skipWriteCheck));
}

void ESSchema::eraseSchemaAndAllEntities_(ESSchema* schema, bool skipWriteCheck) {
    warnUnlessMaster("Must be in master process to erase schemas");
    // The erasure goes by GUID, so a permissive definition must not open the way to the entities of another
    // one.
    const GUIDvalue guid = schema->getGUID();
    // The given object may be a copy that the manager does not hold, so it is asked as well as the
    // manager's definitions. A single refusal among them is enough to stop the erasure, unless the
    // check is skipped.
    const bool mayErase =
        skipWriteCheck || (schema->writeAccessGranted() &&
                           getSchemaManager().allDefinitionsGrant(guid, &ESSchema::writeAccessGranted));
    CHECK_ARGUMENT(mayErase, schema, "No write access to this Schema.");
    CHECK_STATE(s_eraseSchema != nullptr, "The application does not support erasing Schemas.");

    // Must be computed while the schema is still registered. The null document takes in the
    // definitions of all documents, since the erasure reaches all of them.
    Arr<ESSchema*> superSchemas = computeSuperSchemas(schema, /*aDoc=*/nullptr);
    s_eraseSchema(schema, superSchemas);
    // Comes last: if the hook throws, the GUID remains registered.
    getSchemaManager().unregister(guid);
}

void installESSchemaLookupSource(const WeakPointer<LookupSource>& source,
                                 std::function<ESSchema*(Owner<ESSchema>&)>* storeFunction) {
    if (!source) return dbgAssertionFailed();
    // Set before the installation, because a source may be asked from any thread as soon as it is
    // installed, and may then need to store a schema. With an empty source the function is left
    // unset.
    if (storeFunction) *storeFunction = [](Owner<ESSchema>& schema) { return ESSchema::store(&schema); };
    getSchemaManager().install(source);
}
