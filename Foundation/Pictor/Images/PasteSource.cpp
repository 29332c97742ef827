/*
 * Turns the rows of a provider into rows that fit an image's data model and edges. The constructor
 * converts the pixels first, then clips what sticks out, and leaves rows null when nothing
 * remains, so callers test for that before they write. makeTransparent comes afterwards, because
 * it chooses the key from the converted model and may wrap the rows once more. The position ends
 * up in image coordinates, also for turned rows.
 */
#include "Pictor/Images/PasteSource.h"

#include "Pictor/Codecs/Framework/RowConversions.h"
#include "Pictor/Images/ImageRep.h"
#include "Pictor/Pixels/ConversionFilter.h"
#include "Pictor/Pixels/DisplayFilters.h"
#include "Pictor/Rows/TileBand.h"
#include "Pictor/Session/Exceptions.h"

#include <utility>

namespace Pictor {

namespace {

bool isSetBitDarker(const BitonalModel& model) {
    const auto [clear, set] = coloursOf(model);
    return brightnessOf(set) < brightnessOf(clear);
}

// The fourth byte of a 24-bit pixel means nothing, but would become its opacity.
RowProviderPtr withOpacity(RowProviderPtr rows) {
    // Copied, because the rows are moved away in the same call that still needs their model.
    const std::unique_ptr<DataModel> model = rows->dataModel()->clone();
    return convertRows(
        std::move(rows), *model, {model->dataType()},
        eachPixel<std::uint32_t, std::uint32_t>([](std::uint32_t pixel) { return pixel | opaque; }));
}

RowProviderPtr converted(RowProviderPtr rows, const DataModel& imageModel, const char* failure) {
    if (rows->dataModel()->kind() == ModelKind::Rgb && rows->dataModel()->bitsUsed() == 24 &&
        imageModel.bitsUsed() > 24)
        rows = withOpacity(std::move(rows));
    if (!insertConversion(rows, imageModel)) throw new ImageException(failure, ImageFailure::WrongModel);
    // All bitonal models are equal, though a set bit is black in some and white in others.
    const auto* const source = dynamic_cast<const BitonalModel*>(rows->dataModel());
    const auto* const target = dynamic_cast<const BitonalModel*>(&imageModel);
    if (!source || !target || isSetBitDarker(*source) == isSetBitDarker(*target)) return rows;
    return convertRows(std::move(rows), *target, {PixelType::Bitonal},
                       [](const std::byte* from, std::byte* to, int width) {
                           // Ten pixels take (10 + 7) / 8 = 2 bytes. The complement also flips the
                           // 6 padding bits behind them, so these are cleared last.
                           const auto bytes = std::size_t(width + 7) / 8;
                           std::memcpy(to, from, bytes);
                           complementBits(to, bytes);
                           clearTrailingBits(to, std::size_t(width));
                       });
}

} // namespace

PasteSource::PasteSource(RowProviderPtr provider, const Size2i& target, ImageRep& image, const char* failure,
                         Orientation orientation)
    : rows(converted(std::move(provider), *image.dataModel(), failure)), position(target) {
    if (!rows) return;
    const Rectangle2i area(target, rows->size());
    // Turned rows cover another rectangle than their position and size suggest, so no area is
    // named for them.
    rows->keepPixelsOf(image, orientation == Orientation::TopLeft ? &area : nullptr);
    const Size2i imageSize = image.size();
    // The image as the rows see it: x runs along a line, y from line to line.
    const LineOrder order(orientation);
    const Size2i bounds = order.columns ? Size2i{imageSize.height, imageSize.width} : imageSize;
    // Mirrors a corner within the bounds and is its own inverse. It reads the size of the rows at
    // the time of the call, so after clipping it works with the clipped size. With mirrored bounds
    // 100 wide, 30 pixels at x 80 give 100 - 80 - 30 = -10; clipped to 20 pixels at x 0, they give
    // 100 - 0 - 20 = 80 again.
    const auto flipped = [&](Size2i corner) {
        if (order.mirrored) corner.width = bounds.width - corner.width - rows->size().width;
        if (order.reversed) corner.height = bounds.height - corner.height - rows->size().height;
        return corner;
    };
    const Size2i corner = flipped(order.columns ? Size2i{position.height, position.width} : position);
    if (regionInsideImage(bounds, rows->size(), corner)) return;
    Rectangle2i region(corner, rows->size());
    rows = std::make_unique<InputClipFilter>(Rectangle2i({0, 0}, bounds), std::move(rows), region);
    if (!rows->isValid()) {
        rows.reset();
        return;
    }
    position = flipped(region.origin());
    if (order.columns) std::swap(position.width, position.height);
}

void PasteSource::makeTransparent() {
    if (!rows) return;
    const DataModel& model = *rows->dataModel();
    transparent = model.kind() == ModelKind::Bitonal || needsKeyColorMapping(model);
    key = ImagePixel(model.dataType());
    // Bitonal and RGB rows keep the key made from their data type; other kinds get one from the
    // mapper, read before the mapper is moved into rows.
    if (!transparent || model.kind() == ModelKind::Bitonal || model.kind() == ModelKind::Rgb) return;
    auto mapper = std::make_unique<KeyColorMapper>(std::move(rows));
    key = mapper->keyColor();
    rows = std::move(mapper);
}

} // namespace Pictor
