/*
 * Reads and writes numeric properties within a range, and maps real values onto an integer scale
 * for controls such as sliders. For real numbers, getIntValue and setIntValue convert positions
 * and go through getValue and setValue, which clamp and choose the storage by property type. The
 * ends of the scale come from virtual methods, so a subclass changes the mapping by overriding
 * them. Integers need no conversion: their position is the value itself, and both setters end in
 * store.
 */
#include "Bedrock/Properties/Widgets/AWidgetDefNumeric.h"

#include "Bedrock/Core/Values/Limits.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Properties/Assets/APropertyScalars.h"

#include <cmath>

namespace {

constexpr const char* notReal = "Unsupported PropertyType for AWidgetDefFloat";
constexpr const char* notInteger = "Unsupported type for integer";

// Unlike std::clamp, this allows a minimum above the maximum.
template <class Number> Number clamped(Number value, Number minimum, Number maximum) {
    // The minimum is applied last and therefore wins: with minimum 5 and maximum 3, the value 4
    // becomes 3 and then 5.
    return std::max(std::min(value, maximum), minimum);
}

} // namespace

double AWidgetDefFloat::getValue() const {
    const AProperty* const property = requireProperty("AProperty is NULL in AWidgetDefFloat");
    if (!property) return 0;
    switch (property->getType()) {
    case PropertyType::Float:
        // Clamping affects only what is returned; the property keeps its number even outside the
        // range.
        return rangeCheckValue(static_cast<const APropertyFloat*>(property)->getValue());
    case PropertyType::Double1:
    case PropertyType::Distance:
        return rangeCheckValue(static_cast<const APropertyOf<double>*>(property)->getValue());
    // A Double4 reads as zero without a warning, whereas setValue warns about it.
    case PropertyType::Double4:
        return 0;
    default:
        dbgWarn(notReal);
        return 0;
    }
}

void AWidgetDefFloat::setValue(const double& value) {
    AProperty* const property = requireProperty();
    if (!property) return;
    const double inRange = rangeCheckValue(value);
    switch (property->getType()) {
    case PropertyType::Float:
        return static_cast<APropertyFloat*>(property)->setValueInternal(float(inRange));
    case PropertyType::Double1:
        return static_cast<APropertyDouble1*>(property)->setValueInternal(inRange);
    case PropertyType::Distance:
        return static_cast<APropertyDistance*>(property)->setValueInternal(float(inRange));
    default:
        return dbgWarn(notReal);
    }
}

void AWidgetDefFloat::setRange(double minimum, double maximum) {
    m_minimum = minimum;
    m_maximum = maximum;
}

bool AWidgetDefFloat::getRange(double* minimum, double* maximum) const {
    if (!minimum || !maximum || !haveMinMaxValues()) return false;
    *minimum = m_minimum;
    *maximum = m_maximum;
    return true;
}

double AWidgetDefFloat::rangeCheckValue(double value) const { return clamped(value, m_minimum, m_maximum); }

bool AWidgetDefFloat::checkScale() const {
    // Both spans serve as divisors, the integer one in setIntValue and the real one in
    // getIntValue. A real range no wider than 1e-9 counts as empty.
    if (stepCount() == 0) {
        dbgWarn("Expected non-zero integer range");
        return false;
    }
    if (std::abs(m_maximum - m_minimum) > 1e-9) return true;
    dbgWarn("Expected non-zero real range");
    return false;
}

int AWidgetDefFloat::getIntValue() const {
    const double value = getValue();
    if (!checkScale()) return -1;
    // With the range 0 to 1 and the scale 100 to 200, the value 0.25 is 25 steps, so the position
    // is 125.
    const double steps = (value - m_minimum) * stepCount() / (m_maximum - m_minimum);
    return limit_cast<int>(getMinIntValue() + std::round(steps), "AWidgetDefNumeric", __LINE__);
}

void AWidgetDefFloat::setIntValue(int position) {
    if (!checkScale()) return;
    // The position becomes a double before the subtraction, which therefore cannot overflow an
    // int. A position beyond the scale is caught by the clamp in setValue: on 0 to 1000 with the
    // range 0 to 1, 1200 gives 1.2 and stores 1.
    setValue((double(position) - getMinIntValue()) / stepCount() * (m_maximum - m_minimum) + m_minimum);
}

void AWidgetDefPercent::setIntRange(int a, int b) {
    // Sorting keeps the step count from being negative: 80 and 20 give a scale from 20 to 80.
    m_lowest = std::min(a, b);
    m_highest = std::max(a, b);
}

int AWidgetDefInteger::getValue() const {
    AProperty* const any = requireProperty();
    const auto* const property = checkClass<APropertyInteger>(any, notInteger);
    return property ? property->getValue() : 0;
}

void AWidgetDefInteger::setValue(const int& value) { store(rangeCheckValue(value)); }

void AWidgetDefInteger::setIntValue(int position) {
    // The maximum is applied last here, the reverse of rangeCheckValue. With minimum 10 and
    // maximum 5, position 7 becomes 10 and then 5, while setValue(7) stores 10.
    store(std::min(std::max(position, m_minimum), m_maximum));
}

void AWidgetDefInteger::store(int value) {
    AProperty* const any = requireProperty();
    if (auto* const property = checkClass<APropertyInteger>(any, notInteger))
        property->setValueInternal(value);
}

void AWidgetDefInteger::setRange(int minimum, int maximum) {
    m_minimum = minimum;
    m_maximum = maximum;
    // Tells a range that was set from the initial full int range, for which getRange returns
    // false.
    m_hasRange = true;
}

bool AWidgetDefInteger::getRange(int* minimum, int* maximum) const {
    if (!minimum || !maximum || !m_hasRange) return false;
    *minimum = m_minimum;
    *maximum = m_maximum;
    return true;
}

int AWidgetDefInteger::rangeCheckValue(int value) const { return clamped(value, m_minimum, m_maximum); }
