#include "Bedrock/ExtensibleStorage/ESSchemaBuilder.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/ExtensibleStorage/ESEntity.h"
#include "Bedrock/ExtensibleStorage/ESSchemaManager.h"
#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/Units/UnitTypeInfo.h"

#include <algorithm>
#include <string_view>

namespace {

constexpr int maxNameLength = 247;
constexpr const char* badFieldName =
    "The parameter fieldName is not acceptable for naming Extensible Storage objects.";
constexpr const char* unsupportedFieldType = "Unsupported field type: ";
constexpr const char* identityTaken = "A different Schema with the same identity already exists.";

std::u16string_view charactersOf(const AString& text) { return {text.astr(), std::size_t(text.getLength())}; }

bool isNameCharacter(TCHAR unit) { return iswalpha(unit) || iswdigit(unit) || unit == u'_'; }

bool isVendorIdCharacter(TCHAR unit) {
    constexpr std::u16string_view punctuation = u"!\"#&'()+,-.:;<=>?_`|~";
    return (foldCase(unit) >= u'a' && foldCase(unit) <= u'z') || iswdigit(unit) ||
           punctuation.find(unit) != punctuation.npos;
}

bool hasValidUnitType(const ESField& field) {
    const UnitType::Enum type = field.getUnitType();
    return type == UnitType::UT_Undefined || type == UnitType::UT_Custom ||
           UnitTypeInfo::getUnitTypeInfo_(type);
}

// An Arr grows by moving bytes, which would leave the weak links of the fields at their old addresses.
void makeRoomForOne(Arr<ESField>& fields) {
    if (fields.size() < fields.capacity()) return;
    Arr<ESField> larger;
    larger.reserve(2 * fields.size() + 1);
    larger.concat(fields);
    fields.swap(larger);
}

} // namespace

ESSchemaBuilder::ESSchemaBuilder(GUIDvalue guid) : m_schema(new ESSchema(guid)) {
    CHECK_ARGUMENT(guidIsValid(guid), guid, "The guid value is invalid.");
}

ESSchemaBuilder::ESSchemaBuilder(const ESSchemaBuilder& other)
    : ReferenceableClass(other), m_schema(other.ready() ? new ESSchema(other.m_schema->getGUID()) : nullptr) {
}

bool ESSchemaBuilder::vendorIdIsValid(const AString& vendorId) {
    return vendorId.getLength() >= MinVendorIdLength && vendorId.getLength() <= MaxVendorIdLength &&
           std::ranges::all_of(charactersOf(vendorId), isVendorIdCharacter);
}

bool ESSchemaBuilder::acceptableName(const AString& name) const {
    const std::u16string_view characters = charactersOf(name);
    return !characters.empty() && characters.size() <= maxNameLength && !iswdigit(characters[0]) &&
           std::ranges::all_of(characters, isNameCharacter);
}

ESSchemaBuilder& ESSchemaBuilder::setSchemaName(const AString& schemaName) {
    CHECK_STATE(ready(), s_alreadyFinished);
    CHECK_ARGUMENT(acceptableName(schemaName), schemaName,
                   "The parameter schemaName is not acceptable for naming Extensible Storage objects.");
    m_schema->setSchemaName(schemaName);
    return *this;
}

ESSchemaBuilder& ESSchemaBuilder::setDocumentation(const AString& documentation) {
    CHECK_STATE(ready(), s_alreadyFinished);
    m_schema->setDocumentation(documentation);
    return *this;
}

ESSchemaBuilder& ESSchemaBuilder::setVendorId(const AString& vendorId) {
    CHECK_STATE(ready(), s_alreadyFinished);
    CHECK_ARGUMENT(vendorIdIsValid(vendorId), vendorId, "The vendorId is invalid.");
    m_schema->setVendorId(AString(vendorId).toUpper());
    return *this;
}

