/*
 * Builds the text shown when the compact store fails: it names the drive found in the stored path
 * and appends the system's reason if one was recorded. The standard CException code fills the
 * caller's buffer.
 */
#include "Bedrock/Mux/Compact/CompactMemoryManagerException.h"

#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Core/Values/ResourceId.h"
#include "Bedrock/Storage/Files/FileUtil.h"

IMPLEMENT_DYNAMIC(CompactMemoryManagerException, CException)

BOOL CompactMemoryManagerException::GetErrorMessage(TCHAR* buffer, UINT size, UINT* helpContext) {
    if (helpContext) *helpContext = MessageId;
    return CException::GetErrorMessage(buffer, size);
}

CString CompactMemoryManagerException::message() const {
    const CString path =
        static_cast<const TCHAR*>(m_text.isEmpty() ? bootstrapInfo().configurationFolder() : m_text);
    const int colon = path.Find(u':');
    const CString drive = colon > 0 ? path.Left(colon + 1) : u"???";
    AString text = AString().formatRes(ResourceId(u"IDS_COMPACT_MEMORY_MANAGER_FAILURE", MessageId), drive);
    if (m_error != ERROR_SUCCESS) text += u" " + FileUtil::formatSysError(m_error);
    return text.astr();
}
