// How a codec makes its properties without a class for each: it gives a property of the framework its texts,
// and a code of its own where it numbers them.
//
//     list.add(named(FormatCodecSampleFormatProperty(format), {.name = 4110, .usage = PropertyUsage::Choice}));
//
//     enum class DoqCode { Quadrangle = 1, RootMeanSquareError = 6 };
//     using DoqProperty = PropertyCode<DoqCode>;
//     using DoqDoubleProperty = CodedProperty<FormatCodecDoubleProperty, DoqProperty>;
//     list.add(DoqDoubleProperty(DoqCode::RootMeanSquareError, {.name = 16175}, error, error, error));
#pragma once

#include "Pictor/Codecs/Properties/CodecProperties.h"

#include <initializer_list>

namespace Pictor {

struct PropertyLabel {
    int name;                   // id of a localized text
    int description = name + 1; // likewise
    int usage = PropertyUsage::Ordinary;
    std::uint8_t flagA = 0;
    std::uint8_t flagB = 0;
};

void giveName(FormatCodecPropertyInterface& property, const PropertyLabel& label);

template <class Property> Property named(Property property, const PropertyLabel& label) {
    giveName(property, label);
    return property;
}

template <class Property>
void addMember(FormatCodecInclusivePropertySetInterface& set, const PropertyLabel& label, Property property) {
    set.add(named(std::move(property), label));
}

// A property that says something by being there: by default a member of a choice.
class ValuelessProperty : public ClonedProperty<ValuelessProperty> {
public:
    explicit ValuelessProperty(int valueType = PropertyValue::Choice, int id = PropertyId::CodecSpecific)
        : ClonedProperty(id, valueType) {}
};

// Appends a valueless member for each name, then selects one.
void addChoices(FormatCodecExclusivePropertySetInterface& set, std::initializer_list<int> nameTexts,
                int selection);

// The second base of a codec's properties: a dynamic_cast to it tells that a property is the codec's own.
template <class Code> class PropertyCode {
public:
    PropertyCode(Code code) : m_code(code) {}
    PropertyCode(const PropertyCode&) = default;
    PropertyCode& operator=(const PropertyCode&) = default;
    virtual ~PropertyCode() = default;
    Code code() const { return m_code; }

private:
    Code m_code;
};

// A property of class Base with a label and a second base; copies keep both.
template <class Base, class Mixin>
class CodedProperty : public ClonedProperty<CodedProperty<Base, Mixin>, Base>, public Mixin {
public:
    // The arguments are those of Base's constructor.
    template <class... Arguments>
    CodedProperty(const Mixin& code, const PropertyLabel& label, Arguments&&... arguments)
        : ClonedProperty<CodedProperty, Base>(std::forward<Arguments>(arguments)...), Mixin(code) {
        giveName(*this, label);
    }
};

} // namespace Pictor
