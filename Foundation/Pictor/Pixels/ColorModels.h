// The colour models of the library. A caller makes one to say what pixels it has or wants; the conversions
// between them are found by `insertConversion` and by a filter that connects an input with a required model.
#pragma once

#include "Pictor/Pixels/ImageFilter.h"

#include <array>

namespace Pictor {

// Kinds with red, green and blue channels.
bool isRgbModelKind(ModelKind kind);

class ColorModel : public DataModel, public ColorModelInterface {
public:
    PixelType dataType() const override;
    ChannelOrder channelOrder() const override { return m_order; }
    bool equals(const DataModel& other) const override;

    bool canConvertTo(const ColorModelInterface& target) const override;
    RowProviderPtr createConversionTo(const ColorModelInterface& target, RowProviderPtr input) const override;
    bool canConvertFrom(const ColorModelInterface& source) const override;
    RowProviderPtr createConversionFrom(const ColorModelInterface& source,
                                        RowProviderPtr input) const override;

protected:
    // `name` is for the exception that refuses an order other than the two.
    ColorModel(ModelKind kind, SampleFormat sampleFormat, PixelSize pixelSize, std::uint32_t bitsUsed,
               ChannelOrder order, const char* name);
    ColorModel(ModelKind kind, SampleFormat sampleFormat, PixelSize pixelSize, std::uint32_t bitsUsed)
        : DataModel(kind, sampleFormat, pixelSize, bitsUsed) {}

private:
    ChannelOrder m_order = ChannelOrder::None;
};

// Four bytes a pixel. 24 bits used: the fourth means nothing; 32: it is the opacity.
class RgbModel : public ColorModel {
public:
    explicit RgbModel(int bits = 32) : RgbModel(bits != 24, ChannelOrder::RedFirst) {}
    RgbModel(int alpha, ChannelOrder order) : RgbModel(0, order, PixelSize::Bits32, alpha == 0 ? 24 : 32) {}
    // The first argument is not used.
    RgbModel(int, ChannelOrder order, PixelSize pixelSize, std::uint32_t bitsUsed)
        : ColorModel(ModelKind::Rgb, SampleFormat::Unsigned, pixelSize, bitsUsed, order, "RgbModel") {}
    std::unique_ptr<DataModel> clone() const override { return std::make_unique<RgbModel>(*this); }

protected:
    RgbModel(ModelKind kind, PixelSize pixelSize, std::uint32_t bitsUsed)
        : ColorModel(kind, SampleFormat::Unsigned, pixelSize, bitsUsed, ChannelOrder::RedFirst, "RgbModel") {}
};

// 8-bit gray, with an opacity for each level.
class RgbGrayModel : public RgbModel {
public:
    RgbGrayModel() : RgbGrayModel(ModelKind::Gray, PixelSize::Bits8) {}
    std::unique_ptr<DataModel> clone() const override { return std::make_unique<RgbGrayModel>(*this); }
    bool equals(const DataModel& other) const override { return DataModel::equals(other); }

    std::uint8_t tableEntry(std::uint8_t level) const { return m_opacities[level]; }
    void setTableEntry(std::uint8_t level, std::uint8_t opacity) { m_opacities[level] = opacity; }

protected:
    RgbGrayModel(ModelKind kind, PixelSize pixelSize)
        : RgbModel(kind, pixelSize, pixelSizeToBits(pixelSize)) {
        m_opacities.fill(255);
    }

private:
    std::array<std::uint8_t, 256> m_opacities;
};

// One bit a pixel. Opacities 0 and 1 are those of a clear and a set bit. Without colours a set bit is white;
// images from files have them, since there it is mostly black.
class BitonalModel : public RgbGrayModel {
public:
    BitonalModel() : BitonalModel(0, nullptr) {}
    // One colour is that of a clear bit; a set one is then white.
    BitonalModel(int count, const std::uint32_t* colours);
    std::unique_ptr<DataModel> clone() const override { return std::make_unique<BitonalModel>(*this); }

    int colourCount() const { return m_colourCount; }
    void getColours(int count, std::uint32_t* colours) const;

private:
    std::array<std::uint32_t, 2> m_colours = {};
    int m_colourCount = 0;
};

// An 8-bit index into at most 256 colours, each stored as a pixel of an RgbModel with its opacity.
class RgbPaletteModel : public RgbModel {
public:
    explicit RgbPaletteModel(int count);
    RgbPaletteModel(int count, const std::uint32_t* entries)
        : RgbPaletteModel(count < 2 ? 2 : 8, count, entries) {}
    RgbPaletteModel(int bitsUsed, int count, const std::uint32_t* entries);
    std::unique_ptr<DataModel> clone() const override { return std::make_unique<RgbPaletteModel>(*this); }
    // Opacities are not compared.
    bool equals(const DataModel& other) const override;

