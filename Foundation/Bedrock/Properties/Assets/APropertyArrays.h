// The properties that hold a fixed number of reals. A constructor that is given a null pointer leaves zeros,
// and a setter that is given null or too few numbers changes nothing. The checked forms throw as those of
// APropertyScalars.h do.
//
// A packed color has red in its lowest byte, then green and blue; the elements hold each divided by 255. An
// element outside 0 to 1 wraps around when it is packed.
#pragma once

#include "Bedrock/Geometry/Vectors/XYZ.h"
#include "Bedrock/Properties/Assets/APropertyOf.h"
#include "Platform/Values/OleDateTime.h"

class Trf;
class Trf4;

class APropertyFloat3 : public APropertyOf<float[3]> {
public:
    PROPERTY_VALUE_CLASS(APropertyFloat3, Float3)

    explicit APropertyFloat3(const AString& name = defaultName, const float* values = nullptr)
        : APropertyOf(name, values) {}
    void setValue(const float* values) { setValueInternal_(values); } // unchecked
};

class APropertyDouble2 : public APropertyOf<double[2]> {
public:
    PROPERTY_VALUE_CLASS(APropertyDouble2, Double2)

    explicit APropertyDouble2(const AString& name = defaultName, const double* values = nullptr)
        : APropertyOf(name, values) {}
};

// A point, a color, or a date as year, month and day.
class APropertyDouble3 : public APropertyOf<double[3]> {
public:
    PROPERTY_VALUE_CLASS(APropertyDouble3, Double3)

    explicit APropertyDouble3(const AString& name = defaultName, const double* values = nullptr)
        : APropertyOf(name, values) {}

    Arr<double> getValueAsDoubles() const { return getValueAsDoubles_(); }
    Arr<double> getValueAsDoubles_() const { return Arr<double>(m_value, 3); }
    void setValueAsDoublesInternal(Arr<double> values) { setValueAsDoublesInternal_(std::move(values)); }
    void setValueAsDoublesInternal_(Arr<double> values);

    XYZ getValueAsXYZ() const { return getValueAsXYZ_(); }
    XYZ getValueAsXYZ_() const { return XYZ(m_value); }
    bool isValidValue(XYZ xyz) const;
    void setValueAsXYZ(XYZ xyz);
    void setValueAsXYZ_(XYZ value); // throws ArgumentException if the asset being edited refuses it

    // The color and date setters are unchecked.
    DWORD getValueAsColor() const { return getValueAsColor_(); }
    DWORD getValueAsColor_() const;
    void setValueAsColor(DWORD color) { setValueAsColor_(color); }
    void setValueAsColor_(DWORD color);
    COleDateTime getValueAsDate() const;    // invalid if there is no such day
    void setValueAsDate(COleDateTime date); // an invalid one becomes -1, -1, -1
};

// Red, green, blue and alpha. Setting a packed color makes alpha 1.
class APropertyDouble4 : public APropertyOf<double[4]> {
public:
    PROPERTY_VALUE_CLASS(APropertyDouble4, Double4)

    explicit APropertyDouble4(const AString& name = defaultName, const double* values = nullptr)
        : APropertyOf(name, values) {}
    APropertyDouble4(const AString& name, DWORD color);

    Arr<double> getValueAsDoubles() const { return getValueAsDoubles_(); }
    Arr<double> getValueAsDoubles_() const { return Arr<double>(m_value, 4); }
    bool isValidValue(Arr<double> value) const;
    void setValueAsDoubles(Arr<double> value);
    void
    setValueAsDoubles_(Arr<double> value); // throws ArgumentException if the asset being edited refuses it
    void setValueAsDoublesInternal(Arr<double> values) { setValueAsDoublesInternal_(std::move(values)); }
    void setValueAsDoublesInternal_(Arr<double> values);

    DWORD getValueAsColor() const { return getValueAsColor_(); }
    DWORD getValueAsColor_() const;
    bool isValidValue(DWORD color) const;
    void setValueAsColor(DWORD color);
    void setValueAsColor_(DWORD value); // throws ArgumentException if the asset being edited refuses it
    void setValueAsColorInternal(DWORD color) { setValueAsColorInternal_(color); }
    void setValueAsColorInternal_(DWORD color);
};

// A 4 x 4 matrix, row after row.
class APropertyDouble44 : public APropertyOf<double[16]> {
public:
    PROPERTY_VALUE_CLASS(APropertyDouble44, Double44)

    explicit APropertyDouble44(const AString& name = defaultName, const double* values = nullptr)
        : APropertyOf(name, values) {}
    // The rows begin with the three basis vectors and the origin. The last column is 0 throughout.
    APropertyDouble44(const AString& name, const Trf& trf);
    APropertyDouble44(const AString& name, const Trf4& trf);
};
