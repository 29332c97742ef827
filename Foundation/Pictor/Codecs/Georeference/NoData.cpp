#include "Pictor/Codecs/Georeference/NoData.h"

#include <bit>

namespace Pictor {

// The base's `setDataType` is called by name: a format's override only says which types its files can store.

void setNoData(FormatCodecVoidDataProperty& property, std::int16_t value) {
    property.FormatCodecVoidDataProperty::setDataType(FormatCodecVoidDataProperty::Int16);
    property.setInt16(value);
}

void setNoData(FormatCodecVoidDataProperty& property, std::int32_t value) {
    property.FormatCodecVoidDataProperty::setDataType(FormatCodecVoidDataProperty::Int32);
    property.setInt32(value);
}

void setNoData(FormatCodecVoidDataProperty& property, float value) {
    property.FormatCodecVoidDataProperty::setDataType(FormatCodecVoidDataProperty::Float);
    property.setFloat(value);
}

void setNoData(FormatCodecTransparency& property, std::int32_t value) {
    property.setColors32(1, reinterpret_cast<const std::uint8_t*>(&value));
}

void setNoData(FormatCodecTransparency& property, float value) {
    setNoData(property, std::bit_cast<std::int32_t>(value));
}

} // namespace Pictor
