// A memory file on the library's allocator: a simple growing buffer, or a reader over an existing block. For
// content of unknown size use a MemFileHandle, which grows without copying and reuses its memory.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"
#include "Platform/Files/CMemFile.h"

class MemFile : public CMemFile {
public:
    BEDROCK_CLASS_ALLOCATION

    explicit MemFile(UINT growBytes = 1024) : CMemFile(growBytes) {}
    // See CMemFile::Attach. A block that may grow must come from `MemFileAlloc`.
    MemFile(BYTE* buffer, UINT bufferSize, UINT growBytes = 0) : CMemFile(buffer, bufferSize, growBytes) {}
    ~MemFile() override;

    // Offers no direct access.
    UINT GetBufferPtr(UINT command, UINT count = 0, void** start = nullptr, void** max = nullptr) override;

    // For blocks that are attached to a MemFile or detached from one. Null means that there is no memory.
    static BYTE* MemFileAlloc(std::size_t size);
    static BYTE* MemFileRealloc(BYTE* block, std::size_t size);
    static void MemFileFree(BYTE* block);

    // Notes the place in the journal and throws CMemoryException*.
    [[noreturn]] static void raiseMemoryException(int line, const char* sourceFile);

protected:
    BYTE* Alloc(std::size_t size) override { return MemFileAlloc(size); }
    BYTE* Realloc(BYTE* block, std::size_t size) override { return MemFileRealloc(block, size); }
    void Free(BYTE* block) override { MemFileFree(block); }
};
