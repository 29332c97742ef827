/*
 * Finds roots of a function that a derived class supplies, by two separate searches that share the
 * evaluation step. FindBracketedRoot checks the ends and leaves the narrowing to FalsePosition,
 * which keeps one sample on each side of zero. BracketedRoot keeps its samples ordered by x and
 * mixes estimated Newton steps with bisection. Both replace an end by a new sample of the same
 * sign, so the bracket still encloses the change of sign.
 */
#include "Bedrock/Numerics/Analysis/BracketedRoot.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double epsilon = 1e-9;

struct Sample {
    double x = 0;
    double f = 0;
};

// Sets `sample.f` to the function's value times `sign`.
template <class Function> Err evaluateAt(Function& function, Sample& sample, double sign = 1) {
    const Err err = function.evaluate(sample.x, &sample.f);
    sample.f *= sign;
    const bool hasValue = err == Err::Success || err == Err::Provisional;
    return hasValue && !std::isfinite(sample.f) ? Err::Failure : err;
}

// The function is turned so that it is positive at `above` and negative at `below`.
class FalsePosition {
public:
    // With values -2 at `a` and 3 at `b` the sign is -1, which gives 2 above and -3 below.
    // `m_sign` must stay declared before the samples, since members are initialized in the order
    // of declaration.
    FalsePosition(FindBracketedRoot& function, const Sample& a, const Sample& b)
        : m_function(function), m_sign(a.f < 0 ? -1 : 1), m_above{a.x, m_sign * a.f},
          m_below{b.x, m_sign * b.f} {}

    Err search(double& root) {
        // Huge enough that no quantity other than an exact zero counts as settled in the first
        // step.
        double formerWidth = 1e30, formerAbove = 1e30, formerBelow = -1e30;
        for (int step = 0; step < 75; ++step) {
            const double width = std::fabs(m_below.x - m_above.x);
            // A small quantity is accepted once it has stopped halving.
            const auto hasSettled = [](double now, double former) {
                // After 6e-10, a value of 4e-10 is accepted, since 8e-10 is not below 6e-10; 2e-10
                // is not, as it still more than halved.
                return now == 0 || (now < epsilon && 2 * now >= former);
            };
            if (hasSettled(width, formerWidth) || hasSettled(m_above.f, formerAbove))
                return accept(m_above, root);
            if (hasSettled(-m_below.f, -formerBelow)) return accept(m_below, root);
            // Also keeps `narrow` from dividing by a vanishing difference.
            if (std::fabs(m_below.f - m_above.f) < 1e-18)
                return accept(m_above, root); // both values are that small

            formerWidth = width;
            formerAbove = m_above.f;
            formerBelow = m_below.f;
            if (!narrow()) return Err::Failure;
        }
        root = m_above.x;
        return informAndReturn(
            Err::Failure,
            "FindBracketedRoot::go did not find a root after many iterations - aborting the search..");
    }

private:
    // If the latest secant value was provisional, the point is evaluated once more, and a further
    // provisional answer is a failure. The sample is a copy, so the bracket stays as it was.
    // `root` is written in either case.
    Err accept(Sample sample, double& root) {
        root = sample.x;
        return m_isProvisional && failed(evaluateAt(m_function, sample)) ? Err::Failure : Err::Success;
    }

    bool narrow() {
        // `t` lies between -1 and 0, and its size is the share of the way from above to below.
        // Values 1 at x = 0 and -3 at x = 4 give t = -0.25 and a secant point at x = 1.
        const double t = m_above.f / (m_below.f - m_above.f);
        Sample secant = {m_above.x - t * (m_below.x - m_above.x)};
        const Err err = evaluateAt(m_function, secant, m_sign);
        if (failed(err) && err != Err::Provisional) return false;
        m_isProvisional = failed(err);

        const bool isAbove = secant.f > 0;
        // The secant creeps if it lands within a fifth of the width from one end and its value
        // there is still over 0.8 of that end's value. Plain false position could then take very
        // many steps.
        const bool creeps = isAbove ? secant.f > 0.8 * m_above.f && secant.f > epsilon && std::fabs(t) < 0.2
                                    : secant.f < 0.8 * m_below.f && secant.f < -epsilon && std::fabs(t) > 0.8;
        // Must be computed before the secant replaces an end, since it halves the old bracket.
        Sample middle = {(m_above.x + m_below.x) / 2};
        (isAbove ? m_above : m_below) = secant;
        // A middle without a full success is dropped, as the secant has narrowed the bracket
        // already. An exact zero goes to the lower side, and `search` accepts a zero at either
        // end.
        if (creeps && !failed(evaluateAt(m_function, middle, m_sign)))
            (middle.f > 0 ? m_above : m_below) = middle;
        return true;
    }

