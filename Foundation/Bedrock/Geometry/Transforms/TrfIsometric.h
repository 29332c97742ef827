// A rigid motion, possibly mirrored, in six numbers: the compact stored form of such a Trf.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

class Trf;

class TrfIsometric {
public:
    BEDROCK_PERSISTENT_VALUE(TrfIsometric)

    // The default is the identity.
    constexpr TrfIsometric() = default;
    void setToIdentity() { *this = {}; }
    void assign(const TrfIsometric& other) { *this = other; }

    XYZ getOrigin() const { return m_origin; }
    int det() const { return m_rotAngle > 0 ? 1 : -1; }

    // Returns Degenerate for a singular transform and InvalidInput for any other that is no isometry, and
    // changes nothing then.
    Err assignFromTrf(const Trf& trf);
    // Warns and leaves `out` unchanged if the numbers are not finite.
    void convertToTrf(Trf* out) const;

private:
    XYZ m_origin;
    double m_axisTheta = 0;    // azimuth of the axis, from +x towards +y
    double m_axisPhi = Pi / 2; // angle between the axis and +z
    // The angle of rotation plus TwoPi. Negative for a mirror, which is that rotation with its x column
    // negated.
    double m_rotAngle = TwoPi;
};
