/*
 * Checks that limit_cast passes values up to the bounds of the target type and answers 0 with a
 * warning beyond them, and that linearScale accepts a range without width.
 */
#include "Bedrock/Core/Values/Limits.h"

#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <cmath>

TEST(LimitCast, PassesTheBoundsAndWarnsBeyondThem) {
    ReportRecorder reports;
    // The message need only begin the last warning. Clearing the list keeps the warning of one
    // call from vouching for the next.
    const auto isRefused = [&reports](auto result, const char* message) {
        const bool isTold = !reports.warnings.empty() && reports.warnings.back().find(AString(message)) == 0;
        reports.warnings.clear();
        return result == 0 && isTold;
    };
    EXPECT_TRUE(isRefused(limit_cast<unsigned short>(70000, "Walls", 12),
                          "LIMIT_CAST: Upper limit exceeded when trying to convert 70000 into a unsigned "
                          "short at Walls line 12.\n"));
    EXPECT_TRUE(
        isRefused(limit_cast<unsigned char>(300, "", 0),
                  "LIMIT_CAST: Upper limit exceeded when trying to convert 300 into a unsigned char"));
    EXPECT_TRUE(isRefused(limit_cast<unsigned>(-1, "", 0), "LIMIT_CAST: Lower"));
    EXPECT_TRUE(isRefused(limit_cast<int>(2147483648.0, "", 0), "LIMIT_CAST: Upper"));
    EXPECT_TRUE(isRefused(limit_cast<Int64>(UInt64(1) << 63, "", 0), "LIMIT_CAST: Upper"));
    // The largest UInt64 becomes 2^64 when rounded to double, so a plain comparison with that
    // would let this value through.
    EXPECT_TRUE(isRefused(limit_cast<UInt64>(0x1p64, "", 0), "LIMIT_CAST: Upper"));
    EXPECT_TRUE(isRefused(limit_cast<int>(std::nan(""), "", 0), "LIMIT_CAST: Upper"));
    EXPECT_TRUE(isRefused(limit_cast<float>(-1e39, "", 0), "LIMIT_CAST: Lower"));

    EXPECT_EQ(limit_cast<unsigned>(4294967295LL, "", 0), 4294967295u);
    EXPECT_EQ(limit_cast<int>(-2147483648.0, "", 0), int(Limits::minimum));
    EXPECT_EQ(limit_cast<Int64>(-0x1p63, "", 0), Int64(Limits::minimum));
    // Rounding up to 2^64 is no overflow for a float.
    EXPECT_EQ(limit_cast<float>(UInt64(Limits::maximum), "", 0), 0x1p64f);
    EXPECT_TRUE(reports.warnings.empty());
}

TEST(LinearScale, CopesWithAnEmptyRange) {
    EXPECT_EQ(linearScale(0, 10, 100, 200, 5), 150);
    // Without a width to divide by, the end of the target range is the answer.
    EXPECT_EQ(linearScale(5, 5, 100, 200, 7), 200);
}
