// What the imaging library asks of the system: locks, tile memory within a budget, temporary files, text
// conversion. The session owns one runtime; everything else reaches it through
// `PICTORSession::instance().runTime()`.
#pragma once

#include <cstddef>
#include <cstdint>

namespace Pictor {

class Event;
class FileSpecifier;
class FixedBlockHeapCreatorInterface;
class MemoryAllocatorInterface;
class MutexLock;
class ReadManyWriteOneLock;
class StringBuffer;

using FileId = std::uint32_t;
inline constexpr FileId noFile = 0xFFFFFFFF;

// One read or write on a file of the runtime. It is complete only when all of its bytes were moved.
class FileIOTicket {
public:
    enum Status : unsigned { failed = 0, complete = 1, pending = 2 };
    enum Error : unsigned { none = 0, idle = 1, endOfFile = 2, diskFull = 3, otherFailure = 4 };

    virtual ~FileIOTicket() = default;
    virtual const void* buffer() const = 0;
    virtual bool wait(unsigned milliseconds) = 0;
    virtual bool wait() = 0;
    virtual Status status() const = 0;
    virtual Error error() const = 0;
};

// Tile memory: blocks of whole units, given out within a budget. The memory is zeroed.
class TileHeap {
public:
    virtual ~TileHeap() = default;
    // Null when the budget refuses. A request may go over it by half while little is in use.
    virtual void* allocate(std::uint32_t units) = 0;
    virtual void* allocateUnchecked(std::uint32_t units) = 0;
    virtual void free(void*& block) = 0;
    virtual int remainingUnits() const = 0;
    virtual int budgetUnits() const = 0;
    virtual std::size_t unitBytes() const = 0;
};

// Locks, events, heaps and tickets that it creates belong to the caller; tickets go back with
// `releaseTicket`.
class RunTimeInterface {
public:
    virtual ~RunTimeInterface() = default;
    virtual double hypot(double x, double y) const = 0;
    virtual ReadManyWriteOneLock* createReadWriteLock() = 0;
    virtual MutexLock* createMutex() = 0;
    virtual Event* createEvent() = 0;
    virtual bool physicalMemory(unsigned& totalKB, unsigned& availableKB) const = 0;
    // A count of 0 takes the budget from the memory of the machine.
    virtual TileHeap* createTileHeap(unsigned unitKB, unsigned unitCount) = 0;

    // Free bytes where the path lies.
    virtual std::int64_t freeDiskSpace(const StringBuffer& path) const = 0;
    // These answer `noFile` when they fail.
    virtual FileId openFileForRead(const FileSpecifier&) = 0;
    virtual FileId createFile(const FileSpecifier&) = 0;
    // The file has no name any more when this returns, so it cannot outlive the process.
    virtual FileId createTemporaryFile(const FileSpecifier&) = 0;
    virtual std::int64_t setFileSize(FileId, std::int64_t size) = 0;
    // The bytes are not needed any more: they give their disk space back, if the file system can do that, and
    // read as zeros then. The size of the file stays.
    virtual void discardBytes(FileId, std::int64_t offset, std::int64_t bytes) = 0;
    virtual void closeFile(FileId) = 0;
    virtual FileIOTicket* readAsync(void* buffer, std::size_t bytes, std::int64_t offset, FileId) = 0;
    virtual FileIOTicket* writeAsync(const void* buffer, std::size_t bytes, std::int64_t offset, FileId) = 0;
    virtual void releaseTicket(FileIOTicket*) = 0;

    virtual void convertString(const StringBuffer& source, StringBuffer& target,
                               unsigned targetEncoding) const = 0;
    virtual void toNativeWide(const StringBuffer& source, StringBuffer& target) const = 0;
    virtual unsigned multibyteByteLength(const unsigned char* text) const = 0;

    virtual void assertFailed(const char* expression, const char* file, unsigned line) const = 0;
    // Whether the environment sets PICTORLOGGING to "1".
    virtual bool loggingEnabled() const = 0;

    virtual MemoryAllocatorInterface* memoryAllocator() = 0;
    virtual MemoryAllocatorInterface* largeMemoryAllocator() = 0;
    virtual FixedBlockHeapCreatorInterface* fixedBlockHeapCreator() = 0;
};

} // namespace Pictor
