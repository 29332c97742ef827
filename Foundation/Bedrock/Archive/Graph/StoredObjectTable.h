// The objects that have a tag in one store, by address. Every pointer of a model is looked up here, so this is
// one flat table with open addressing: no allocation for each object, and few cache lines for each lookup.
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
        reserveMore(1);
        MemoryObjectRecord& record = slotOf(object);
        if (!record.object) {
            record = {object, m_nextTag++};
            ++m_count;
        }
        return record;
    }

    // Announces a lookup in a table that is not empty.
    void prefetch(const void* object) const {
        __builtin_prefetch(&m_records[probeOf(object).index & (m_records.size() - 1)]);
    }

    void reserveMore(std::size_t count) {
        if (m_count + count > m_records.size() / 2) [[unlikely]]
            growFor(m_count + count);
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
    struct Probe {
        std::size_t index;
        std::size_t step;
    };

    // Pages are scattered over the table, but the objects of one page stay neighbours, also when they have to move
    // on: a model is mostly walked in the order in which it was built.
    Probe probeOf(const void* object) const {
        const auto address = std::uint64_t(reinterpret_cast<std::uintptr_t>(object));
        const std::uint64_t page = (address >> 12) * 0x9E3779B97F4A7C15;
        return {(page >> m_hashShift) + (address >> 6 & 63), ((page >> 20) + (address & 63) * 0x9E37) | 1};
    }

    MemoryObjectRecord& slotOf(const void* object) {
        const std::size_t mask = m_records.size() - 1;
        for (auto [index, step] = probeOf(object);; index += step) {
            MemoryObjectRecord& record = m_records[index & mask];
            if (record.object == object || !record.object) return record;
        }
    }
    void growFor(std::size_t count);

    std::vector<MemoryObjectRecord> m_records; // a power of two of them, at most half in use
    int m_hashShift = 0;                       // leaves as many top bits of a hash as an index has
    std::size_t m_count = 0;
    std::size_t m_visitedCount = 0;
    std::uint32_t m_nextTag = 1;
};
