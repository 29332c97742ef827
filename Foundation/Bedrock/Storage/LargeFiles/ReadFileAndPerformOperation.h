// Reads a file in chunks and hands each to an operation, such as a copy or a checksum.
#pragma once

#include "Bedrock/Core/Containers/Closure.h"
#include "Platform/Threads/Threads.h"

class CFile;

// Lets the calling thread write into the journal what a slow chunk is waiting for.
class ReadFileProgress {
public:
    // For the operation: it has written the chunk, and it has finished with it.
    void signalOperationDone(unsigned count) {
        operationCount = count;
        m_operationDone.SetEvent();
    }
    void signalFinished() { m_finished.SetEvent(); }

    DWORD reportInterval = 15'000; // milliseconds

    UInt64 fileLength = 0;
    UInt64 bytesCopied = 0;      // of the chunks that are finished
    unsigned bytesRead = 0;      // of the current chunk
    unsigned operationCount = 0; // the same, as the operation reported it

private:
    friend class ReadFileAndPerformOperation;

    CEvent m_chunkRead{/*signalled=*/false, /*manualReset=*/true};
    CEvent m_operationDone{/*signalled=*/false, /*manualReset=*/true};
    CEvent m_finished{/*signalled=*/false, /*manualReset=*/true};
};

using ChunkOperation = vmk::Closure2<void*, unsigned, void>; // takes the bytes and their number

// Reads from the current position to the end. With a progress record the reading and the operation run on a
// worker, one chunk at a time, while the caller watches. Whatever either throws ends the reading and is
// thrown to the caller.
void readFileAndPerformOperation(CFile* file, const ChunkOperation& operation, ReadFileProgress* progress);
