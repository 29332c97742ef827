#include "Pictor/Codecs/Exr/ExrRowIterators.h"

#include "Pictor/Codecs/Exr/ExrChunkStream.h"
#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Session/Exceptions.h"

#include <ImfChannelList.h>
#include <ImfFrameBuffer.h>
#include <ImfInputFile.h>
#include <ImfRgbaFile.h>
#include <ImfRgbaYca.h>
#include <ImfStandardAttributes.h>
#include <ImfTiledRgbaFile.h>
#include <span>
#include <utility>

namespace Pictor {

namespace {

constexpr int scanLinesInBand = 32;

PixelBlock allocateOrThrow(std::uint64_t bytes) {
    PixelBlock block = allocatePixels(bytes);
    if (!block) throwCodecFailure(CodecFailure::InvalidSize);
    return block;
}

class BandRowIterator : public BasicRegionRowIterator<SubSamplingRowIteratorInterface> {
public:
    BandRowIterator(const ExrFile& file, const FrameDescription& frame)
        : BasicRegionRowIterator(frame), m_file(file), m_stream(file) {}

    int width() const override { return m_reducedSize ? m_reducedSize->width : regionSize().width; }
    int height() const override { return m_reducedSize ? m_reducedSize->height : regionSize().height; }
    void setSubSampledSize(const Size2i& size) override {
        m_reducedSize.reset();
        if (size.width < m_frame.width || size.height < m_frame.height) m_reducedSize = size;
    }
    void clearSubSampling() override { m_reducedSize.reset(); }
    void begin() override;
    void end() override { m_band.reset(); }

protected:
    // Returns whether the rows of `levelSize` can be delivered. By default only the full size can.
    virtual bool selectLevel() { return levelSize() == m_file.size(); }
    virtual int bandRows() const { return scanLinesInBand; }
    // Makes the library's object anew: before the first band, and after a failure, which leaves it half filled.
    virtual void openInput() = 0;
    // Writes whole rows; `window` is where they lie in the file's coordinates.
    virtual void readBand(const Imath::Box2i& window, std::uint8_t* pixels) = 0;

    Size2i levelSize() const { return isReduced() ? *m_reducedSize : m_file.size(); }
    std::size_t bandRowBytes() const { return std::size_t(m_frame.rowBytes(levelSize().width)); }

    const ExrFile& m_file;
    ExrChunkStream m_stream;

private:
    bool isReduced() const { return m_reducedSize && *m_reducedSize != regionSize(); }
    bool readRow(int y, std::uint8_t* pixels) override;

    std::optional<Size2i> m_reducedSize;
    PixelBlock m_band;
    int m_bandTop = -1; // also after a failure
};

void BandRowIterator::begin() {
    BasicRegionRowIterator::begin();
    m_band.reset();
    if ((isReduced() && regionSize() != m_file.size()) || !selectLevel())
        throwCodecFailure(CodecFailure::Unsupported);
    m_band = allocateOrThrow(bandRowBytes() * std::uint64_t(std::min(bandRows(), levelSize().height)));
    m_bandTop = -1;
}

bool BandRowIterator::readRow(int y, std::uint8_t* pixels) try {
    if (!m_band) return false;
    const int top = y - y % bandRows();
    if (top != m_bandTop) {
        if (std::exchange(m_bandTop, -1) < 0) openInput();
        const Imath::V2i first = m_file.header.dataWindow().min + Imath::V2i(0, top);
        const Imath::V2i extent(levelSize().width, std::min(bandRows(), levelSize().height - top));
        readBand({first, first + extent - Imath::V2i(1)}, m_band.get());
        m_bandTop = top;
    }
    std::copy_n(&m_band[std::size_t(y - top) * bandRowBytes()] + m_frame.rowBytes(firstColumn()), rowBytes(),
                pixels);
    return true;
} catch (const std::exception& failure) {
    throw new FormatCodecException(failure.what(), CodecFailure::CorruptFile);
}

class EXRRowIteratorRGBA : public BandRowIterator {
public:
    using BandRowIterator::BandRowIterator;

private:
    bool selectLevel() override;
    int bandRows() const override {
        return m_file.isTiled ? int(m_file.header.tileDescription().ySize) : scanLinesInBand;
    }
    void openInput() override;
    void readBand(const Imath::Box2i& window, std::uint8_t* pixels) override;

