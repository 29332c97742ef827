// Entries that a load takes out of its sets and maps: because their keys point to dropped objects, so that
// two of them would be the same key, or because they repeat a key. The entries stay alive with all that they
// own, since upgrades may still refer to it.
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
