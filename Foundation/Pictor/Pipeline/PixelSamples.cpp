/*
 * Converts rows of pixels to floats, and weighted sums of floats back to pixels, with one class
 * for each way that samples are stored. `convertedTo` comes first, because `createPixelSamples`
 * expects a model of the family and reads sign, used bits and layout from it. The returned object
 * carries the channel count, which sets how many floats `unpack` writes and `pack` reads, and two
 * summations, whose start value decides whether `pack` rounds or truncates. Kernels with negative
 * weights can overshoot, so `pack` clamps the sums where the family needs it.
 */
#include "Pictor/Pipeline/PixelSamples.h"

#include "Pictor/Pixels/ConversionFilter.h"

#include <cmath>
#include <limits>

namespace Pictor {

namespace {

// The largest finite half-float. Gray sums are held at it, as larger ones could become infinity.
constexpr float largestHalf = 65504.0F;

// Sums of integers begin at 0.5, so that truncating them rounds. Adding to -0.0 changes no value, not even 0.
constexpr Summation roundedFloatSum{.type = SumType::Float, .start = 0.5F};
constexpr Summation roundedDoubleSum{.type = SumType::Double, .start = 0.5F};
constexpr Summation roundedHalfSum{.type = SumType::Half, .start = 0.5F};
constexpr Summation floatSum{.type = SumType::Float, .start = -0.0F};
constexpr Summation doubleSum{.type = SumType::Double, .start = -0.0F};

std::byte* bytesOf(float* samples) { return reinterpret_cast<std::byte*>(samples); }
const std::byte* bytesOf(const float* samples) { return reinterpret_cast<const std::byte*>(samples); }

// NaN becomes `low`.
template <class Number> Number limited(Number value, Number low, Number high) {
    // The order of this comparison matters for NaN: `value < low ? low : value` would keep it, and
    // the next line would then turn it into `high`.
    const Number raised = value > low ? value : low;
    return raised < high ? raised : high;
}

// Each channel is treated as a sample of its own, so the class serves gray and four-channel rows
// alike. Samples of 32 bits are clamped as doubles, because 4294967295 becomes 4294967296 as a
// float and no longer fits when it is cast back.
template <class Sample> class IntegerSamples final : public PixelSamples {
    // A float cannot hold the limits of 32 bits.
    using Number = std::conditional_t<sizeof(Sample) == 4, double, float>;

public:
    explicit IntegerSamples(std::uint32_t bitsUsed = 8 * sizeof(Sample)) {
        // Full width is left out, since shifting 1U by 32 is undefined. With 12 used bits of 16
        // the limit becomes 4095; signed samples keep the limit of their type.
        if (std::is_unsigned_v<Sample> && bitsUsed < 8 * sizeof(Sample))
            m_high = Number((1U << bitsUsed) - 1);
    }
    void unpack(const std::byte* pixels, float* samples, int count) const override {
        convertPixels<Sample, float>(pixels, bytesOf(samples), count * channels,
                                     [](Sample sample) { return float(sample); });
    }
    void pack(const float* samples, std::byte* pixels, int count) const override {
        // The clamp comes before the cast, because casting a value outside the range of `Sample`
        // is undefined. Signed sums need floor, as a cast truncates toward zero: an average of
        // -1.3 arrives as -0.8, which floor makes -1 and a cast would make 0.
        convertPixels<float, Sample>(bytesOf(samples), pixels, count * channels, [high = m_high](float sum) {
            const Number value = limited<Number>(sum, Number(std::numeric_limits<Sample>::min()), high);
            if constexpr (std::is_signed_v<Sample>)
                return Sample(std::floor(value));
            else
                return Sample(value);
        });
    }

private:
    // The inclusive upper limit of `pack`.
    Number m_high = Number(std::numeric_limits<Sample>::max());
};

class HalfSamples final : public PixelSamples {
public:
    void unpack(const std::byte* pixels, float* samples, int count) const override {
        halvesToFloats(pixels, bytesOf(samples), count * channels);
    }
    void pack(const float* samples, std::byte* pixels, int count) const override {
        // Color sums are stored without a clamp, negative ones too.
        if (channels > 1) return floatsToHalves(bytesOf(samples), pixels, count * channels);
        inPieces(count, [&](int start, int length) {
            // The sums are const, so clamped copies go through a buffer on the stack, one piece at
            // a time.
            float grays[pieceLength];
            for (int i = 0; i < length; ++i) grays[i] = std::clamp(samples[start + i], 0.0F, largestHalf);
            // A half takes two bytes, so a piece that begins at pixel 256 is written from byte
            // 512.
            floatsToHalves(bytesOf(grays), pixels + 2 * std::size_t(start), length);
        });
    }
};

class FloatSamples final : public PixelSamples {
public:
    void unpack(const std::byte* pixels, float* samples, int count) const override {
        std::memcpy(samples, pixels, sizeof(float) * std::size_t(count * channels));
    }
    void pack(const float* samples, std::byte* pixels, int count) const override {
        // A single channel is summed as SumType::Bounded, which holds the result between its
        // sources, so negative values pass unchanged.
        if (channels == 1) {
            std::memcpy(pixels, samples, sizeof(float) * std::size_t(count));
            return;
        }
        // Negative color sums become 0, and infinity becomes the largest finite float.
        convertPixels<float, float>(bytesOf(samples), pixels, count * channels, [](float sum) {
            return std::clamp(sum, 0.0F, std::numeric_limits<float>::max());
        });
    }
};

// The three color fields, from the lowest, and an opacity of 0 or 255.
class PackedSamples final : public PixelSamples {
public:
    explicit PackedSamples(PackedLayout layout)
        : m_layout(layout), m_greenBits(layout == PackedLayout::Rgb565 ? 6 : 5) {}

