// Libraries that carry resources and no code.
#pragma once

#include "Platform/Base/Types.h"

class AString;

namespace ResourceOnlyDllUtils {

// From an absolute path; null when it does not load. The caller frees it.
HMODULE loadDLL(const AString& path);

} // namespace ResourceOnlyDllUtils
