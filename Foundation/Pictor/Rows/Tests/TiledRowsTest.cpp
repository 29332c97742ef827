/*
 * Checks that rows read from and written to tiled images match a plain picture in memory, across
 * orientations, tile sizes and memory grants. Picture is the reference: it moves one pixel at a
 * time through place(), so it shares no tile arithmetic with the code under test. The fixture
 * fills an image by running a decomposer over a picture's rows and reads it back through a
 * composer, so a fault in either direction shows up. Further tests cover skipped rows, lines
 * written in part, a stop, a failing provider, and pixels that lie in one plain buffer.
 */
#include "Pictor/Images/TiledImage.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/Tests/RowsInMemory.h"
#include "Pictor/Rows/RowComposers.h"
#include "Pictor/Rows/RowDecomposers.h"
#include "Pictor/Session/Exceptions.h"

#include <random>

namespace Pictor {
namespace {

// A picture in memory, as a plain reference.
struct Picture {
    Size2i size;
    int pixelBits;
    Rows rows; // a byte, or a pixel's bytes, each

    static Picture random(const Size2i& size, const DataModel& model) {
        // The generator outlives the call, so successive pictures differ, while the fixed seed
        // repeats the same sequence in each run that makes the same calls.
        static std::minstd_rand random(1);
        Picture picture{size, model.bitsPerPixel(), {}};
        for (int y = 0; y < size.height; ++y) {
            picture.rows.emplace_back((static_cast<std::size_t>(size.width) * picture.pixelBits + 7) / 8);
            for (std::uint8_t& byte : picture.rows.back()) byte = random() >> 8;
            // The unused bits at the end of a 1-bit row are cleared, because whole bytes are
            // compared and read() leaves those bits zero. With a width of 11, three bits of the
            // last byte count and the mask's low byte is 0xE0.
            if (picture.pixelBits == 1 && size.width % 8)
                picture.rows.back().back() &= 0xFF00 >> size.width % 8;
        }
        return picture;
    }

    static void copyPixel(const Picture& from, int x0, int y0, Picture& to, int x1, int y1) {
        if (from.pixelBits == 1) {
            // The leftmost pixel sits in the highest bit: x1 = 10 means byte 1, mask 0x20.
            // Neighbours in the same byte keep their values.
            const std::uint8_t mask = 0x80 >> x1 % 8;
            std::uint8_t& byte = to.rows[y1][x1 / 8];
            byte = from.rows[y0][x0 / 8] & 0x80 >> x0 % 8 ? byte | mask : byte & ~mask;
        } else {
            const int bytes = from.pixelBits / 8;
            std::copy_n(from.rows[y0].begin() + x0 * bytes, bytes, to.rows[y1].begin() + x1 * bytes);
        }
    }

    // Where pixel x of row y of a region in this orientation comes from.
    static Size2i place(int x, int y, const Size2i& region, const Size2i& origin, Orientation orientation) {
        const bool columns = isTransposed(orientation);
        const int line =
            int(orientation) & (columns ? 1 : 2) ? (columns ? region.width : region.height) - 1 - y : y;
        const int along =
            int(orientation) & (columns ? 2 : 1) ? (columns ? region.height : region.width) - 1 - x : x;
        return columns ? Size2i{origin.width + line, origin.height + along}
                       : Size2i{origin.width + along, origin.height + line};
    }

    Picture read(const Size2i& region, const Size2i& origin, Orientation orientation) const {
        const Size2i turned = orientedSize(region, orientation);
        Picture result{turned, pixelBits, {}};
        for (int y = 0; y < turned.height; ++y) {
            result.rows.emplace_back((static_cast<std::size_t>(turned.width) * pixelBits + 7) / 8);
            for (int x = 0; x < turned.width; ++x) {
                const Size2i from = place(x, y, region, origin, orientation);
                copyPixel(*this, from.width, from.height, result, x, y);
            }
        }
        return result;
    }

