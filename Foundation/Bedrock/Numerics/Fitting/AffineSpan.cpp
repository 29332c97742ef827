/*
 * Builds and combines points, lines, planes and whole space, each kept as an origin and an
 * orthonormal right-handed basis. A span grows one direction at a time: addVectorToBasis removes
 * what the present rows cover, and completeBasis fills the remaining rows. combineAffineSpans
 * repeats this for a second span. Fitting to points instead takes the centroid and axes from an
 * eigenvector computation, counts the axes with enough spread and may switch to axes through
 * extreme points.
 */
#include "Bedrock/Numerics/Fitting/AffineSpan.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"
#include "Bedrock/Numerics/Fitting/EigenFit.h"
#include "Bedrock/Numerics/Matrices/Matrix.h"

#include <cstring>

namespace {

using Points = ConstVecAccessor<double[3]>;
using Basis = Frame::Basis;

// memmove is needed because both arrays may be the same, as when a basis is completed in place.
void copyRows(int rows, const double from[3][3], double to[3][3]) {
    std::memmove(to, from, std::size_t(rows) * sizeof from[0]);
}

double volumeOf(const Basis& basis) { return vecVolume(basis[0], basis[1], basis[2]); }

// The coefficients come from vector itself, which is right only while the rows are orthonormal.
XYZ withoutRows(const XYZ& vector, int rows, const double basis[3][3]) {
    XYZ rest = vector;
    for (int i = 0; i < rows; ++i) rest -= vecDot(vector, basis[i]) * XYZ(basis[i]);
    return rest;
}

// Measures each offset along the rows after the span's own, which are normal to it. With dimension
// 3 no such row is left and the result is 0.
double computeMaxDistToSpan(const Points& points, int dimension, const XYZ& origin, const Basis& basis) {
    double largest = 0;
    for (int i = 0; i < points.size(); ++i) {
        const XYZ offset = XYZ(points[i]) - origin;
        double square = 0;
        for (int row = dimension; row < 3; ++row)
            square += vecDot(offset, basis[row]) * vecDot(offset, basis[row]);
        largest = std::max(largest, safeSqrt(square));
    }
    return largest;
}

// The vector from the lowest to the highest point along `direction`.
XYZ extentAlong(const Points& points, const XYZ& origin, const XYZ& direction) {
    double lowest = HugeCoordinate, highest = -HugeCoordinate;
    XYZ low, high;
    for (int i = 0; i < points.size(); ++i) {
        const double height = vecDot(XYZ(points[i]) - origin, direction);
        if (height < lowest) {
            lowest = height;
            low = XYZ(points[i]);
        }
        if (height > highest) {
            highest = height;
            high = XYZ(points[i]);
        }
    }
    return vecDot(high - low, direction) < 0 ? low - high : high - low;
}

// Builds axes from the points themselves. The extent along the first principal axis gives the
// first row; each later search runs along the next principal axis with the rows so far removed. It
// stops early once an extent is too short to add a direction.
void basisFromExtremePoints(const Points& points, const XYZ& origin, const Basis& principal, Basis& extreme) {
    XYZ direction(principal[0]);
    int found = 0;
    for (int i = 0; i < 3; ++i) {
        addVectorToBasis(Tolerance::Length, extentAlong(points, origin, direction), found, extreme, &found);
        if (found <= i || i == 2) return;
        int withNextAxis = 0;
        // This is a trial: the next axis is written to row found to get its part normal to the
        // rows so far, but found is not raised. The next round's extent overwrites that row.
        addVectorToBasis(Tolerance::Length, principal[i + 1], found, extreme, &withNextAxis);
        if (withNextAxis <= found) return;
        direction = XYZ(extreme[found]);
    }
}

// Principal axes are inaccurate where one spread is tiny beside the largest. Axes through extreme points may
// then hold the points better, or in fewer dimensions.
void refineSpan(const Points& points, double tolerance, const XYZ& origin, int& dimension, Basis& basis) {
    Basis alternative = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    basisFromExtremePoints(points, origin, basis, alternative);
    // Smaller dimensions are tried first, so points that fit a line are not given a plane. If no
    // candidate fits, dimension and basis stay as they were.
    for (int candidate = 1; candidate <= dimension; ++candidate) {
        const double newDistance = computeMaxDistToSpan(points, candidate, origin, alternative);
        const double oldDistance = computeMaxDistToSpan(points, candidate, origin, basis);
        if (oldDistance <= 1e-12) {
            // The axes are as good as can be; the further spread was only the rounding of an eigenvalue.
            if (oldDistance <= tolerance) dimension = candidate;
            return;
        }
        const bool isAlternativeBetter = newDistance <= tolerance && newDistance < oldDistance;
        if (!isAlternativeBetter && oldDistance > tolerance) continue;
        dimension = candidate;
        // If the axes hold the points already, the further spread was rounding, as large coordinates have it.
        if (!isAlternativeBetter) return;
        copyRows(3, alternative, basis); // both are right-handed
        return dbgWarn(
            "refineSpan is using the alternative affine span (this DBG_INFO is meant to be temporary).",
            DbgWarnSeverity::Info);
    }
}

} // namespace

