// Text as the 8-bit libraries of the system take it. The way back is the constructor of CString.
#pragma once

#include "Platform/Base/Types.h"

#include <string>
#include <string_view>

namespace platform {

std::string utf8(std::u16string_view text);

} // namespace platform
