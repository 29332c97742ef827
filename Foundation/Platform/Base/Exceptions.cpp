/*
 * Gives the exception classes their runtime records, their message texts and the functions that
 * throw them. The records form a chain from each class to its base, which type tests follow. The
 * public message functions fetch the text from the virtual `message` of the class, which for files
 * and archives looks up the cause in a table. File and archive exceptions are allocated for each
 * throw, while the memory exception is one object used again and again.
 */
#include "Platform/Base/Exceptions.h"

#include "Platform/Base/Format.h"
#include "Platform/Faults/Debugger.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <new>
#include <span>

// The null base ends the walk in `IsKindOf`. `constinit` has the record ready before dynamic
// initialization starts, so other static objects can use it.
constinit const CRuntimeClass CObject::classCObject = {"CObject", nullptr};
IMPLEMENT_DYNAMIC(CException, CObject)
IMPLEMENT_DYNAMIC(CMemoryException, CException)
IMPLEMENT_DYNAMIC(CFileException, CException)
IMPLEMENT_DYNAMIC(CArchiveException, CException)
IMPLEMENT_DYNAMIC(CNotSupportedException, CException)
IMPLEMENT_DYNAMIC(CInvalidArgException, CException)
IMPLEMENT_DYNAMIC(COleException, CException)

namespace {

struct Reason {
    int cause;
    const char* text;
};

CString describe(const CString& fileName, std::span<const Reason> reasons, int cause) {
    // A cause without an entry, such as `genericException`, gets the general wording. An empty
    // name with `fileNotFound` reads "Unnamed file: there is no such file."
    const auto reason = std::ranges::find(reasons, cause, &Reason::cause);
    return formatText("%s: %s.", fileName.IsEmpty() ? CString(u"Unnamed file") : fileName,
                      reason == reasons.end() ? "an error occurred" : reason->text);
}

} // namespace

bool CObject::IsKindOf(const CRuntimeClass* base) const {
    // Records are compared by address, and the walk starts at the object's own class, so a class
    // is a kind of itself. A null `base` gives false.
    const CRuntimeClass* at = GetRuntimeClass();
    while (at && at != base) at = at->m_pBaseClass;
    return at != nullptr;
}

BOOL CException::GetErrorMessage(TCHAR* buffer, UINT size, UINT* helpContext) {
    // The cast selects the const overload; without it this function would call itself. The call is
    // still virtual.
    return static_cast<const CException*>(this)->GetErrorMessage(buffer, size, helpContext);
}

BOOL CException::GetErrorMessage(TCHAR* buffer, UINT size, UINT* helpContext) const {
    // Set before the early return, so a caller's uninitialized variable gets a value even when
    // there is no buffer.
    if (helpContext) *helpContext = 0;
    if (!buffer || size == 0) return false;
    const CString text = message();
    // One place is kept for the terminator, and size 0 was refused above because the subtraction
    // would wrap. With size 8, "Out of memory." is cut to its first 7 characters.
    const UINT length = std::min(UINT(text.GetLength()), size - 1);
    std::memcpy(buffer, text.GetString(), length * sizeof(TCHAR));
    buffer[length] = 0;
    return !text.IsEmpty();
}

int CException::ReportError(UINT type, UINT) {
    TCHAR text[512];
    UINT help;
    // Goes through the non-const form, so an override of it in a derived class supplies the text.
    // A message beyond 511 characters is cut.
    const bool hasMessage = GetErrorMessage(text, std::size(text), &help);
    return AfxMessageBox(hasMessage ? text : u"An error occurred.", type, help);
}

CString CMemoryException::message() const { return u"Out of memory."; }

void AfxThrowMemoryException() {
    // The object is built in static storage on the first call and no destructor runs for it at
    // exit, so a pointer to it stays valid to the end of the process.
    alignas(CMemoryException) static char storage[sizeof(CMemoryException)];
    static CMemoryException* const exception = new (storage) CMemoryException;
    throw exception;
}

// Several system codes share one cause, so the mapping cannot be reversed; code that needs the
// exact error reads `m_lOsError`.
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
    // Throws even for ERROR_SUCCESS, then with the cause `none`, so callers must test for an error
    // first.
    AfxThrowFileException(OsErrorToException(osError), osError, fileName);
}

void AfxThrowFileException(int cause, LONG osError, const TCHAR* fileName) {
    // The handler that ends the exception must delete it, as `OwnedException` does through
    // `Delete`.
    throw new CFileException(cause, osError, fileName);
}

CString CFileException::message() const {
    // `genericException` has no entry, so it takes the general wording of `describe`.
    static constexpr Reason reasons[] = {
        {none, "there is no error"},
        {fileNotFound, "there is no such file"},
        {badPath, "the path is not valid"},
        {tooManyOpenFiles, "too many files are open"},
        {accessDenied, "access is denied"},
        {invalidFile, "the file is not open"},
        {badSeek, "there is no such position"},
        {sharingViolation, "the file is in use"},
        {lockViolation, "a part of the file is locked"},
        {diskFull, "the disk is full"},
        {endOfFile, "the file ends too early"},
    };
    return describe(m_strFileName, reasons, m_cause);
}

void AfxThrowArchiveException(int cause, const TCHAR* fileName) {
    throw new CArchiveException(cause, fileName);
}

CString CArchiveException::message() const {
    static constexpr Reason reasons[] = {
        {none, "there is no error"},
        {readOnly, "the archive is open for reading"},
        {endOfFile, "the archive ends too early"},
        {writeOnly, "the archive is open for writing"},
        {badIndex, "the archive is damaged"},
        {badClass, "the archive holds another class of object"},
        {badSchema, "the archive has another version"},
    };
    return describe(m_strFileName, reasons, m_cause);
}

CString CNotSupportedException::message() const { return u"The operation is not supported."; }
CString CInvalidArgException::message() const { return u"An argument is not valid."; }
CString COleException::message() const { return formatText("The operation failed with code 0x%08X.", m_sc); }

// Thrown by value and not derived from `CException`, so a handler for `CException*` does not catch
// it.
void AtlThrow(HRESULT code) { throw CAtlException(code); }
