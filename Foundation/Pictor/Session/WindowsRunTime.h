// The runtime that every session starts with.
#pragma once

#include "Pictor/Session/Allocators.h"
#include "Pictor/Session/Locks.h"
#include "Pictor/Session/RunTime.h"

#include <array>
#include <map>
#include <string_view>
#include <vector>

namespace Pictor {

// A heap that counts in units of m_unitKB kilobytes. Its public calls lock m_mutex before they
// touch the budget or the blocks, so threads may share one heap.
class WinHeap : public TileHeap {
public:
    WinHeap(unsigned unitKB, unsigned unitCount, unsigned physicalKB);
    ~WinHeap() override;
    // Answers null when the budget does not allow the request. allocateUnchecked passes over the
    // budget, but not over the limits on the number of blocks and on the total.
    void* allocate(std::uint32_t units) override { return allocate(units, true); }
    void* allocateUnchecked(std::uint32_t units) override { return allocate(units, false); }
    // Sets the pointer to null if the block is one of this heap, and leaves other pointers as they
    // are.
    void free(void*& block) override;
    int remainingUnits() const override;
    int budgetUnits() const override;
    std::size_t unitBytes() const override { return std::size_t(m_unitKB) * 1024; }

private:
    struct Block {
        void* memory = nullptr;
        std::uint32_t units = 0;
    };

    void* allocate(std::uint32_t units, bool withinBudget);
    // Expects m_mutex to be held, as budgetAllows does.
    void* takeMemory(std::uint32_t units);
    bool budgetAllows(std::int64_t units);

    const unsigned m_unitKB;
    // In units. Not constant, as budgetAllows raises it for a very large request to an empty heap.
    std::int64_t m_budget;
    // The sum of the units in m_blocks. The spare is left out, though its memory is still held.
    std::int64_t m_inUse = 0;
    std::map<void*, std::uint32_t> m_blocks;
    Block m_spare; // the last one that was freed: each chain of rows wants one of the same size
    // Mutable because the const queries lock it too.
    mutable std::mutex m_mutex;
};

// The transfer is over before the caller gets the ticket, so both waits answer at once and the
// argument has no use.
class WinFileIOTicket : public FileIOTicket {
public:
    const void* buffer() const override { return m_buffer; }
    bool wait(unsigned) override { return m_status == complete; }
    bool wait() override { return m_status == complete; }
    Status status() const override { return m_status; }
    Error error() const override { return m_error; }

private:
    friend class WindowsRunTime;
    const void* m_buffer = nullptr; // null: the ticket is free
    // A free ticket has this status and error, and releaseTicket restores them.
    Status m_status = failed;
    Error m_error = idle;
};

// Owns the open descriptors and the tickets, so it must outlive the use of both. What its create
// calls make with new is not kept here and is the caller's to delete.
class WindowsRunTime : public RunTimeInterface {
public:
    ~WindowsRunTime() override;
    double hypot(double x, double y) const override;
    ReadManyWriteOneLock* createReadWriteLock() override { return new WinReadWriteLock; }
    MutexLock* createMutex() override { return new Light_Mutex; }
    Event* createEvent() override { return new WinEvent; }
    bool physicalMemory(unsigned& totalKB, unsigned& availableKB) const override;
    TileHeap* createTileHeap(unsigned unitKB, unsigned unitCount) override;
    std::int64_t freeDiskSpace(const StringBuffer& path) const override;
    FileId openFileForRead(const FileSpecifier&) override;
    FileId createFile(const FileSpecifier&) override;
    FileId createTemporaryFile(const FileSpecifier&) override;
    std::int64_t setFileSize(FileId, std::int64_t size) override;
    void discardBytes(FileId, std::int64_t offset, std::int64_t bytes) override;
    void closeFile(FileId) override;
    // The buffer must not be null. Each ticket has to go to releaseTicket after its error was
    // read, or the supply runs out and later transfers wait.
    FileIOTicket* readAsync(void* buffer, std::size_t bytes, std::int64_t offset, FileId) override;
    FileIOTicket* writeAsync(const void* buffer, std::size_t bytes, std::int64_t offset, FileId) override;
    void releaseTicket(FileIOTicket*) override;
    void convertString(const StringBuffer& source, StringBuffer& target,
                       unsigned targetEncoding) const override;
    void toNativeWide(const StringBuffer& source, StringBuffer& target) const override;
    unsigned multibyteByteLength(const unsigned char* text) const override;
    void assertFailed(const char* expression, const char* file, unsigned line) const override;
    bool loggingEnabled() const override;
    MemoryAllocatorInterface* memoryAllocator() override;
    MemoryAllocatorInterface* largeMemoryAllocator() override;
    FixedBlockHeapCreatorInterface* fixedBlockHeapCreator() override;

private:
    FileId addFile(int descriptor);
    int descriptorOf(FileId) const;
    template <class Buffer, class Transfer>
    FileIOTicket* run(Buffer* buffer, std::size_t bytes, std::int64_t offset, FileId, Transfer);

    // Guards m_files and m_freeIds.
    mutable std::mutex m_filesMutex;
    std::vector<int> m_files; // descriptors, of file id 1 and on; -1 when closed
    // Holds each closed id once; addFile takes the latest first.
    std::vector<FileId> m_freeIds;
    // Guards the choice of a free ticket, that is m_buffer. While a ticket is taken, its status
    // and error belong to the call that took it.
    std::mutex m_ticketsMutex;
    std::condition_variable m_ticketReleased;
    // An array of fixed size, since callers hold pointers to its tickets and these must not move.
    std::array<WinFileIOTicket, 200> m_tickets;
};

// FAT volumes hold no files above 2 or 4 GB, whatever space they have.
std::int64_t largestFileOn(std::u16string_view fileSystemName, std::int64_t freeBytes);

} // namespace Pictor
