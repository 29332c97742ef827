// Moves the reading or the writing of another file to a worker of the thread pool, through two buffers of 64
// KiB. When the pool takes no task, or many such files are open, the caller's thread does the work instead.
//
// A failure of the wrapped file is thrown once on the caller's thread: by the `Read` that reaches it, by a
// later `Write` or `Flush`, or when the worker is ended. A CException* arrives as itself, anything else as a
// CFileException*. After that reads return 0, writes do nothing, and `Close` aborts the wrapped file.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Text/AString.h"
#include "Platform/Files/CFile.h"

#include <atomic>
#include <condition_variable>
#include <exception>
#include <mutex>

class TaskASync;
template <class T> class TaskRunHandle;

// Opens a file on the worker thread.
class FileOpener {
public:
    virtual ~FileOpener() = default;
    // Returns 0 on success. May throw.
    virtual HRESULT open() = 0;
    // The opened file, which lives as long as the opener.
    virtual CFile* getFile() = 0;
};

class ASyncFile : public CFile {
public:
    // `file` is not owned, and nobody else may use it until the worker is ended.
    ASyncFile(CFile* file, bool writing, const AString& name);
    // Takes ownership of `opener`.
    ASyncFile(FileOpener* opener, bool writing);
    // Aborts the wrapped file unless it was closed or detached.
    ~ASyncFile() override;

    // Each throws CFileException* on a file of the other direction.
    UINT Read(void* buffer, UINT count) override;
    void Write(const void* data, UINT count) override;
    // Waits until everything is written, then flushes the wrapped file.
    void Flush() override;

    // All four end the worker, after it has written what it was given. What it has read ahead is lost.
    void Close() override;
    void Abort() override;
    void detachFile(); // forgets the file without closing it
    void suspendIO();  // keeps the file; later reads return 0, later writes run on the caller's thread

    // These wait until the file is opened. All but GetFileName throw CFileException* if there is none.
    void verifyFileIsOpened() const;
    CString GetFileName() const override;
    CString GetFilePath() const override;
    CString GetFileTitle() const override;
    void SetFilePath(const TCHAR* path) override;

    // Only for reading. The position counts the bytes delivered.
    UInt64 GetLength() const override;
    UInt64 GetPosition() const override;

    // Not supported: the first two warn, the others are fatal diagnostics.
    UInt64 Seek(Int64 offset, UINT from) override;
    void SetLength(UInt64 length) override;
    BOOL Open(const TCHAR* path, UINT flags, CFileException* error = nullptr) override;
    CFile* Duplicate() const override;
    void LockRange(UInt64 position, UInt64 count) override;
    void UnlockRange(UInt64 position, UInt64 count) override;

private:
    friend class TaskASync;
    static constexpr UINT BufferSize = 65536;
    struct Buffer {
        UINT size = 0;
        BYTE bytes[BufferSize];
    };

    void init();
    bool openFile();
    unsigned runWorker();
    void produce();
    void consume();
    template <class Operation> bool useFile(Operation operation);
    void recordFailure(OwnedException failure);

    template <class Condition> void await(Condition condition) const;
    template <class Change> void announce(Change change);
    CFile& openedFile() const;
    bool acquireBuffer();
    void releaseBuffer();
    void endWorker();
    void abortFile();
    void reportFailure();

    const bool m_bWriting;
    Owner<FileOpener> m_opener;
    const std::unique_ptr<Buffer[]> m_buffers{new Buffer[2]};

    // The caller's alone.
    Owner<TaskRunHandle<TaskASync>> m_worker;
    Buffer* m_current = nullptr; // the buffer that is being filled or drained
    UINT m_consumedOfCurrent = 0;
    UInt64 m_position = 0;
    bool m_wasFailureReported = false;

    // The opening thread sets these before m_isOpeningOver.
    CFile* m_file = nullptr;
    AString m_name;

    // Guarded by m_mutex. Buffer n % 2 is full while m_consumed <= n < m_produced.
    mutable std::mutex m_mutex;
    mutable std::condition_variable m_changed;
    UInt64 m_produced = 0;
    UInt64 m_consumed = 0;
    bool m_isOpeningOver = false;
    bool m_isStopRequested = false;
    bool m_hasWorkerEnded = false;
    std::atomic<bool> m_hasFailed = false;
    OwnedException m_failure;             // null if what was thrown was no CException
    std::exception_ptr m_failureAsThrown; // the same pointer with the type that handlers match

    mutable std::mutex m_fileMutex; // lets the caller ask for length and names between the worker's calls
};
