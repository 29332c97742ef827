// The kinds of widget that edit a number. Each also has an integer scale, for controls such as sliders.
// Labels, flags, precision, scale factor and images are only stored for the user interface.
#pragma once

#include "Bedrock/Properties/Widgets/AWidgetDef.h"

#include <climits>

class AWidgetDefNumeric : public virtual AWidgetDef {
public:
    enum class NumericFlags : std::int32_t { Default = 17 }; // the user interface defines the bits

    explicit AWidgetDefNumeric(const AWidgetDef* parent = nullptr) { setParent(parent); }

    // The two ends of the integer scale, and the property's position on it.
    virtual int getMinIntValue() const = 0;
    virtual int getMaxIntValue() const = 0;
    virtual int getIntValue() const = 0;
    virtual void setIntValue(int position) = 0;

    const AString& getMinLabel() const { return m_minLabel; }
    void setMinLabel(const AString& minLabel) { m_minLabel = minLabel; }
    const AString& getMaxLabel() const { return m_maxLabel; }
    void setMaxLabel(const AString& maxLabel) { m_maxLabel = maxLabel; }
    NumericFlags getNumericFlags() const { return m_numericFlags; }
    void setNumericFlags(NumericFlags numericFlags) { m_numericFlags = numericFlags; }

private:
    AString m_minLabel;
    AString m_maxLabel;
    NumericFlags m_numericFlags = NumericFlags::Default;
};

// Edits a Float, Double1 or Distance. Values are clamped to the range in both directions; a minimum above the
// maximum wins. A distance is stored with single precision.
class AWidgetDefFloat : public virtual AWidgetDefNumeric {
public:
    WIDGET_KIND(Float)
    AWidgetDefFloat(int precision, const AWidgetDef* parent) : m_precision(precision) { setParent(parent); }

    double getValue() const;
    void setValue(const double& value);

    double getMinValue() const { return m_minimum; }
    double getMaxValue() const { return m_maximum; }
    void setRange(double minimum, double maximum);
    bool getRange(double* minimum, double* maximum) const; // false if either is null
    double rangeCheckValue(double value) const;
    int getPrecision() const { return m_precision; }
    void setPrecision(int precision) { m_precision = precision; }
    double getScale() const { return m_scale; }
    void setScale(double scale) { m_scale = scale; }

    // The range maps linearly onto the scale. If either is empty these warn: the position is -1, and nothing
    // is stored.
    int getMinIntValue() const override { return 0; }
    int getMaxIntValue() const override { return defaultSteps; }
    int getIntValue() const override;
    void setIntValue(int position) override;

protected:
    static constexpr int defaultSteps = 1000;

private:
    bool haveMinMaxValues() const { return true; } // a real range is set from the start
    bool checkScale() const;
    double stepCount() const { return double(getMaxIntValue()) - getMinIntValue(); }

    double m_minimum = -1e30;
    double m_maximum = 1e30;
    int m_precision = 2;
    double m_scale = 1;
};

class AWidgetDefAngle : public AWidgetDefFloat {
public:
    WIDGET_KIND(Angle)
};

class AWidgetDefSize : public AWidgetDefFloat {
public:
    WIDGET_KIND(Size)
};

class AWidgetDefSampleSize : public AWidgetDefFloat {
public:
    WIDGET_KIND(SampleSize)
};

class AWidgetDefPercent : public AWidgetDefFloat {
public:
    WIDGET_TYPE(Percent)
    explicit AWidgetDefPercent(const AWidgetDef* parent = nullptr)
        : AWidgetDefFloat(/*precision=*/1, parent) {}

    void setIntRange(int a, int b); // in either order
    int getMinIntValue() const override { return m_lowest; }
    int getMaxIntValue() const override { return m_highest; }

private:
    int m_lowest = 0;
    int m_highest = defaultSteps;
};

// Edits an Integer. Only the setters clamp. With a minimum above the maximum, `setValue` stores the minimum
// and `setIntValue` the maximum.
class AWidgetDefInteger : public AWidgetDefNumeric {
public:
    WIDGET_KIND(Integer)

    int getValue() const;
    void setValue(const int& value);

    int getMinValue() const { return m_minimum; }
    int getMaxValue() const { return m_maximum; }
    void setRange(int minimum, int maximum);
    bool getRange(int* minimum, int* maximum) const; // false if either is null or no range was set
    int rangeCheckValue(int value) const;

    int getMinIntValue() const override { return m_minimum; }
    int getMaxIntValue() const override { return m_maximum; }
    int getIntValue() const override { return getValue(); }
    void setIntValue(int position) override;

private:
    void store(int value);

    int m_minimum = INT_MIN;
    int m_maximum = INT_MAX;
    bool m_hasRange = false;
};

class AWidgetDefIllustratedInteger : public AWidgetDefInteger {
public:
    WIDGET_KIND(IllustratedInteger)

    const AString& getMinImage() const { return m_minImage; }
    void setMinImage(const AString& minImage) { m_minImage = minImage; }
    const AString& getMaxImage() const { return m_maxImage; }
    void setMaxImage(const AString& maxImage) { m_maxImage = maxImage; }

private:
    AString m_minImage;
    AString m_maxImage;
};
