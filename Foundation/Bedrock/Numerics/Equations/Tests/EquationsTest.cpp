/*
 * Feeds the equation solvers fixed edge cases and random coefficients. Quadratic roots are
 * compared with known values at several scales, while polynomial and trigonometric roots are put
 * back into their equations, so that no reference solver is needed. Refused input is checked by
 * its status.
 */
#include "Bedrock/Numerics/Equations/Equations.h"

#include "Testing/Geometry.h"

namespace {

using Complex = std::complex<double>;

TEST(Equations, QuadraticRootsDoNotDependOnTheScale) {
    const struct {
        XYZ coefficients;
        std::vector<double> roots;
    } cases[] = {{{2, -3, 1}, {2, 1}}, {{1, -2, 1}, {1}}, {{1, 0, 1}, {}},
                 {{-4, 2, 0}, {2}},    {{0, 0, 0}, {}},   {{NAN, 1, 1}, {}}};
    for (const auto& c : cases) {
        // Scaling all coefficients leaves the roots unchanged. At 1e200 the square of b would
        // overflow, and at 1e-6 an absolute threshold could blur distinct roots into one.
        for (const double scale : {1e-6, 1e-4, 1.0, 1e200}) {
            std::vector<double> roots(2);
            // data() is taken while the vector still has room for two roots; resize then cuts it
            // to the number found.
            roots.resize(quadraticEqnRoots(scale * c.coefficients, roots.data()));
            EXPECT_THAT(roots, testing::Pointwise(testing::DoubleNear(1e-12), c.roots)) << scale;
        }
    }
}

void expectRootsSatisfy(const std::vector<double>& c) {
    const int degree = int(c.size()) - 1;
    std::vector<Complex> roots(degree);
    int count = 0;
    ASSERT_EQ(polyEqnRoots(degree, c.data(), roots.data(), &count), PolyRootStatus::Success);
    ASSERT_EQ(count, degree);
    Complex sum = 0;
    for (const Complex x : roots) {
        Complex value = 0;
        double size = 0;
        for (int k = degree; k >= 0; --k) {
            value = value * x + c[k];
            size = size * std::abs(x) + std::fabs(c[k]);
        }
        EXPECT_LE(std::abs(value), 1e-7 * size);
        sum += x;
    }
    // The roots must add up to -c[n - 1] / c[n]. This catches one root returned in place of
    // another, which the residual check alone would miss.
    EXPECT_NEAR(sum.real(), -c[degree - 1] / c[degree], 1e-6 * (1 + std::abs(sum)))
        << "a root was found twice";
}

TEST(Equations, PolynomialRootsSatisfyTheirEquation) {
    expectRootsSatisfy({0, 0, 1, 0, 1});
    expectRootsSatisfy({2e-6, -3e-6, 1e-6});
    expectRootsSatisfy({1, 1e4, 1e-6});
    RandomValues random;
    for (int run = 0; run < 200; ++run) {
        std::vector<double> c(random.integer(2, 13));
        const double scale = std::pow(10, random.number(-4, 3));
        for (double& coefficient : c) coefficient = scale * random.number();
        expectRootsSatisfy(c);
    }
}

TEST(Equations, UnsolvablePolynomialsAreRefused) {
    Complex roots[2];
    // XYZ() holds just three coefficients, so a degree of 37 must be refused before they are read.
    EXPECT_EQ(polyEqnRoots(37, XYZ(), roots), PolyRootStatus::InvalidDegree);
    EXPECT_EQ(polyEqnRoots(2, XYZ(5, 0, 1e-10), roots), PolyRootStatus::Constant);
    EXPECT_EQ(polyEqnRoots(2, XYZ(1, NAN, 1), roots), PolyRootStatus::NotFound);
}

TEST(Equations, AnglesSolveTheirEquationWithinOneTurn) {
    RandomValues random;
    Arr<double> angles;
    for (int run = 0; run < 200; ++run) {
        const XYZ p = random.point();
        const bool isSolvable = std::fabs(p.z()) < std::hypot(p.x(), p.y());
        EXPECT_EQ(failed(linearTrigonometricEqnRoots(p.x(), p.y(), p.z(), angles)), !isSolvable);
        EXPECT_EQ(angles.size(), isSolvable ? 2 : 0);
        for (const double t : angles) {
            EXPECT_NEAR(p.x() * std::cos(t) + p.y() * std::sin(t), p.z(), 1e-9);
            EXPECT_TRUE(t >= 0 && t < TwoPi);
        }
    }
    // cos t = -1 is the extreme of the cosine, where both angles merge into one.
    linearTrigonometricEqnRoots(1, 0, -1, angles);
    EXPECT_THAT(angles, testing::ElementsAre(Pi));
    EXPECT_EQ(linearTrigonometricEqnRoots(1, 0, NAN, angles), Err::InvalidInput);
}

} // namespace
