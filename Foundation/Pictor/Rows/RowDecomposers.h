// Writes the lines of a row provider into a region of a tiled image, a band of tiles at a time. The tiled
// image makes one for each paste, calls `run` once and lets it go.
#pragma once

#include "Pictor/Pixels/RowProvider.h"
#include "Pictor/Rows/RowComposers.h"
#include "Pictor/Rows/RowOperations.h"
#include "Pictor/Session/Job.h"

namespace Pictor {

class TiledImage;

class TiledImageDecomposer : public Job {
public:
    // The region has its corner at `origin` and must lie inside the image. Orientations are those of reading:
    // what was read in one comes back to its place when it is written in the same.
    TiledImageDecomposer(TiledImage& image, RowProviderPtr provider, const Size2i& origin, int orientation,
                         bool transparent = false, const ImagePixel& key = ImagePixel());
    // Blends 8-bit RGBA rows with an opacity of 0 to 255.
    static std::unique_ptr<TiledImageDecomposer> createBlending(TiledImage& image, RowProviderPtr provider,
                                                                const Size2i& origin, int opacity,
                                                                bool transparent);
    ~TiledImageDecomposer() override;

    // Stops after the band at hand when the session's progress callback asks for it.
    void run();

    std::size_t tileBytes() const override;
    BandExtent bandExtent() const override;
    bool isReversed() const override { return m_order.reversed; }
    void progress(int& line, int& total) const override;

private:
    TiledImageDecomposer(TiledImage& image, RowProviderPtr provider, const Size2i& origin, int orientation,
                         std::unique_ptr<RowSplitter> splitter);

    TiledImage& m_image;
    RowProviderPtr m_provider;
    std::unique_ptr<RowSplitter> m_splitter;
    LineOrder m_order;
    Size2i m_origin;
};

} // namespace Pictor
