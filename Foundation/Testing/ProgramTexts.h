// Gives the test program resource texts, which override those of the libraries as an application's do.
#pragma once

#include "Platform/System/Resources.h"

#include <algorithm>
#include <string_view>

extern "C" {
[[gnu::weak]] Resource platformResources[8];
}

// The text is not copied.
inline void addProgramText(UINT id, std::u16string_view text) {
    Resource* const row = std::ranges::find(platformResources, 0u, &Resource::type);
    *row = {RT_STRING, id, text.data(), text.size() * sizeof(TCHAR)};
}
