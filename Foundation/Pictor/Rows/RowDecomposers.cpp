#include "Pictor/Rows/RowDecomposers.h"

#include "Pictor/Images/TiledImage.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Rows/RowOperations.h"

#include <algorithm>

namespace Pictor {

namespace {

constexpr int linesAtOnce = 16;

// The region that the lines of a provider fill.
Size2i regionOf(const RowProviderInterface& provider, const LineOrder& order) {
    const Size2i size = provider.size();
    return order.columns ? Size2i{size.height, size.width} : size;
}

} // namespace

TiledImageDecomposer::TiledImageDecomposer(TiledImage& image, RowProviderPtr provider, const Size2i& origin,
                                           int orientation, bool transparent, const ImagePixel& key)
    : TiledImageDecomposer(image, std::move(provider), origin, orientation,
                           createRowSplitter(image.dataModel()->pixelSizeCode(),
                                             LineOrder(orientation).direction(), transparent, key),
                           !transparent) {}

std::unique_ptr<TiledImageDecomposer> TiledImageDecomposer::createBlending(TiledImage& image,
                                                                           RowProviderPtr provider,
                                                                           const Size2i& origin, int opacity,
                                                                           bool transparent) {
    return std::unique_ptr<TiledImageDecomposer>(
        new TiledImageDecomposer(image, std::move(provider), origin, 0,
                                 createRgbaBlendRowSplitter(false, opacity, transparent), false));
}

TiledImageDecomposer::TiledImageDecomposer(TiledImage& image, RowProviderPtr provider, const Size2i& origin,
                                           int orientation, std::unique_ptr<RowSplitter> splitter,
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

void TiledImageDecomposer::run() {
    PICTORSession& session = PICTORSession::instance();
    setManager(session.jobManager());
    for (int line = 0; line < m_bands.lineCount() && m_goOn;) {
        const int count = m_bands.line(line).left;
        writeBand(line, count);
        line += count;
    }
    if (m_goOn && session.hasProgressCallback())
        session.progressCallback()->progress(m_bands.lineCount(), m_bands.lineCount());
}

// With memory for the whole band each tile is loaded and stored once. Otherwise that happens for every few
// lines.
void TiledImageDecomposer::writeBand(int firstLine, int lineCount) {
    const TileGrant grant = beginWork();
    const int tiles = m_bands.tilesPerBand();
    const bool isWhole = grant.tileCount >= tiles;
    const bool singly = m_provider->queryFlag() || (isWhole && !m_order.columns);
    const int band = m_bands.line(firstLine).band;

    // Tiles that the lines cover wholly need not be read.
    const auto load = [&](int firstTile, int count, int linesWritten) {
        const auto isNeeded = [&](int tile) {
            return !m_isOpaque || !m_bands.isCovered(tile, band, linesWritten);
        };
        const int endTile = firstTile + count;
        for (int tile = firstTile; tile < endTile; ++tile) {
            int end = tile;
            while (end < endTile && isNeeded(end)) ++end;
            if (end > tile)
                m_bands.load(band, tile, end - tile, grant.base + (tile - firstTile) * grant.bytesPerTile);
            tile = end;
        }
    };

    if (isWhole) load(0, tiles, lineCount);
    for (int done = 0; done < lineCount;) {
        const int count = singly ? 1 : std::min(linesAtOnce, lineCount - done);
        const int inTile = m_bands.line(firstLine + done).inTile;
        pull(count);
        for (int tile = 0; tile < tiles;) {
            const int firstTile = tile;
            const int group = std::min(grant.tileCount, tiles - tile);
            if (!isWhole) load(firstTile, group, count);
            for (int i = 0; i < group; ++i, ++tile)
                split(inTile, count, grant.base + i * grant.bytesPerTile, m_bands.piece(tile));
            if (!isWhole) m_bands.store(m_image, band, firstTile, group, grant.base);
        }
        done += count;
    }
    if (isWhole) m_bands.store(m_image, band, 0, tiles, grant.base);
    endWork();
}

void TiledImageDecomposer::pull(int count) {
    while (static_cast<int>(m_lines.size()) < count)
        m_lines.push_back(std::make_unique<DataBuffer>(static_cast<int>(m_provider->rowBytes())));
    for (int i = 0; i < count; ++i) {
        report();
        m_provider->nextRow(*m_lines[i]);
    }
    m_spans.assign(1, {0, m_bands.lineLength()});
    if (!m_provider->queryFlag()) return;
    m_spans.clear();
    Span span;
    for (int left = m_provider->queryCount(); left > 0 && m_provider->columnRange(span.first, span.count);
         --left) {
        if (m_order.mirrored) span.first = m_bands.lineLength() - span.first - span.count;
        m_spans.push_back(span);
    }
}

void TiledImageDecomposer::report() {
    PICTORSession& session = PICTORSession::instance();
    if (!session.hasProgressCallback()) return;
    const int total = m_bands.lineCount();
    m_linesDone = total - m_provider->rowsLeft();
    if (++m_linesSinceReport <= std::max(1, total / 100)) return;
    m_linesSinceReport = 0;
    m_goOn = session.progressCallback()->progress(m_linesDone, total) && m_goOn;
}

void TiledImageDecomposer::split(int inTile, int count, std::byte* tile, const TileBands::Piece& piece) {
    const int side = m_order.reversed ? -1 : 1;
    const int width = m_bands.lineLength();
    const auto splitSpans = [&](std::byte* target) {
        for (const Span& span : m_spans) {
            const int first = std::max(span.first, piece.inLine);
            const int end = std::min(span.first + span.count, piece.inLine + piece.length);
            m_splitter->split(target, piece.inTile + first - piece.inLine, first, end - first);
        }
    };
    if (m_order.columns) {
        const void* lines[linesAtOnce];
        for (int i = 0; i < count; ++i) lines[i] = m_lines[i]->constData();
        m_splitter->setLayout(m_image.tileSize().width, inTile);
        static_cast<ColumnSplitter&>(*m_splitter).setSources(lines, count, side, width);
        splitSpans(tile);
        return;
    }
    for (int i = 0; i < count; ++i) {
        m_splitter->setSource(m_lines[i]->constData(), width);
        splitSpans(tile + static_cast<std::ptrdiff_t>(inTile + i * side) * m_image.tileStride());
    }
}

} // namespace Pictor
