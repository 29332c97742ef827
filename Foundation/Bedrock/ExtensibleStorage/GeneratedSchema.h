// A schema that is compiled into code instead of being defined by an add-in at run time. Generated code
// derives from `GeneratedSchema` and appends its members in the constructor; the schema is registered on
// first demand.
#pragma once

#include "Bedrock/Core/Containers/OwnerArr.h"
#include "Bedrock/Core/Values/GUIDvalue.h"
#include "Bedrock/Units/UnitEnums.h"

class ESEntity;
class ESField;
class ESSchema;
class ESSchemaBuilder;

enum GeneratedSchemaStatus : int { GS_MidRelease = 0, GS_Releasing = 1, GS_Released = 2 };

namespace GeneratedSchemaMembers {

// One simple field of a generated schema.
class Member {
public:
    explicit Member(const AString& name) : m_name(name) {}
    Member(const Member&) = default;
    virtual ~Member() = default;

    // Reads this member's field of the entity, in the given units, into the object of the value class at
    // `address`.
    virtual void assignVoidPointer(void* address, ESEntity entity, DisplayUnitType::Enum units) = 0;
    // Writes this member's default value into its field of the entity.
    virtual void setEntityDefaultValue(ESEntity* entity) = 0;

    const AString& getName() const { return m_name; }
    const ARuntimeClass* getValueClass() const { return m_valueClass; }

protected:
    AString m_name;
    const ARuntimeClass* m_valueClass = nullptr; // set by the derived class; see `esClassOf`
};

} // namespace GeneratedSchemaMembers

// A member index beyond the last member is a fatal diagnostic; the operation then does nothing, or returns
// null or an empty string.
class GeneratedSchema {
public:
    // `name` is that of the definition, `schemaName` that of the registered schema.
    GeneratedSchema(GeneratedSchemaStatus status, const AString& name, const AString& schemaName,
                    GUIDvalue guid);

    // Returns the registered schema of the GUID, whatever its fields. If there is none, registers one that
    // only vendor "CRVN" may read and write. Throws and returns as `ESSchemaBuilder::finish` does.
    ESSchema* getOrCreateSchema();
    ESSchema* getSchemaIfPresent() const;

    // Adds a simple field. One that needs units gets `UT_Custom`, and so converts nothing.
    void createMemberField(unsigned index, ESSchemaBuilder& builder) const;
    // The schema must be registered. Throws InvalidOperationException if the current add-in may not read it.
    ESField* getMemberField(unsigned index) const;
    AString getMemberFieldName(unsigned index) const;
    void setEntityDefaultValues(ESEntity* entity);

    // "GS_Released/name/schemaName/GUID"
    AString getSignature() const;
    // The members are not compared.
    bool operator==(const GeneratedSchema& other) const;

protected:
    OwnerArr<GeneratedSchemaMembers::Member>& members() { return m_members; }
    void assignVoidPointer(void* address, unsigned index, ESEntity entity, DisplayUnitType::Enum units);

private:
    static AString getStatusString(GeneratedSchemaStatus status);
    GeneratedSchemaMembers::Member* memberAt(unsigned index) const;

    GeneratedSchemaStatus m_status;
    AString m_name;
    AString m_schemaName;
    GUIDvalue m_guid;
    OwnerArr<GeneratedSchemaMembers::Member> m_members;
};