    int entryCount() const { return m_count; }
    void getEntries(int start, int count, std::uint32_t* entries) const;
    // Entries up to what the bits used can name, also beyond the entry count, which stays.
    void setEntries(int start, int count, const std::uint32_t* entries);
    // Entries beyond the count are opaque black.
    std::uint32_t entry(std::uint8_t index) const { return m_entries[index]; }
    std::uint8_t entryAlpha(std::uint8_t index) const { return m_entries[index] >> 24; }
    int findNearestEntry(std::uint32_t colour) const;

private:
    int capacity() const;

    std::array<std::uint32_t, 256> m_entries;
    int m_count;
};

// Four channels of 16 bits, halves or floats. A quarter of the bits is the opacity, unless the bits used
// leave it out.
template <ModelKind Kind> class WideRgbModel : public ColorModel {
    static constexpr bool isFloat = Kind == ModelKind::Rgb32f;
    static constexpr int allBits = isFloat ? 128 : 64;
    static constexpr int colourBits = allBits / 4 * 3;

public:
    explicit WideRgbModel(int bits = allBits) : WideRgbModel(bits != colourBits, ChannelOrder::RedFirst) {}
    WideRgbModel(int alpha, ChannelOrder order)
        : ColorModel(Kind,
                     Kind == ModelKind::Rgb16i ? SampleFormat::Unsigned
                     : isFloat                 ? SampleFormat::Float
                                               : SampleFormat::Half,
                     isFloat ? PixelSize::Bits128 : PixelSize::Bits64, alpha == 0 ? colourBits : allBits,
                     order,
                     Kind == ModelKind::Rgb16i ? "RgbModel16i"
                     : isFloat                 ? "RgbModel32f"
                                               : "RgbModel16f") {}
    std::unique_ptr<DataModel> clone() const override { return std::make_unique<WideRgbModel>(*this); }
    bool hasAlpha() const { return bitsUsed() > colourBits; }
};

using RgbModel16i = WideRgbModel<ModelKind::Rgb16i>;
using RgbModel16f = WideRgbModel<ModelKind::Rgb16f>;
using RgbModel32f = WideRgbModel<ModelKind::Rgb32f>;

// 16 bits a pixel, from the lowest: Rgb555 has 5 bits for each colour and one of opacity, Rgb565 has 5, 6
// and 5. The lowest field is red in the order RedFirst.
class RgbModel5b : public ColorModel {
public:
    RgbModel5b(int /*alpha*/, ChannelOrder order, PackedLayout layout)
        : ColorModel(ModelKind::Rgb5, SampleFormat::Unsigned, PixelSize::Bits16, 16, order, "RgbModel5b"),
          m_layout(layout) {}
    PackedLayout layout() const override { return m_layout; }
    std::unique_ptr<DataModel> clone() const override { return std::make_unique<RgbModel5b>(*this); }

private:
    PackedLayout m_layout;
};

// 32 bits a pixel: 10 for each colour, the lowest red in the order RedFirst, and 2 of opacity.
class RgbModel10 : public ColorModel {
public:
    RgbModel10(int alpha, ChannelOrder order)
        : ColorModel(ModelKind::Rgb10, SampleFormat::Unsigned, PixelSize::Bits32, alpha == 0 ? 30 : 32, order,
                     "RgbModel10") {}
    std::unique_ptr<DataModel> clone() const override { return std::make_unique<RgbModel10>(*this); }
};

// Gray of 16 or 32 bits. Integer samples may use fewer bits, but more than half of them.
template <ModelKind Kind> class WideGrayModel : public ColorModel {
    static constexpr int allBits = Kind == ModelKind::Gray16i || Kind == ModelKind::Gray16f ? 16 : 32;
    static constexpr PixelSize pixelSize = allBits == 16 ? PixelSize::Bits16 : PixelSize::Bits32;

public:
    WideGrayModel() requires(Kind == ModelKind::Gray16f || Kind == ModelKind::Gray32f)
        : ColorModel(Kind, allBits == 16 ? SampleFormat::Half : SampleFormat::Float, pixelSize, allBits) {}
    WideGrayModel(SampleFormat sampleFormat, int bitsUsed)
        requires(Kind == ModelKind::Gray16i || Kind == ModelKind::Gray32i)
        : ColorModel(Kind, sampleFormat, pixelSize,
                     bitsUsed > allBits / 2 && bitsUsed < allBits ? bitsUsed : allBits) {}
    std::unique_ptr<DataModel> clone() const override { return std::make_unique<WideGrayModel>(*this); }
};

using RgbGrayModel16i = WideGrayModel<ModelKind::Gray16i>;
using RgbGrayModel16f = WideGrayModel<ModelKind::Gray16f>;
using RgbGrayModel32f = WideGrayModel<ModelKind::Gray32f>;
using RgbGrayModel32i = WideGrayModel<ModelKind::Gray32i>;

// Converts the rows of any model to 8-bit RGBA in the order RedFirst; null when a wide model cannot. An
// RgbModel or RgbModel16i with blue first is taken as if red came first: the two change places unless the
// caller exchanges them.
RowProviderPtr createRgbConversion(RowProviderPtr provider);

} // namespace Pictor
