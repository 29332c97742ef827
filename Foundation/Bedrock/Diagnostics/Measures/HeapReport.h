// What the heaps of this process hold at this moment. The report lies in pages of its own, so that it does
// not change the heaps that it counts.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Platform/Base/Types.h"

// Sums saturate on overflow.
struct HeapEntryStats {
    UInt64 heap = 0;
    DWORD busyBlocks = 0, freeBlocks = 0; // 0 if the system does not report them
    DWORD busyBytes = 0, busyOverhead = 0;
    DWORD freeBytes = 0, freeOverhead = 0;
    DWORD regionBytes = 0, regionOverhead = 0;
    UInt64 committedBytes = 0, uncommittedBytes = 0;
};

class HeapReport {
public:
    static Owner<HeapReport> create();
    virtual ~HeapReport() = default;

    static void* operator new(std::size_t size);
    static void operator delete(void* report);

    // Returns the number of entries. They live as long as the report.
    virtual int getHeapEntries(const HeapEntryStats** entries) const = 0;
};
