#include "Bedrock/Archive/Graph/StoredObjectTable.h"

#include <algorithm>
#include <utility>

void StoredObjectTable::grow() {
    const std::vector<MemoryObjectRecord> former = std::exchange(
        m_records, std::vector<MemoryObjectRecord>(std::max<std::size_t>(16, m_records.size() * 2)));
    for (const MemoryObjectRecord& record : former)
        if (record.object) slotOf(record.object) = record;
}

std::vector<const void*> StoredObjectTable::findUnvisited() const {
    std::vector<MemoryObjectRecord> unvisited;
    for (const MemoryObjectRecord& record : m_records)
        if (record.object && !record.isVisited) unvisited.push_back(record);
    std::ranges::sort(unvisited, {}, &MemoryObjectRecord::tag);

    std::vector<const void*> objects;
    for (const MemoryObjectRecord& record : unvisited) objects.push_back(record.object);
    return objects;
}
