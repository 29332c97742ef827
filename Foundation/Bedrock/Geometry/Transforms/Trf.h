// An affine transform of space: a point p maps to M p + o, a direction v to M v.
//
//     Trf turn;
//     turn.setToRotation(XYZ::basisZ(), Pi / 2);
//     const Trf shift(XYZ::basisX(), XYZ::basisY(), XYZ::basisZ(), XYZ(1, 0, 0));
//     Trf both;
//     Trf::concatTrf(&shift, &turn, &both); // turns first
//     XYZ p(1, 0, 0);
//     both.transformPoint(p, p);            // (1, 1, 0)
//
// Vectors are columns, so column c of M is the image of axis c. Angles are radians and follow the right-hand
// rule. An output may be one of the inputs. An operation that fails leaves the transform unchanged, unless
// its comment says otherwise. The debug mode "CheckForNonConformalTransforms" reports operations that distort
// angles.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

class ADumpContext;

enum TrfType : int { ZeroTrf, IdentityTrf };

// The fatal diagnostic for a value that is no TrfType.
void reportUnknownTrfType();

class Trf {
public:
    BEDROCK_PERSISTENT_VALUE(Trf)

    using Matrix3x3 = double[3][3]; // [row][column]

    // The default is the ZERO transform.
    constexpr Trf() = default;
    explicit constexpr Trf(TrfType kind) {
        if (kind != ZeroTrf && kind != IdentityTrf) reportUnknownTrfType();
        for (int i = 0; i < 3; ++i) m_3x3[i][i] = kind == IdentityTrf;
    }
    // From the images of the axes and of the origin; a null origin is zero.
    Trf(const double* x, const double* y, const double* z, const double* origin);
    Trf(const Trf& other);
    explicit Trf(const Trf* other);
    Trf& operator=(const Trf& other);
    Owner<Trf> copy() const;

    void assign(const Trf& other);
    void assignLinearPart(const Trf& other); // and sets the origin to zero
    Trf* identity();
    Trf* setToZero();

    // Both skip null arguments.
    void getVectors(double* x, double* y, double* z, double* origin) const;
    Trf* setVectors(const double* x, const double* y, const double* z, const double* origin);
    XYZ getAxis(int column) const { return {m_3x3[0][column], m_3x3[1][column], m_3x3[2][column]}; }
    void setAxis(int column, const double* image) {
        for (int row = 0; row < 3; ++row) m_3x3[row][column] = image[row];
    }
    const double* getOrigin() const { return m_or; }
    void setOrigin(const double* origin) { XYZ(origin).copyTo(m_or); }
    const Matrix3x3& linearPart() const { return m_3x3; }
    Matrix3x3& linearPart() { return m_3x3; }

    // These return `out`. The float forms compute in double precision.
    double* transformPoint(const double* in, double* out) const { return apply</*isPoint=*/true>(in, out); }
    float* transformPoint(const float* in, float* out) const { return apply</*isPoint=*/true>(in, out); }
    double* transformVector(const double* in, double* out) const { return apply</*isPoint=*/false>(in, out); }
    float* transformVector(const float* in, float* out) const { return apply</*isPoint=*/false>(in, out); }

    // out = a b, which applies `b` first. Returns `out`; the last two return null for a null argument.
    static Trf* concatTrf(const Trf* a, const Trf* b, Trf* out);
    static Trf* concatLinearParts(const Trf& a, const Trf& b, Trf* out);
    static Trf* addTrf(const Trf& a, const Trf& b, Trf* out); // element by element
    // Scales about the origin after, and before, this transform.
    Trf* scaleLeft(double factor);
    Trf* scaleRight(double factor);

    // `err` receives Degenerate for a singular transform, and Failure for NaN or infinity.
    Trf& invert(Err* err = nullptr);