    void write(const Picture& picture, const Size2i& origin, Orientation orientation) {
        // The picture is already turned, so turning its size once more gives the region as it lies
        // in the image, which place() expects.
        const Size2i region = orientedSize(picture.size, orientation);
        for (int y = 0; y < picture.size.height; ++y)
            for (int x = 0; x < picture.size.width; ++x) {
                const Size2i to = place(x, y, region, origin, orientation);
                copyPixel(picture, x, y, *this, to.width, to.height);
            }
    }
};

class TiledRowsTest : public SessionTest {
protected:
    static std::unique_ptr<TiledImage> imageOf(const DataModel& model, TilingPolicy tiling,
                                               const Picture& picture) {
        auto image = std::make_unique<TiledImage>();
        image->constructBlank(picture.size, model, ImagePixel(model.dataType()), tiling);
        // The pixels go in through the decomposer, so a progress callback set by a test is already
        // in force while the image is being filled.
        write(*image, picture, {0, 0}, Orientation::TopLeft);
        return image;
    }
    static RowProviderPtr rowsOf(const TiledImage& image, const Picture& picture) {
        return std::make_unique<RowsInMemory>(*image.dataModel(), picture.size.width, picture.rows);
    }
    static void write(TiledImage& image, const Picture& picture, const Size2i& origin,
                      Orientation orientation) {
        TiledImageDecomposer(image, rowsOf(image, picture), origin, orientation).run();
    }
    static Rows read(const TiledImage& image) {
        return readRows(*createTiledRowComposer(image, image.size(), {0, 0}, Orientation::TopLeft));
    }
    static void grantTiles(int count, const TiledImage& image) {
        // The session takes kilobytes. Multiplying before dividing means that the product is
        // rounded down once, not each tile by itself.
        PICTORSession::instance().setTileMemory(static_cast<int>(count * image.tileBytes() / 1024));
    }
};

// Whatever memory a band gets, a region reads and writes the same; it begins and ends inside of tiles, or at
// their edge.
TEST_F(TiledRowsTest, ReadAndWriteRegionsInEveryOrientation) {
    const struct {
        const DataModel& model;
        TilingPolicy tiling;
    } cases[] = {{BitonalModel(), TilingPolicy::Tiles512},
                 {RgbGrayModel(), TilingPolicy::Tiles128},
                 {RgbModel(), TilingPolicy::Tiles64},
                 {RgbModel16i(), TilingPolicy::Tiles64}};
    for (const auto& [model, tiling] : cases) {
        const int side = 64 << int(tiling);
        // Columns run from side - 1 to 2 * side + 1 and rows from 5 to 2 * side. The region thus
        // takes the last column of one tile, all of the next and two columns of a third, and it
        // also spans three rows of tiles. Bands are three tiles long whether lines are rows or
        // columns.
        const Size2i region{side + 3, 2 * side + 1 - 5};
        const Size2i origin{side - 1, 5};
        Picture reference = Picture::random({2 * side + 9, 2 * side + 20}, model);
        const auto image = imageOf(model, tiling, reference);
        ASSERT_EQ(read(*image), reference.rows);
        // Three tiles are as many as a band of this region has; two and one are fewer than it
        // needs.
        for (const int tiles : {3, 2, 1}) {
            grantTiles(tiles, *image);
            for (const Orientation orientation : allOrientations) {
                SCOPED_TRACE(testing::Message() << "kind " << int(model.kind()) << ", " << tiles
                                                << " tiles, orientation " << int(orientation));
                EXPECT_EQ(readRows(*createTiledRowComposer(*image, region, origin, orientation)),
                          reference.read(region, origin, orientation).rows);

                // The patch has the turned size, since its rows are the lines in the order in
                // which the decomposer takes them.
                const Picture patch = Picture::random(orientedSize(region, orientation), model);
                write(*image, patch, origin, orientation);
                reference.write(patch, origin, orientation);
                // Image and reference carry every patch on to the next round. Once they differ,
                // later comparisons would mean nothing, hence ASSERT here and EXPECT for the read
                // above.
                ASSERT_EQ(read(*image), reference.rows);
            }
        }
    }
}

TEST_F(TiledRowsTest, SkippedRowsAreLeftOut) {
    const Picture picture = Picture::random({100, 200}, RgbModel());
    const auto image = imageOf(RgbModel(), TilingPolicy::Tiles64, picture);
    // TopLeft gives 200 rows of 100 pixels, LeftTop 100 rows of 200. Row 99 is therefore the last
    // one in the second case, while the first still has 100 rows to skip after it.
    for (const Orientation orientation : {Orientation::TopLeft, Orientation::LeftTop}) {
        const Rows expected = picture.read(picture.size, {0, 0}, orientation).rows;
        const RowProviderPtr provider = createTiledRowComposer(*image, picture.size, {0, 0}, orientation);
        auto& composer = dynamic_cast<RowComposer&>(*provider);
        DataBuffer row(static_cast<int>(provider->rowBytes()));
        // Over the edge of a tile, inside of one, and to the end.
        for (const int next : {0, 70, 71, 75, 99}) {
            while (static_cast<int>(expected.size()) - provider->rowsLeft() < next) composer.skipRow();
            // Rows handed out or skipped so far give the number of the next one. After row 0 that
            // is 1, so 69 skips lead to row 70, past the tile edge at 64.
            provider->nextRow(row);
            EXPECT_EQ(std::memcmp(row.constData(), expected[next].data(), expected[next].size()), 0) << next;
        }
        while (provider->rowsLeft() > 0) composer.skipRow();
        // A skip beyond the end must leave the count at zero and not take it below.
        composer.skipRow();
        EXPECT_EQ(provider->rowsLeft(), 0);
    }
}

TEST_F(TiledRowsTest, OnlyTheSpansOfALineAreWritten) {
    class Spans : public RowsInMemory {
    public:
        using RowsInMemory::RowsInMemory;
        void nextRow(DataBuffer& row) override {
            RowsInMemory::nextRow(row);
            // Each new row starts again with its first span; without this, the second row onwards
            // would report only the span at 60.
            m_taken = 0;
        }
        bool queryFlag() const override { return true; }
        int queryCount() const override { return 2; }
        bool columnRange(int& first, int& count) override {
            first = m_taken++ == 0 ? 0 : 60;
            count = 10;
            return true;
        }

    private:
        int m_taken = 0;
    };
    for (const Orientation orientation :
         {Orientation::TopLeft, Orientation::TopRight, Orientation::LeftTop}) {
        const auto image =
            imageOf(RgbGrayModel(), TilingPolicy::Tiles128, {{200, 200}, 8, Rows(200, Bytes(200))});
        // The line covers pixels 100 to 179 of the image, and the tile edge at 128 falls between
        // the spans: the first ends at 109, the second begins at 160.
        TiledImageDecomposer(*image, std::make_unique<Spans>(RgbGrayModel(), 80, Rows{Bytes(80, 7)}),
                             {100, 100}, orientation)
            .run();
        // Pixels outside of the spans keep the zeros of the image, although the provider's row
        // holds 7 throughout. Writing and reading use the same orientation, so one expected line
        // serves all three.
        Bytes expected(80);
        std::fill_n(expected.begin(), 10, 7);
        std::fill_n(expected.begin() + 60, 10, 7);
        const Size2i region = orientedSize({80, 1}, orientation);
        EXPECT_THAT(readRows(*createTiledRowComposer(*image, region, {100, 100}, orientation)),
                    testing::ElementsAre(expected));
    }
}

TEST_F(TiledRowsTest, StopAfterTheBandInHand) {
    class Stop : public ProgressCallbackInterface {
        bool progress(int, int) override { return false; }
    } stop;
    const Picture picture = Picture::random({70, 150}, RgbModel());
    // The callback has to be set before imageOf(), whose write is the one to be stopped, and
    // cleared before `stop` goes out of scope.
    PICTORSession::instance().setProgressCallback(&stop);
    const auto image = imageOf(RgbModel(), TilingPolicy::Tiles64, picture);
    PICTORSession::instance().setProgressCallback(nullptr);
    // The band in hand, rows 0 to 63, is still stored. The other 86 rows stay blank, which reads
    // as zeros at 4 bytes a pixel.
    Rows expected(picture.rows.begin(), picture.rows.begin() + 64);
    expected.resize(150, Bytes(4 * 70));
    EXPECT_EQ(read(*image), expected);
}

// A reader whose file fails in the middle of a band must not keep writers out.
TEST_F(TiledRowsTest, AFailingProviderLeavesTheImageUsable) {
    class Failing : public RowsInMemory {
    public:
        using RowsInMemory::RowsInMemory;
        void nextRow(DataBuffer& row) override {
            // From the bottom up, rows 69 to 64 fill the first band and the second has 64 rows.
            // Failing with one row left thus breaks off after 63 rows of that band.
            if (rowsLeft() == 1) throw new ImageException("Read error", ImageFailure::WrongModel);
            RowsInMemory::nextRow(row);
        }
    };
    const Picture picture = Picture::random({70, 70}, RgbModel());
    const auto image = imageOf(RgbModel(), TilingPolicy::Tiles64, picture);
    try {
        TiledImageDecomposer(
            *image,
            std::make_unique<Failing>(RgbModel(), 70,
                                      picture.read(picture.size, {0, 0}, Orientation::BottomLeft).rows),
            {0, 0}, Orientation::BottomLeft)
            .run();
        ADD_FAILURE();
    } catch (ImageException* exception) {
        // Exceptions are thrown as pointers, so the handler passes this one to an owner.
        const OwnedPictorException owned(exception);
    }
    // A full write must get through after the failure, and it replaces whatever the broken run had
    // stored.
    write(*image, picture, {0, 0}, Orientation::TopLeft);
    EXPECT_EQ(read(*image), picture.rows);
}

TEST(StaticImageRowComposer, ReadsInEveryOrientation) {
    // Without the fixture, this test has to open and close the session itself.
    initializeSession(FileSpecifier(), 0);
    const RgbGrayModel model;
    const Picture picture = Picture::random({9, 7}, model);
    Bytes pixels;
    for (const Bytes& row : picture.rows) {
        pixels.insert(pixels.end(), row.begin(), row.end());
        // Three bytes of padding make each row 12 bytes long, the stride given to the composer, so
        // that a composer that took the width of 9 for the stride would fail.
        pixels.resize(pixels.size() + 3);
    }
    for (const Orientation orientation : allOrientations) {
        StaticImageRowComposer composer(pixels.data(), 12, model, {5, 4}, {2, 3}, orientation);
        EXPECT_EQ(readRows(composer), picture.read({5, 4}, {2, 3}, orientation).rows) << int(orientation);
    }
    // Orientation 8 lies outside of the range and must yield an invalid composer.
    EXPECT_FALSE(StaticImageRowComposer(pixels.data(), 12, model, {5, 4}, {2, 3}, Orientation(8)).isValid());
    destroySession();
}

} // namespace
} // namespace Pictor
