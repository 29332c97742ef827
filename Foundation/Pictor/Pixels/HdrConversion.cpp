#include "Pictor/Pixels/ConversionFilter.h"
#include "Pictor/Pixels/Conversions.h"

#include <cmath>

namespace Pictor {

namespace {

constexpr double exposure = 0;
constexpr float defog = 0;
constexpr double kneeLowStop = 0;
constexpr double kneeHighStop = 5;

// In sixteenths.
constexpr std::uint32_t dither[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};

// The f at which ln(x * f + 1) / f is y.
float findKnee(float x, float y) {
    float low = 0;
    float high = 1;
    while (std::log(x * double(high) + 1) / high > y) {
        low = high;
        high *= 2;
    }
    for (int i = 0; i < 30; ++i) {
        const float middle = (low + high) * 0.5F;
        (std::log(x * double(middle) + 1) / middle < y ? high : low) = middle;
    }
    return (low + high) * 0.5F;
}

// What each half float is on the screen: a colour sample from 0 to 255 in sixteenths, brightened, with the
// highlights compressed; and an opacity.
struct DisplayValues {
    DisplayValues() {
        const auto gain = static_cast<float>(std::pow(2.0, exposure + 2.47393));
        const auto kneeLow = static_cast<float>(std::pow(2.0, kneeLowStop));
        const float knee = findKnee(static_cast<float>(std::pow(2.0, kneeHighStop) - kneeLow),
                                    static_cast<float>(std::pow(2.0, 3.5) - kneeLow));
        for (std::uint32_t bits = 0; bits < colour.size(); ++bits) {
            const auto half = static_cast<std::uint16_t>(bits);
            float value;
            halvesToFloats(reinterpret_cast<const std::byte*>(&half), reinterpret_cast<std::byte*>(&value),
                           1);
            const auto scaled = static_cast<float>(value * 255.0);
            opacity[bits] = scaled >= 0 && scaled <= 255 ? static_cast<std::uint8_t>(scaled) : 0;
            if ((bits & 0x7C00) == 0x7C00) continue;
            value = std::max(0.0F, value - defog) * gain;
            if (value > kneeLow)
                value = kneeLow + static_cast<float>(std::log((value - kneeLow) * double(knee) + 1) / knee);
            colour[bits] =
                static_cast<std::uint16_t>(16 * std::clamp(std::pow(value, 0.4545F) * 84.66F, 0.0F, 255.0F));
        }
    }

    std::array<std::uint16_t, 65536> colour = {};
    std::array<std::uint8_t, 65536> opacity;
};

const DisplayValues& displayValues() {
    static const DisplayValues values;
    return values;
}

// From half-float to 8-bit RGB. A single pixel is not converted, only handed on.
class ConvertHDRtoDisplay final : public ConversionFilter {
public:
    ConvertHDRtoDisplay(RowProviderPtr input, const RgbModel& output, bool exchange)
        : ConversionFilter(std::move(input), output, {}), m_redShift(exchange ? 32 : 0) {}

private:
    void convertRow(const std::byte* source, std::byte* target, int width) const override {
        const std::uint32_t* offsets = dither[(size().height - rowsLeft()) % 4];
        const DisplayValues& values = m_values;
        for (int x = 0; x < width; ++x) {
            const auto halves = loadPixel<std::uint64_t>(source, x);
            const auto colour = [&, offset = offsets[x % 4]](int shift) {
                return (values.colour[halves >> shift & 0xFFFF] + offset) >> 4;
            };
            storePixel(target, x,
                       colour(m_redShift) | colour(16) << 8 | colour(32 - m_redShift) << 16 |
                           values.opacity[halves >> 48] * 0x1000000U);
        }
    }

    const DisplayValues& m_values = displayValues();
    int m_redShift;
};

} // namespace

RowProviderPtr convertHdrToDisplay(RowProviderPtr input, const DataModel&, const DataModel& to) {
    if (input->dataModel()->kind() == ModelKind::Rgb32f) {
        // The conversion to halves puts red first.
        const RgbModel output(modelOf<RgbModel32f>(*input).hasAlpha(), ChannelOrder::RedFirst);
        input = withModel(std::move(input), RgbModel16f(output.bitsUsed() == 32, ChannelOrder::BlueFirst));
        return std::make_unique<ConvertHDRtoDisplay>(std::move(input), output, false);
    }
    const RgbModel output(modelOf<RgbModel16f>(*input).hasAlpha(), to.channelOrder());
    const bool exchange = input->dataModel()->channelOrder() != to.channelOrder();
    return std::make_unique<ConvertHDRtoDisplay>(std::move(input), output, exchange);
}

} // namespace Pictor
