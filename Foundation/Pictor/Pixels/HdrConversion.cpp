/*
 * Makes 8-bit RGB for the screen from floating-point colour. The curve with its logarithm and
 * power is worked out once for all 65536 half-float patterns, so a sample costs just a table
 * lookup while rows are converted. Table entries keep four bits below the 8-bit level; a 4x4
 * dither pattern is added there before a shift drops them, which hides steps in smooth areas.
 * Sources of 32-bit floats are brought to halves first, as the tables are indexed by the bits of a
 * half.
 */
#include "Pictor/Pixels/ConversionFilter.h"
#include "Pictor/Pixels/Conversions.h"

#include <cmath>

namespace Pictor {

namespace {

constexpr double exposure = 0;
constexpr float defog = 0;
// Both stops are exponents of two: compression starts at 2^0 = 1, and a brightened value of 2^5 =
// 32 comes out as 2^3.5, which the final power and factor bring to 255.
constexpr double kneeLowStop = 0;
constexpr double kneeHighStop = 5;

// In sixteenths.
constexpr std::uint16_t dither[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};

// The f at which ln(x * f + 1) / f is y.
float findKnee(float x, float y) {
    // The expression falls as f grows, from x near f = 0 towards 0, so y must lie between 0 and x.
    // Doubling finds an upper bound, then 30 halvings narrow the range. For x = 31 and y = 10.31
    // the value at 1 is ln 32 = 3.47, already below y, so the search stays within 0 to 1 and ends
    // near 0.185.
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

// What each half float is on the screen, in sixteenths of 0 to 255: a colour sample, brightened, with the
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
            const bool isFinite = (bits & 0x7C00) != 0x7C00;
            // Opacity is cut to a whole level before the factor 16, so its low four bits are 0:
            // 0.5 gives 127 * 16 = 2032.
            opacity[bits] =
                isFinite && scaled >= 0 ? static_cast<std::uint8_t>(std::min(scaled, 255.0F)) * 16 : 0;
            // Infinities and NaNs keep the 0 that colour starts with. The opacity array needs no
            // such start, as each entry is assigned above.
            if (!isFinite) continue;
            value = std::max(0.0F, value - defog) * gain;
            // At the knee the logarithm is 0 and its slope 1, so the compressed part joins the
            // linear one without a visible break.
            if (value > kneeLow)
                value = kneeLow + static_cast<float>(std::log((value - kneeLow) * double(knee) + 1) / knee);
            colour[bits] =
                static_cast<std::uint16_t>(16 * std::clamp(std::pow(value, 0.4545F) * 84.66F, 0.0F, 255.0F));
        }
    }

    std::array<std::uint16_t, 65536> colour = {};
    std::array<std::uint16_t, 65536> opacity;
};

const DisplayValues& displayValues() {
    // Built at the first call and shared from then on; the language makes concurrent first callers
    // wait until it is complete.
    static const DisplayValues values;
    return values;
}

// From half-float to 8-bit RGB. A single pixel is not converted, only handed on.
class ConvertHDRtoDisplay final : public ConversionFilter {
public:
    ConvertHDRtoDisplay(RowProviderPtr input, const RgbModel& output, bool exchange)
        : ConversionFilter(std::move(input), output, {}), m_red(exchange ? 2 : 0) {}

private:
    void convertRow(const std::byte* source, std::byte* target, int width) const override {
        using Words = std::uint16_t __attribute__((vector_size(16)));
        using Bytes = std::uint8_t __attribute__((vector_size(8)));
        const std::uint16_t* const row = dither[(size().height - rowsLeft()) % 4];
        // One offset serves the three colours of a pixel, so the dither does not tint grays;
        // opacity gets 0 and stays exact. A level of 100.5 is stored as 1608: offsets from 8 up
        // lift it to 101, the others leave 100.
        const Words offsets[] = {{row[0], row[0], row[0], 0, row[1], row[1], row[1], 0},
                                 {row[2], row[2], row[2], 0, row[3], row[3], row[3], 0}};
        const DisplayValues& values = m_values;
        const int red = m_red, blue = 2 - m_red;
        // Two pixels at a time.
        const auto convert = [&](const std::byte* halves, const Words& offset) {
            const auto colour = [&](int i) { return values.colour[loadPixel<std::uint16_t>(halves, i)]; };
            const auto opacity = [&](int i) { return values.opacity[loadPixel<std::uint16_t>(halves, i)]; };
            const Words samples = {colour(red),     colour(1), colour(blue),     opacity(3),
                                   colour(red + 4), colour(5), colour(blue + 4), opacity(7)};
            // The largest sum, 4080 + 15, is 255 after the shift, so narrowing to bytes loses
            // nothing.
            return __builtin_convertvector((samples + offset) >> 4, Bytes);
        };
        int x = 0;
        for (; x + 2 <= width; x += 2) storePixel(target, x / 2, convert(source + 8 * x, offsets[x / 2 % 2]));
        if (x == width) return;
        // An odd width leaves 8 source bytes and 4 target bytes. The zeroed buffer keeps the
        // two-pixel step from reading or writing past them.
        std::byte last[16] = {};
        std::memcpy(last, source + 8 * x, 8);
        const Bytes pixel = convert(last, offsets[x / 2 % 2]);
        std::memcpy(target + 4 * x, &pixel, 4);
    }

    const DisplayValues& m_values = displayValues();
    const int m_red; // the place of the sample that becomes the first
};

} // namespace

RowProviderPtr convertHdrToDisplay(RowProviderPtr input, const DataModel&, const DataModel& to) {
    if (input->dataModel()->kind() == ModelKind::Rgb32f) {
        // The conversion to halves puts red first.
        const RgbModel output(modelOf<RgbModel32f>(*input).hasAlpha(), ChannelOrder::RedFirst);
        // The output model has to be made before this line, since it reads the alpha from the
        // 32-bit input that is replaced here.
        input = withModel(std::move(input), RgbModel16f(output.bitsUsed() == 32, ChannelOrder::BlueFirst));
        return std::make_unique<ConvertHDRtoDisplay>(std::move(input), output, false);
    }
    const RgbModel output(modelOf<RgbModel16f>(*input).hasAlpha(), to.channelOrder());
    // Differing channel orders are settled in the table lookup, which swaps the places of red and
    // blue, so no further filter is needed.
    const bool exchange = input->dataModel()->channelOrder() != to.channelOrder();
    return std::make_unique<ConvertHDRtoDisplay>(std::move(input), output, exchange);
}

} // namespace Pictor