ESSchemaBuilder& ESSchemaBuilder::setApplicationGUID(const GUIDvalue& applicationGUID) {
    CHECK_STATE(ready(), s_alreadyFinished);
    m_schema->setApplicationGUID(applicationGUID);
    return *this;
}

ESSchemaBuilder& ESSchemaBuilder::setReadAccessLevel(ESAccessLevel::Enum readAccessLevel) {
    CHECK_ENUM(readAccessLevel);
    CHECK_STATE(ready(), s_alreadyFinished);
    m_schema->setReadAccessLevel(readAccessLevel);
    return *this;
}

ESSchemaBuilder& ESSchemaBuilder::setWriteAccessLevel(ESAccessLevel::Enum writeAccessLevel) {
    CHECK_ENUM(writeAccessLevel);
    CHECK_STATE(ready(), s_alreadyFinished);
    m_schema->setWriteAccessLevel(writeAccessLevel);
    return *this;
}

ESFieldBuilder ESSchemaBuilder::addSimpleField(const AString& fieldName, const ARuntimeClass* fieldType) {
    CHECK_POINTER(fieldType);
    CHECK_STATE(ready(), s_alreadyFinished);
    CHECK_ARGUMENT(acceptableName(fieldName), fieldName, badFieldName);
    return TRANSLATED(addSimpleField_(fieldName, fieldType));
}

ESFieldBuilder ESSchemaBuilder::addSimpleField_(const AString& fieldName, const ARuntimeClass* fieldType) {
    const ESFieldTraitsBase* const traits = ESFieldTraitsBase::find(ESContainerType::Simple, fieldType);
    CHECK_ARGUMENT(traits != nullptr, fieldType, unsupportedFieldType + fieldType->getName());
    return addFieldImpl(fieldName, ESContainerType::Simple, traits);
}

ESFieldBuilder ESSchemaBuilder::addArrayField(const AString& fieldName, const ARuntimeClass* fieldType) {
    CHECK_POINTER(fieldType);
    CHECK_STATE(ready(), s_alreadyFinished);
    CHECK_ARGUMENT(acceptableName(fieldName), fieldName, badFieldName);
    return TRANSLATED(addArrayField_(fieldName, fieldType));
}

ESFieldBuilder ESSchemaBuilder::addArrayField_(const AString& fieldName, const ARuntimeClass* fieldType) {
    const ESFieldTraitsBase* const traits = ESFieldTraitsBase::find(ESContainerType::Array, fieldType);
    CHECK_ARGUMENT(traits != nullptr, fieldType, unsupportedFieldType + fieldType->getName());
    return addFieldImpl(fieldName, ESContainerType::Array, traits);
}

ESFieldBuilder ESSchemaBuilder::addMapField(const AString& fieldName, const ARuntimeClass* keyType,
                                            const ARuntimeClass* valueType) {
    CHECK_POINTER(keyType);
    CHECK_POINTER(valueType);
    CHECK_STATE(ready(), s_alreadyFinished);
    CHECK_ARGUMENT(acceptableName(fieldName), fieldName, badFieldName);
    return TRANSLATED(addMapField_(fieldName, keyType, valueType));
}

ESFieldBuilder ESSchemaBuilder::addMapField_(const AString& fieldName, const ARuntimeClass* keyType,
                                             const ARuntimeClass* valueType) {
    const ARuntimeClass* const pairClass = ESFieldTraitsBase::findMapFieldType(keyType, valueType);
    CHECK(pairClass != nullptr, ArgumentsInconsistentException, "keyType",
          "Unsupported map type: " + keyType->getName() + ", " + valueType->getName());
    return addFieldImpl(fieldName, ESContainerType::Map,
                        ESFieldTraitsBase::find(ESContainerType::Map, pairClass));
}

