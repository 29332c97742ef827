// A GeoTIFF of one pixel that only carries the placement of another image, as the GeoJP2 box of a JPEG 2000
// file does. `size` is always that of the other image.
#pragma once

#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Codecs/Tiff/GeoTiffCorrelation.h"

namespace Pictor {

// Returns nothing unless the block holds a valid placement that does not mirror the image.
std::optional<GeoTiffCorrelation> readGeoTiffBlock(const BoundedReader& block, const Size2i& size);

// Returns no bytes when libgeotiff is missing.
std::vector<std::uint8_t> makeGeoTiffBlock(const FormatCodecGeoCorrelation& placement, const Size2i& size);

} // namespace Pictor
