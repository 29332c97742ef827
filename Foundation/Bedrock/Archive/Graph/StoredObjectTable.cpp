/*
 * Sorts the records that are not marked as visited through a map keyed by tag, whatever order the
 * table iterates in.
 */
#include "Bedrock/Archive/Graph/StoredObjectTable.h"

#include <map>

std::vector<const void*> StoredObjectTable::findUnvisited() const {
    std::map<std::uint32_t, const void*> byTag;
    m_records.forEach([&](const void* object, const MemoryObjectRecord& record) {
        if (!record.isVisited) byTag[record.tag] = object;
    });
    std::vector<const void*> objects;
    for (const auto& [tag, object] : byTag) objects.push_back(object);
    return objects;
}
