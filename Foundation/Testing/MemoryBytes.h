// The bytes of numbers and texts as they lie in memory, for spelling out what a file must hold.
#pragma once

#include <string>
#include <string_view>

template <class T> std::string bytesOfValue(const T& value) {
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

// Without a terminator or a byte order mark.
inline std::string utf16Bytes(std::u16string_view text) {
    return {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)};
}