    void unpack(const std::byte* pixels, float* samples, int count) const override {
        for (int i = 0; i < count; ++i, samples += 4) {
            const unsigned pixel = loadPixel<std::uint16_t>(pixels, i);
            // Shifts bind tighter than `&`, so each field is moved down before it is masked. In
            // Rgb555 the pixel 0xFC1F gives 31, 0, 31 and 255.
            samples[0] = float(pixel & 31);
            samples[1] = float(pixel >> 5 & greenMask());
            samples[2] = float(pixel >> (5 + m_greenBits) & 31);
            // In Rgb565 this bit is the top of the third field, so the sample is no opacity there;
            // `packRgb5b` ignores it for that layout.
            samples[3] = pixel & 0x8000 ? 255.0F : 0.0F;
        }
    }
    void pack(const float* samples, std::byte* pixels, int count) const override {
        // These sums begin at 0.5, so the cast rounds: 29.7 arrives as 30.2 and is stored as 30.
        const auto field = [](float sum, unsigned high) {
            return std::uint8_t(limited(sum, 0.0F, float(high)));
        };
        for (int i = 0; i < count; ++i, samples += 4) {
            // Set to 0 because `packRgb5b` does not write the pixel for an unknown layout.
            std::uint16_t pixel = 0;
            // RedFirst puts the first argument into the lowest field, which is the order of
            // `unpack`. With the start of 0.5, an average opacity of 127.5 reaches 128 and is
            // opaque.
            packRgb5b(pixel, field(samples[0], 31), field(samples[1], greenMask()), field(samples[2], 31),
                      samples[3] >= 128.0F, m_layout, ChannelOrder::RedFirst);
            storePixel(pixels, i, pixel);
        }
    }

private:
    unsigned greenMask() const { return (1U << m_greenBits) - 1; }

