/*
 * Checks that `MulDiv` rounds to the nearest integer, so 5 * 3 / 4 = 3.75 gives 4, and returns -1
 * for a zero denominator or an overflow.
 */
#include "Platform/Base/Types.h"

#include <gtest/gtest.h>

#include <climits>

TEST(MulDiv, RoundsHalvesAwayFromZeroAndRefusesWhatDoesNotFit) {
    const struct {
        int value, numerator, denominator, result;
    } cases[] = {
        {7, 1, 2, 4},  {-7, 1, 2, -4},      {7, 1, -2, -4}, {5, 3, 4, 4}, {INT_MAX, 2, 4, INT_MAX / 2 + 1},
        {1, 1, 0, -1}, {INT_MAX, 2, 1, -1},
    };
    for (const auto& c : cases) EXPECT_EQ(MulDiv(c.value, c.numerator, c.denominator), c.result) << c.value;
}