ESFieldBuilder ESSchemaBuilder::addFieldImpl(const AString& fieldName, ESContainerType::Enum containerType,
                                             const ESFieldTraitsBase* traits) {
    const ADDEntry entry = traits->makeADDEntry(fieldName);
    ESField field(m_schema.get(), &entry, containerType, traits);
    field.setEntry(nullptr); // until the class is built
    Arr<ESField>& fields = m_schema->m_fields;
    makeRoomForOne(fields);
    fields.appendOne(field);
    return {&fields.last(), *this};
}

ESSchema* ESSchemaBuilder::finish() {
    CHECK_STATE(ready(), s_alreadyFinished);
    ESSchema* const schema = TRANSLATED(finish_());
    CHECK_STATE(schema != nullptr, identityTaken);
    return schema;
}

ESSchema* ESSchemaBuilder::finish_() {
    const ESSchema& schema = *m_schema;
    CHECK_STATE(schema.m_fields.size() <= ESSchema::s_maxFields, "Schemas support a maximum of 256 fields.");
    for (const ESField& field : schema.m_fields) {
        const bool holdsEntities = field.getValueType() == ESEntity::s_GetARunTimeClass();
        CHECK_STATE(!field.getTraits()->needsUnits || field.getUnitType() != UnitType::UT_Undefined,
                    "Units are required for field " + field.getFieldName());
        CHECK_STATE(hasValidUnitType(field), "Invalid units for field " + field.getFieldName());
        CHECK_STATE(!holdsEntities || guidIsValid(field.getSubSchemaGUID()),
                    "SubSchema GUID required for field " + field.getFieldName());
    }
    const ESAccessLevel::Enum strictest = std::max(schema.getReadAccessLevel(), schema.getWriteAccessLevel());
    CHECK_STATE(strictest == ESAccessLevel::Public || !schema.getVendorId().isEmpty(),
                "VendorId is required for restricted access levels.");
    CHECK_STATE(strictest != ESAccessLevel::Application || guidIsValid(schema.getApplicationGUID()),
                "ApplicationGUID is required for Application access levels.");
    CHECK_STATE(!schema.getSchemaName().isEmpty(), "SchemaName is not set.");

    Arr<ESField> fields = ESSchema::sortedByName(schema.m_fields);
    const ESField* const repeated = std::ranges::adjacent_find(fields, {}, &ESField::getFieldName);
    CHECK_STATE(repeated == fields.end(),
                "Multiple fields with name " + repeated->getFieldName() + " detected.");
    assignEntryIndices(fields);

    ESSchema* const registered = registerWith(std::move(fields));
    if (!registered) return nullptr;
    const bool isEqual = registered == &schema || *registered == schema;
    m_schema.destroy();
    CHECK_STATE(isEqual, identityTaken);
    return registered;
}

// The order of the entries is that of the values in a block, and in files.
void ESSchemaBuilder::assignEntryIndices(Arr<ESField>& fields) {
    std::vector<ADDEntry> entries;
    for (const ESField& field : fields)
        entries.push_back(field.getTraits()->makeADDEntry(field.getFieldName()));
    ADDTable table;
    table.setEntries(entries.data(), int(entries.size()));

    Arr<DictionaryAnalysis::FieldOrderKey> order;
    DictionaryAnalysis::preSortFields(table, /*byName=*/true, &order);
    for (int i = 0; i < order.size(); ++i) fields[order[i].index].setEntryIndex(i);
}

// Gives the schema its final fields, and hands it to the manager unless the GUID has a schema already.
// Returns the schema of the GUID. Without one, the fields are back in the order in which their builders know
// them.
ESSchema* ESSchemaBuilder::registerWith(Arr<ESField> fields) {
    ESSchema& schema = *m_schema;
    ESSchema* registered = ESSchema::lookup(schema.getGUID());
    const auto restore = [&] {
        schema.m_fields.swap(fields);
        schema.dropClass();
    };
    schema.m_fields.swap(fields);
    if (registered) return registered;

    try {
        schema.setupDataDictionary();
        registered = getSchemaManager().add(m_schema);
    } catch (...) {
        restore();
        throw;
    }
    if (!registered) restore();
    return registered;
}
