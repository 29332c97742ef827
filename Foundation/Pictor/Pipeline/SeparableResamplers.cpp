#include "Pictor/Pipeline/SeparableResamplers.h"

#include "Pictor/Pipeline/Rounding.h"
#include "Pictor/Pixels/RowLoops.h"

namespace Pictor {

namespace {

std::unique_ptr<Resampler> generalKernel(ResampleKernel kernel) {
    return isGeneralKernel(kernel) ? createResampler(kernel) : nullptr;
}

std::unique_ptr<Resampler> verticalKernel(SampleFamily family, ResampleKernel kernel) {
    if (family != SampleFamily::Gray || isGeneralKernel(kernel)) return generalKernel(kernel);
    return createResampler(kernel == ResampleKernel::Flat ? kernel : ResampleKernel::Mitchell);
}

// The opacity is the last of four samples.
template <class Pixel> PICTOR_VECTORISED bool areOpaque(const std::byte* pixels, int count) {
    constexpr int alphaShift = 6 * sizeof(Pixel);
    Pixel common = ~Pixel();
    for (int i = 0; i < count; ++i) common &= loadPixel<Pixel>(pixels, i);
    return common >> alphaShift == ~Pixel() >> alphaShift;
}

float weightOf(const ResampleContribution& taps) {
    float total = 0;
    for (const ResampleWeight& tap : taps) total += tap.weight;
    return total;
}

} // namespace

std::unique_ptr<Resampler> SeparableResampler::setUp(RowProviderPtr source, const Size2i& outputSize,
                                                     SampleFamily family, std::unique_ptr<Resampler> kernel,
                                                     const float* noDataValue) {
    connectInput(convertedTo(family, std::move(source)));
    init(checkedOutputSize(outputSize.width, outputSize.height, *input().dataModel()));
    if (!kernel || isEmpty(outputSize) || isEmpty(input().size())) return nullptr;
    m_samples = createPixelSamples(family, *dataModel(), noDataValue);
    m_sums.resize(paddedToBlocks(floatsOf(outputSize.width)));
    m_line.resize(int(input().rowBytes()));
    m_rowsLeft = outputSize.height;
    return kernel;
}

void SeparableResampler::weighByOpacity() {
    if (!isValid()) return;
    const DataModel& model = *dataModel();
    if (model.kind() == ModelKind::Rgb && model.bitsUsed() == 32) m_opaque = 0xFF;
    if (model.kind() == ModelKind::Rgb16i && model.bitsUsed() == 64) m_opaque = 0xFFFF;
}

std::size_t SeparableResampler::floatsOf(int width) const {
    const int channels = m_samples->channels;
    return std::size_t(width) * std::size_t(channels == 4 ? channels + 1 : channels);
}

void SeparableResampler::readSamples(float* samples) {
    input().nextRow(m_line);
    const int width = input().size().width;
    m_samples->unpack(m_line.constData(), samples, width);
    if (m_opaque == 0) return;
    if (!m_isWeighed)
        m_isWeighed = m_opaque == 0xFF ? !areOpaque<std::uint32_t>(m_line.constData(), width)
                                       : !areOpaque<std::uint64_t>(m_line.constData(), width);
    float* weight = samples + 4 * std::size_t(width);
    if (!m_isWeighed) {
        std::fill_n(weight, width, 1.0F);
        return;
    }
    constexpr float least = 1.0F / 1024; // where all is transparent, the hidden colors stay
    const float visible = m_opaque / 64;
    for (float* pixel = samples; pixel != samples + 4 * std::size_t(width); pixel += 4, ++weight) {
        *weight = std::clamp(pixel[3] / visible, least, 1.0F);
        for (int channel = 0; channel < 3; ++channel) pixel[channel] *= *weight;
    }
}

template <class Total> void SeparableResampler::restoreColors(float start, Total totalOf) {
    if (m_opaque == 0) return;
    float* pixel = m_sums.data();
    const int width = size().width;
    if (!m_isWeighed) {
        const float opaque = m_opaque + start;
        for (int x = 0; x < width; ++x) pixel[4 * std::size_t(x) + 3] = opaque;
        return;
    }
    const float* const weights = pixel + 4 * std::size_t(width);
    for (int x = 0; x < width; ++x, pixel += 4) {
        const float total = totalOf(x), weight = weights[x] - start;
        const float factor = weight > 0 ? total / weight : 0;
        for (int channel = 0; channel < 3; ++channel)
            pixel[channel] = (pixel[channel] - start) * factor + start;
        pixel[3] = (pixel[3] - start) / total + start; // the weights of the kernel may add up to less than 1
    }
}

void SeparableResampler::deliverSums(DataBuffer& row) {
    m_samples->pack(m_sums.data(), row.data(), size().width);
    --m_rowsLeft;
}

XResampler::XResampler(SampleFamily family, RowProviderPtr input, int width, ResampleKernel kernel,
                       const float* noDataValue) {
    const Size2i source = input->size();
    const auto resampler =
        setUp(std::move(input), {width, source.height}, family, generalKernel(kernel), noDataValue);
    if (!resampler) return;
    m_table = resampler->buildWeights(source.width, width);
    std::ranges::transform(m_table.contributions, std::back_inserter(m_totals), weightOf);
    m_source.resize(floatsOf(source.width));
}

void XResampler::nextRow(DataBuffer& row) {
    if (rowsLeft() < 1) return;
    readSamples(m_source.data());
    sumAcross(m_samples->across, m_samples->channels, m_table, m_source.data(), m_sums.data());
    if (m_isWeighed)
        sumAcross(m_samples->across, 1, m_table, &m_source[4 * std::size_t(input().size().width)],
                  &m_sums[4 * std::size_t(size().width)]);
    restoreColors(m_samples->across.start, [this](int x) { return m_totals[std::size_t(x)]; });
    deliverSums(row);
}

YResampler::YResampler(SampleFamily family, RowProviderPtr input, int height, ResampleKernel kernel,
                       const float* noDataValue) {
    const Size2i source = input->size();
    auto resampler =
        setUp(std::move(input), {source.width, height}, family, verticalKernel(family, kernel), noDataValue);
    if (resampler) m_window.emplace(std::move(resampler), source.height, height, m_sums.size());
}

void YResampler::nextRow(DataBuffer& row) {
    if (rowsLeft() < 1) return;
    const ResampleContribution taps =
        m_window->advanceTo(size().height - rowsLeft(), [this](float* samples) { readSamples(samples); });
    m_rows.clear();
    for (const ResampleWeight& tap : taps) m_rows.push_back({m_window->row(tap.index), tap.weight});
    const std::size_t samples = std::size_t(size().width) * std::size_t(m_samples->channels);
    sumDown(m_samples->down, m_rows, m_sums.data(), m_isWeighed ? m_sums.size() : samples);
    restoreColors(m_samples->down.start, [total = weightOf(taps)](int) { return total; });
    deliverSums(row);
}

} // namespace Pictor
