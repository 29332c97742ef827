/*
 * Delivers rows of pixels as half composites, float composites or single channels. begin() selects
 * a level, allocates a band of rows and creates the readers; a row outside the band makes the
 * iterator fill it anew, its parts shared out among threads, and each row is then copied out of
 * it. Each reader has a library object and a stream of its own, so the threads share only the
 * file, the band and the list of parts, of which each thread works on different ones. Derived
 * iterators choose the level, the height of a part and the reader.
 */
#include "Pictor/Codecs/Exr/ExrRowIterators.h"

#include "Pictor/Codecs/Exr/ExrChunkStream.h"
#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Session/Exceptions.h"

#include <atomic>
#include <future>
#include <ImfChannelList.h>
#include <ImfFrameBuffer.h>
#include <ImfInputFile.h>
#include <ImfRgbaFile.h>
#include <ImfRgbaYca.h>
#include <ImfStandardAttributes.h>
#include <ImfTiledRgbaFile.h>
#include <span>
#include <thread>
#include <utility>

namespace Pictor {

namespace {

constexpr int fewestRowsInPart = 32;
constexpr std::uint64_t mostBytesInBand = 1 << 25; // beyond one part

// Turns a failed allocation into InvalidSize, so callers can use the block without a test.
PixelBlock allocateOrThrow(std::uint64_t bytes) {
    PixelBlock block = allocatePixels(bytes);
    if (!block) throwCodecFailure(CodecFailure::InvalidSize);
    return block;
}

// Reads rows through an object of the library that nobody else uses, so that several readers work at once.
class PartReader {
public:
    explicit PartReader(const ExrFile& file) : m_file(file), m_stream(file) {}
    virtual ~PartReader() = default;

    // Writes whole rows; `window` is where they lie in the file's coordinates.
    void read(const Imath::Box2i& window, std::uint8_t* pixels) {
        // The flag is down while the library works and goes up again only after a complete read.
        // If opening or reading throws, the next read therefore opens a new object.
        if (!std::exchange(m_isOpen, false)) openInput(); // a failure leaves the library's object half filled
        readRows(window, pixels);
        m_isOpen = true;
    }

protected:
    virtual void openInput() = 0;
    virtual void readRows(const Imath::Box2i& window, std::uint8_t* pixels) = 0;

    const ExrFile& m_file;
    ExrChunkStream m_stream;

private:
    bool m_isOpen = false;
};

// Decodes a band of rows at a time, in parts that several threads share out. The rows of a damaged part are
// lost.
class BandRowIterator : public BasicRegionRowIterator<SubSamplingRowIteratorInterface> {
public:
    BandRowIterator(const ExrFile& file, const FrameDescription& frame)
        : BasicRegionRowIterator(frame), m_file(file) {}

    int width() const override { return m_reducedSize ? m_reducedSize->width : regionSize().width; }
    int height() const override { return m_reducedSize ? m_reducedSize->height : regionSize().height; }
    void setSubSampledSize(const Size2i& size) override {
        m_reducedSize.reset();
        // A size that is smaller in neither direction counts as the full size, so no reduction is
        // stored for it.
        if (size.width < m_frame.width || size.height < m_frame.height) m_reducedSize = size;
    }
    void clearSubSampling() override { m_reducedSize.reset(); }
    void begin() override;
    void end() override {
        m_band.reset();
        m_parts.clear();
        m_readers.clear();
    }

protected:
    // Returns whether the rows of `levelSize` can be delivered. By default only the full size can.
    virtual bool selectLevel() { return levelSize() == m_file.size(); }
    // Of rows that are best decoded together: a row of tiles, or whole chunks.
    virtual int partRows() const {
        // Chunks of scan lines hold 1, 16, 32 or 256 rows. The larger of the two numbers is thus a
        // multiple of the chunk, and no chunk has to be decoded for two parts.
        return m_file.isTiled ? int(m_file.header.tileDescription().ySize)
                              : std::max(fewestRowsInPart, linesInChunk(m_file.header.compression()));
    }
    // Of the selected level.
    virtual std::unique_ptr<PartReader> createReader() const = 0;

