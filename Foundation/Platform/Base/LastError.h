// How the functions of this library fail: they set the thread's last error and return false.
#pragma once

#include "Platform/Base/Types.h"

namespace platform {

inline BOOL refuse(DWORD error) {
    SetLastError(error);
    return false;
}

} // namespace platform
