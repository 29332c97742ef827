// Borrows an empty memory file from a process-wide pool for the handle's lifetime, so that a steady stream of
// small files allocates nothing. The file holds at most 1 GiB, and closing it only rewinds it.
//
//     MemFileHandle handle;
//     handle.getFile()->Write(bytes, count);
//     handle.getFile()->SeekToBegin();
//
// Handles may be made and destroyed on any thread; each file belongs to one thread at a time.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Platform/Files/CFile.h"

class CloseOnDeleteMemFile;

class MemFileHandle {
public:
    MemFileHandle();
    ~MemFileHandle();
    MemFileHandle(const MemFileHandle&) = delete;
    MemFileHandle& operator=(const MemFileHandle&) = delete;

    CFile* getFile() const;

    // Writes four histograms to the journal: the lengths and capacities that files had when they came back.
    static void dumpMemFileStats();

private:
    Owner<CloseOnDeleteMemFile> m_file;
};