    Size2i levelSize() const { return isReduced() ? *m_reducedSize : m_file.size(); }

    const ExrFile& m_file;

private:
    struct Part {
        bool isRead = false;
        std::exception_ptr failure = nullptr; // until a row of the part is wanted
    };

    // A reduced size equal to the region's needs no other level: the region is then cut from the
    // full size.
    bool isReduced() const { return m_reducedSize && *m_reducedSize != regionSize(); }
    std::size_t bandRowBytes() const { return std::size_t(m_frame.rowBytes(levelSize().width)); }
    // The nominal height. The last part may reach past the end of the image, where no row is asked
    // for.
    int bandRows() const { return int(m_parts.size()) * partRows(); }
    bool readRow(int y, std::uint8_t* pixels) override;
    void readBand(int top);
    void readPart(std::size_t index, PartReader& reader);

    std::optional<Size2i> m_reducedSize;
    PixelBlock m_band;
    // Counted from the top of the level, not in the file's coordinates; negative until a band is
    // read.
    int m_bandTop = -1;
    std::vector<Part> m_parts;
    std::vector<std::unique_ptr<PartReader>> m_readers; // one for each thread
};

void BandRowIterator::begin() {
    BasicRegionRowIterator::begin();
    // Frees the old band, parts and readers before new ones are made, so two bands never exist
    // side by side.
    end();
    // A stored level is delivered only as a whole, not for a region. selectLevel() must run before
    // the readers are created, because they take over the level it has found.
    if ((isReduced() && regionSize() != m_file.size()) || !selectLevel())
        throwCodecFailure(CodecFailure::Unsupported);
    const auto rows = std::uint64_t(std::min(partRows(), levelSize().height));
    // As many parts as the height needs, but no more than fit into the limit, and at least one.
    // With 65536 pixels of 8 bytes a row takes 512 KiB and a part of 32 rows 16 MiB, so 2 parts
    // fit into 32 MiB: an image of 70 rows needs 3 and is read in two bands.
    const std::uint64_t parts =
        std::clamp((std::uint64_t(height()) + rows - 1) / rows, std::uint64_t(1),
                   std::max<std::uint64_t>(1, mostBytesInBand / (bandRowBytes() * rows)));
    m_band = allocateOrThrow(bandRowBytes() * rows * parts);
    m_parts.resize(parts);
    // No more readers than parts or processors. The system may report 0 processors, which counts
    // as one.
    m_readers.resize(std::min<std::uint64_t>(parts, std::max(1u, std::thread::hardware_concurrency())));
    for (std::unique_ptr<PartReader>& reader : m_readers) reader = createReader();
    // Without this, a first row within the range of the old band would not start a new reading on
    // all threads.
    m_bandTop = -1;
}

// The band is filled on demand, so rows may be asked for in any order, though going back past its
// top decodes again. Returns false before begin() and after end().
bool BandRowIterator::readRow(int y, std::uint8_t* pixels) try {
    if (!m_band) return false;
    // A band starts at the top of a part: with parts of 32 rows, row 40 starts one at 40 - 8 = 32.
    // Tiles and chunks are thus never entered midway.
    if (m_bandTop < 0 || y < m_bandTop || y >= m_bandTop + bandRows()) readBand(y - y % partRows());
    const auto index = std::size_t((y - m_bandTop) / partRows());
    // The failure is taken out as it is thrown. A later row of the same part finds it unread and
    // without a failure, so the next line tries it again.
    if (m_parts[index].failure) std::rethrow_exception(std::exchange(m_parts[index].failure, nullptr));
    if (!m_parts[index].isRead) readPart(index, *m_readers.front());
    // The band holds rows of the full level width; the columns left of the region are skipped
    // here.
    std::copy_n(&m_band[std::size_t(y - m_bandTop) * bandRowBytes()] + m_frame.rowBytes(firstColumn()),
                rowBytes(), pixels);
    return true;
} catch (const std::exception& failure) {
    throw new FormatCodecException(failure.what(), CodecFailure::CorruptFile);
}

void BandRowIterator::readBand(int top) {
    m_bandTop = top;
    // Drops the failures of the previous band along with its marks.
    std::ranges::fill(m_parts, Part());
    const int end = isReduced() ? levelSize().height : region().maxY + 1;
    // Rounded up, so that a last part with few rows counts. With 70 rows, parts of 32 and a top of
    // 64, (70 - 64 - 1) / 32 + 1 = 1: the second part of the band is left alone.
    const std::size_t count = std::min(m_parts.size(), std::size_t((end - top - 1) / partRows() + 1));
    std::atomic<std::size_t> next = 0;
    const auto readParts = [&](PartReader& reader) {
        // The shared counter gives each part to exactly one thread, and a fast thread simply draws
        // more of them.
        for (std::size_t i = next++; i < count; i = next++) {
            try {
                readPart(i, reader);
            } catch (...) {
                // Kept instead of thrown, so the other parts are still decoded and the rows before
                // the damage can be delivered.
                m_parts[i].failure = std::current_exception();
            }
        }
    };
    std::vector<std::future<void>> readings; // each waits for its end when it is destroyed
    for (std::size_t i = 0; i < std::min(m_readers.size(), count); ++i) {
        // The first is left to this thread, and so are those for which the system gives no thread.
        const auto launch = i == 0 ? std::launch::deferred : std::launch::async | std::launch::deferred;
        readings.push_back(std::async(launch, readParts, std::ref(*m_readers[i])));
    }
    // Waiting runs the deferred readings on this thread, the first at once. When that one returns,
    // all parts have been drawn, so other deferred ones find nothing left to do.
    for (const std::future<void>& reading : readings) reading.wait();
}

// Translates a part of the band into the file's coordinates. If the data window starts at row -12,
// the second part of 32 rows in the top band covers 20 to 51. The last part is cut at the end of
// the level, and the mark is set only if the reader has not thrown.
void BandRowIterator::readPart(std::size_t index, PartReader& reader) {
    const int first = int(index) * partRows();
    const int top = m_bandTop + first;
    const Imath::V2i corner = m_file.header.dataWindow().min + Imath::V2i(0, top);
    const Imath::V2i extent(levelSize().width, std::min(partRows(), levelSize().height - top));
    reader.read({corner, corner + extent - Imath::V2i(1)}, &m_band[std::size_t(first) * bandRowBytes()]);
    m_parts[index].isRead = true;
}

// The library's Rgba classes fill in missing channels and convert luminance themselves, so nothing
// is left to do after the read, unlike in FloatReader.
class HalfReader : public PartReader {
public:
    HalfReader(const ExrFile& file, int levelWidth, const Imath::V2i& level)
        : PartReader(file), m_levelWidth(levelWidth), m_level(level) {}

private:
    void openInput() override;
    void readRows(const Imath::Box2i& window, std::uint8_t* pixels) override;

