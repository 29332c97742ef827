// A Y shear that keeps the data model and needs no window: it copies the input into a tiled image and shears
// the columns of that. With the factor s, the pixel (x, y) lands in row y + s * x + c, the opposite sense of
// `YShear`.
#pragma once

#include "Pictor/Pipeline/RowSources.h"

namespace Pictor {

class TiledYShear final : public BufferedFilter {
public:
    // Reads the whole input. `background` is a pixel of the chain's source or of the input. Throws what
    // images throw, and PICTORException* if the output is too large.
    TiledYShear(RowProviderPtr input, double shear, const ImagePixel& background);

    // Whether columns of such pixels are blended. Others move by whole pixels.
    static bool blendsColumns(ModelKind kind);
};

} // namespace Pictor
