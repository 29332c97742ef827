// Filters that resample 1-bit rows into 8-bit gray. A pixel gets the gray of a clear bit, that of a set bit,
// or one between them by the weight of its set bits. Kernels other than Triangle to Mitchell mean Flat.
//
// A constructor throws ImageFilterException* if the input cannot be converted to 1 bit. With a length below 1
// the filter is not valid and has no rows.
#pragma once

#include "Pictor/Pipeline/RowWindow.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Pixels/ImageFilter.h"

#include <array>
#include <optional>

namespace Pictor {

class BitonalToGrayResampler : public ImageFilter {
public:
    int rowsLeft() const override { return m_rowsLeft; }
    bool isValid() const override { return !m_table.contributions.empty() && ImageFilter::isValid(); }
    void convertPixel(ImagePixel& pixel) const override;

protected:
    // Returns the kernel, or null if the filter is not valid.
    std::unique_ptr<Resampler> setUp(RowProviderPtr source, const Size2i& outputSize, ResampleKernel kernel);
    void deliverSums(DataBuffer& row);

    ResampleTable m_table;     // of the horizontal direction
    std::vector<float> m_sums; // of the output row; 255 where all bits are set

private:
    std::array<std::uint8_t, 256> m_levels = {}; // the gray of each sum
    int m_rowsLeft = 0;
};

// Changes the width.
class BitonalXResampler final : public BitonalToGrayResampler {
public:
    BitonalXResampler(RowProviderPtr input, int width, ResampleKernel kernel);
    void nextRow(DataBuffer& row) override;

private:
    // The source pixels that the taps of an output pixel lie between, both included.
    struct Reach {
        int first;
        int last;
    };

    DataBuffer m_line;
    std::vector<Reach> m_reaches;
};

// Changes the height, then the width.
class BitonalResampler final : public BitonalToGrayResampler {
public:
    BitonalResampler(RowProviderPtr input, const Size2i& outputSize, ResampleKernel kernel);
    void nextRow(DataBuffer& row) override;

private:
    void sumColumns(const ResampleContribution& taps);

    std::optional<RowWindow<std::byte>> m_window;
    std::vector<double> m_columnSums;
    std::vector<float> m_columns; // the same, rounded to halves
};

} // namespace Pictor
