// Images whose tiles stay in their file, with a format that delivers regions or tiles.
#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Framework/ReadFileBase.h"
#include "Pictor/Codecs/Properties/CodecProperties.h"
#include "Pictor/Files/FileReadDescriptor.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageRep.h"
#include "Pictor/Pipeline/ImageViewTransform.h"
#include "Pictor/Pixels/Tests/RowsInMemory.h"

#include <algorithm>
#include <atomic>
#include <functional>
#include <gmock/gmock.h>
#include <thread>

using namespace Pictor;

namespace {

using SourcePaging = SessionTest;

constexpr Size2i imageSize{1100, 1000};
// Counts calls of RegionRows::begin and Frame::readTile. Only the first test sets it back to zero,
// so others have to compare differences.
std::atomic<int> g_reads = 0;
// Plays the loss of the file: while it is true, a begin or readTile fails the test. It must be
// false again before the next image is read.
std::atomic<bool> g_isDeleted = false;

// The x / 100 term breaks the period of 256 columns that x * 7 has in a byte. Without it, tiles of
// 128 pixels would equal those two columns on; pixelAt(256, 0) is 2, not 0.
std::uint8_t pixelAt(int x, int y) { return std::uint8_t(x * 7 + y * 13 + x / 100); }

// Reduced rows are all of one value that tells the reduction.
class RegionRows : public SubSamplingRowIteratorInterface {
public:
    int rowBytes() const override { return width(); }
    void copyRow(DataBuffer& row) override {
        if (m_reduced) {
            // With the whole image as region, 110 columns give 1100 / 110 = 10 and 220 columns
            // give 5, so any pixel tells which size was decoded.
            std::memset(row.data(), m_region.size().width / width(), std::size_t(width()));
            return;
        }
        for (int x = m_region.minX; x <= m_region.maxX; ++x)
            row.as<std::uint8_t>()[x - m_region.minX] = pixelAt(x, m_y);
    }
    bool nextRow() override { return ++m_y <= m_region.maxY; }
    int height() const override { return m_reduced.value_or(m_region.size()).height; }
    int width() const override { return m_reduced.value_or(m_region.size()).width; }
    void setSubSampledSize(const Size2i& size) override { m_reduced = size; }
    void clearSubSampling() override { m_reduced.reset(); }
    void begin() override {
        EXPECT_FALSE(g_isDeleted);
        ++g_reads;
        m_y = m_region.minY;
    }
    void end() override {}
    void resetRegion() override { m_region = Rectangle2i({0, 0}, imageSize); }
    void setRegionStart(int row, int column) override { m_region.minY = row, m_region.minX = column; }
    void getRegionStart(int& row, int& column) const override { row = m_region.minY, column = m_region.minX; }
    // Ends are inclusive, and one past the image is cut: a tile of 128 that starts at column 1024
    // would end at 1151, but here ends at 1099.
    void setRegionEnd(int row, int column) override {
        m_region.maxY = std::min(row, imageSize.height - 1),
        m_region.maxX = std::min(column, imageSize.width - 1);
    }
    void getRegionEnd(int& row, int& column) const override { row = m_region.maxY, column = m_region.maxX; }

private:
    Rectangle2i m_region{{0, 0}, imageSize};
    std::optional<Size2i> m_reduced;
    int m_y = 0;
};

class Frame : public ReadFrameBase, public DirectTileReadInterface, public SubSamplingInterface {
public:
    Frame(const ReadSource& source, FrameAccess access)
        : ReadFrameBase(source, {.width = imageSize.width,
                                 .height = imageSize.height,
                                 .modelKind = ModelKind::Plain,
                                 .pixelSizeCode = PixelSize::Bits8,
                                 .bitsPerPixel = 8}),
          m_access(access) {}
    // A frame made for SubSampling also says yes to Rows and Regions, but not to Tiles; one made
    // for Rows offers nothing else.
    bool supportsAccess(FrameAccess access) const override {
        return access == FrameAccess::Rows || access == m_access ||
               (access == FrameAccess::Regions && m_access == FrameAccess::SubSampling);
    }
    bool chooseSubSampling(const Size2i& full, const Size2i&, Size2i& atOrBelow, Size2i& atOrAbove) override {
        // The wanted size plays no part: for 1100 x 1000 the sizes on offer are 110 x 100 and 220
        // x 200.
        atOrBelow = {full.width / 10, full.height / 10};
        atOrAbove = {full.width / 5, full.height / 5};
        return m_access == FrameAccess::SubSampling;
    }
    std::unique_ptr<RowIteratorInterface> createRowIterator() override {
        return std::make_unique<RegionRows>();
    }
    int tileSize() const override { return 128; }
    bool readTile(int tileRow, int tileColumn, unsigned char* buffer) override {
        EXPECT_FALSE(g_isDeleted);
        ++g_reads;
        // Fills all 16384 bytes, also where the tile sticks out of the image: columns 1100 to 1151
        // of tile column 8 follow the same formula.
        for (int i = 0; i < 128 * 128; ++i)
            buffer[i] = pixelAt(tileColumn * 128 + i % 128, tileRow * 128 + i / 128);
        return true;
    }

private:
    const FrameAccess m_access;
};

class ReadFile : public ReadFileBase {
public:
    ReadFile(const ImageFormatCodec& codec, const FileSpecifier& file, FrameAccess access)
        : ReadFileBase(ReadSource(codec, file, nullptr)), m_access(access) {}
    std::unique_ptr<ReadImageFileFrameInterface> frame(int) override {
        return std::make_unique<Frame>(m_source, m_access);
    }

private:
    const FrameAccess m_access;
};

class Codec : public CodecBase {
public:
    explicit Codec(FrameAccess access) : CodecBase(facts), m_access(access) {}
    using CodecBase::openRead;
    FileTest testContent(const BoundedReader&, const ReadSource&) const override { return FileReadable; }
    std::unique_ptr<ReadImageFileInterface> openRead(const FileSpecifier& file,
                                                     ReadArgument*) const override {
        return std::make_unique<ReadFile>(*this, file, m_access);
    }

private:
    static constexpr CodecFacts facts{};
    const FrameAccess m_access;
};

Image open(const Codec& codec) {
    return Image(FileReadDescriptor(FileSpecifier(StringBuffer(u"any")), &codec), TilingPolicy::Tiles128);
}

// Does something once while the library works.
class OnFirstReport : public ProgressCallbackInterface {
public:
    explicit OnFirstReport(std::function<void()> work) : m_work(std::move(work)) {
        PICTORSession::instance().setProgressCallback(this);
    }
    ~OnFirstReport() override { PICTORSession::instance().setProgressCallback(nullptr); }
    bool progress(int, int) override {
        // The work is taken out before it runs, so progress reports that it causes itself find
        // nothing and do not start it again.
        if (const auto work = std::exchange(m_work, nullptr)) work();
        return true;
    }

private:
    std::function<void()> m_work;
};

// A width is an x and a height a y, in `origin` too. ASSERT_EQ leaves only this function at the
// first wrong pixel; the calling test goes on.
void expectPixels(const Image& image, const Size2i& size, const Size2i& origin) {
    const auto rows = readRows(*image.rep()->read(size, origin));
    for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x)
            ASSERT_EQ(rows[std::size_t(y)][std::size_t(x)], pixelAt(origin.width + x, origin.height + y))
                << x << ' ' << y;
}

} // namespace

