// What travels with an image besides its pixels: resolution, transparency, compression, texts. A read frame
// hands out copies of its properties, a write frame takes copies of those that its format can store.
#pragma once

#include "Pictor/Pixels/DataModel.h"
#include "Pictor/Session/StringBuffer.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace Pictor {

namespace PropertyId {
enum : int {
    CodecSpecific = 0, // found by name
    Text = 1,
    Compression = 2,
    Density = 3,
    DataOrganization = 4,
    Association = 5,
    Transparency = 6,
    Correlation = 7,
    Color = 8,
    LatLon = 12,
    Point = 13,
    SampleFormat = 14,
    VoidData = 15,
    CorrelationSet = 16,
    ChannelOrder = 17,
};
}

namespace PropertyValue {
enum : int { None, Choice, Boolean, Integer, Double, String, InclusiveSet, ExclusiveSet, Date, Structured };
}

namespace PropertyUsage {
enum : int { Unset = -1, Choice = 1, Ordinary = 2, Encoding = 3 };
}

class FormatCodecPropertyInterface {
public:
    virtual ~FormatCodecPropertyInterface() = default;
    virtual std::unique_ptr<FormatCodecPropertyInterface> clone() const = 0;

    int propertyId() const { return m_id; }
    int valueType() const { return m_valueType; }
    std::uint8_t flagA() const { return m_flagA; }
    std::uint8_t flagB() const { return m_flagB; }
    const StringBuffer& description() const { return m_description; }
    const StringBuffer& name() const { return m_name; }
    int usage() const { return m_usage; }
    int valueCount() const { return m_valueCount; }

    // For the codec that makes the property.
    void describe(StringBuffer name, StringBuffer description, int usage, std::uint8_t flagA = 0,
                  std::uint8_t flagB = 0);
    void setValueCount(int count) { m_valueCount = count; }

protected:
    FormatCodecPropertyInterface(int id, int valueType, int valueCount = 1)
        : m_id(id), m_valueType(valueType), m_valueCount(valueCount) {}
    FormatCodecPropertyInterface(const FormatCodecPropertyInterface&) = default;
    FormatCodecPropertyInterface& operator=(const FormatCodecPropertyInterface&) = default;

private:
    int m_id;
    int m_valueType;
    std::uint8_t m_flagA = 0;
    std::uint8_t m_flagB = 0;
    StringBuffer m_name;
    StringBuffer m_description;
    int m_usage = PropertyUsage::Unset;
    int m_valueCount;
};

inline std::unique_ptr<FormatCodecPropertyInterface> copyOf(const FormatCodecPropertyInterface* property) {
    return property ? property->clone() : nullptr;
}

// Gives a property class its clone:
//     class PngGamma : public ClonedProperty<PngGamma, FormatCodecDoubleProperty> {};
template <class Property, class Base = FormatCodecPropertyInterface> class ClonedProperty : public Base {
public:
    using Base::Base;
    std::unique_ptr<FormatCodecPropertyInterface> clone() const override {
        return std::make_unique<Property>(static_cast<const Property&>(*this));
    }
};

class FormatCodecIntProperty : public ClonedProperty<FormatCodecIntProperty> {
public:
    FormatCodecIntProperty(int minimum, int maximum, int value, int id = PropertyId::CodecSpecific)
        : ClonedProperty(id, PropertyValue::Integer), m_value(value), m_default(value), m_maximum(maximum),
          m_minimum(minimum) {}

    void getDefault(int& value) const { value = m_default; }
    int value() const { return m_value; }
    // Outside the range the old value stays, and the result is false.
    bool setValue(int value);
    void getRange(int& minimum, int& maximum) const {
        minimum = m_minimum;
        maximum = m_maximum;
    }

private:
    int m_value, m_default, m_maximum, m_minimum;
};

class FormatCodecDoubleProperty : public ClonedProperty<FormatCodecDoubleProperty> {
public:
    FormatCodecDoubleProperty(double minimum, double maximum, double value,
                              int id = PropertyId::CodecSpecific)
        : ClonedProperty(id, PropertyValue::Double), m_default(value), m_maximum(maximum), m_minimum(minimum),
          m_value(value) {}

    void getDefault(double& value) const { value = m_default; }
    bool setValue(double value);
    void getValue(double& value) const { value = m_value; }
    void getRange(double& minimum, double& maximum) const {
        minimum = m_minimum;
        maximum = m_maximum;
    }

private:
    double m_default, m_maximum, m_minimum, m_value;
};

class FormatCodecStringProperty : public ClonedProperty<FormatCodecStringProperty> {
public:
    FormatCodecStringProperty(const StringBuffer& text, int maxLength, int id = PropertyId::CodecSpecific)
        : ClonedProperty(id, PropertyValue::String), m_default(text), m_value(text), m_maxLength(maxLength) {}

