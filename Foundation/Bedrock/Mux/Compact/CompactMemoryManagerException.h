// A failure of the file system or of the address space in the compact store. Thrown by pointer.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Platform/Base/Exceptions.h"

class CompactMemoryManagerException : public CException {
    DECLARE_DYNAMIC(CompactMemoryManagerException)
    static constexpr UINT MessageId = 40701; // also its help context

    using CException::GetErrorMessage;
    BOOL GetErrorMessage(TCHAR* buffer, UINT size, UINT* helpContext = nullptr) override;

    bool m_fatal = true; // whether the application should give up the document
    AString m_text = u"reserve some memory for this string"; // the file's path, once it is thrown
    DWORD m_error = ERROR_SUCCESS;                           // of the system, which the message adds

protected:
    CString message() const override;
};
