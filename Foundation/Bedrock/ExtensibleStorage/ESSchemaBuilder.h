// Defines a new schema and registers it:
//
//     ESSchemaBuilder builder(guid);
//     builder.setSchemaName("Inspection").setVendorId("ACME").setWriteAccessLevel(ESAccessLevel::Vendor);
//     builder.addSimpleField("Span", esClassOf<double>()).setUnitType(UnitType::UT_Length);
//     builder.addArrayField("Tags", AString::s_GetARunTimeClass());
//     builder.addMapField("Notes", esClassOf<int>(), esClassOf<ESEntity>()).setSubSchemaGUID(noteGuid);
//     ESSchema* const schema = builder.finish();
//
// ESFieldShape.h lists the types of values and keys. Pass the `esClassOf` of each, but for an array of
// strings `AString::s_GetARunTimeClass()`. A wrong argument throws ArgumentException and changes nothing.
// Once the builder has finished, everything that would change it throws InvalidOperationException. It belongs
// to one thread.
#pragma once

#include "Bedrock/ExtensibleStorage/ESFieldBuilder.h"

class ESSchemaBuilder : public ReferenceableClass {
public:
    static constexpr int MinVendorIdLength = 4;
    static constexpr int MaxVendorIdLength = 253;

    explicit ESSchemaBuilder(GUIDvalue guid);
    // Starts an empty schema with the same GUID. The copy of a finished builder is finished.
    ESSchemaBuilder(const ESSchemaBuilder& other);
    ESSchemaBuilder& operator=(const ESSchemaBuilder&) = delete;
    Owner<ESSchemaBuilder> copy() const { return makeOwner<ESSchemaBuilder>(*this); }

    static bool guidIsValid(const GUIDvalue& guid) { return !guid.isNull(); }
    // ASCII letters, digits and !"#&'()+,-.:;<=>?_`|~
    static bool vendorIdIsValid(const AString& vendorId);
    // Of a schema or field: 1 to 247 letters, digits and underscores, of which the first is no digit.
    bool acceptableName(const AString& name) const;

    bool ready() const { return bool(m_schema); }
    ESSchema* getSchema() const { return m_schema.get(); } // under construction; null once finished

    ESSchemaBuilder& setSchemaName(const AString& schemaName); // required
    ESSchemaBuilder& setDocumentation(const AString& documentation);
    // Required unless both levels are Public, as they are at first. It is kept in upper case.
    ESSchemaBuilder& setVendorId(const AString& vendorId);
    // Required if a level is Application.
    ESSchemaBuilder& setApplicationGUID(const GUIDvalue& applicationGUID);
    ESSchemaBuilder& setReadAccessLevel(ESAccessLevel::Enum readAccessLevel);
    ESSchemaBuilder& setWriteAccessLevel(ESAccessLevel::Enum writeAccessLevel);

    ESFieldBuilder addSimpleField(const AString& fieldName, const ARuntimeClass* fieldType);
    ESFieldBuilder addArrayField(const AString& fieldName, const ARuntimeClass* fieldType);
    ESFieldBuilder addMapField(const AString& fieldName, const ARuntimeClass* keyType,
                               const ARuntimeClass* valueType);

    // Returns the registered schema: the new one, or an equal one that was there before. Throws
    // InvalidOperationException for an incomplete definition, too many or repeated fields, or a GUID in
    // conflict; the builder is then as it was. It also throws, and is finished, if a different schema is
    // registered for the GUID.
    ESSchema* finish();

private:
    friend class ESFieldBuilder;

    static constexpr const char* s_alreadyFinished =
        "The SchemaBuilder has already finished building the Schema.";

    ESFieldBuilder addSimpleField_(const AString& fieldName, const ARuntimeClass* fieldType);
    ESFieldBuilder addArrayField_(const AString& fieldName, const ARuntimeClass* fieldType);
    ESFieldBuilder addMapField_(const AString& fieldName, const ARuntimeClass* keyType,
                                const ARuntimeClass* valueType);
    ESFieldBuilder addFieldImpl(const AString& fieldName, ESContainerType::Enum containerType,
                                const ESFieldTraitsBase* traits);
    ESSchema* finish_(); // null for a GUID in conflict
    static void assignEntryIndices(Arr<ESField>& fields);
    ESSchema* registerWith(Arr<ESField> fields);

    Owner<ESSchema> m_schema;
};
