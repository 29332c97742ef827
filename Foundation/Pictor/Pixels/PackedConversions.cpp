/*
 * Turns pixels packed into 16 or 32 bits into gray, 8-bit RGB and floating-point RGB, exchanges
 * their outer channels, and packs bitonal or gray rows into them. The functions take over the
 * input and hand `convertRows` the output model, the accepted pixel types and a loop that handles
 * one row. For 16-bit input, Layout5b reads layout and channel order once and keeps them as shifts
 * and masks, so the row loops need no tests. It must be built while `input` still holds the
 * provider, since the model belongs to that.
 */
#include "Pictor/Pixels/ConversionFilter.h"
#include "Pictor/Pixels/Conversions.h"

namespace Pictor {

namespace {

constexpr PixelTypes rgb5Types{PixelType::Rgb5, PixelType::Rgb5Swapped};
constexpr PixelTypes rgb10Types{PixelType::Rgb10, PixelType::Rgb10Swapped};

// How the fields of a 16-bit pixel lie, without tests in a loop over pixels.
class Layout5b {
public:
    // Red and blue take the two outer fields and green begins at bit 5 in both layouts. Rgb565
    // with blue first thus has red at 11 and blue at 0; with red first the two are exchanged.
    explicit Layout5b(const RowProviderInterface& input) {
        const bool sixBitGreen = modelOf<RgbModel5b>(input).layout() == PackedLayout::Rgb565;
        const std::uint32_t high = sixBitGreen ? 11 : 10;
        m_redShift = isBlueFirst(input) ? high : 0;
        m_blueShift = high - m_redShift;
        m_greenMaximum = sixBitGreen ? 63 : 31;
        // A multiplication and a shift replace the division by 63 or 31. The added 1 makes up for
        // the cut quotient: 63 * 265265 >> 16 is 255, but with 265264 it would be 254.
        m_greenScale = (255 << 16) / m_greenMaximum + 1;
        // Bit 15 belongs to a colour in Rgb565, so it is forced to 1 before it is read as opacity.
        m_alwaysOpaque = sixBitGreen ? 0x8000 : 0;
    }

    // Fractions are cut, not rounded: the Rgb565 pixel 16 | 32 << 5 with red first gives red 16 *
    // 255 / 31 = 131, green 129, blue 0 and full opacity.
    std::uint32_t toRgba(std::uint32_t pixel) const {
        return red(pixel) * 255 / 31 | green(pixel) * m_greenScale >> 16 << 8 | blue(pixel) * 255 / 31 << 16 |
               ((pixel | m_alwaysOpaque) >> 15) * opaque;
    }
    // The opacity bit of the first layout does not reach wide pixels.
    Fields fields() const {
        // The fourth mask is 0, so that sample is always 0 and the opacity given last is added to
        // it.
        return {{m_redShift, 5, m_blueShift, 0}, {31, m_greenMaximum, 31, 0}, m_alwaysOpaque ? 1.0F : 0.0F};
    }

private:
    std::uint32_t red(std::uint32_t pixel) const { return pixel >> m_redShift & 31; }
    std::uint32_t green(std::uint32_t pixel) const { return pixel >> 5 & m_greenMaximum; }
    std::uint32_t blue(std::uint32_t pixel) const { return pixel >> m_blueShift & 31; }

