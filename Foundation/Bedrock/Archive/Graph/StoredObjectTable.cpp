#include "Bedrock/Archive/Graph/StoredObjectTable.h"

#include "Platform/System/Memory.h"

#include <algorithm>
#include <bit>
#include <utility>

void StoredObjectTable::growFor(std::size_t count) {
    const std::size_t size = std::bit_ceil(std::max<std::size_t>(2 * count, 16));
    std::vector<MemoryObjectRecord> records;
    records.reserve(size);
    platform::preferLargePages(records.data(), size * sizeof(MemoryObjectRecord));
    records.resize(size);
    const std::vector<MemoryObjectRecord> former = std::exchange(m_records, std::move(records));
    m_hashShift = 64 - std::countr_zero(size);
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
