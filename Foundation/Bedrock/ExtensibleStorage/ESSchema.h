// A schema describes one kind of data that add-ins keep in a model: its identity, who owns it, who may read
// and write its entities (ESEntity.h), and its fields. A new one is defined with `ESSchemaBuilder`. One that
// the host loads from a document must be set up and handed over before entities of it are loaded:
//
//     schema->setupDataDictionary();                            // an Owner<ESSchema>
//     const ESSchema* known = ESSchema::lookup(schema->getGUID());
//     const bool isAccepted = known ? *known == *schema : ESSchema::store(&schema) != nullptr;
//     if (!isAccepted) ESSchema::depositConflictingSchema(&schema, document);
//     ...
//     ESSchema::releaseConflictingSchemas(document);            // after the document is closed
//
// The host stores a document's elements with `m_document` (AArchive.h), and its schemas beside them: those of
// `listSchemas()` and of `lookupConflictingSchemas(document)`. It collects them after it has stored the
// elements: if an undo has brought back entities of an erased schema, storing them registers it again.
//
// A schema that has been handed over does not change, and may be queried, looked up and stored on any thread.
// Depositing, releasing and erasing must not run while another thread works with the GUIDs concerned.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/ExtensibleStorage/ESField.h"

#include <functional>

class ADDTable;
class ADocument; // the application's
class DataAccessTokenBase;
class ESSchemaClass;
class PersistentClass;

class ESSchema : public ReferenceableClass {
public:
    BEDROCK_PERSISTENT_VALUE(ESSchema)

    static constexpr int s_maxFields = 256;

    // The host's hooks. It sets them before other threads use extensible storage.

    // Returns whether the current add-in holds the level; it is asked for Public too. Null grants everything.
    static bool (*s_checkAccess)(ESAccessLevel::Enum level, const AString& vendorId,
                                 const GUIDvalue& applicationGUID);
    // Removes the schema's entities from all documents, and calls `ESEntity::eraseSubEntities` on the
    // entities of `superSchemas`. Without it no schema can be erased.
    static void (*s_eraseSchema)(ESSchema* schema, Arr<ESSchema*>& superSchemas);
    // Returns the document of the element that is being loaded. Null: no document is known.
    static ADocument* (*s_lookupDocument)(const DataAccessTokenBase& token);

    ESSchema();
    // The copy has no class until it is set up.
    ESSchema(const ESSchema& other);
    ESSchema& operator=(const ESSchema&) = delete;
    ~ESSchema() override;

    GUIDvalue getGUID() const { return m_guid; }
    GUIDvalue requested() const { return m_guid; }
    AString getSchemaName() const { return m_schemaName; }
    AString getDocumentation() const { return m_documentation; }
    AString getVendorId() const { return m_vendorId; }
    GUIDvalue getApplicationGUID() const { return m_applicationGUID; }
    ESAccessLevel::Enum getReadAccessLevel() const { return m_readAccessLevel; }
    ESAccessLevel::Enum getWriteAccessLevel() const { return m_writeAccessLevel; }

    // For the current add-in. Both throw InternalException if a damaged file gave the level no valid value.
    bool readAccessGranted() const;
    bool writeAccessGranted() const;

    // Both throw InvalidOperationException without read access.
    ESField* getField(const AString& name); // null if no field has exactly this name
    Arr<ESField*> listFields();             // ordered by name

    bool operator==(const ESSchema& other) const; // the whole definition
    // Whether the stored entities of one schema mean the same when they are loaded with the other.
    bool hasSameFields(const ESSchema& other) const;
    bool operator<(const ESSchema& other) const { return m_guid < other.m_guid; }

    // Returns the registered schema, else the first that a lookup source supplies, else null. A GUID that is
    // in conflict is not registered.
    static ESSchema* lookup(GUIDvalue guid);
    static Arr<ESSchema*> listSchemas(); // the registered ones, in no particular order

    // Returns the schemas whose entities can contain entities of `schema` at any depth, sorted by GUID. Of a
    // GUID in conflict, the definition that applies to `aDoc` counts; all of them if that is null.
    static Arr<ESSchema*> computeSuperSchemas(ESSchema* schema, ADocument* aDoc);
    // Has the host erase the entities, then unregisters the GUID and ends its conflict, so that it can be
    // defined anew for all documents; the object stays valid. Throws ArgumentException unless every
    // definition of the GUID grants write access or `skipWriteCheck` is set.
    static void eraseSchemaAndAllEntities(ESSchema* schema, bool skipWriteCheck);

