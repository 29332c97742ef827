/*
 * Edits a field that still belongs to a schema under construction. The builder keeps a position
 * and a weak pointer instead of the field's address, and `getField` finds the field anew on each
 * call. Each setter first checks that the field can still be reached, then, where it applies, that
 * its type has a use for the setting.
 */
#include "Bedrock/ExtensibleStorage/ESFieldBuilder.h"

#include "Bedrock/ExtensibleStorage/ESEntity.h"
#include "Bedrock/ExtensibleStorage/ESSchemaBuilder.h"
#include "Bedrock/Interface/PublicFrame.h"

ESFieldBuilder::ESFieldBuilder(ESField* field, const ESSchemaBuilder& schemaBuilder)
    : m_schemaBuilder(const_cast<ESSchemaBuilder*>(&schemaBuilder)) {
    CHECK_POINTER(field);
    setField(field);
}

ESSchema* ESFieldBuilder::schema() const { return m_schemaBuilder ? m_schemaBuilder->getSchema() : nullptr; }

ESField* ESFieldBuilder::getField() const {
    return schema() && m_position != s_noField ? &schema()->m_fields[m_position] : nullptr;
}

// Compares addresses, because `==` on fields compares definitions. It needs `m_schemaBuilder`, so
// the constructor sets that first.
void ESFieldBuilder::setField(ESField* field) {
    if (schema()) m_position = schema()->m_fields.find([&](const ESField& each) { return &each == field; });
}

bool ESFieldBuilder::needsUnits() const { return ready() && getField()->getTraits()->needsUnits; }

bool ESFieldBuilder::needsSubSchemaGUID() const {
    return ready() && getField()->getValueType() == ESEntity::s_GetARunTimeClass();
}

ESFieldBuilder& ESFieldBuilder::setDocumentation(const AString& documentation) {
    CHECK_STATE(ready(), ESSchemaBuilder::s_alreadyFinished);
    getField()->setDocumentation(documentation);
    return *this;
}

ESFieldBuilder& ESFieldBuilder::setUnitType(UnitType::Enum units) {
    CHECK_ENUM(units);
    // Checked before `needsUnits`, which is also false for a finished builder and would wrongly
    // blame the field type.
    CHECK_STATE(ready(), ESSchemaBuilder::s_alreadyFinished);
    CHECK_STATE(needsUnits(), "The field type does not utilize unit conversions.");
    getField()->setUnitType(units);
    return *this;
}

ESFieldBuilder& ESFieldBuilder::setSubSchemaGUID(GUIDvalue subSchemaGUID) {
    CHECK_STATE(ready(), ESSchemaBuilder::s_alreadyFinished);
    CHECK_STATE(needsSubSchemaGUID(), "The field type does not utilize SubSchemas.");
    getField()->setSubSchemaGUID(subSchemaGUID);
    return *this;
}
