// Where the imaging library takes its memory from. The host may give the session allocators of its own.
#pragma once

#include "Pictor/Session/Locks.h"

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>

struct PrivateHeap;

namespace Pictor {

class MemoryAllocatorInterface {
public:
    virtual ~MemoryAllocatorInterface() = default;
    virtual void* allocate(std::size_t bytes) = 0;
    virtual void free(void*& block) = 0;
    virtual unsigned granularity() const = 0;
};

// Blocks of one size.
class FixedBlockAllocatorInterface : public MemoryAllocatorInterface {
public:
    virtual unsigned blockSize() const = 0;
    virtual void* allocateBlock() = 0;
    void* allocate(std::size_t) override { return allocateBlock(); }
    unsigned granularity() const override { return blockSize(); }
};

class FixedBlockHeapCreatorInterface {
public:
    virtual ~FixedBlockHeapCreatorInterface() = default;
    // The answer belongs to the caller. `maxBlocks` 0 means without limit.
    virtual FixedBlockAllocatorInterface* create(unsigned blockSize, unsigned initial,
                                                 unsigned maxBlocks = 0) = 0;
};

class DefaultMemoryAllocator : public MemoryAllocatorInterface {
public:
    void* allocate(std::size_t bytes) override;
    void free(void*& block) override;
    unsigned granularity() const override { return 1; }
};

// Whole pages, zeroed, given back to the system at once.
class DefaultLargeMemoryAllocator : public MemoryAllocatorInterface {
public:
    void* allocate(std::size_t bytes) override;
    void free(void*& block) override;
    unsigned granularity() const override;
};

// Blocks below 256 bytes, packed into chunks of 16 KB.
class DefaultFixedSmallBlockAllocator : public FixedBlockAllocatorInterface {
public:
    explicit DefaultFixedSmallBlockAllocator(unsigned blockSize);
    ~DefaultFixedSmallBlockAllocator() override;
    unsigned blockSize() const override { return m_blockSize; }
    void* allocateBlock() override;
    // Leaves the caller's pointer as it is. A foreign address or a second free changes nothing.
    void free(void*& block) override;
    std::size_t chunkCount() const;

private:
    struct Chunk;
    const unsigned m_blockSize;
    std::map<std::byte*, std::unique_ptr<Chunk>> m_chunks;
    Chunk* m_current = nullptr; // where the last block came from
    mutable std::mutex m_mutex;
};

class DefaultFixedLargeBlockAllocator : public FixedBlockAllocatorInterface {
public:
    DefaultFixedLargeBlockAllocator(unsigned blockSize, unsigned maxBlocks);
    ~DefaultFixedLargeBlockAllocator() override;
    unsigned blockSize() const override { return m_blockSize; }
    void* allocateBlock() override;
    void free(void*& block) override;

private:
    PrivateHeap* const m_heap;
    const unsigned m_blockSize;
};

class DefaultFixedBlockHeapCreator : public FixedBlockHeapCreatorInterface {
public:
    FixedBlockAllocatorInterface* create(unsigned blockSize, unsigned initial, unsigned maxBlocks) override;
};

} // namespace Pictor
