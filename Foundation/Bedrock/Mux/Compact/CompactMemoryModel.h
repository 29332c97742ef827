// One file of the compact store: it hands out file space, grows the file, and maps windows of it for the
// locators that read and write its blocks (CompactMemoryLocator.h). Thread-safe; hold it in a
// std::shared_ptr.
//
// Failures of the file system or of mapping throw CompactMemoryManagerException*. Disk space is reserved
// before it is handed out, so a full disk is such an exception, and leaves every stored block readable.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Mux/Compact/CompactBlockLayout.h"
#include "Bedrock/Mux/Compact/CompactMemoryManagerException.h"

#include <array>
#include <atomic>
#include <mutex>
#include <shared_mutex>

class CompactMemoryView;

class CompactMemoryModel {
public:
    struct Statistics {
        UInt64 blocksAllocated = 0, bytesAllocated = 0;
        UInt64 blocksFreed = 0,
               bytesFreed = 0; // the bytes only with the debug mode TestCompactMemoryChecksums
    };

    // Makes a temporary file in the configuration folder, for its owner only. It has no name, so nothing of
    // it stays however the process ends. The index, 0 to 7, becomes part of every pointer into the file.
    explicit CompactMemoryModel(BYTE accumulatorIndex);
    // Opens an existing file, perhaps another process's, for reading. It is never changed: repairs stay in
    // memory.
    CompactMemoryModel(const AString& path, BYTE accumulatorIndex);
    ~CompactMemoryModel();

    // Windows that are still held stay mapped, and the disk space is free when the last is gone.
    void close();

    BYTE accumulatorIndex() const { return m_accumulatorIndex; }
    // Leads to the file, for the user's other processes too, until it is closed.
    const AString& path() const { return m_path; }
    bool isReadOnly() const { return m_readOnly; }
    bool isClosed() const { return m_closed; }
    Statistics statistics() const {
        return {m_blocksAllocated, m_bytesAllocated, m_blocksFreed, m_bytesFreed};
    }
    // Changes when archives that were made for expanding this model's blocks become invalid.
    UINT epoch() const { return m_epoch; }
    void advanceEpoch() { ++m_epoch; }

    // --- File space

    UInt64 getMappingSize() const { return m_mappingSize; }
    // Grows the file to `size`, or adopts its present length for 0. It never shrinks.
    void resizeMapping(UInt64 size);
    // Grows the file by doubling, from 1 GiB on by whole GiB, or by less if that is refused. If even `need`
    // is, an element above 256 MiB is taken for corrupt data and throws Archive::Exception*.
    void guaranteeMappingSize(UInt64 need, UINT elementSize);
    // Returns the offset of `extent` new bytes, a multiple of 4, growing the file for them.
    UInt64 reserveFileSpace(UINT extent);
    void countFreedBlock(UInt64 bytes);
    // Whether the range lies within what was reserved, or within the file if that is read-only.
    bool holds(UInt64 offset, UInt64 count) const {
        const UInt64 end = m_readOnly ? m_mappingSize : m_nextOffset;
        return offset <= end && count <= end - offset;
    }

    // --- Windows

    // Offsets and sizes of windows are multiples of it: 2 MiB on usual systems.
    static UINT viewAlignment();
    // Returns `offset`, moved back as far as the window needs to end with the file.
    UInt64 fitWindow(UInt64 offset, UInt64 windowSize);
    // Returns null, with the last error set, on failure. See MapViewOfFileEx.
    BYTE* mapWindow(UInt64 offset, UInt64 size, BYTE* place);
    // Resets `view`, and keeps its window for `takeIdleView` if that is current and nobody else holds it.
    void recycleView(std::shared_ptr<CompactMemoryView>& view);
    // Replaces `view` with the window recycled last, if there is one. Returns whether `view` holds a window.
    bool takeIdleView(std::shared_ptr<CompactMemoryView>& view);
    // Makes every window stale: each stays usable, and its locator drops it at its next use.
    void invalidateViews();
    UINT viewGeneration() const { return m_viewGeneration; }
    // Called when the system refuses a large window. From then on each is as small as its block allows.
    void keepWindowsSmall();
    bool mayEnlargeWindows() const { return m_mayEnlargeWindows; }

    // Held while a block is repaired, so that no two threads flip the same bit.
    [[nodiscard]] std::unique_lock<std::mutex> lockForRepair() { return std::unique_lock(m_repairLock); }

    // Notes the message, the system's error unless it is 0, and the free disk space in the journal.
    [[noreturn]] void throwManagerException(const AString& message, DWORD lastError);

private:
    void openFile();
    bool tryResizeMapping(UInt64 size);
    void grow(UInt64 need, UINT elementSize);

    const BYTE m_accumulatorIndex;
    const bool m_readOnly;
    AString m_path;

    std::shared_mutex m_lock; // shared while m_file is used, exclusive while it is closed
    Owner<CFile> m_file;
    std::atomic<bool> m_closed = false;
    std::atomic<UINT> m_epoch = 0;

    std::mutex m_allocationLock; // held to change the next two
    std::atomic<UInt64> m_mappingSize = 0;
    std::atomic<UInt64> m_nextOffset = CompactBlockLayout::FirstOffset;

    std::mutex m_idleLock;
    // The one recycled last comes first. Each worker that reads in small tasks needs one at every task.
    std::array<std::shared_ptr<CompactMemoryView>, 8> m_idleViews;
    std::atomic<UINT> m_viewGeneration = 0;
    std::atomic<bool> m_mayEnlargeWindows = true;
    std::mutex m_repairLock;

    std::atomic<UInt64> m_blocksAllocated = 0, m_bytesAllocated = 0, m_blocksFreed = 0, m_bytesFreed = 0;

    std::mutex m_reserveLock;
    Owner<CompactMemoryManagerException>
        m_reservedException; // lets the first failure be thrown without memory
};