Frame::Vector& AffineSpan::operator[](int row) {
    if (row >= 0 && row < 3) return basis()[row];
    dbgWarn("Invalid input for AffineSpan::operator[].");
    // Shared by all bad indices, so a value written to it is seen by the next such call.
    static constinit Frame::Vector scratch = {};
    return scratch;
}

Err AffineSpan::set(int dimension, const double origin[3], const double basis[3][3]) {
    // Clearing first leaves the span empty if the arguments are refused. It resets the dimension
    // alone, so an origin or basis kept by a null argument survives. It is skipped if either
    // argument is the span's own storage.
    if (origin != this->origin() && basis != this->basis()) clear();
    if (dimension < 0 || dimension > 3 || (origin && !XYZ(origin).isFinite()))
        return informAndReturn(Err::InvalidInput, "Invalid input for AffineSpan::set.");
    m_dimension = dimension;
    if (origin) m_frame.setOrigin(XYZ(origin));
    if (!basis || basis == this->basis()) return Err::Success;
    copyRows(3, basis, this->basis());
    // The check reads m_frame, so a bad basis has already replaced the old one; clear then marks
    // the span empty.
    if (m_frame.isOrthonormal() && m_frame.isRightHanded()) return Err::Success;
    clear();
    return informAndReturn(Err::InvalidInput,
                           "The basis for AffineSpan::set is not orthonormal and right-handed.");
}

Err AffineSpan::addPointToSpan(double tolerance, const double point[3]) {
    if (!point || !XYZ(point).isFinite()) return informAndReturn(Err::InvalidInput, "Null AffineSpan.");
    if (m_dimension == 3) return Err::Success;
    // The origin lies in the span, so the offset from it tells whether the point adds a direction.
    if (!isEmpty())
        return failed(addVectorToBasis(tolerance, XYZ(point) - XYZ(origin()))) ? Err::Failure : Err::Success;
    m_dimension = 0;
    m_frame.setOrigin(XYZ(point));
    return completeBasis(0, basis(), basis());
}

Err AffineSpan::addVectorToBasis(double tolerance, const double vector[3]) {
    if (!vector) return informAndReturn(Err::InvalidInput, "Null AffineSpan.");
    // The qualifier is needed, since the member of the same name hides the free function. An empty
    // span passes -1, which is refused there.
    return ::addVectorToBasis(tolerance, vector, m_dimension, basis(), &m_dimension);
}

Err AffineSpan::isVecOrthogonalOrTangentToSpan(const double vector[3], bool* orthogonal,
                                               bool* tangent) const {
    if (orthogonal) *orthogonal = false;
    if (tangent) *tangent = false;
    if (!vector || (!orthogonal && !tangent) || !XYZ(vector).isFinite())
        return warnAndReturn(Err::InvalidInput,
                             "Invalid input for AffineSpan::isVecTangentOrOrthogonalToSpan.");
    if (XYZ(vector).isZero())
        return warnAndReturn(Err::InvalidInput,
                             "Zero vector passed to AffineSpan::isVecTangentOrOrthogonalToSpan.");

    bool isOrthogonal = m_dimension == 0;
    bool isTangent = m_dimension != 0;
    if (m_dimension == 1) {
        isOrthogonal = vecsAreOrthogonal(vector, basis()[0]);
        isTangent = vecsAreParallel(vector, basis()[0]) != 0;
    } else if (m_dimension == 2) {
        // A plane is tested by its normal, which swaps the two tests: parallel to the normal means
        // orthogonal to the plane.
        isOrthogonal = vecsAreParallel(vector, basis()[2]) != 0;
        isTangent = vecsAreOrthogonal(vector, basis()[2]);
    }
    if (orthogonal) *orthogonal = isOrthogonal;
    if (tangent) *tangent = isTangent;
    return Err::Success;
}

