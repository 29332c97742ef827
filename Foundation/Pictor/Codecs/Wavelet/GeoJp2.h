// The placement of a JPEG 2000 image in its GeoJP2 box, which holds a GeoTIFF of one pixel. A datum and
// projection that no EPSG code stands for are kept in the citation, as "Datum = ...|Projection = ...".
#pragma once

#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Codecs/Wavelet/WaveletPlacement.h"

namespace Pictor {

// Returns the defaults unless the box holds a placement. `size` is that of the image.
WaveletPlacement readGeoJp2(const BoundedReader& geoTiff, const Size2i& size);

// Where datum and projection name a system, they go before `epsgCode`. Returns no bytes when the numbers
// place no image, or libgeotiff is missing.
std::vector<std::uint8_t> makeGeoJp2(const WaveletPlacement& placement, const Size2i& size);

// Sets datum and projection to the names of the system that `epsgCode` stands for.
void nameSystem(WaveletPlacement& placement);

} // namespace Pictor