TEST_F(SourcePaging, ReadsTilesWhenTheyAreNeeded) {
    for (const FrameAccess access : {FrameAccess::Regions, FrameAccess::Tiles}) {
        const Codec codec(access);
        g_reads = 0;
        const Image image = open(codec);
        EXPECT_EQ(g_reads, 0);
        // The last pixel lies in tile column 1099 / 128 = 8 and row 999 / 128 = 7. Pixel (1098,
        // 998) is in the same tile, so the second count tells whether that tile was kept.
        expectPixels(image, {1, 1}, {1099, 999});
        EXPECT_EQ(g_reads, 1);
        expectPixels(image, {1, 1}, {1098, 998});
        EXPECT_EQ(g_reads, access == FrameAccess::Regions ? 1 : 2); // regions are kept in the paging files
        expectPixels(image, imageSize, {0, 0});
    }
}

TEST_F(SourcePaging, ServesSeveralThreads) {
    for (const FrameAccess access : {FrameAccess::Regions, FrameAccess::Tiles}) {
        const Codec codec(access);
        const Image image = open(codec);
        std::vector<std::thread> threads;
        // Each thread checks one quarter. The borders at 550 and 500 fall inside tile column 4 and
        // tile row 3, so threads need some of the same tiles.
        for (int i = 0; i < 4; ++i)
            threads.emplace_back([&, i] { expectPixels(image, {550, 500}, {550 * (i % 2), 500 * (i / 2)}); });
        for (std::thread& thread : threads) thread.join();
    }
}

TEST_F(SourcePaging, ImagesLeaveTheirFileTogether) {
    for (const FrameAccess access : {FrameAccess::Regions, FrameAccess::Tiles}) {
        const Codec codec(access);
        Image image = open(codec);
        const Image copy(image);
        // Parts the image from its copy: at (5, 5) the copy must keep pixelAt(5, 5) = 100 while
        // the image has 77.
        image.paste(std::make_unique<RowsInMemory>(*image.rep()->dataModel(), 1, Rows{{77}}), {5, 5}, false);
        // Only `image` is passed, yet the copy that shares its tiles must do without the file
        // afterwards too.
        PICTORSession::instance().refreshSharedImages(image);
        g_isDeleted = true;
        expectPixels(copy, imageSize, {0, 0});
        expectPixels(image, {1100, 990}, {0, 10});
        EXPECT_EQ(readRows(*image.rep()->read({1, 1}, {5, 5}))[0][0], 77);
        g_isDeleted = false;
    }
}

