// Regions of images as row providers, in any of the eight orientations: filters, display code and writers
// pull an image turned by quarters or mirrored without a copy of it. Callers get them through
// `ImageRep::read`.
#pragma once

#include "Pictor/Pixels/Orientation.h"
#include "Pictor/Pixels/RowProvider.h"

#include <vector>

namespace Pictor {

class RowStitcher;
class TiledImage;

// What a reader looks for (by dynamic_cast) that wants to leave out lines.
class RowComposer {
public:
    virtual ~RowComposer() = default;
    virtual void skipRow() = 0;
};

// Passes over the next row of any provider. One that is no composer reads it into `scratch`.
void skipRowOf(RowProviderInterface& rows, DataBuffer& scratch);

// The region must lie inside the image, which must outlive the composer. Null for an unknown orientation.
RowProviderPtr createTiledRowComposer(const TiledImage& image, const Size2i& size, const Size2i& origin,
                                      Orientation orientation);

// Pixels in memory, in rows of `stride` bytes. They and their model stay the caller's.
class StaticImageRowComposer : public RowProviderInterface {
public:
    StaticImageRowComposer(const void* pixels, int stride, const DataModel& model, const Size2i& size,
                           const Size2i& origin, Orientation orientation);
    ~StaticImageRowComposer() override;

    void nextRow(DataBuffer& row) override;
    int rowsLeft() const override { return m_rowsLeft; }
    Size2i size() const override { return m_size; }
    const DataModel* dataModel() const override { return &m_model; }
    bool isValid() const override { return m_stitcher != nullptr; }
    void keepPixelsOf(ImageRep& image, const Rectangle2i* target) override;

private:
    const void* m_pixels;
    int m_stride;
    const DataModel& m_model;
    std::unique_ptr<RowStitcher> m_stitcher;
    Size2i m_size;
    bool m_isUpright = false;
    int m_rowsLeft = 0;
    int m_line = 0; // row or column of the image
    int m_step = 1;
    int m_start = 0;               // within the line
    std::vector<std::byte> m_kept; // rows that were read before a paste into their image
};

} // namespace Pictor
