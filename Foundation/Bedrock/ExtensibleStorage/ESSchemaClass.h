// The dictionary class that a schema makes for the blocks of its entities. With it the archive and the walks
// treat a block like any other object, except that files name the class by the schema's GUID.
#pragma once

#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/PersistentClass.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"

class ESSchemaClass {
public:
    // Lays the entries out in their order, behind the header of the block. There are at most 256.
    ESSchemaClass(ESSchema* schema, std::vector<ADDEntry> entries);

    const ARuntimeClass& runtimeClass() const { return m_class; }
    const ADDTable& table() const { return m_table; }
    const PersistentClass& persistentClass() const { return m_persistentClass; }

private:
    int layOut(); // returns the size of a block
    void describeToArchive();

    std::vector<ADDEntry> m_entries;
    ADDTable m_table;
    ARuntimeClass m_class;
    PersistentClass m_persistentClass;
};
