// Every conversion between colour models. Each takes the input and the two models concerned, and answers the
// filter, or the input itself when nothing has to be done.
#pragma once

#include "Pictor/Pixels/RowProvider.h"

namespace Pictor {

using Conversion = RowProviderPtr(RowProviderPtr input, const DataModel& from, const DataModel& to);

// 8-bit RGB, gray and bitonal
Conversion rgbToGray, swabRgb32, rgb8ToRgb16f, rgb8ToRgb32f, convertToRgb, convertGrayTo, convertBitonalTo;

// 16-bit, half and float RGB, and palettes
Conversion convertToRgb16i, convertToRgb16f, convertToRgb32f, rgb16iToGray, rgb16iToRgb8, swabRgb16x,
    rgb16fToGray, rgb16fToRgb32f, rgb32fToGray, rgb32fToRgb16f, convertPaletteTo, convertToPalette;

// packed RGB
Conversion rgb5bToGray, rgb5bToRgb8, rgb5bToRgb16f, rgb5bToRgb32f, swabRgb5b, convertToRgb5b, rgb10ToGray,
    rgb10ToRgb8, rgb10ToRgb16f, rgb10ToRgb32f, swabRgb10, convertToRgb10;

// 16-bit and 32-bit gray
Conversion convertGray16iTo, convertGray16fTo, convertGray32fTo, convertGray32iTo, convertToGray16i,
    convertToGray16f, convertToGray32f, convertToGray32i;

// for display
Conversion convertHdrToDisplay;

} // namespace Pictor
