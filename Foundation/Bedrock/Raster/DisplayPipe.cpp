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
        const std::uint32_t alpha = pixel & opaque ? opaque : leastAlpha;
        storePixel(row, x, exchangeOuter(pixel) | alpha);
        common &= alpha;
    }
    return common == 0;
}

} // namespace

DisplayPipe::DisplayPipe(RowProviderPtr rows, ModelKind mode, bool* sawTransparent)
    : m_sawTransparent(sawTransparent) {
    if (sawTransparent) *sawTransparent = false;
    connectInput(mode == ModelKind::Bitonal ? withModel(std::move(rows), BitonalModel())
                                            : withModel(Raster::withRedFirst(std::move(rows)), RgbModel()));
    init(input().size());
}

void DisplayPipe::nextRow(DataBuffer& row) {
    input().nextRow(row);
    if (dataModel()->kind() != ModelKind::Rgb) return;
    if (toPixelWords(row.data(), size().width, m_sawTransparent ? 0 : opaque)) *m_sawTransparent = true;
}
