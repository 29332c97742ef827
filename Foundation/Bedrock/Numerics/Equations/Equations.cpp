/*
 * Solves quadratics, polynomials and a cos t + b sin t = c. The quadratic solver works on scaled
 * coefficients and picks the linear, double-root or two-root case. The polynomial solver reverses
 * its ascending coefficients, then repeatedly finds a root by Laguerre iteration, polishes it on
 * the original polynomial and divides it out, until a quadratic or linear rest can be solved
 * directly. The trigonometric solver turns the sum into one cosine.
 */
#include "Bedrock/Numerics/Equations/Equations.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/Scalars.h"

#include <algorithm>
#include <array>

namespace {

using Complex = std::complex<double>;

constexpr double Negligible = 1e-9;
constexpr double Precision = 1e-12;

bool isNegligible(double x) { return std::fabs(x) <= Negligible; }
bool isFinite(Complex z) { return std::isfinite(z.real()) && std::isfinite(z.imag()); }

// a x^2 + b x + c. Small coefficients are scaled up, because the test for a double root has an absolute
// floor; huge ones are scaled down, so that their squares stay finite.
struct Quadratic {
    Quadratic(double c0, double c1, double c2)
        : a(c2), b(c1), c(c0), largest(std::max({std::fabs(c0), std::fabs(c1), std::fabs(c2)})) {
        // Between 1 and 1e150 nothing is scaled, since b * b and 4 * a * c stay below about 4e300.
        // An all-zero equation returns here too, before the divisions by largest.
        if (largest == 0 || (largest >= 1 && largest < 1e150)) return;
        a /= largest;
        b /= largest;
        c /= largest;
        largest = 1;
    }
    bool hasDoubleRoot() const { return almostEqual(b * b, 4 * a * c); }
    double discriminant() const { return b * b - 4 * a * c; }
    // The roots are q / a and c / q; this form avoids cancellation.
    template <class T> T q(T rootOfDiscriminant) const {
        // The root takes the sign of b, so the two terms add up. For x^2 - 3x + 2 this gives q =
        // (3 + 1) / 2 = 2 and the roots 2 / 1 = 2 and 2 / 2 = 1.
        return -(b + (b < -Precision ? -rootOfDiscriminant : rootOfDiscriminant)) / 2.0;
    }

    double a, b, c, largest;
};

// Writes both roots. Returns false if only the constant term is significant.
bool complexQuadraticEqnRoots(const Quadratic& equation, Complex roots[2]) {
    const auto [a, b, c, largest] = equation;
    if (std::fabs(a) < Negligible * largest) {
        if (std::fabs(b) < Negligible * largest) return false;
        roots[0] = -c / b;
        // With a tiny leading coefficient the second root is far out, near -b / a. For 1e-6 x^2 +
        // 1e4 x + 1 the roots are about -1e-4 and -1e10.
        roots[1] = -b / a;
    } else if (equation.hasDoubleRoot()) {
        roots[0] = roots[1] = -b / (2 * a);
    } else {
        const Complex q = equation.q(std::sqrt(Complex(equation.discriminant(), 0.0)));
        roots[0] = q / a;
        roots[1] = c / q;
    }
    return true;
}

// Moves `x` to a root of the polynomial whose leading coefficient is a[0].
bool laguerre(int degree, const double* a, Complex& x) {
    constexpr int StepsPerCycle = 10;
    constexpr double CycleBreakingFractions[] = {0, 0.5, 0.25, 0.75, 0.13, 0.38, 0.62, 0.88, 1.0};
    const double m = degree;
    for (int step = 1; step <= 8 * StepsPerCycle; ++step) {
        Complex value = a[0];
        Complex slope = 0;
        Complex halfCurvature = 0;
        double errorBound = std::abs(value);
        const double radius = std::abs(x);
        // Horner's scheme yields the value, the first derivative and half the second in one pass.
        // The order matters, because each line needs the next line's result from the round before.
        // errorBound gathers the terms by magnitude, as a scale for the rounding error in value.
        for (int j = 1; j <= degree; ++j) {
            halfCurvature = x * halfCurvature + slope;
            slope = x * slope + value;
            value = x * value + a[j];
            errorBound = std::abs(value) + radius * errorBound;
        }
        if (!std::isfinite(errorBound)) break;
        if (std::abs(value) <= Precision * errorBound) return true;

        const Complex g = slope / value;
        const Complex h = g * g - 2.0 * halfCurvature / value;
        const Complex root = std::sqrt((m - 1) * (m * h - g * g));
        const Complex divisor = std::abs(g - root) > std::abs(g + root) ? g - root : g + root;
        if (std::abs(divisor) < Negligible) return warnAndReturn(false, "Huge delta in Laguerre");
        const Complex delta = m / divisor;
        if (std::fabs(delta.real()) < Precision && std::fabs(delta.imag()) < Precision) {
            x -= delta;
            return true;
        }
        // Every tenth step is cut to a fraction to break a cycle: step 10 takes 0.5 of delta, step
        // 20 takes 0.25.
        x -= step % StepsPerCycle != 0 ? delta : CycleBreakingFractions[step / StepsPerCycle] * delta;
    }
    return warnAndReturn(false, "No convergence in Laguerre");
}

// Both polynomials have their leading coefficient first.
bool findAllRoots(int degree, const double* original, Complex* roots) {
    std::array<double, MaxPolynomialDegree + 1> rest;
    std::copy_n(original, degree + 1, rest.begin());
    int polishingDegree = degree;
    while (degree > 0) {
        if (isNegligible(rest[degree])) {
            *roots++ = 0;
            --degree;
            // Dropping a zero constant term divides by x, so the polynomial used for polishing
            // loses its last coefficient too.
            --polishingDegree;
            continue;
        }
        if (degree == 1) {
            *roots = -rest[1] / rest[0];
            return true;
        }
        if (degree == 2) return complexQuadraticEqnRoots({rest[2], rest[1], rest[0]}, roots);

        Complex x(0.00500101, 0.01000101);
        if (!laguerre(degree, rest.data(), x)) return false;
        // Dividing out roots piles up rounding error in rest, so the root is refined on the
        // original. If that fails, the unpolished root is kept.
        if (Complex polished = x; laguerre(polishingDegree, original, polished)) x = polished;
        if (std::fabs(x.imag()) <= 1e-5 * std::fabs(x.real())) {
            *roots++ = x.real();
            degree -= 1;
            // Synthetic division by the root: 1, -6, 11, -6 with the root 1 becomes 1, -5, 6.
            for (int j = 1; j <= degree; ++j) rest[j] += x.real() * rest[j - 1];
        } else {
            *roots++ = x;
            *roots++ = std::conj(x);
            degree -= 2;
            const double sum = 2 * x.real();
            rest[1] += sum * rest[0];
            // Divides by t^2 - 2 Re(x) t + |x|^2, which removes the conjugate pair at once and
            // keeps the coefficients real. For 1, -3, 3, -3, 2 and the root i this leaves 1, -3,
            // 2.
            for (int j = 2; j <= degree; ++j) rest[j] += sum * rest[j - 1] - std::norm(x) * rest[j - 2];
        }
    }
    return true;
}

} // namespace

