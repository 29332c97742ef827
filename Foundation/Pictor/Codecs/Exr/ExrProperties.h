// The properties of an OpenEXR frame. They have no names: find them by their class.
#pragma once

#include "Pictor/Codecs/Properties/CodecProperties.h"
#include "Pictor/Pixels/Geometry.h"

#include <array>
#include <string>

namespace Pictor {

enum class ExrPropertyKind : int { FrameType, FrameUsage, DisplayWindow, FrameName, Chromaticities };

class EXRProperty {
public:
    virtual ~EXRProperty() = default;
    virtual ExrPropertyKind exrPropertyKind() const = 0;
};

template <ExrPropertyKind Kind, class Value>
class ExrValueProperty : public ClonedProperty<ExrValueProperty<Kind, Value>>, public EXRProperty {
public:
    explicit ExrValueProperty(Value value)
        : ClonedProperty<ExrValueProperty>(PropertyId::CodecSpecific, PropertyValue::None),
          m_value(std::move(value)) {}
    ExrPropertyKind exrPropertyKind() const override { return Kind; }
    const Value& value() const { return m_value; }

private:
    Value m_value;
};

enum class ExrContent : std::int32_t { Image, CubeMap, LatitudeLongitudeMap, SingleChannel };
enum class ExrUsage : std::int32_t { ChannelData, ColorComposite, Depth };

// Both corners lie inside.
struct ExrWindow {
    Point2d minimum, maximum;
};

// Each is x and y in the CIE diagram.
struct ExrPrimaries {
    std::array<float, 2> red, green, blue, white;
};

using EXRFrameType = ExrValueProperty<ExrPropertyKind::FrameType, ExrContent>;
using EXRFrameUsage = ExrValueProperty<ExrPropertyKind::FrameUsage, ExrUsage>;
using EXRDisplayWindow = ExrValueProperty<ExrPropertyKind::DisplayWindow, ExrWindow>;
using EXRFrameName = ExrValueProperty<ExrPropertyKind::FrameName, std::string>; // of its channel
using EXRChromaticities = ExrValueProperty<ExrPropertyKind::Chromaticities, ExrPrimaries>;

} // namespace Pictor
