#include "Pictor/Pixels/ConversionFilter.h"
#include "Pictor/Pixels/Conversions.h"

namespace Pictor {

namespace {

constexpr PixelTypes rgb5Types{PixelType::Rgb5, PixelType::Rgb5Swapped};
constexpr PixelTypes rgb10Types{PixelType::Rgb10, PixelType::Rgb10Swapped};

// How the fields of a 16-bit pixel lie.
struct Layout5b {
    explicit Layout5b(const RowProviderInterface& input)
        : blueFirst(isBlueFirst(input)), sixBitGreen(modelOf<RgbModel5b>(input).layout() == 2) {}

    int red(std::uint32_t pixel) const { return blueFirst ? high(pixel) : low(pixel); }
    int blue(std::uint32_t pixel) const { return blueFirst ? low(pixel) : high(pixel); }
    int green(std::uint32_t pixel) const { return pixel >> 5 & (sixBitGreen ? 63 : 31); }

    std::uint32_t toRgba(std::uint32_t pixel) const {
        const int scaledGreen = sixBitGreen ? green(pixel) * 255 / 63 : green(pixel) * 255 / 31;
        return red(pixel) * 255 / 31 | scaledGreen << 8 | blue(pixel) * 255 / 31 << 16 |
               (sixBitGreen || pixel >> 15 ? opaque : 0);
    }
    // The opacity bit of the first layout does not reach wide pixels.
    Quad<float> toFloats(std::uint32_t pixel) const {
        return {red(pixel) / 31.0F, green(pixel) / (sixBitGreen ? 63.0F : 31.0F), blue(pixel) / 31.0F,
                sixBitGreen ? 1.0F : 0.0F};
    }

private:
    int low(std::uint32_t pixel) const { return pixel & 31; }
    int high(std::uint32_t pixel) const { return pixel >> (sixBitGreen ? 11 : 10) & 31; }

