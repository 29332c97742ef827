// What a load takes out of the model: entries of sets and maps whose keys point to dropped objects, so that
// two of them would be the same key, or repeat a key; and what upgrades have left in former fields. It stays
// alive with all that it owns until the load is done, since upgrades may still refer to it.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"

#include <memory>
#include <span>
#include <vector>

class ADDEntry;
class ARuntimeClass;

class RemovedEntries {
public:
    struct Container {
        const ADDEntry* entry;
        void* field;
    };

    // Adds a former field with what no upgrade has taken out of it.
    void add(const ADDEntry& entry, std::shared_ptr<void> field) {
        m_removed.emplace_back(&entry, std::move(field));
    }
    // Takes those entries whose keys equal the one before, as `ContainerManager::fixOrdering` leaves them.
    void takeDuplicates(const Container& container);
    // Takes those entries whose keys hold one of the places.
    void takeKeysWith(const Container& container, std::span<const void* const> places);
    // Takes those entries whose keys hold one of the pointers, which are sorted by address, and those whose
    // keys lead to what such an entry owns. Returns false if there are none.
    bool take(std::span<const Container> containers, std::span<const void* const> pointers);
    // Sets the plain pointers of the model to null that lead to what only removed entries own. Entries with
    // such a pointer in their keys are removed as well.
    void clearPointersIn(void* root, const ARuntimeClass* rootClass, const Arr<const void*>* externals);

private:
    std::vector<std::pair<const ADDEntry*, std::shared_ptr<void>>> m_removed; // by the field that held them
};
