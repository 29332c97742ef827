/*
 * Keeps a file's bytes in a list of memory blocks, of which entry 0 is the creator's and the rest
 * are equal chunks from the operating system. Reading and writing share one loop that finds the
 * block at the position and copies up to its end. Growth first enlarges the pointer array, then
 * adds chunks, and sets the length last, so a refusal on the way leaves the content alone.
 * Shrinking only moves the length, and later growth uses the spare chunks first.
 */
#include "Bedrock/Storage/MemoryFiles/ChunkyMemFile.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/MemoryFiles/MemFile.h"
#include "Bedrock/Storage/MemoryFiles/MemFileLimits.h"
#include "Platform/Faults/OutOfMemory.h"
#include "Platform/System/Memory.h"

#include <algorithm>
#include <bit>
#include <climits>
#include <cstring>
#include <utility>

namespace {

[[noreturn]] void refuseMemory(const char* warning, SourcePlace place = SourcePlace::current()) {
    dbgWarn(warning, DbgWarnSeverity::Warn, place);
    MemFile::raiseMemoryException(int(place.line), "ChunkyMemFile");
}

// Memory may be left, so the user is told of the limit.
class LimitExceeded final : public CMemoryException {
    CString message() const override { return u"Data of more than 1 GB cannot be stored in one piece."; }
};

[[noreturn]] void refuseLength() {
    dbgWarn("ChunkyMemFile::Write/SetLength past MAX_REASONABLE_SIZE");
    // One object serves all refusals and is not deleted here.
    static LimitExceeded* const exception = new LimitExceeded;
    throw static_cast<CMemoryException*>(exception);
}

// Lengths that do not fit in 32 bits become one that `growTo` refuses.
UINT saturated(UInt64 length) { return UINT(std::min<UInt64>(length, UINT_MAX)); }

} // namespace

// The pointer array takes its size from m_chunkArraySize, so that member must stay declared before
// m_chunks.
ChunkyMemFile::ChunkyMemFile(BYTE* firstChunk, UINT firstChunkSize, UINT length)
    : m_firstChunkSize(firstChunkSize), m_chunkShift(std::countr_zero(MemFileLimits::granularity())),
      m_length(length), m_capacity(firstChunkSize), m_chunks(new (std::nothrow) BYTE*[m_chunkArraySize]()) {
    if (!m_chunks) refuseMemory("Unable to allocate array holding chunks");
    m_chunks[0] = firstChunk;
    ChunkyMemFile::AssertValid();
    m_length = std::min(m_length, m_capacity); // in case the fatal diagnostic returned
}

ChunkyMemFile::~ChunkyMemFile() { ChunkyMemFile::ReallyClose(); }

// Holds only while the file is open, as closing drops the pointer array. Capacity follows from the
// counts: a first block of 100 bytes and two chunks of 65,536 give 131,172.
void ChunkyMemFile::AssertValid() const {
    const bool isValid = m_chunks && !m_chunks[0] == (m_firstChunkSize == 0) &&
                         chunkSize() == MemFileLimits::granularity() && m_position <= m_length &&
                         m_length <= m_capacity && m_chunksInUse == chunksFor(m_length) &&
                         m_chunksInUse <= m_chunksAllocated && m_chunksAllocated <= m_chunkArraySize &&
                         m_capacity == m_firstChunkSize + (m_chunksAllocated - 1) * chunkSize();
    if (!isValid) dbgAssertionFailed();
}

// Counts the first block even for length 0. With a first block of 100 and chunks of 65,536, length
// 100 gives 1, 101 and 65,636 give 2, and 65,637 gives 3; subtracting 1 keeps an exact fit from
// counting one more.
UINT ChunkyMemFile::chunksFor(UINT length) const {
    return length <= m_firstChunkSize ? 1 : 2 + ((length - m_firstChunkSize - 1) >> m_chunkShift);
}

// Needs a position below the capacity. With the same sizes, position 65,700 is 65,600 past the
// first block: entry 2, offset 64, with 65,472 bytes left. The mask works because the chunk size
// is a power of two.
std::span<BYTE> ChunkyMemFile::restOfChunkAt(UINT position) const {
    if (position < m_firstChunkSize) return {m_chunks[0] + position, m_firstChunkSize - position};
    position -= m_firstChunkSize;
    const UINT offset = position & (chunkSize() - 1);
    return {m_chunks[1 + (position >> m_chunkShift)] + offset, chunkSize() - offset};
}

UInt64 ChunkyMemFile::Seek(Int64 offset, UINT from) {
    if (from > end) dbgAssertionFailed();
    if (offset > INT_MAX) dbgWarn("ChunkyMemFile::Seek has exceeded max supported size");
    Int64 origin = 0;
    if (from == current) origin = m_position;
    if (from == end) origin = m_length;
    // Compares the offset with the room on either side instead of adding first, so a huge offset
    // cannot overflow. At position 4 of 10, offsets from -4 to 6 pass.
    if (offset < -origin || offset > m_length - origin)
        dbgAssertionFailed();
    else
        m_position = UINT(origin + offset);
    return m_position;
}

