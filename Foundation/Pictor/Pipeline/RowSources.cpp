#include "Pictor/Pipeline/RowSources.h"

#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageRep.h"
#include "Pictor/Pipeline/ShearInterface.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Rows/BitRuns.h"
#include "Pictor/Rows/RowOperations.h"

namespace Pictor {

BlankSource::BlankSource(const Size2i& size, const ImagePixel& pixel, const DataModel& model)
    : m_size(size), m_pixel(pixel), m_model(model.clone()),
      m_copier(createPixelCopier(model.pixelSizeCode())), m_rowsLeft(size.height) {}

BlankSource::~BlankSource() = default;

void BlankSource::nextRow(DataBuffer& row) {
    if (m_rowsLeft < 1) return;
    m_copier->fill(row.data(), 0, m_pixel.value, m_size.width);
    if (m_model->hasPixelSizeCode(PixelSize::Bits1)) clearTrailingBits(row.data(), std::size_t(m_size.width));
    --m_rowsLeft;
}

DeadmanImageRowProvider::DeadmanImageRowProvider(std::unique_ptr<Image> image, Orientation orientation)
    : m_image(std::move(image)) {
    if (m_image) m_reader = m_image->rep()->read(m_image->rep()->size(), {0, 0}, orientation);
    if (!m_reader) m_image.reset();
}

DeadmanImageRowProvider::~DeadmanImageRowProvider() = default;

void DeadmanImageRowProvider::nextRow(DataBuffer& row) {
    if (m_reader) m_reader->nextRow(row);
}

void BufferedFilter::nextRow(DataBuffer& row) {
    if (rowsLeft() > 0) input().nextRow(row);
}

void BufferedFilter::deliver(RowProviderPtr reader) {
    connectInput(std::move(reader));
    init(input().size());
}

ImagePixel BufferedFilter::clearColorFor(const RowProviderInterface& rows, const ImagePixel& background) {
    ImagePixel color = convertedThrough(rows, background);
    if (rows.dataModel()->kind() == ModelKind::Plain) color.dataType = rows.dataModel()->dataType();
    return color;
}

} // namespace Pictor
