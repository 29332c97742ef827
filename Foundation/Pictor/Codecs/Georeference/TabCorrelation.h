// The TAB file (.tab), which is only read: text below 1 MB whose control points give the placement,
//
//     (ground x, ground y) (column, row) ...
//
// one a line; the first 100 count. All other lines are passed over. The image is taken as not turned.
#pragma once

#include "Pictor/Codecs/Georeference/ExternalCorrelation.h"

namespace Pictor {

class FormatCodecTabCorrelation
    : public ClonedProperty<FormatCodecTabCorrelation, FormatCodecExternalCorrelationBase> {
public:
    // Valid when the file was found. The resolver may be null.
    FormatCodecTabCorrelation(const ImageFormatCodec* codec, const FileSpecifier& image,
                              ReadArgument* resolver);

    void readSideCar() override;
};

} // namespace Pictor
