/*
 * Stores points and angles so that a refused value leaves the old one in place. Points keep their
 * numbers as doubles together with the form that was set first. Latitudes and longitudes are held
 * in arc-seconds; the setters for degrees and for degrees, minutes and seconds convert and then
 * pass through setSeconds, which alone checks the range and stores. The getters convert back from
 * there.
 */
#include "Pictor/Codecs/Georeference/PointProperties.h"

#include <cmath>
#include <optional>

namespace Pictor {

namespace {

constexpr double secondsPerDegree = 3600;
constexpr double fullCircle = 360 * secondsPerDegree;

std::optional<double> joined(std::int32_t degrees, std::uint32_t minutes, double seconds) {
    // The test on the seconds is negated as a whole so that NaN is refused too.
    if (degrees < -359 || degrees > 359 || minutes >= 60 || !(seconds >= 0 && seconds < 60)) return {};
    const double size = std::abs(degrees) * secondsPerDegree + minutes * 60 + seconds;
    // The sign is applied to the whole angle: -12 degrees 30 minutes is -(43200 + 1800) = -45000.
    return degrees < 0 ? -size : size;
}

void split(double value, std::int32_t& degrees, std::uint32_t& minutes, double& seconds) {
    // The cast cuts toward zero, so -45000 gives -12 and not -13; the rest of 1800 then becomes 30
    // minutes.
    degrees = std::int32_t(value / secondsPerDegree);
    const double rest = std::abs(value - degrees * secondsPerDegree);
    minutes = std::uint32_t(rest / 60);
    seconds = rest - minutes * 60;
}

} // namespace

bool FormatCodecPointProperty::set(Form form, double x, double y, double z) {
    if (m_form != Form::Unset && m_form != form) return false;
    m_form = form;
    // A double holds each 32-bit integer exactly, so integer forms come back unchanged.
    m_x = x;
    m_y = y;
    m_z = z;
    return true;
}

bool FormatCodecLatLonProperty::getDegreesMinutesSeconds(
    std::int32_t& latitudeDegrees, std::uint32_t& latitudeMinutes, double& latitudeSeconds,
    std::int32_t& longitudeDegrees, std::uint32_t& longitudeMinutes, double& longitudeSeconds) const {
    if (!m_isSet) return false;
    split(m_latitude, latitudeDegrees, latitudeMinutes, latitudeSeconds);
    split(m_longitude, longitudeDegrees, longitudeMinutes, longitudeSeconds);
    return true;
}

bool FormatCodecLatLonProperty::getDegrees(double& latitude, double& longitude) const {
    if (!m_isSet) return false;
    latitude = m_latitude / secondsPerDegree;
    longitude = m_longitude / secondsPerDegree;
    return true;
}

bool FormatCodecLatLonProperty::getSeconds(double& latitude, double& longitude) const {
    if (!m_isSet) return false;
    latitude = m_latitude;
    longitude = m_longitude;
    return true;
}

bool FormatCodecLatLonProperty::setDegreesMinutesSeconds(
    std::int32_t latitudeDegrees, std::uint32_t latitudeMinutes, double latitudeSeconds,
    std::int32_t longitudeDegrees, std::uint32_t longitudeMinutes, double longitudeSeconds) {
    const auto latitude = joined(latitudeDegrees, latitudeMinutes, latitudeSeconds);
    const auto longitude = joined(longitudeDegrees, longitudeMinutes, longitudeSeconds);
    // Both angles must be valid before either is stored.
    return latitude && longitude && setSeconds(*latitude, *longitude);
}

bool FormatCodecLatLonProperty::setDegrees(double latitude, double longitude) {
    return setSeconds(latitude * secondsPerDegree, longitude * secondsPerDegree);
}

bool FormatCodecLatLonProperty::setSeconds(double latitude, double longitude) {
    // Written as a negation so that NaN fails; exactly 360 degrees, 1296000 arc-seconds, is
    // refused as well.
    if (!(std::abs(latitude) < fullCircle && std::abs(longitude) < fullCircle)) return false;
    m_latitude = latitude;
    m_longitude = longitude;
    m_isSet = true;
    return true;
}

} // namespace Pictor
