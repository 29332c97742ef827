// Writes the lines of a row provider into a region of a tiled image, a band of tiles at a time. The tiled
// image makes one for each paste, calls `run` once and lets it go.
#pragma once

#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Pixels/Orientation.h"
#include "Pictor/Pixels/RowProvider.h"
#include "Pictor/Rows/TileBand.h"

#include <vector>

namespace Pictor {

class RowSplitter;

class TiledImageDecomposer : public Job {
public:
    // The region has its corner at `origin` and must lie inside the image. Orientations are those of reading:
    // a region written in one reads back in the same as the provider's rows.
    TiledImageDecomposer(TiledImage& image, RowProviderPtr provider, const Size2i& origin,
                         Orientation orientation, bool transparent = false,
                         const ImagePixel& key = ImagePixel());
    // Blends 8-bit RGBA rows with an opacity of 0 to 255.
    static std::unique_ptr<TiledImageDecomposer> createBlending(TiledImage& image, RowProviderPtr provider,
                                                                const Size2i& origin, int opacity,
                                                                bool transparent);
    ~TiledImageDecomposer() override;

    // Stops after the band at hand when the session's progress callback asks for it. Returns whether every
    // line was written.
    bool run();

    std::size_t tileBytes() const override;
    BandExtent bandExtent() const override { return m_bands.extent(); }
    bool isReversed() const override { return m_order.reversed; }
    void progress(int& line, int& total) const override;

private:
    TiledImageDecomposer(TiledImage& image, RowProviderPtr provider, const Size2i& origin,
                         Orientation orientation, std::unique_ptr<RowSplitter> splitter, bool isOpaque);

    struct Span {
        int first;
        int count;
    };

    void writeBand(int firstLine, int lineCount);
    void load(int firstLine, int lineCount, int firstTile, int count, std::byte* tiles) const;
    void pull(std::byte* lines, int count);
    void report();
    void split(int inTile, std::byte* tile, const TileBands::Piece& piece);

    TiledImage& m_image;
    RowProviderPtr m_provider;
    std::unique_ptr<RowSplitter> m_splitter;
    const LineOrder m_order;
    const TileBands m_bands;
    const bool m_isOpaque;            // every pixel of a line is written
    DataBuffer m_ownLines;            // when the tile memory has no room for any
    std::vector<const void*> m_lines; // pulled last
    std::vector<Span> m_spans;        // of a single line
    int m_linesDone = 0;
    int m_linesSinceReport = 0;
    bool m_goOn = true;
};

} // namespace Pictor
