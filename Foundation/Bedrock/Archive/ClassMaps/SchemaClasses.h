// What the archive needs of extensible storage, which lies in a higher room and is reached by hooks. The
// object of a schema is held by an owner of `ESBlob`, and the schema's GUID is stored in the place of its
// class. Its record holds the fields of the schema class's own table, which must have its blobs laid out
// (DictionaryAnalysis::initOneClass).
#pragma once

#include "Bedrock/Core/Values/GUIDvalue.h"

#include <optional>

class ADocument;
class ARuntimeClass;
class AString;
class DataAccessTokenBase;
class ESSchema;

namespace Archive {

struct SchemaClasses {
    // Entities are destroyed and updated recursively, so a file may nest them only this deep.
    static constexpr int s_maxDepth = 1000;

    const ARuntimeClass* (*blobClass)() = nullptr; // that of ESBlob
    GUIDvalue (*guidOf)(const ESSchema& schema) = nullptr;
    // Returns the class of the schema with this GUID, or of a conflicting one of the token's document, or
    // null.
    const ARuntimeClass* (*findClass)(const GUIDvalue& guid, const DataAccessTokenBase& token) = nullptr;
    const ARuntimeClass* (*findClassInDocument)(const GUIDvalue& guid, ADocument* document) = nullptr;
    // Returns false if a load would read the schema's objects with other fields than they have: those of the
    // definition that applies to the document (null: to none), or those of `first`, the schema that the store
    // has met first under this GUID. Without a document, the definition of any will do.
    bool (*canBeLoadedAgain)(const ESSchema& schema, const ESSchema& first,
                             std::optional<ADocument*> document) = nullptr;
    // Makes the entity whose pointer this is the only holder of its block, before a walk changes the block.
    void (*unshareBlock)(void** blockPointer) = nullptr;
    AString (*nameOf)(const ESSchema& schema) = nullptr;

    bool isBlobClass(const ARuntimeClass* cls) const { return cls == blobClass(); }

    static SchemaClasses s_hooks; // filled by Wiring.cpp
};

} // namespace Archive
