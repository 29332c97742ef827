/*
 * Resamples 1-bit rows to gray by adding up the weights of set bits. setUp() connects the input,
 * builds the horizontal weights and fills a table from sums to grays; the filters then compute
 * m_sums, and deliverSums() looks up the grays and counts the row. BitonalXResampler adds taps
 * along one row, while BitonalResampler first combines a window of rows into column sums. If a
 * length is below 1, setUp() leaves the weights empty and no rows to deliver, so nextRow() returns
 * at once.
 */
#include "Pictor/Pipeline/BitonalResamplers.h"

#include "Pictor/Pipeline/Rounding.h"
#include "Pictor/Pipeline/WeightedSums.h"
#include "Pictor/Pixels/ConversionFilter.h"
#include "Pictor/Rows/BitRuns.h"

namespace Pictor {

namespace {

bool isSet(const std::byte* bits, int index) {
    // The highest bit is the leftmost pixel: index 10 tests mask 0x20 in byte 1.
    return std::to_integer<unsigned>(bits[index / 8]) & 0x80 >> index % 8;
}

} // namespace

std::unique_ptr<Resampler> BitonalToGrayResampler::setUp(RowProviderPtr source, const Size2i& outputSize,
                                                         ResampleKernel kernel) {
    connectInput(withModel(std::move(source), BitonalModel()));
    const auto& bitonal = modelOf<BitonalModel>(input());
    const auto [clear, set] = levelsOf(bitonal);
    // Adding 127 rounds to the nearest: grays of 200 and 100 at sum 128 give 38327 / 255 = 150.
    for (int sum = 0; sum < 256; ++sum)
        m_levels[std::size_t(sum)] = std::uint8_t((clear * (255 - sum) + set * sum + 127) / 255);
    RgbGrayModel gray;
    if (bitonal.tableEntry(0) == 0) gray.setTableEntry(clear, 0);
    init(checkedOutputSize(outputSize.width, outputSize.height, gray), gray);
    if (isEmpty(outputSize) || isEmpty(input().size())) return nullptr;

    auto resampler = createResampler(isGeneralKernel(kernel) ? kernel : ResampleKernel::Flat);
    m_table = resampler->buildWeights(input().size().width, outputSize.width);
    m_sums.resize(std::size_t(outputSize.width));
    m_rowsLeft = outputSize.height;
    return resampler;
}

void BitonalToGrayResampler::deliverSums(DataBuffer& row) {
    auto* grays = row.as<std::uint8_t>();
    // Sums start at 0.5, which makes this cast round to the nearest. They are clamped first
    // because the result is an index into the table, and kernels with negative weights can
    // overshoot.
    for (const float sum : m_sums) *grays++ = m_levels[std::size_t(std::clamp(sum, 0.0F, 255.0F))];
    --m_rowsLeft;
}

void BitonalToGrayResampler::convertPixel(ImagePixel& pixel) const {
    ImageFilter::convertPixel(pixel);
    // Takes the two ends of the table, so a converted color matches areas where all bits are set
    // or clear.
    if (pixel.dataType == PixelType::Bitonal) pixel.set(PixelType::Gray, m_levels[pixel.value[0] ? 255 : 0]);
}

BitonalXResampler::BitonalXResampler(RowProviderPtr source, int width, ResampleKernel kernel) {
    const Size2i sourceSize = source->size();
    if (!setUp(std::move(source), {width, sourceSize.height}, kernel)) return;
    m_line.resize(int(input().rowBytes()));
    for (const ResampleContribution& taps : m_table.contributions) {
        Reach reach{sourceSize.width - 1, 0};
        for (const ResampleWeight& tap : taps)
            reach = {std::min(reach.first, tap.index), std::max(reach.last, tap.index)};
        m_reaches.push_back(reach);
    }
}

void BitonalXResampler::nextRow(DataBuffer& row) {
    if (rowsLeft() < 1) return;
    input().nextRow(m_line);
    const std::byte* const bits = m_line.constData();
    const int sourceWidth = input().size().width;
    Reach clearRun{0, -1}; // the last run of clear bits that was found
    for (std::size_t x = 0; x < m_sums.size(); ++x) {
        const Reach reach = m_reaches[x];
        // Looks for a new clear run only if the reach starts behind the known one. With bits 0 to
        // 99 clear, a reach of 10 to 14 is skipped as a whole, while 98 to 102 is summed tap by
        // tap.
        if (reach.first > clearRun.last && !isSet(bits, reach.first)) {
            BitCursor cursor{bits, reach.first};
            int value = 0;
            clearRun = {reach.first, reach.first + scanBitRun(cursor, value, sourceWidth - reach.first) - 1};
        }
        m_sums[x] = 0.5F;
        if (reach.first >= clearRun.first && reach.last <= clearRun.last) continue;
        for (const ResampleWeight& tap : m_table.contributions[x])
            if (isSet(bits, tap.index)) m_sums[x] += 255.0F * tap.weight;
    }
    deliverSums(row);
}

BitonalResampler::BitonalResampler(RowProviderPtr source, const Size2i& outputSize, ResampleKernel kernel) {
    auto resampler = setUp(std::move(source), outputSize, kernel);
    if (!resampler) return;
    const Size2i sourceSize = input().size();
    m_window.emplace(std::move(resampler), sourceSize.height, outputSize.height, input().rowBytes());
    m_columns.resize(std::size_t(sourceSize.width));
    // Rounded up to whole bytes, 13 columns to 16, so that sumColumns() can add all 8 bits of a
    // byte. The surplus is not copied to m_columns.
    m_columnSums.resize((m_columns.size() + 7) / 8 * 8);
}

void BitonalResampler::nextRow(DataBuffer& row) {
    if (rowsLeft() < 1) return;
    // deliverSums() lowers rowsLeft(), so up to then this difference is the index of the output
    // row.
    sumColumns(m_window->advanceTo(size().height - rowsLeft(), [this](std::byte* bits) {
        StaticBuffer line(bits, int(input().rowBytes()));
        input().nextRow(line);
    }));
    sumAcross({.type = SumType::Double, .start = 0.5F}, 1, m_table, m_columns.data(), m_sums.data());
    deliverSums(row);
}

void BitonalResampler::sumColumns(const ResampleContribution& taps) {
    std::fill(m_columnSums.begin(), m_columnSums.end(), 0.5);
    for (const ResampleWeight& tap : taps) {
        const std::byte* const bits = m_window->row(tap.index);
        const double share = 255.0F * tap.weight;
        for (std::size_t at = 0; at < m_columnSums.size(); at += 8) {
            // Clear bits add nothing, so eight of them are passed over at once.
            if (bits[at / 8] == std::byte{}) continue;
            for (int bit = 0; bit < 8; ++bit)
                m_columnSums[at + std::size_t(bit)] += isSet(bits + at / 8, bit) ? share : 0.0;
        }
    }
    std::copy_n(m_columnSums.begin(), m_columns.size(), m_columns.begin());
    inPieces(int(m_columns.size()), [this](int start, int count) {
        std::byte halves[2 * pieceLength];
        auto* const floats = reinterpret_cast<std::byte*>(m_columns.data() + start);
        // Between 128 and 256 a half has steps of 1/8, so the horizontal pass sees column sums
        // rounded that far.
        floatsToHalves(floats, halves, count);
        halvesToFloats(halves, floats, count);
    });
}

} // namespace Pictor
