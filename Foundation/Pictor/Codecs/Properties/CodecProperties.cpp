/*
 * Implements the checked setters, the date constructors, the owning array and the searches of the
 * property classes. Sets and lists hand their entries to PropertyArray, which stores clones, so
 * the caller keeps what it passes in and later changes to it have no effect here.
 */
#include "Pictor/Codecs/Properties/CodecProperties.h"

#include "Pictor/Codecs/Properties/LocalizedText.h"

#include <algorithm>

namespace Pictor {

void FormatCodecPropertyInterface::describe(StringBuffer name, StringBuffer description, int usage,
                                            std::uint8_t flagA, std::uint8_t flagB) {
    m_name = name;
    m_description = description;
    m_usage = usage;
    m_flagA = flagA;
    m_flagB = flagB;
}

bool FormatCodecIntProperty::setValue(int value) {
    if (value < m_minimum || value > m_maximum) return false;
    m_value = value;
    return true;
}

bool FormatCodecDoubleProperty::setValue(double value) {
    if (!(value >= m_minimum && value <= m_maximum)) return false; // refuses a NaN too
    m_value = value;
    return true;
}

// Unlike the numeric setters, this one stores the value even when it returns false.
bool FormatCodecStringProperty::setValue(const StringBuffer& text) {
    m_value = text;
    return !m_value.isEmpty();
}

// (2020, 0, 0) gives YearOnly and (2020, 5, 0) gives YearAndMonth.
FormatCodecDateProperty::FormatCodecDateProperty(int year, int month, int day)
    : ClonedProperty(PropertyId::CodecSpecific, PropertyValue::Date),
      m_precision(month < 1 && day < 1 ? YearOnly
                  : day == 0           ? YearAndMonth
                                       : FullDate),
      m_year(year), m_month(month), m_day(day) {}

FormatCodecDateProperty::FormatCodecDateProperty(int year, int month)
    : ClonedProperty(PropertyId::CodecSpecific, PropertyValue::Date),
      m_precision(month < 1 ? YearOnly : YearAndMonth), m_year(year), m_month(month), m_day(-1) {}

// The month of -1 makes the other constructor choose YearOnly.
FormatCodecDateProperty::FormatCodecDateProperty(int year) : FormatCodecDateProperty(year, -1) {}

PropertyArray::PropertyArray(const PropertyArray& other) {
    m_properties.reserve(other.m_properties.size());
    for (const auto& property : other.m_properties) m_properties.push_back(property->clone());
}

// The argument is already a deep copy, so swapping is enough, even for self-assignment, and the
// old entries die with it.
PropertyArray& PropertyArray::operator=(PropertyArray other) {
    m_properties.swap(other.m_properties);
    return *this;
}

FormatCodecPropertyInterface* PropertyArray::at(int index) const {
    return index >= 0 && index < count() ? m_properties[std::size_t(index)].get() : nullptr;
}

void PropertyArray::add(const FormatCodecPropertyInterface* property) { setAt(count(), property); }

// An index past count is ignored, so no empty slots arise; the searches below rely on that when
// they dereference entries.
void PropertyArray::setAt(int index, const FormatCodecPropertyInterface* property) {
    if (!property || index < 0 || index > count()) return;
    if (index == count()) m_properties.emplace_back();
    m_properties[std::size_t(index)] = property->clone();
}

void FormatCodecExclusivePropertySetInterface::setSelection(int index) {
    if (member(index)) m_selection = index;
}

// Stops at count, because isDone tests for equality and would miss a position beyond it.
int FormatCodecPropertySetIterator::next() {
    if (!isDone()) ++m_position;
    return m_position;
}

// Several entries may share an id, as codec-specific ones do; the first one added wins.
FormatCodecPropertyInterface* FormatCodecPropertySetIterator::findById(int id) const {
    for (int i = 0; i < count(); ++i)
        if (m_properties.at(i)->propertyId() == id) return m_properties.at(i);
    return nullptr;
}

FormatCodecPropertyInterface* FormatCodecPropertySetIterator::findByName(const StringBuffer& name) const {
    if (name.isEmpty()) return nullptr;
    for (int i = 0; i < count(); ++i)
        if (equalsText(m_properties.at(i)->name(), name)) return m_properties.at(i);
    return nullptr;
}

} // namespace Pictor
