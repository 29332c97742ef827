/*
 * Scans, fills, copies and paints spans of bits that may start and end inside a byte. Copying and
 * painting share one path: a writer splits the target span at byte boundaries and asks a reader
 * for up to 8 source bits at a time, left-aligned and, if wanted, in reverse. Masks protect the
 * neighbouring bits in the first and last byte. Whole bytes take shortcuts in the scan, the fill
 * and the forward copy.
 */
#include "Pictor/Rows/BitRuns.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace Pictor {

namespace {

// Up to 8 bits, in the upper end of the result.
inline std::uint8_t readBits(const std::uint8_t* line, std::ptrdiff_t position, int count) {
    // From position 6, four bits take two from each of two bytes. The second byte is read only if
    // the span reaches it, so nothing behind the line is touched. Bits after the first `count` are
    // leftovers that the caller must remove.
    const std::uint8_t* byte = line + position / 8;
    const int first = position % 8;
    unsigned bits = byte[0] << first;
    if (first + count > 8) bits |= byte[1] >> (8 - first);
    return bits;
}

constexpr std::uint8_t reverse(std::uint8_t bits) {
    // The product makes five copies of the byte, the mask picks each bit once, and the remainder
    // by 1023 adds up the 10-bit groups. For 1 the mask leaves bit 17, and 2^17 % 1023 is 128.
    return (bits * 0x0202020202ULL & 0x010884422010ULL) % 1023;
}

// Goes over the bytes of the target; `source` gives the bits from an offset on, in the upper end of a byte.
template <class Source>
void writeBits(void* target, std::ptrdiff_t position, int count, bool onlySetBits, const Source& source) {
    auto* byte = static_cast<std::uint8_t*>(target) + position / 8;
    int first = position % 8;
    for (int done = 0; done < count; ++byte) {
        const int length = std::min(8 - first, count - done);
        // For position 5 and count 12 the lengths are 3, 8 and 1, with the masks 0x07, 0xFF and
        // 0x80.
        const std::uint8_t mask = static_cast<std::uint8_t>(0xFF00 >> length) >> first;
        const std::uint8_t bits = source(done, length) >> first & mask;
        *byte = (onlySetBits ? *byte : *byte & ~mask) | bits;
        done += length;
        first = 0;
    }
}

void transferBits(void* target, std::ptrdiff_t targetPosition, const void* source,
                  std::ptrdiff_t sourcePosition, int count, bool reversed, bool onlySetBits) {
    const auto* line = static_cast<const std::uint8_t*>(source);
    writeBits(target, targetPosition, count, onlySetBits, [=](int done, int length) -> std::uint8_t {
        if (!reversed) return readBits(line, sourcePosition + done, length);
        // Reversed, offset 0 of the target takes the last source bits. Turning the byte round
        // moves the leftovers of readBits to the top, and the shift pushes them out: 110xxxxx
        // becomes xxxxx011, then 01100000.
        return reverse(readBits(line, sourcePosition + count - done - length, length)) << (8 - length);
    });
}

} // namespace

int scanBitRun(BitCursor& cursor, int& value, int maximum) {
    if (maximum < 1) return 0;
    const auto* byte = static_cast<const std::uint8_t*>(cursor.line) + cursor.position / 8;
    const int first = cursor.position % 8;
    value = *byte >> (7 - first) & 1;
    const std::uint8_t fill = value ? 0xFF : 0;

    // The exclusive or turns bits equal to the first into zeros, which can be counted. The shift
    // brings in zeros from the right, hence the limit of 8 - first.
    int length = std::min(8 - first, std::countl_zero(static_cast<std::uint8_t>((*byte++ ^ fill) << first)));
    if (length == 8 - first) {
        const std::uint64_t wideFill = fill * 0x0101010101010101ULL;
        while (length < maximum) {
            std::uint64_t word;
            // Eight bytes are loaded only if 64 wanted bits remain, so the load stays inside the
            // line. All bytes of the fill are alike, so byte order does not matter.
            if (maximum - length >= 64 && (std::memcpy(&word, byte, 8), word == wideFill)) {
                length += 64;
                byte += 8;
                continue;
            }
            const int equal = std::countl_zero(static_cast<std::uint8_t>(*byte++ ^ fill));
            length += equal;
            if (equal < 8) break;
        }
    }
    // The last byte may hold equal bits beyond the maximum.
    length = std::min(length, maximum);
    cursor.position += length;
    return length;
}

void setBitRun(void* target, int value, std::ptrdiff_t position, int count) {
    if (count < 1) return;
    const auto firstBit = std::size_t(position);
    const std::size_t lastBit = firstBit + std::size_t(count) - 1;
    std::uint8_t* const first = static_cast<std::uint8_t*>(target) + firstBit / 8;
    std::uint8_t* const last = static_cast<std::uint8_t*>(target) + lastBit / 8;
    // For position 3 and count 10 the masks are 0x1F in the first byte and 0xF8 in the second. A
    // span within one byte needs both at once.
    const unsigned firstMask = 0xFF >> firstBit % 8;
    const unsigned lastMask = 0xFF80 >> lastBit % 8;
    const std::uint8_t fill = value ? 0xFF : 0;
    const auto set = [fill](std::uint8_t& byte, unsigned mask) { byte = (byte & ~mask) | (fill & mask); };
    if (first == last) return set(*first, firstMask & lastMask);
    set(*first, firstMask);
    set(*last, lastMask);
    if (last - first > 1) std::memset(first + 1, fill, std::size_t(last - first - 1));
}

void copyBits(void* target, std::ptrdiff_t targetPosition, const void* source, std::ptrdiff_t sourcePosition,
              int count, bool reversed) {
    // A count of 21 copies two bytes here and leaves 5 bits for transferBits.
    if (!reversed && targetPosition % 8 == 0 && sourcePosition % 8 == 0 && count >= 8) {
        std::memcpy(static_cast<std::byte*>(target) + targetPosition / 8,
                    static_cast<const std::byte*>(source) + sourcePosition / 8, count / 8);
        targetPosition += count / 8 * 8;
        sourcePosition += count / 8 * 8;
        count %= 8;
    }
    transferBits(target, targetPosition, source, sourcePosition, count, reversed, false);
}

void paintOneBitRuns(const void* source, std::ptrdiff_t sourcePosition, void* target,
                     std::ptrdiff_t targetPosition, int count, bool reversed) {
    transferBits(target, targetPosition, source, sourcePosition, count, reversed, true);
}

} // namespace Pictor
