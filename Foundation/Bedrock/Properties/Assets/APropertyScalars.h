// The properties that hold one number or string.
//
// `isValidValue` returns whether the asset that is being edited would accept a value. `setValue` throws
// ArgumentException if it would not, and InvalidOperationException if the property is not editable. Both
// throw InvalidOperationException outside an edit scope.
#pragma once

#include "Bedrock/Properties/Assets/APropertyOf.h"
#include "Bedrock/Units/UnitEnums.h"

class APropertyBoolean : public APropertyOf<bool> {
public:
    PROPERTY_VALUE_CLASS(APropertyBoolean, Boolean)

    explicit APropertyBoolean(const AString& name = defaultName, bool value = false)
        : APropertyOf(name, value) {}
    bool isValidValue(bool value) const;
    void setValue(bool value);
};

class APropertyEnum : public APropertyOf<int> {
public:
    PROPERTY_VALUE_CLASS(APropertyEnum, Enumeration)

    explicit APropertyEnum(const AString& name = defaultName, int value = 0) : APropertyOf(name, value) {}
    bool isValidValue(int value) const;
    void setValue(int value);
};

class APropertyInteger : public APropertyOf<int> {
public:
    PROPERTY_VALUE_CLASS(APropertyInteger, Integer)

    explicit APropertyInteger(const AString& name = defaultName, int value = -1) : APropertyOf(name, value) {}
    bool isValidValue(int value) const;
    void setValue(int value);
};

class APropertyFloat : public APropertyOf<float> {
public:
    PROPERTY_VALUE_CLASS(APropertyFloat, Float)

    explicit APropertyFloat(const AString& name = defaultName, float value = 0) : APropertyOf(name, value) {}
    bool isValidValue(float value) const;
    void setValue(float value);
};

class APropertyDouble1 : public APropertyOf<double> {
public:
    PROPERTY_VALUE_CLASS(APropertyDouble1, Double1)

    explicit APropertyDouble1(const AString& name = defaultName, double value = 0)
        : APropertyOf(name, value) {}
    bool isValidValue(double value) const;
    void setValue(double value);
};

class APropertyString : public APropertyOf<AString> {
public:
    PROPERTY_VALUE_CLASS(APropertyString, String)

    explicit APropertyString(const AString& name = defaultName, const AString& value = {})
        : APropertyOf(name, value) {}
    bool isValidValue(AString value) const;
    void setValue(AString value);
};

// A length, and the unit in which it is shown. The unit takes no part in equality or in the text form.
class APropertyDistance : public APropertyOf<double> {
public:
    PROPERTY_VALUE_CLASS(APropertyDistance, Distance)

    explicit APropertyDistance(const AString& name = defaultName, double value = 0,
                               DisplayUnitType::Enum unit = DisplayUnitType::DUT_DECIMAL_FEET);
    void assign(const AProperty& other) override;
    bool isValidValue(double value) const;
    void setValue(double value);
    DisplayUnitType::Enum getUnit() const { return m_unit; }
    void setUnit(DisplayUnitType::Enum unit); // converts nothing, and needs no edit scope

private:
    DisplayUnitType::Enum m_unit;
};