    // For the host.

    // Builds the class that lays out the entities. If the definition is damaged or has a field type that this
    // program does not know, it warns and builds none: no entity of such a schema can be made or loaded.
    void setupDataDictionary();
    // Takes the schema and returns the registered one of its GUID; if there was one already, the given schema
    // is destroyed without a comparison. While the GUID is in conflict, returns null and leaves the owner
    // alone.
    static ESSchema* store(Owner<ESSchema>* schema);
    // Takes a schema that differs from the registered one of its GUID, as the definition for this document.
    // The GUID is in conflict from then on; the schema that was registered applies to all other documents.
    static void depositConflictingSchema(Owner<ESSchema>* schema, ADocument* aDoc);
    // Returns the definition that applies to the document; null unless the GUID is in conflict.
    static ESSchema* lookupConflictingSchema(GUIDvalue guid, ADocument* aDoc);
    static ESSchema* lookupConflictingSchema(GUIDvalue guid, const DataAccessTokenBase& token);
    // Returns the same for every GUID in conflict, sorted by GUID.
    static Arr<ESSchema*> lookupConflictingSchemas(ADocument* aDoc);
    // Forgets the document's own definitions; entities that an add-in has kept stay valid. Where that ends a
    // conflict, the former schema is registered again.
    static void releaseConflictingSchemas(ADocument* aDoc);

    // The class of the entities' blocks; all are null until it is built.
    const ARuntimeClass* getImpl() const;
    const ADDTable* getTable() const;
    const PersistentClass* getPersistentClass() const;

protected:
    explicit ESSchema(GUIDvalue guid);

    void setSchemaName(AString schemaName) { m_schemaName = std::move(schemaName); }
    void setDocumentation(AString documentation) { m_documentation = std::move(documentation); }
    void setVendorId(AString vendorId) { m_vendorId = std::move(vendorId); }
    void setApplicationGUID(const GUIDvalue& applicationGUID) { m_applicationGUID = applicationGUID; }
    void setReadAccessLevel(ESAccessLevel::Enum readAccessLevel);
    void setWriteAccessLevel(ESAccessLevel::Enum writeAccessLevel);

private:
    friend class ESBlob;
    friend class ESEntity;
    friend class ESFieldBuilder;
    friend class ESSchemaBuilder;
    friend class ESSchemaManager;

    static constexpr const char* s_noReadAccess =
        "Reading of Entities of this Schema is not allowed to the current add-in.";

    bool checkAccess(ESAccessLevel::Enum accessLevel) const;
    ESField* getField_(const AString& name);
    static void eraseSchemaAndAllEntities_(ESSchema* schema, bool skipWriteCheck);
    static void releaseConflictingSchemas_(ADocument* aDoc);

    // By name without regard to case, then exactly.
    static Arr<ESField> sortedByName(const Arr<ESField>& fields);
    void dropClass();

    AString m_documentation;
    Arr<ESField> m_fields; // sorted by name once the class is built
    Owner<ESSchemaClass> m_class;
    AString m_schemaName;
    AString m_vendorId;
    GUIDvalue m_applicationGUID;
    GUIDvalue m_guid;
    ESAccessLevel::Enum m_readAccessLevel = ESAccessLevel::Public;
    ESAccessLevel::Enum m_writeAccessLevel = ESAccessLevel::Public;
    GUIDvalue m_ownId; // see ESSchemaManager::ownIdOf; null until it is handed over
};

// Lets the host supply schemas on demand. It is asked for as long as it lives, on any thread that looks a
// GUID up.
class LookupSource : public ReferenceableClass {
public:
    // Returns the schema of a GUID that is not registered, or null. It registers a schema that it makes
    // itself.
    std::function<ESSchema*(GUIDvalue guid)> lookup;
};

// Sources are asked in the order of installation. `storeFunction` receives a function that calls
// `ESSchema::store`.
void installESSchemaLookupSource(const WeakPointer<LookupSource>& source,
                                 std::function<ESSchema*(Owner<ESSchema>&)>* storeFunction);
