// Writes the records of one graph, breadth-first along its owners. See "Graph" in FORMAT.md.
#pragma once

#include "Bedrock/Archive/ClassMaps/SchemaClasses.h"
#include "Bedrock/Archive/Fields/FieldSerializer.h"
#include "Bedrock/Archive/Graph/AArchiveImpl.h"
#include "Bedrock/Archive/Graph/LookAhead.h"
#include "Bedrock/Archive/Graph/ObjectQueue.h"
#include "Bedrock/Archive/Graph/StoredObjectTable.h"

#include <map>
#include <span>
#include <unordered_map>

class ADDEntry;
class ADDTable;
class ESSchema;
class PersistentClass;

// Not exported, so that its functions can be inlined into each other.
class [[gnu::visibility("hidden")]] GraphStorer {
public:
    explicit GraphStorer(AArchiveImpl& archive);

    // Returns false if plain pointers lead to objects that are neither stored nor excluded.
    bool storeGraph(const void* root, const ARuntimeClass* rootClass,
                    const AArchive::StoreModelOptions& options);

private:
    struct ValuePointer {
        const void* target;
        const ADDEntry* entry;
    };
    struct RecordContext {
        const ARuntimeClass* cls;
        int schemaDepth = 0; // objects of schemas, from the root to this one

        friend bool operator==(const RecordContext&, const RecordContext&) = default;
    };

    void reserveTag(const void* object);
    void storeRootClass(const void* root, const ARuntimeClass* cls, bool isImplied);
    void showProgress(AProgressCtrl& progress);
    void checkValuePointers() const;
    void noteValue(const void* object, const ARuntimeClass& cls, MemoryObjectRecord& record);
    void reportUnresolved(const void* root, const ARuntimeClass* cls, const Arr<const void*>* excluded) const;

    void StoreObject(const void* object, const ARuntimeClass& cls);
    void StoreFields(const BYTE* object, const ADDTable& table);
    void storeConverted(const BYTE* object, const Archive::SchemaConversion& conversion);
    void StoreField(const ADDEntry& entry, const void* field);
    void storeElements(const ADDEntry& entry, void* field);
    void storePointers(const ADDEntry& entry, std::span<const void* const> objects);
    void storeElement(const ADDEntry& entry, const void* element);
    void storeString(const AString& text);
    void storePlainPointer(const ADDEntry& entry, const void* target);
    void storeOwner(const ADDEntry& entry, const void* object);
    void storeClassOf(const void* object, const ARuntimeClass& cls, const ARuntimeClass* declared);
    void storeSchema(const ESSchema& schema);
    const Archive::SchemaConversion* conversionOf(const ESSchema& schema); // null if none is needed
    void Store3PObject(const void* object, const ARuntimeClass& cls);
    void writeImage(const void* bytes, UInt64 size);
    NestingLevel nest();

    AArchiveImpl& m_archive;
    MyArchive& m_stream;
    ArchiveClassMaps& m_classMaps;
    const AArchiveOptions m_options;
    StoredObjectTable m_objects;
    ObjectQueue<const void, RecordContext> m_queue;
    LookAhead m_lookAhead;
    // Tagged objects that are no AObjects, and the plain pointers to such classes.
    std::unordered_map<const void*, const ARuntimeClass*> m_valueClasses;
    std::vector<ValuePointer> m_valuePointers;
    const PersistentClass* m_lastClass = nullptr;
    ADocument* m_document = nullptr; // whose definitions a load will take
    std::map<const ESSchema*, std::unique_ptr<Archive::SchemaConversion>> m_conversions;
    const ESSchema* m_lastSchema = nullptr;
    const Archive::SchemaConversion* m_lastConversion = nullptr;
    int m_depth = 0;
    int m_schemaDepth = 0;    // of the object that is being stored
    UInt64 m_storedCount = 0; // if progress is shown
    int m_progressPosition = 0;
};
