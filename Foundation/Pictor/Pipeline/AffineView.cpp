/*
 * Shows an image under an affine placement by fetching one source pixel per target pixel, without
 * blending. renderAffineView() checks its arguments, obtains a context for reading pixels and
 * builds the matrix from target to image positions. A Sampler then maps target positions through
 * that matrix, has a SampledAxis per direction turn them into a pixel index or -1, and stores the
 * pixels as they are or unpacked to 8-bit RGBA. The sampler refers to the image's model and the
 * context, so its rows must be drawn while both exist.
 */
#include "Pictor/Pipeline/AffineView.h"

#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageContext.h"
#include "Pictor/Images/ImageRep.h"
#include "Pictor/Images/TiledImage.h"
#include "Pictor/Pipeline/Rounding.h"
#include "Pictor/Pipeline/RowSources.h"
#include "Pictor/Pixels/ConversionFilter.h"
#include "Pictor/Rows/BitRuns.h"

#include <cmath>

namespace Pictor {

namespace {

// The values must be at most 255, since nothing masks them before they are shifted together.
std::uint32_t rgbaOf(std::uint32_t first, std::uint32_t green, std::uint32_t third, std::uint32_t alpha,
                     ChannelOrder order) {
    const std::uint32_t pixel = first | green << 8 | third << 16 | alpha << 24;
    return order == ChannelOrder::RedFirst ? pixel : exchangeOuter(pixel);
}

// Truncates instead of rounding: 512 of 1023 is 127.6 and gives 127.
std::uint32_t scaledToByte(std::uint32_t sample, double largest) {
    return std::uint32_t(sample / largest * 255.0);
}

bool needsUnpacking(ModelKind kind, bool keepDataModel) {
    if (isHighDynamicRange(kind)) return !keepDataModel;
    return isRgbModelKind(kind) && kind != ModelKind::Rgb;
}

// Finds the pixel for a position along one axis of the image. An axis that runs against the target's is
// counted from its far end, so that a mirrored view shows the same pixels as the plain one.
class SampledAxis {
public:
    // The steps are in image pixels for one target pixel to the right and downwards.
    SampledAxis(int length, double stepRight, double stepDown)
        : m_length(length),
          m_isMirrored((std::abs(stepRight) >= std::abs(stepDown) ? stepRight : stepDown) < 0),
          m_start(-0.5 * std::min(std::hypot(stepRight, stepDown), 1.0)) {}

    // Returns -1 outside of the image.
    int pixelAt(double position) const {
        // On a mirrored axis of length 10, position 7 becomes 3, and index 3 is turned back into 9
        // - 3 = 6 below.
        if (m_isMirrored) position = m_length - position;
        // The test is negated so that NaN ends up outside too. As m_start is at least -0.5, the
        // next step cannot give a negative index; near the far end, 9.7 + 0.5 would reach pixel 10
        // of 10, hence the min().
        if (!(position >= m_start && position < m_length - roundingError)) return -1;
        const int pixel = std::min(int(position + 0.5), m_length - 1);
        return m_isMirrored ? m_length - 1 - pixel : pixel;
    }

private:
    // Keeps a position outside that should equal the length but came out slightly below it.
    static constexpr double roundingError = 1e-9;

    const int m_length;
    const bool m_isMirrored;
    const double m_start; // an enlarged first pixel reaches no more than half a target pixel outwards
};

// Samples a band of rows block by block: a turned row crosses many tiles of the image, a block only a few.
class Sampler final : public RowProviderInterface {
public:
    Sampler(const ImageRep& image, ImageContext& context, const Size2i& size, const Matrix3x3& toImage,
            bool keepDataModel)
        : m_source(*image.dataModel()), m_context(context), m_toImage(toImage),
          m_columns(image.size().width, toImage.m[0], toImage.m[1]),
          m_rows(image.size().height, toImage.m[3], toImage.m[4]),
          m_isUnpacked(needsUnpacking(m_source.kind(), keepDataModel)),
          m_model(m_isUnpacked ? RgbModel().clone() : m_source.clone()),
          m_size(checkedOutputSize(size.width, size.height, *m_model)), m_stride(rowBytes()),
          m_band(m_stride * std::size_t(std::min(blockSide, size.height))) {
        // pixelAt() reports positions off the image as -1 and sample() passes that on, so the
        // context has to answer with the clear color instead of throwing. A shared context gets
        // these settings again from each sampler.
        m_context.setOutOfBoundsPolicy(/*throwOutside=*/false);
        m_context.setOutsidePixel(image.clearColor());
    }

