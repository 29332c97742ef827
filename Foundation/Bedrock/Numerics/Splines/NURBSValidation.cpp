#include "Bedrock/Numerics/Splines/NURBSValidation.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"
#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/Numerics/Matrices/MatrixProducts.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

constexpr double knotTolerance = 1e-9;
constexpr double weightTolerance = 1e-9;
constexpr double dependenceTolerance = 1e-18;
constexpr int twiceContinuous = 2;

Int64 numControlPointsFor(const Arr<double>& knots, int degree) { return Int64(knots.size()) - degree - 1; }
bool hasEnoughKnots(const Arr<double>& knots, int degree) {
    return numControlPointsFor(knots, degree) > degree;
}

// Returns the empty string for valid knots.
AString findKnotFault(const Arr<double>& knots, int degree, int continuity) {
    if (degree < 1) return "Degree must be 1 or greater.";
    if (continuity < 0) return "Continuity must be >= 0.";
    if (!hasEnoughKnots(knots, degree)) return "Invalid knot sequence - not enough knots.";

    const int count = knots.size(), order = degree + 1;
    for (int runStart = 0, i = 1; i <= count; ++i) {
        if (i < count) {
            const double step = knots[i] - knots[i - 1];
            if (!std::isfinite(step) || step < -knotTolerance)
                return "The distinct knot values (ignoring multiplicities) must be in increasing order.";
            if (step < knotTolerance) continue;
        }
        const int multiplicity = i - runStart;
        if (i <= order || i > count - order) {
            if (multiplicity != order || (i != order && i != count))
                return "The start and end knots must have multiplicity equal to degree + 1.";
        } else if (multiplicity > degree - continuity) {
            return AString().format("The multiplicities of other interior knots must be at most degree - %d.",
                                    continuity);
        }
        runStart = i;
    }
    return {};
}

enum class SurfaceArgument { UDegree, VDegree, UKnots, VKnots, ControlPoints, Weights };

struct SurfaceFault {
    SurfaceArgument argument;
    AString message;
};

std::optional<SurfaceFault> findSurfaceFault(int uDegree, int vDegree, const Arr<double>& uKnots,
                                             const Arr<double>& vKnots, const Arr<XYZ>& controlPoints,
                                             const Arr<double>& weights) {
    using enum SurfaceArgument;
    if (uDegree < 1) return SurfaceFault{UDegree, "The U-degree value must be at least 1."};
    if (vDegree < 1) return SurfaceFault{VDegree, "The V-degree value must be at least 1."};
    if (!hasEnoughKnots(uKnots, uDegree))
        return SurfaceFault{UKnots,
                            "The number of knots in the U direction must be at least 2 * (U-degree + 1)."};
    if (!hasEnoughKnots(vKnots, vDegree))
        return SurfaceFault{VKnots,
                            "The number of knots in the V direction must be at least 2 * (V-degree + 1)."};
    if (const AString fault = findKnotFault(uKnots, uDegree, 0); !fault.isEmpty())
        return SurfaceFault{UKnots, fault};
    if (const AString fault = findKnotFault(vKnots, vDegree, 0); !fault.isEmpty())
        return SurfaceFault{VKnots, fault};

    if (!findKnotFault(uKnots, uDegree, twiceContinuous).isEmpty())
        dbgWarn("Nurbs surface is not formally C2-continuous in the u coordinate.", DbgWarnSeverity::Info);
    if (!findKnotFault(vKnots, vDegree, twiceContinuous).isEmpty())
        dbgWarn("Nurbs surface is not formally C2-continuous in the v coordinate.", DbgWarnSeverity::Info);

    if (controlPoints.size() != numControlPointsFor(uKnots, uDegree) * numControlPointsFor(vKnots, vDegree))
        return SurfaceFault{ControlPoints, "The number of control points must equal (number of U-knots - "
                                           "U-degree - 1) * (number of V-knots - V-degree - 1)."};
    if (!weights.empty() && (weights.size() != controlPoints.size() || !allFinite(weights)))
        return SurfaceFault{Weights, "The number of weights must be the same as the number of control points "
                                     "and all weights must be positive or all zero."};
    return std::nullopt;
}

void requireWeightsName(const FunctionId& id, const AString& weightsName) {
    if (isAnyNull(weightsName))
        throw InternalException(id, "pWeights_name is null even though pWeights is valid.");
}

} // namespace

bool NURBSValidation::areKnotsValidForNurbSpline(const Arr<double>& knots, int degree, int continuity,
                                                 bool warn, AString* exceptionStr) {
    CHECK_POINTER(exceptionStr);
    return areKnotsValidForNurbSpline_(knots, degree, continuity, warn, exceptionStr);
}

bool NURBSValidation::areKnotsValidForNurbSpline_(const Arr<double>& knots, int degree, int continuity,
                                                  bool warn, AString* exceptionStr) {
    if (!exceptionStr) return warnAndReturn(false, "Invalid pExceptionStr");
    *exceptionStr = findKnotFault(knots, degree, continuity);
    if (warn && !exceptionStr->isEmpty()) dbgWarn(*exceptionStr);
    return exceptionStr->isEmpty();
}

