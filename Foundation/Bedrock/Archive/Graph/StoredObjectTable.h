// The objects that have a tag in one store, by address. Every pointer of a model is looked up here, so this is
// one flat table with open addressing: no allocation for each object, and one cache line for each lookup.
#pragma once

#include <cstdint>
#include <vector>

struct MemoryObjectRecord {
    const void* object = nullptr;
    std::uint32_t tag = 0;
    bool isVisited = false; // an owner has reached the object, or it is excluded from the store
};

class StoredObjectTable {
public:
    // Returns the record of an object, which is not null; a new one takes the next tag. The reference is valid
    // until the next call.
    MemoryObjectRecord& GetStoredObject(const void* object) {
        if (m_count >= m_records.size() / 2) [[unlikely]]
            grow();
        MemoryObjectRecord& record = slotOf(object);
        if (!record.object) {
            record = {object, m_nextTag++};
            ++m_count;
        }
        return record;
    }

    // Returns true and marks the record if no owner has reached it before.
    bool isFirstVisit(MemoryObjectRecord& record) {
        if (record.isVisited) return false;
        record.isVisited = true;
        ++m_visitedCount;
        return true;
    }

    std::uint32_t nextTag() const { return m_nextTag; }
    void SkipStoredObjects(std::uint32_t count) { m_nextTag += count; }

    bool hasUnvisited() const { return m_visitedCount != m_count; }
    // Returns the objects that only plain pointers have reached, in the order of their tags.
    std::vector<const void*> findUnvisited() const;

private:
    MemoryObjectRecord& slotOf(const void* object) {
        // Neighbours in memory stay neighbours in the table, since a model is mostly walked in the order in
        // which it was built. Different regions are scattered.
        const auto address = std::uint64_t(reinterpret_cast<std::uintptr_t>(object));
        const std::uint64_t region = (address >> s_regionBits) * 0x9E3779B97F4A7C15 >> 32;
        const std::size_t mask = m_records.size() - 1;
        std::size_t index = region + (address >> 4);
        for (std::size_t step = 1;; index += step++) {
            MemoryObjectRecord& record = m_records[index & mask];
            if (record.object == object || !record.object) return record;
        }
    }
    void grow();

    static constexpr int s_regionBits = 10;

    std::vector<MemoryObjectRecord> m_records; // a power of two of them, at most half in use
    std::size_t m_count = 0;
    std::size_t m_visitedCount = 0;
    std::uint32_t m_nextTag = 1;
};
