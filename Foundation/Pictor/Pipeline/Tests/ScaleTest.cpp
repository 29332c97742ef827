/*
 * Tests scaling by picking pixels and the factory that chooses between picking and the kernel
 * filters. Small rows with known results pin which source pixel is picked. The factory is then run
 * over many models, sizes and kernels, and its shortcuts are compared with the same chain of
 * filters built by hand. The last tests cover the model of the result and the ownership of an
 * input the factory refuses.
 */
#include "Pictor/Pipeline/Scale.h"

#include "Pictor/Pipeline/FilterFactory.h"
#include "Pictor/Pipeline/SeparableResamplers.h"
#include "Pictor/Pipeline/Tests/TestRows.h"

namespace Pictor {
namespace {

using enum ResampleKernel;
using ScaleTest = SessionTest;

Rows scaled(RowProviderPtr rows, const Size2i& size) { return readRows(*scaleToSize(std::move(rows), size)); }

TEST_F(ScaleTest, PicksTheNearestPixelsAndEnlargesInEvenRuns) {
    // Columns are picked at pixel centers: output x reads source (x + 0.5) * 3 / 8, rounded down.
    // Output 2 gives 0.94 and reads the first pixel, output 3 gives 1.31 and reads the second.
    EXPECT_EQ(scaled(grays({{1, 2, 3}}), {8, 1}), (Rows{{1, 1, 1, 2, 2, 3, 3, 3}}));
    EXPECT_EQ(scaled(grays({{1, 2, 3, 4}}), {5, 1}), (Rows{{1, 2, 3, 3, 4}}));
    // Rows follow another rule than columns: y * 3 / 7 is rounded to the nearest row and held at
    // the last one. Row 4 gives 1.71 and reads the third row; pixel centers would give 1.93 and
    // the second.
    EXPECT_EQ(scaled(grays({{1}, {2}, {3}}), {1, 7}), (Rows{{1}, {1}, {2}, {2}, {3}, {3}, {3}}));
    EXPECT_EQ(scaled(grays({{0}, {1}, {2}, {3}, {4}, {5}, {6}, {7}, {8}, {9}}), {1, 3}),
              (Rows{{0}, {3}, {7}}));
}

TEST_F(ScaleTest, OneBitRowsKeepThinLinesAndIgnoreTheirPadding) {
    // Source pixel 7 lands in column 4, since output 4 has its center at 4.5 * 1.6 = 7.2.
    EXPECT_EQ(scaled(providerOf(BitonalModel(), {{0x01, 0x00}}), {10, 1}), (Rows{{0x08, 0x00}}));
    // Only the first bit of the second byte belongs to the 9 pixels; the seven set bits after it
    // must not show up. The next case has pixels 1, 0, 1, each becoming a run of three.
    EXPECT_EQ(scaled(providerOf(BitonalModel(), {{0x00, 0x7F}}, 9), {8, 1}), (Rows{{0x00}}));
    EXPECT_EQ(scaled(providerOf(BitonalModel(), {{0xBF}}, 3), {9, 1}), (Rows{{0xE3, 0x80}}));

    Rows lines(100, Bytes{0});
    lines[14] = {0x80};
    lines[15] = {0x40}; // an odd row is dropped
    Rows expected(10, Bytes{0});
    expected[2] = {0x80};
    EXPECT_EQ(scaled(providerOf(BitonalModel(), lines), {8, 10}), expected);
}

TEST_F(ScaleTest, TheFactoryDeliversTheTargetSizeForEveryModel) {
    const std::pair<Size2i, Size2i> sizes[] = {
        {{37, 21}, {11, 50}}, {{300, 12}, {300, 120}}, {{200, 200}, {4, 15}}, {{5, 4}, {101, 100}},
        {{3, 50}, {6, 7}},    {{9, 9}, {9, 1}},        {{40, 40}, {90, 40}}};
    for (const auto& model : everyModel())
        for (const auto& [from, to] : sizes)
            for (const ResampleKernel kernel : {Nearest, Triangle, Lanczos3})
                for (const bool intermediate : {false, true}) {
                    SCOPED_TRACE(describe(*model) +
                                 testing::PrintToString(std::tuple(from.width, int(kernel), intermediate)));
                    const auto rows = createScaleFilter(noisyRows(*model, from), to, kernel,
                                                        {.useIntermediateScale = intermediate});
                    // No filter is acceptable only when a real kernel meets a model that cannot be
                    // scaled. Nearest has to work for every model, so a null there must reach the
                    // assertion below.
                    if (!rows && kernel != Nearest && !canScale(*model)) continue;
                    ASSERT_TRUE(rows && rows->isValid());
                    ASSERT_EQ(rows->size(), to);
                    ASSERT_EQ(std::ssize(readRows(*rows)), to.height);
                }
}

// Both sides of a comparison read their own copy of the source, so noisyRows has to return the
// same noise for the same size.
TEST_F(ScaleTest, IntermediateStepsPickPixelsBeforeAndAfterTheKernel) {
    const auto source = [](int side) { return noisyRows(RgbGrayModel(), {side, side}); };
    const auto fast = [&](int from, int to) {
        return readRows(*createScaleFilter(source(from), {to, to}, Mitchell, {.useIntermediateScale = true}));
    };
    const auto resampled = [](RowProviderPtr rows, int side) {
        return createScaleFilter(std::move(rows), {side, side}, Mitchell);
    };
    // Slight reductions and exact halving skip the kernel altogether.
    EXPECT_EQ(fast(100, 95), scaled(source(100), {95, 95}));
    EXPECT_EQ(fast(100, 50), scaled(source(100), {50, 50}));
    // The in-between sizes fit halving the source while it stays at least ten times the target:
    // 500 is ten times 50, and 250 is 12.5 times 20, where 125 would be too small. When enlarging,
    // the kernel goes up to ten times the source and copied pixels do the rest.
    EXPECT_EQ(fast(1000, 50), readRows(*resampled(scaleToSize(source(1000), {500, 500}), 50)));
    EXPECT_EQ(fast(1000, 20), readRows(*resampled(scaleToSize(source(1000), {250, 250}), 20)));
    EXPECT_EQ(fast(30, 600), scaled(resampled(source(30), 300), {600, 600}));
    // A row is widened last.
    GrayXResampler widenedLast(std::make_unique<GrayYResampler>(source(30), 70, Mitchell), 70, Mitchell);
    // Gray passes round to whole levels in between, so the other order could give different bytes.
    EXPECT_EQ(readRows(*resampled(source(30), 70)), readRows(widenedLast));
}

TEST_F(ScaleTest, TheModelOfTheResultFollowsTheInput) {
    RgbGrayModel masked;
    masked.setTableEntry(3, 0);
    const auto kindOf = [](const DataModel& model, bool keepAlpha) {
        return createScaleFilter(noisyRows(model, {8, 8}), {4, 4}, Mitchell, {.keepAlpha = keepAlpha})
            ->dataModel()
            ->kind();
    };
    // Mixing black and white gives grays, and mixing two palette colors gives one the palette may
    // lack, so neither input can keep its model. The masked gray becomes Rgb only when its alpha
    // is to be kept.
    EXPECT_EQ(kindOf(BitonalModel(), /*keepAlpha=*/false), ModelKind::Gray);
    EXPECT_EQ(kindOf(RgbPaletteModel(256), /*keepAlpha=*/false), ModelKind::Rgb);
    EXPECT_EQ(kindOf(masked, /*keepAlpha=*/false), ModelKind::Gray);
    EXPECT_EQ(kindOf(masked, /*keepAlpha=*/true), ModelKind::Rgb);
}

TEST_F(ScaleTest, ARefusedInputIsFreedOnce) {
    const float missing = 0;
    const auto isRefused = [](const DataModel& model, const Size2i& target, ResampleKernel kernel,
                              const ScaleOptions& options) {
        // Exactly 1 rules out both a leak and a second deletion. The counter is declared before
        // the input so that it outlives it, and is attached before the factory takes ownership.
        int deleted = 0;
        auto input = std::make_unique<RowsInMemory>(model, 400, noise(model, {400, 400}));
        input->deleted = &deleted;
        const RowProviderPtr rows = createScaleFilter(std::move(input), target, kernel, options);
        return !rows && deleted == 1;
    };
    EXPECT_TRUE(
        isRefused(RgbModel10(1, ChannelOrder::RedFirst), {30, 30}, Mitchell, {.useIntermediateScale = true}));
    EXPECT_TRUE(isRefused(RgbModel(), {20, 20}, Flat, {}));
    EXPECT_TRUE(isRefused(RgbModel(), {0, 20}, Mitchell, {}));
    // The missing value is passed by address, so 0 counts as a value that was given.
    EXPECT_TRUE(isRefused(RgbGrayModel32f(), {20, 20}, Mitchell, {.noDataValue = &missing}));
}

} // namespace
} // namespace Pictor
