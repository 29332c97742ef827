/*
 * Carries out file operations through a handle and Win32-style calls, and turns their failures
 * into CFileException. Members that work on the handle pass the result to check, which throws the
 * thread's last error with the stored path; so nothing may disturb that error in between. Open
 * reports failure by its result instead, and the constructor turns that into a throw. The static
 * functions work on a path alone and need no open file.
 */
#include "Platform/Files/CFile.h"

#include "Platform/Files/FileReplacement.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/Paths.h"

#include <cerrno>
#include <fcntl.h>
#include <memory>
#include <string>
#include <sys/stat.h>
#include <unistd.h>

IMPLEMENT_DYNAMIC(CFile, CObject)

using platform::refusesAsTooLong;

namespace {

[[noreturn]] void throwLastError(const TCHAR* path) {
    CFileException::ThrowOsError(LONG(GetLastError()), path);
}

// The share modes are numbers in one field, not single bits: shareDenyRead (0x30) is no union of
// 0x10 and 0x20. The flags name what others are denied, the result what they may still do, so
// exclusive and compatible modes both give 0.
DWORD sharingOf(UINT flags) {
    switch (flags & 0x70) {
    case CFile::shareDenyWrite:
        return FILE_SHARE_READ;
    case CFile::shareDenyRead:
        return FILE_SHARE_WRITE;
    case CFile::shareDenyNone:
        return FILE_SHARE_READ | FILE_SHARE_WRITE;
    default:
        return 0;
    }
}

DWORD accessOf(UINT flags) {
    // modeRead is 0 and cannot be tested as a bit, hence the comparison of the whole field.
    const UINT mode = flags & 3;
    return mode == CFile::modeRead    ? GENERIC_READ
           : mode == CFile::modeWrite ? GENERIC_WRITE
                                      : GENERIC_READ | GENERIC_WRITE;
}

DWORD hintsOf(UINT flags) {
    DWORD hints = FILE_ATTRIBUTE_NORMAL;
    if (flags & CFile::osNoBuffer) hints |= FILE_FLAG_NO_BUFFERING;
    if (flags & CFile::osWriteThrough) hints |= FILE_FLAG_WRITE_THROUGH;
    if (flags & CFile::osRandomAccess) hints |= FILE_FLAG_RANDOM_ACCESS;
    if (flags & CFile::osSequentialScan) hints |= FILE_FLAG_SEQUENTIAL_SCAN;
    return hints;
}

} // namespace

CFile::CFile(const TCHAR* path, UINT flags) {
    // The path comes from the argument, as m_strFileName is still empty when Open fails.
    if (!CFile::Open(path, flags)) throwLastError(path);
}

// A failure to close is lost here; call Close to have it thrown.
CFile::~CFile() {
    if (m_bCloseOnDelete && m_hFile != INVALID_HANDLE_VALUE) CloseHandle(m_hFile);
}

void CFile::check(bool done) const {
    if (!done) throwLastError(m_strFileName);
}

UInt64 CFile::GetPosition() const {
    Int64 position = 0;
    check(SetFilePointerEx(m_hFile, 0, &position, FILE_CURRENT));
    return UInt64(position);
}

// Without a backslash ReverseFind gives -1, so Mid starts at 0 and keeps the whole name.
CString CFile::GetFileName() const { return m_strFileName.Mid(m_strFileName.ReverseFind(u'\\') + 1); }

CString CFile::GetFileTitle() const {
    const CString name = GetFileName();
    const int ending = name.ReverseFind(u'.');
    // A leading dot starts no ending: ".profile" stays whole, while "a.tar.gz" becomes "a.tar".
    return ending > 0 ? name.Left(ending) : name;
}

BOOL CFile::Open(const TCHAR* path, UINT flags, CFileException* error) {
    // modeNew and modeNoTruncate count only together with modeCreate, and modeNew wins if both are
    // set.
    const DWORD disposition = !(flags & modeCreate)    ? OPEN_EXISTING
                              : flags & modeNew        ? CREATE_NEW
                              : flags & modeNoTruncate ? OPEN_ALWAYS
                                                       : CREATE_ALWAYS;
    const HANDLE file = refusesAsTooLong(path) ? INVALID_HANDLE_VALUE
                                               : CreateFileW(path, accessOf(flags), sharingOf(flags),
                                                             disposition, hintsOf(flags));
    if (file == INVALID_HANDLE_VALUE) {
        if (!error) return false;
        error->m_lOsError = LONG(GetLastError());
        error->m_cause = CFileException::OsErrorToException(error->m_lOsError);
        error->m_strFileName = path;
        return false;
    }
    // Members change only after success, so a failed Open leaves the object as it was. The full
    // path still names the same file after the current directory changes.
    m_hFile = file;
    m_bCloseOnDelete = true;
    m_strFileName = GetFullPathNameW(path);
    return true;
}

CFile* CFile::Duplicate() const {
    const HANDLE second = platform::duplicateFile(m_hFile);
    check(second != INVALID_HANDLE_VALUE);
    auto copy = std::make_unique<CFile>(second);
    // The constructor from a handle leaves this false, and the copy would never close its handle.
    copy->m_bCloseOnDelete = true;
    copy->m_strFileName = m_strFileName;
    return copy.release();
}

