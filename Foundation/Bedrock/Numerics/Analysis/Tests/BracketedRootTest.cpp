/*
 * Tests go() and solve(), two searches for a root between two ends, through one class that derives
 * from both bases and supplies the function to each. The cases cover random roots, a jump without
 * a zero, a root far from the origin, and input that must not be reported as success. The starting
 * root of -1 lies outside the roots sought, so a result that was not written shows up.
 */
#include "Bedrock/Numerics/Analysis/BracketedRoot.h"

#include "Testing/ReportRecorder.h"

#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <random>

namespace {

struct Search final : FindBracketedRoot, BracketedRoot {
    explicit Search(std::function<double(double)> f) : f(std::move(f)) {}
    Err evaluate(double x, double* value) override {
        *value = f(x);
        // The first two calls succeed whatever insideResult says. The count runs on across
        // searches with the same object.
        return ++calls <= 2 ? Err::Success : insideResult;
    }

    std::function<double(double)> f;
    Err insideResult = Err::Success;
    int calls = 0;
    double root = -1;
};

TEST(BracketedRoot, BothSearchesFindRandomRootsEitherWayRound) {
    const ReportRecorder reports;
    std::mt19937 random(1);
    std::uniform_real_distribution<double> any(0.1, 3);
    int numUnfinished = 0;
    for (int trial = 0; trial < 1000; ++trial) {
        // Four successive trials combine both signs with both orders of the ends. The factor 4 + x
        // * x is positive, so `root` is the only zero.
        const double root = any(random), sign = trial % 2 ? 1 : -1;
        double a = root - any(random), b = root + any(random);
        if (trial % 4 < 2) std::swap(a, b);
        Search search([&](double x) { return sign * (x - root) * (4 + x * x); });
        if (failed(search.go(a, b, &search.root)))
            ++numUnfinished;
        else
            EXPECT_NEAR(search.root, root, 1e-8);
        ASSERT_EQ(search.solve(a, b, &search.root), Err::Success);
        EXPECT_NEAR(search.root, root, 1e-8);
    }
    EXPECT_LT(numUnfinished, 10) << "false position converges linearly, and may use up its 75 steps";
}

TEST(BracketedRoot, EndsAtAJumpAndFarFromZero) {
    const ReportRecorder reports;
    Search jump([](double x) { return x < 0.3 ? -1 : 1; });
    ASSERT_EQ(jump.solve(0, 1, &jump.root), Err::Success);
    EXPECT_NEAR(jump.root, 0.3, 2e-9);
    // The offset moves the zero by only about 1e-8. Doubles near 1e9 are about 1.2e-7 apart, so
    // the tolerance of 1e-6 spans a few of them.
    Search far([](double x) { return std::atan(x - 1e9 - 0.1) + 1e-8; });
    ASSERT_EQ(far.solve(0, 3e9, &far.root), Err::Success);
    EXPECT_NEAR(far.root, 1e9 + 0.1, 1e-6);
}

TEST(BracketedRoot, ReportsNoFailureAsSuccess) {
    const ReportRecorder reports;
    Search positive([](double x) { return x * x + 1; });
    EXPECT_EQ(positive.go(0, 2, &positive.root), Err::Failure);
    EXPECT_EQ(positive.solve(0, 2, &positive.root), Err::InvalidInput);
    // The ends have opposite signs, but the function is NaN around the crossing.
    Search hole([](double x) { return std::fabs(x) < 0.5 ? NAN : x; });
    EXPECT_EQ(hole.go(-1, 2, &hole.root), Err::Failure);
    EXPECT_EQ(hole.solve(-1, 2, &hole.root), Err::Failure);
    Search decay([](double x) { return std::exp(-x); });
    EXPECT_EQ(decay.go(0, INFINITY, &decay.root), Err::InvalidInput);

    // The root is still written, although the search reports Failure.
    Search unconfirmed([](double x) { return 1 - x; });
    unconfirmed.insideResult = Err::Provisional;
    EXPECT_EQ(unconfirmed.go(0, 3, &unconfirmed.root), Err::Failure);
    EXPECT_NEAR(unconfirmed.root, 1, 1e-9);
}

} // namespace
