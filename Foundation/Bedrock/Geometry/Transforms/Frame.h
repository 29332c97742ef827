// A coordinate system in model space: an origin and three axes. Nothing forces the axes to be unit,
// orthogonal or right-handed.
//
//     const Frame wall(XYZ(10, 0, 0), XYZ::basisY(), -XYZ::basisX(), XYZ::basisZ());
//     Trf toModel;
//     wall.getTransformFromCanonical(toModel); // maps the wall's coordinates to the model's
//
// Operations that take a plain array or one XYZ pointer throw ArgumentNullException for null, unless they
// skip it.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

class ADumpContext;
class Trf;

class Frame {
public:
    using Vector = double[3];
    using Basis = double[3][3]; // one axis a row

    // The default is the canonical frame.
    constexpr Frame() = default;
    Frame(const XYZ& origin, const XYZ& x, const XYZ& y, const XYZ& z) { set(origin, x, y, z); }
    Frame(const double origin[], const double vec1[], const double vec2[], const double vec3[]);
    Owner<Frame> copy() const { return makeOwner<Frame>(*this); }

    Vector& origin() { return m_origin; }
    const Vector& origin() const { return m_origin; }
    Basis& basis() { return m_basis; }
    const Basis& basis() const { return m_basis; }
    Vector& vecX() { return m_basis[0]; }
    const Vector& vecX() const { return m_basis[0]; }
    Vector& vecY() { return m_basis[1]; }
    const Vector& vecY() const { return m_basis[1]; }
    Vector& vecZ() { return m_basis[2]; }
    const Vector& vecZ() const { return m_basis[2]; }
    // An index outside 0 to 2 warns and returns the X axis.
    Vector& operator[](int axis) { return m_basis[checkedAxis(axis)]; }
    const Vector& operator[](int axis) const { return m_basis[checkedAxis(axis)]; }

    XYZ getOrigin() const { return XYZ(m_origin); }
    XYZ getBasisX() const { return XYZ(m_basis[0]); }
    XYZ getBasisY() const { return XYZ(m_basis[1]); }
    XYZ getBasisZ() const { return XYZ(m_basis[2]); }
    void getOrigin(XYZ* origin) const;
    // These three skip null outputs.
    void getOrigin(double* origin) const { getOrigin().copyTo(origin); }
    void getVecs(double* x, double* y, double* z) const;
    void getVecs(XYZ* x, XYZ* y, XYZ* z) const;

    void setOrigin(const XYZ& origin) { origin.copyTo(m_origin); }
    void setOrigin(const double origin[]);
    void setBasisX(const XYZ& axis) { axis.copyTo(m_basis[0]); }
    void setBasisY(const XYZ& axis) { axis.copyTo(m_basis[1]); }
    void setBasisZ(const XYZ& axis) { axis.copyTo(m_basis[2]); }
    // Both skip null axes, and always succeed.
    Err setVecs(const double* x, const double* y, const double* z);
    Err set(const double* origin, const double* x, const double* y, const double* z);

    // Allows 1e-9 in each dot product, whatever the lengths.
    bool isOrthogonal() const;
    bool isOrthonormal() const { return ::isOrthonormal(vecX(), vecY(), vecZ()); }
    bool isRightHanded() const { return ::isRightHanded(vecX(), vecY(), vecZ()); }
    // Returns whether the frame is orthonormal and its origin lies within the extent of a model.
    static bool canDefineOstinGeometry(const Frame& frame);

    // The transform that takes the canonical frame onto this one, and its inverse. The second returns
    // Failure, and leaves `out` unchanged, if the axes are dependent.
    Err getTransformFromCanonical(Trf& out) const;
    Err getTransformToCanonical(Trf& out) const;
    Err transform(const Trf& trf);

    void dump(ADumpContext& dc) const;

    // The names under which other libraries of the application call some of the above.
    void constructor_() { *this = {}; }
    void assign_(const Frame& other) { *this = other; }
    Vector& origin_() { return origin(); }
    const Vector& origin_() const { return origin(); }
    Basis& basis_() { return basis(); }
    const Basis& basis_() const { return basis(); }
    Vector& subscript_(int axis) { return (*this)[axis]; }
    const Vector& subscript_(int axis) const { return (*this)[axis]; }
    bool isOrthonormal_() const { return isOrthonormal(); }
    bool isRightHanded_() const { return isRightHanded(); }

private:
    static int checkedAxis(int axis);

    double m_origin[3] = {};
    double m_basis[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
};

// Finds the transforms that take `from` onto `to` and onto `toSecond`. One output may be null; `toSecond` is
// needed only for `out2`. Returns Failure, and leaves the outputs unchanged, if the axes of `from` are
// dependent.
Err computeTrfFromFrames(const Frame& from, const Frame& to, const Frame* toSecond, Trf* out1, Trf* out2);
