/*
 * Shifts each row to the right by a rounded amount that depends on its position, and fills both
 * sides with the background. The constructor converts the input and the background to the model
 * that the pixel kind asks for, then sets up the output size and the helpers. Each row is read
 * into a line buffer with one background pixel appended; from there it is either copied whole or
 * blended, every pixel giving the rounding error of the shift as a share to its left neighbor.
 */
#include "Pictor/Pipeline/XShear.h"

#include "Pictor/Pipeline/PixelSamples.h"
#include "Pictor/Pipeline/Rounding.h"
#include "Pictor/Pixels/ConversionFilter.h"
#include "Pictor/Rows/BitRuns.h"
#include "Pictor/Rows/RowOperations.h"
#include "Pictor/Session/Exceptions.h"

#include <cmath>
#include <Imath/half.h>
#include <limits>
#include <optional>

namespace Pictor {

namespace {

using Imath::half;

// The rounded shift of the extreme row: 3 rows at 0.5 need floor(1.5) = 1 column. It stays a
// double, as a steep shear can exceed an int.
double extraWidth(int height, double shear) { return std::floor((height - 1) * std::abs(shear) + 0.5); }

// Gray and color kinds ask for a family of models. The single-number kinds only ask for a pixel
// size, 16 bits or, by default, 32, and `Any` leaves the input alone.
RowProviderPtr convertedFor(ShearedPixel pixel, RowProviderPtr input) {
    switch (pixel) {
    case ShearedPixel::Any:
        return input;
    case ShearedPixel::Gray:
        return convertedTo(SampleFamily::Gray, std::move(input));
    case ShearedPixel::Rgb:
        return convertedTo(SampleFamily::Rgb, std::move(input));
    case ShearedPixel::Rgb16i:
        return convertedTo(SampleFamily::RgbInt16, std::move(input));
    case ShearedPixel::Rgb16f:
        return convertedTo(SampleFamily::RgbHalf, std::move(input));
    case ShearedPixel::Rgb32f:
        return convertedTo(SampleFamily::RgbFloat, std::move(input));
    case ShearedPixel::Data16u:
    case ShearedPixel::Data16s:
    case ShearedPixel::Half:
        return withPixelSize(std::move(input), PixelSize::Bits16);
    default:
        return withPixelSize(std::move(input), PixelSize::Bits32);
    }
}

// Expects the background after conversion. `Any` and the single-number kinds accept every type;
// the names only label the exception.
void checkBackground(ShearedPixel pixel, ShearKind kind, PixelType type) {
    const auto require = [type](PixelTypes accepted, const char* name) {
        if (!accepted.has(type)) throw new ImageFilterException(name, FilterFailure::WrongModel);
    };
    switch (pixel) {
    case ShearedPixel::Gray:
        return require({PixelType::Gray}, "GrayXShear");
    case ShearedPixel::Rgb:
        return require({PixelType::Rgba, PixelType::RgbaSwapped},
                       kind == ShearKind::Rounded ? "RgbXShearRounded" : "RgbXShearInterpolated");
    case ShearedPixel::Rgb16i:
        return require({PixelType::Rgba16i, PixelType::Rgba16iSwapped}, "Rgb16iXShearInterpolated");
    case ShearedPixel::Rgb16f:
        return require({PixelType::Rgba16f, PixelType::Rgba16fSwapped}, "Rgb16fXShearInterpolated");
    case ShearedPixel::Rgb32f:
        return require({PixelType::Rgba32f, PixelType::Rgba32fSwapped}, "Rgb32fXShearInterpolated");
    default:
        return;
    }
}

// A row to blend. Its last pixel is followed by one of the background, so that no dark seam runs along its
// end.
struct Blending {
    // Has to hold `width` + 1 pixels, since the last pixel reads the one behind it.
    const std::byte* source;
    std::byte* target;
    int width;
    double fraction;

