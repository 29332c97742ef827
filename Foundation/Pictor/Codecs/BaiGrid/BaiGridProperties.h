// The placement, the no-data value, the statistics and the legend of a binary grid, as properties.
#pragma once

#include "Pictor/Codecs/Properties/CodecProperties.h"

namespace Pictor {

class BAIGridDataset;

// The names of minimum, maximum, mean and standard deviation.
inline constexpr int baiGridStatisticNameTexts[] = {22110, 22112, 22114, 22116};

// Appends the placement, the transparency, the no-data value unless cells have 8 bits, the sample format and
// the statistics. A grid with a color map adds a boolean that says so, then the set of its domains if it has
// any: texts whose names are the cell values.
void buildBAIGridPropertySet(const BAIGridDataset& dataset, FormatCodecPropertySetIterator& list);

} // namespace Pictor
