// Reads any rectangle of a frame that is stored in blocks. Each coding of the blocks derives from it.
#pragma once

#include "Pictor/Codecs/Nitf/NITFDataSet.h"

namespace Pictor {

// A rectangle of pixels, and the memory that receives them in the frame's model.
struct NITFWindow {
    int x, y, width, height;
    std::uint8_t* pixels;
    // Both count pixels, which may be single bits.
    std::size_t stride;    // from one row to the next
    std::size_t first = 0; // where in `pixels` the first row begins

    std::size_t startOfRow(int row) const { return first + std::size_t(row) * stride; }
};

class NITFBlockReader {
public:
    NITFBlockReader(const NITFBlockReader&) = delete;
    NITFBlockReader& operator=(const NITFBlockReader&) = delete;
    virtual ~NITFBlockReader() = default;

    // The window lies inside the image's blocks. Pixels that the file does not have stay as they were.
    // Returns false when that is damage; a block that the mask leaves out is none.
    bool read(const NITFWindow& window);

protected:
    // The frame exists, and the data set outlives the reader.
    NITFBlockReader(const NITFDataSet& dataSet, int frame);

    // The same for a part of one block, whose position counts from the block's corner.
    virtual bool readPart(std::uint64_t block, const NITFWindow& part) = 0;

    bool isComposite() const { return m_band == NITFDataSet::compositeBand; }

    const NITFImageHeader& m_image;
    const int m_band;
    const BoundedReader m_file; // ends with the image's segment
};

} // namespace Pictor