    bool blueFirst;
    bool sixBitGreen;
};

inline Quad<float> toFloats10(std::uint32_t pixel) {
    const auto colour = [pixel](int shift) {
        return static_cast<float>(int(pixel >> shift & 1023)) / 1023.0F;
    };
    return {colour(0), colour(10), colour(20), static_cast<float>(int(pixel >> 30)) / 3.0F};
}

} // namespace

RowProviderPtr rgb5bToGray(RowProviderPtr input, const DataModel&, const DataModel&) {
    const Layout5b layout(*input);
    return convertRows(std::move(input), RgbGrayModel(), rgb5Types,
                       eachPixel<std::uint16_t, std::uint8_t>(
                           [layout](std::uint32_t pixel) { return grayOf(layout.toRgba(pixel)); }));
}

RowProviderPtr rgb5bToRgb8(RowProviderPtr input, const DataModel&, const DataModel&) {
    const Layout5b layout(*input);
    return convertRows(std::move(input), RgbModel(), rgb5Types,
                       eachPixel<std::uint16_t, std::uint32_t>(
                           [layout](std::uint32_t pixel) { return layout.toRgba(pixel); }));
}

RowProviderPtr rgb5bToRgb16f(RowProviderPtr input, const DataModel&, const DataModel&) {
    const Layout5b layout(*input);
    return convertRows(
        std::move(input), RgbModel16f(), rgb5Types,
        eachPixelToHalves<std::uint16_t>([layout](std::uint32_t pixel) { return layout.toFloats(pixel); }));
}

RowProviderPtr rgb5bToRgb32f(RowProviderPtr input, const DataModel&, const DataModel&) {
    const Layout5b layout(*input);
    return convertRows(std::move(input), RgbModel32f(), rgb5Types,
                       eachPixel<std::uint16_t, Quad<float>>(
                           [layout](std::uint32_t pixel) { return layout.toFloats(pixel); }));
}

RowProviderPtr swabRgb5b(RowProviderPtr input, const DataModel& from, const DataModel& to) {
    if (from.channelOrder() == to.channelOrder()) return input;
    const DataModel& model = *input->dataModel();
    const PixelTypes accepted{model.dataType()};
    const RgbModel5b output(1, otherOrder(model.channelOrder()), model.layout());
    const int high = model.layout() == 2 ? 11 : 10;
    const std::uint32_t kept = ~(31U | 31U << high);
    return convertRows(std::move(input), output, accepted,
                       eachPixel<std::uint16_t, std::uint16_t>([=](std::uint32_t pixel) {
                           return (pixel & kept) | (pixel >> high & 31) | (pixel & 31) << high;
                       }));
}

RowProviderPtr convertToRgb5b(RowProviderPtr input, const DataModel&, const DataModel&) {
    const auto& bitonal = modelOf<BitonalModel>(*input);
    const std::uint16_t clear = bitonal.tableEntry(0) ? 0x8000 : 0;
    const std::uint16_t set = bitonal.tableEntry(1) ? 0xFFFF : 0x7FFF;
    return convertRows(std::move(input), RgbModel5b(1, ChannelOrder::BlueFirst, 1),
                       PixelTypes::allBut({PixelType::Rgb5, PixelType::Rgb5Swapped}), eachBit(clear, set),
                       PixelType::Rgb5);
}

RowProviderPtr rgb10ToGray(RowProviderPtr input, const DataModel&, const DataModel&) {
    return convertRows(withModel(std::move(input), RgbModel10(1, ChannelOrder::RedFirst)), RgbGrayModel(),
                       rgb10Types, eachPixel<std::uint32_t, std::uint8_t>([](std::uint32_t pixel) {
                           return grayOf(pixel & 1023, pixel >> 10 & 1023, pixel >> 20 & 1023) * 255 / 1023;
                       }));
}

RowProviderPtr rgb10ToRgb8(RowProviderPtr input, const DataModel&, const DataModel&) {
    const bool exchange = isBlueFirst(*input);
    return convertRows(std::move(input), RgbModel(), rgb10Types,
                       eachPixel<std::uint32_t, std::uint32_t>([exchange](std::uint32_t pixel) {
                           const auto colour = [pixel](int shift) {
                               return (pixel >> shift & 1023) * 255 / 1023;
                           };
                           const std::uint32_t rgba =
                               colour(0) | colour(10) << 8 | colour(20) << 16 | (pixel >> 30) * 85 << 24;
                           return exchange ? exchangeOuter(rgba) : rgba;
                       }));
}

RowProviderPtr rgb10ToRgb16f(RowProviderPtr input, const DataModel&, const DataModel&) {
    return convertRows(
        withModel(std::move(input), RgbModel10(1, ChannelOrder::RedFirst)), RgbModel16f(), rgb10Types,
        eachPixelToHalves<std::uint32_t>([](std::uint32_t pixel) { return toFloats10(pixel); }));
}

RowProviderPtr rgb10ToRgb32f(RowProviderPtr input, const DataModel&, const DataModel&) {
    return convertRows(
        withModel(std::move(input), RgbModel10(1, ChannelOrder::RedFirst)), RgbModel32f(), rgb10Types,
        eachPixel<std::uint32_t, Quad<float>>([](std::uint32_t pixel) { return toFloats10(pixel); }));
}

RowProviderPtr swabRgb10(RowProviderPtr input, const DataModel& from, const DataModel& to) {
    if (from.channelOrder() == to.channelOrder()) return input;
    const DataModel& model = *input->dataModel();
    const PixelTypes accepted{model.dataType()};
    const RgbModel10 output(model.bitsUsed() == 32, otherOrder(model.channelOrder()));
    return convertRows(std::move(input), output, accepted,
                       eachPixel<std::uint32_t, std::uint32_t>([](std::uint32_t pixel) {
                           return (pixel & 0xC00FFC00) | (pixel >> 20 & 1023) | (pixel & 1023) << 20;
                       }));
}

RowProviderPtr convertToRgb10(RowProviderPtr input, const DataModel& from, const DataModel&) {
    const RgbModel10 output(1, ChannelOrder::RedFirst);
    const PixelTypes accepted = PixelTypes::allBut({PixelType::Rgb10, PixelType::Rgb10Swapped});
    if (from.kind() == ModelKind::Bitonal) {
        const auto& bitonal = modelOf<BitonalModel>(*input);
        const std::uint32_t clear = (bitonal.tableEntry(0) & 3U) << 30;
        const std::uint32_t set = (bitonal.tableEntry(1) & 3U) << 30 | 0x3FFFFFFF;
        return convertRows(std::move(input), output, accepted, eachBit(clear, set));
    }
    return convertRows(std::move(input), output, accepted,
                       eachPixel<std::uint8_t, std::uint32_t>(
                           [](std::uint32_t level) { return level * 1023 / 255 * 0x00100401 | 0xC0000000; }));
}

} // namespace Pictor
