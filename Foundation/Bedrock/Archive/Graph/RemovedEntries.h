// Entries that a load takes out of its sets and maps because their keys point to dropped objects: two of them
// would be the same key. The entries stay alive with all that they own, since upgrades may still refer to it.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"

#include <memory>
#include <span>
#include <vector>

class ADDEntry;
class ARuntimeClass;

class RemovedEntries {
public:
    bool empty() const { return m_removed.empty(); }
    // Takes those entries whose keys hold one of the pointers, which are sorted by address. Returns false if
    // there is none, as in a container without keys.
    bool take(const ADDEntry& entry, void* container, std::span<const void* const> pointers);
    // Takes those entries whose keys hold one of the places.
    void takeKeysWith(const ADDEntry& entry, void* container, std::span<const void* const> places);
    // Sets the plain pointers of the model to null that lead to what only removed entries own. Returns them.
    std::vector<const void*> clearPointersIn(void* root, const ARuntimeClass* rootClass,
                                             const Arr<const void*>* externals) const;

private:
    struct Removed {
        const ADDEntry* entry; // of the field that held the container
        std::shared_ptr<void> container;
    };

    std::vector<Removed> m_removed;
};
