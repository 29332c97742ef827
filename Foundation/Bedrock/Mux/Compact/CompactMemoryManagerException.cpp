#include "Bedrock/Mux/Compact/CompactMemoryManagerException.h"

#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Core/Values/ResourceId.h"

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
    return static_cast<const TCHAR*>(
        AString().formatRes(ResourceId(u"IDS_COMPACT_MEMORY_MANAGER_FAILURE", MessageId), drive));
}