Err addVectorToBasis(double tolerance, const double vector[3], int n, double basis[3][3], int* newDimension) {
    if (newDimension) *newDimension = AffineSpan::Empty;
    // The negated comparison also refuses a NaN tolerance.
    if (!(tolerance >= 0) || !vector || !XYZ(vector).isFinite() || n < 0 || n > 3 || !basis)
        return informAndReturn(Err::InvalidInput, "Invalid input for addVectorToBasis.");
    if (newDimension) *newDimension = n;
    if (n == 3) return Err::Success;

    XYZ added;
    double length = 0;
    // With the x axis as the one row, (3, 4, 0) leaves (0, 4, 0) of length 4, so (0, 1, 0) becomes
    // the second row. A remainder within tolerance is a success without a new dimension.
    if (failed(vecUnit(withoutRows(XYZ(vector), n, basis), added, &length)) || length <= tolerance)
        return Err::Success;
    // A short remainder of a long vector is mostly rounding error along the rows: project once more.
    added = withoutRows(added, n, basis);
    if (added.isZero()) return Err::Success;
    (added /= added.length()).copyTo(basis[n]);
    if (newDimension) *newDimension = n + 1;
    // With n = 2 the row just added is replaced by the cross product of the first two, so it may
    // change sign.
    return completeBasis(std::min(n + 1, 2), basis, basis); // the third row keeps the frame right-handed
}

Err completeBasis(int n, const double in[3][3], double out[3][3]) {
    if (n < 0 || n > 3 || !in || !out)
        return informAndReturn(Err::InvalidInput, "Invalid input for completeBasis.");
    copyRows(n, in, out);
    if (n == 0) copyRows(3, Frame().basis(), out);
    if (n == 1) getOrientedOrthoVecFrom(out[0], out[1]);
    // Three given rows are only copied, so a left-handed basis stays left-handed.
    if (n == 1 || n == 2) vecCross(out[0], out[1], out[2]);
    return Err::Success;
}

Err combineAffineSpans(double tolerance, const AffineSpan& a, const AffineSpan& b, AffineSpan* out) {
    if (!out) return informAndReturn(Err::InvalidInput, "Invalid input for combineAffineSpans.");
    if (out != &a && out != &b) out->clear();
    // Here a or b may share storage with out, which works because the outputs are written only
    // after all inputs are read.
    return combineAffineSpans(tolerance, a.dimension(), a.origin(), a.basis(), b.dimension(), b.origin(),
                              b.basis(), &out->dimension(), out->origin(), out->basis());
}

Err combineAffineSpans(double tolerance, int dimA, const double originA[3], const double basisA[3][3],
                       int dimB, const double originB[3], const double basisB[3][3], int* dimOut,
                       double originOut[3], double basisOut[3][3]) {
    const auto isDimension = [](int dimension) { return dimension >= AffineSpan::Empty && dimension <= 3; };
    if (!(tolerance >= 0) || !isDimension(dimA) || !isDimension(dimB) ||
        std::max(dimA, dimB) == AffineSpan::Empty || !originA || !basisA || !originB || !basisB || !dimOut ||
        !originOut || !basisOut)
        return informAndReturn(Err::InvalidInput, "Invalid input for combineAffineSpans.");

    const bool startsWithA = dimA != AffineSpan::Empty;
    int dimension = startsWithA ? dimA : dimB;
    const XYZ origin(startsWithA ? originA : originB);
    Basis basis;
    copyRows(3, startsWithA ? basisA : basisB, basis);
    if (startsWithA && dimB != AffineSpan::Empty) {
        // The offset between the origins counts as a direction too. Two parallel lines one unit
        // apart share their own direction, but the offset adds a second one, making a plane.
        Err err = addVectorToBasis(tolerance, XYZ(originB) - origin, dimension, basis, &dimension);
        for (int row = 0; row < dimB && !failed(err); ++row)
            err = addVectorToBasis(tolerance, basisB[row], dimension, basis, &dimension);
        if (failed(err)) return err;
        completeBasis(dimension, basis, basis);
    }
    *dimOut = dimension;
    origin.copyTo(originOut);
    copyRows(3, basis, basisOut);
    return Err::Success;
}

