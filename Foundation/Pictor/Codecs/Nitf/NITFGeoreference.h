// The placements of a NITF image. They fix its lower-left corner only: a pixel measures one metre or degree,
// divided by the magnification, whatever the other corners say.
//
// IGEOLO has four corners of 15 characters, clockwise from the upper left. Their form depends on ICORDS:
//
//     U      an MGRS reference
//     G, C   ddmmssN dddmmssE; with C the latitude is geocentric
//     N, S   UTM zone (2), easting (6), northing (7)
//     D      latitude (7) and longitude (8) in signed decimal degrees
#pragma once

#include "Pictor/Codecs/Nitf/NITFProperties.h"

namespace Pictor {

// From the corners; for G and C a rational polynomial model goes before them. Returns nothing when the corner
// is absent, blank or polar.
std::optional<NITFCorrelation> buildNitfCorrelation(const NITFImageHeader& image);
// From the rational polynomial model, in degrees. Returns nothing without one, and when the corners are in
// degrees themselves.
std::optional<NITFCorrelation> buildNitfRpcCorrelation(const NITFImageHeader& image);

} // namespace Pictor