    void nextRow(DataBuffer& row) override {
        // A new band is due when the 64 rows of the last one are used up. sampleBand() reads
        // m_next and rowsLeft(), so m_next advances after it.
        if (m_next % blockSide == 0) sampleBand();
        std::memcpy(row.data(), &m_band[std::size_t(m_next % blockSide) * m_stride], m_stride);
        ++m_next;
    }
    int rowsLeft() const override { return m_size.height - m_next; }
    Size2i size() const override { return m_size; }
    const DataModel* dataModel() const override { return m_model.get(); }

private:
    static constexpr int blockSide = 64;

    void sampleBand() {
        for (int left = 0, count = 0; left < m_size.width; left += count) {
            // The last block takes what is left: a width of 150 gives blocks of 64, 64 and 22.
            count = std::min(blockSide, m_size.width - left);
            for (int line = 0; line < std::min(blockSide, rowsLeft()); ++line)
                for (int x = left; x < left + count; ++x)
                    store(&m_band[std::size_t(line) * m_stride], x, sample(x, m_next + line));
        }
    }

    ImagePixel sample(int x, int y) {
        Point2d position(x, y);
        position.transform(m_toImage);
        return m_context.getPixel(m_columns.pixelAt(position.x), m_rows.pixelAt(position.y));
    }

    void store(std::byte* line, int x, const ImagePixel& pixel) const {
        // A model of fewer than 8 bits per pixel gives 0 here and is written as single bits.
        const auto bytes = std::size_t(m_source.bitsPerPixel() / 8);
        if (m_isUnpacked)
            storePixel(line, x, unpack(pixel));
        else if (bytes == 0)
            setBitRun(line, pixel.value[0], x, 1);
        else
            std::memcpy(line + bytes * std::size_t(x), pixel.value, bytes);
    }

    std::uint32_t unpack(const ImagePixel& pixel) const {
        const ChannelOrder order = m_source.channelOrder();
        switch (m_source.kind()) {
        case ModelKind::Rgb5:
            return unpackRgb16(pixel.get<std::uint16_t>(), m_source.layout(), order);
        case ModelKind::Rgb10:
            return unpackRgb10(pixel.get<std::uint32_t>(), order);
        case ModelKind::Rgb16i:
            return unpackRgb16i(pixel.get<Quad<std::uint16_t>>(), order);
        case ModelKind::Rgb16f:
            return unpackRgbHalf(pixel.get<Quad<std::uint16_t>>(), order);
        // Reads four floats, so a kind with another layout that needsUnpacking() accepts must get
        // its own case.
        default:
            return unpackRgbFloat(pixel.get<Quad<float>>(), order);
        }
    }

