/*
 * Crops and pads a stream of rows to a box. The constructor works out how a row is composed and
 * drops the input rows above the box. After that, nextRow() pulls an input row where the box lies
 * on the input and writes plain fill color elsewhere. Input rows come strictly in order, so
 * m_rowsDelivered is enough to tell which one is next.
 */
#include "Pictor/Pipeline/AlignToBox.h"

#include "Pictor/Pipeline/Rounding.h"
#include "Pictor/Pixels/ConversionFilter.h"
#include "Pictor/Rows/BitRuns.h"
#include "Pictor/Rows/RowComposers.h"
#include "Pictor/Rows/RowOperations.h"

namespace Pictor {

AlignToBox::AlignToBox(RowProviderPtr source, const Size2i& origin, const Size2i& boxSize,
                       const ImagePixel& fillColor)
    : m_origin(origin), m_fillColor(fillColor) {
    if (fillColor.dataType == PixelType::Rgba && source->dataModel()->kind() != ModelKind::Rgb)
        source = withModel(std::move(source), RgbModel());
    connectInput(std::move(source));
    init(checkedOutputSize(boxSize.width, boxSize.height, *input().dataModel()));
    m_line.resize(int(input().rowBytes()));
    m_copier = createPixelCopier(dataModel()->pixelSizeCode());

    const Size2i sourceSize = input().size();
    // Widened first, because negating the smallest int would overflow.
    m_lead = int(std::clamp<std::int64_t>(-std::int64_t(origin.width), 0, std::max(boxSize.width, 0)));
    // With an origin of -5, a box 8 wide and an input 10 wide, m_lead is 5 and min(10, 8 - 5) = 3
    // pixels are copied. An input entirely beside the box gives 0.
    m_copyCount = std::max(std::min(sourceSize.width - std::max(origin.width, 0), boxSize.width - m_lead), 0);
    for (int y = 0; y < std::min(origin.height, sourceSize.height); ++y) skipRowOf(input(), m_line);
}

AlignToBox::~AlignToBox() = default;

void AlignToBox::nextRow(DataBuffer& row) {
    if (rowsLeft() < 1) return;
    const int width = size().width;
    const std::int64_t sourceRow = std::int64_t(m_origin.height) + m_rowsDelivered;
    int written = 0;
    if (sourceRow >= 0 && sourceRow < input().size().height && m_copyCount > 0) {
        input().nextRow(m_line);
        m_copier->fill(row.data(), 0, m_fillColor.value, m_lead);
        m_copier->copy(row.data(), m_lead, m_line.constData(), std::max(m_origin.width, 0), m_copyCount);
        written = m_lead + m_copyCount;
    }
    m_copier->fill(row.data(), written, m_fillColor.value, width - written);
    if (dataModel()->hasPixelSizeCode(PixelSize::Bits1)) clearTrailingBits(row.data(), std::size_t(width));
    ++m_rowsDelivered;
}

} // namespace Pictor
