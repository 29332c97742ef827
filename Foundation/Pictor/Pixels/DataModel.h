// Describes the pixels of an image, a tile, a row or a filter's output: how wide a pixel is stored, how its
// samples are numbers, and which colour model it belongs to. `DataModel` itself is the model of plain data;
// the colour models stand in ColorModels.h.
#pragma once

#include <cstdint>
#include <cstring>
#include <memory>

namespace Pictor {

// Bits of one stored pixel: 1, 8, 16, 32, 64, 128.
enum class PixelSize : std::uint32_t { Bits1, Bits8, Bits16, Bits32, Bits64, Bits128 };

// Which colour model the pixels belong to.
enum class ModelKind : std::uint32_t {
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

// The type of one pixel value outside an image. Where a type has two forms, the second (…Swapped) belongs to
// ChannelOrder::BlueFirst.
enum class PixelType : std::uint32_t {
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

// How samples are numbers. A code that is not listed counts as unsigned.
enum class SampleFormat : std::uint32_t {
    Unknown = 0,
    Unsigned16 = 1, // some formats mark their 16-bit gray with these two; they mean the same as the next two
    Signed16 = 2,
    Unsigned = 3,
    Signed = 4,
    Half = 5,
    Float = 6,
    Packed = 7, // the fields of a PackedLayout
};
constexpr bool isSigned(SampleFormat format) {
    return format == SampleFormat::Signed || format == SampleFormat::Signed16;
}

// The fields of a ModelKind::Rgb5 pixel; None for every other kind. A frame calls it its `modelVariant`.
enum class PackedLayout : std::uint32_t { None = 0, Rgb555 = 1, Rgb565 = 2 };

// The side of an image's square tiles, in pixels. The last two leave the choice to the library.
enum class TilingPolicy : unsigned { Tiles64, Tiles128, Tiles256, Tiles512, Tiles1024, Choose, ChooseAlso };

// Which channel the first element of a pixel holds. A label: each conversion says what it does with it.
enum class ChannelOrder : std::uint32_t { None = 0, RedFirst = 1, BlueFirst = 2 };
constexpr ChannelOrder otherOrder(ChannelOrder order) {
    return order == ChannelOrder::RedFirst ? ChannelOrder::BlueFirst : ChannelOrder::RedFirst;
}

// Tells the darker of two colors, each with red in its lowest byte; opacity does not count.
constexpr std::uint32_t brightnessOf(std::uint32_t color) {
    return 299 * (color & 255) + 587 * (color >> 8 & 255) + 114 * (color >> 16 & 255);
}

// Bits of a pixel size code; 8 for an unknown code.
int pixelSizeToBits(PixelSize pixelSize);

// Bytes of one row, padded to a multiple of 8. Every row buffer, tile and bitmap stride is sized by it.
std::uint32_t alignedRowBytes(int width, PixelSize pixelSize);

// Sets both sides to those of the policy's tiles; a policy without a size changes nothing.
void tileSizeForPolicy(TilingPolicy policy, int& width, int& height);

class DataModelAttributes {
public:
    virtual PixelSize pixelSizeCode() const = 0;
    virtual std::uint32_t bitsUsed() const = 0;
    virtual ModelKind kind() const = 0;
    // The type of an ImagePixel of this model. A frame's `dataType` is another thing: the SampleFormat.
    virtual PixelType dataType() const = 0;
    virtual SampleFormat sampleFormat() const = 0;
    virtual PackedLayout layout() const = 0;
    virtual ChannelOrder channelOrder() const = 0;
    virtual ~DataModelAttributes() = default;
};

class DataModel : public DataModelAttributes {
public:
    DataModel(ModelKind kind, SampleFormat sampleFormat, PixelSize pixelSize, std::uint32_t bitsUsed);
    // A plain model.
    DataModel(SampleFormat sampleFormat, PixelSize pixelSize, std::uint32_t bitsUsed)
        : DataModel(ModelKind::Plain, sampleFormat, pixelSize, bitsUsed) {}

    PixelSize pixelSizeCode() const override { return m_pixelSize; }
    std::uint32_t bitsUsed() const override { return m_bitsUsed; }
    ModelKind kind() const override { return m_kind; }
    PixelType dataType() const override;
    SampleFormat sampleFormat() const override { return m_sampleFormat; }
    PackedLayout layout() const override { return PackedLayout::None; }
    ChannelOrder channelOrder() const override { return ChannelOrder::None; }

    virtual std::unique_ptr<DataModel> clone() const;
    virtual TilingPolicy defaultTilingPolicy() const;
    virtual bool supportsTilingPolicy(TilingPolicy policy) const;
    virtual bool hasPixelSizeCode(PixelSize pixelSize) const { return pixelSize == m_pixelSize; }
    // Whether both models describe the same pixels; the sample format does not count.
    virtual bool equals(const DataModel& other) const;
    bool differs(const DataModel& other) const { return !equals(other); }

    int bitsPerPixel() const { return pixelSizeToBits(m_pixelSize); }

protected:
    DataModel(const DataModel&) = default;

private:
    ModelKind m_kind;
    PixelSize m_pixelSize;
    SampleFormat m_sampleFormat;
    std::uint32_t m_bitsUsed;
};

// One pixel value outside an image: a background, a key or a fill colour.
struct ImagePixel {
    explicit ImagePixel(PixelType type = PixelType::Plain1) : dataType(type) {}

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
    template <class Pixel> void set(PixelType type, const Pixel& pixel) {
        static_assert(sizeof pixel <= sizeof value);
        std::memcpy(value, &pixel, sizeof pixel);
        dataType = type;
    }

    std::uint8_t value[16] = {};
    PixelType dataType;
};

} // namespace Pictor
