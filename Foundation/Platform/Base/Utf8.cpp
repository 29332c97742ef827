#include "Platform/Base/Utf8.h"

#include "Platform/Base/Text.h"

std::string platform::utf8(std::u16string_view text) {
    std::string bytes(text.size() * 3, '\0');
    if (text.empty()) return bytes;
    const int size = int(bytes.size());
    bytes.resize(size_t(WideCharToMultiByte(CP_UTF8, 0, text.data(), int(text.size()), bytes.data(), size,
                                            nullptr, nullptr)));
    return bytes;
}
