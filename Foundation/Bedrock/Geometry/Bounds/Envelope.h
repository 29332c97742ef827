// An axis-aligned box in a plane that is unset until it receives its first point. It counts as unset while a
// maximum lies below its minimum. An operation that fails warns and leaves it unchanged.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Geometry/Vectors/UV.h"
#include "Bedrock/Geometry/Vectors/Vec2dUtil.h"

class ADumpContext;

class Envelope {
public:
    BEDROCK_PERSISTENT_VALUE(Envelope)

    constexpr Envelope() = default;
    // Corners are taken as given: the minimum, then the maximum.
    constexpr Envelope(const double* min, const double* max)
        : m_corners{{min[0], min[1]}, {max[0], max[1]}} {}
    explicit constexpr Envelope(const double corners[2][2]) : Envelope(corners[0], corners[1]) {}
    void set(const Envelope& other) { *this = other; }
    void set(const double corners[2][2]) { *this = Envelope(corners); }
    void set(const double* min, const double* max) { *this = {min, max}; }
    // The caller owns the result.
    [[nodiscard]] Envelope* copy() const { return new Envelope(*this); }

    void unset() { *this = {}; }
    static void unsetCorners(double corners[2][2]);
    bool isSet() const { return m_corners[1][0] >= m_corners[0][0] && m_corners[1][1] >= m_corners[0][1]; }
    // Returns whether the width or the height is almost zero.
    bool isAlmostZero() const;

    // 0 is the minimum corner, 1 the maximum; another index is a fatal diagnostic. Warns if the envelope is
    // unset.
    const UV::Array& operator[](int index) const;
    UV getMinCoordCorner() const { return UV(m_corners[0]); }
    UV getMaxCoordCorner() const { return UV(m_corners[1]); }
    // The corners 0 to 3 run counter-clockwise from the minimum.
    UV getCorner(int index) const;
    void getCorner(int index, double* out) const { getCorner(index).copyTo(out); }
    // Copies the corners in any case; returns Failure if the envelope is unset.
    Err getCorners(double out[2][2]) const;
    // Both return InvalidInput if the envelope is unset.
    Err getCenter(double* out) const;
    Err getDimensions(double* out) const;

    // Scales about the center by a factor of at least 1e-9: u if `direction` is 0, v if it is 1, else both.
    bool inflate(double factor, int direction);
    // Moves every side outwards. Fails if less than 1e-9 would remain.
    bool offset(double distance);
    bool translateBy(const UV& delta);

    // Returns whether the gap on each axis is at most `tolerance`. With `checkSet`, an unset envelope
    // intersects nothing and a negative tolerance is a fatal diagnostic.
    bool intersect(const Envelope* other, double tolerance, bool checkSet) const;
    bool intersectForFastRejects(const Envelope* other, double tolerance) const;
    // Returns whether the step from `p` to the box, clamped axis by axis, measures at most `tolerance`.
    bool pntInside(const double* p, double tolerance, Metric2d metric = nullptr) const;

    // These grow the envelope, and return whether it changed. Unset corners change nothing.
    bool updateEnvelopeForPnt(const double* p) { return updateEnvelopeForEnv(Envelope(p, p)); }
    bool updateEnvelopeForPnts(const Arr<double[2]>& points);
    bool updateEnvelopeForEnv(const Envelope& other);
    bool updateEnvelopeForEnv(const double corners[2][2]) { return updateEnvelopeForEnv(Envelope(corners)); }

    void dump(ADumpContext& dc) const;

private:
    double m_corners[2][2] = {{1, 1}, {0, 0}};
};