    const int m_levelWidth;
    const Imath::V2i m_level;
    std::unique_ptr<Imf::RgbaInputFile> m_lines;
    std::unique_ptr<Imf::TiledRgbaInputFile> m_tiles;
};

void HalfReader::openInput() {
    if (m_file.isTiled)
        m_tiles = m_stream.open<Imf::TiledRgbaInputFile>();
    else
        m_lines = m_stream.open<Imf::RgbaInputFile>();
}

void HalfReader::readRows(const Imath::Box2i& window, std::uint8_t* pixels) {
    const auto stride = std::size_t(m_levelWidth);
    // The library wants the address that pixel (0, 0) would have.
    const std::int64_t pixelsBefore = window.min.y * std::int64_t(stride) + window.min.x;
    // That address may lie outside the band, so it is computed in unsigned integers, which wrap
    // around correctly for negative coordinates too. For a window at (6, 20) and a stride of 2 it
    // lies 20 * 2 + 6 = 46 pixels before the first one.
    auto* const origin = reinterpret_cast<Imf::Rgba*>(std::uintptr_t(pixels) -
                                                      std::uintptr_t(pixelsBefore) * sizeof(Imf::Rgba));
    if (m_file.isTiled) {
        const int tileHeight = int(m_file.header.tileDescription().ySize);
        // Divides without a remainder, because parts are as high as a tile and start at a multiple
        // of that height.
        const int tileRow = (window.min.y - m_file.header.dataWindow().min.y) / tileHeight;
        m_tiles->setFrameBuffer(origin, 1, stride);
        m_tiles->readTiles(0, m_tiles->numXTiles(m_level.x) - 1, tileRow, tileRow, m_level.x, m_level.y);
    } else {
        m_lines->setFrameBuffer(origin, 1, stride);
        m_lines->readPixels(window.min.y, window.max.y);
    }
}

class EXRRowIteratorRGBA : public BandRowIterator {
public:
    using BandRowIterator::BandRowIterator;

private:
    bool selectLevel() override;
    std::unique_ptr<PartReader> createReader() const override {
        return std::make_unique<HalfReader>(m_file, levelSize().width, m_level);
    }

