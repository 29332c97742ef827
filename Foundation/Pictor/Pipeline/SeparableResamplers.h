// Filters that change one dimension of an image with a resampling kernel. `createScaleFilter` chooses and
// chains them; use them directly only to resample in one particular way.
//
// The output has the model of the input, converted to the family if it has another one. A constructor throws
// ImageFilterException* if there is no such conversion. With a kernel that it does not accept, or a length
// below 1, the filter is not valid and has no rows.
#pragma once

#include "Pictor/Pipeline/PixelSamples.h"
#include "Pictor/Pipeline/RowWindow.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Pixels/ImageFilter.h"

namespace Pictor {

// What both directions share: the connection of the input, and the way from a row to floats and back.
class SeparableResampler : public ImageFilter {
public:
    int rowsLeft() const override { return m_rowsLeft; }
    bool isValid() const override { return m_samples && ImageFilter::isValid(); }

protected:
    // Returns the kernel, or null if the filter is not valid.
    std::unique_ptr<Resampler> setUp(RowProviderPtr source, const Size2i& outputSize, SampleFamily family,
                                     std::unique_ptr<Resampler> kernel, const float* noDataValue);
    void readSamples(float* samples);
    void deliverSums(DataBuffer& row);

    std::unique_ptr<PixelSamples> m_samples;
    std::vector<float> m_sums; // of the output row

private:
    DataBuffer m_line;
    int m_rowsLeft = 0;
};

// Changes the width. Accepts the kernels Triangle to Mitchell. For `noDataValue` see `Summation`.
class XResampler : public SeparableResampler {
public:
    XResampler(SampleFamily family, RowProviderPtr input, int width, ResampleKernel kernel,
               const float* noDataValue = nullptr);
    void nextRow(DataBuffer& row) override;

private:
    ResampleTable m_table;
    std::vector<float> m_source;
};

// Changes the height. The gray family also accepts Flat, and takes Mitchell for any other kernel.
class YResampler : public SeparableResampler {
public:
    YResampler(SampleFamily family, RowProviderPtr input, int height, ResampleKernel kernel,
               const float* noDataValue = nullptr);
    void nextRow(DataBuffer& row) override;

private:
    std::optional<RowWindow<float>> m_window;
    std::vector<WeightedRow> m_rows;
};

// A pass for one family: `RgbXResampler(std::move(rows), 640, ResampleKernel::Mitchell)`.
template <class Pass, SampleFamily family> class ResamplerOf final : public Pass {
public:
    ResamplerOf(RowProviderPtr input, int length, ResampleKernel kernel, const float* noDataValue = nullptr)
        : Pass(family, std::move(input), length, kernel, noDataValue) {}
};

using GrayXResampler = ResamplerOf<XResampler, SampleFamily::Gray>;
using GrayYResampler = ResamplerOf<YResampler, SampleFamily::Gray>;
using Data16XResampler = ResamplerOf<XResampler, SampleFamily::Data16>;
using Data16YResampler = ResamplerOf<YResampler, SampleFamily::Data16>;
using Data32XResampler = ResamplerOf<XResampler, SampleFamily::Data32>;
using Data32YResampler = ResamplerOf<YResampler, SampleFamily::Data32>;
using HalfXResampler = ResamplerOf<XResampler, SampleFamily::Half>;
using HalfYResampler = ResamplerOf<YResampler, SampleFamily::Half>;
using Float32XResampler = ResamplerOf<XResampler, SampleFamily::Float32>;
using Float32YResampler = ResamplerOf<YResampler, SampleFamily::Float32>;
using RgbXResampler = ResamplerOf<XResampler, SampleFamily::Rgb>;
using RgbYResampler = ResamplerOf<YResampler, SampleFamily::Rgb>;
using Rgb5bXResampler = ResamplerOf<XResampler, SampleFamily::Rgb5b>;
using Rgb5bYResampler = ResamplerOf<YResampler, SampleFamily::Rgb5b>;
using RgbInt16XResampler = ResamplerOf<XResampler, SampleFamily::RgbInt16>;
using RgbInt16YResampler = ResamplerOf<YResampler, SampleFamily::RgbInt16>;
using RgbHalfXResampler = ResamplerOf<XResampler, SampleFamily::RgbHalf>;
using RgbHalfYResampler = ResamplerOf<YResampler, SampleFamily::RgbHalf>;
using RgbFloatXResampler = ResamplerOf<XResampler, SampleFamily::RgbFloat>;
using RgbFloatYResampler = ResamplerOf<YResampler, SampleFamily::RgbFloat>;

} // namespace Pictor