void ChunkyMemFile::SetLength(UInt64 length) {
    if (length > INT_MAX) dbgWarn("ChunkyMemFile::SetLength has exceeded max supported size");
    // An equal length takes the path below, since growTo insists on a larger one.
    if (length > m_length) return growTo(saturated(length));
    m_length = UINT(length);
    m_chunksInUse = chunksFor(m_length);
    m_position = std::min(m_position, m_length);
    AssertValid();
}

void ChunkyMemFile::reserveChunkArray(UINT entries) {
    if (entries <= m_chunkArraySize) return;
    // At least doubles, so repeated growth seldom copies the pointers: 5 entries wanted with 4
    // present give 8.
    entries = std::max(entries, 2 * m_chunkArraySize);
    std::unique_ptr<BYTE*[]> larger(new (std::nothrow) BYTE*[entries]());
    if (!larger) refuseMemory("Unable to allocate larger array holding chunks");
    std::copy_n(m_chunks.get(), m_chunksAllocated, larger.get());
    m_chunks = std::move(larger);
    m_chunkArraySize = entries;
}

// Works from the last chunk down and lowers the capacity with each. Callers pass at least 1, as
// entry 0 belongs to the creator.
void ChunkyMemFile::releaseChunksFrom(UINT first) {
    bool foundNull = false;
    while (m_chunksAllocated > first) {
        BYTE* const chunk = std::exchange(m_chunks[--m_chunksAllocated], nullptr);
        m_capacity -= chunkSize();
        if (!chunk)
            foundNull = true;
        else if (!VirtualFree(chunk))
            dbgWarn("VirtualFree failed, but all may still be well....");
    }
    if (foundNull) dbgWarn("ReallyClose found NULL chunks of virtual memory");
}

void ChunkyMemFile::growTo(UINT length) {
    if (length > MAX_REASONABLE_SIZE) refuseLength();
    if (length <= m_length || !m_chunks) return dbgAssertionFailed();
    const UINT needed = chunksFor(length);
    reserveChunkArray(needed);
    // Starts at the chunks already allocated, so those left over from a shrink are used before new
    // ones are requested.
    for (const UINT before = m_chunksAllocated; m_chunksAllocated < needed;) {
        BYTE* const chunk = static_cast<BYTE*>(
            platform::insistOnAllocation(chunkSize(), [this] { return VirtualAlloc(chunkSize()); }));
        if (!chunk) {
            // Gives back only what this call added; the enlarged pointer array stays.
            releaseChunksFrom(before);
            refuseMemory("Unable to allocate (enough) chunks");
        }
        m_chunks[m_chunksAllocated++] = chunk;
        m_capacity += chunkSize();
    }
    m_chunksInUse = needed;
    m_length = length;
    AssertValid();
}

UINT ChunkyMemFile::transfer(void* buffer, UINT count, bool write) {
    if (count > 0 && !buffer) throw new CInvalidArgException;
    // The sum is formed in 64 bits: position 0x40000000 plus 0xFFFFFFFF would wrap to 0x3FFFFFFF
    // in 32 and slip under the limit.
    if (write && count > m_length - m_position) growTo(saturated(UInt64(m_position) + count));
    // Cuts a read at the end of the file, where it returns 0.
    count = std::min(count, m_length - m_position);
    BYTE* const bytes = static_cast<BYTE*>(buffer);
    for (UINT done = 0; done < count;) {
        // Writing 200 bytes at position 50 with a first block of 100 copies 50, then 150 into the
        // next chunk.
        const std::span<BYTE> chunk = restOfChunkAt(m_position);
        const UINT size = std::min(count - done, UINT(chunk.size()));
        if (write)
            std::memcpy(chunk.data(), bytes + done, size);
        else
            std::memcpy(bytes + done, chunk.data(), size);
        done += size;
        m_position += size;
    }
    return count;
}

UINT ChunkyMemFile::Read(void* buffer, UINT count) { return transfer(buffer, count, /*write=*/false); }

void ChunkyMemFile::Write(const void* data, UINT count) {
    // The cast is sound because a write only reads from the buffer.
    transfer(const_cast<void*>(data), count, /*write=*/true);
}

// May run twice, as by Close and then the destructor: the second time the counts are 0 and nothing
// is released.
void ChunkyMemFile::ReallyClose() {
    releaseChunksFrom(1);
    m_chunks.reset();
    m_position = m_length = m_capacity = m_chunksInUse = m_chunksAllocated = m_chunkArraySize = 0;
}