int quadraticEqnRoots(const double coefficients[3], double roots[2]) {
    if (!std::all_of(coefficients, coefficients + 3, isFinite)) return 0;
    const Quadratic equation(coefficients[0], coefficients[1], coefficients[2]);
    const auto [a, b, c, largest] = equation;
    if (std::fabs(a) <= Negligible * largest) {
        if (std::fabs(b) <= Negligible * largest) return 0;
        roots[0] = -coefficients[0] / coefficients[1];
        return 1;
    }
    if (equation.hasDoubleRoot()) {
        roots[0] = -b / (2 * a);
        return 1;
    }
    if (equation.discriminant() < 0) return 0;
    const double q = equation.q(std::sqrt(equation.discriminant()));
    roots[0] = q / a;
    roots[1] = c / q;
    return 2;
}

PolyRootStatus polyEqnRoots(int degree, const double* c, Complex* roots, int* numRoots) {
    if (numRoots) *numRoots = 0;
    if (degree < 1 || degree > MaxPolynomialDegree) return PolyRootStatus::InvalidDegree;
    if (!std::all_of(c, c + degree + 1, isFinite)) return PolyRootStatus::NotFound;
    while (degree > 0 && isNegligible(c[degree])) --degree;
    if (degree == 0) return PolyRootStatus::Constant;

    std::array<double, MaxPolynomialDegree + 1> descending;
    std::reverse_copy(c, c + degree + 1, descending.begin());
    if (!findAllRoots(degree, descending.data(), roots) || !std::all_of(roots, roots + degree, isFinite))
        return PolyRootStatus::NotFound;
    if (numRoots) *numRoots = degree;
    return PolyRootStatus::Success;
}

Err linearTrigonometricEqnRoots(double a, double b, double c, Arr<double>& roots) {
    roots.clear();
    // The left side equals amplitude * cos(t - phase). For sin t = 0.5 the phase is Pi / 2 and
    // acos(0.5) is Pi / 3, so the angles are 5 Pi / 6 and, after normalizing, Pi / 6.
    const double amplitude = safeSqrt(a * a + b * b);
    if (amplitude < Negligible) return Err::InvalidInput;
    const double cosine = c / amplitude;
    // Written as a negation so that NaN is refused too.
    if (!(std::fabs(cosine) <= 1 + Negligible)) return Err::InvalidInput;
    const double phase = std::atan2(b, a);
    if (cosine > 1 - Negligible)
        roots = {phase};
    else if (cosine < -1 + Negligible)
        roots = {phase + Pi};
    else
        roots = {phase + std::acos(cosine), phase + (TwoPi - std::acos(cosine))};
    for (double& root : roots) root = normalizedAngle(root);
    return Err::Success;
}
