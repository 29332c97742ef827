// A projective transform: the 4 x 4 matrix P maps (x, y, z, 1) to (X, Y, Z, W), which stands for the point
// (X, Y, Z) / W. The conventions are those of Trf; an output may be an input.
#pragma once

#include "Bedrock/Geometry/Transforms/Trf.h"

#include <array>

using ProjPt = std::array<double, 4>; // X, Y, Z, W

class Trf4 {
public:
    BEDROCK_PERSISTENT_VALUE(Trf4)

    // The default is zero.
    constexpr Trf4() = default;
    explicit constexpr Trf4(TrfType kind) {
        if (kind != ZeroTrf && kind != IdentityTrf) reportUnknownTrfType();
        for (int i = 0; i < 4; ++i) m_4x4[5 * i] = kind == IdentityTrf;
    }
    explicit Trf4(const Trf& affine);
    explicit Trf4(const Trf* affine) : Trf4(*affine) {}
    explicit Trf4(const Trf4* other) : Trf4(*other) {}
    void assign(const Trf4& other) { *this = other; }
    void assign(const Trf& affine) { *this = Trf4(affine); }
    Trf4* identity() { return &(*this = Trf4(IdentityTrf)); }
    Trf4* null() { return &(*this = Trf4()); }

    // Sixteen numbers, row after row.
    const double* getMatrix() const { return m_4x4; }
    void getMatrix(double* out) const;
    void setMatrix(const double* in);
    double operator()(int row, int column) const { return m_4x4[4 * row + column]; }
    double& operator()(int row, int column) { return m_4x4[4 * row + column]; }

    // out = a b, which applies `b` first. Returns `out`.
    static Trf4* concatTrf(const Trf4* a, const Trf4* b, Trf4* out);
    static Trf4* concatTrf(const Trf4* a, const Trf* b, Trf4* out);
    static Trf4* concatTrf(const Trf* a, const Trf4* b, Trf4* out);
    // Scales about the origin after, and before, this transform.
    Trf4* scaleLeft(double factor);
    Trf4* scaleRight(double factor);

    // Returns whether the last row differs from (0, 0, 0, 1) at all.
    static bool isPerspective(const Trf4& trf);

    // A point at infinity (|W| <= 1e-9) comes out undivided.
    double* transformPoint(const double* in, double* out) const;
    // Ignores the last row, and warns if the transform is perspective.
    double* transformVector(const double* in, double* out) const;
    void transformIntoProjectivePoint(const double* in, ProjPt& out) const;
    // `vOut` receives the derivative of the image of `p` along `v`. At infinity it is zero and the result
    // Failure.
    Err transformPointAndAttachedVector(const double* p, const double* v, double* pOut, double* vOut) const;

private:
    ProjPt internalTrfVec(const double* in) const;

    double m_4x4[16] = {};
};

// The projection of an eye that looks along -z: (x, y, z) maps to (-f x / z, -f y / z, -f - f^2 / z). Both
// warn and use 1 if the focal length f is below 1e-9.
void generatePerspectiveMatrix(double focalLength, Trf4& out);
void generatePerspectiveMatrixInverse(double focalLength, Trf4& out);

// Finds the largest magnification at a point. Returns Failure, and gives 1, unless its square lies between
// 1e-9 and 1e9.
Err computeMaxScaleAtPoint(const double* point, const Trf4& trf, double* maxScale);