    // `share` returns what a sample gives away, `finish` makes a sample of a sum. A sample that is `fixed`
    // neither gives nor takes.
    template <class Sample, class Share, class Finish>
    void run(int channels, std::optional<Sample> fixed, Share share, Finish finish) const {
        using Sum = decltype(share(Sample()));
        const int count = width * channels;
        const auto shareAt = [&](int i) {
            const auto sample = loadPixel<Sample>(source, i);
            // A sample equal to the background gives nothing to its left neighbor. An empty
            // `fixed` equals no sample, so then all of them blend.
            return sample == fixed ? Sum() : share(sample);
        };
        for (int i = 0; i < count; ++i) {
            const auto sample = loadPixel<Sample>(source, i);
            // What a sample loses here is the same rounded share that its left neighbor gains, so
            // rounding does not change the total between the two.
            storePixel<Sample>(target, i,
                               sample == fixed ? sample
                                               : finish(Sum(sample) - share(sample) + shareAt(i + channels)));
        }
    }

    // A negative fraction makes sums overshoot at an edge: they saturate.
    template <class Sample>
    void integers(int channels, std::optional<Sample> fixed, std::uint32_t bitsUsed) const {
        constexpr std::int64_t low = std::numeric_limits<Sample>::min();
        std::int64_t high = std::numeric_limits<Sample>::max();
        // Data may use fewer bits than its type has: with 12 bits used, the sums saturate at 4095
        // instead of 65535.
        if (std::is_unsigned_v<Sample> && bitsUsed < 8 * sizeof(Sample))
            high = (std::int64_t(1) << bitsUsed) - 1;
        // Shares are cut toward zero: 65535 * -0.25 gives -16383. Sums are 64 bits wide, so 32-bit
        // samples cannot overflow before the clamp.
        run<Sample>(
            channels, fixed, [this](Sample sample) { return std::int64_t(sample * fraction); },
            [high, low](std::int64_t sum) { return Sample(std::clamp(sum, low, high)); });
    }
    template <class Sample> void data(const ImagePixel& background, std::uint32_t bitsUsed) const {
        integers<Sample>(1, background.get<Sample>(), bitsUsed);
    }

