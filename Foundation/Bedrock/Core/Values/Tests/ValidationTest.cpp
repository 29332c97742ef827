/*
 * Runs a table of doubles around the tolerance and the length limit, and the non-finite ones,
 * through DoubleValidation, and compares the answers with the expected flags.
 */
#include "Bedrock/Core/Values/Validation.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

TEST(DoubleValidation, AllowsForTheTolerance) {
    constexpr double infinity = std::numeric_limits<double>::infinity();
    using D = DoubleValidation;
    // At exactly 1e-9 a value is not yet positive but is already a positive length. Lengths may be
    // negative, so -2e-9 passes isLength, and the limit 30000.000000001 itself still counts as
    // inside.
    struct Case {
        double value;
        bool isNonZero, isNonnegative, isPositive, isPositiveLength, isLength;
    } cases[] = {
        {0, false, true, false, false, true},
        {1e-9, false, true, false, true, true},
        {2e-9, true, true, true, true, true},
        {-1e-9, false, true, false, false, true},
        {-2e-9, true, false, false, false, true},
        {30000.000000001, true, true, true, true, true},
        {30000.1, true, true, true, false, false},
        {-30000.1, true, false, false, false, false},
        {infinity, false, false, false, false, false},
        {-infinity, false, false, false, false, false},
        {std::numeric_limits<double>::quiet_NaN(), false, false, false, false, false},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(D::isNonZero(c.value), c.isNonZero) << c.value;
        EXPECT_EQ(D::isNonnegative(c.value), c.isNonnegative) << c.value;
        EXPECT_EQ(D::isPositive(c.value), c.isPositive) << c.value;
        EXPECT_EQ(D::isPositiveLength(c.value), c.isPositiveLength) << c.value;
        EXPECT_EQ(D::isLength(c.value), c.isLength) << c.value;
    }
    // Infinity equals itself, which is all that isNotNAN asks; NaN does not.
    EXPECT_TRUE(D::isNotNAN(infinity));
    EXPECT_FALSE(D::isNotNAN(std::numeric_limits<double>::quiet_NaN()));
}

} // namespace