    std::unique_ptr<Imf::RgbaInputFile> m_lines;
    std::unique_ptr<Imf::TiledRgbaInputFile> m_tiles;
    Imath::V2i m_level = {0, 0};
};

bool EXRRowIteratorRGBA::selectLevel() {
    const auto indexOf = [](const std::vector<int>& sides, int side) {
        return int(std::ranges::find(sides, side) - sides.begin());
    };
    const Size2i size = levelSize();
    m_level = {indexOf(m_file.levelWidths, size.width), indexOf(m_file.levelHeights, size.height)};
    if (m_level.x == std::ssize(m_file.levelWidths) || m_level.y == std::ssize(m_file.levelHeights))
        return false;
    if (!m_file.isTiled || m_file.header.tileDescription().mode != Imf::MIPMAP_LEVELS) return true;
    m_level = Imath::V2i(std::max(m_level.x, m_level.y)); // the shorter side stays 1 for several levels
    return size == Size2i{m_file.levelWidths[m_level.x], m_file.levelHeights[m_level.y]};
}

void EXRRowIteratorRGBA::openInput() {
    if (m_file.isTiled)
        m_tiles = m_stream.open<Imf::TiledRgbaInputFile>();
    else
        m_lines = m_stream.open<Imf::RgbaInputFile>();
}

void EXRRowIteratorRGBA::readBand(const Imath::Box2i& window, std::uint8_t* pixels) {
    const auto stride = std::size_t(levelSize().width);
    // The library wants the address that pixel (0, 0) would have.
    const std::int64_t pixelsBefore = window.min.y * std::int64_t(stride) + window.min.x;
    auto* const origin = reinterpret_cast<Imf::Rgba*>(std::uintptr_t(pixels) -
                                                      std::uintptr_t(pixelsBefore) * sizeof(Imf::Rgba));
    if (m_file.isTiled) {
        const int tileRow = (window.min.y - m_file.header.dataWindow().min.y) / bandRows();
        m_tiles->setFrameBuffer(origin, 1, stride);
        m_tiles->readTiles(0, m_tiles->numXTiles(m_level.x) - 1, tileRow, tileRow, m_level.x, m_level.y);
    } else {
        m_lines->setFrameBuffer(origin, 1, stride);
        m_lines->readPixels(window.min.y, window.max.y);
    }
}

// Reads named channels into their places in a pixel. One that has fewer samples than pixels is read into a plane
// of its own, and each sample is then repeated.
class ChannelRowIterator : public BandRowIterator {
public:
    ChannelRowIterator(const ExrFile& file, const FrameDescription& frame, Imf::PixelType type)
        : BandRowIterator(file, frame), m_type(type), m_sampleBytes(type == Imf::HALF ? 2 : 4) {}

    // `fill` stands in where the file does not have the channel.
    void addChannel(const std::string& name, std::size_t position, double fill = 0);

protected:
    void readBand(const Imath::Box2i& window, std::uint8_t* pixels) override;

private:
    struct Channel {
        std::string name;
        std::size_t offset; // in a pixel
        double fill;
        Imath::V2i sampling = {1, 1};
        PixelBlock plane = nullptr;
    };

    int bandRows() const override { return m_bandRows; }
    void openInput() override { m_input = m_stream.open<Imf::InputFile>(); }
    void spread(const Channel& channel, int rows, std::uint8_t* pixels) const;

