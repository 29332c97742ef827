/*
 * Converts rows to the wanted color model through filters connected in the constructor, then
 * adjusts each row as it is pulled.
 */
#include "Bedrock/Raster/DisplayPipe.h"

#include "Bedrock/Raster/ImageFiles.h"
#include "Pictor/Pixels/ConversionFilter.h"

using namespace Pictor;

namespace {

// `leastAlpha` is 0 or `opaque`. Returns whether a pixel is transparent.
PICTOR_VECTORISED bool toPixelWords(std::byte* row, int width, std::uint32_t leastAlpha) {
    std::uint32_t common = opaque;
    for (int x = 0; x < width; ++x) {
        const auto pixel = loadPixel<std::uint32_t>(row, x);
        // Alpha 1 already becomes 255; only alpha 0 takes `leastAlpha`.
        const std::uint32_t alpha = pixel & opaque ? opaque : leastAlpha;
        storePixel(row, x, exchangeOuter(pixel) | alpha);
        common &= alpha;
    }
    return common == 0;
}

} // namespace

DisplayPipe::DisplayPipe(RowProviderPtr rows, ModelKind mode, bool* sawTransparent) {
    if (sawTransparent) *sawTransparent = false;
    if (mode == ModelKind::Bitonal) {
        connectInput(withModel(std::move(rows), BitonalModel()));
        init(input().size());
    } else {
        connectInput(withModel(Raster::withRedFirst(std::move(rows)), RgbModel()));
        init(input().size(), RgbModel());
        if (input().dataModel()->bitsUsed() == 32) m_sawTransparent = sawTransparent;
    }
}

void DisplayPipe::nextRow(DataBuffer& row) {
    input().nextRow(row);
    if (dataModel()->kind() != ModelKind::Rgb) return;
    // Without a flag `leastAlpha` is `opaque`, so no alpha comes out as 0, the call returns false
    // and the null pointer is not followed.
    if (toPixelWords(row.data(), size().width, m_sawTransparent ? 0 : opaque)) *m_sawTransparent = true;
}
