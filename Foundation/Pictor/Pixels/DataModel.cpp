#include "Pictor/Pixels/DataModel.h"

#include <array>

namespace Pictor {

namespace {

struct SizeFacts {
    int bits;
    int defaultTilingPolicy;
    unsigned allowedTilingPolicies; // one bit a policy
};

constexpr std::array<SizeFacts, 6> sizeFacts = {{
    {1, 3, 0b11000},
    {8, 2, 0b11110},
    {16, 2, 0b01110},
    {32, 2, 0b11111},
    {64, 1, 0b00111},
    {128, 0, 0b00011},
}};

constexpr SizeFacts unknownSize = {8, 0, 0};

const SizeFacts& factsOf(std::uint32_t pixelSize) {
    return pixelSize < sizeFacts.size() ? sizeFacts[pixelSize] : unknownSize;
}

// Bytes of one pixel value, by pixel type.
constexpr std::array<std::uint8_t, 25> valueBytes = {1, 1, 2, 4, 8, 16, 1, 1, 1, 4,  4,  2, 2,
                                                     4, 2, 2, 4, 4, 8,  8, 8, 8, 16, 16, 4};

} // namespace

int pixelSizeToBits(std::uint32_t pixelSize) { return factsOf(pixelSize).bits; }

std::uint32_t alignedRowBytes(int width, std::uint32_t pixelSize) {
    if (pixelSize >= sizeFacts.size()) return 0;
    const auto pixels = static_cast<std::uint32_t>(width);
    const std::uint32_t bytes = pixelSize == PixelSize::Bits1 ? static_cast<std::uint32_t>((width + 7LL) / 8)
                                                              : pixels * (sizeFacts[pixelSize].bits / 8);
    return (bytes + 7) & ~7U;
}

void tileSizeForPolicy(int policy, int& width, int& height) {
    if (policy >= 0 && policy <= 4) width = height = 64 << policy;
}

DataModel::DataModel(std::uint32_t kind, std::uint32_t sampleFormat, std::uint32_t pixelSize,
                     std::uint32_t bitsUsed)
    : m_kind(kind), m_pixelSize(pixelSize), m_sampleFormat(sampleFormat), m_bitsUsed(bitsUsed) {}

std::uint32_t DataModel::dataType() const {
    return m_pixelSize < sizeFacts.size() ? PixelType::Plain1 + m_pixelSize : PixelType::Plain8;
}

std::unique_ptr<DataModel> DataModel::clone() const {
    return std::unique_ptr<DataModel>(new DataModel(*this));
}

int DataModel::defaultTilingPolicy() const { return factsOf(m_pixelSize).defaultTilingPolicy; }

bool DataModel::supportsTilingPolicy(int policy) const {
    return policy >= 0 && policy <= 4 && (factsOf(m_pixelSize).allowedTilingPolicies >> policy & 1);
}

bool DataModel::equals(const DataModel& other) const {
    return other.kind() == m_kind && other.pixelSizeCode() == m_pixelSize && other.bitsUsed() == m_bitsUsed;
}

int ImagePixel::bytes() const { return dataType < valueBytes.size() ? valueBytes[dataType] : 1; }

void ImagePixel::clear() { std::memset(value, 0, bytes()); }

} // namespace Pictor
