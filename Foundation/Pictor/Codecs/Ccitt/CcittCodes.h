// What the CCITT decoder and encoder share: the code words, and rows as lists of color changes.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

namespace Pictor::Ccitt {

struct Code {
    consteval Code(const char* digits) {
        for (const char digit : std::string_view(digits)) {
            bits = std::uint16_t(bits << 1 | (digit == '1'));
            ++length;
        }
    }
    std::uint16_t bits = 0; // the first one highest
    std::uint16_t length = 0;
};

enum Color : std::size_t { White, Black };

// A run is any number of make-up codes, which count multiples of 64 pixels, and one terminating code.
struct RunCode {
    int pixels;
    Code code[2]; // by Color
};
inline constexpr RunCode runCodes[] = {
#define RUN(pixels, white, black) {pixels, {white, black}},
#include "Pictor/Codecs/Ccitt/RunCodes.def"
#undef RUN
};
inline constexpr int makeUpStep = 64;
inline constexpr int longestMakeUp = 2560;

inline constexpr Code eolCode = "000000000001";
inline constexpr int eolZeros = eolCode.length - 1;

// The steps of a two-dimensional row. In the standard's terms a0 is the position reached, a1 and a2 are the
// next changes of this row, b1 is the first change of the row above that lies right of a0 and leads to the
// other color, and b2 is the one after it.
inline constexpr Code passCode = "0001";      // a0 moves to b2
inline constexpr Code horizontalCode = "001"; // two runs follow
inline constexpr Code extensionCode = "0000001";
inline constexpr int mostVerticalOffset = 3;
inline constexpr Code verticalCodes[] = {"0000010", "000010", "010",    "1",
                                         "011",     "000011", "0000011"}; // a1 = b1 - 3 to b1 + 3

// Leaves room in an int for one more code beyond the width.
inline constexpr std::uint32_t mostPixelsInRow = INT32_MAX - longestMakeUp;

// The rising positions at which a row changes its color: to black at even indexes, to white at odd ones.
using Changes = std::vector<int>;

// Appends the imaginary changes at the row's end, at which every search for b1, b2 or a2 stops.
inline void closeChanges(Changes& changes, int width) { changes.insert(changes.end(), 3, width); }

// Follows b1 through the closed changes of the row above.
class ReferenceCursor {
public:
    explicit ReferenceCursor(const Changes& changes) : m_first(changes.data()), m_b1(m_first) {}

    int b1() const { return m_b1[0]; }
    int b2() const { return m_b1[1]; }
    // a0 must be below the width.
    void movePast(int a0) {
        while (*m_b1 <= a0) m_b1 += 2;
    }
    // Call `movePast` afterwards.
    void switchColor() { m_b1 += m_b1 == m_first ? 1 : -1; }

private:
    const int* m_first;
    const int* m_b1;
};

inline constexpr auto reversedBytes = [] {
    std::array<std::uint8_t, 256> table = {};
    for (unsigned byte = 0; byte < table.size(); ++byte)
        for (int bit = 0; bit < 8; ++bit) table[byte] |= std::uint8_t((byte >> bit & 1) << (7 - bit));
    return table;
}();

} // namespace Pictor::Ccitt
