/*
 * Checks each family of resamplers byte for byte against the plain loops, then pins edge cases
 * with small rows worked out by hand. For the comparison, random samples are encoded as rows of a
 * data model and sent through the real filter, while the same samples go through a plain pass
 * whose combining function spells out the family's arithmetic. Sum type, starting value, clamping
 * and rounding are all part of that contract, so changing any of them in a filter means changing
 * its combiner here.
 */
#include "Pictor/Pipeline/BitonalResamplers.h"
#include "Pictor/Pipeline/SeparableResamplers.h"
#include "Pictor/Pipeline/Tests/PlainResampling.h"
#include "Pictor/Pipeline/Tests/TestRows.h"

#include <cfloat>
#include <Imath/half.h>

namespace Pictor {
namespace {

using enum ResampleKernel;
using Imath::half;
using testing::ElementsAre;
using ResamplerTest = SessionTest;

// Flat is left out because not every family accepts it: RgbYResampler refuses it below. It is
// compared with the bitonal filters instead.
constexpr ResampleKernel generalKernels[] = {Triangle, Cubic, Bell, BSpline, Lanczos3, Mitchell};
// Pairs of source and target length, used for widths and heights alike. Neither 37 nor 5 is a
// multiple of 8, so one-bit rows of these lengths end inside a byte.
constexpr std::pair<int, int> lengths[] = {{37, 18}, {37, 5}, {37, 36}, {5, 23}, {4, 1}};

// Keeps order and repeats, so a test can see which taps were reflected back into the source.
std::vector<int> indicesOf(const ResampleContribution& taps) {
    std::vector<int> indices;
    for (const ResampleWeight& tap : taps) indices.push_back(tap.index);
    return indices;
}

// Comparing raw bytes is stricter than comparing numbers: 0 and -0 would count as different. Rows
// carry no padding, so five pixels of four 16-bit channels give 40 bytes.
template <class Sample> Rows rowsOf(const Samples<Sample>& samples) {
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(samples.values.data());
    const std::size_t rowBytes = sizeof(Sample) * samples.width * samples.channels;
    Rows rows;
    for (int y = 0; y < samples.height; ++y)
        rows.emplace_back(bytes + y * rowBytes, bytes + (y + 1) * rowBytes);
    return rows;
}

// A third of the samples are 0 and a third `largest`: such edges make the kernels overshoot.
template <class Sample> Samples<Sample> randomSamples(int width, int height, int channels, double largest) {
    // The fixed seed gives the same samples for the same arguments, so a failure can be repeated.
    std::mt19937 random(3);
    Samples<Sample> samples{width, height, channels};
    for (Sample& value : samples.values)
        value = Sample(largest * std::clamp(std::uniform_real_distribution(-1.0, 2.0)(random), 0.0, 1.0));
    return samples;
}

// `encode` makes rows of the model from samples.
template <class Sample, class Across, class Down, class Encode = decltype(&rowsOf<Sample>)>
void expectPlainResult(SampleFamily family, const DataModel& model, int channels, double largest,
                       Across across, Down down, Encode encode = &rowsOf<Sample>) {
    // Every source is square, and each filter changes one side only: the X result is `to` by
    // `from`, the Y result `from` by `to`. `across` and `down` are separate because a family may
    // sum its two directions in different precision. A failed assertion leaves only this function,
    // so the calling test goes on with its next family.
    for (const ResampleKernel kernel : generalKernels)
        for (const auto& [from, to] : lengths) {
            SCOPED_TRACE(describe(model) + testing::PrintToString(std::tuple(int(kernel), from, to)));
            const auto source = randomSamples<Sample>(from, from, channels, largest);
            XResampler x(family, providerOf(model, encode(source)), to, kernel);
            ASSERT_EQ(readRows(x), encode(plainXPass(source, to, kernel, across)));
            YResampler y(family, providerOf(model, encode(source)), to, kernel);
            ASSERT_EQ(readRows(y), encode(plainYPass(source, to, kernel, down)));
        }
}

// Starts from the first product instead of zero, because 0 + -0 is +0 and the byte comparison
// would notice the lost sign. It therefore needs at least one tap.
template <class Sum, class Finish> auto floatSum(Finish finish) {
    return [finish](const ResampleContribution& taps, auto sampleOf) {
        Sum sum = float(sampleOf(taps.taps[0].index)) * taps.taps[0].weight;
        for (int i = 1; i < taps.count; ++i) sum += float(sampleOf(taps.taps[i].index)) * taps.taps[i].weight;
        return finish(sum);
    };
}

TEST(Resampler, KernelsHaveTheirValuesAndEndAtTheirSupport) {
    const struct {
        ResampleKernel kernel;
        double atZero, atQuarter, atOneAndQuarter;
    } cases[] = {{Triangle, 1, 0.75, 0},
                 {Cubic, 1, 0.84375, 0},
                 {Bell, 0.75, 0.6875, 0.03125},
                 {BSpline, 2.0 / 3, 0.6119792, 0.0703125},
                 {Lanczos3, 1, 0.8900671, -0.1328710},
                 {Mitchell, 16.0 / 18, 0.7821181, -0.0234375},
                 {Flat, 1.25, 1, 0}};
    // The argument -0.25 also checks that the kernel is symmetric. The tolerance matches the seven
    // decimals of the table, but the value at the support must be exactly 0.
    for (const auto& expected : cases) {
        const auto kernel = createResampler(expected.kernel);
        EXPECT_NEAR(kernel->weight(0), expected.atZero, 1e-7);
        EXPECT_NEAR(kernel->weight(-0.25), expected.atQuarter, 1e-7);
        EXPECT_NEAR(kernel->weight(1.25), expected.atOneAndQuarter, 1e-7);
        EXPECT_EQ(kernel->weight(kernel->support()), 0);
    }
    // The counts fit twice the whole part of the kernel's reach, plus three. Halving the size
    // doubles Mitchell's reach of 2 to 4, giving 11; enlarging leaves Lanczos3 at its reach of 3,
    // giving 9; Bell with 1.5 gives 5.
    EXPECT_EQ(resamplerTapCount(100, 50, Mitchell), 11);
    EXPECT_EQ(resamplerTapCount(100, 200, Lanczos3), 9);
    EXPECT_EQ(resamplerTapCount(100, 100, Bell), 5);
}

TEST(Resampler, DropsZeroWeightsAndReflectsAtTheEdges) {
    // Output x lies at source position x * 2 / 4. Output 0 falls exactly on sample 0, so its
    // neighbors at distance 1 weigh nothing and are dropped; output 1 falls at 0.5 and needs both
    // samples.
    const ResampleTable doubled = TriangleResampler().buildWeights(2, 4);
    EXPECT_THAT(indicesOf(doubled.contributions[0]), ElementsAre(0));
    EXPECT_THAT(indicesOf(doubled.contributions[1]), ElementsAre(0, 1));

    const ResampleTable table = MitchellResampler().buildWeights(8, 16);
    EXPECT_THAT(indicesOf(table.contributions[1]), ElementsAre(0, 1, 2));
    // Output 15 lies at 7.5 and reaches samples 6 to 9. Past the right end the edge sample is
    // repeated, so 8 becomes 7 and 9 becomes 6.
    EXPECT_THAT(indicesOf(table.contributions[15]), ElementsAre(6, 7, 7, 6));
    // For output 1, at 0.5, buildWeightsAt reflects sample -1 to 1 and lists it as a tap of its
    // own, while the table above has no such tap. The two calls are not interchangeable, which is
    // why the plain X pass uses the table and the plain Y pass this call.
    ResampleWeight taps[7];
    EXPECT_THAT(indicesOf(MitchellResampler().buildWeightsAt(8, 16, 1, taps)), ElementsAre(1, 0, 1, 2));

    // The kernel is stretched 150 times and reaches 450 samples, more than the source has. One
    // reflection is not enough here: -450 would become 450, still beyond 299.
    const ResampleTable tiny = Lanczos3Resampler().buildWeights(300, 2);
    for (const ResampleContribution& contribution : tiny.contributions)
        EXPECT_THAT(indicesOf(contribution), testing::Each(testing::AllOf(testing::Ge(0), testing::Lt(300))));
}

TEST_F(ResamplerTest, IntegerFamiliesEqualThePlainLoops) {
    using std::uint16_t, std::uint32_t, std::uint8_t;
    // Starting at 0.5 turns the final truncation into rounding: 41.6 becomes 42.1 and then 42.
    // Bytes are summed in float across but in double down, and the two can differ in the last bit.
    const auto bytesAcross = integerSum<uint8_t>(0.5F, 255);
    const auto bytesDown = integerSum<uint8_t>(0.5, 255);
    expectPlainResult<uint8_t>(SampleFamily::Gray, RgbGrayModel(), 1, 255, bytesAcross, bytesDown);
    expectPlainResult<uint8_t>(SampleFamily::Rgb, RgbModel(1, ChannelOrder::BlueFirst), 4, 255, bytesAcross,
                               bytesDown);
    // The limit is that of the 12 bits in use, not of the 16-bit storage, so overshoot stops at
    // 4095.
    const auto twelveBits = integerSum<uint16_t>(0.5F, 4095);
    expectPlainResult<uint16_t>(SampleFamily::Data16, RgbGrayModel16i(SampleFormat::Unsigned, 12), 1, 4095,
                                twelveBits, twelveBits);
    // The limit is compared as a double because float cannot hold UINT32_MAX: it rounds up to
    // 4294967296, which no longer fits the sample type.
    const auto words = integerSum<uint32_t>(0.5F, UINT32_MAX);
    expectPlainResult<uint32_t>(SampleFamily::Data32, RgbGrayModel32i(SampleFormat::Unsigned, 32), 1,
                                UINT32_MAX, words, words);
    // This family starts at 0 and so truncates: 41.6 becomes 41.
    const auto unrounded = integerSum<uint16_t>(0.0F, 65535);
    expectPlainResult<uint16_t>(SampleFamily::RgbInt16, RgbModel16i(), 4, 65535, unrounded, unrounded);
}

TEST_F(ResamplerTest, FloatFamiliesEqualThePlainLoops) {
    // 65504 is the largest finite half. Gray stops there and at 0, whereas the color halves below
    // are not clamped: they keep negative undershoot, and large overshoot becomes infinity.
    const auto grayHalves = floatSum<float>([](float sum) { return half(std::clamp(sum, 0.0F, 65504.0F)); });
    expectPlainResult<half>(SampleFamily::Half, RgbGrayModel16f(), 1, 65504, grayHalves, grayHalves);
    const auto halves = floatSum<float>([](float sum) { return half(sum); });
    expectPlainResult<half>(SampleFamily::RgbHalf, RgbModel16f(), 4, 65504, halves, halves);
    const auto floats =
        floatSum<double>([](double sum) { return float(std::clamp<double>(sum, 0, FLT_MAX)); });
    expectPlainResult<float>(SampleFamily::RgbFloat, RgbModel32f(), 4, 1000, floats, floats);
    // The result may not leave the range of the samples its own taps read, so a kernel with
    // negative lobes cannot overshoot at an edge.
    const auto bounded = [](const ResampleContribution& taps, auto sampleOf) {
        std::vector<float> values;
        for (const ResampleWeight& tap : taps) values.push_back(sampleOf(tap.index));
        const auto [low, high] = std::ranges::minmax(values);
        return std::clamp(floatSum<double>([](double sum) { return float(sum); })(taps, sampleOf), low, high);
    };
    expectPlainResult<float>(SampleFamily::Float32, RgbGrayModel32f(), 1, 1000, bounded, bounded);
}

TEST_F(ResamplerTest, PackedPixelsAreSummedInHalves) {
    // The sum is rounded to a half after every tap, so the order of the taps affects the result.
    const auto fields = [](const ResampleContribution& taps, auto sampleOf) {
        half sum = 0.5F;
        for (const ResampleWeight& tap : taps) sum = half(sampleOf(tap.index) * tap.weight + sum);
        return std::uint8_t(std::clamp<float>(sum, 0, 31));
    };
    // Puts the first field in the lowest five bits and sets the top bit: fields 1, 2, 3 become
    // 0x8C41. The plain result is packed the same way, so both sides are compared as whole pixels.
    const auto packOpaque = [](const Samples<std::uint8_t>& samples) {
        Samples<std::uint16_t> packed{samples.width, samples.height, 1};
        const std::uint8_t* field = samples.values.data();
        for (std::uint16_t& pixel : packed.values) {
            pixel = std::uint16_t(0x8000 | field[2] << 10 | field[1] << 5 | field[0]);
            field += 3;
        }
        return rowsOf(packed);
    };
    const RgbModel5b model(1, ChannelOrder::BlueFirst, PackedLayout::Rgb555);
    expectPlainResult<std::uint8_t>(SampleFamily::Rgb5b, model, 3, 31, fields, fields, packOpaque);

    Rgb5bXResampler transparent(providerOf(model, {bytesOf<std::uint16_t>({1, 1, 0x8001, 0x8001})}), 2,
                                Triangle);
    // The second output is centered on source pixel 2, where pixels with the top bit set hold
    // three quarters of the weight, and its top bit is set too.
    EXPECT_EQ(readRows(transparent)[0], bytesOf<std::uint16_t>({1, 0x8001}));
    const RgbModel5b sixBitGreen(0, ChannelOrder::RedFirst, PackedLayout::Rgb565);
    Rgb5bXResampler green(providerOf(sixBitGreen, {bytesOf<std::uint16_t>({0x07E0, 0xF800})}), 4, Triangle);
    // Output 1 lies halfway between the pixels. Green gives 63 / 2 + 0.5 = 32 and red 31 / 2 + 0.5
    // = 16, together 0x8400; green must keep its six-bit range for this.
    EXPECT_EQ(readRows(green)[0], bytesOf<std::uint16_t>({0x07E0, 0x8400, 0xF800, 0xF800}));
}

TEST_F(ResamplerTest, BitonalFiltersEqualThePlainLoops) {
    for (const ResampleKernel kernel : {Flat, Mitchell})
        for (const auto& [from, to] : lengths) {
            auto levels = randomSamples<half>(from, from, 1, 255);
            Rows bits(from, Bytes((from + 7) / 8));
            // Keeps the two forms of the picture in step, the leftmost pixel in the highest bit.
            // With `from` 37, i = 45 is row 1, column 8: the highest bit of byte 1.
            for (int i = 0; i < from * from; ++i) {
                const bool isSet = levels.values[i] == 255 && i % 40 < 15; // long clear runs too
                levels.values[i] = isSet ? 255 : 0;
                bits[i / from][i % from / 8] |= isSet << (7 - i % from % 8);
            }
            // The plain passes return the sample type they were given, here half. It holds the
            // whole numbers 0 to 255 exactly, so turning them into bytes loses nothing.
            const auto asBytes = [](const Samples<half>& sums) {
                return rowsOf(Samples<std::uint8_t>{
                    sums.width, sums.height, 1, {sums.values.begin(), sums.values.end()}});
            };
            BitonalXResampler x(providerOf(BitonalModel(), bits, from), to, kernel);
            EXPECT_EQ(readRows(x),
                      asBytes(plainXPass(levels, to, kernel, integerSum<std::uint8_t>(0.5F, 255))));

            // The combined filter works down first and keeps halves between its passes. The 0.5 is
            // added in both passes, so it is part of the expected bytes.
            const auto columns =
                plainYPass(levels, to, kernel, floatSum<double>([](double sum) { return half(sum + 0.5); }));
            BitonalResampler both(providerOf(BitonalModel(), bits, from), {to, to}, kernel);
            EXPECT_EQ(readRows(both),
                      asBytes(plainXPass(columns, to, kernel, integerSum<std::uint8_t>(0.5, 255))));
        }
}

TEST_F(ResamplerTest, ABitonalPictureFromAFileDoesNotBecomeItsNegative) {
    // In this model set bits are black, so the eight set pixels must come out as 0 and the clear
    // ones as 255. convertPixel has to agree with the rows.
    BitonalXResampler filter(providerOf(blackOnWhite(), {{0xFF, 0x00}}), 4, Flat);
    const Bytes row = readRows(filter)[0];
    EXPECT_EQ(row.front(), 0);
    EXPECT_EQ(row.back(), 255);
    ImagePixel paper(PixelType::Bitonal);
    filter.convertPixel(paper);
    EXPECT_EQ(paper.dataType, PixelType::Gray);
    EXPECT_EQ(paper.value[0], 255);
}

TEST_F(ResamplerTest, MissingSamplesDoNotLeakIntoTheirNeighbors) {
    const float missing = -9999;
    Float32XResampler filter(providerOf(RgbGrayModel32f(), {bytesOf<float>({missing, 5})}), 10, Triangle,
                             &missing);
    // Output x lies at x / 5. Outputs 1 and 2 give the missing sample 0.8 and 0.6 of the weight
    // and stay missing; output 3 gives it 0.4 and becomes 5. The weights that remain must be
    // scaled up again, as 0.6 * 5 alone would be 3.
    EXPECT_EQ(readRows(filter)[0], bytesOf<float>({missing, missing, missing, 5, 5, 5, 5, 5, 5, 5}));
}

TEST_F(ResamplerTest, SignedGrayCrossesZero) {
    Data16XResampler filter(
        providerOf(RgbGrayModel16i(SampleFormat::Signed16, 16), {bytesOf<std::int16_t>({-10, 4})}), 4,
        Triangle);
    // Output 1 is the mean of -10 and 4. Adding 0.5 and truncating toward zero would give -2
    // instead of -3.
    EXPECT_EQ(readRows(filter)[0], bytesOf<std::int16_t>({-10, -3, 4, 4}));
}

TEST_F(ResamplerTest, AKernelThatIsNotAcceptedLeavesNoRows) {
    // A refused kernel shows in isValid() and in a row count of 0, so a loop over the rows left
    // does nothing. The number 99, in contrast, is accepted by the gray filter.
    const RgbYResampler filter(noisyRows(RgbModel(), {4, 4}), 8, Flat);
    EXPECT_FALSE(filter.isValid());
    EXPECT_EQ(filter.rowsLeft(), 0);
    EXPECT_TRUE(GrayYResampler(noisyRows(RgbGrayModel(), {4, 4}), 8, ResampleKernel(99)).isValid());
}

} // namespace
} // namespace Pictor
