// The frame and the rows that JPEG 2000 and ECW have in common: any region, at any smaller size.
#pragma once

#include "Pictor/Codecs/Framework/ReadFileBase.h"
#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Codecs/Wavelet/WaveletView.h"

namespace Pictor {

// Delivers as many bands as the frame's pixels have bytes of data.
class WaveletRowIterator : public BasicRegionRowIterator<SubSamplingRowIteratorInterface> {
public:
    // Without a view all rows are missing.
    WaveletRowIterator(const FrameDescription& frame, std::unique_ptr<WaveletView> view)
        : BasicRegionRowIterator(frame), m_view(std::move(view)) {}

    // Counts three bytes for a pixel of three bands, although `copyRow` writes four.
    int rowBytes() const override { return width() * bandCount(); }
    // Writes no more than the buffer holds.
    void copyRow(DataBuffer& row) override;
    int height() const override { return outputSize().height; }
    int width() const override { return outputSize().width; }
    void begin() override;
    void setSubSampledSize(const Size2i& size) override { m_subSampledSize = size; }
    void clearSubSampling() override { m_subSampledSize.reset(); }

private:
    bool readRow(int y, std::uint8_t* pixels) override;
    int bandCount() const { return int(m_frame.bitsPerPixel / 8); }
    Size2i outputSize() const;

    const std::unique_ptr<WaveletView> m_view;
    std::optional<Size2i> m_subSampledSize;
    std::vector<std::uint8_t> m_line; // the last one read; empty unless the view is set
    int m_linesRead = 0;
    bool m_isLineSound = false;
};

// A format implements `openView` and `addProperties`.
class WaveletFrame : public ReadFrameBase, public SubSamplingInterface {
public:
    enum class FourthBand { Ignored, Alpha };

    // One band is gray, three or four are RGB; any other count has no color model and no rows. Without a view
    // the frame has no size either.
    WaveletFrame(const ReadSource& source, const WaveletView* view, FourthBand fourthBand);

    bool supportsAccess(FrameAccess access) const override { return access != FrameAccess::Tiles; }
    std::unique_ptr<RowIteratorInterface> createRowIterator() override;
    bool chooseSubSampling(const Size2i& full, const Size2i& wanted, Size2i& atOrBelow,
                           Size2i& atOrAbove) override;

protected:
    // A view of its own for a row iterator; may be null.
    virtual std::unique_ptr<WaveletView> openView() const = 0;
};

} // namespace Pictor
