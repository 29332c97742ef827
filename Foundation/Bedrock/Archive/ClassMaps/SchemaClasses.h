// What the archive needs of extensible storage, which lies in a higher room and is reached by hooks. The
// object of a schema is held by an owner of `ESBlob`, and the schema's GUID is stored in the place of its
// class. Its record holds the fields of the schema class's own table, which must have its blobs laid out
// (DictionaryAnalysis::initOneClass).
#pragma once

#include "Bedrock/Core/Values/GUIDvalue.h"

#include <memory>
#include <vector>

class ADDEntry;
class ADDTable;
class ADocument;
class ARuntimeClass;
class AString;
class DataAccessTokenBase;
class ESSchema;

namespace Archive {

// How objects of a schema are stored if a load will read them with another definition of its GUID.
struct SchemaConversion {
    const ADDTable* table;                // of the other definition
    std::vector<const ADDEntry*> sources; // for each of its fields, the same one of the objects, or null
    std::shared_ptr<const void> defaults; // an object of the other definition, for the fields without source
};

struct SchemaClasses {
    // Entities are destroyed and updated recursively, so a file may nest them only this deep.
    static constexpr int s_maxDepth = 1000;

    const ARuntimeClass* (*blobClass)() = nullptr; // that of ESBlob
    GUIDvalue (*guidOf)(const ESSchema& schema) = nullptr;
    // Names the definition by its GUID and its fields, so that a load finds no other one. Other processes
    // know it under the same id.
    GUIDvalue (*ownIdOf)(const ESSchema& schema) = nullptr;
    // Returns the class of the schema with this GUID, or of a conflicting one of the token's document, or
    // null. Takes an own id as well.
    const ARuntimeClass* (*findClass)(const GUIDvalue& guid, const DataAccessTokenBase& token) = nullptr;
    const ARuntimeClass* (*findClassInDocument)(const GUIDvalue& guid, ADocument* document) = nullptr;
    // Returns null if a load for the document (null: for none) reads the objects of `schema` with the fields
    // that they have. Otherwise warns of the fields that will be lost.
    std::unique_ptr<SchemaConversion> (*convertForLoad)(const ESSchema& schema,
                                                        ADocument* document) = nullptr;
    // Makes the entity whose pointer this is the only holder of its block, before a walk changes the block.
    void (*unshareBlock)(void** blockPointer) = nullptr;
    AString (*nameOf)(const ESSchema& schema) = nullptr;
    // Whether both define the same fields for one GUID, as the definitions of two documents may.
    bool (*areAlike)(const ESSchema& schema, const ESSchema& other) = nullptr;

    // The same for two classes; false unless both are of schemas.
    bool areClassesAlike(const ARuntimeClass* cls, const ARuntimeClass* other) const;
    bool isBlobClass(const ARuntimeClass* cls) const { return cls == blobClass(); }

    static SchemaClasses s_hooks; // filled by Wiring.cpp
};

} // namespace Archive
