// Filters that mirror rows or turn them by quarters. The first output row may need the last input row, so
// each stores its whole input in an image while it is constructed, unless the orientation is TopLeft. They
// throw what images throw.
#pragma once

#include "Pictor/Pipeline/RowSources.h"

namespace Pictor {

// Delivers the input as `ImageRep::read` delivers an image in that orientation.
class Orient final : public BufferedFilter {
public:
    Orient(RowProviderPtr input, Orientation orientation);

private:
    std::vector<std::byte> m_pixels; // of a small input
};

// The inverse: makes rows that a file stores in that orientation upright.
class ReorientFilter final : public BufferedFilter {
public:
    ReorientFilter(RowProviderPtr input, Orientation orientation);
};

} // namespace Pictor
