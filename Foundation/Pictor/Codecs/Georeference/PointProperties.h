// Positions that a header names, as properties. A getter or setter that returns false has changed and written
// nothing.
#pragma once

#include "Pictor/Codecs/Properties/CodecProperties.h"

namespace Pictor {

// Two or three values, integer or real. The first values that it gets fix that form; from then on only the
// getter and the setter of the same form succeed.
class FormatCodecPointProperty : public ClonedProperty<FormatCodecPointProperty> {
public:
    FormatCodecPointProperty() : ClonedProperty(PropertyId::Point, PropertyValue::Structured) {}
    FormatCodecPointProperty(double x, double y, int id = PropertyId::Point)
        : ClonedProperty(id, PropertyValue::Structured) {
        setPoint2d(x, y);
    }

    bool getPoint3i(std::int32_t& x, std::int32_t& y, std::int32_t& z) const {
        return get(Form::Integer3, x, y, &z);
    }
    bool getPoint2i(std::int32_t& x, std::int32_t& y) const { return get(Form::Integer2, x, y); }
    bool getPoint3d(double& x, double& y, double& z) const { return get(Form::Real3, x, y, &z); }
    bool getPoint2d(double& x, double& y) const { return get(Form::Real2, x, y); }
    bool setPoint3i(std::int32_t x, std::int32_t y, std::int32_t z) { return set(Form::Integer3, x, y, z); }
    bool setPoint2i(std::int32_t x, std::int32_t y) { return set(Form::Integer2, x, y, 0); }
    bool setPoint3d(double x, double y, double z) { return set(Form::Real3, x, y, z); }
    bool setPoint2d(double x, double y) { return set(Form::Real2, x, y, 0); }
    bool hasThirdValue() const { return m_form == Form::Integer3 || m_form == Form::Real3; }
    bool isInteger() const { return m_form == Form::Integer2 || m_form == Form::Integer3; }

private:
    enum class Form { Unset, Integer2, Integer3, Real2, Real3 };

    template <class Number> bool get(Form form, Number& x, Number& y, Number* z = nullptr) const {
        if (form != m_form) return false;
        x = Number(m_x);
        y = Number(m_y);
        if (z) *z = Number(m_z);
        return true;
    }
    bool set(Form form, double x, double y, double z);

    double m_x = 0, m_y = 0, m_z = 0;
    Form m_form = Form::Unset;
};

// A latitude and a longitude, each strictly between -360 and 360 degrees. The getters return false until a
// setter has succeeded.
class FormatCodecLatLonProperty : public ClonedProperty<FormatCodecLatLonProperty> {
public:
    explicit FormatCodecLatLonProperty(int id = PropertyId::LatLon)
        : ClonedProperty(id, PropertyValue::Structured) {}

    // The degrees alone carry the sign, so an angle between -1 and 0 degrees has none in this form.
    bool getDegreesMinutesSeconds(std::int32_t& latitudeDegrees, std::uint32_t& latitudeMinutes,
                                  double& latitudeSeconds, std::int32_t& longitudeDegrees,
                                  std::uint32_t& longitudeMinutes, double& longitudeSeconds) const;
    bool getDegrees(double& latitude, double& longitude) const;
    bool getSeconds(double& latitude, double& longitude) const;
    // Minutes and seconds must be below 60, and the seconds not negative.
    bool setDegreesMinutesSeconds(std::int32_t latitudeDegrees, std::uint32_t latitudeMinutes,
                                  double latitudeSeconds, std::int32_t longitudeDegrees,
                                  std::uint32_t longitudeMinutes, double longitudeSeconds);
    bool setDegrees(double latitude, double longitude);
    bool setSeconds(double latitude, double longitude);

private:
    double m_latitude = 0, m_longitude = 0; // arc-seconds
    bool m_isSet = false;
};

} // namespace Pictor