    Imath::V2i m_level = {0, 0};
};

// Looks up width and height separately, which is enough for ripmaps, where each pair of an x and a
// y level is stored. A side that no level has gives an index past the end and thus false.
bool EXRRowIteratorRGBA::selectLevel() {
    const auto indexOf = [](const std::vector<int>& sides, int side) {
        return int(std::ranges::find(sides, side) - sides.begin());
    };
    const Size2i size = levelSize();
    m_level = {indexOf(m_file.levelWidths, size.width), indexOf(m_file.levelHeights, size.height)};
    if (m_level.x == std::ssize(m_file.levelWidths) || m_level.y == std::ssize(m_file.levelHeights))
        return false;
    if (!m_file.isTiled || m_file.header.tileDescription().mode != Imf::MIPMAP_LEVELS) return true;
    // For 16 x 4 pixels the heights are 4, 2, 1, 1, 1. A size of 2 x 1 is found at x level 3 but y
    // level 2, and the larger is right. For 8 x 1 the larger is level 2, which is 4 x 1, so the
    // comparison below refuses it.
    m_level = Imath::V2i(std::max(m_level.x, m_level.y)); // the shorter side stays 1 for several levels
    return size == Size2i{m_file.levelWidths[m_level.x], m_file.levelHeights[m_level.y]};
}

struct ChannelPlace {
    std::string name;
    std::size_t offset; // in a pixel
    double fill;        // where the file does not have the channel
    Imath::V2i sampling = {1, 1};
};

// Reads named channels into their places in a pixel. One that has fewer samples than pixels is read into a
// plane of its own, and each sample is then repeated.
class ChannelReader : public PartReader {
public:
    ChannelReader(const ExrFile& file, const FrameDescription& frame, Imf::PixelType type,
                  const std::vector<ChannelPlace>& channels)
        : PartReader(file), m_frame(frame), m_type(type), m_channels(channels) {}

protected:
    void openInput() override { m_input = m_stream.open<Imf::InputFile>(); }
    void readRows(const Imath::Box2i& window, std::uint8_t* pixels) override;

    const FrameDescription& m_frame;

private:
    void spread(const ChannelPlace& channel, const std::uint8_t* samples, int rows,
                std::uint8_t* pixels) const;
    std::size_t sampleBytes() const { return m_type == Imf::HALF ? 2 : 4; }

