/*
 * Maps the lines of a region to the tiles of an image, so that rows and columns can be handled by
 * the same arithmetic. The constructor sorts sizes and origin into "along a line" and "across the
 * lines"; line() then finds the band, piece() the share of a tile, and load() and store() move
 * tiles.
 */
#include "Pictor/Rows/TileBand.h"

#include "Pictor/Images/TiledImage.h"

#include <algorithm>

namespace Pictor {

TileBands::TileBands(const TiledImage& image, const Size2i& size, const Size2i& origin, LineOrder order)
    : m_image(image), m_order(order), m_side(image.tileSize().width) {
    m_start = order.columns ? origin.height : origin.width;
    m_lineLength = order.columns ? size.height : size.width;
    m_first = order.columns ? origin.width : origin.height;
    m_lineCount = order.columns ? size.width : size.height;
    m_firstTile = m_start / m_side;
    // Counts from the tile of the first pixel to that of the last: start 63, length 67 and side 64
    // give tiles 0 to 2, so 3.
    m_tilesPerBand = (m_start + m_lineLength - 1) / m_side - m_firstTile + 1;
}

BandExtent TileBands::extent() const {
    return {(m_first + m_lineCount - 1) / m_side - m_first / m_side + 1, m_tilesPerBand};
}

TileBands::Line TileBands::line(int index) const {
    const int line = m_order.reversed ? m_first + m_lineCount - 1 - index : m_first + index;
    const int inTile = line % m_side;
    const int leftInTile = m_order.reversed ? inTile + 1 : m_side - inTile;
    return {line / m_side, inTile, std::min(leftInTile, m_lineCount - index)};
}

TileBands::Piece TileBands::piece(int tile) const {
    // `tile` counts from the first tile of the band, whereas `band` counts from the edge of the
    // image.
    const int tileStart = (m_firstTile + tile) * m_side;
    const int from = std::max(m_start, tileStart);
    const int to = std::min(m_start + m_lineLength, tileStart + m_side);
    return {from - tileStart, from - m_start, to - from};
}

bool TileBands::isCovered(int tile, int band, int lineCount) const {
    const Size2i size = m_image.size();
    const int tileStart = (m_firstTile + tile) * m_side;
    // A tile at the image's edge counts only its pixels inside: 9 for tile 2 of a 137 pixel wide
    // image with side 64.
    const int pixels = std::min(m_side, (m_order.columns ? size.height : size.width) - tileStart);
    const int lines = std::min(m_side, (m_order.columns ? size.width : size.height) - band * m_side);
    return piece(tile).length == pixels && lineCount == lines;
}

void TileBands::load(const TiledImage& image, int band, int firstTile, int count, std::byte* tiles) const {
    if (m_order.columns)
        image.readTileColumn(band, m_firstTile + firstTile, count, tiles);
    else
        image.readTileRow(band, m_firstTile + firstTile, count, tiles);
}

void TileBands::store(TiledImage& image, int band, int firstTile, int count, const std::byte* tiles) const {
    if (m_order.columns)
        image.writeTileColumn(band, m_firstTile + firstTile, count, tiles);
    else
        image.writeTileRow(band, m_firstTile + firstTile, count, tiles);
}

} // namespace Pictor