    FindBracketedRoot& m_function;
    const double m_sign;
    Sample m_above, m_below;
    bool m_isProvisional = false;
};

// Returns 0 where the three samples give no trustworthy slope.
double estimateSlope(const Sample& low, const Sample& inner, const Sample& high) {
    const double toLow = inner.x - low.x, toHigh = high.x - inner.x;
    if (toLow < 1e-10 || toHigh < 1e-10) return (high.f - low.f) / (high.x - low.x);
    const double left = toLow > 1e-10 ? (inner.f - low.f) / toLow : 0;
    const double right = toHigh > 1e-10 ? (high.f - inner.f) / toHigh : 0;
    const bool areSteep = std::min(left, right) > 1e-6 || std::max(left, right) < -1e-6;
    // Slopes that differ tenfold or more indicate a bend or a jump, where a Newton step would
    // mislead.
    if (!areSteep || !(left / right > 0.1 && left / right < 10)) return 0;
    return (left * toHigh + right * toLow) / (toHigh + toLow);
}

} // namespace

Err FindBracketedRoot::go(double a, double b, double* root) {
    if (!root) return Err::InvalidInput;
    *root = 0;
    Sample first = {a}, second = {b};
    // The difference is also infinite if two finite ends lie too far apart.
    if (!std::isfinite(b - a)) return Err::InvalidInput;
    if (failed(evaluateAt(*this, first)) || failed(evaluateAt(*this, second))) return Err::Failure;
    // The zeros are excluded here so that an end that is itself a root is taken below, without a
    // search.
    if (first.f != 0 && second.f != 0 && (first.f < 0) != (second.f < 0))
        return FalsePosition(*this, first, second).search(*root);

    const Sample& nearest = std::fabs(first.f) <= std::fabs(second.f) ? first : second;
    if (std::fabs(nearest.f) > epsilon)
        return informAndReturn(Err::Failure, "Function values do not bracket zero.");
    *root = nearest.x;
    return Err::Success;
}

Err BracketedRoot::solve(double a, double b, double* root) {
    if (!root || a == b || !std::isfinite(b - a)) return Err::InvalidInput;
    const auto found = [&](double x) {
        *root = x;
        return Err::Success;
    };
    Sample low = {std::min(a, b)}, high = {std::max(a, b)};
    // After this loop neither value is zero, so the test of signs below has just two outcomes for
    // each end.
    for (Sample* const end : {&low, &high}) {
        if (const Err err = evaluateAt(*this, *end); failed(err)) return err;
        if (end->f == 0) return found(end->x);
    }
    if ((high.f > 0) != (low.f < 0)) return Err::InvalidInput;

    // Halving before adding avoids an overflow when both ends are very large.
    const auto middle = [&] { return low.x / 2 + high.x / 2; };
    const auto isInside = [&](double x) { return x >= low.x && x <= high.x; };
    // Starts where the chord crosses zero, or in the middle if the values are too close together
    // for a useful division.
    double x =
        std::fabs(low.f - high.f) > epsilon ? low.x - (high.x - low.x) * low.f / (high.f - low.f) : middle();
    if (!isInside(x)) x = middle();
    constexpr int suspiciousPass = 50;
    for (int pass = 1;; ++pass) {
        // Warns once; the search goes on.
        if (pass == suspiciousPass) dbgWarn("Something fishy with BracketedRoot");
        // Far from zero, neighbouring doubles lie more than the tolerance apart.
        if (high.x - low.x < epsilon || std::nextafter(low.x, high.x) == high.x) return found(x);
        Sample inner = {x};
        if (const Err err = evaluateAt(*this, inner); failed(err)) return err;
        if (inner.f == 0) return found(x);

        // Newton steps may creep; every other late pass bisects, which bounds the search.
        const double slope = pass > suspiciousPass && pass % 2 == 0 ? 0 : estimateSlope(low, inner, high);
        ((low.f > 0) == (inner.f < 0) ? high : low) = inner;
        // A slope of 0 turns into an infinite step, which falls outside the bracket and so selects
        // the middle.
        const double step = std::fabs(slope) > 1e-6 ? -inner.f / slope : HUGE_VAL;
        // The bracket already has `inner` as an end here, so a step that points to the wrong side
        // is rejected. A tiny step is added and returned without another evaluation.
        if (!isInside(x + step))
            x = middle();
        else if (std::fabs(step) < epsilon)
            return found(x + step);
        else
            x += step;
    }
}
