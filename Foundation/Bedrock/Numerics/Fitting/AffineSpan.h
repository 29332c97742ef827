// The smallest point, line, plane or space that holds a set of points within a distance tolerance.
//
//     #include "Bedrock/Numerics/Fitting/PointView.h"
//
//     AffineSpan span;
//     if (!failed(findAffineSpanOfPoints(PointView(corners), 1e-6, &span, nullptr)) && span.dimension() == 2)
//         normal = XYZ(span[2]);
//
// The basis is orthonormal and right-handed, one vector a row. Its first dimension() rows are the directions
// of the span, and the others are normal to it. Invalid input (a missing argument, a negative tolerance, NaN
// or infinity) warns and returns InvalidInput.
#pragma once

#include "Bedrock/Core/Containers/VecAccessor.h"
#include "Bedrock/Geometry/Transforms/Frame.h"

class AffineSpan {
public:
    static constexpr int Empty = -1;

    AffineSpan() : m_frame(XYZ(), XYZ(), XYZ(), XYZ()) {}

    int dimension() const { return m_dimension; } // Empty, or 0 to 3
    int& dimension() { return m_dimension; }
    bool isEmpty() const { return m_dimension == Empty; }
    const Frame& frame() const { return m_frame; }
    Frame& frame() { return m_frame; }
    const Frame::Vector& origin() const { return m_frame.origin(); }
    Frame::Vector& origin() { return m_frame.origin(); }
    const Frame::Basis& basis() const { return m_frame.basis(); }
    Frame::Basis& basis() { return m_frame.basis(); }
    // An index outside 0 to 2 warns and returns a scratch vector.
    Frame::Vector& operator[](int row);
    const Frame::Vector& operator[](int row) const { return const_cast<AffineSpan&>(*this)[row]; }

    void clear() { m_dimension = Empty; }
    // A null origin or basis keeps the present one. A basis that is not orthonormal and right-handed empties
    // the span.
    Err set(int dimension, const double origin[3], const double basis[3][3]);

    // Each adds a dimension if the argument leaves the span by more than `tolerance`. The first point becomes
    // the origin. A direction cannot be added to an empty span; a negative tolerance empties it.
    Err addPointToSpan(double tolerance, const double point[3]);
    Err addVectorToBasis(double tolerance, const double vector[3]);

    // Within a tenth of a degree. One output may be null.
    Err isVecOrthogonalOrTangentToSpan(const double vector[3], bool* orthogonal, bool* tangent) const;

private:
    int m_dimension = Empty;
    Frame m_frame;
};

// Adds `vector` to the `n` orthonormal rows of `basis` and completes the basis, unless it leaves their span
// by at most `tolerance`. `newDimension`, if given, receives n or n + 1, and -1 for invalid input.
Err addVectorToBasis(double tolerance, const double vector[3], int n, double basis[3][3], int* newDimension);
// Extends the `n` orthonormal rows of `in` to a right-handed basis. `out` may be `in`.
Err completeBasis(int n, const double in[3][3], double out[3][3]);

// The span of both, with the origin of the first that is not empty. The output may be an input. One may be
// empty.
Err combineAffineSpans(double tolerance, const AffineSpan& a, const AffineSpan& b, AffineSpan* out);
Err combineAffineSpans(double tolerance, int dimA, const double originA[3], const double basisA[3][3],
                       int dimB, const double originB[3], const double basisB[3][3], int* dimOut,
                       double originOut[3], double basisOut[3][3]);

// Fits a span through the centroid. A direction counts if the root-mean-square spread along it exceeds
// `tolerance`, so single points may lie farther off: `maxDistance` receives the largest distance. Outputs
// other than `span` may be null. After a failure all are zero, which makes the span a point.
Err findAffineSpanOfPoints(const ConstVecAccessor<double[3]>& points, double tolerance, AffineSpan* span,
                           double* maxDistance);
Err findAffineSpanOfPoints(const ConstVecAccessor<double[3]>& points, double tolerance, int* dimension,
                           double origin[3], double basis[3][3], double* maxDistance);

// One output may be null; `projection` may be `point`. The projection on an empty span is (0, 0, 0).
Err projectPointToAffineSpan(const double point[3], const AffineSpan& span, double projection[3],
                             double* distance);
