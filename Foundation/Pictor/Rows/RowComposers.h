// Regions of images as row providers, in any of the eight orientations: filters, display code and writers
// pull an image turned by quarters or mirrored without a copy of it. Callers get them through
// `ImageRep::read`.
#pragma once

#include "Pictor/Pixels/RowProvider.h"
#include "Pictor/Session/Session.h"

namespace Pictor {

class TiledImage;

// How the lines of an orientation 0 to 7 lie in a region.
struct LineOrder {
    explicit LineOrder(int orientation)
        : columns(orientation >= 4), reversed(columns ? orientation & 1 : orientation & 2),
          mirrored(columns ? orientation & 2 : orientation & 1) {}

    int direction() const { return 2 * columns + mirrored; } // a LineDirection

    bool columns;  // lines are columns, read from the left
    bool reversed; // the last row or column comes first
    bool mirrored; // each line is read from its far end
};

// The side of a composer that drawing code looks for to leave lines out.
class RowComposer {
public:
    virtual ~RowComposer() = default;
    virtual void skipRow() = 0;
};

// Null for an orientation above 7.
RowProviderPtr createTiledRowComposer(const TiledImage& image, const Size2i& size, const Size2i& origin,
                                      int orientation);

// Rows of pixels in memory, `stride` bytes apart, which stay the caller's.
class StaticImageRowComposer : public RowProviderInterface {
public:
    StaticImageRowComposer(const void* pixels, int stride, const DataModel& model, const Size2i& size,
                           const Size2i& origin, int orientation);
    ~StaticImageRowComposer() override;

    void nextRow(DataBuffer& row) override;
    int rowsLeft() const override { return m_rowsLeft; }
    Size2i size() const override { return m_size; }
    const DataModel* dataModel() const override { return &m_model; }
    bool isValid() const override { return m_stitcher != nullptr; }

private:
    const void* m_pixels;
    const DataModel& m_model;
    std::unique_ptr<class RowStitcher> m_stitcher;
    Size2i m_size;
    int m_stride;
    int m_line;
    int m_step;
    int m_start;
    int m_rowsLeft;
};

} // namespace Pictor
