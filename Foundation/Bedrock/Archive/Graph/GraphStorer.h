// Writes the records of one graph, breadth-first along its owners. See "Graph" in FORMAT.md.
#pragma once

#include "Bedrock/Archive/Fields/FieldSerializer.h"
#include "Bedrock/Archive/Graph/AArchiveImpl.h"
#include "Bedrock/Archive/Graph/StoredObjectTable.h"

class ADDEntry;
class ADDTable;
class PersistentClass;

class GraphStorer {
public:
    explicit GraphStorer(AArchiveImpl& archive);

    // Returns false if plain pointers lead to objects that are neither stored nor excluded.
    bool storeGraph(const void* root, const ARuntimeClass* rootClass,
                    const AArchive::StoreModelOptions& options);

private:
    // An object whose pointer has been written, and whose record has not.
    struct QueuedObject {
        const void* object;
        const ARuntimeClass* cls;
        std::uint32_t tag; // 0 if it has none
    };

    std::uint32_t reserveTag(const void* object);
    void storeRootClass(const void* root, const ARuntimeClass* cls, bool isImplied);
    void showProgress(AProgressCtrl& progress, std::uint32_t tag);
    void reportUnresolved(const void* root, const ARuntimeClass* cls, const Arr<const void*>* excluded) const;

    void StoreObject(const void* object, const ARuntimeClass& cls);
    void StoreFields(const BYTE* object, const ADDTable& table);
    void StoreField(const ADDEntry& entry, const void* field);
    void storeElements(const ADDEntry& entry, void* field);
    void storeElement(const ADDEntry& entry, const void* element);
    void storeString(const AString& text);
    void storeOwner(const ADDEntry& entry, const void* object);
    void storeClassOf(const void* object, const ARuntimeClass& cls, const ARuntimeClass* declared);
    void Store3PObject(const void* object, const ARuntimeClass& cls);
    void writeImage(const void* bytes, UInt64 size);
    NestingLevel nest();

    AArchiveImpl& m_archive;
    MyArchive& m_stream;
    ArchiveClassMaps& m_classMaps;
    const AArchiveOptions m_options;
    StoredObjectTable m_objects;
    std::vector<QueuedObject> m_queue; // the next generation
    const PersistentClass* m_lastClass = nullptr;
    int m_depth = 0;
    int m_progressPosition = 0;
};
