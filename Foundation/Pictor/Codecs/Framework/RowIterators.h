// The two bases of a format's row iterators. Both see to it that every pixel of every row is written,
// whatever the file lacks. The description is the frame's and must outlive them.
#pragma once

#include "Pictor/Codecs/Framework/CodecInterfaces.h"
#include "Pictor/Codecs/Framework/FrameDescription.h"
#include "Pictor/Pixels/DataBuffer.h"

#include <algorithm>
#include <cstdlib>

namespace Pictor {

// Writes the frame's fill value into that many pixels.
void fillMissingPixels(const FrameDescription& frame, std::uint8_t* pixels, int count);

struct FreeBlock {
    void operator()(std::uint8_t* block) const { std::free(block); }
};
using PixelBlock = std::unique_ptr<std::uint8_t[], FreeBlock>;

// Zeroed memory for a decoder that has to hold a whole picture; pages are taken as they are written. Returns
// null for 0 bytes, above 4 GiB, and when there is no memory.
PixelBlock allocatePixels(std::uint64_t bytes);

// For a file whose rows can only be decoded one after the other. After the first damage all further rows are
// the fill value.
class SequentialRowIterator : public RowIteratorInterface {
public:
    explicit SequentialRowIterator(const FrameDescription& frame) : m_frame(frame) {}

    int rowBytes() const override { return m_frame.rowBytes(m_frame.width); }
    void copyRow(DataBuffer& row) final;
    // Returns false after the last row, and once the file has proved damaged.
    bool nextRow() final;
    int height() const final { return m_frame.height; }
    int width() const final { return m_frame.width; }
    void begin() final;
    void end() override {}
    bool isDamaged() const override { return m_isDamaged || m_hasFlaws; }

protected:
    // For damage that later rows may not suffer from: it is reported, and decoding goes on.
    void noteFlaw() { m_hasFlaws = true; }

    // Both return false for damage. An exception counts as damage too, and goes on to the caller.

    // Goes to the first row; called by each `begin`.
    virtual bool restart() = 0;
    // Decodes row `y`; rows come in order. `pixels` has `rowBytes` bytes and holds the fill value. What is in
    // it afterwards is delivered, also after damage.
    virtual bool decodeRow(int y, std::uint8_t* pixels) = 0;

    const FrameDescription& m_frame;

private:
    void decodeCurrent();

    std::vector<std::uint8_t> m_pixels;
    int m_y = 0;
    bool m_isDamaged = false;
    bool m_hasFlaws = false;
};

// For a file that can deliver any part of any row. An iterator that also reduces the region derives from
// BasicRegionRowIterator<SubSamplingRowIteratorInterface> and overrides `width` and `height`.
template <class Interface> class BasicRegionRowIterator : public Interface {
public:
    explicit BasicRegionRowIterator(const FrameDescription& frame)
        : m_frame(frame), m_region({0, 0}, {frame.width, frame.height}) {}

    int rowBytes() const override { return m_frame.rowBytes(this->width()); }
    void copyRow(DataBuffer& row) override {
        std::uint8_t* const pixels = row.as<std::uint8_t>();
        const bool isInside = m_rowsDone < this->height();
        if (isInside && readRow(m_region.minY + m_rowsDone, pixels)) return;
        m_isDamaged |= isInside;
        fillMissingPixels(m_frame, pixels, this->width());
    }
    bool nextRow() override {
        m_rowsDone = std::min(m_rowsDone + 1, this->height());
        return true;
    }
    int height() const override { return regionSize().height; }
    int width() const override { return regionSize().width; }
    // An override calls this one too.
    void begin() override {
        m_rowsDone = 0;
        m_isDamaged = false;
    }
    void end() override {}
    bool isDamaged() const override { return m_isDamaged; }

    void resetRegion() override { m_region = Rectangle2i({0, 0}, {m_frame.width, m_frame.height}); }
    void setRegionStart(int row, int column) override {
        m_region.minY = clamped(row, m_frame.height);
        m_region.minX = clamped(column, m_frame.width);
        if (m_frame.pixelSizeCode == PixelSize::Bits1) m_region.minX &= ~7;
    }
    void getRegionStart(int& row, int& column) const override {
        row = m_region.minY;
        column = m_region.minX;
    }
    void setRegionEnd(int row, int column) override {
        m_region.maxY = clamped(row, m_frame.height);
        m_region.maxX = clamped(column, m_frame.width);
    }
    void getRegionEnd(int& row, int& column) const override {
        row = m_region.maxY;
        column = m_region.maxX;
    }

protected:
    // Writes `width` pixels of the frame's row `y`, from `firstColumn` on. Returns false when they cannot be
    // read: the whole row then becomes the fill value. Rows may be skipped or asked for twice. In a reduced
    // region `y` counts reduced rows from the region's first on.
    virtual bool readRow(int y, std::uint8_t* pixels) = 0;

    // Of 1-bit pixels a multiple of 8.
    int firstColumn() const { return m_region.minX; }
    const Rectangle2i& region() const { return m_region; }
    // 0 x 0 when the end lies before the start.
    Size2i regionSize() const {
        return m_region.maxX < m_region.minX || m_region.maxY < m_region.minY ? Size2i() : m_region.size();
    }

    const FrameDescription& m_frame;

private:
    static int clamped(int position, int extent) { return std::max(std::min(position, extent - 1), 0); }

    Rectangle2i m_region;
    int m_rowsDone = 0;
    bool m_isDamaged = false;
};

using RegionRowIterator = BasicRegionRowIterator<SubRegionRowIteratorInterface>;

} // namespace Pictor