    const Imf::PixelType m_type;
    const std::size_t m_sampleBytes;
    std::vector<Channel> m_channels;
    int m_bandRows = scanLinesInBand;
    std::unique_ptr<Imf::InputFile> m_input;
};

void ChannelRowIterator::addChannel(const std::string& name, std::size_t position, double fill) {
    Channel& channel = m_channels.emplace_back(Channel{name, position * m_sampleBytes, fill});
    if (const Imf::Channel* const stored = m_file.header.channels().findChannel(name))
        channel.sampling = {stored->xSampling, stored->ySampling};
    // A band starts at a row that has samples. The library has checked that the sampling divides the height.
    if (m_bandRows % channel.sampling.y != 0) m_bandRows = m_frame.height;
}

void ChannelRowIterator::readBand(const Imath::Box2i& window, std::uint8_t* pixels) {
    const Imath::V2i extent = window.size() + Imath::V2i(1);
    Imf::FrameBuffer buffer;
    for (Channel& channel : m_channels) {
        std::uint8_t* first = pixels + channel.offset;
        auto step = std::size_t(m_frame.rowBytes(1));
        const Imath::V2i samples = extent / channel.sampling;
        if (samples != extent) {
            channel.plane = allocateOrThrow(imageBytes(samples.x, samples.y, int(m_sampleBytes)));
            first = channel.plane.get();
            step = m_sampleBytes;
        }
        buffer.insert(channel.name,
                      Imf::Slice::Make(m_type, first, window, step, step * std::size_t(samples.x),
                                       channel.sampling.x, channel.sampling.y, channel.fill));
    }
    m_input->setFrameBuffer(buffer);
    m_input->readPixels(window.min.y, window.max.y);
    for (const Channel& channel : m_channels)
        if (channel.plane) spread(channel, extent.y, pixels);
}

void ChannelRowIterator::spread(const Channel& channel, int rows, std::uint8_t* pixels) const {
    const auto pixelBytes = std::size_t(m_frame.rowBytes(1));
    const auto samplesInRow = std::size_t(m_frame.width / channel.sampling.x);
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < m_frame.width; ++x, pixels += pixelBytes) {
            const std::size_t sample =
                std::size_t(y / channel.sampling.y) * samplesInRow + std::size_t(x / channel.sampling.x);
            std::memcpy(pixels + channel.offset, &channel.plane[sample * m_sampleBytes], m_sampleBytes);
        }
}

class EXRRowIteratorRGBA32f : public ChannelRowIterator {
public:
    EXRRowIteratorRGBA32f(const ExrFile& file, const FrameDescription& frame)
        : ChannelRowIterator(file, frame, Imf::FLOAT),
          m_isLuminance(has("Y") && !(has("R") && has("G") && has("B"))) {
        addChannel(m_isLuminance ? "RY" : "R", Red);
        addChannel(m_isLuminance ? "Y" : "G", Green);
        addChannel(m_isLuminance ? "BY" : "B", Blue);
        addChannel("A", Alpha, /*fill=*/1);
    }

private:
    enum : std::size_t { Red, Green, Blue, Alpha };
    using Pixel = std::array<float, 4>;

    bool has(const char* channel) const { return m_file.header.channels().findChannel(channel) != nullptr; }
    void readBand(const Imath::Box2i& window, std::uint8_t* bytes) override;
    void convertLuminance(std::span<Pixel> pixels) const;

    const bool m_isLuminance;
};

void EXRRowIteratorRGBA32f::readBand(const Imath::Box2i& window, std::uint8_t* bytes) {
    ChannelRowIterator::readBand(window, bytes);
    const std::span pixels(reinterpret_cast<Pixel*>(bytes),
                           imageBytes(m_frame.width, window.size().y + 1, 1));
    if (m_isLuminance) return convertLuminance(pixels);
    for (const auto& [name, position] : {std::pair("G", Green), std::pair("B", Blue)})
        if (has("R") && !has(name))
            for (Pixel& pixel : pixels) pixel[position] = pixel[Red];
}

void EXRRowIteratorRGBA32f::convertLuminance(std::span<Pixel> pixels) const {
    const Imf::Header& header = m_file.header;
    const Imath::V3f weights = Imf::RgbaYca::computeYw(
        Imf::hasChromaticities(header) ? Imf::chromaticities(header) : Imf::Chromaticities());
    for (Pixel& pixel : pixels) {
        const auto [redChroma, luminance, blueChroma, alpha] = pixel;
        pixel[Red] = (redChroma + 1) * luminance;
        pixel[Blue] = (blueChroma + 1) * luminance;
        if (redChroma != 0 || blueChroma != 0)
            pixel[Green] = (luminance - pixel[Red] * weights.x - pixel[Blue] * weights.z) / weights.y;
    }
}

} // namespace

std::unique_ptr<RowIteratorInterface> createExrHalfRows(const ExrFile& file, const FrameDescription& frame) {
    return std::make_unique<EXRRowIteratorRGBA>(file, frame);
}

std::unique_ptr<RowIteratorInterface> createExrFloatRows(const ExrFile& file, const FrameDescription& frame) {
    return std::make_unique<EXRRowIteratorRGBA32f>(file, frame);
}

std::unique_ptr<RowIteratorInterface> createExrChannelRows(const ExrFile& file, const FrameDescription& frame,
                                                           const std::string& channel) {
    auto rows = std::make_unique<ChannelRowIterator>(file, frame, file.header.channels()[channel].type);
    rows->addChannel(channel, /*position=*/0);
    return rows;
}

} // namespace Pictor