UInt64 CFile::Seek(Int64 offset, UINT from) {
    Int64 position = 0;
    // `from` goes through unchanged because SeekPosition has the values of FILE_BEGIN,
    // FILE_CURRENT and FILE_END.
    if (!SetFilePointerEx(m_hFile, offset, &position, from))
        AfxThrowFileException(CFileException::badSeek, LONG(GetLastError()), m_strFileName);
    return UInt64(position);
}

void CFile::SetLength(UInt64 length) {
    // SetEndOfFile cuts or extends the file at the current position, so the position has to move
    // first, and it stays at the new end.
    Seek(Int64(length), begin);
    check(SetEndOfFile(m_hFile));
}

UInt64 CFile::GetLength() const {
    Int64 size = 0;
    check(GetFileSizeEx(m_hFile, &size));
    return UInt64(size);
}

UINT CFile::Read(void* buffer, UINT count) {
    DWORD read = 0;
    check(ReadFile(m_hFile, buffer, count, &read));
    return read;
}

void CFile::Write(const void* data, UINT count) {
    DWORD written = 0;
    check(WriteFile(m_hFile, data, count, &written));
}

void CFile::LockRange(UInt64 position, UInt64 count) { check(LockFile(m_hFile, position, count)); }
void CFile::UnlockRange(UInt64 position, UInt64 count) { check(UnlockFile(m_hFile, position, count)); }

// Ignores the result of CloseHandle, which is why it cannot throw for it. It also closes a handle
// that the destructor would leave open.
void CFile::Abort() {
    if (m_hFile != INVALID_HANDLE_VALUE) CloseHandle(m_hFile);
    m_hFile = INVALID_HANDLE_VALUE;
    m_strFileName.Empty();
}

void CFile::Flush() {
    if (m_hFile != INVALID_HANDLE_VALUE) check(FlushFileBuffers(m_hFile));
}

void CFile::Close() {
    const HANDLE file = m_hFile;
    // The path is kept for the exception, and the members are reset before closing, so that after
    // a throw the object counts as closed and the destructor does not close the handle again.
    const CString path = m_strFileName;
    m_hFile = INVALID_HANDLE_VALUE;
    m_bCloseOnDelete = false;
    m_strFileName.Empty();
    if (file != INVALID_HANDLE_VALUE && !CloseHandle(file)) throwLastError(path);
}

// 0 as the answer to bufferCheck means no bufferDirect: callers have to use Read and Write.
UINT CFile::GetBufferPtr(UINT, UINT, void**, void**) { return 0; }

BOOL CFile::GetStatus(CFileStatus& status) const {
    if (!GetStatus(m_strFileName, status)) return false;
    status.m_size = Int64(GetLength()); // with what is still buffered
    return true;
}

BOOL CFile::GetStatus(const TCHAR* path, CFileStatus& status) {
    if (refusesAsTooLong(path)) return false;
    const std::string native = platform::toNative(path);
    struct statx found;
    if (statx(AT_FDCWD, native.c_str(), 0, STATX_BASIC_STATS | STATX_BTIME, &found) != 0) {
        // Callers such as SetStatus take the reason from the last error, which statx does not set.
        SetLastError(platform::errorOfPath(native));
        return false;
    }
    status.m_mtime = found.stx_mtime.tv_sec;
    status.m_atime = found.stx_atime.tv_sec;
    // Not every file system records the creation time; the time of the last change then stands in
    // for it.
    status.m_ctime = found.stx_mask & STATX_BTIME ? found.stx_btime.tv_sec : found.stx_mtime.tv_sec;
    status.m_size = Int64(found.stx_size);
    status.m_attribute = BYTE(GetFileAttributesW(path) & (readOnly | directory));
    status.m_szFullName = GetFullPathNameW(path);
    return true;
}

void CFile::SetStatus(const TCHAR* path, const CFileStatus& status) {
    CFileStatus old;
    if (!GetStatus(path, old)) throwLastError(path);
    if (status.m_attribute != old.m_attribute && !SetFileAttributesW(path, status.m_attribute))
        throwLastError(path);
    // An unchanged time is not written back: it would lose its fraction of a second.
    const timespec unchanged = {0, UTIME_OMIT};
    // utimensat expects the access time first. The creation time in `status` is not applied.
    const timespec times[] = {
        status.m_atime == old.m_atime ? unchanged : timespec{status.m_atime.GetTime(), 0},
        status.m_mtime == old.m_mtime ? unchanged : timespec{status.m_mtime.GetTime(), 0}};
    if (utimensat(AT_FDCWD, platform::toNative(path).c_str(), times, 0) == 0) return;
    // utimensat reports through errno, so throwLastError would not find the reason.
    CFileException::ThrowOsError(LONG(platform::errorFromErrno(errno)), path);
}

void CFile::Rename(const TCHAR* from, const TCHAR* to) {
    if (!MoveFileW(from, to)) throwLastError(from);
}

void CFile::Remove(const TCHAR* path) {
    if (!DeleteFileW(path)) throwLastError(path);
}
