// The memory that one container takes, as its getMemoryStats reports it.
#pragma once

#include "Platform/Base/Types.h"

// Holds the memory figures of one container and the helpers that fill them in for trees and sets.
// getTreeMemoryStats assigns its fields, while the kind is set by separate calls.
// getLazyTreeMemoryStats reworks figures that are already there, so it has to come after the call
// that set bytesInOwner.
struct ContainerMemoryStats {
    enum Kind : std::int32_t { None = 0, Array = 1, Set = 2, Map = 3, String = 4 };

    std::int32_t kind = None;
    UInt64 elementSize = 0;
    UInt64 overheadPerElement = 0;
    UInt64 bytesInOwner = 0;
    UInt64 furtherHeapBytes = 0;
    UInt64 elements = 0;
    UInt64 spareSlots = 0;
    UInt64 furtherHeapBlocks = 0;
};

namespace vmk {

inline void getTreeMemoryStats(ContainerMemoryStats* stats, UInt64 objectBytes, UInt64 elementBytes,
                               UInt64 nodeOverhead, UInt64 count, UInt64 spareNodes) {
    stats->bytesInOwner = objectBytes;
    stats->elementSize = elementBytes;
    stats->overheadPerElement = nodeOverhead;
    stats->elements = count;
    stats->spareSlots = spareNodes;
}

// For a tree held through one pointer: the tree's own record lies on the heap too.
inline void getLazyTreeMemoryStats(ContainerMemoryStats* stats, UInt64 holderBytes, UInt64 treeAllocated) {
    // Must precede the assignment to bytesInOwner below, which replaces the tree's own size with
    // that of its holder.
    stats->furtherHeapBytes += stats->bytesInOwner;
    stats->furtherHeapBlocks += treeAllocated;
    stats->bytesInOwner = holderBytes;
}

// Adds to the figures instead of assigning them, so the fields must hold meaningful values
// beforehand, such as their initial zeros.
inline void getSlowCompactSetMemoryStats(ContainerMemoryStats* stats, UInt64 objectBytes, UInt64 heapBytes,
                                         int heapBlocks) {
    stats->bytesInOwner += objectBytes;
    stats->furtherHeapBytes += heapBytes;
    stats->furtherHeapBlocks += UInt64(heapBlocks);
}

inline void getSetMemoryStats(ContainerMemoryStats* stats) { stats->kind = ContainerMemoryStats::Set; }
inline void getMapMemoryStats(ContainerMemoryStats* stats) { stats->kind = ContainerMemoryStats::Map; }

} // namespace vmk
