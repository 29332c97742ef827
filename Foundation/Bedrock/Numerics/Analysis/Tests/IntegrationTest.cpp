/*
 * Tests integrate() and the interpolation and parameter functions of GeomParamUtils.h. Expected
 * values come from closed forms, difference quotients, or a plain search over shifted intervals.
 * The random intervals use a fixed seed, so a failing trial can be repeated by its number.
 */
#include "Bedrock/Numerics/Analysis/Integration.h"

#include "Bedrock/Numerics/Analysis/GeomParamUtils.h"
#include "Testing/ReportRecorder.h"

#include <cmath>
#include <gtest/gtest.h>
#include <random>

namespace {

template <class F> int integrateTwo(F f, double (&result)[2]) {
    return integrate(vmk::closure<vmk::Closure2<double, double*, int>>(f), 2, 0, 1, result, 1e-10);
}

TEST(Integration, ConvergesOrSaysWhyNot) {
    const ReportRecorder reports;
    double result[2];
    int calls = 0;
    const auto with = [&](double (*second)(double)) {
        // Resets the count when an integrand is made, so `calls` covers one integration at a time.
        calls = 0;
        return [&calls, second](double x, double* values) {
            ++calls;
            values[0] = x * x;
            values[1] = second(x);
            return 0;
        };
    };
    ASSERT_EQ(integrateTwo(with([](double) { return 0.0; }), result), 0);
    // The five stages before the first extrapolation take 2 + 1 + 2 + 4 + 8 evaluations.
    EXPECT_EQ(calls, 17);
    EXPECT_NEAR(result[0], 1. / 3, 1e-15);
    ASSERT_EQ(integrateTwo(with([](double x) { return std::sin(10 * x); }), result), 0);
    EXPECT_NEAR(result[1], (1 - std::cos(10)) / 10, 1e-10);
    // The square root is NaN at x = 0, so the first stage already ends the integration.
    EXPECT_EQ(integrateTwo(with([](double x) { return std::sqrt(x - 0.5); }), result), -1);
    EXPECT_EQ(integrateTwo([](double, double*) { return 7; }, result), 7);
}

TEST(GeomParamUtils, InterpolatesWithMatchingDerivatives) {
    double value, first, second;
    // The three points lie on x * x, which at 3 has the value 9 and the derivatives 6 and 2.
    eval3PointsParabola(0, 1, 2, 0, 1, 4, 3, &value, &first, &second);
    EXPECT_EQ(std::tuple(value, first, second), std::tuple(9., 6., 2.));

    double at[4][4], after[4][4];
    evalHermitePolynomials(0.3, at[0], at[1], at[2], at[3]);
    // Each row of `at` is the derivative of the row before, so a difference quotient checks it.
    // The null pointer also exercises an omitted output.
    evalHermitePolynomials(0.3 + 1e-7, after[0], after[1], after[2], nullptr);
    for (int order = 0; order < 3; ++order)
        for (int i = 0; i < 4; ++i)
            EXPECT_NEAR((after[order][i] - at[order][i]) / 1e-7, at[order + 1][i], 1e-5);
}

TEST(GeomParamUtils, FindsTheSpanOnEitherSideOfEveryKnot) {
    struct Knots final : ConstVecAccessor<double> {
        int size() const override { return 6; }
        const double& operator[](int i) const override { return values[i]; }
        double values[6] = {0, 1, 2, 3, 4, 5};
    } const knots;
    const auto spanOf = [&](double t, ParamSide side) {
        int span = -1;
        EXPECT_EQ(findSpanForParameter(t, side, knots, &span), Err::Success);
        return span;
    };
    // Goes one knot beyond each end to reach the clamping. Knot 3 ends span 2 and starts span 3,
    // and 3.5 lies in span 3; -1 gives span 0 and 6 gives span 4.
    for (int knot = -1; knot <= 6; ++knot) {
        EXPECT_EQ(spanOf(knot, ParamSideLeft), std::clamp(knot - 1, 0, 4));
        EXPECT_EQ(spanOf(knot, ParamSideRight), std::clamp(knot, 0, 4));
        EXPECT_EQ(spanOf(knot + 0.5, ParamSideAny), std::clamp(knot, 0, 4));
    }
}

TEST(GeomParamUtils, CyclicOverlapEqualsOverlapAfterAShift) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> start(-20, 20), length(0, 9);
    for (int trial = 0; trial < 5000; ++trial) {
        double a[2] = {start(random)}, b[2] = {start(random)};
        a[1] = a[0] + length(random);
        b[1] = b[0] + length(random);
        bool expected = false;
        // Both intervals lie between -20 and 29, so no shift beyond 49 can make them meet, and 60
        // covers every case.
        for (int shift = -60; shift <= 60; shift += 10) {
            // Reversed on purpose, as paramsOverlap() accepts the ends in either order.
            const double shifted[2] = {b[1] + shift, b[0] + shift};
            expected |= paramsOverlap(a, shifted);
        }
        ASSERT_EQ(cyclicParamsOverlap(a, b, 10), expected) << trial;
    }
}

} // namespace
