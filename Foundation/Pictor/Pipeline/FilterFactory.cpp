/*
 * Chooses and chains the filters that scale or shear rows, depending on their data model.
 * createScaleFilter() leaves simple cases to Scale and otherwise runs up to three stages: Scale to
 * an intermediate size, the kernel, and Scale again to the target. The shear functions map the
 * model to a ShearedPixel and build an XShear or YShear from it. Ownership of the rows moves from
 * stage to stage, so facts about the original input are read before it is handed on. When a
 * function that took the rows returns null, the rows are gone.
 */
#include "Pictor/Pipeline/FilterFactory.h"

#include "Pictor/Pipeline/BitonalResamplers.h"
#include "Pictor/Pipeline/Rounding.h"
#include "Pictor/Pipeline/Scale.h"
#include "Pictor/Pipeline/SeparableResamplers.h"
#include "Pictor/Pipeline/YShear.h"
#include "Pictor/Pixels/ColorModels.h"

#include <cmath>

namespace Pictor {

namespace {

// An input shorter than this on either side goes to Scale alone, whatever the kernel.
constexpr int smallestResampledSide = 4;

bool hasTransparentLevels(const DataModel& model) {
    // Other kinds count as opaque, so familyOf() gives Gray for Bitonal even with keepAlpha.
    if (model.kind() != ModelKind::Gray) return false;
    const auto& gray = dynamic_cast<const RgbGrayModel&>(model);
    for (int level = 0; level < 256; ++level)
        if (gray.tableEntry(std::uint8_t(level)) != 255) return true;
    return false;
}

bool isUnsigned(SampleFormat format) {
    return format == SampleFormat::Unsigned || format == SampleFormat::Unsigned16;
}

bool isPlainFloat(const DataModel& model) {
    return model.kind() == ModelKind::Plain && model.sampleFormat() == SampleFormat::Float &&
           model.hasPixelSizeCode(PixelSize::Bits32);
}

// --- scaling

std::optional<SampleFamily> familyOf(const DataModel& model, bool keepAlpha) {
    switch (model.kind()) {
    case ModelKind::Plain:
        if (model.hasPixelSizeCode(PixelSize::Bits8)) return SampleFamily::Gray;
        if (model.hasPixelSizeCode(PixelSize::Bits16) && isUnsigned(model.sampleFormat()))
            return SampleFamily::Data16;
        if (isPlainFloat(model)) return SampleFamily::Float32;
        // Signed 16-bit and integer 32-bit plain data end here, although shearedPixelOf() accepts
        // both.
        return std::nullopt;
    case ModelKind::Rgb:
    case ModelKind::Palette:
        return SampleFamily::Rgb;
    case ModelKind::Gray:
    case ModelKind::Bitonal:
        return keepAlpha && hasTransparentLevels(model) ? SampleFamily::Rgb : SampleFamily::Gray;
    case ModelKind::Rgb5:
        return SampleFamily::Rgb5b;
    case ModelKind::Rgb16i:
        return SampleFamily::RgbInt16;
    case ModelKind::Rgb16f:
        return SampleFamily::RgbHalf;
    case ModelKind::Rgb32f:
        return SampleFamily::RgbFloat;
    case ModelKind::Gray16i:
        return SampleFamily::Data16;
    case ModelKind::Gray16f:
        return SampleFamily::Half;
    case ModelKind::Gray32f:
        return SampleFamily::Float32;
    case ModelKind::Gray32i:
        return SampleFamily::Data32;
    default:
        return std::nullopt;
    }
}

// A change from 100 to 109 counts as little, one from 100 to 110 does not.
bool changesLittle(int length, int target) { return std::abs(double(target) - length) / length < 0.1; }

// The lengths between which the kernel works along one axis; `Scale` does the rest.
struct Stage {
    int from;
    int to;
};

Stage intermediateStage(int length, int target, bool isBitonal) {
    const double ratio = double(target) / length;
    // Beyond 15 times the kernel stops halfway: 100 to 1600 is resampled to 800, and Scale doubles
    // that at the end.
    Stage stage{length, ratio > 15.0 ? target / 2 : target};
    if (isBitonal) return stage;
    // For moderate ratios Scale makes the whole change beforehand: 1000 to 700 leaves the kernel a
    // stage from 700 to 700.
    if (ratio > 0.38 && ratio < 1.5) stage.from = target;
    if (ratio < 0.1) stage.from /= 2;
    // Adds to the halving above: 4000 to 80 is a ratio of 0.02, so Scale first quarters the input
    // to 1000.
    if (ratio < 0.025) stage.from /= 2;
    return stage;
}

struct Passes {
    Size2i size;
    bool horizontal;
    bool vertical;
};

RowProviderPtr resampleBitonal(RowProviderPtr rows, const Passes& passes) {
    // 1-bit rows are resampled with Flat, whichever kernel the caller asked for.
    constexpr ResampleKernel flat = ResampleKernel::Flat;
    if (passes.horizontal && passes.vertical)
        return std::make_unique<BitonalResampler>(std::move(rows), passes.size, flat);
    if (passes.horizontal)
        return std::make_unique<BitonalXResampler>(std::move(rows), passes.size.width, flat);
    // Here the vertical pass is needed: without either pass the original size would equal the
    // target, and createScaleFilter() has returned by then.
    return std::make_unique<GrayYResampler>(std::move(rows), passes.size.height, flat);
}

// The vertical pass runs on the narrower rows.
RowProviderPtr resample(RowProviderPtr rows, const Passes& passes, ResampleKernel kernel,
                        const ScaleOptions& options) {
    // Taken from the model before the first pass and used for both.
    const std::optional<SampleFamily> family = familyOf(*rows->dataModel(), options.keepAlpha);
    if (!family) return nullptr;
    const float noData = options.noDataValue ? *options.noDataValue : 0.0F;
    // From 100 to 400 columns the vertical pass runs first, on 100 columns; from 400 to 100 it
    // runs last, again on 100.
    const bool widens = rows->size().width < passes.size.width;
    if (passes.vertical && widens)
        rows = std::make_unique<YResampler>(*family, std::move(rows), passes.size.height, kernel, &noData);
    if (passes.horizontal)
        rows = std::make_unique<XResampler>(*family, std::move(rows), passes.size.width, kernel, &noData);
    if (passes.vertical && !widens)
        rows = std::make_unique<YResampler>(*family, std::move(rows), passes.size.height, kernel, &noData);
    return rows;
}

// --- shearing

std::optional<ShearedPixel> shearedIntegers32(SampleFormat format) {
    // For plain data the caller turns null into Data32f, while for Gray32i it means that shearing
    // is not supported.
    if (format == SampleFormat::Unsigned) return ShearedPixel::Data32u;
    if (format == SampleFormat::Signed) return ShearedPixel::Data32s;
    return std::nullopt;
}

std::optional<ShearedPixel> shearedPixelOf(const DataModel& model, bool keepAlpha) {
    const SampleFormat format = model.sampleFormat();
    switch (model.kind()) {
    case ModelKind::Plain:
        if (model.hasPixelSizeCode(PixelSize::Bits8)) return ShearedPixel::Gray;
        if (model.hasPixelSizeCode(PixelSize::Bits16))
            return isUnsigned(format) ? ShearedPixel::Data16u : ShearedPixel::Data16s;
        if (model.hasPixelSizeCode(PixelSize::Bits32))
            return shearedIntegers32(format).value_or(ShearedPixel::Data32f);
        return std::nullopt;
    case ModelKind::Rgb:
    case ModelKind::Palette:
    case ModelKind::Rgb5:
        // Rgb5 shares the Rgb form here, whereas scaling has a family of its own for it.
        return ShearedPixel::Rgb;
    case ModelKind::Gray:
    case ModelKind::Bitonal:
        return keepAlpha && hasTransparentLevels(model) ? ShearedPixel::Rgb : ShearedPixel::Gray;
    case ModelKind::Rgb16i:
        return ShearedPixel::Rgb16i;
    case ModelKind::Rgb16f:
        return ShearedPixel::Rgb16f;
    case ModelKind::Rgb32f:
        return ShearedPixel::Rgb32f;
    case ModelKind::Gray16i:
        return isSigned(format) ? ShearedPixel::Data16s : ShearedPixel::Data16u;
    case ModelKind::Gray16f:
        return ShearedPixel::Half;
    case ModelKind::Gray32f:
        return ShearedPixel::Data32f;
    case ModelKind::Gray32i:
        return shearedIntegers32(format);
    default:
        return std::nullopt;
    }
}

} // namespace

// keepAlpha merely chooses between Rgb and Gray, so it has no influence on whether a family
// exists.
bool canScale(const DataModel& model) { return familyOf(model, /*keepAlpha=*/false).has_value(); }

bool canShear(const DataModel& model) { return shearedPixelOf(model, /*keepAlpha=*/false).has_value(); }

RowProviderPtr scaleToSize(RowProviderPtr input, const Size2i& target) {
    if (input->size() == target) return input;
    auto scale = std::make_unique<Scale>(std::move(input), target);
    return scale->isValid() ? std::move(scale) : nullptr;
}

RowProviderPtr createScaleFilter(RowProviderPtr rows, const Size2i& target, ResampleKernel kernel,
                                 const ScaleOptions& options) {
    const bool isBitonal = rows->dataModel()->kind() == ModelKind::Bitonal;
    if (options.noDataValue && !isPlainFloat(*rows->dataModel())) return nullptr;
    // Kernels behind Mitchell are refused, except for 1-bit input, whose resampling does not use
    // the requested kernel.
    if (isEmpty(target) || (kernel > ResampleKernel::Mitchell && !isBitonal)) return nullptr;
    const Size2i original = rows->size();
    const bool isTiny = original.width < smallestResampledSide || original.height < smallestResampledSide;
    if (original == target || isTiny || kernel == ResampleKernel::Nearest)
        return scaleToSize(std::move(rows), target);

    Size2i resampledSize = target;
    if (options.useIntermediateScale) {
        if (changesLittle(original.width, target.width) && changesLittle(original.height, target.height))
            return scaleToSize(std::move(rows), target);
        // A kernel needs an input of three of its footprints.
        const double leastWidth = 3.0 * resamplerTapCount(original.width, target.width, kernel);
        // If the kernel has 4 taps in a direction, the input needs 12 pixels there.
        const double leastHeight = 3.0 * resamplerTapCount(original.height, target.height, kernel);
        if (original.width < leastWidth || original.height < leastHeight) {
            if (target.width < 100 || target.height < 100) return scaleToSize(std::move(rows), target);
            // The input is brought to the target's proportions: a target of 400 x 200 with a
            // leastHeight of 12 gives 24 x 12. The max() keeps a very narrow target from giving a
            // width of 0.
            const int width = std::max(truncateToInt(double(target.width) / target.height * leastHeight), 1);
            rows = scaleToSize(std::move(rows), {width, truncateToInt(leastHeight)});
            if (!rows) return nullptr;
        }
        // Measures the current rows, as their size may have changed just above.
        const Stage x = intermediateStage(rows->size().width, target.width, isBitonal);
        const Stage y = intermediateStage(rows->size().height, target.height, isBitonal);
        rows = scaleToSize(std::move(rows), {x.from, y.from});
        // If both ratios are moderate, Scale has already reached the target and no kernel runs.
        if (!rows || rows->size() == target) return rows;
        resampledSize = {x.to, y.to};
    }

    // A pass is left out only if its axis had the target's length from the start and needs no
    // change now. An axis that Scale took from 1000 to 700 still gets its pass, from 700 to 700.
    const Passes passes{
        .size = resampledSize,
        .horizontal = target.width != original.width || rows->size().width != resampledSize.width,
        .vertical = target.height != original.height || rows->size().height != resampledSize.height};
    rows = isBitonal ? resampleBitonal(std::move(rows), passes)
                     : resample(std::move(rows), passes, kernel, options);
    // Covers what remains where a stage stopped at half the target; rows that already fit come
    // back unchanged.
    return rows ? scaleToSize(std::move(rows), target) : nullptr;
}

std::optional<ShearMethod> shearMethodFor(const DataModel& model, bool rounded, bool keepAlpha) {
    const std::optional<ShearedPixel> pixel = shearedPixelOf(model, keepAlpha);
    if (!pixel) return std::nullopt;
    // For these four pixel forms a request for rounding falls back on interpolation.
    const bool hasRoundedForm = pixel != ShearedPixel::Half && pixel != ShearedPixel::Rgb16i &&
                                pixel != ShearedPixel::Rgb16f && pixel != ShearedPixel::Rgb32f;
    return ShearMethod{*pixel, rounded && hasRoundedForm ? ShearKind::Rounded : ShearKind::Interpolated};
}

std::unique_ptr<ImageFilter> createShearFilter(RowProviderPtr input, double shear,
                                               const ImagePixel& background, bool rounded, bool keepAlpha,
                                               bool /*keepDataModel*/) {
    const std::optional<ShearMethod> method = shearMethodFor(*input->dataModel(), rounded, keepAlpha);
    if (!method) return nullptr;
    return std::make_unique<XShear>(method->pixel, method->kind, std::move(input), shear, background);
}

std::unique_ptr<ImageFilter> createYShearFilter(RowProviderPtr input, double shear,
                                                const ImagePixel& background, bool rounded, bool keepAlpha) {
    const ModelKind kind = input->dataModel()->kind();
    // The conversion is tried only for kinds that are neither RGB nor Palette; if it does not
    // succeed, the rows are sheared as Rgb. It can replace `input`, so the transparent levels are
    // looked up afterwards, in the model that YShear will get.
    const bool isGray =
        !isRgbModelKind(kind) && kind != ModelKind::Palette && insertConversion(input, RgbGrayModel());
    const bool staysGray = isGray && !(keepAlpha && hasTransparentLevels(*input->dataModel()));
    return std::make_unique<YShear>(staysGray ? ShearedPixel::Gray : ShearedPixel::Rgb,
                                    rounded ? ShearKind::Rounded : ShearKind::Interpolated, std::move(input),
                                    shear, background, keepAlpha);
}

} // namespace Pictor
