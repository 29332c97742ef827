// An affine map of the parameter plane of a surface, with the conventions of Trf. An output may be an input.
#pragma once

#include "Bedrock/Geometry/Vectors/UV.h"

class TrfParam;

enum TrfUVType : int { ZeroTrfUV, IdentityTrfUV };

class TrfUV {
public:
    // The default is the zero transform.
    constexpr TrfUV() = default;
    explicit TrfUV(TrfUVType kind);
    // From the images of the axes and of the origin; a null origin is zero.
    TrfUV(const UV& x, const UV& y, const UV* origin)
        : m_linear{{x[0], y[0]}, {x[1], y[1]}}, m_origin(origin ? *origin : UV()) {}
    explicit TrfUV(const TrfUV* other); // null warns and gives zero
    void assign(const TrfUV& other) { *this = other; }

    TrfUV* setVectors(const UV& x, const UV& y, const UV* origin) { return &(*this = {x, y, origin}); }
    void getVectors(UV* x, UV* y, UV* origin) const; // skips null arguments
    TrfUV* identity() { return setVectors(UV::basisU(), UV::basisV(), nullptr); }
    // Maps each coordinate by its own transform, and then exchanges the two if `swap`. Returns InvalidInput,
    // and changes nothing, if either isSingular().
    Err setFromTrfParams(const TrfParam& u, const TrfParam& v, bool swap);

    // out = a b, which applies `b` first. Returns `out`.
    static TrfUV& concatTrfUV(const TrfUV& a, const TrfUV& b, TrfUV& out);
    // Returns Degenerate, and changes nothing, if |determinant| <= 1e-9; Failure for NaN or infinity.
    Err invert();

    double determinant() const { return m_linear[1][1] * m_linear[0][0] - m_linear[1][0] * m_linear[0][1]; }
    // As for Trf, except that the zero transform is not conformal.
    bool isConformal(bool* isMirror = nullptr, double* scale = nullptr) const;
    bool isIdentity(double eps) const;
    bool isTranslation(double eps) const;

    // A null argument gives InvalidInput from the array forms, Failure from the third form, null from the
    // fourth.
    Err transformPoint(const double* in, double* out) const;
    Err transformPoint(const float* in, float* out) const;
    Err transformPoint(const UV& in, double* out) const;
    UV* transformPoint(const UV& in, UV* out) const;
    Err transformVector(const double* in, double* out) const;
    Err transformVector(const float* in, float* out) const;
    Err transformVector(const UV& in, double* out) const;
    UV* transformVector(const UV& in, UV* out) const;

private:
    UV applyLinear(const UV& v) const;
    template <class T> Err mapPoint(const T* in, T* out) const;
    template <class T> Err mapVector(const T* in, T* out) const;

    double m_linear[2][2] = {}; // [row][column]
    UV m_origin;
};
