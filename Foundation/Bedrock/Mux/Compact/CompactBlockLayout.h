// The format of the compact store's files. Numbers are little-endian. The first four bytes are unused, so
// that no block has a null pointer; blocks follow one another from there, and the rest of the file is zero.
//
//     offset        size    content
//     0             4       L, the length of the payload
//     4             4 n     an Adler-32 for each of the n = ceil(L / 65520) chunks of the payload
//     4 + 4 n       L       the payload
//     4 + 4 n + L   0 to 3  padding to a multiple of 4
//
// Blocks never move and their space is never reused. No checksum covers the length, so it is untrusted.
#pragma once

#include "Platform/Base/Types.h"

struct CompactBlockLayout {
    static constexpr UINT Alignment = 4;
    static constexpr UINT FirstOffset = 4;
    static constexpr UINT LengthSize = 4;
    static constexpr UINT ChunkSize = 65520; // the longest in which Adler-32 locates a flipped bit

    UINT payloadSize;

    static CompactBlockLayout of(const BYTE* block) { return {*reinterpret_cast<const UINT*>(block)}; }

    constexpr UINT chunkCount() const { return UINT((UInt64(payloadSize) + ChunkSize - 1) / ChunkSize); }
    constexpr UINT payloadOffset() const { return LengthSize + 4 * chunkCount(); }
    constexpr UInt64 length() const { return UInt64(payloadOffset()) + payloadSize; }
    constexpr UInt64 extent() const { return (length() + Alignment - 1) / Alignment * Alignment; }
};
