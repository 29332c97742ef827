// A memory file that never copies when it grows: a first block of its creator's, followed by chunks of equal
// size from the operating system. The position never lies beyond the end. Growth that is refused throws
// CMemoryException* and leaves the file as it was.
#pragma once

#include "Bedrock/Storage/MemoryFiles/InterfaceForCFile.h"

#include <memory>
#include <span>

class ChunkyMemFile : public InterfaceForCFile {
public:
    static constexpr UINT MAX_REASONABLE_SIZE = 0x40000000;

    // `firstChunk` holds the first `length` bytes of the file. It stays the caller's and must outlive the
    // file; it is null exactly when its size is 0.
    ChunkyMemFile(BYTE* firstChunk, UINT firstChunkSize, UINT length);
    ~ChunkyMemFile() override;

    void AssertValid() const override;
    UInt64 GetPosition() const override { return m_position; }
    // A target outside the file is a fatal diagnostic.
    UInt64 Seek(Int64 offset, UINT from) override;
    // Chunks are kept for later growth, and added bytes are not cleared.
    void SetLength(UInt64 length) override;
    UInt64 GetLength() const override { return m_length; }
    UINT Read(void* buffer, UINT count) override;
    void Write(const void* data, UINT count) override;
    void Abort() override { ReallyClose(); }
    void Flush() override {}
    void Close() override { ReallyClose(); }

    // Releases the chunks. Only the destructor may follow.
    virtual void ReallyClose();
    virtual UINT getCapacity() const { return m_capacity; }
    // `length` must exceed the present length.
    virtual void growTo(UINT length);
    // Copies from `buffer` into the file (`write`) or the other way. Returns the number of bytes moved.
    virtual UINT transfer(void* buffer, UINT count, bool write);

private:
    UINT chunkSize() const { return UINT(1) << m_chunkShift; }
    UINT chunksFor(UINT length) const;
    std::span<BYTE> restOfChunkAt(UINT position) const;
    void reserveChunkArray(UINT entries);
    void releaseChunksFrom(UINT first);

    UINT m_firstChunkSize;
    UINT m_chunkShift;
    UINT m_position = 0;
    UINT m_length;
    UINT m_capacity;
    UINT m_chunksInUse = 1; // the counts include the first chunk, also when it is empty
    UINT m_chunksAllocated = 1;
    UINT m_chunkArraySize = 4;
    std::unique_ptr<BYTE*[]> m_chunks;
};
