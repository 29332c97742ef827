/*
 * Hands out a rectangle of an image line by line, turned or mirrored as its orientation asks. The
 * tiled reader finds the band of tiles behind its next line, gets memory for it from the job
 * manager, loads tiles there and has a stitcher join their pieces. Lines fetched ahead wait in a
 * buffer, while skipped ones merely move the counter. The reader for pixels in memory needs no
 * bands and steps through rows or columns with one stitcher. Both can set pixels aside for a paste
 * into the image they read, so `keepPixelsOf` has to come before the first write.
 */
#include "Pictor/Rows/RowComposers.h"

#include "Pictor/Images/TiledImage.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Rows/RowOperations.h"
#include "Pictor/Rows/TileBand.h"

#include <algorithm>
#include <vector>

namespace Pictor {

namespace {

// Rows are stitched straight into the caller's buffer while the manager grants a band as a whole. Columns,
// and rows of a band that has to be loaded tile by tile, are fetched several at a time: neighbours share the
// cache lines of a tile, and the cost of loading it.
class TiledRowComposer final : public RowComposer,
                               public RowProviderInterface,
                               public Job,
                               public HeapOperators {
public:
    TiledRowComposer(const TiledImage& image, const Size2i& size, const Size2i& origin,
                     Orientation orientation)
        : m_image(image), m_order(orientation), m_bands(image, size, origin, m_order),
          m_stitcher(createRowStitcher(image.dataModel()->pixelSizeCode(), m_order.direction())) {}

    void nextRow(DataBuffer& row) override {
        if (rowsLeft() < 1) return;
        if (m_next >= m_fetchedEnd) fetch(row.data());
        // `fetch` either stitches one line straight into `row` and leaves m_fetchedEnd alone, or
        // fills the buffer and moves m_fetchedEnd past m_next. Testing again tells the two apart,
        // so a line stitched directly is not overwritten from the buffer.
        if (m_next < m_fetchedEnd) std::memcpy(row.data(), fetchedLine(m_next), rowBytes());
        skipRow();
    }
    void skipRow() override {
        // Passing the last line ends the work on its band here, because no later fetch will come
        // to do it.
        if (rowsLeft() > 0 && ++m_next == m_bands.lineCount()) leaveBand();
    }

    int rowsLeft() const override { return m_bands.lineCount() - m_next; }
    Size2i size() const override { return {m_bands.lineLength(), m_bands.lineCount()}; }
    const DataModel* dataModel() const override { return m_image.dataModel(); }
    bool isValid() const override { return m_stitcher != nullptr; }
    // Later loads go to the copy through `source()`. A band that is already loaded whole stays in
    // the grant, with the pixels from before the paste. The rectangle is ignored, and a second
    // call keeps the first copy.
    void keepPixelsOf(ImageRep& image, const Rectangle2i*) override {
        if (&image != &m_image || m_kept) return;
        m_kept = std::make_unique<TiledImage>();
        m_kept->constructCopy(image); // shares the tiles that are not written
    }

    std::size_t tileBytes() const override { return m_image.tileBytes(); }
    BandExtent bandExtent() const override { return m_bands.extent(); }
    bool isReversed() const override { return m_order.reversed; }
    void progress(int& line, int& total) const override {
        line = m_next;
        total = m_bands.lineCount();
    }

private:
    static constexpr int linesAtOnce = 16;

    const TiledImage& source() const { return m_kept ? *m_kept : m_image; }

    void enterBand(int band) {
        // Lines of the same band share one grant and, if the band is whole, the tiles loaded into
        // it. For another band the old work has to end before new work begins.
        if (m_grant.base && band == m_band) return;
        leaveBand();
        if (context() < 0) setManager(PICTORSession::instance().jobManager());
        m_grant = beginWork();
        m_band = band;
        m_isWhole = m_grant.tileCount >= m_bands.tilesPerBand();
        if (m_isWhole) m_bands.load(source(), band, 0, m_bands.tilesPerBand(), m_grant.base);

        // Part of a band is used for one tile and the lines that are made of all of them.
        const std::size_t room = m_isWhole ? 0 : (m_grant.tileCount - 1) * m_grant.bytesPerTile / rowBytes();
        // With 3 tiles of 65536 bytes granted and lines of 4000 bytes, `room` is 2 * 65536 / 4000
        // = 32, so 32 lines at a time lie behind the first tile. With room for 16 or fewer,
        // m_lines stays null and `fetch` turns to m_fetched.
        m_lines = room > linesAtOnce ? m_grant.base + m_grant.bytesPerTile : nullptr;
        m_linesToFetch = m_lines ? static_cast<int>(room) : linesAtOnce;
    }
    void leaveBand() {
        if (!m_grant.base) return;
        m_grant = {};
        endWork();
    }

    // A single line goes to `row`, several to the buffer.
    void fetch(std::byte* row) {
        const TileBands::Line line = m_bands.line(m_next);
        enterBand(line.band);
        // `line.left` keeps a fetch inside its band, as the grant holds tiles of one band only.
        const int count = m_isWhole && !m_order.columns ? 1 : std::min(m_linesToFetch, line.left);
        std::vector<void*> lines(1, row);
        if (count > 1) {
            if (!m_lines) {
                if (!m_fetched.size()) m_fetched.resize(linesAtOnce * static_cast<int>(rowBytes()));
                m_lines = m_fetched.data();
            }
            m_fetchedStart = m_next;
            m_fetchedEnd = m_next + count;
            lines.resize(count);
            for (int i = 0; i < count; ++i) lines[i] = fetchedLine(m_next + i);
        }
        // A line of 13 pixels has its byte 12 / 8 = 1 cleared. This has to precede the stitching,
        // which puts pixels 8 to 12 into that same byte.
        if (dataModel()->hasPixelSizeCode(PixelSize::Bits1))
            for (void* bits : lines) clearEnd(bits);

        for (int tile = 0; tile < m_bands.tilesPerBand();) {
            const int group = m_isWhole ? m_bands.tilesPerBand() : 1;
            // Each tile replaces the one before it in the grant, so its piece must reach all lines
            // of this fetch before the next load.
            if (!m_isWhole) m_bands.load(source(), line.band, tile, group, m_grant.base);
            for (int i = 0; i < group; ++i, ++tile)
                stitch(lines, line.inTile, m_grant.base + i * m_grant.bytesPerTile, m_bands.piece(tile));
        }
    }

    void stitch(const std::vector<void*>& lines, int inTile, const std::byte* tile,
                const TileBands::Piece& piece) {
        // A mirrored line receives its pieces from the far end: in a line of 100 pixels, a piece
        // of 30 at 0 starts at 70.
        const int start =
            m_order.mirrored ? m_bands.lineLength() - piece.inLine - piece.length : piece.inLine;
        const int side = m_order.reversed ? -1 : 1;
        if (m_order.columns) {
            m_stitcher->setLayout(m_image.tileStride(), inTile);
            // The cast relies on the factory making a ColumnStitcher for both vertical directions.
            // Here `inTile` is the column of the first line, and `side` tells where its neighbours
            // lie.
            static_cast<ColumnStitcher&>(*m_stitcher)
                .setDestinations(lines.data(), static_cast<int>(lines.size()), side, start, piece.length);
            m_stitcher->stitch(tile, piece.inTile, piece.length);
            return;
        }
        for (void* line : lines) {
            m_stitcher->setLayout(m_image.tileStride(), inTile);
            m_stitcher->setDestination(line, start, piece.length);
            m_stitcher->stitch(tile, piece.inTile, piece.length);
            inTile += side;
        }
    }

    // The bits behind the last pixel are 0: filters look at whole bytes, writers save them.
    void clearEnd(void* bits) const { static_cast<std::byte*>(bits)[(m_bands.lineLength() - 1) / 8] = {}; }

    std::byte* fetchedLine(int line) {
        return m_lines + static_cast<std::size_t>(line - m_fetchedStart) * rowBytes();
    }

    const TiledImage& m_image;
    std::unique_ptr<TiledImage> m_kept; // the pixels that the image had before a paste
    // Must stay ahead of m_bands and m_stitcher: members are initialized in the order of
    // declaration, and both initializers read it.
    const LineOrder m_order;
    const TileBands m_bands;
    const std::unique_ptr<RowStitcher> m_stitcher;
    TileGrant m_grant;
    int m_band = 0;
    bool m_isWhole = false;
    DataBuffer m_fetched;
    std::byte* m_lines = nullptr; // fetched, in that buffer or in the grant
    int m_linesToFetch = linesAtOnce;
    int m_fetchedStart = 0;
    int m_fetchedEnd = 0;
    int m_next = 0;
};

} // namespace

void skipRowOf(RowProviderInterface& rows, DataBuffer& scratch) {
    // A cast across to another base of the same object. StaticImageRowComposer does not have that
    // base, so its rows are really read and `scratch` needs room for one.
    if (auto* const composer = dynamic_cast<RowComposer*>(&rows))
        composer->skipRow();
    else
        rows.nextRow(scratch);
}

RowProviderPtr createTiledRowComposer(const TiledImage& image, const Size2i& size, const Size2i& origin,
                                      Orientation orientation) {
    if (!isKnown(orientation)) return nullptr;
    return std::make_unique<TiledRowComposer>(image, size, origin, orientation);
}

StaticImageRowComposer::StaticImageRowComposer(const void* pixels, int stride, const DataModel& model,
                                               const Size2i& size, const Size2i& origin,
                                               Orientation orientation)
    : m_pixels(pixels), m_stride(stride), m_model(model) {
    // Leaves no rows and no stitcher: `isValid` is false and `nextRow` does nothing.
    if (!isKnown(orientation)) return;
    const LineOrder order(orientation);
    m_isUpright = orientation == Orientation::TopLeft;
    const int first = order.columns ? origin.width : origin.height;
    m_size = order.columns ? Size2i{size.height, size.width} : size;
    m_rowsLeft = m_size.height;
    // A region 40 wide and 30 high at x = 10, read by columns in reverse, gives 40 lines of 30
    // pixels. They begin at column 10 + 40 - 1 = 49 and step down to 10.
    m_line = order.reversed ? first + m_rowsLeft - 1 : first;
    m_step = order.reversed ? -1 : 1;
    m_start = order.columns ? origin.height : origin.width;
    m_stitcher = createRowStitcher(model.pixelSizeCode(), order.direction());
}

StaticImageRowComposer::~StaticImageRowComposer() = default;

void StaticImageRowComposer::keepPixelsOf(ImageRep& image, const Rectangle2i* target) {
    // The image is recognized by the address of its pixels. After a copy m_pixels points into
    // m_kept, so another call for that image ends here.
    if (image.data() != m_pixels || m_rowsLeft < 1) return;
    if (m_isUpright && target) {
        const Rectangle2i source({m_start, m_line}, {m_size.width, m_rowsLeft});
        // With the next source row at 10, a paste to row 8 overwrites rows that were read before.
        // One to row 12 would change row 12 before its turn, so overlapping rows have to be
        // copied.
        if (target->minY <= source.minY || !target->intersects(source)) return; // each row is read in time
    }
    const int rows = m_rowsLeft, stride = int(rowBytes());
    m_kept.resize(std::size_t(rows) * std::size_t(stride));
    // `nextRow` still needs the old pixels, stride and stitcher, which are therefore replaced only
    // after the loop. It also counts m_rowsLeft down to 0, hence the reset below.
    for (int y = 0; y < rows; ++y) {
        StaticBuffer row(&m_kept[std::size_t(y) * std::size_t(stride)], stride);
        nextRow(row);
    }
    m_pixels = m_kept.data();
    m_stride = stride;
    // The kept rows are already turned, so from here on they are read upright, whatever the
    // orientation was.
    m_stitcher = createRowStitcher(m_model.pixelSizeCode(), LineOrder(Orientation::TopLeft).direction());
    m_rowsLeft = rows;
    m_line = m_start = 0;
    m_step = 1;
}

void StaticImageRowComposer::nextRow(DataBuffer& row) {
    if (m_rowsLeft < 1) return;
    if (m_model.hasPixelSizeCode(PixelSize::Bits1)) row.data()[(m_size.width - 1) / 8] = {};
    m_stitcher->setLayout(m_stride, m_line);
    m_stitcher->setDestination(row.data(), 0, m_size.width);
    m_stitcher->stitch(m_pixels, m_start, m_size.width);
    m_line += m_step;
    --m_rowsLeft;
}

} // namespace Pictor