    // `Share` is the type that a share is rounded to.
    template <class Sample, class Share> void floats(int channels, std::optional<Sample> fixed = {}) const {
        // Multiplies as doubles, then rounds to float and on to `Share`. The sum itself stays a
        // float until it is stored as a `Sample`.
        run<Sample>(
            channels, fixed,
            [this](Sample sample) { return float(Share(float(double(float(sample)) * fraction))); },
            [](float sum) { return Sample(sum); });
    }
};

} // namespace

Size2i shearedSize(const Size2i& size, double shear) {
    return {truncateToInt(size.width + extraWidth(size.height, shear)), size.height};
}

XShear::XShear(ShearedPixel pixel, ShearKind kind, RowProviderPtr source, double shear,
               const ImagePixel& background)
    : m_pixel(pixel), m_kind(kind), m_shear(shear) {
    // Comes first, because size, model and background below are all those of the converted input.
    connectInput(convertedFor(pixel, std::move(source)));
    const auto [width, height] = input().size();
    const DataModel& model = *input().dataModel();
    // The width is added up as a double, so that one too large for an int reaches the check
    // intact.
    init(checkedOutputSize(width + extraWidth(height, shear), height, model));
    // Takes the background through the same conversions as the rows, so that it can be written
    // among their pixels.
    m_background = convertedThrough(input(), background);
    if (model.kind() != ModelKind::Plain) checkBackground(pixel, kind, m_background.dataType);
    // The extra room is for the background pixel that `shearRow` puts behind the row.
    m_line.resize(int(input().rowBytes() + sizeof m_background.value));
    m_copier = createPixelCopier(model.pixelSizeCode());
    // Exists only for interpolated 8-bit samples. `isBlended` and `blend` rely on that to tell
    // these from the wider types.
    if (kind == ShearKind::Interpolated && (pixel == ShearedPixel::Gray || pixel == ShearedPixel::Rgb))
        m_shearer = createRowShearer(model.pixelSizeCode(), width * (model.bitsPerPixel() / 8));
    m_rowsLeft = height;
}

XShear::~XShear() = default;

void XShear::nextRow(DataBuffer& row) {
    // A call after the last row leaves the buffer as it is.
    if (m_rowsLeft < 1) return;
    shearRow(row);
    --m_rowsLeft;
}

void XShear::shearRow(DataBuffer& row) {
    const auto [width, height] = input().size();
    const int outputWidth = size().width;
    const double shift = lineShift(height - m_rowsLeft, height, m_shear);
    // The limit keeps the row inside the output. For 2 rows at 0.25 there is no extra column, so
    // the second row stays at 0.
    const int offset = std::clamp(roundToInt(shift), 0, outputWidth - width);
    // Positive if the shift was rounded up: a shift of 0.5 gives the offset 1 and the fraction
    // 0.5. Rounded down it is negative, and 0.25 gives -0.25.
    const double fraction = offset - shift;

    input().nextRow(m_line);
    // Must follow the read: with one-bit pixels the background can share a byte with the end of
    // the row, which the read would overwrite.
    m_copier->fill(m_line.data(), width, m_background.value, 1);
    std::byte* const target = row.data();
    m_copier->fill(target, 0, m_background.value, offset);
    // The blended kinds have pixels of whole bytes, so their target can be addressed by bytes.
    // `copy` takes pixel positions and also serves one-bit rows.
    if (isBlended(fraction))
        blend(target + std::ptrdiff_t(offset) * (dataModel()->bitsPerPixel() / 8), fraction);
    else
        m_copier->copy(target, offset, m_line.constData(), 0, width);
    // Together with `offset` and `width` this covers the output exactly; the clamp above keeps the
    // count from being negative.
    m_copier->fill(target, offset + width, m_background.value, outputWidth - offset - width);
    // The last byte may reach beyond the width, and its spare bits should not depend on what the
    // buffer held.
    if (dataModel()->hasPixelSizeCode(PixelSize::Bits1)) clearTrailingBits(target, std::size_t(outputWidth));
}

bool XShear::isBlended(double fraction) const {
    if (m_kind == ShearKind::Rounded || m_pixel == ShearedPixel::Any) return false;
    // Samples of 8 bits have their own test, which leaves rows with a shift rounded down
    // unblended. The wider types blend for either sign, and a fraction of 0 needs no more than a
    // copy.
    return m_shearer ? isBlendedByte(fraction) : fraction != 0;
}

void XShear::blend(std::byte* target, double fraction) const {
    const Blending row{m_line.constData(), target, input().size().width, fraction};
    const std::uint32_t bitsUsed = dataModel()->bitsUsed();
    // Single numbers pass the background as the fixed value, except for halves. The color kinds
    // cannot: one channel that equals the background's does not make the pixel background.
    switch (m_pixel) {
    case ShearedPixel::Data16u:
        return row.data<std::uint16_t>(m_background, bitsUsed);
    case ShearedPixel::Data16s:
        return row.data<std::int16_t>(m_background, bitsUsed);
    case ShearedPixel::Data32u:
        return row.data<std::uint32_t>(m_background, bitsUsed);
    case ShearedPixel::Data32s:
        return row.data<std::int32_t>(m_background, bitsUsed);
    case ShearedPixel::Data32f:
        return row.floats<float, float>(1, m_background.get<float>());
    case ShearedPixel::Half:
        return row.floats<half, float>(1);
    case ShearedPixel::Rgb16i:
        return row.integers<std::uint16_t>(4, std::nullopt, 16);
    case ShearedPixel::Rgb16f:
        return row.floats<half, half>(4);
    case ShearedPixel::Rgb32f:
        return row.floats<float, float>(4);
    default:
        // One share per byte value, so that a row needs lookups instead of multiplications.
        std::uint8_t shares[256];
        fillShareTable(shares, fraction);
        m_shearer->shearRow(target, row.source, shares);
        // The shearer gives the last pixel nothing.
        const int pixelBytes = dataModel()->bitsPerPixel() / 8;
        auto* const last =
            reinterpret_cast<std::uint8_t*>(target) + std::ptrdiff_t(row.width - 1) * pixelBytes;
        // Adds the background's share byte by byte. A last gray of 200 at the fraction 0.5 is down
        // to 100 here, and a background of 9 brings it to 104.
        for (int i = 0; i < pixelBytes; ++i) last[i] += shares[m_background.value[i]];
    }
}

} // namespace Pictor