    std::uint32_t m_redShift;
    std::uint32_t m_blueShift;
    std::uint32_t m_greenMaximum;
    std::uint32_t m_greenScale;
    std::uint32_t m_alwaysOpaque;
};

const Fields rgb10Fields{{0, 10, 20, 30}, {1023, 1023, 1023, 3}};

} // namespace

RowProviderPtr rgb5bToGray(RowProviderPtr input, const DataModel&, const DataModel&) {
    // The loop runs after this function has returned, so the lambda keeps its own copy of the
    // layout.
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
    const Fields fields = Layout5b(*input).fields();
    return convertRows(std::move(input), RgbModel16f(), rgb5Types, unpackToHalves<std::uint16_t>(fields));
}

RowProviderPtr rgb5bToRgb32f(RowProviderPtr input, const DataModel&, const DataModel&) {
    const Fields fields = Layout5b(*input).fields();
    return convertRows(std::move(input), RgbModel32f(), rgb5Types, unpackToFloats<std::uint16_t>(fields));
}

RowProviderPtr swabRgb5b(RowProviderPtr input, const DataModel& from, const DataModel& to) {
    // The two models that are passed in decide whether to exchange; the direction and layout then
    // come from the input's own model.
    if (from.channelOrder() == to.channelOrder()) return input;
    const DataModel& model = *input->dataModel();
    const PixelTypes accepted{model.dataType()};
    const RgbModel5b output(1, otherOrder(model.channelOrder()), model.layout());
    const int high = model.layout() == PackedLayout::Rgb565 ? 11 : 10;
    // Green and, in Rgb555, the opacity bit stay where they are.
    const std::uint32_t kept = ~(31U | 31U << high);
    return convertRows(std::move(input), output, accepted,
                       eachPixel<std::uint16_t, std::uint16_t>([=](std::uint32_t pixel) {
                           // The mask after the shift keeps bit 15 of an Rgb555 pixel out of the
                           // low field: 0x8001 becomes 0x8000 | 0 | 1 << 10 = 0x8400.
                           return (pixel & kept) | (pixel >> high & 31) | (pixel & 31) << high;
                       }));
}

RowProviderPtr convertToRgb5b(RowProviderPtr input, const DataModel&, const DataModel&) {
    const auto& bitonal = modelOf<BitonalModel>(*input);
    const auto pixelOf = [&](std::uint8_t bit) -> std::uint16_t {
        // The factor 0x0421 has bits 0, 5 and 10 set and so copies the 5-bit level into all three
        // fields: 255 gives 31 * 0x0421 = 0x7FFF. An opacity other than 0 sets bit 15. With three
        // equal fields the pixel reads the same in both channel orders.
        return levelsOf(bitonal)[bit] * 31 / 255 * 0x0421 | (bitonal.tableEntry(bit) ? 0x8000 : 0);
    };
    const std::uint16_t clear = pixelOf(0), set = pixelOf(1);
    return convertRows(std::move(input), RgbModel5b(1, ChannelOrder::BlueFirst, PackedLayout::Rgb555),
                       PixelTypes::allBut({PixelType::Rgb5, PixelType::Rgb5Swapped}), eachBit(clear, set),
                       PixelType::Rgb5);
}

RowProviderPtr rgb10ToGray(RowProviderPtr input, const DataModel&, const DataModel&) {
    return convertRows(withModel(std::move(input), RgbModel10(1, ChannelOrder::RedFirst)), RgbGrayModel(),
                       rgb10Types, eachPixel<std::uint32_t, std::uint8_t>([](std::uint32_t pixel) {
                           // The gray is formed from the 10-bit samples and scaled to 8 bits
                           // afterwards, so that their low bits still count in the sum.
                           return grayOf(pixel & 1023, pixel >> 10 & 1023, pixel >> 20 & 1023) * 255 / 1023;
                       }));
}

RowProviderPtr rgb10ToRgb8(RowProviderPtr input, const DataModel&, const DataModel&) {
    const bool blueFirst = isBlueFirst(*input);
    return convertRows(
        std::move(input), RgbModel(), rgb10Types,
        eachPixelInOrder<std::uint32_t, std::uint32_t>(blueFirst, [](std::uint32_t pixel, bool order) {
            // A sample of 512 gives 512 * 255 / 1023 = 127. The two opacity bits are multiplied by
            // 85, which maps 0 to 3 onto 0, 85, 170 and 255.
            const auto colour = [pixel](int shift) { return (pixel >> shift & 1023) * 255 / 1023; };
            const std::uint32_t rgba =
                colour(0) | colour(10) << 8 | colour(20) << 16 | (pixel >> 30) * 85 << 24;
            return order ? exchangeOuter(rgba) : rgba;
        }));
}

RowProviderPtr rgb10ToRgb16f(RowProviderPtr input, const DataModel&, const DataModel&) {
    return convertRows(withModel(std::move(input), RgbModel10(1, ChannelOrder::RedFirst)), RgbModel16f(),
                       rgb10Types, unpackToHalves<std::uint32_t>(rgb10Fields));
}

RowProviderPtr rgb10ToRgb32f(RowProviderPtr input, const DataModel&, const DataModel&) {
    return convertRows(withModel(std::move(input), RgbModel10(1, ChannelOrder::RedFirst)), RgbModel32f(),
                       rgb10Types, unpackToFloats<std::uint32_t>(rgb10Fields));
}

RowProviderPtr swabRgb10(RowProviderPtr input, const DataModel& from, const DataModel& to) {
    if (from.channelOrder() == to.channelOrder()) return input;
    const DataModel& model = *input->dataModel();
    const PixelTypes accepted{model.dataType()};
    const RgbModel10 output(model.bitsUsed() == 32, otherOrder(model.channelOrder()));
    return convertRows(std::move(input), output, accepted,
                       eachPixel<std::uint32_t, std::uint32_t>([](std::uint32_t pixel) {
                           // The mask keeps the two opacity bits and the middle field, bits 10 to
                           // 19; the outer fields trade places.
                           return (pixel & 0xC00FFC00) | (pixel >> 20 & 1023) | (pixel & 1023) << 20;
                       }));
}

RowProviderPtr convertToRgb10(RowProviderPtr input, const DataModel& from, const DataModel&) {
    const RgbModel10 output(1, ChannelOrder::RedFirst);
    const PixelTypes accepted = PixelTypes::allBut({PixelType::Rgb10, PixelType::Rgb10Swapped});
    // The factor has bits 0, 10 and 20 set, one for each field. Level 128 becomes 128 * 1023 / 255
    // = 513 in all three, and 255 becomes 0x3FFFFFFF.
    const auto spread = [](std::uint32_t level) { return level * 1023 / 255 * 0x00100401; };
    if (from.kind() == ModelKind::Bitonal) {
        const auto& bitonal = modelOf<BitonalModel>(*input);
        const auto pixelOf = [&](std::uint8_t bit) {
            return spread(levelsOf(bitonal)[bit]) | (bitonal.tableEntry(bit) & 3U) << 30;
        };
        // `bitonal` refers to the model and not to the pointer, so it stays valid whichever
        // argument is evaluated first.
        return convertRows(std::move(input), output, accepted, eachBit(pixelOf(0), pixelOf(1)));
    }
    // Gray pixels come out with both opacity bits set; the opacities in the gray model's table are
    // not consulted.
    return convertRows(std::move(input), output, accepted,
                       eachPixel<std::uint8_t, std::uint32_t>(
                           [spread](std::uint32_t level) { return spread(level) | 0xC0000000; }));
}

} // namespace Pictor