Err findAffineSpanOfPoints(const Points& points, double tolerance, AffineSpan* span, double* maxDistance) {
    if (maxDistance) *maxDistance = 0;
    if (!span) return informAndReturn(Err::InvalidInput, "Invalid input for findAffineSpanOfPoints.");
    return findAffineSpanOfPoints(points, tolerance, &span->dimension(), span->origin(), span->basis(),
                                  maxDistance);
}

Err findAffineSpanOfPoints(const Points& points, double tolerance, int* dimension, double origin[3],
                           double basis[3][3], double* maxDistance) {
    XYZ centroid;
    Basis axes = {};
    int spread = 0;
    const auto writeOutputs = [&] {
        if (dimension) *dimension = spread;
        centroid.copyTo(origin);
        if (basis) copyRows(3, axes, basis);
    };
    // Zeros go out first, so the failure returns below leave defined outputs.
    writeOutputs();
    if (maxDistance) *maxDistance = 0;
    if (!(tolerance >= 0) || points.size() < 1)
        return warnAndReturn(Err::InvalidInput, "Invalid input for findAffineSpanOfPoints.");

    Matrix vectors(3, 3);
    Arr<double> values(3);
    if (failed(computeEigenMatrixForLeastSquaresFit(points, EigenSortDescending, /*vectorsAsColumns=*/false,
                                                    centroid, &vectors, &values)))
        return Err::Failure;
    for (int row = 0; row < 3; ++row) XYZ(vectors[row]).copyTo(axes[row]);
    if (!(std::fabs(volumeOf(axes)) > Tolerance::Length))
        return warnAndReturn(Err::Failure, "Basis vectors are not independent!");
    // Flipping the third axis makes the basis right-handed without changing the line or plane
    // spanned by the rows before it.
    if (volumeOf(axes) < 0) (-XYZ(axes[2])).copyTo(axes[2]);

    // Eigenvalues come in descending order, so the first axis with too little spread ends the
    // count.
    while (spread < 3 && safeSqrt(approxDistSqToEigenPlane(values[spread], points.size())) > tolerance)
        ++spread;
    // Eigenvalues grow with the square of the distance, so 1e-4 stands for about a hundredth of
    // the largest spread. values[0] is not zero here, because the first axis passed the test
    // against tolerance.
    if (spread >= 2 && values[spread - 1] / values[0] < 1e-4)
        refineSpan(points, tolerance, centroid, spread, axes);
    writeOutputs();
    if (maxDistance) *maxDistance = computeMaxDistToSpan(points, spread, centroid, axes);
    return Err::Success;
}

Err projectPointToAffineSpan(const double point[3], const AffineSpan& span, double projection[3],
                             double* distance) {
    // Copied before projection is zeroed, because both may be the same array.
    const XYZ given = point ? XYZ(point) : XYZ();
    XYZ().copyTo(projection);
    if (distance) *distance = 0;
    if (!point || !given.isFinite() || (!projection && !distance))
        return informAndReturn(Err::InvalidInput, "Invalid input for projectPointToAffineSpan.");

    const XYZ origin(span.origin());
    // For an empty span no case below applies, so this stays (0, 0, 0) and the distance is
    // measured to there.
    XYZ foot;
    switch (span.dimension()) {
    case 0:
        foot = origin;
        break;
    case 1:
        foot = origin + vecDot(given - origin, span[0]) * XYZ(span[0]);
        break;
    case 2:
        // A plane needs one product with its normal rather than two within it. For the plane z =
        // 1, the point (2, 3, 5) drops by 4 to (2, 3, 1).
        foot = given - vecDot(given - origin, span[2]) * XYZ(span[2]);
        break;
    case 3:
        foot = given;
        break;
    }
    foot.copyTo(projection);
    if (distance) *distance = vecDist(given, foot);
    return Err::Success;
}
