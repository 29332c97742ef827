/*
 * Hands only absolute paths to the system's loader; a relative one is asserted and gives null.
 */
#include "Bedrock/Managers/Libraries/ResourceOnlyDllUtils.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/System/Modules.h"

HMODULE ResourceOnlyDllUtils::loadDLL(const AString& path) {
    if (!FileUtil::Split(path).isRelative()) return LoadLibraryW(path);
    dbgAssertionFailed();
    return nullptr;
}
