// The objects that have a tag in one store, by address.
#pragma once

#include "Bedrock/Core/Containers/AddressMap.h"

struct MemoryObjectRecord {
    std::uint32_t tag = 0;
    bool isVisited = false;          // an owner has reached the object, or it is excluded from the store
    bool isValue = false;            // what the owner holds is no AObject
    bool isAwaitedAsAObject = false; // a plain pointer to an AObject has come before the owner
};

class StoredObjectTable {
public:
    // Returns the record of an object, which is not null; a new one takes the next tag. The reference is
    // valid until the next call.
    MemoryObjectRecord& GetStoredObject(const void* object) {
        const auto [record, isNew] = m_records.insert(object, {m_nextTag});
        if (!isNew) return record;
        if (const std::uint32_t* const tag = m_excluded ? m_excluded->find(object) : nullptr) {
            record = {.tag = *tag, .isVisited = true};
            ++m_visitedCount;
        } else {
            ++m_nextTag;
        }
        return record;
    }
    // Marks the objects that have these tags, the first ones, as visited. Their number does not matter.
    void exclude(const AddressMap<std::uint32_t>& tags) {
        m_excluded = &tags;
        SkipStoredObjects(std::uint32_t(tags.size()));
    }

    // Announces a lookup in a table that is not empty.
    void prefetch(const void* object) const { m_records.prefetch(object); }
    void reserveMore(std::size_t count) { m_records.reserveMore(count); }

    // Returns true and marks the record if no owner has reached it before.
    bool isFirstVisit(MemoryObjectRecord& record) {
        if (record.isVisited) return false;
        record.isVisited = true;
        ++m_visitedCount;
        return true;
    }

    std::uint32_t nextTag() const { return m_nextTag; }
    void SkipStoredObjects(std::uint32_t count) { m_nextTag += count; }

    bool hasUnvisited() const { return m_visitedCount != m_records.size(); }
    // Returns the objects that only plain pointers have reached, in the order of their tags.
    std::vector<const void*> findUnvisited() const;

private:
    AddressMap<MemoryObjectRecord> m_records;
    const AddressMap<std::uint32_t>* m_excluded = nullptr;
    std::size_t m_visitedCount = 0;
    std::uint32_t m_nextTag = 1;
};