bool NURBSValidation::areKnotsValidForC2ContinuousNurbSpline(const Arr<XYZ>& controlPoints,
                                                             const Arr<double>& knots, int degree) {
    return controlPoints.size() == numControlPointsFor(knots, degree) &&
           findKnotFault(knots, degree, twiceContinuous).isEmpty();
}

bool NURBSValidation::areWeightsValidForNurbSpline(const Arr<XYZ>& controlPoints,
                                                   const Arr<double>& weights) {
    return areWeightsValidForNurbSpline(controlPoints, weights, /*rational=*/true);
}

bool NURBSValidation::areWeightsValidForNurbSpline(const Arr<XYZ>& controlPoints, const Arr<double>& weights,
                                                   bool rational) {
    if (weights.empty()) return !rational;
    if (weights.size() != controlPoints.size() || !allFinite(weights) ||
        (rational && weights[0] <= weightTolerance))
        return false;
    return std::ranges::all_of(weights, [&](double weight) {
        return weight >= -weightTolerance && (rational || almostEqual(weights[0], weight));
    });
}

bool NURBSValidation::validateNurbsSurfaceData(int uDegree, int vDegree, const Arr<double>& uKnots,
                                               const Arr<double>& vKnots, const Arr<XYZ>& controlPoints,
                                               const Arr<double>& weights) {
    return !findSurfaceFault(uDegree, vDegree, uKnots, vKnots, controlPoints, weights);
}

void NURBSValidation::validate_isValidNurbsCurveData_(const FunctionId& id, const Arr<XYZ>& controlPoints,
                                                      const AString& controlPointsName,
                                                      const Arr<double>& weights,
                                                      const AString& weightsName) {
    if (!areControlPointsValidForNurbSpline(controlPoints))
        throw ArgumentException(id, controlPointsName, "The number of control points must be at least 2.");
    if (!areWeightsValidForNurbSpline(controlPoints, weights))
        throw ArgumentException(id, weightsName,
                                "The number of weights must be the same as the number of control points and "
                                "all weights must be positive.");
}

void NURBSValidation::validate_isValidNurbsCurveData_(const FunctionId& id, int degree,
                                                      const AString& degreeName, const Arr<double>& knots,
                                                      const AString& knotsName, const Arr<XYZ>& controlPoints,
                                                      const AString& controlPointsName) {
    if (!isDegreeValidForNurbSpline(degree))
        throw ArgumentException(id, degreeName, "The degree must be at least 1.");
    if (!areControlPointsValidForNurbSpline(controlPoints, degree))
        throw ArgumentException(id, controlPointsName,
                                "The number of control points must be greater than degree.");
    if (controlPoints.size() != numControlPointsFor(knots, degree))
        throw ArgumentException(
            id, knotsName,
            "The number of knots must equal the sum of number of control points, degree and 1.");
    if (const AString fault = findKnotFault(knots, degree, twiceContinuous); !fault.isEmpty())
        throw ArgumentException(id, knotsName, fault);
}

void NURBSValidation::validate_isValidNurbsCurveData_(const FunctionId& id, int degree,
                                                      const AString& degreeName, const Arr<double>& knots,
                                                      const AString& knotsName, const Arr<XYZ>& controlPoints,
                                                      const AString& controlPointsName,
                                                      const Arr<double>& weights,
                                                      const AString& weightsName) {
    requireWeightsName(id, weightsName);
    validate_isValidNurbsCurveData_(id, degree, degreeName, knots, knotsName, controlPoints,
                                    controlPointsName);
    validate_isValidNurbsCurveData_(id, controlPoints, controlPointsName, weights, weightsName);
}

void NURBSValidation::validate_isValidNurbsSurfaceData_(
    const FunctionId& id, int uDegree, const AString& uDegreeName, int vDegree, const AString& vDegreeName,
    const Arr<double>& uKnots, const AString& uKnotsName, const Arr<double>& vKnots,
    const AString& vKnotsName, const Arr<XYZ>& controlPoints, const AString& controlPointsName,
    const Arr<double>& weights, const AString& weightsName) {
    const auto fault = findSurfaceFault(uDegree, vDegree, uKnots, vKnots, controlPoints, weights);
    if (!fault) return;
    if (fault->argument == SurfaceArgument::Weights) requireWeightsName(id, weightsName);
    const AString* const names[] = {&uDegreeName, &vDegreeName,       &uKnotsName,
                                    &vKnotsName,  &controlPointsName, &weightsName};
    throw ArgumentException(id, *names[int(fault->argument)], fault->message);
}

double vecLengthSqr(const double vector[3]) { return vecDot(vector, vector); }

bool vecsAreDependent(double aa, double ab, double bb) {
    return aa < dependenceTolerance || bb < dependenceTolerance || aa * bb - ab * ab < dependenceTolerance;
}
