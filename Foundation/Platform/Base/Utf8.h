// Converts text to UTF-8 for the system's libraries. The constructor of CString converts back.
#pragma once

#include "Platform/Base/Types.h"

#include <string>
#include <string_view>

namespace platform {

std::string utf8(std::u16string_view text);

} // namespace platform
