// A file as an object that raises CFileException when something fails. For lines of text there is CStdioFile.
#pragma once

#include "Platform/Base/Exceptions.h"
#include "Platform/Values/Calendar.h"

struct CFileStatus {
    CTime m_ctime, m_mtime, m_atime; // created, changed, read
    Int64 m_size = 0;
    BYTE m_attribute = 0; // CFile::Attribute
    CString m_szFullName;
};

class CFile : public CObject {
    DECLARE_DYNAMIC(CFile)
    enum OpenFlags : UINT {
        modeRead = 0,
        modeWrite = 1,
        modeReadWrite = 2,
        shareCompat = 0, // denies all, like shareExclusive
        shareExclusive = 0x10,
        shareDenyWrite = 0x20,
        shareDenyRead = 0x30,
        shareDenyNone = 0x40,
        modeNoInherit = 0x80,
        modeCreate = 0x1000, // empties an existing file, but with modeNoTruncate
        modeNoTruncate = 0x2000,
        typeText = 0x4000,
        typeBinary = 0x8000,
        osNoBuffer = 0x10000,
        osWriteThrough = 0x20000,
        osRandomAccess = 0x40000,
        osSequentialScan = 0x80000,
        modeNew = 0x100000, // with modeCreate: fails when there is such a file
    };
    enum Attribute : BYTE { normal = 0, readOnly = 1, directory = 0x10 };
    enum SeekPosition : UINT { begin = 0, current = 1, end = 2 };
    enum BufferCommand : UINT { bufferRead = 0, bufferWrite = 1, bufferCommit = 2, bufferCheck = 3 };
    enum BufferFlags : UINT { bufferDirect = 1, bufferBlocking = 2 };

    CFile() = default;
    explicit CFile(HANDLE file) : m_hFile(file) {} // is closed by Close, not by the destructor
    CFile(const TCHAR* path, UINT flags);
    ~CFile() override;
    CFile(const CFile&) = delete;
    CFile& operator=(const CFile&) = delete;

    virtual UInt64 GetPosition() const;
    virtual CString GetFileName() const;
    virtual CString GetFileTitle() const; // without the ending
    virtual CString GetFilePath() const { return m_strFileName; }
    virtual void SetFilePath(const TCHAR* path) { m_strFileName = path; }

    // Returns false, with the reason in `error` if that is not null, when the file cannot be opened.
    virtual BOOL Open(const TCHAR* path, UINT flags, CFileException* error = nullptr);
    virtual CFile* Duplicate() const; // owned by the caller
    virtual UInt64 Seek(Int64 offset, UINT from);
    virtual void SetLength(UInt64 length);
    virtual UInt64 GetLength() const;
    virtual UINT Read(void* buffer, UINT count); // fewer only at the end of the file
    virtual void Write(const void* data, UINT count);
    virtual void LockRange(UInt64 position, UInt64 count);
    virtual void UnlockRange(UInt64 position, UInt64 count);
    virtual void Abort(); // closes the file and never throws
    virtual void Flush();
    virtual void Close();
    // Gives a reader or writer direct access to the file's own memory. `bufferCheck` returns the file's
    // BufferFlags; the other commands are only for a file with `bufferDirect`. `bufferRead` sets [*start,
    // *max) to the next `count` bytes or fewer, and moves the position past them. `bufferWrite` sets it to
    // room for `count` bytes at the position, and `bufferCommit` makes the first `count` of those part of the
    // file. Returns the size of the window.
    virtual UINT GetBufferPtr(UINT command, UINT count = 0, void** start = nullptr, void** max = nullptr);

    UInt64 SeekToEnd() { return Seek(0, end); }
    void SeekToBegin() { Seek(0, begin); }
    BOOL GetStatus(CFileStatus& status) const;

    static BOOL GetStatus(const TCHAR* path, CFileStatus& status); // false when there is no such file
    static void SetStatus(const TCHAR* path, const CFileStatus& status);
    static void Rename(const TCHAR* from, const TCHAR* to);
    static void Remove(const TCHAR* path);

    HANDLE m_hFile = INVALID_HANDLE_VALUE;

protected:
    // Throws the exception for the thread's last error unless `done` is true.
    void check(bool done) const;

    BOOL m_bCloseOnDelete = false;
    CString m_strFileName;
};
