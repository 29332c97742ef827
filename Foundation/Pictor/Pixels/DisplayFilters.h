// Filters that prepare a source for pasting: one lets a pixel copier skip what is transparent, one cuts off
// what lies outside of the destination.
#pragma once

#include "Pictor/Pixels/ImageFilter.h"

#include <array>

namespace Pictor {

class DataBuffer;
class PixelCopier;

// Whether a model has transparent values, for which a key colour must stand in a transparent paste.
bool needsKeyColorMapping(const DataModel& model);

// Whether a rectangle lies wholly in an image.
bool regionInsideImage(const Size2i& imageSize, const Size2i& size, const Size2i& origin);

// Gives all transparent pixels one value, the key, and no opaque pixel that value.
class KeyColorMapper : public ImageFilter {
public:
    explicit KeyColorMapper(RowProviderPtr input);

    const ImagePixel& keyColor() const { return m_key; }
    void nextRow(DataBuffer& row) override;
    int rowsLeft() const override { return m_rowsLeft; }
    void convertPixel(ImagePixel& pixel) const override;

private:
    int m_rowsLeft;
    ImagePixel m_key;
    bool m_active;
    std::array<std::uint8_t, 256> m_values; // of palette and gray pixels
};

// Delivers the part of a source that lies inside the bounds when its first pixel is put at the region's
// corner. The region becomes that part. Without one the filter is not valid.
class InputClipFilter : public ImageFilter {
public:
    InputClipFilter(const Rectangle2i& bounds, RowProviderPtr input, Rectangle2i& region);
    ~InputClipFilter() override;

    void nextRow(DataBuffer& row) override;
    int rowsLeft() const override { return m_rowsLeft; }

private:
    std::unique_ptr<DataBuffer> m_line;
    std::unique_ptr<PixelCopier> m_copier;
    int m_firstColumn = 0;
    int m_rowsLeft = 0;
};

} // namespace Pictor