    double det() const;
    // Returns whether M is a scaled orthogonal matrix, within a relative 1e-9. The zero transform is, with
    // scale 0. The outputs are set either way; the scale is the cube root of |det|, and exactly 1 if that is
    // nearly 1.
    bool isConformal(bool* isMirror = nullptr, double* scale = nullptr) const;
    bool isRigidBodyTransformation(bool allowMirror) const;
    // These three allow a difference of `eps` in each number.
    bool isIdentity(double eps) const;
    bool isTranslation(double eps) const;
    bool isNull(double eps) const;
    bool isFinite() const;
    // Compares each number with almostEqual.
    bool isEqual(const Trf& other) const;
    bool operator==(const Trf& other) const { return isEqual(other); }

    // Builders.

    // A zero axis returns InvalidInput from the first, Failure from the second.
    Err setToRotation(const double* axis, double angle);
    Err setToRotationAtPoint(const double* point, const double* axis, double angle);
    void setMirrorTrf(const double* point, const double* unitNormal);
    // The least rotation and the uniform scale that take `v1` to `v2`, moved so that `p1` goes to `p2`; the
    // points may both be null. Returns Degenerate for opposite vectors, InvalidInput for a zero vector.
    Err setToMinimalTransform(const double* v1, const double* v2, const double* p1, const double* p2);
    // Takes the axes in the rows of `from`, at `fromPoint`, onto those of `to` at `toPoint`; a null point is
    // zero. Changes nothing if the axes of `from` are dependent. Returns this.
    Trf* findTrf(const double (*from)[3], const double* fromPoint, const double (*to)[3],
                 const double* toPoint);
    // The rigid motion that takes a plane's point, normal and in-plane direction to another's. Returns this,
    // or null if a direction is zero or parallel to its normal.
    Trf* findPlaneMappingTrf(const double* p1, const double* normal1, const double* dir1, const double* p2,
                             const double* normal2, const double* dir2);
    // The same, but returns null also unless the lengths and the angle agree. The directions may both be
    // null.
    Trf* findRigidBodyTrf(const double* p1, const double* normal1, const double* dir1, const double* p2,
                          const double* normal2, const double* dir2);

    // Decompositions.

    // Orthogonalizes the axes in the order x, y, z and keeps |det| and the origin. After a failure
    // (Degenerate for dependent axes) `out` is the identity, unless it is this.
    Err conformalize(Trf* out, double* scale = nullptr) const;
    // Removes the scale, and a mirror by negating an axis: 2 is y, 3 is z, any other value x. After a failure
    // (NotConformal, or Failure for scale 0) `out` is a copy of `in`.
    static Err convertConformalToRigidBodyTrf(const Trf& in, Trf* out, int axisToFlip);
    // Finds a unit axis, in either sense, and the angle about it in [0, TwoPi); the origin is ignored. A
    // translation and every failure give the z axis and 0. Returns InvalidInput unless M is a rotation.
    Err extractRotationAxisAndAngle(double (*axis)[3], double* angle) const;

private:
    template <bool isPoint, class T> T* apply(const T* in, T* out) const {
        const double x = in[0], y = in[1], z = in[2];
        const auto row = [&](int r) {
            const double first = isPoint ? m_or[r] + m_3x3[r][0] * x : m_3x3[r][0] * x;
            return T(first + m_3x3[r][1] * y + m_3x3[r][2] * z);
        };
        const T outX = row(0), outY = row(1), outZ = row(2);
        out[0] = outX;
        out[1] = outY;
        out[2] = outZ;
        return out;
    }
    // These two escape the debug mode, so that an operation reports only its result.
    void copyNumbers(const Trf& other);
    void setToProduct(const Trf& a, const Trf& b);
    Err findInverse(Trf& inverse) const;

    double m_3x3[3][3] = {};
    double m_or[3] = {};
};

// Euler angles (a0, a1, a2) stand for the TRANSPOSE of rotZ(a0) rotY(a1) rotX(a2): (a, 0, 0) turns by -a
// about z. The origin is zero, or ignored. Both always succeed.
Err composeTrfFromEulerAngles(const double* angles, Trf& out);
Err decomposeTrfToEulerAngles(const Trf& trf, double* angles);

// Prints one line with Euler angles in degrees; else one line with the axes if `compact`; else all that is
// known.
void dumpTrf(ADumpContext& dc, const Trf& trf, bool compact, bool asAngles);
