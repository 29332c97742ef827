// Memory by the page, private heaps, and figures of the process's own heap.
#pragma once

#include "Platform/Base/Types.h"

// Zeroed pages to read and write; null, with the last error set, when the system has none. The size is
// remembered.
void* VirtualAlloc(std::size_t size);
BOOL VirtualFree(void* pages);
BOOL VirtualLock(void* pages, std::size_t size); // into physical memory

// A heap whose destruction frees what is left in it. A maximum of 0 sets no limit.
using HeapHandle = struct PrivateHeap*;
HeapHandle HeapCreate(std::size_t maximum);
void* HeapAlloc(HeapHandle heap, std::size_t size);
BOOL HeapFree(HeapHandle heap, void* block);
BOOL HeapDestroy(HeapHandle heap);

enum : WORD { PROCESS_HEAP_REGION = 1, PROCESS_HEAP_ENTRY_BUSY = 4 };

struct PROCESS_HEAP_ENTRY {
    int index;  // 0 starts a walk
    WORD flags; // 0: free memory
    UInt64 size, overhead;
    UInt64 committed, uncommitted; // of a region
    UInt64 blocks;                 // summed up in this entry; 0 when that is not known
};

// The walk sums up the process's heap in three entries: its region, what is in use, what is free. Then it
// fails with ERROR_NO_MORE_ITEMS.
BOOL HeapWalk(PROCESS_HEAP_ENTRY* entry);

// The two sizes are stored and returned, but not enforced.
BOOL GetProcessWorkingSetSize(std::size_t* minimum, std::size_t* maximum);
BOOL SetProcessWorkingSetSize(std::size_t minimum, std::size_t maximum);

namespace platform {

// A hint for a large block that is still untouched and will be accessed at random.
void preferLargePages(void* block, std::size_t size);

} // namespace platform