    const Imf::PixelType m_type;
    const std::vector<ChannelPlace>& m_channels;
    std::unique_ptr<Imf::InputFile> m_input;
};

// Channels with a sample for each pixel go straight into the interleaved pixels, a whole pixel
// apart. Others go into packed planes, which must live until they are spread after the read. For a
// window of 2 x 32 pixels and a sampling of 2, a plane holds 1 x 16 samples.
void ChannelReader::readRows(const Imath::Box2i& window, std::uint8_t* pixels) {
    const Imath::V2i extent = window.size() + Imath::V2i(1);
    Imf::FrameBuffer buffer;
    std::vector<PixelBlock> planes(m_channels.size());
    for (std::size_t i = 0; i < m_channels.size(); ++i) {
        const ChannelPlace& channel = m_channels[i];
        std::uint8_t* first = pixels + channel.offset;
        auto step = std::size_t(m_frame.rowBytes(1));
        const Imath::V2i samples = extent / channel.sampling;
        if (samples != extent) {
            planes[i] = allocateOrThrow(imageBytes(samples.x, samples.y, int(sampleBytes())));
            first = planes[i].get();
            step = sampleBytes();
        }
        // Make() works out the address of pixel (0, 0) from the window, so the first sample is
        // passed as it is. The library writes the fill value where the file lacks the channel.
        buffer.insert(channel.name,
                      Imf::Slice::Make(m_type, first, window, step, step * std::size_t(samples.x),
                                       channel.sampling.x, channel.sampling.y, channel.fill));
    }
    m_input->setFrameBuffer(buffer);
    m_input->readPixels(window.min.y, window.max.y);
    for (std::size_t i = 0; i < m_channels.size(); ++i)
        if (planes[i]) spread(m_channels[i], planes[i].get(), extent.y, pixels);
}

// Rows follow one another without a gap, so `pixels` simply runs on. With a width of 2 and a
// sampling of 2, the pixel at x = 1, y = 3 takes sample 1 * 1 + 0 = 1. The frame's width is the
// right one here because these iterators deliver only the full size.
void ChannelReader::spread(const ChannelPlace& channel, const std::uint8_t* samples, int rows,
                           std::uint8_t* pixels) const {
    const auto pixelBytes = std::size_t(m_frame.rowBytes(1));
    const auto samplesInRow = std::size_t(m_frame.width / channel.sampling.x);
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < m_frame.width; ++x, pixels += pixelBytes) {
            const std::size_t sample =
                std::size_t(y / channel.sampling.y) * samplesInRow + std::size_t(x / channel.sampling.x);
            std::memcpy(pixels + channel.offset, &samples[sample * sampleBytes()], sampleBytes());
        }
}

class ChannelRowIterator : public BandRowIterator {
public:
    ChannelRowIterator(const ExrFile& file, const FrameDescription& frame, Imf::PixelType type)
        : BandRowIterator(file, frame), m_type(type), m_partRows(BandRowIterator::partRows()) {}

    // `fill` stands in where the file does not have the channel.
    void addChannel(const std::string& name, std::size_t position, double fill = 0);

protected:
    std::unique_ptr<PartReader> createReader() const override {
        return std::make_unique<ChannelReader>(m_file, m_frame, m_type, m_channels);
    }

    const Imf::PixelType m_type;
    std::vector<ChannelPlace> m_channels;

private:
    int partRows() const override { return m_partRows; }

    int m_partRows;
};

// Must be called before begin(), which sizes the band by the height of a part. `position` counts
// samples, not bytes. A channel that the file lacks keeps a sampling of 1. With parts of 32 rows a
// vertical sampling of 3 does not fit, and the whole image becomes one part.
void ChannelRowIterator::addChannel(const std::string& name, std::size_t position, double fill) {
    const std::size_t sampleBytes = m_type == Imf::HALF ? 2 : 4;
    ChannelPlace& channel = m_channels.emplace_back(ChannelPlace{name, position * sampleBytes, fill});
    if (const Imf::Channel* const stored = m_file.header.channels().findChannel(name))
        channel.sampling = {stored->xSampling, stored->ySampling};
    // A part starts at a row that has samples. The library has checked that the sampling divides the height.
    if (m_partRows % channel.sampling.y != 0) m_partRows = m_frame.height;
}

namespace FloatPixel {
enum : std::size_t { Red, Green, Blue, Alpha };
}

class FloatReader : public ChannelReader {
public:
    using ChannelReader::ChannelReader;

private:
    using Pixel = std::array<float, 4>;

