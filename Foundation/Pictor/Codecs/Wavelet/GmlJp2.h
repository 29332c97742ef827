// The placement of a JPEG 2000 image in its GML box. The XML has a "RectifiedGrid": the centre of the
// upper-left pixel
// ("origin"), the steps to the next column and the next row (two times "offsetVector"), and an "srsName" such
// as
//
//     urn:ogc:def:crs:EPSG::32633    http://www.opengis.net/def/crs/EPSG/0/32633
//     EPSG:32633                     http://www.opengis.net/gml/srs/epsg.xml#32633
//
// With the forms of the first line, coordinates stand in the order that the EPSG registry gives the system.
#pragma once

#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Codecs/Wavelet/WaveletPlacement.h"

namespace Pictor {

// Returns the defaults unless the box holds a placement that does not mirror the image.
WaveletPlacement readGmlJp2(const BoundedReader& gml);

} // namespace Pictor
