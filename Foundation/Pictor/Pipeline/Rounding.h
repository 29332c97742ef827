// Conversions of positions and lengths to whole pixels that are defined for every double.
#pragma once

#include "Pictor/Pixels/Geometry.h"

namespace Pictor {

class DataModel;

// Each saturates at the limits of an int; NaN gives the lowest.
int truncateToInt(double value);
int ceilToInt(double value);
// Halves are rounded up: -2.5 gives -2.
int roundToInt(double value);

// The output size of a filter, computed in doubles. Throws PICTORException* if the height, or a row of
// `model` pixels in bytes, does not fit into an int.
Size2i checkedOutputSize(double width, double height, const DataModel& model);

} // namespace Pictor
