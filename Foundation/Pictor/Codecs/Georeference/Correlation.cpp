/*
 * Copies, converts and checks the placement of an image. Copying and converting go through the
 * virtual setters, so a derived class that overrides them sees each change. `validCorrelation` is
 * the way from any property to a placement that is marked valid.
 */
#include "Pictor/Codecs/Georeference/Correlation.h"

#include <cmath>
#include <numbers>

namespace Pictor {

FormatCodecCorrelation::FormatCodecCorrelation()
    : ClonedProperty(PropertyId::Correlation, PropertyValue::Structured) {
    describe({}, {}, PropertyUsage::Choice);
}

void FormatCodecCorrelation::setCoordinateSystemName(const StringBuffer& name) {
    m_name = name;
    m_hasName = true;
}

// The name and the valid flag are not taken over.
void FormatCodecCorrelation::copyPlacement(const FormatCodecCorrelation& other) {
    setOrigin(other.m_origin);
    setFirstVector(other.m_firstVector);
    setRotation(other.m_rotation);
    setSecondVector(other.m_secondVector);
    setUnits(other.m_units);
}

void FormatCodecCorrelation::convertAnglesToDegrees() {
    if (m_units != GroundUnits::ArcSecond && m_units != GroundUnits::Radian) return;
    // How many of the unit make one degree: 7200 arc-seconds / 3600 = 2 degrees.
    const double perDegree = m_units == GroundUnits::ArcSecond ? 3600 : std::numbers::pi / 180;
    setOrigin({m_origin.x / perDegree, m_origin.y / perDegree, m_origin.z});
    // Only one of the two vectors is divided, since the pixel size is their product. The height z
    // and the rotation, which is always in radians, stay too.
    setSecondVector({m_secondVector.x / perDegree, m_secondVector.y / perDegree});
    setUnits(GroundUnits::Degree);
}

bool FormatCodecCorrelation::isPlausible() const {
    const Vector2d size = pixelSize();
    // Tests the products, so two finite vectors that overflow together are refused. A NaN would
    // pass the comparison with 0 below, so it has to be caught here.
    for (const double value : {m_origin.x, m_origin.y, m_origin.z, m_rotation, size.x, size.y})
        if (!std::isfinite(value)) return false;
    // Negative sizes are accepted.
    return size.x != 0 && size.y != 0;
}

void FormatCodecGeoCorrelation::setScaleValue(double value) {
    m_scaleValue = value;
    m_hasScaleValue = true;
}

FormatCodecCorrelationSet::FormatCodecCorrelationSet() : ClonedProperty(PropertyId::CorrelationSet) {
    describe({}, {}, PropertyUsage::Choice);
}

FormatCodecCorrelation* FormatCodecCorrelationSet::correlation(int index) const {
    return dynamic_cast<FormatCodecCorrelation*>(member(index));
}

const FormatCodecCorrelation* validCorrelation(const FormatCodecPropertyInterface* property) {
    const auto* const correlation = dynamic_cast<const FormatCodecCorrelation*>(property);
    return correlation && correlation->isValid() ? correlation : nullptr;
}

} // namespace Pictor
