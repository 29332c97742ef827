// The common root `CObject`, and the exceptions that files, archives and memory raise. They are thrown by
// pointer; a handler that does not rethrow takes ownership on its first line:
//
//     } catch (CFileException* failure) {
//         const OwnedException owned(failure);
//         return failure->m_cause == CFileException::diskFull ? Retry : GiveUp;
//     }
#pragma once

#include "Platform/Base/Text.h"

#include <memory>

class CArchive;
class CFile;

struct CRuntimeClass {
    const char* m_lpszClassName;
    const CRuntimeClass* m_pBaseClass;
};

// Where objects write a description of themselves.
class CDumpContext {
public:
    explicit CDumpContext(CFile* file = nullptr) : m_pFile(file) {}
    virtual ~CDumpContext() = default;
    virtual void Flush() {}
    int GetDepth() const { return m_nDepth; }
    void SetDepth(int depth) { m_nDepth = depth; }

protected:
    int m_nDepth = 0;
    CFile* m_pFile;
};

class CObject {
public:
    static const CRuntimeClass classCObject;
    virtual const CRuntimeClass* GetRuntimeClass() const { return &classCObject; }
    virtual ~CObject() = default;
    virtual void Serialize(CArchive&) {}
    virtual void AssertValid() const {}
    virtual void Dump(CDumpContext&) const {}
    bool IsKindOf(const CRuntimeClass* base) const;
};

// Gives a class its record, which `GetRuntimeClass` returns.
#define DECLARE_DYNAMIC(Class)                                                                               \
public:                                                                                                      \
    static const CRuntimeClass class##Class;                                                                 \
    const CRuntimeClass* GetRuntimeClass() const override { return &class##Class; }
#define IMPLEMENT_DYNAMIC(Class, Base)                                                                       \
    constinit const CRuntimeClass Class::class##Class = {#Class, &Base::class##Base};
#define RUNTIME_CLASS(Class) (&Class::class##Class)

class CException : public CObject {
    DECLARE_DYNAMIC(CException)
    // Copies the message, truncated to `size` characters. Returns false when there is none. Override the
    // non-const form.
    virtual BOOL GetErrorMessage(TCHAR* buffer, UINT size, UINT* helpContext = nullptr);
    virtual BOOL GetErrorMessage(TCHAR* buffer, UINT size, UINT* helpContext = nullptr) const;
    // Shows the message in a box and returns the button pressed.
    virtual int ReportError(UINT type = 0, UINT messageId = 0);
    virtual void Delete() { delete this; }

protected:
    virtual CString message() const { return {}; }
};

struct ExceptionDeleter {
    void operator()(CException* exception) const { exception->Delete(); }
};
using OwnedException = std::unique_ptr<CException, ExceptionDeleter>;

// There is one for the whole process, since throwing it must not allocate.
class CMemoryException : public CException {
    DECLARE_DYNAMIC(CMemoryException)
    void Delete() override {}

protected:
    CString message() const override;
};
[[noreturn]] void AfxThrowMemoryException();

class CFileException : public CException {
    DECLARE_DYNAMIC(CFileException)
    enum Cause {
        none = 0,
        genericException = 1,
        fileNotFound = 2,
        badPath = 3,
        tooManyOpenFiles = 4,
        accessDenied = 5,
        invalidFile = 6,
        badSeek = 9,
        sharingViolation = 11,
        lockViolation = 12,
        diskFull = 13,
        endOfFile = 14,
    };
    explicit CFileException(int cause = none, LONG osError = -1, const TCHAR* fileName = nullptr)
        : m_cause(cause), m_lOsError(osError), m_strFileName(fileName) {}
    static int OsErrorToException(LONG osError);
    [[noreturn]] static void ThrowOsError(LONG osError, const TCHAR* fileName = nullptr);

    int m_cause;
    LONG m_lOsError; // -1: none
    CString m_strFileName;

protected:
    CString message() const override;
};
[[noreturn]] void AfxThrowFileException(int cause, LONG osError = -1, const TCHAR* fileName = nullptr);

class CArchiveException : public CException {
    DECLARE_DYNAMIC(CArchiveException)
    enum Cause {
        none = 0,
        genericException = 1,
        readOnly = 2,
        endOfFile = 3,
        writeOnly = 4,
        badIndex = 5,
        badClass = 6,
        badSchema = 7
    };
    explicit CArchiveException(int cause = none, const TCHAR* fileName = nullptr)
        : m_cause(cause), m_strFileName(fileName) {}

    int m_cause;
    CString m_strFileName;

protected:
    CString message() const override;
};
[[noreturn]] void AfxThrowArchiveException(int cause, const TCHAR* fileName = nullptr);

class CNotSupportedException : public CException {
    DECLARE_DYNAMIC(CNotSupportedException)
protected:
    CString message() const override;
};

class CInvalidArgException : public CException {
    DECLARE_DYNAMIC(CInvalidArgException)
protected:
    CString message() const override;
};

class COleException : public CException {
    DECLARE_DYNAMIC(COleException)
    explicit COleException(HRESULT code) : m_sc(code) {}
    HRESULT m_sc;

protected:
    CString message() const override;
};

// Thrown by value by the COM text types.
class _com_error {
public:
    explicit _com_error(HRESULT code) : m_code(code) {}
    HRESULT Error() const { return m_code; }

private:
    HRESULT m_code;
};

// Thrown by value where a value type is asked for what it cannot give.
class CAtlException {
public:
    explicit CAtlException(HRESULT code) : m_hr(code) {}
    HRESULT m_hr;
};
[[noreturn]] void AtlThrow(HRESULT code);
