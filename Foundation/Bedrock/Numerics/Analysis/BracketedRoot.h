// Two searches for a root of a function between two points, in either order, at which it has opposite signs.
// A derived class supplies the function. A value that is not finite counts as a failed evaluation, with the
// result Failure.
#pragma once

#include "Bedrock/Core/Values/Err.h"

// False position with bisection, for at most 75 steps. It accepts a point whose value is below 1e-9, or a
// bracket narrower than that.
class FindBracketedRoot {
public:
    // Returns Success, or Failure also if the values do not bracket zero. After too many steps `root` holds
    // the last point on the side of `a`. Returns InvalidInput if `root` is null or the bracket is not finite.
    Err go(double a, double b, double* root);

    // Inside the bracket it may return Provisional: the value is used, and a root is then confirmed by one
    // more call.
    virtual Err evaluate(double x, double* value) = 0;

protected:
    ~FindBracketedRoot() = default;
};

// Newton's method with a slope estimated from the bracket, and bisection where that leaves it. It ends when
// the step or the bracket is below 1e-9, so it also finds a jump across zero.
class BracketedRoot {
public:
    virtual ~BracketedRoot() = default;

    // Returns InvalidInput if there is no bracket, or the failure of an evaluation. Writes `root` only on
    // success.
    Err solve(double a, double b, double* root);

    virtual Err evaluate(double x, double* value) = 0;

protected:
    BracketedRoot() = default;
};
