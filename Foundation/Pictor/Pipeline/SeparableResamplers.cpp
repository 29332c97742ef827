#include "Pictor/Pipeline/SeparableResamplers.h"

#include "Pictor/Pipeline/Rounding.h"

namespace Pictor {

namespace {

std::unique_ptr<Resampler> generalKernel(ResampleKernel kernel) {
    return isGeneralKernel(kernel) ? createResampler(kernel) : nullptr;
}

std::unique_ptr<Resampler> verticalKernel(SampleFamily family, ResampleKernel kernel) {
    if (family != SampleFamily::Gray || isGeneralKernel(kernel)) return generalKernel(kernel);
    return createResampler(kernel == ResampleKernel::Flat ? kernel : ResampleKernel::Mitchell);
}

} // namespace

std::unique_ptr<Resampler> SeparableResampler::setUp(RowProviderPtr source, const Size2i& outputSize,
                                                     SampleFamily family, std::unique_ptr<Resampler> kernel,
                                                     const float* noDataValue) {
    connectInput(convertedTo(family, std::move(source)));
    init(checkedOutputSize(outputSize.width, outputSize.height, *input().dataModel()));
    if (!kernel || isEmpty(outputSize) || isEmpty(input().size())) return nullptr;
    m_samples = createPixelSamples(family, *dataModel(), noDataValue);
    m_sums.resize(paddedToBlocks(std::size_t(outputSize.width) * std::size_t(m_samples->channels)));
    m_line.resize(int(input().rowBytes()));
    m_rowsLeft = outputSize.height;
    return kernel;
}

void SeparableResampler::readSamples(float* samples) {
    input().nextRow(m_line);
    m_samples->unpack(m_line.constData(), samples, input().size().width);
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
    m_source.resize(std::size_t(source.width) * std::size_t(m_samples->channels));
}

void XResampler::nextRow(DataBuffer& row) {
    if (rowsLeft() < 1) return;
    readSamples(m_source.data());
    sumAcross(m_samples->across, m_samples->channels, m_table, m_source.data(), m_sums.data());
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
    sumDown(m_samples->down, m_rows, m_sums.data(), m_sums.size());
    deliverSums(row);
}

} // namespace Pictor
