// All side-cars of one image, read or written together. ReadFrameBase and WriteFileBase call these for every
// codec.
#pragma once

#include "Pictor/Codecs/Georeference/Correlation.h"

namespace Pictor {

class ImageFormatCodec;
class ReadArgument;
class ReadSource;

// The side-cars that an image may have, found or not, and none read yet: its world file, its resource file
// and, for reading, its TAB file. The resolver may be null.
class CorrelationPropertySetIterator : public FormatCodecPropertySetIterator {
public:
    CorrelationPropertySetIterator(bool forWriting, const ImageFormatCodec* codec, const FileSpecifier& image,
                                   ReadArgument* resolver);
};

// What a format tells its side-cars before they are read.
struct SideCarDefaults {
    // From the image's resolution. They stay where a side-car names no size or no units.
    Vector2d pixelSize = {1, 1};
    GroundUnits units = GroundUnits::Unknown;
    // With any other kind a resource file's quarter turns do not count.
    ModelKind mode = ModelKind::Bitonal;
};

// Returns the valid placements that lie beside the source's file; none for a stream. `size` is that of the
// upright image.
PropertyArray readSideCars(const ReadSource& source, const Size2i& size, const SideCarDefaults& defaults);

// Stores the valid correlations among `placements` for an image that was written; `image` is unset for a
// stream.
// - A side-car whose path the caller chose is written there.
// - A side-car that was read with another image is written beside this one. The other image's stays as it is.
// - If that leaves the placement unstored (it came from a TAB file or a header) or stored in part (it came
//   from a resource file), the first one is written as a world file.
// Arc-seconds and radians are written as degrees. Throws FileIOException*.
void writeSideCars(const PropertyArray& placements, const FileSpecifier& image, const Size2i& size,
                   std::uint32_t bitsPerPixel);

} // namespace Pictor