    void readRows(const Imath::Box2i& window, std::uint8_t* bytes) override;
    void convertLuminance(std::span<Pixel> pixels) const;
};

bool hasChannel(const ExrFile& file, const char* name) {
    return file.header.channels().findChannel(name) != nullptr;
}

// Complete colors win over luminance. If one of R, G and B is missing beside Y, those present are
// ignored.
bool isLuminance(const ExrFile& file) {
    return hasChannel(file, "Y") &&
           !(hasChannel(file, "R") && hasChannel(file, "G") && hasChannel(file, "B"));
}

void FloatReader::readRows(const Imath::Box2i& window, std::uint8_t* bytes) {
    ChannelReader::readRows(window, bytes);
    const std::span pixels(reinterpret_cast<Pixel*>(bytes),
                           imageBytes(m_frame.width, window.size().y + 1, 1));
    if (isLuminance(m_file)) return convertLuminance(pixels);
    // Red alone stands for gray and is copied into a missing green or blue. Without red, the
    // missing ones keep their fill of 0.
    for (const auto& [name, position] : {std::pair("G", FloatPixel::Green), std::pair("B", FloatPixel::Blue)})
        if (hasChannel(m_file, "R") && !hasChannel(m_file, name))
            for (Pixel& pixel : pixels) pixel[position] = pixel[FloatPixel::Red];
}

// Works in place: the constructor of the iterator has put RY, Y and BY where red, green and blue
// belong. The chroma values are (R - Y) / Y and (B - Y) / Y, and green is what the weighted red
// and blue leave of the luminance. Y = 1, RY = 1 and BY = -1 give red 2, blue 0 and green (1 - 2 *
// 0.2126) / 0.7152 = 0.8036.
void FloatReader::convertLuminance(std::span<Pixel> pixels) const {
    using namespace FloatPixel;
    const Imf::Header& header = m_file.header;
    const Imath::V3f weights = Imf::RgbaYca::computeYw(
        Imf::hasChromaticities(header) ? Imf::chromaticities(header) : Imf::Chromaticities());
    for (Pixel& pixel : pixels) {
        // A copy, since the pixel is overwritten while the old values are still needed.
        const auto [redChroma, luminance, blueChroma, alpha] = pixel;
        pixel[Red] = (redChroma + 1) * luminance;
        pixel[Blue] = (blueChroma + 1) * luminance;
        // Without chroma, green already holds the luminance, so gray stays exact.
        if (redChroma != 0 || blueChroma != 0)
            pixel[Green] = (luminance - pixel[Red] * weights.x - pixel[Blue] * weights.z) / weights.y;
    }
}

class EXRRowIteratorRGBA32f : public ChannelRowIterator {
public:
    EXRRowIteratorRGBA32f(const ExrFile& file, const FrameDescription& frame)
        : ChannelRowIterator(file, frame, Imf::FLOAT) {
        addChannel(isLuminance(file) ? "RY" : "R", FloatPixel::Red);
        addChannel(isLuminance(file) ? "Y" : "G", FloatPixel::Green);
        addChannel(isLuminance(file) ? "BY" : "B", FloatPixel::Blue);
        addChannel("A", FloatPixel::Alpha, /*fill=*/1);
    }

private:
    std::unique_ptr<PartReader> createReader() const override {
        return std::make_unique<FloatReader>(m_file, m_frame, m_type, m_channels);
    }
};

} // namespace

std::unique_ptr<RowIteratorInterface> createExrHalfRows(const ExrFile& file, const FrameDescription& frame) {
    return std::make_unique<EXRRowIteratorRGBA>(file, frame);
}

std::unique_ptr<RowIteratorInterface> createExrFloatRows(const ExrFile& file, const FrameDescription& frame) {
    return std::make_unique<EXRRowIteratorRGBA32f>(file, frame);
}

std::unique_ptr<RowIteratorInterface> createExrChannelRows(const ExrFile& file, const FrameDescription& frame,
                                                           const std::string& channel) {
    // The samples keep the type they are stored in, so integers are not converted. The lookup
    // throws if the file has no such channel.
    auto rows = std::make_unique<ChannelRowIterator>(file, frame, file.header.channels()[channel].type);
    rows->addChannel(channel, /*position=*/0);
    return rows;
}

} // namespace Pictor
