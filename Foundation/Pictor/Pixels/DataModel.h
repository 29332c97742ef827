// Describes the pixels of an image, a tile, a row or a filter's output: how wide a pixel is stored, how its
// samples are numbers, and which colour model it belongs to. `DataModel` itself is the model of plain data;
// the colour models stand in ColorModels.h.
#pragma once

#include <cstdint>
#include <cstring>
#include <memory>

namespace Pictor {

// Bits of one stored pixel: 1, 8, 16, 32, 64, 128.
namespace PixelSize {
enum : std::uint32_t { Bits1, Bits8, Bits16, Bits32, Bits64, Bits128 };
}

// Which colour model the pixels belong to.
namespace ModelKind {
enum : std::uint32_t {
    Plain,   // samples without colour meaning
    Rgb,     // 8 bits a channel
    Palette, // 8-bit index
    Gray,    // 8 bits
    Bitonal, // 1 bit, two colours
    Rgb5,    // packed into 16 bits
    Rgb10,   // packed into 32 bits
    Rgb16i,  // four 16-bit channels
    Rgb16f,  // four half-float channels
    Rgb32f,  // four float channels
    Gray16i,
    Gray16f,
    Gray32f,
    Gray32i,
};
}

// The type of one pixel value outside an image. Where a type has two forms, the second (…Swapped) belongs to
// ChannelOrder::BlueFirst.
namespace PixelType {
enum : std::uint32_t {
    Plain1,
    Plain8,
    Plain16,
    Plain32,
    Plain64,
    Plain128,
    Bitonal,
    Gray,
    Palette,
    Rgba,
    RgbaSwapped,
    Gray16i,
    Gray16f,
    Gray32f,
    Rgb5,
    Rgb5Swapped,
    Rgb10,
    Rgb10Swapped,
    Rgba16i,
    Rgba16iSwapped,
    Rgba16f,
    Rgba16fSwapped,
    Rgba32f,
    Rgba32fSwapped,
    Gray32i,
};
}

// How samples are numbers. File formats bring further codes; whatever is not listed counts as unsigned.
namespace SampleFormat {
enum : std::uint32_t { Unsigned = 3, Signed = 4, Half = 5, Float = 6, Packed = 7 };
}

// Which channel the first element of a pixel holds. A label: each conversion says what it does with it.
enum class ChannelOrder : std::uint32_t { None = 0, RedFirst = 1, BlueFirst = 2 };
constexpr ChannelOrder otherOrder(ChannelOrder order) {
    return order == ChannelOrder::RedFirst ? ChannelOrder::BlueFirst : ChannelOrder::RedFirst;
}

// Bits of a pixel size code; 8 for an unknown code.
int pixelSizeToBits(std::uint32_t pixelSize);

// Bytes of one row, padded to a multiple of 8. Every row buffer, tile and bitmap stride is sized by it.
std::uint32_t alignedRowBytes(int width, std::uint32_t pixelSize);

// The square tile, 64 to 1024 pixels wide, that a tiling policy 0 to 4 names; another code changes nothing.
void tileSizeForPolicy(int policy, int& width, int& height);

class DataModelAttributes {
public:
    virtual std::uint32_t pixelSizeCode() const = 0;
    virtual std::uint32_t bitsUsed() const = 0;
    virtual std::uint32_t kind() const = 0;
    virtual std::uint32_t dataType() const = 0;
    virtual std::uint32_t sampleFormat() const = 0;
    virtual std::uint32_t layout() const = 0;
    virtual ChannelOrder channelOrder() const = 0;
    virtual ~DataModelAttributes() = default;
};

class DataModel : public DataModelAttributes {
public:
    DataModel(std::uint32_t kind, std::uint32_t sampleFormat, std::uint32_t pixelSize,
              std::uint32_t bitsUsed);
    // A plain model.
    DataModel(std::uint32_t sampleFormat, std::uint32_t pixelSize, std::uint32_t bitsUsed)
        : DataModel(ModelKind::Plain, sampleFormat, pixelSize, bitsUsed) {}

    std::uint32_t pixelSizeCode() const override { return m_pixelSize; }
    std::uint32_t bitsUsed() const override { return m_bitsUsed; }
    std::uint32_t kind() const override { return m_kind; }
    std::uint32_t dataType() const override;
    std::uint32_t sampleFormat() const override { return m_sampleFormat; }
    std::uint32_t layout() const override { return 0; }
    ChannelOrder channelOrder() const override { return ChannelOrder::None; }

    virtual std::unique_ptr<DataModel> clone() const;
    virtual int defaultTilingPolicy() const;
    virtual bool supportsTilingPolicy(int policy) const;
    virtual bool hasPixelSizeCode(std::uint32_t pixelSize) const { return pixelSize == m_pixelSize; }
    // Whether both models describe the same pixels; the sample format does not count.
    virtual bool equals(const DataModel& other) const;
    bool differs(const DataModel& other) const { return !equals(other); }

    int bitsPerPixel() const { return pixelSizeToBits(m_pixelSize); }

protected:
    DataModel(const DataModel&) = default;

private:
    std::uint32_t m_kind;
    std::uint32_t m_pixelSize;
    std::uint32_t m_sampleFormat;
    std::uint32_t m_bitsUsed;
};

// One pixel value outside an image: a background, a key or a fill colour.
struct ImagePixel {
    explicit ImagePixel(std::uint32_t type = PixelType::Plain1) : dataType(type) {}

    // Zeroes the bytes that a pixel of this type uses.
    void clear();
    // Bytes that a pixel of this type uses.
    int bytes() const;

    // The value as a pixel of another C++ type: `pixel.get<std::uint32_t>()`.
    template <class Pixel> Pixel get() const {
        Pixel pixel;
        static_assert(sizeof pixel <= sizeof value);
        std::memcpy(&pixel, value, sizeof pixel);
        return pixel;
    }
    template <class Pixel> void set(std::uint32_t type, const Pixel& pixel) {
        static_assert(sizeof pixel <= sizeof value);
        std::memcpy(value, &pixel, sizeof pixel);
        dataType = type;
    }

    std::uint8_t value[16] = {};
    std::uint32_t dataType;
};

} // namespace Pictor
