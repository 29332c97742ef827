// A rotation as four numbers (w, x, y, z): by the angle t about the unit axis u, (cos(t / 2), u sin(t / 2)).
// q and -q are the same rotation. Matrices are those of Trf: [row][column], acting on column vectors.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

class ADumpContext;
class Trf;

// Returns Failure, and gives zero, unless the matrix is a rotation. `w` may come out negative.
Err convertMatrix3x3ToQuaternion(const double (*m)[3], double* q);
// Gives the rotation scaled by the squared norm. With `checkUnit`, returns InvalidInput and leaves `m` alone
// unless that is within 1e-9 of 1.
Err convertQuaternionToMatrix3x3(const double* q, double (*m)[3], bool checkUnit);

class Quaternion {
public:
    BEDROCK_PERSISTENT_VALUE(Quaternion)

    // The default is zero.
    constexpr Quaternion() = default;
    constexpr Quaternion(double q0, double q1, double q2, double q3) : m_q{q0, q1, q2, q3} {}
    // These warn and give zero for a zero axis, or for a matrix that is no rotation.
    Quaternion(double angle, const XYZ& axis);
    explicit Quaternion(const Trf& trf);
    Quaternion(const XYZ& x, const XYZ& y, const XYZ& z); // the columns
    explicit Quaternion(const double (*m)[3]);

    static constexpr Quaternion identity() { return {1, 0, 0, 0}; }
    static constexpr Quaternion zero() { return {}; }

    double getQ0() const { return m_q[0]; }
    double getQ1() const { return m_q[1]; }
    double getQ2() const { return m_q[2]; }
    double getQ3() const { return m_q[3]; }

    Quaternion operator-() const { return {-m_q[0], -m_q[1], -m_q[2], -m_q[3]}; }
    Quaternion& operator*=(double factor);
    Quaternion& operator+=(const Quaternion& other);
    Quaternion& operator-=(const Quaternion& other) { return *this += -other; }
    double dot(const Quaternion& other) const;

    double getScale() const { return dot(*this); } // the squared norm
    double getNorm() const { return safeSqrt(getScale()); }
    // Warns and returns zero if the norm is below 1e-9.
    Quaternion getInverse() const;

    // See convertQuaternionToMatrix3x3. The transform's origin becomes zero.
    Err getMatrix3x3(double (*m)[3], bool checkUnit) const {
        return convertQuaternionToMatrix3x3(m_q, m, checkUnit);
    }
    Err getTrf(Trf* out, bool checkUnit) const;
    // The columns of the matrix, without the check. Null arguments are skipped.
    void getVectors(double* x, double* y, double* z) const;
    XYZ getX() const { return column(0); }
    XYZ getY() const { return column(1); }
    XYZ getZ() const { return column(2); }

    bool isFinite() const;
    // Returns whether every component differs by less than 1e-9; q and -q differ.
    bool almostEqualTo(const Quaternion& other) const;
    bool isZero() const { return almostEqualTo(zero()); }
    bool isIdentity() const { return almostEqualTo(identity()); }
    bool representsIdentityTransformation() const { return isIdentity() || almostEqualTo(-identity()); }
    // Allows twice as much as `checkUnit`.
    bool isUnit() const { return std::fabs(1 - getScale()) < 2 * Tolerance::Relative; }

    void dump(ADumpContext& dc) const;

private:
    XYZ column(int index) const;

    double m_q[4] = {};
};
