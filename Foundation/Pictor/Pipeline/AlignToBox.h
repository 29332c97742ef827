// Places its input in a box: output pixel (x, y) is input pixel (x + origin.x, y + origin.y) where that
// exists, and the fill color elsewhere.
#pragma once

#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Pixels/ImageFilter.h"

namespace Pictor {

class PixelCopier;

class AlignToBox final : public ImageFilter {
public:
    // An 8-bit RGBA fill color has the input converted to RGB; the bytes of any other are used as they are.
    // Input rows above the box are dropped here.
    AlignToBox(RowProviderPtr input, const Size2i& origin, const Size2i& boxSize,
               const ImagePixel& fillColor);
    ~AlignToBox() override;

    void nextRow(DataBuffer& row) override;
    int rowsLeft() const override { return size().height - m_rowsDelivered; }
    // Every row is one span.
    bool queryFlag() const override { return false; }
    bool columnRange(int& first, int& count) override {
        return RowProviderInterface::columnRange(first, count);
    }
    int queryCount() const override { return 1; }

private:
    const Size2i m_origin;
    const ImagePixel m_fillColor;
    DataBuffer m_line;
    std::unique_ptr<PixelCopier> m_copier;
    int m_lead = 0;      // fill pixels at the start of a row
    int m_copyCount = 0; // input pixels behind them
    int m_rowsDelivered = 0;
};

} // namespace Pictor
