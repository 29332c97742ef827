/*
 * Output rows are put together from a window of input rows, with each column taking its pixel from
 * a fixed row of that window. The constructor brings input and background to one model, fills the
 * window with background, plans the columns and reads the first input row. Every row delivered or
 * skipped is followed by a refill, so the window is ready whenever compose runs. When
 * interpolating, m_carries also passes from one composed row to the next, so rows must be composed
 * in order.
 */
#include "Pictor/Pipeline/YShear.h"

#include "Pictor/Pipeline/PixelSamples.h"
#include "Pictor/Pipeline/Rounding.h"
#include "Pictor/Pixels/ConversionFilter.h"
#include "Pictor/Rows/RowOperations.h"
#include "Pictor/Session/Exceptions.h"

#include <cmath>

namespace Pictor {

namespace {

constexpr std::size_t alphaByte = 3;

void checkBackground(bool isGray, ShearKind kind, PixelType type) {
    if (isGray && type != PixelType::Gray)
        throw new ImageFilterException("GrayYShearInterpolated", FilterFailure::WrongModel);
    if (!isGray && type != PixelType::Rgba && type != PixelType::RgbaSwapped)
        throw new ImageFilterException(kind == ShearKind::Rounded ? "RgbYShearRounded"
                                                                  : "RgbYShearInterpolated",
                                       FilterFailure::WrongModel);
}

// Copies `bytes` from `offset` on of each column's pixel out of its row of the window.
template <std::size_t pixelBytes, std::size_t offset = 0, std::size_t bytes = pixelBytes>
void gatherColumns(std::byte* target, const std::vector<void*>& rows, const std::vector<int>& rowOfColumn) {
    // The offset is the same in the target and in the window row, so a pixel keeps its column and
    // only its row changes.
    std::size_t at = offset;
    for (const int row : rowOfColumn) {
        std::memcpy(target + at, static_cast<const std::byte*>(rows[std::size_t(row)]) + at, bytes);
        at += pixelBytes;
    }
}

} // namespace

void ScrollingDataBuffer::setRows(int rowCount, int rowBytes) {
    m_block = nullptr;
    m_size = 0;
    m_rows.clear();
    m_bytes = {};
    // The window then stays empty and scroll does nothing.
    if (rowBytes < 1) return;
    m_bytes.resize(std::size_t(rowCount) * std::size_t(rowBytes));
    for (std::size_t at = 0; at < m_bytes.size(); at += std::size_t(rowBytes)) m_rows.push_back(&m_bytes[at]);
    m_block = static_cast<std::byte*>(m_rows.back());
    m_size = rowBytes;
}

void ScrollingDataBuffer::scroll() {
    if (m_rows.empty()) return;
    // Rows A, B, C become B, C, A, and the bytes of A are the next to be overwritten.
    std::rotate(m_rows.begin(), m_rows.begin() + 1, m_rows.end());
    m_block = static_cast<std::byte*>(m_rows.back());
}

YShear::YShear(ShearedPixel pixel, ShearKind kind, RowProviderPtr source, double shear,
               const ImagePixel& background, bool keepAlpha)
    : m_blendsAlpha(keepAlpha) {
    const bool isGray = pixel == ShearedPixel::Gray;
    connectInput(isGray ? withModel(std::move(source), RgbGrayModel())
                        : convertedTo(SampleFamily::Rgb, std::move(source)));
    const auto [width, height] = input().size();
    // A width of 5 and a shear of 0.3 give ceil(4 * 0.3) = 2 extra rows.
    init(checkedOutputSize(width, height + std::ceil((width - 1) * std::abs(shear)), *input().dataModel()));
    m_background = convertedThrough(input(), background);
    checkBackground(isGray, kind, m_background.dataType);

    m_copier = createPixelCopier(dataModel()->pixelSizeCode());
    // One row more than the shear adds: 2 extra rows make a window of 3, with the newest at index
    // 2. A column taken from index 0 thus appears 2 rows lower than one taken from index 2.
    m_window.setRows(size().height - height + 1, int(input().rowBytes()));
    // Until input rows have scrolled in, the older places stand for background above the image.
    for (void* row : m_window.rows()) m_copier->fill(row, 0, m_background.value, width);
    planColumns(kind, shear);
    refill();
}

YShear::~YShear() = default;

void YShear::planColumns(ShearKind kind, double shear) {
    const int width = size().width;
    const int pixelBytes = dataModel()->bitsPerPixel() / 8;
    if (kind == ShearKind::Interpolated) {
        m_shearer = createRowShearer(dataModel()->pixelSizeCode(), width * pixelBytes);
        m_shares.resize(256 * std::size_t(width));
    }
    for (int column = 0; column < width; ++column) {
        const double shift = lineShift(column, width, shear);
        // A shift of 1.25 takes row 2 when interpolating, which leaves 0.75 for the share table;
        // rounded, it takes row 1.
        m_windowRows.push_back(m_shearer ? ceilToInt(shift) : roundToInt(shift));
        if (!m_shearer) continue;
        std::uint8_t* const shares = &m_shares[256 * std::size_t(column)];
        fillShareTable(shares, m_windowRows.back() - shift);
        // No row has been composed yet, so the carries start as if one of pure background had come
        // before.
        for (int i = 0; i < pixelBytes; ++i) m_carries.push_back(shares[m_background.value[i]]);
    }
}

void YShear::nextRow(DataBuffer& row) {
    compose(row.data());
    refill();
    ++m_rowsDelivered;
}

void YShear::skipRows(int count) {
    // Without a shearer nothing passes between rows, and moving the window on is enough.
    for (int i = 0; i < count; ++i) {
        // The next row takes the carries of the last one skipped.
        if (m_shearer && i == count - 1) compose(DataBuffer(int(rowBytes())).data());
        refill();
    }
    m_rowsDelivered += count;
}

void YShear::compose(std::byte* target) {
    const std::vector<void*>& rows = m_window.rows();
    const bool isGray = dataModel()->hasPixelSizeCode(PixelSize::Bits8);
    if (m_shearer) {
        m_shearer->shearColumns(target, rows.data(), m_windowRows.data(), m_shares.data(), m_carries.data());
        // This has to follow the shear, so that the opacity taken whole from the window row is the
        // one that stays.
        if (!isGray && !m_blendsAlpha) gatherColumns<4, alphaByte, 1>(target, rows, m_windowRows);
    } else if (isGray) {
        gatherColumns<1>(target, rows, m_windowRows);
    } else {
        gatherColumns<4>(target, rows, m_windowRows);
    }
}

void YShear::refill() {
    m_window.scroll();
    // Columns that were moved down still need rows after the input has ended; background scrolls
    // in for them.
    if (m_rowsRead == input().size().height)
        return m_copier->fill(m_window.data(), 0, m_background.value, size().width);
    input().nextRow(m_window);
    ++m_rowsRead;
}

} // namespace Pictor
