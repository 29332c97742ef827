// Which properties a TIFF directory has, and which a write frame offers.
#pragma once

#include "Pictor/Codecs/Tiff/TiffProperties.h"

namespace Pictor {

struct TiffListOptions {
    bool allowsLzw = false;
    bool isForWriting = false; // lists what can be set, with defaults, in place of what is there
    TiffDialect dialect = TiffDialect::Plain;
};

// Appends the properties of the handle's current directory, but for its byte order and its placement.
void readTiffProperties(TIFF* tiff, const TiffListOptions& options, FormatCodecPropertySetIterator& list);

} // namespace Pictor
