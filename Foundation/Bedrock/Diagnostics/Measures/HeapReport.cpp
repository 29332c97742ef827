/*
 * Walks the process heap once, in the reporter's constructor, and sorts the entries by their flags
 * into a single set of totals. Callers then get a pointer to those totals, and nothing is counted
 * again.
 */
#include "Bedrock/Diagnostics/Measures/HeapReport.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/System/Memory.h"

#include <limits>
#include <new>

namespace {

// Compares the amount with the room that is left, so nothing can wrap: at 4,294,967,290 the room
// is 5, and adding 10 gives 4,294,967,295.
void add(DWORD& sum, UInt64 amount) {
    constexpr DWORD largest = std::numeric_limits<DWORD>::max();
    sum = amount < largest - sum ? sum + DWORD(amount) : largest;
}

// This system has one heap.
class HeapReporter final : public HeapReport {
public:
    HeapReporter() {
        PROCESS_HEAP_ENTRY entry = {};
        while (HeapWalk(&entry)) {
            if (entry.flags == 0) {
                add(m_heap.freeBlocks, entry.blocks);
                add(m_heap.freeBytes, entry.size);
                add(m_heap.freeOverhead, entry.overhead);
            }
            if (entry.flags & PROCESS_HEAP_ENTRY_BUSY) {
                add(m_heap.busyBlocks, entry.blocks);
                add(m_heap.busyBytes, entry.size);
                add(m_heap.busyOverhead, entry.overhead);
            }
            if (entry.flags & PROCESS_HEAP_REGION) {
                add(m_heap.regionBytes, entry.size);
                add(m_heap.regionOverhead, entry.overhead);
                m_heap.committedBytes += entry.committed;
                m_heap.uncommittedBytes += entry.uncommitted;
            }
        }
        // HeapWalk returns false at the end as well as on an error; only the last error tells the
        // two apart.
        if (GetLastError() != ERROR_NO_MORE_ITEMS) dbgAssertionFailed(__LINE__, u"DbgHeap");
    }

    int getHeapEntries(const HeapEntryStats** entries) const override {
        if (entries) *entries = &m_heap;
        return 1;
    }

private:
    HeapEntryStats m_heap;
};

} // namespace

// HeapReporter inherits this operator, so `new HeapReporter` in `create` takes its memory from
// here too.
void* HeapReport::operator new(std::size_t size) {
    void* const pages = VirtualAlloc(size);
    if (!pages) throw std::bad_alloc();
    return pages;
}

void HeapReport::operator delete(void* report) { VirtualFree(report); }

Owner<HeapReport> HeapReport::create() { return Owner<HeapReport>(new HeapReporter); }
