/*
 * Supplies the default allocators: the C heap, whole pages, and blocks of one size. Small blocks
 * are cut from chunks that a map keeps by address, so free() can find the chunk from the pointer
 * alone; large blocks come from a private heap for each allocator. The creator picks between these
 * two by block size.
 */
#include "Pictor/Session/Allocators.h"

#include "Platform/System/Memory.h"

#include <algorithm>
#include <cstdlib>
#include <unistd.h>
#include <vector>

namespace Pictor {

void* DefaultMemoryAllocator::allocate(std::size_t bytes) { return std::malloc(bytes); }

void DefaultMemoryAllocator::free(void*& block) {
    std::free(block);
    block = nullptr;
}

void* DefaultLargeMemoryAllocator::allocate(std::size_t bytes) { return VirtualAlloc(bytes); }

void DefaultLargeMemoryAllocator::free(void*& block) {
    if (block) VirtualFree(block);
    block = nullptr;
}

unsigned DefaultLargeMemoryAllocator::granularity() const { return unsigned(sysconf(_SC_PAGESIZE)); }

struct DefaultFixedSmallBlockAllocator::Chunk {
    static constexpr std::size_t bytes = 16360;

    void* take(unsigned blockSize) {
        // Fresh blocks go out first, and freed ones are looked for only when the chunk has been
        // handed out to its end. The chunk must not be full, or the search finds no entry. With
        // blocks of 100 bytes a chunk holds 163.
        std::size_t index = taken.size();
        if (index < bytes / blockSize) {
            taken.push_back(true);
        } else {
            index = std::size_t(std::find(taken.begin(), taken.end(), false) - taken.begin());
            taken[index] = true;
        }
        ++used;
        return blocks + index * blockSize;
    }
    bool isFull(unsigned blockSize) const { return used == bytes / blockSize; }

    alignas(std::max_align_t) std::byte blocks[bytes];
    std::size_t used = 0;
    std::vector<bool> taken; // as long as the number of blocks ever handed out
};

DefaultFixedSmallBlockAllocator::DefaultFixedSmallBlockAllocator(unsigned blockSize)
    : m_blockSize(blockSize) {}
DefaultFixedSmallBlockAllocator::~DefaultFixedSmallBlockAllocator() = default;

void* DefaultFixedSmallBlockAllocator::allocateBlock() {
    const std::lock_guard lock(m_mutex);
    if (!m_current || m_current->isFull(m_blockSize)) {
        // Any chunk with a gap is used before a new one is made.
        const auto isFree = [this](const auto& entry) { return !entry.second->isFull(m_blockSize); };
        if (const auto free = std::find_if(m_chunks.begin(), m_chunks.end(), isFree);
            free != m_chunks.end()) {
            m_current = free->second.get();
        } else {
            auto chunk = std::make_unique<Chunk>();
            m_current = chunk.get();
            m_chunks.emplace(m_current->blocks, std::move(chunk));
        }
    }
    return m_current->take(m_blockSize);
}

void DefaultFixedSmallBlockAllocator::free(void*& block) {
    const std::lock_guard lock(m_mutex);
    auto* const address = static_cast<std::byte*>(block);
    // The first chunk above the address is found, and the one before it is the only one that can
    // hold the block. An address below all chunks, null included, ends here.
    auto found = m_chunks.upper_bound(address);
    if (found == m_chunks.begin()) return;
    Chunk& chunk = *(--found)->second;
    const std::size_t offset = std::size_t(address - chunk.blocks);
    const std::size_t index = offset / m_blockSize;
    // Only the start of a block in use passes: with blocks of 100 bytes, offset 250 leaves a
    // remainder and is ignored.
    if (offset % m_blockSize || index >= chunk.taken.size() || !chunk.taken[index]) return;
    chunk.taken[index] = false;
    if (--chunk.used) return;
    // An empty chunk is given back at once, so the shortcut to it must go first or the next
    // allocation would use freed memory.
    if (m_current == &chunk) m_current = nullptr;
    m_chunks.erase(found);
}

std::size_t DefaultFixedSmallBlockAllocator::chunkCount() const {
    const std::lock_guard lock(m_mutex);
    return m_chunks.size();
}

DefaultFixedLargeBlockAllocator::DefaultFixedLargeBlockAllocator(unsigned blockSize, unsigned maxBlocks)
    : m_heap(HeapCreate(std::size_t(blockSize) * maxBlocks)), m_blockSize(blockSize) {}

DefaultFixedLargeBlockAllocator::~DefaultFixedLargeBlockAllocator() { HeapDestroy(m_heap); }

void* DefaultFixedLargeBlockAllocator::allocateBlock() { return HeapAlloc(m_heap, m_blockSize); }

void DefaultFixedLargeBlockAllocator::free(void*& block) {
    if (block) HeapFree(m_heap, block);
    block = nullptr;
}

FixedBlockAllocatorInterface* DefaultFixedBlockHeapCreator::create(unsigned blockSize, unsigned /*initial*/,
                                                                   unsigned maxBlocks) {
    // The limit reaches only the large allocator; the small one grows by chunks.
    if (blockSize < 256) return new DefaultFixedSmallBlockAllocator(blockSize);
    return new DefaultFixedLargeBlockAllocator(blockSize, maxBlocks);
}

} // namespace Pictor
