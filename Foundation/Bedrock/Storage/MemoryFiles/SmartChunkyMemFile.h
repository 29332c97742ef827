// A memory file that is one contiguous buffer while it is small, and from about 1 MiB on a ChunkyMemFile
// whose first chunk is that buffer. It holds at most 1 GiB. Keep the position within the file: one beyond the
// end is a fatal diagnostic once the file is chunked.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Storage/MemoryFiles/ChunkyMemFile.h"
#include "Bedrock/Storage/MemoryFiles/MemFile.h"

// The contiguous half: it grows geometrically, and throws CMemoryException* at the switch-over threshold.
class SmartMemFile : public MemFile {
public:
    void SetLength(UInt64 length) override;
    void Write(const void* data, UINT count) override;
    virtual UInt64 getBufferSize() const { return m_nBufferSize; }
    BYTE* getBuffer() const { return m_lpBuffer; }

    // Returns whether the buffer now holds `size` bytes; false if it would have to reach the threshold.
    bool tryGrow(UInt64 size);
};

class SmartChunkyMemFile : public InterfaceForCFile {
public:
    SmartChunkyMemFile();
    ~SmartChunkyMemFile() override;

    UInt64 GetPosition() const override;
    UInt64 Seek(Int64 offset, UINT from) override;
    void SetLength(UInt64 length) override;
    UInt64 GetLength() const override;
    UINT Read(void* buffer, UINT count) override;
    void Write(const void* data, UINT count) override;
    void Flush() override;
    // Both drop the content. Any operation but Abort is a fatal diagnostic afterwards.
    void Abort() override;
    void Close() override;

    // Makes the file chunked. If there is no memory for that, it throws and the file is unchanged.
    virtual void switchOver();
    virtual bool isChunky() const { return bool(m_chunked); }
    bool isOpen() const { return m_active != nullptr; }
    // The bytes that the file can hold without taking more memory.
    UInt64 getPhysicalSize() const;

private:
    bool checkIsOpen() const;
    bool makeRoomFor(UInt64 length);

    Owner<SmartMemFile> m_contiguous;
    Owner<ChunkyMemFile> m_chunked;
    CFile* m_active;                 // one of the two; null when closed
    BYTE* m_adoptedBuffer = nullptr; // owned: the first chunk of m_chunked
};

// The file of a MemFileHandle. Closing only rewinds it, so that what was written can be read.
class CloseOnDeleteMemFile final : public SmartChunkyMemFile {
public:
    void Close() override { SeekToBegin(); }
};
