// Throws CFileException* in the name of one file. It clears the thread's last error when it is made.
#pragma once

#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Base/Exceptions.h"

class FileUtil::FileExceptionScope {
public:
    static constexpr DWORD LastError = 0xFFFFFFFF; // stands for the thread's last error

    explicit FileExceptionScope(const TCHAR* fileName) : m_fileName(fileName) { clear(); }

    void clear() const { SetLastError(ERROR_SUCCESS); }
    [[noreturn]] void throwFileException(DWORD error) const {
        CFileException::ThrowOsError(LONG(error), m_fileName);
    }
    [[noreturn]] void throwFileExceptionWithCause(int cause, DWORD error = LastError) const {
        AfxThrowFileException(cause, LONG(error == LastError ? GetLastError() : error), m_fileName);
    }

private:
    AString m_fileName;
};
