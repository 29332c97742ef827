/*
 * Checks two minimizers on small functions whose minima are known by hand: a search over an
 * interval, which calls a virtual evaluate, and the Nelder-Mead simplex method, which calls a
 * function pointer. The tests pin down results, iteration limits and the output after a failure.
 */
#include "Bedrock/Numerics/Analysis/Minimizer.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

TEST(Minimizer, TakesAFixedNumberOfGoldenSteps) {
    struct Parabola final : Minimizer {
        double evaluate(double x) override {
            ++calls;
            return (x - 1) * (x - 1);
        }
        int calls = 0;
    } parabola;
    EXPECT_NEAR(parabola.minimize(0, 3, 0, 5), 0.979, 1e-3);
    EXPECT_EQ(parabola.calls, 8);
    // The minimum at 1 lies outside both intervals, so the nearer end is expected, and exactly.
    EXPECT_EQ(parabola.minimize(2, 3, 0, 5), 2);
    EXPECT_EQ(parabola.minimize(-3, 0, 0, 5), 0);
}

Err minimize(double (*f)(int, double*, void*), int iterations, double (&x)[2]) {
    constexpr double start[] = {-1.2, 1}, step[] = {1, 1}, tolerance[] = {1e-8, 1e-8};
    return NelderMeadSimplexMethod(2, start, step, tolerance, -1, iterations, x, nullptr, f, nullptr);
}

TEST(NelderMead, FollowsACurvedValleyPastARegionWithoutValues) {
    const auto valley = [](int, double* x, void*) {
        return x[1] > 1.5 ? NAN : std::pow(1 - x[0], 2) + 100 * std::pow(x[1] - x[0] * x[0], 2);
    };
    double x[2] = {7, 7};
    EXPECT_EQ(minimize(valley, 5, x), Err::IterationLimit);
    EXPECT_NE(minimize([](int, double*, void*) -> double { return NAN; }, 1000, x), Err::Success);
    // Neither of the two unsuccessful calls above may write to x, so it keeps 7.
    EXPECT_EQ(x[0], 7);
    ASSERT_EQ(minimize(valley, 1000, x), Err::Success);
    EXPECT_NEAR(x[0], 1, 1e-6);
    EXPECT_NEAR(x[1], 1, 1e-6);
}

TEST(NelderMead, APointAtInfinityIsNoMinimum) {
    // The infinite step yields exp(-inf) = 0, lower than the 1 at the start, yet it must not be
    // accepted.
    const double start = 0, step = INFINITY, tolerance = 1e-8;
    const auto decay = [](int, double* x, void*) { return std::exp(-x[0]); };
    double x = 0;
    EXPECT_EQ(NelderMeadSimplexMethod(1, &start, &step, &tolerance, 0.5, 10, &x, nullptr, decay, nullptr),
              Err::Failure);
}

} // namespace
