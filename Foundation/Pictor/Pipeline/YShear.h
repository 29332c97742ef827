// Moves every column up or down by an amount proportional to its position: with the factor s, the pixel
// (x, y) lands in row y - s * x + c, where c keeps all rows from being negative. The filter keeps a window of
// as many input rows as the columns move, and works on 8-bit gray or RGBA. `TiledYShear` serves other models
// and windows too large for memory.
#pragma once

#include "Pictor/Pipeline/XShear.h"

namespace Pictor {

// A window of rows. As a DataBuffer it is its newest row.
class ScrollingDataBuffer final : public DataBuffer {
public:
    ~ScrollingDataBuffer() override { m_block = nullptr; }

    // Discards the old rows. `rowCount` is at least 1.
    void setRows(int rowCount, int rowBytes);
    // The oldest row becomes the newest; no bytes move.
    void scroll();
    // Oldest first.
    const std::vector<void*>& rows() const { return m_rows; }

private:
    std::vector<std::byte> m_bytes;
    std::vector<void*> m_rows;
};

class YShear : public ImageFilter, public ShearInterface {
public:
    // `pixel` is Gray or Rgb. Without `keepAlpha` the opacity of a pixel is not blended. Throws as XShear
    // does.
    YShear(ShearedPixel pixel, ShearKind kind, RowProviderPtr input, double shear,
           const ImagePixel& background, bool keepAlpha);
    ~YShear() override;

    void nextRow(DataBuffer& row) override;
    int rowsLeft() const override { return size().height - m_rowsDelivered; }
    void skipRows(int count) override;

private:
    void planColumns(ShearKind kind, double shear);
    void compose(std::byte* target);
    void refill();

    ScrollingDataBuffer m_window;
    ImagePixel m_background;
    std::unique_ptr<PixelCopier> m_copier;
    std::vector<int> m_windowRows; // the one that each column is taken from
    // Only when it interpolates:
    std::unique_ptr<RowShearer> m_shearer;
    std::vector<std::uint8_t> m_shares; // 256 for each column
    std::vector<std::uint8_t> m_carries;
    const bool m_blendsAlpha;
    int m_rowsRead = 0;
    int m_rowsDelivered = 0;
};

template <ShearedPixel pixel, ShearKind kind> class YShearOf final : public YShear {
public:
    YShearOf(RowProviderPtr input, double shear, const ImagePixel& background, bool keepAlpha = true)
        : YShear(pixel, kind, std::move(input), shear, background, keepAlpha) {}
};

using GrayYShearInterpolated = YShearOf<ShearedPixel::Gray, ShearKind::Interpolated>;
using GrayYShearRounded = YShearOf<ShearedPixel::Gray, ShearKind::Rounded>;
using RgbYShearInterpolated = YShearOf<ShearedPixel::Rgb, ShearKind::Interpolated>;
using RgbYShearRounded = YShearOf<ShearedPixel::Rgb, ShearKind::Rounded>;

} // namespace Pictor
