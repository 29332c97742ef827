// Numbers as files store them. `Number` is any integer, floating-point or enumeration type; the bytes need no
// alignment.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>

namespace Pictor {

static_assert(std::endian::native == std::endian::little);

template <class Number> Number littleEndian(const void* bytes) {
    Number number;
    std::memcpy(&number, bytes, sizeof number);
    return number;
}

template <class Number> Number bigEndian(const void* bytes) {
    if constexpr (sizeof(Number) == 2) {
        return std::bit_cast<Number>(__builtin_bswap16(littleEndian<std::uint16_t>(bytes)));
    } else if constexpr (sizeof(Number) == 4) {
        return std::bit_cast<Number>(__builtin_bswap32(littleEndian<std::uint32_t>(bytes)));
    } else if constexpr (sizeof(Number) == 8) {
        return std::bit_cast<Number>(__builtin_bswap64(littleEndian<std::uint64_t>(bytes)));
    } else {
        static_assert(sizeof(Number) == 1);
        return littleEndian<Number>(bytes);
    }
}

// Name the type, so that the width of the field is plain: putLittleEndian<std::uint16_t>(bytes, 1).
template <class Number> void putLittleEndian(void* bytes, std::type_identity_t<Number> number) {
    std::memcpy(bytes, &number, sizeof number);
}

template <class Number> void putBigEndian(void* bytes, std::type_identity_t<Number> number) {
    putLittleEndian<Number>(bytes, number);
    std::reverse(static_cast<std::uint8_t*>(bytes), static_cast<std::uint8_t*>(bytes) + sizeof number);
}

} // namespace Pictor
