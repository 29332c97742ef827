/*
 * Connects ASCII grids to the codec framework: it states what the codec can do, recognises a file
 * by its header keywords and decodes the cells. The data set read from the header tells the row
 * iterator where the cells start and which type they have. The iterator then turns one word after
 * another into a little-endian cell, so rows must be decoded in order from a restart.
 */
#include "Pictor/Codecs/AaiGrid/AaiGridCodec.h"

#include "Pictor/Codecs/Streams/FormatStreamIo.h"

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {21100, 21101};
constexpr const char* extensions[] = {"asc"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,0,114,0,001,AAIGridFormatCodec,PICTORRELEASE",
    .features = bitSet({2, StreamingFeature}), // claimed without the interface: streams are refused
    .properties = bitSet({PropertyId::Transparency, PropertyId::Correlation, PropertyId::SampleFormat}),
    .nameText = 21102,
    .descriptionText = 21103,
    .creditsText = 21110,
    .extensionTexts = extensionTexts,
    .fileExtensions = extensions,
    .canCreateFiles = false,
};

} // namespace

std::unique_ptr<ImageFormatCodec> createAAIGridCodec() { return std::make_unique<AAIGridFormatCodec>(); }

AAIGridFormatCodec::AAIGridFormatCodec() : FileCodec(facts) {}

FileTest AAIGridFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    return AAIGridDataSet::testHeader(file) ? FileReadable : FileOfOtherFormat;
}

AAIGridReadFile::AAIGridReadFile(const ReadSource& source) : OneFrameReadFile(source) {
    if (source.file().kind() == FileSpecifier::file) FormatStreamIo(source.file()); // throws the reason
}

bool AAIGridRowIterator::restart() {
    // Rows of text have no fixed length, so the first cell is the only place that can be sought
    // directly.
    m_values.seek(m_grid.dataStart);
    return true;
}

bool AAIGridRowIterator::decodeRow(int y, std::uint8_t* pixels) {
    return m_grid.isFloat() ? decodeCells<float>(y, pixels) : decodeCells<std::int32_t>(y, pixels);
}

template <class Cell> bool AAIGridRowIterator::decodeCells(int y, std::uint8_t* pixels) {
    for (int x = 0; x < m_grid.width; ++x) {
        const std::string_view text = m_values.next();
        const bool isLastCell = y == m_grid.height - 1 && x == m_grid.width - 1;
        // If a grid of six cells ends in "4 5", the 5 may be the start of 57, so it is refused.
        // The sixth cell may end with the file.
        if (text.empty() || (m_values.isAtEnd() && !isLastCell))
            return false; // its last digits may be cut off
        Cell cell;
        // The number is tried first, so a no-data value such as -99 is stored like any other cell.
        if (parseGridValue(text, cell)) {
            putLittleEndian<Cell>(pixels + std::size_t(x) * sizeof cell, cell);
        } else if (text != m_grid.noDataText) { // which need not be a number; the row holds its value already
            return false;
        }
    }
    return true;
}

} // namespace Pictor
