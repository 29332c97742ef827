/*
 * Answers questions of size about pixels: bits and bytes of a pixel, the padded length of a row,
 * and the tile sizes that suit a pixel size. The answers come from constant tables indexed by the
 * enum values, so the order of the enums and of the tables must change together.
 */
#include "Pictor/Pixels/DataModel.h"

#include <array>

namespace Pictor {

namespace {

struct SizeFacts {
    int bits;
    TilingPolicy defaultTilingPolicy;
    unsigned allowedTilingPolicies; // one bit a policy
};

// In PixelSize order. Bit 0 of the mask is Tiles64 and bit 4 is Tiles1024, so 0b11000 allows 1-bit
// pixels only tiles of 512 and 1024.
constexpr std::array<SizeFacts, 6> sizeFacts = {{
    {1, TilingPolicy::Tiles512, 0b11000},
    {8, TilingPolicy::Tiles256, 0b11110},
    {16, TilingPolicy::Tiles256, 0b01110},
    {32, TilingPolicy::Tiles256, 0b11111},
    {64, TilingPolicy::Tiles128, 0b00111},
    {128, TilingPolicy::Tiles64, 0b00011},
}};

constexpr SizeFacts unknownSize = {8, TilingPolicy::Tiles64, 0};

const SizeFacts& factsOf(PixelSize pixelSize) {
    return pixelSize <= PixelSize::Bits128 ? sizeFacts[std::size_t(pixelSize)] : unknownSize;
}

// Bytes of one pixel value, by pixel type.
constexpr std::array<std::uint8_t, 25> valueBytes = {1, 1, 2, 4, 8, 16, 1, 1, 1, 4,  4,  2, 2,
                                                     4, 2, 2, 4, 4, 8,  8, 8, 8, 16, 16, 4};

} // namespace

int pixelSizeToBits(PixelSize pixelSize) { return factsOf(pixelSize).bits; }

std::uint32_t alignedRowBytes(int width, PixelSize pixelSize) {
    if (pixelSize > PixelSize::Bits128) return 0;
    const auto pixels = static_cast<std::uint32_t>(width);
    // The long long 7 keeps a width near the int limit from overflowing. Ten 1-bit pixels take 2
    // bytes and a row of 8; three 32-bit pixels take 12 bytes and a row of 16.
    const std::uint32_t bytes = pixelSize == PixelSize::Bits1 ? static_cast<std::uint32_t>((width + 7LL) / 8)
                                                              : pixels * (pixelSizeToBits(pixelSize) / 8);
    return (bytes + 7) & ~7U;
}

void tileSizeForPolicy(TilingPolicy policy, int& width, int& height) {
    if (policy <= TilingPolicy::Tiles1024) width = height = 64 << unsigned(policy);
}

DataModel::DataModel(ModelKind kind, SampleFormat sampleFormat, PixelSize pixelSize, std::uint32_t bitsUsed)
    : m_kind(kind), m_pixelSize(pixelSize), m_sampleFormat(sampleFormat), m_bitsUsed(bitsUsed) {}

PixelType DataModel::dataType() const {
    // The first six pixel types have the same numbers as the pixel sizes, which makes the cast
    // valid.
    return m_pixelSize <= PixelSize::Bits128 ? PixelType(m_pixelSize) : PixelType::Plain8;
}

std::unique_ptr<DataModel> DataModel::clone() const {
    // The copy constructor is protected, so make_unique could not call it.
    return std::unique_ptr<DataModel>(new DataModel(*this));
}

TilingPolicy DataModel::defaultTilingPolicy() const { return factsOf(m_pixelSize).defaultTilingPolicy; }

bool DataModel::supportsTilingPolicy(TilingPolicy policy) const {
    return policy <= TilingPolicy::Tiles1024 &&
           (factsOf(m_pixelSize).allowedTilingPolicies >> unsigned(policy) & 1);
}

bool DataModel::equals(const DataModel& other) const {
    // Layout and channel order are not compared here either.
    return other.kind() == m_kind && other.pixelSizeCode() == m_pixelSize && other.bitsUsed() == m_bitsUsed;
}

int ImagePixel::bytes() const {
    return dataType <= PixelType::Gray32i ? valueBytes[std::size_t(dataType)] : 1;
}

void ImagePixel::clear() { std::memset(value, 0, bytes()); }

} // namespace Pictor
