/*
 * Supplies the run-time class records, the throwing functions and the message texts of the
 * exception classes. Exceptions are thrown as pointers: those for files and archives come from
 * new, while the memory exception is one static object. A system error code is first mapped to a
 * cause, and both travel in the exception. GetErrorMessage() builds the text through message()
 * only when it is asked for, and copies it into the caller's buffer.
 */
#include "Platform/Exceptions.h"

#include "Platform/Format.h"

#include <algorithm>
#include <cstring>
#include <new>

constinit const CRuntimeClass CObject::classCObject = {"CObject", nullptr};
IMPLEMENT_DYNAMIC(CException, CObject)
IMPLEMENT_DYNAMIC(CMemoryException, CException)
IMPLEMENT_DYNAMIC(CFileException, CException)
IMPLEMENT_DYNAMIC(CArchiveException, CException)
IMPLEMENT_DYNAMIC(CNotSupportedException, CException)
IMPLEMENT_DYNAMIC(CInvalidArgException, CException)
IMPLEMENT_DYNAMIC(COleException, CException)

bool CObject::IsKindOf(const CRuntimeClass* base) const {
    // Climbs from the object's own class towards CObject. A CFileException matches CException
    // after one step; a class outside its chain, or a null base, runs to the end and gives false.
    const CRuntimeClass* at = GetRuntimeClass();
    while (at && at != base) at = at->m_pBaseClass;
    return at != nullptr;
}

BOOL CException::GetErrorMessage(TCHAR* buffer, UINT size, UINT* helpContext) {
    // The cast selects the const overload; without it this function would call itself without end.
    return static_cast<const CException*>(this)->GetErrorMessage(buffer, size, helpContext);
}

BOOL CException::GetErrorMessage(TCHAR* buffer, UINT size, UINT* helpContext) const {
    if (helpContext) *helpContext = 0;
    if (!buffer || size == 0) return false;
    const CString text = message();
    // One unit is kept for the terminator. With a size of 10, "Out of memory." is cut to its first
    // 9 units, and the result is still true, for it tells only whether there was a text.
    const UINT length = std::min(UINT(text.GetLength()), size - 1);
    std::memcpy(buffer, text.GetString(), length * sizeof(TCHAR));
    buffer[length] = 0;
    return !text.IsEmpty();
}

CString CMemoryException::message() const { return u"Out of memory."; }

void AfxThrowMemoryException() {
    // Static storage means that no heap memory is needed for the object when there is none left.
    // All throws from here share this one object, and nothing destroys it at exit.
    alignas(CMemoryException) static char storage[sizeof(CMemoryException)];
    static CMemoryException* const exception = new (storage) CMemoryException;
    throw exception;
}

// Several codes share a cause, so the mapping cannot be reversed: ERROR_FILE_EXISTS and
// ERROR_ACCESS_DENIED both become accessDenied. Codes without a case become genericException.
int CFileException::OsErrorToException(LONG osError) {
    switch (osError) {
    case ERROR_SUCCESS:
        return none;
    case ERROR_FILE_NOT_FOUND:
        return fileNotFound;
    case ERROR_PATH_NOT_FOUND:
    case ERROR_FILENAME_EXCED_RANGE:
        return badPath;
    case ERROR_TOO_MANY_OPEN_FILES:
        return tooManyOpenFiles;
    case ERROR_ACCESS_DENIED:
    case ERROR_FILE_EXISTS:
    case ERROR_ALREADY_EXISTS:
        return accessDenied;
    case ERROR_INVALID_HANDLE:
        return invalidFile;
    case ERROR_SHARING_VIOLATION:
        return sharingViolation;
    case ERROR_LOCK_VIOLATION:
        return lockViolation;
    case ERROR_HANDLE_EOF:
        return endOfFile;
    case ERROR_HANDLE_DISK_FULL:
    case ERROR_DISK_FULL:
        return diskFull;
    default:
        return genericException;
    }
}

void CFileException::ThrowOsError(LONG osError, const TCHAR* fileName) {
    AfxThrowFileException(OsErrorToException(osError), osError, fileName);
}

void AfxThrowFileException(int cause, LONG osError, const TCHAR* fileName) {
    // The handler receives the pointer and with it the duty to dispose of the object.
    throw new CFileException(cause, osError, fileName);
}

CString CFileException::message() const {
    const CString name = m_strFileName.IsEmpty() ? CString(u"an unnamed file") : m_strFileName;
    const auto about = [&name](const char* text) { return formatText(text, name); };
    switch (m_cause) {
    case none:
        return u"No error occurred.";
    case fileNotFound:
        return about("%s was not found.");
    case badPath:
        return about("%s contains an invalid path.");
    case tooManyOpenFiles:
        return about("%s could not be opened because there are too many open files.");
    case accessDenied:
        return about("Access to %s was denied.");
    case invalidFile:
        return about("An invalid file handle was associated with %s.");
    case badSeek:
        return about("Seek failed on %s.");
    case sharingViolation:
        return about("A sharing violation occurred while accessing %s.");
    case lockViolation:
        return about("A locking violation occurred while accessing %s.");
    case diskFull:
        return about("Disk full while accessing %s.");
    case endOfFile:
        return about("An attempt was made to access %s past its end.");
    default:
        return about("An error occurred while accessing %s.");
    }
}

void AfxThrowArchiveException(int cause, const TCHAR* fileName) {
    throw new CArchiveException(cause, fileName);
}

CString CArchiveException::message() const {
    const CString name = m_strFileName.IsEmpty() ? CString(u"an unnamed file") : m_strFileName;
    const auto about = [&name](const char* text) { return formatText(text, name); };
    switch (m_cause) {
    case none:
        return u"No error occurred.";
    case readOnly:
        return about("An attempt was made to write to the reading %s.");
    case endOfFile:
        return about("An attempt was made to access %s past its end.");
    case writeOnly:
        return about("An attempt was made to read from the writing %s.");
    case badIndex:
        return about("%s has a bad format.");
    case badClass:
        return about("An attempt was made to access %s with an unexpected object.");
    case badSchema:
        return about("%s contains an incorrect schema.");
    default:
        return about("An error occurred while accessing %s.");
    }
}

CString CNotSupportedException::message() const {
    return u"An attempt was made to perform an unsupported operation.";
}
CString CInvalidArgException::message() const { return u"An invalid argument was encountered."; }
// Eight hexadecimal digits, the notation of the codes in Types.h: E_FAIL reads 0x80004005.
CString COleException::message() const { return formatText("The operation failed with code 0x%08X.", m_sc); }
