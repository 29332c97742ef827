// The value that marks the cells of a grid that have no data. A frame states it twice: as its no-data
// property, and as its only transparent value.
//
//     list.add(withNoData(named(FormatCodecVoidDataProperty(), {.name = 21111}), -9999.0f));
//     list.add(withNoData(named(FormatCodecTransparency(TransparencyKind::Colors), {.name = 21108}), -9999.0f));
#pragma once

#include "Pictor/Codecs/Properties/CommonProperties.h"

namespace Pictor {

// The type of the value becomes the property's data type.
void setNoData(FormatCodecVoidDataProperty& property, std::int16_t value);
void setNoData(FormatCodecVoidDataProperty& property, std::int32_t value);
void setNoData(FormatCodecVoidDataProperty& property, float value);
// One entry of 32 bits, also for a value of 16. The property is of TransparencyKind::Colors.
void setNoData(FormatCodecTransparency& property, std::int32_t value);
void setNoData(FormatCodecTransparency& property, float value);

template <class Property, class Sample> Property withNoData(Property property, Sample value) {
    setNoData(property, value);
    return property;
}

// The codes of a FormatCodecSampleFormatProperty.
namespace SampleFormatCode {
enum : int { Unsigned, Signed, Float };
}

} // namespace Pictor
