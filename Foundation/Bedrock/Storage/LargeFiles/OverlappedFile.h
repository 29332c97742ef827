// Writes a large file from start to end through two buffers, one of which is filled while the system writes
// the other. A failed write is therefore reported late: by the `Write` that needs its buffer again, or by
// `Flush` or `Close`. From then on each of them throws that CFileException*, until the file is closed.
//
// With the debug mode "UnbufferedIOInOverlappedFile" it writes whole sectors. They pass through the system's
// cache all the same, since `CreateFileW` ignores FILE_FLAG_NO_BUFFERING.
#pragma once

#include "Platform/Files/CFile.h"
#include "Platform/Files/Files.h"
#include "Platform/Threads/Threads.h"

#include <optional>

class OverlappedFile : public CFile {
public:
    OverlappedFile();
    ~OverlappedFile() override; // shows a failure to the user: call `Close` to handle it yourself

    BOOL Open(const TCHAR* path, UINT flags, CFileException* error = nullptr) override;
    void Write(const void* data, UINT count) override;
    void Flush() override;
    void Close() override; // the file is closed also when it throws
    void Abort() override;

    UInt64 GetPosition() const override;

    // Not supported: these only warn.
    UInt64 Seek(Int64 offset, UINT from) override;
    void SetLength(UInt64 length) override;
    UINT Read(void* buffer, UINT count) override;
    void LockRange(UInt64 position, UInt64 count) override;
    void UnlockRange(UInt64 position, UInt64 count) override;

private:
    struct Buffer {
        ~Buffer();

        char* bytes = nullptr; // page-aligned
        DWORD fill = 0;
        DWORD pending = 0; // bytes of a write whose result has not been collected
        CEvent isFree{/*signalled=*/true, /*manualReset=*/true};
        OVERLAPPED request;
    };

    bool allocateBuffers();
    void takeFreeBuffer();
    void writeToFile();
    void checkDelayedWriteError(Buffer& buffer);
    void waitUntilWritingOfAllBuffersComplete();
    void fail(int cause, LONG error);
    void failWithLastError();
    void throwIfFailed() const;

    const bool m_isUnbuffered;
    Buffer m_buffers[2];
    Buffer* m_current = nullptr;
    UInt64 m_position = 0; // of the next buffer
    DWORD m_bufferSize = 0;
    DWORD m_sectorSize = 1;
    std::optional<CFileException> m_failure; // the first
};