    const PackedLayout m_layout;
    const unsigned m_greenBits;
};

template <class Unsigned> std::unique_ptr<PixelSamples> integersOf(const DataModel& model) {
    if (isSigned(model.sampleFormat()))
        return std::make_unique<IntegerSamples<std::make_signed_t<Unsigned>>>();
    return std::make_unique<IntegerSamples<Unsigned>>(model.bitsUsed());
}

// Without this step an object would keep one channel and the default summations.
std::unique_ptr<PixelSamples> withRules(std::unique_ptr<PixelSamples> samples, int channels,
                                        const Summation& across, const Summation& down) {
    samples->channels = channels;
    samples->across = across;
    samples->down = down;
    return samples;
}

} // namespace

RowProviderPtr convertedTo(SampleFamily family, RowProviderPtr input) {
    const DataModel& model = *input->dataModel();
    // Only the kind is compared. It is read before the input is moved, as `model` may not outlive
    // the input.
    const auto require = [&](const DataModel& required) {
        return model.kind() == required.kind() ? std::move(input) : withModel(std::move(input), required);
    };
    switch (family) {
    case SampleFamily::Gray:
        // Plain bytes are resampled as they are and keep their model.
        if (model.kind() == ModelKind::Plain && model.hasPixelSizeCode(PixelSize::Bits8)) return input;
        return require(RgbGrayModel());
    case SampleFamily::Rgb:
        return require(RgbModel());
    case SampleFamily::Rgb5b:
        return require(RgbModel5b(/*alpha=*/1, ChannelOrder::RedFirst, PackedLayout::Rgb555));
    case SampleFamily::RgbInt16:
        return require(RgbModel16i(/*alpha=*/1, ChannelOrder::BlueFirst));
    case SampleFamily::RgbHalf:
        return require(RgbModel16f());
    case SampleFamily::RgbFloat:
        return require(RgbModel32f(/*alpha=*/1, ChannelOrder::BlueFirst));
    case SampleFamily::Data16:
    case SampleFamily::Half:
        return withPixelSize(std::move(input), PixelSize::Bits16);
    case SampleFamily::Data32:
    case SampleFamily::Float32:
        break;
    }
    // Data32 and Float32 arrive here.
    return withPixelSize(std::move(input), PixelSize::Bits32);
}

std::unique_ptr<PixelSamples> createPixelSamples(SampleFamily family, const DataModel& model,
                                                 const float* noDataValue) {
    switch (family) {
    case SampleFamily::Gray:
        return withRules(std::make_unique<IntegerSamples<std::uint8_t>>(), 1, roundedFloatSum,
                         roundedDoubleSum);
    case SampleFamily::Data16:
        return withRules(integersOf<std::uint16_t>(model), 1, roundedFloatSum, roundedFloatSum);
    case SampleFamily::Data32:
        return withRules(integersOf<std::uint32_t>(model), 1, roundedFloatSum, roundedFloatSum);
    case SampleFamily::Half:
        return withRules(std::make_unique<HalfSamples>(), 1, floatSum, floatSum);
    case SampleFamily::Rgb:
        return withRules(std::make_unique<IntegerSamples<std::uint8_t>>(), 4, roundedFloatSum,
                         roundedDoubleSum);
    case SampleFamily::Rgb5b:
        // The layout comes from the model, because `convertedTo` passes an input of the right kind
        // on in whatever layout it has.
        return withRules(std::make_unique<PackedSamples>(model.layout()), 4, roundedHalfSum, roundedHalfSum);
    case SampleFamily::RgbInt16:
        // These sums begin at -0.0, so `pack` truncates them: 99.9 is stored as 99.
        return withRules(std::make_unique<IntegerSamples<std::uint16_t>>(), 4, floatSum, floatSum);
    case SampleFamily::RgbHalf:
        return withRules(std::make_unique<HalfSamples>(), 4, floatSum, floatSum);
    case SampleFamily::RgbFloat:
        return withRules(std::make_unique<FloatSamples>(), 4, doubleSum, doubleSum);
    case SampleFamily::Float32:
        break;
    }
    Summation bounded{.type = SumType::Bounded};
    if (noDataValue) bounded.noData = *noDataValue;
    return withRules(std::make_unique<FloatSamples>(), 1, bounded, bounded);
}

void packRgb5b(std::uint16_t& result, std::uint8_t red, std::uint8_t green, std::uint8_t blue,
               std::uint8_t alpha, PackedLayout layout, ChannelOrder order) {
    // Excess bits are cut off, not clamped, so 32 becomes 0. With RedFirst and Rgb555, red 31,
    // green 0, blue 1 and alpha 1 give 0x841F.
    const unsigned low = (order == ChannelOrder::RedFirst ? red : blue) & 31U;
    const unsigned high = (order == ChannelOrder::RedFirst ? blue : red) & 31U;
    if (layout == PackedLayout::Rgb555)
        result = std::uint16_t((alpha ? 0x8000 : 0) | high << 10 | (green & 31U) << 5 | low);
    else if (layout == PackedLayout::Rgb565)
        result = std::uint16_t(high << 11 | (green & 63U) << 5 | low);
}

} // namespace Pictor
