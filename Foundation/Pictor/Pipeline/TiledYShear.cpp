#include "Pictor/Pipeline/TiledYShear.h"

#include "Pictor/Images/Image.h"
#include "Pictor/Images/TiledImage.h"
#include "Pictor/Pipeline/FilterFactory.h"
#include "Pictor/Pipeline/Rounding.h"
#include "Pictor/Pipeline/XShear.h"

namespace Pictor {

namespace {

// The rounded classes of the factory would convert some models; here the pixels have to stay the image's.
RowProviderPtr shearColumns(RowProviderPtr columns, double shear, const ImagePixel& background) {
    if (TiledYShear::blendsColumns(columns->dataModel()->kind()))
        return createShearFilter(std::move(columns), shear, background);
    return std::make_unique<XShear>(ShearedPixel::Any, ShearKind::Rounded, std::move(columns), shear,
                                    background);
}

} // namespace

TiledYShear::TiledYShear(RowProviderPtr source, double shear, const ImagePixel& background) {
    const Size2i sourceSize = source->size();
    const DataModel& model = *source->dataModel();
    const int height = shearedSize(transposed(sourceSize), shear).width;
    const Size2i outputSize = checkedOutputSize(sourceSize.width, height, model);
    const ImagePixel clearColor = clearColorFor(*source, background);
    const TilingPolicy tiling =
        model.hasPixelSizeCode(PixelSize::Bits1) ? TilingPolicy::Tiles512 : TilingPolicy::Tiles128;
    auto image = std::make_unique<Image>(outputSize, model, clearColor, tiling);

    // The image is read and written at once. Both sides walk its columns from the left, and a column is read
    // before it is written.
    auto& tiles = static_cast<TiledImage&>(*image->rep());
    const Size2i corner{0, height - sourceSize.height};
    tiles.paste(std::move(source), corner, /*transparent=*/false);
    tiles.pasteRegion(
        shearColumns(tiles.read(sourceSize, corner, Orientation::LeftBottom), -shear, clearColor), {0, 0},
        Orientation::LeftBottom);
    deliver(std::make_unique<DeadmanImageRowProvider>(std::move(image)));
}

bool TiledYShear::blendsColumns(ModelKind kind) {
    return kind == ModelKind::Rgb16i || kind == ModelKind::Rgb16f || kind == ModelKind::Rgb32f ||
           kind == ModelKind::Gray16f;
}

} // namespace Pictor
