/*
 * Pulls lines from a provider and writes them into the tiles of an image, band by band. `run`
 * walks the bands; for each, `writeBand` gets tile memory, loads what must survive, and alternates
 * between pulling lines and splitting them into the tiles before storing these. Pulled lines are
 * kept as pointers, together with the spans of columns to write, and both hold only until the next
 * pull. Progress is reported while pulling, and a request to stop takes effect between bands.
 */
#include "Pictor/Rows/RowDecomposers.h"

#include "Pictor/Images/TiledImage.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Rows/RowOperations.h"

#include <algorithm>

namespace Pictor {

namespace {

constexpr std::size_t linesAtOnce = 16;

// The region that the lines of a provider fill.
Size2i regionOf(const RowProviderInterface& provider, const LineOrder& order) {
    // Turns the size back: 40 lines of 30 pixels that are written as columns fill a region 40 wide
    // and 30 high.
    const Size2i size = provider.size();
    return order.columns ? Size2i{size.height, size.width} : size;
}

} // namespace

TiledImageDecomposer::TiledImageDecomposer(TiledImage& image, RowProviderPtr provider, const Size2i& origin,
                                           Orientation orientation, bool transparent, const ImagePixel& key)
    : TiledImageDecomposer(image, std::move(provider), origin, orientation,
                           createRowSplitter(image.dataModel()->pixelSizeCode(),
                                             LineOrder(orientation).direction(), transparent, key),
                           !transparent) {}

std::unique_ptr<TiledImageDecomposer> TiledImageDecomposer::createBlending(TiledImage& image,
                                                                           RowProviderPtr provider,
                                                                           const Size2i& origin, int opacity,
                                                                           bool transparent) {
    // Blended pixels depend on what the image holds, so the last argument is false and covered
    // tiles are loaded as well. The constructor is private, which rules out make_unique.
    return std::unique_ptr<TiledImageDecomposer>(
        new TiledImageDecomposer(image, std::move(provider), origin, Orientation::TopLeft,
                                 createRgbaBlendRowSplitter(false, opacity, transparent), false));
}

// The initializers read m_provider because `provider` is empty once it has been moved from. This
// needs m_provider and m_order declared ahead of m_bands. A provider whose `queryFlag` is set may
// leave gaps in its lines, so it never counts as opaque.
TiledImageDecomposer::TiledImageDecomposer(TiledImage& image, RowProviderPtr provider, const Size2i& origin,
                                           Orientation orientation, std::unique_ptr<RowSplitter> splitter,
                                           bool isOpaque)
    : m_image(image), m_provider(std::move(provider)), m_splitter(std::move(splitter)), m_order(orientation),
      m_bands(image, regionOf(*m_provider, m_order), origin, m_order),
      m_isOpaque(isOpaque && !m_provider->queryFlag()) {}

TiledImageDecomposer::~TiledImageDecomposer() = default;

std::size_t TiledImageDecomposer::tileBytes() const { return m_image.tileBytes(); }

void TiledImageDecomposer::progress(int& line, int& total) const {
    line = m_linesDone;
    total = m_bands.lineCount();
}

bool TiledImageDecomposer::run() {
    PICTORSession& session = PICTORSession::instance();
    setManager(session.jobManager());
    int line = 0;
    while (line < m_bands.lineCount() && m_goOn) {
        const int count = m_bands.line(line).left;
        writeBand(line, count);
        line += count;
    }
    if (m_goOn && session.hasProgressCallback())
        session.progressCallback()->progress(m_bands.lineCount(), m_bands.lineCount());
    // A stop requested during the last band still gives true, since that band is finished and
    // every line is written.
    return line == m_bands.lineCount();
}

// With memory for the whole band each tile is read and written once. With less, one tile at a time gets as
// many lines as the rest of the memory holds.
void TiledImageDecomposer::writeBand(int firstLine, int lineCount) {
    const TileGrant grant = beginWork();
    const int tiles = m_bands.tilesPerBand();
    const bool isWhole = grant.tileCount >= tiles;
    const std::size_t rowBytes = m_provider->rowBytes();
    // With 5 tiles of 65536 bytes for a longer band and rows of 10000 bytes, 4 * 65536 / 10000 =
    // 26 lines fit behind the tile being worked on.
    std::size_t room = isWhole ? 0 : (grant.tileCount - 1) * grant.bytesPerTile / rowBytes;
    std::byte* lines = grant.base + grant.bytesPerTile;
    if (room < linesAtOnce) {
        // Rows for a whole band can go one by one, as the tiles stay in memory. Columns profit
        // from a joint pass, and in the case of single tiles each batch costs a load and a store
        // of every tile.
        room = isWhole && !m_order.columns ? 1 : linesAtOnce;
        if (!m_ownLines.size()) m_ownLines.resize(static_cast<int>(linesAtOnce * rowBytes));
        lines = m_ownLines.data();
    }
    // m_spans describes one line only, so such lines must not be pulled in batches.
    if (m_provider->queryFlag()) room = 1;

    const int band = m_bands.line(firstLine).band;
    const int group = isWhole ? tiles : 1;
    if (isWhole) load(firstLine, lineCount, 0, tiles, grant.base);
    for (int done = 0; done < lineCount;) {
        const int count = std::min(static_cast<int>(room), lineCount - done);
        pull(lines, count);
        const int inTile = m_bands.line(firstLine + done).inTile;
        for (int tile = 0; tile < tiles; tile += group) {
            // `count` is that of the batch, not of the band: a tile that gets only some of its
            // lines now must keep the others.
            if (!isWhole) load(firstLine + done, count, tile, 1, grant.base);
            for (int i = 0; i < group; ++i)
                split(inTile, grant.base + i * grant.bytesPerTile, m_bands.piece(tile + i));
            if (!isWhole) m_bands.store(m_image, band, tile, 1, grant.base);
        }
        done += count;
    }
    if (isWhole) m_bands.store(m_image, band, 0, tiles, grant.base);
    endWork();
}

// Leaves out tiles that the lines cover wholly.
void TiledImageDecomposer::load(int firstLine, int lineCount, int firstTile, int count,
                                std::byte* tiles) const {
    const int band = m_bands.line(firstLine).band;
    const int endTile = firstTile + count;
    for (int tile = firstTile; tile < endTile; ++tile) {
        // Finds the next run of tiles to load. If only tile 2 of 0 to 4 is covered, this loads 0
        // and 1, steps over 2 and loads 3 and 4. Each tile keeps its own place in memory, also
        // behind a skipped one.
        int end = tile;
        while (end < endTile && !(m_isOpaque && m_bands.isCovered(end, band, lineCount))) ++end;
        if (end > tile)
            m_bands.load(m_image, band, tile, end - tile, tiles + (tile - firstTile) * m_image.tileBytes());
        tile = end;
    }
}

void TiledImageDecomposer::pull(std::byte* lines, int count) {
    const int rowBytes = static_cast<int>(m_provider->rowBytes());
    m_lines.clear();
    for (int i = 0; i < count; ++i, lines += rowBytes) {
        report();
        StaticBuffer line(lines, rowBytes);
        m_provider->nextRow(line);
        m_lines.push_back(lines);
    }
    m_spans.assign(1, {0, m_bands.lineLength()});
    if (!m_provider->queryFlag()) return;
    m_spans.clear();
    Span span;
    // The ranges belong to the row just read, so they are asked for after `nextRow`. A range that
    // cannot be had ends the list early.
    for (int left = m_provider->queryCount(); left > 0 && m_provider->columnRange(span.first, span.count);
         --left) {
        // Spans are kept as positions in the region: in a mirrored line of 100 pixels, 20 pixels
        // from 10 on become 20 from 70 on.
        if (m_order.mirrored) span.first = m_bands.lineLength() - span.first - span.count;
        m_spans.push_back(span);
    }
}

void TiledImageDecomposer::report() {
    PICTORSession& session = PICTORSession::instance();
    if (!session.hasProgressCallback()) return;
    const int total = m_bands.lineCount();
    m_linesDone = total - m_provider->rowsLeft();
    // With 1000 lines the limit is 10, so the callback runs at every 11th line.
    if (++m_linesSinceReport <= std::max(1, total / 100)) return;
    m_linesSinceReport = 0;
    // The callback stands first so that it is still called after a stop was requested; m_goOn can
    // never become true again.
    m_goOn = session.progressCallback()->progress(m_linesDone, total) && m_goOn;
}

// Writes the pulled lines, the first of which becomes this line of the tile.
void TiledImageDecomposer::split(int inTile, std::byte* tile, const TileBands::Piece& piece) {
    const int side = m_order.reversed ? -1 : 1;
    const int width = m_bands.lineLength();
    const auto splitSpans = [&](std::byte* target) {
        for (const Span& span : m_spans) {
            const int first = std::max(span.first, piece.inLine);
            const int end = std::min(span.first + span.count, piece.inLine + piece.length);
            // A span outside the piece gives a negative count, which the splitter ignores: span 10
            // to 29 and a piece from 64 on give 30 - 64 = -34.
            m_splitter->split(target, piece.inTile + first - piece.inLine, first, end - first);
        }
    };
    if (m_order.columns) {
        // Column splitters take the tile width in pixels and the column here, so `splitSpans` gets
        // the start of the tile. For rows the pointer itself moves to the right line.
        m_splitter->setLayout(m_image.tileSize().width, inTile);
        static_cast<ColumnSplitter&>(*m_splitter)
            .setSources(m_lines.data(), static_cast<int>(m_lines.size()), side, width);
        splitSpans(tile);
        return;
    }
    for (const void* line : m_lines) {
        m_splitter->setSource(line, width);
        splitSpans(tile + static_cast<std::ptrdiff_t>(inTile) * m_image.tileStride());
        inTile += side;
    }
}

} // namespace Pictor
