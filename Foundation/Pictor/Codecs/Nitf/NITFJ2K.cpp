/*
 * Decodes frames of a JPEG 2000 segment line by line. openSegment checks the codestream against
 * the image header and picks the bands; after that setWindow must succeed before readLine gives
 * lines, which come strictly downwards. The row iterator maps requests for rows onto this: it
 * reads on while rows ascend within one window and sets a new window otherwise.
 */
#include "Pictor/Codecs/Nitf/NITFJ2K.h"

#include "Pictor/Codecs/Nitf/NITFDataSet.h"

namespace Pictor {

std::optional<NITFJ2K> NITFJ2K::openSegment(const BoundedReader& file, const NITFImageHeader& image,
                                            int band) {
    NITFJ2K reader;
    CNCSFile& view = reader.m_view;
    const bool isComposite = band == NITFDataSet::compositeBand;
    const Jp2Content content{.hasColors = isComposite, .countsSamples = true};
    if (view.open(file.slice(image.dataOffset, image.dataLength), content) != CNCSError::Success) return {};
    // It may go on to the end of the last blocks.
    const auto fits = [](int side, int wanted, int blocks, int blockSide) {
        // With 1000 columns wanted and 4 blocks of 256, widths from 1000 to 1024 pass; 999 and
        // 1025 do not.
        return wanted <= side && side <= std::max(wanted, blocks * blockSide);
    };
    if (!fits(view.size().width, image.columns, image.blocksPerRow, image.blockWidth) ||
        !fits(view.size().height, image.rows, image.blocksPerColumn, image.blockHeight) ||
        view.bandCount() < image.bandCount())
        return {};
    reader.m_bands = isComposite ? std::vector{0, 1, 2} : std::vector{band};
    return reader;
}

bool NITFJ2K::setWindow(const Rectangle2i& window) {
    return m_view.setView({.bands = m_bands, .window = window, .outputSize = window.size()}) ==
           CNCSError::Success;
}

bool NITFJ2K::readLine(std::uint8_t* pixels) {
    const CNCSError result =
        m_bands.size() == 1 ? m_view.readLineBil({&pixels, 1}) : m_view.readLineRgba(pixels);
    return result == CNCSError::Success;
}

void NITFJ2KRowIterator::begin() {
    RegionRowIterator::begin();
    m_rest.reset();
}

bool NITFJ2KRowIterator::readRow(int y, std::uint8_t* pixels) {
    Rectangle2i wanted = region();
    wanted.minY = y;
    // Asking for the same y again also counts as ahead: the loop below then reads nothing and
    // m_line is copied once more.
    const bool isAhead = m_rest && m_rest->minY <= y && m_rest->maxY == wanted.maxY &&
                         m_rest->minX == wanted.minX && m_rest->maxX == wanted.maxX;
    if (!isAhead) {
        m_rest.reset();
        m_line.resize(std::size_t(rowBytes()));
        m_hasLine = m_reader.setWindow(wanted) && m_reader.readLine(m_line.data());
        m_rest = wanted;
    }
    // m_rest->minY is the row that m_line holds, so it moves with each line read.
    for (; m_rest->minY < y; ++m_rest->minY) m_hasLine = m_reader.readLine(m_line.data());
    if (m_hasLine) std::ranges::copy(m_line, pixels);
    return m_hasLine;
}

} // namespace Pictor
