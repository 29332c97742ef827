// Small schemas, stand-ins for documents, and a model that holds schemas and entities.
#pragma once

#include "Bedrock/ExtensibleStorage/ESEntity.h"
#include "Bedrock/ExtensibleStorage/ESSchemaBuilder.h"
#include "Testing/PrintText.h"
#include "Testing/Refusal.h"

#include <gtest/gtest.h>

inline GUIDvalue guidNumber(DWORD number) { return GUID{number, 0, 0, {}}; }

inline ADocument* documentNumber(std::uintptr_t number) { return reinterpret_cast<ADocument*>(number * 8); }

using DefineSchema = std::function<void(ESSchemaBuilder&)>;

// Names the schema, and lets `define` do the rest.
inline ESSchema* buildSchema(DWORD guid, const DefineSchema& define) {
    ESSchemaBuilder builder(guidNumber(guid));
    define(builder.setSchemaName("Sample"));
    return builder.finish();
}

// With the int "Number", the string "Text" and the ElementId "Id".
inline ESSchema* leafSchema(DWORD guid) {
    return buildSchema(guid, [](ESSchemaBuilder& builder) {
        builder.addSimpleField("Number", esClassOf<int>());
        builder.addSimpleField("Text", esClassOf<AString>());
        builder.addSimpleField("Id", esClassOf<ElementId>());
    });
}

// With the sub-entity "Child" and the array "Children" of them.
inline ESSchema* parentSchema(DWORD guid, DWORD childGuid) {
    return buildSchema(guid, [&](ESSchemaBuilder& builder) {
        builder.addSimpleField("Child", esClassOf<ESEntity>()).setSubSchemaGUID(guidNumber(childGuid));
        builder.addArrayField("Children", esClassOf<ESEntity>()).setSubSchemaGUID(guidNumber(childGuid));
    });
}

// A stored member of a schema or field, through which a test does what a file could.
template <class T, class Object> T& storedMember(Object& object, const char* name) {
    const ADDEntry* const entry = Object::s_GetARunTimeClass()->getDDEntry(name);
    return *reinterpret_cast<T*>(reinterpret_cast<std::byte*>(&object) + entry->getFieldOffset());
}

// A schema as a document brings it: set up, and not registered.
inline Owner<ESSchema> documentSchema(DWORD guid, const DefineSchema& define) {
    static DWORD spareGuid = 0x10000;
    Owner<ESSchema> schema = makeOwner<ESSchema>(*buildSchema(++spareGuid, define));
    storedMember<GUIDvalue>(*schema, "m_guid") = guidNumber(guid);
    schema->setupDataDictionary();
    return schema;
}

inline ESSchema* deposit(Owner<ESSchema> schema, ADocument* document) {
    ESSchema* const deposited = schema.get();
    ESSchema::depositConflictingSchema(&schema, document);
    return deposited;
}

inline const DefineSchema noFields = [](ESSchemaBuilder&) {};

struct SampleModel : AObject {
    BEDROCK_PERSISTENT(SampleModel, AObject)
    Owner<ESSchema> m_schema;
    ESEntity m_entity = s_initialEntity;

    static inline ESEntity s_initialEntity;
};
