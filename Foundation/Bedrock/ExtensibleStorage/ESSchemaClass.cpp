#include "Bedrock/ExtensibleStorage/ESSchemaClass.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/ExtensibleStorage/ESBlob.h"

static_assert(sizeof(ESBlob) % 8 == 0,
              "padding before the first field would break the stored runs of values");

ESSchemaClass::ESSchemaClass(ESSchema* schema, std::vector<ADDEntry> entries)
    : m_entries(std::move(entries)), m_persistentClass(&m_class, /*storedName=*/nullptr) {
    const int size = layOut();
    m_table.setEntries(m_entries.data(), int(m_entries.size()));
    ARuntimeClassInit(&m_class, /*runtimeName=*/nullptr, /*persistentName=*/nullptr, schema);
    ARuntimeClassMemberInit(&m_class, "_ExtensibleStorageClass_", size, /*mfcSchema=*/0, /*create=*/nullptr,
                            ESBlob::s_GetARunTimeClass, ESBlob::destroyObject, &m_table,
                            /*propertyTemplate=*/nullptr, /*pseudoClass=*/false, /*newDetachedVTable=*/true);
    // Not Referenceable: entities that share a block are each stored in full.
    m_class.setFlag(ClassFlag::KindOfAObject);
    dictionaryAnalysis().initOneClass(&m_class, /*hasBase=*/false);
    describeToArchive();
}

int ESSchemaClass::layOut() {
    std::size_t offset = sizeof(ESBlob);
    for (ADDEntry& entry : m_entries) {
        const std::size_t alignment = entry.alignmentOfField();
        offset = (offset + alignment - 1) / alignment * alignment;
        entry.setFieldOffset(unsigned(offset));
        offset += entry.sizeOfField();
    }
    return int(offset);
}

void ESSchemaClass::describeToArchive() {
    m_persistentClass.containsPointers = true;
    for (int i = 0; i < m_table.getNumBlobs(); ++i) {
        const ADDTable::NewBlob& blob = m_table.getBlob(i);
        m_persistentClass.blobRuns.push_back(
            {.firstField = blob.firstEntry, .lastField = blob.lastEntry, .size = blob.size});
    }
    for (const ADDEntry& entry : m_entries) m_persistentClass.addField({.entry = &entry});
}
