#pragma once

#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"

namespace Pictor {

// The pixels have an alpha channel. A write frame stores it only when this property is set on it.
class TargaTransparency : public ClonedProperty<TargaTransparency, FormatCodecTransparency> {
public:
    TargaTransparency() : ClonedProperty(TransparencyKind::AlphaChannel) {
        giveName(*this, {.name = 13104, .flagB = 1});
    }
};

} // namespace Pictor