    void getDefault(StringBuffer& text) const { text = m_default; }
    void getValue(StringBuffer& text) const { text = m_value; }
    // Returns whether the stored text has data.
    virtual bool setValue(const StringBuffer& text);
    // A hint for whoever asks a person for the text; longer ones are taken.
    int maxLength() const { return m_maxLength; }
    virtual int lastCode() const { return 0; }

private:
    StringBuffer m_default, m_value;
    int m_maxLength;
};

class FormatCodecBooleanProperty : public ClonedProperty<FormatCodecBooleanProperty> {
public:
    explicit FormatCodecBooleanProperty(bool value, int id = PropertyId::CodecSpecific)
        : ClonedProperty(id, PropertyValue::Boolean), m_default(value), m_value(value) {}

    bool defaultValue() const { return m_default; }
    bool value() const { return m_value; }
    void setValue(bool value) { m_value = value; }

private:
    bool m_default, m_value;
};

// A date that may lack its day, or its month and day; a missing part is -1 or what the maker gave.
class FormatCodecDateProperty : public ClonedProperty<FormatCodecDateProperty> {
public:
    enum Precision { FullDate, YearAndMonth, YearOnly };

    FormatCodecDateProperty(int year, int month, int day);
    FormatCodecDateProperty(int year, int month);
    explicit FormatCodecDateProperty(int year);

    int precision() const { return m_precision; }
    int year() const { return m_year; }
    int month() const { return m_month; }
    int day() const { return m_day; }

private:
    int m_precision, m_year, m_month, m_day;
};

// Owned properties in a row; copying it copies them. Sets and lists are made of it.
class PropertyArray {
public:
    PropertyArray() = default;
    PropertyArray(const PropertyArray& other);
    PropertyArray& operator=(PropertyArray other);

    int count() const { return int(m_properties.size()); }
    // Null outside the array.
    FormatCodecPropertyInterface* at(int index) const;
    // Both store a copy; null is ignored. Setting at index = count appends.
    void add(const FormatCodecPropertyInterface* property);
    void setAt(int index, const FormatCodecPropertyInterface* property);

private:
    std::vector<std::unique_ptr<FormatCodecPropertyInterface>> m_properties;
};

class FormatCodecInclusivePropertySetInterface
    : public ClonedProperty<FormatCodecInclusivePropertySetInterface> {
public:
    explicit FormatCodecInclusivePropertySetInterface(int id = PropertyId::CodecSpecific)
        : ClonedProperty(id, PropertyValue::InclusiveSet) {}

    int count() const { return m_members.count(); }
    FormatCodecPropertyInterface* member(int index) const { return m_members.at(index); }
    // These store a copy; null is ignored.
    void add(const FormatCodecPropertyInterface* property) { m_members.add(property); }
    void add(const FormatCodecPropertyInterface& property) { add(&property); }
    void setMember(int index, const FormatCodecPropertyInterface* property) {
        m_members.setAt(index, property);
    }

protected:
    FormatCodecInclusivePropertySetInterface(int id, int valueType) : ClonedProperty(id, valueType) {}

private:
    PropertyArray m_members;
};

// A choice of one of its members.
class FormatCodecExclusivePropertySetInterface
    : public ClonedProperty<FormatCodecExclusivePropertySetInterface,
                            FormatCodecInclusivePropertySetInterface> {
public:
    explicit FormatCodecExclusivePropertySetInterface(int id = PropertyId::CodecSpecific)
        : ClonedProperty(id, PropertyValue::ExclusiveSet) {}

    int defaultSelection() const { return 0; }
    int selection() const { return m_selection; }
    // An index that no member has changes nothing.
    void setSelection(int index);

private:
    int m_selection = 0;
};

// A list of properties with a place in it:
//     for (list.start(); !list.isDone(); list.next()) use(*list.current());
class FormatCodecPropertySetIterator {
public:
    virtual ~FormatCodecPropertySetIterator() = default;
    void start() { m_position = 0; }
    int next();
    bool isDone() const { return m_position == count(); }
    int count() const { return m_properties.count(); }
    // These three lend an entry, or return null.
    FormatCodecPropertyInterface* findById(int id) const;
    // An empty name is nobody's.
    FormatCodecPropertyInterface* findByName(const StringBuffer& name) const;
    FormatCodecPropertyInterface* current() const { return m_properties.at(m_position); }
    // The caller is through with the current entry. Lists that make their entries on demand may drop it.
    virtual void release() {}

    // These store a copy; null is ignored.
    void add(const FormatCodecPropertyInterface* property) { m_properties.add(property); }
    void add(const FormatCodecPropertyInterface& property) { add(&property); }
    void setAt(int index, const FormatCodecPropertyInterface* property) {
        m_properties.setAt(index, property);
    }

private:
    PropertyArray m_properties;
    int m_position = 0;
};

} // namespace Pictor
