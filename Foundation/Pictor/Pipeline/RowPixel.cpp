#include "Pictor/Pipeline/RowPixel.h"

#include "Pictor/Pipeline/Rounding.h"
#include "Pictor/Rows/BitRuns.h"

#include <algorithm>

namespace Pictor {

namespace {

constexpr std::uint8_t nearMasks[] = {0xC0, 0x60, 0x30, 0x18, 0x0C, 0x06, 0x03, 0x03};
constexpr std::uint8_t wideMasks[] = {0xC0, 0xE0, 0x70, 0x38, 0x1C, 0x3C, 0x0E, 0x03};

std::vector<int> buildMap(int sourceWidth, int outputWidth) {
    const double ratio = double(sourceWidth) / outputWidth;
    std::vector<int> map;
    map.reserve(std::size_t(outputWidth));
    for (int i = 0; i < outputWidth; ++i) map.push_back(nearestSourceIndex(i, ratio, sourceWidth));
    return map;
}

// Where the run of each source pixel begins in the output, and where the last one ends.
std::vector<int> buildRuns(int sourceWidth, int outputWidth) {
    const double ratio = double(outputWidth) / sourceWidth;
    std::vector<int> starts;
    starts.reserve(std::size_t(sourceWidth) + 1);
    for (int i = 0; i < sourceWidth; ++i) starts.push_back(roundToInt(i * ratio));
    starts.push_back(outputWidth);
    return starts;
}

} // namespace

int nearestSourceIndex(int outputIndex, double ratio, int sourceLength) {
    return std::clamp(roundToInt(outputIndex * ratio), 0, sourceLength - 1);
}

// From twice the width on, every source pixel gets a run of about the same length.
template <std::size_t pixelBytes> void RowPixelOf<pixelBytes>::init(int sourceWidth, int outputWidth) {
    if (outputWidth / 2 < sourceWidth) {
        m_map = buildMap(sourceWidth, outputWidth);
        return;
    }
    const std::vector<int> starts = buildRuns(sourceWidth, outputWidth);
    m_map.clear();
    for (int i = 0; i < sourceWidth; ++i) m_map.resize(std::size_t(starts[std::size_t(i) + 1]), i);
}

template <std::size_t pixelBytes>
void RowPixelOf<pixelBytes>::setRows(const std::byte* source, std::byte* output) {
    m_source = source;
    m_output = output;
}

template <std::size_t pixelBytes> void RowPixelOf<pixelBytes>::copyPixel(int sourceIndex, int outputIndex) {
    std::memcpy(m_output + pixelBytes * std::size_t(outputIndex),
                m_source + pixelBytes * std::size_t(sourceIndex), pixelBytes);
}

template <std::size_t pixelBytes> void RowPixelOf<pixelBytes>::mapRow() {
    const std::byte* const source = m_source;
    std::byte* output = m_output;
    for (const int index : m_map) {
        std::memcpy(output, source + pixelBytes * std::size_t(index), pixelBytes);
        output += pixelBytes;
    }
}

template class RowPixelOf<1>;
template class RowPixelOf<2>;
template class RowPixelOf<4>;
template class RowPixelOf<8>;
template class RowPixelOf<16>;

void RowPixelOne::init(int sourceWidth, int outputWidth) {
    m_outputWidth = outputWidth;
    if (outputWidth >= sourceWidth) {
        m_map = buildRuns(sourceWidth, outputWidth);
        m_masks = nullptr;
        return;
    }
    m_map = buildMap(sourceWidth, outputWidth);
    m_masks = outputWidth >= sourceWidth / 2 ? nearMasks : wideMasks;
}

void RowPixelOne::setRows(const std::byte* source, std::byte* output) {
    m_source = source;
    m_output = output;
    std::fill_n(output, (m_outputWidth + 7) / 8, std::byte{});
}

void RowPixelOne::copyPixel(int sourceIndex, int outputIndex) {
    paintOneBitRuns(m_source, sourceIndex, m_output, outputIndex, 1);
}

void RowPixelOne::mapRow() {
    if (m_masks)
        gather();
    else
        stretchRuns();
}

void RowPixelOne::gather() {
    for (std::size_t first = 0; first < m_map.size(); first += 8) {
        unsigned bits = 0;
        for (std::size_t i = first; i < std::min(first + 8, m_map.size()); ++i) {
            const auto index = unsigned(m_map[i]);
            const bool isSet = std::to_integer<unsigned>(m_source[index / 8]) & m_masks[index % 8];
            bits |= unsigned(isSet) << (7 - i % 8);
        }
        m_output[first / 8] |= std::byte(bits);
    }
}

void RowPixelOne::stretchRuns() {
    const int sourceWidth = int(m_map.size()) - 1;
    BitCursor cursor{m_source};
    while (cursor.position < sourceWidth) {
        const int start = m_map[std::size_t(cursor.position)];
        int value = 0;
        scanBitRun(cursor, value, sourceWidth - int(cursor.position));
        if (value) setBitRun(m_output, 1, start, m_map[std::size_t(cursor.position)] - start);
    }
}

std::unique_ptr<RowPixel> createRowPixel(PixelSize pixelSize) {
    switch (pixelSize) {
    case PixelSize::Bits1:
        return std::make_unique<RowPixelOne>();
    case PixelSize::Bits8:
        return std::make_unique<RowPixelEight>();
    case PixelSize::Bits16:
        return std::make_unique<RowPixelSixteen>();
    case PixelSize::Bits32:
        return std::make_unique<RowPixelThirtyTwo>();
    case PixelSize::Bits64:
        return std::make_unique<RowPixelSixtyFour>();
    case PixelSize::Bits128:
        return std::make_unique<RowPixelOneTwentyEight>();
    }
    return nullptr;
}

} // namespace Pictor
