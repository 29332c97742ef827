// A file in one block of memory, which grows as it is written. Throws CMemoryException* when it cannot grow.
#pragma once

#include "Platform/Files/CFile.h"

class CMemFile : public CFile {
    DECLARE_DYNAMIC(CMemFile)
    explicit CMemFile(UINT growBytes = 1024) : m_nGrowBytes(growBytes) {}
    CMemFile(BYTE* buffer, UINT bufferSize, UINT growBytes = 0) { Attach(buffer, bufferSize, growBytes); }
    // A subclass that overrides `Free` calls `Close` in its own destructor.
    ~CMemFile() override;

    // Uses the caller's block, which the file never frees; the file must not hold one yet. With `growBytes` 0
    // the block is the content and cannot grow. Otherwise the file starts empty and may move the block with
    // `Realloc`: get it back with `Detach`.
    void Attach(BYTE* buffer, UINT bufferSize, UINT growBytes = 0);
    // Hands the block over to the caller and leaves the file empty.
    BYTE* Detach();

    UInt64 GetPosition() const override { return m_nPosition; }
    CFile* Duplicate() const override; // not supported
    // The position may lie beyond the end. Throws CFileException* (badSeek) for one before the start.
    UInt64 Seek(Int64 offset, UINT from) override;
    // Added bytes are not cleared. A position beyond the new end moves to the end.
    void SetLength(UInt64 length) override;
    UInt64 GetLength() const override { return m_nFileSize; }
    UINT Read(void* buffer, UINT count) override;
    void Write(const void* data, UINT count) override;
    void LockRange(UInt64 position, UInt64 count) override;   // not supported
    void UnlockRange(UInt64 position, UInt64 count) override; // not supported
    void Abort() override { Close(); }
    void Flush() override {}
    void Close() override; // drops the content
    // A file that can grow offers direct access.
    UINT GetBufferPtr(UINT command, UINT count = 0, void** start = nullptr, void** max = nullptr) override;

protected:
    // `Alloc` and `Realloc` return null when there is no memory; the old block then stays valid.
    virtual BYTE* Alloc(std::size_t size);
    virtual BYTE* Realloc(BYTE* block, std::size_t size);
    virtual BYTE* Memcpy(BYTE* target, const BYTE* source, std::size_t size);
    virtual void Free(BYTE* block);
    // Enlarges the block by whole growth steps until it holds `size` bytes.
    virtual void GrowFile(std::size_t size);

    std::size_t m_nGrowBytes = 0;
    std::size_t m_nPosition = 0;
    std::size_t m_nBufferSize = 0;
    std::size_t m_nFileSize = 0;
    BYTE* m_lpBuffer = nullptr;
    bool m_bAutoDelete = true;
};
