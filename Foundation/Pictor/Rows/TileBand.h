// How the lines of a region lie in the tiles of an image. A line is a row or a column; a band is the line of
// tiles that it crosses. Composers and decomposers work on a band at a time.
#pragma once

#include "Pictor/Pixels/Geometry.h"
#include "Pictor/Pixels/Orientation.h"
#include "Pictor/Session/Job.h"

#include <cstddef>

namespace Pictor {

class TiledImage;

// What an orientation says about the lines of a region.
struct LineOrder {
    explicit LineOrder(Orientation orientation)
        : columns(isTransposed(orientation)), reversed(int(orientation) & (columns ? 1 : 2)),
          mirrored(int(orientation) & (columns ? 2 : 1)) {}

    int direction() const { return 2 * columns + mirrored; } // a LineDirection

    bool columns;  // lines are columns, read from the top
    bool reversed; // the last row or column comes first
    bool mirrored; // each line is read from its far end
};

class TileBands {
public:
    TileBands(const TiledImage& image, const Size2i& size, const Size2i& origin, LineOrder order);

    int lineCount() const { return m_lineCount; }
    int lineLength() const { return m_lineLength; }
    int tilesPerBand() const { return m_tilesPerBand; }
    BandExtent extent() const;

    // Where the line that comes as number `index` lies, and how many follow it in the band, itself included.
    struct Line {
        int band;
        int inTile;
        int left;
    };
    Line line(int index) const;

    // The part of every line that lies in a tile of the band.
    struct Piece {
        int inTile;
        int inLine;
        int length;
    };
    Piece piece(int tile) const;

    // Whether so many lines cover all of a tile that lies in the image.
    bool isCovered(int tile, int band, int lineCount) const;

    void load(const TiledImage& image, int band, int firstTile, int count, std::byte* tiles) const;
    void store(TiledImage& image, int band, int firstTile, int count, const std::byte* tiles) const;

private:
    const TiledImage& m_image;
    LineOrder m_order;
    int m_side;  // of a tile
    int m_start; // of the lines
    int m_lineLength;
    int m_first; // line of the region, from the top or left
    int m_lineCount;
    int m_firstTile; // of a band
    int m_tilesPerBand;
};

} // namespace Pictor
