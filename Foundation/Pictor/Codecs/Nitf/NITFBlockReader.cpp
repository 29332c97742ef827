/*
 * Splits a window into the parts that lie in single blocks and has the derived class read them,
 * row of blocks by row of blocks.
 */
#include "Pictor/Codecs/Nitf/NITFBlockReader.h"

namespace Pictor {

NITFBlockReader::NITFBlockReader(const NITFDataSet& dataSet, int frame)
    : m_image(*dataSet.getFrameImageHeader(frame)), m_band(dataSet.getFrameBand(frame)),
      m_file(dataSet.file().slice(0, m_image.dataOffset + m_image.dataLength)) {}

bool NITFBlockReader::read(const NITFWindow& window) {
    bool isWhole = true;
    NITFWindow part = window;
    for (int top = 0; top < window.height; top += part.height) {
        const int blockRow = (window.y + top) / m_image.blockHeight;
        part.y = (window.y + top) % m_image.blockHeight;
        // With blocks 256 high, a window at y = 200 of height 100 is split into 56 rows from row
        // 200 and 44 rows from row 0 of the next block.
        part.height = std::min(m_image.blockHeight - part.y, window.height - top);
        for (int left = 0; left < window.width; left += part.width) {
            const int blockColumn = (window.x + left) / m_image.blockWidth;
            part.x = (window.x + left) % m_image.blockWidth;
            part.width = std::min(m_image.blockWidth - part.x, window.width - left);
            part.first = window.startOfRow(top) + std::size_t(left);
            // A damaged part does not end the loop, so the remaining blocks are still read.
            isWhole &= readPart(std::uint64_t(blockRow * m_image.blocksPerRow + blockColumn), part);
        }
    }
    return isWhole;
}

} // namespace Pictor
