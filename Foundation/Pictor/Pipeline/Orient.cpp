/*
 * Both filters store their whole source in an image at construction, because an orientation may
 * need the last row first. `Orient` stores the rows as they come and turns them on reading;
 * `ReorientFilter` turns them on writing. With `TopLeft` the source is delivered directly.
 */
#include "Pictor/Pipeline/Orient.h"

#include "Pictor/Images/Image.h"
#include "Pictor/Images/TiledImage.h"

namespace Pictor {

Orient::Orient(RowProviderPtr source, Orientation orientation) {
    if (orientation == Orientation::TopLeft) {
        deliver(std::move(source));
        return;
    }
    const Size2i sourceSize = source->size();
    const DataModel& model = *source->dataModel();
    Size2i tile;
    tileSizeForPolicy(model.defaultTilingPolicy(), tile.width, tile.height);
    std::unique_ptr<Image> image;
    // With 256-pixel tiles, 512 x 512 still goes into the single buffer, but 513 x 10 does not.
    if (sourceSize.width > 2 * tile.width || sourceSize.height > 2 * tile.height) {
        image = std::make_unique<Image>(sourceSize, model, ImagePixel(model.dataType()));
    } else {
        // A member, since rows are read from it after the constructor ends.
        m_pixels.resize(std::size_t(source->rowBytes()) * std::size_t(sourceSize.height));
        image = std::make_unique<Image>(m_pixels.data(), std::ssize(m_pixels), int(source->rowBytes()),
                                        sourceSize, model);
    }
    image->paste(std::move(source), {0, 0}, /*transparent=*/false);
    deliver(std::make_unique<DeadmanImageRowProvider>(std::move(image), orientation));
}

ReorientFilter::ReorientFilter(RowProviderPtr source, Orientation orientation) {
    if (orientation == Orientation::TopLeft) {
        deliver(std::move(source));
        return;
    }
    const DataModel& model = *source->dataModel();
    // A 300 x 200 source with transposed orientation needs a 200 x 300 image.
    const Size2i uprightSize = orientedSize(source->size(), orientation);
    auto image = std::make_unique<Image>(uprightSize, model, ImagePixel(model.dataType()));
    static_cast<TiledImage&>(*image->rep()).pasteRegion(std::move(source), {0, 0}, orientation);
    deliver(std::make_unique<DeadmanImageRowProvider>(std::move(image)));
}

} // namespace Pictor
