/*
 * Checks the routines for runs of bits against slow models that go bit by bit, and the scanner for
 * one-bit lines against a table of steps. Lines come from a generator with a fixed seed, and whole
 * lines are compared, so a bit changed outside the run also fails the test.
 */
#include "Pictor/Rows/BitRuns.h"

#include "Pictor/Rows/RowOperations.h"

#include <gmock/gmock.h>
#include <random>

namespace Pictor {
namespace {

using Bits = std::vector<bool>;

// 192 bits, enough for the longest reach in these tests: 17 + 130 = 147.
constexpr int lineBytes = 24;
using Line = std::array<std::uint8_t, lineBytes>;

Line randomLine() {
    static std::minstd_rand random(1);
    Line line;
    for (std::uint8_t& byte : line) byte = random() >> 8;
    return line;
}

// Position 10 is in byte 1, shifted right by 7 - 2 = 5, as bit 0 is the most significant.
bool bitAt(const Line& line, int position) { return line[position / 8] >> (7 - position % 8) & 1; }

Bits bitsOf(const Line& line) {
    Bits bits;
    for (int i = 0; i < 8 * lineBytes; ++i) bits.push_back(bitAt(line, i));
    return bits;
}

TEST(BitRuns, CopiesAndPaintsAsBitByBit) {
    for (const int count : {0, 1, 7, 13, 64, 100})
        for (int from = 0; from < 16; ++from)
            for (int to = 0; to < 16; ++to)
                for (const bool reversed : {false, true}) {
                    const Line source = randomLine();
                    const Line before = randomLine();
                    Bits copied = bitsOf(before), painted = copied;
                    for (int i = 0; i < count; ++i) {
                        // Reversed, 7 bits from position 3 are taken from 9 down to 3.
                        const bool bit = bitAt(source, reversed ? from + count - 1 - i : from + i);
                        copied[to + i] = bit;
                        // Painting only sets bits; a 0 in the source leaves the target as it was.
                        if (bit) painted[to + i] = true;
                    }
                    Line target = before;
                    copyBits(target.data(), to, source.data(), from, count, reversed);
                    ASSERT_EQ(bitsOf(target), copied)
                        << count << " bits from " << from << " to " << to << reversed;
                    target = before;
                    paintOneBitRuns(source.data(), from, target.data(), to, count, reversed);
                    ASSERT_EQ(bitsOf(target), painted)
                        << count << " bits from " << from << " to " << to << reversed;
                }
}

TEST(BitRuns, SetsRunsAndFindsThemAgain) {
    for (const int start : {0, 3, 8, 17})
        for (const int count : {1, 5, 8, 40, 130}) {
            Line line = {};
            setBitRun(line.data(), 1, start, count);
            BitCursor cursor{line.data()};
            int value = -1;
            // A run that starts at 0 has no zeros before it, and the first scan would already
            // return the ones.
            if (start > 0) {
                EXPECT_EQ(scanBitRun(cursor, value, 8 * lineBytes), start);
                EXPECT_EQ(value, 0);
            }
            EXPECT_EQ(scanBitRun(cursor, value, 8 * lineBytes - start), count) << "from " << start;
            EXPECT_EQ(value, 1);
            // The limit cuts off the zeros that follow: 1 allows a single bit, 0 none.
            EXPECT_EQ(scanBitRun(cursor, value, 1), 1);
            EXPECT_EQ(scanBitRun(cursor, value, 0), 0);

            std::fill(line.begin(), line.end(), 0xFF);
            setBitRun(line.data(), 0, start, count);
            const Bits bits = bitsOf(line);
            EXPECT_EQ(std::count(bits.begin(), bits.end(), false), count);
        }
}

TEST(BitonalScanner, GoesForwardOnly) {
    const std::uint8_t line[] = {0xF0, 0x0F};
    const auto scanner = createBitonalScanner(16);
    scanner->setRow(line);
    // Bits 0 to 3 are 1, 4 to 11 are 0 and 12 to 15 are 1. A value of -1 means that `runAt` left
    // it alone. Going back from 4 to 3 gives 0 pixels; at or past the width of 16 the result is 16
    // - x, so 18 gives -2.
    const struct {
        int x, value, pixels;
    } steps[] = {{2, 1, 2}, {4, 0, 8}, {3, -1, 0}, {15, 1, 1}, {16, -1, 0}, {18, -1, -2}};
    for (const auto& [x, expected, pixels] : steps) {
        int value = -1;
        EXPECT_EQ(scanner->runAt(x, value), pixels) << x;
        EXPECT_EQ(value, expected) << x;
    }
}

} // namespace
} // namespace Pictor