    const DataModel& m_source;
    ImageContext& m_context;
    const Matrix3x3 m_toImage;
    const SampledAxis m_columns;
    const SampledAxis m_rows;
    // The declaration order matters: m_isUnpacked chooses m_model, m_size is checked against that
    // model, and m_stride sizes m_band.
    const bool m_isUnpacked;
    const std::unique_ptr<DataModel> m_model;
    const Size2i m_size;
    const std::size_t m_stride;
    std::vector<std::byte> m_band;
    int m_next = 0;
};

// Tiles of 256 x 256 pixels at 32 bits take 256 KB, so 128 of them fill the 32 MB. Very large
// tiles still get a cache of four.
unsigned tilesToCache(const ImageRep& image) {
    constexpr double cacheBytes = 32 * 1024 * 1024;
    const Size2i tile = image.tileSize();
    const double tileBytes = double(tile.width) * tile.height * image.dataModel()->bitsPerPixel() / 8;
    return unsigned(std::max(cacheBytes / tileBytes, 4.0));
}

} // namespace

bool isElongated(const Size2i& target) {
    // 64 bits keep the products from overflowing. A target of 1200 x 100 does not count as
    // elongated yet, 1201 x 100 does.
    constexpr std::int64_t ratio = 12;
    return target.width > ratio * target.height || target.height > ratio * target.width;
}

bool spansArea(const Point2d& origin, const Vector2d& xAxis, const Vector2d& yAxis) {
    // The dot product is the signed area between the axes. An infinite or NaN component makes it
    // infinite or NaN as well, so isnormal() also checks the axes, besides refusing an area of
    // zero.
    return std::isfinite(origin.x) && std::isfinite(origin.y) &&
           std::isnormal(xAxis.perpendicular().dot(yAxis)) && !xAxis.isParallel(yAxis);
}

RowProviderPtr renderAffineView(const Image* image, const Size2i& targetSize, const Point2d& origin,
                                const Vector2d& xAxis, const Vector2d& yAxis, bool keepDataModel) {
    if (!image || !image->rep()->isConstructed() || isEmpty(targetSize) || !spansArea(origin, xAxis, yAxis))
        return nullptr;
    const ImageRep& source = *image->rep();
    const Size2i size = source.size();
    std::unique_ptr<ImageContext> ownContext;
    // Stays in scope until the function returns, because the sampler uses the shared context up to
    // its last row.
    std::unique_lock<std::recursive_mutex> turn;
    ImageContext* context = nullptr;
    if (auto* const tiled = dynamic_cast<TiledImage*>(image->rep()); tiled && isElongated(targetSize))
        context = tiled->sharedContext(turn);
    if (!context) {
        ownContext = image->createContext(ContextAccess::Read, size, {0, 0}, tilesToCache(source));
        context = ownContext.get();
    }
    if (!context) return nullptr;
    // With an upright yAxis, an image 100 pixels wide on an xAxis of (50, 0) from origin (10, 0)
    // has target x = 11 at image x = 2.
    const Matrix3x3 toImage = Matrix3x3::fromFrames(
        {origin, xAxis, yAxis}, {Point2d(0, 0), Vector2d(size.width, 0), Vector2d(0, size.height)});
    RowProviderPtr samples = std::make_unique<Sampler>(source, *context, targetSize, toImage, keepDataModel);
    // The new Image takes its pixels from the sampler here, while the context and the lock still
    // exist.
    return std::make_unique<DeadmanImageRowProvider>(std::make_unique<Image>(std::move(samples)));
}

std::uint32_t unpackRgb16(std::uint16_t pixel, PackedLayout layout, ChannelOrder order) {
    const auto field = [pixel](int shift, std::uint32_t mask) {
        // The shift binds tighter than the mask. A 5-bit 16 becomes 16 * 255 / 31 = 131, and a
        // 1-bit alpha becomes 0 or 255.
        return (pixel >> shift & mask) * 255 / mask;
    };
    if (layout == PackedLayout::Rgb555)
        return rgbaOf(field(0, 31), field(5, 31), field(10, 31), field(15, 1), order);
    if (layout == PackedLayout::Rgb565) return rgbaOf(field(0, 31), field(5, 63), field(11, 31), 255, order);
    return opaque;
}

std::uint32_t unpackRgb10(std::uint32_t pixel, ChannelOrder order) {
    const auto field = [pixel](int shift, std::uint32_t mask) {
        return scaledToByte(pixel >> shift & mask, mask);
    };
    return rgbaOf(field(0, 1023), field(10, 1023), field(20, 1023), field(30, 3), order);
}

std::uint32_t unpackRgb16i(const Quad<std::uint16_t>& pixel, ChannelOrder order) {
    const auto byte = [](std::uint16_t sample) { return scaledToByte(sample, 65535); };
    return rgbaOf(byte(pixel.first), byte(pixel.second), byte(pixel.third), byte(pixel.fourth), order);
}

std::uint32_t unpackRgbHalf(const Quad<std::uint16_t>& pixel, ChannelOrder order) {
    Quad<float> floats;
    halvesToFloats(reinterpret_cast<const std::byte*>(&pixel), reinterpret_cast<std::byte*>(&floats), 4);
    return unpackRgbFloat(floats, order);
}

std::uint32_t unpackRgbFloat(const Quad<float>& pixel, ChannelOrder order) {
    const auto byte = [](float sample) {
        // NaN fails the comparison and gives 0. The clamp has to come before the cast, which is
        // undefined for values beyond the range of a byte; 0.5 becomes 127.
        return std::uint8_t(sample > 0 ? std::min(sample, 1.0F) * 255.0 : 0);
    };
    return rgbaOf(byte(pixel.first), byte(pixel.second), byte(pixel.third), byte(pixel.fourth), order);
}

} // namespace Pictor
