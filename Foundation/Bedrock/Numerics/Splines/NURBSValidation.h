// Whether degrees, knots, control points and weights can define a spline.
//
// Knots less than 1e-9 apart are one value, and a weight within 1e-9 of zero is zero. A knot or weight that
// is not finite is never valid. A spline that is not rational has no weights.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Geometry/Vectors/Scalars.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

class NURBSValidation {
public:
    static bool isDegreeValidForNurbSpline(int degree) { return degree >= 1; }
    static bool areControlPointsValidForNurbSpline(const Arr<XYZ>& controlPoints) {
        return controlPoints.size() >= 2;
    }
    static bool areControlPointsValidForNurbSpline(const Arr<XYZ>& controlPoints, int degree) {
        return controlPoints.size() > degree;
    }

    // The knots must ascend, with degree + 1 equal ones at each end, and at most degree - continuity at any
    // place between. `exceptionStr` receives the reason of a refusal, which `warn` also reports. If it is
    // null, the first form throws ArgumentNullException; the second warns and returns false.
    static bool areKnotsValidForNurbSpline(const Arr<double>& knots, int degree, int continuity, bool warn,
                                           AString* exceptionStr);
    static bool areKnotsValidForNurbSpline_(const Arr<double>& knots, int degree, int continuity, bool warn,
                                            AString* exceptionStr);
    static bool areKnotsValidForC2ContinuousNurbSpline(const Arr<XYZ>& controlPoints,
                                                       const Arr<double>& knots, int degree);

    // One weight for each point; the first is positive and none is negative.
    static bool areWeightsValidForNurbSpline(const Arr<XYZ>& controlPoints, const Arr<double>& weights);
    // Unless `rational`: no weights, or equal ones that are not negative.
    static bool areWeightsValidForNurbSpline(const Arr<XYZ>& controlPoints, const Arr<double>& weights,
                                             bool rational);

    // A surface that is not twice continuously differentiable is valid, but reported. The signs of its
    // weights are free.
    static bool validateNurbsSurfaceData(int uDegree, int vDegree, const Arr<double>& uKnots,
                                         const Arr<double>& vKnots, const Arr<XYZ>& controlPoints,
                                         const Arr<double>& weights);

    // These check arguments on behalf of the operation `id`, and throw ArgumentException with the name of the
    // first one that is wrong. A curve must be twice continuously differentiable.
    static void validate_isValidNurbsCurveData_(const FunctionId& id, const Arr<XYZ>& controlPoints,
                                                const AString& controlPointsName, const Arr<double>& weights,
                                                const AString& weightsName);
    static void validate_isValidNurbsCurveData_(const FunctionId& id, int degree, const AString& degreeName,
                                                const Arr<double>& knots, const AString& knotsName,
                                                const Arr<XYZ>& controlPoints,
                                                const AString& controlPointsName);
    static void validate_isValidNurbsCurveData_(const FunctionId& id, int degree, const AString& degreeName,
                                                const Arr<double>& knots, const AString& knotsName,
                                                const Arr<XYZ>& controlPoints,
                                                const AString& controlPointsName, const Arr<double>& weights,
                                                const AString& weightsName);
    static void validate_isValidNurbsSurfaceData_(
        const FunctionId& id, int uDegree, const AString& uDegreeName, int vDegree,
        const AString& vDegreeName, const Arr<double>& uKnots, const AString& uKnotsName,
        const Arr<double>& vKnots, const AString& vKnotsName, const Arr<XYZ>& controlPoints,
        const AString& controlPointsName, const Arr<double>& weights = {}, const AString& weightsName = {});
};

// Comparisons in which numbers that are almostEqual count as equal.
inline bool isGreaterThanOrAlmostEqual(double a, double b) { return a > b || almostEqual(a, b); }
inline bool isLessThanOrAlmostEqual(double a, double b) { return isGreaterThanOrAlmostEqual(b, a); }
inline bool isStrictlyGreaterThan(double a, double b) { return a > b && !almostEqual(a, b); }
inline bool isStrictlyLessThan(double a, double b) { return isStrictlyGreaterThan(b, a); }

double vecLengthSqr(const double vector[3]);
// From the dot products a.a, a.b and b.b of two vectors.
bool vecsAreDependent(double aa, double ab, double bb);
