/*
 * Encodes UTF-16 text piece by piece into one buffer and then cuts that to the bytes written.
 */
#include "Platform/Base/Utf8.h"

#include "Platform/Base/Text.h"

#include <algorithm>

std::string platform::utf8(std::u16string_view text) {
    constexpr std::size_t longestPiece = 1 << 16; // WideCharToMultiByte counts in int
    // A unit needs at most three bytes, since a surrogate pair takes four for its two, so no piece
    // can outgrow its part.
    std::string bytes(text.size() * 3, '\0');
    std::size_t written = 0;
    while (!text.empty()) {
        std::size_t length = std::min(text.size(), longestPiece);
        if (length < text.size() && (text[length - 1] & 0xFC00) == 0xD800) --length; // keeps a pair whole
        written += std::size_t(WideCharToMultiByte(CP_UTF8, 0, text.data(), int(length), &bytes[written],
                                                   int(length * 3), nullptr, nullptr));
        text.remove_prefix(length);
    }
    bytes.resize(written);
    return bytes;
}