TEST_F(SourcePaging, AnotherThreadCopiesAnImageThatIsLeavingItsFile) {
    for (const FrameAccess access : {FrameAccess::Regions, FrameAccess::Tiles}) {
        const Codec codec(access);
        const Image image = open(codec);
        std::unique_ptr<Image> copy;
        {
            // The callback waits for its thread, so the copy is finished while refreshSharedImages
            // is still at work. If that call held a lock that copying needs, the test would hang
            // here.
            const OnFirstReport copying(
                [&] { std::thread([&] { copy = std::make_unique<Image>(image); }).join(); });
            PICTORSession::instance().refreshSharedImages(image);
        }
        g_isDeleted = true;
        expectPixels(*copy, imageSize, {0, 0});
        g_isDeleted = false;
    }
}

TEST_F(SourcePaging, ReducedViewsComeStraightFromAFileThatStillHoldsThePixels) {
    const Codec codec(FrameAccess::SubSampling);
    Image image = open(codec);
    // A result of 10 means that the file delivered 110 x 100, and 5 that it delivered 220 x 200;
    // the full-size pixel there is 0.
    const auto firstPixelAt = [&](int width) {
        ImageViewTransform view(image, {width, width});
        view.setView({0, 0}, Vector2d(width, 0), Vector2d(0, width));
        return readRows(*view.createRowProvider(ResampleKernel::Nearest))[0][0];
    };
    EXPECT_EQ(firstPixelAt(120), 10);
    EXPECT_EQ(firstPixelAt(200), 5);
    // From here on the file lacks what the image shows, so a view taken straight from it would
    // still give 10.
    image.paste(std::make_unique<RowsInMemory>(*image.rep()->dataModel(), 1, Rows{{77}}), {0, 0},
                /*transparent=*/false);
    EXPECT_EQ(firstPixelAt(120), 77);
}

TEST_F(SourcePaging, StripsOfATurnedViewDecodeEachTileOnce) {
    const Codec codec(FrameAccess::SubSampling);
    Image image = open(codec);
    const auto strip = [&] {
        ImageViewTransform view(image, {600, 20});
        view.setView({0, 0}, {1099, 50}, {-45, 999});
        return readRows(*view.createRowProvider(ResampleKernel::Nearest));
    };
    const Rows first = strip();
    // The counter may carry reads of earlier tests, so only its growth after this point matters.
    const int reads = g_reads;
    EXPECT_EQ(strip(), first);
    EXPECT_EQ(g_reads, reads);

    {
        // Draws the strip again from within a progress report of the outer drawing; both must come
        // out as if undisturbed.
        const OnFirstReport redraw([&] { EXPECT_EQ(strip(), first); });
        EXPECT_EQ(strip(), first);
    }

    image.paste(std::make_unique<RowsInMemory>(*image.rep()->dataModel(), 40, Rows(40, Bytes(40, 77))),
                {0, 0},
                /*transparent=*/false);
    EXPECT_EQ(strip()[10][10], 77) << "once it has been painted";
}

TEST_F(SourcePaging, ScaledRowsAreDecodedAtTheNextLargerSize) {
    const auto scaled = [](FrameAccess access, double scale) {
        const Codec codec(access);
        const FileReadDescriptor file(FileSpecifier(StringBuffer(u"any")), &codec);
        return readRows(*file.createScaledRowProvider(scale, ResampleKernel::Nearest));
    };
    // 1100 x 1000 at 0.1 is exactly the smaller size on offer, so every pixel is 10.
    EXPECT_EQ(scaled(FrameAccess::SubSampling, 0.1), Rows(100, Bytes(110, 10)));
    // 1100 * 0.125 = 137.5 becomes 137 columns. The smaller size has only 110, so 220 x 200 is
    // decoded, whose pixels are 5.
    EXPECT_EQ(scaled(FrameAccess::SubSampling, 0.125), Rows(125, Bytes(137, 5)));
    // Without subsampling the full rows are thinned out: row 3, column 2 comes from (4, 6), which
    // is 28 + 78 = 106.
    EXPECT_EQ(scaled(FrameAccess::Rows, 0.5)[3][2], pixelAt(4, 6));
    // 1100 * 0.0001 is less than one pixel, but one row of one pixel still comes out.
    EXPECT_EQ(scaled(FrameAccess::Rows, 0.0001), Rows{{pixelAt(0, 0)}});
}
