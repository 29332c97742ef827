/*
 * Registers a schema from members that are compiled in, and reaches its fields by member index.
 * The schema is not kept here: each use looks it up by GUID, so `getOrCreateSchema` has to come
 * before `getMemberField`. Names and signature need no registered schema. Indexes from callers go
 * through `memberAt`, whose null result each of them handles.
 */
#include "Bedrock/ExtensibleStorage/GeneratedSchema.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/ExtensibleStorage/ESEntity.h"
#include "Bedrock/ExtensibleStorage/ESSchema.h"
#include "Bedrock/ExtensibleStorage/ESSchemaBuilder.h"
#include "Bedrock/ExtensibleStorage/ESSystemSchemas.h"

using GeneratedSchemaMembers::Member;

GeneratedSchema::GeneratedSchema(GeneratedSchemaStatus status, const AString& name, const AString& schemaName,
                                 GUIDvalue guid)
    : m_status(status), m_name(name), m_schemaName(schemaName), m_guid(guid) {}

ESSchema* GeneratedSchema::getOrCreateSchema() {
    if (ESSchema* const registered = getSchemaIfPresent()) return registered;
    ESSchemaBuilder builder(m_guid);
    builder.setSchemaName(m_schemaName);
    // All members must have been appended by now. One that is added later gets no field, because
    // the next call finds the registered schema and returns early.
    for (int i = 0; i < m_members.size(); ++i) createMemberField(unsigned(i), builder);
    builder.setVendorId(ESSystemSchemas::s_vendorId);
    builder.setReadAccessLevel(ESAccessLevel::Vendor);
    builder.setWriteAccessLevel(ESAccessLevel::Vendor);
    return builder.finish();
}

ESSchema* GeneratedSchema::getSchemaIfPresent() const { return ESSchema::lookup(m_guid); }

void GeneratedSchema::createMemberField(unsigned index, ESSchemaBuilder& builder) const {
    const Member* const member = memberAt(index);
    if (!member) return;
    ESFieldBuilder field = builder.addSimpleField(member->getName(), member->getValueClass());
    if (field.needsUnits()) field.setUnitType(UnitType::UT_Custom);
}

ESField* GeneratedSchema::getMemberField(unsigned index) const {
    ESSchema* const schema = getSchemaIfPresent();
    if (!schema) {
        dbgAssertionFailed();
        return nullptr;
    }
    const Member* const member = memberAt(index);
    // The index only selects the member; the field is found by name. So the order of the fields in
    // the registered schema does not matter.
    return member ? schema->getField(member->getName()) : nullptr;
}

AString GeneratedSchema::getMemberFieldName(unsigned index) const {
    const Member* const member = memberAt(index);
    return member ? member->getName() : AString();
}

// If a member throws, the defaults of those before it stay written.
void GeneratedSchema::setEntityDefaultValues(ESEntity* entity) {
    for (const Owner<Member>& member : m_members) member->setEntityDefaultValue(entity);
}

// `address` must point to an object of the member's value class; the void pointer leaves nothing
// to check that with.
void GeneratedSchema::assignVoidPointer(void* address, unsigned index, ESEntity entity,
                                        DisplayUnitType::Enum units) {
    if (Member* const member = memberAt(index)) member->assignVoidPointer(address, entity, units);
}

AString GeneratedSchema::getSignature() const {
    return AString().format("%s/%s/%s/%s", getStatusString(m_status), m_name, m_schemaName,
                            m_guid.asAString());
}

bool GeneratedSchema::operator==(const GeneratedSchema& other) const {
    return m_status == other.m_status && m_name.compare(other.m_name) == 0 &&
           m_schemaName.compare(other.m_schemaName) == 0 && m_guid == other.m_guid;
}

// Any value besides the two named ones, even one outside the enum, gives "GS_Released".
AString GeneratedSchema::getStatusString(GeneratedSchemaStatus status) {
    switch (status) {
    case GS_MidRelease:
        return "GS_MidRelease";
    case GS_Releasing:
        return "GS_Releasing";
    default:
        return "GS_Released";
    }
}

Member* GeneratedSchema::memberAt(unsigned index) const {
    // A negative index arrives as a large unsigned number, -1 as 4,294,967,295, and so fails the
    // same test.
    if (index < unsigned(m_members.size())) return m_members[int(index)].get();
    dbgAssertionFailed();
    return nullptr;
}
