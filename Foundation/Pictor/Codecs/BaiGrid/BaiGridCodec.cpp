/*
 * Presents a coverage folder as an image file with a single frame and hands out its rows. The read
 * file owns the dataset; the frame and the row iterator only refer to it, so they must not outlive
 * it. The iterator keeps one row of tiles as 32-bit cells, and copyRow narrows the cells of the
 * current row to the type that pixelKind chose. The frame description rests on the same choice, so
 * the switches in describe and copyRow must agree.
 */
#include "Pictor/Codecs/BaiGrid/BaiGridCodec.h"

#include "Pictor/Codecs/BaiGrid/BaiGridProperties.h"
#include "Pictor/Pixels/DataBuffer.h"

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {22100};
constexpr const char* extensions[] = {"adf"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,0,114,0,001,BAIGridFormatCodec,PICTORRELEASE",
    .features = bitSet({2, StreamingFeature}), // claimed without the interface: streams are refused
    .properties = bitSet({PropertyId::Transparency, PropertyId::Correlation, PropertyId::SampleFormat}),
    .nameText = 22101,
    .descriptionText = 22102,
    .creditsText = 22109,
    .extensionTexts = extensionTexts,
    .propertyNameTexts = baiGridStatisticNameTexts,
    .fileExtensions = extensions,
    .isMultiFile = true,
    .canCreateFiles = false,
};

FrameDescription describe(const BAIGridDataset& dataset) {
    FrameDescription frame = {.width = dataset.columnCount(), .height = dataset.rowCount()};
    switch (dataset.pixelKind()) {
    case BAIGridPixelKind::UInt8:
        // The palette has to be filled in first, since an empty one is what selects the gray
        // model.
        frame.palette = dataset.colors().colorMap;
        frame.setModel(frame.palette.empty() ? ModelKind::Gray : ModelKind::Palette);
        frame.dataType = SampleFormat::Signed;
        break;
    case BAIGridPixelKind::Int16:
        frame.setModel(ModelKind::Gray16i);
        frame.dataType = SampleFormat::Signed16;
        break;
    case BAIGridPixelKind::Int32:
        frame.setModel(ModelKind::Gray32i);
        frame.dataType = SampleFormat::Signed;
        break;
    case BAIGridPixelKind::Float:
        frame.setModel(ModelKind::Gray32f);
        break;
    }
    return frame;
}

// Keeps the low bits of each cell. Writes no more cells than the row holds.
template <class Cell> void deliver(std::span<const std::uint32_t> cells, Cell noData, DataBuffer& row) {
    // The buffer's size is in bytes: 10 bytes take 5 cells of 16 bits, even if the row has more.
    const std::size_t count = std::min(cells.size(), std::size_t(row.size()) / sizeof(Cell));
    std::uint8_t* const bytes = row.as<std::uint8_t>();
    for (std::size_t x = 0; x < count; ++x) {
        // Compared before narrowing, because the low bits of the 32-bit no-data value, 0x80000001,
        // are just 1 and would pass for a real cell.
        const bool hasData = cells[x] != std::uint32_t(BAIGridDataset::noDataInt32);
        putLittleEndian<Cell>(bytes + x * sizeof(Cell), hasData ? Cell(cells[x]) : noData);
    }
}

} // namespace

std::unique_ptr<ImageFormatCodec> createBAIGridCodec() { return std::make_unique<BAIGridFormatCodec>(); }

BAIGridFormatCodec::BAIGridFormatCodec() : FileCodec(facts) {}

BAIGridReadFile::BAIGridReadFile(const ReadSource& source) : ReadFileBase(source), m_dataset(source.file()) {
    m_files.clear();
    if (m_dataset.isValid()) m_files = m_dataset.files();
}

FileSpecifier& BAIGridReadFile::fileSpecifier(FileSpecifier& file, int index) const {
    return file = index >= 0 && index < fileCount() ? m_files[std::size_t(index)] : FileSpecifier();
}

std::unique_ptr<ReadImageFileFrameInterface> BAIGridReadFile::frame(int) {
    if (!m_dataset.isValid()) return nullptr;
    return std::make_unique<BAIGridReadFileFrame>(m_source, m_dataset);
}

BAIGridReadFileFrame::BAIGridReadFileFrame(const ReadSource& source, const BAIGridDataset& dataset)
    : SearchingAllProperties(source, describe(dataset)), m_dataset(dataset) {}

void BAIGridReadFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    buildBAIGridPropertySet(m_dataset, list);
}

void BAIGridRowIterator::begin() {
    // Forgetting the loaded row of tiles makes the next copyRow load it again, so that damage in
    // it is noticed anew after the flag is cleared.
    m_y = 0;
    m_tileRow = -1;
    m_isDamaged = false;
}

bool BAIGridRowIterator::nextRow() {
    // Stops one behind the last row, the position that copyRow answers with zeros.
    m_y = std::min(m_y + 1, height());
    return true;
}

std::span<const std::uint32_t> BAIGridRowIterator::currentCells() {
    // With tiles 4 cells high, row 9 lies in tile row 2 and is row 1 of the strip. Needs m_y below
    // the height.
    const int tileRow = m_y / m_dataset.tileHeight();
    // The flag stays set until begin. A strip that failed is kept and not loaded again, as its
    // missing cells already hold the no-data value.
    if (tileRow != m_tileRow) m_isDamaged |= !m_dataset.loadTileRow(tileRow, m_strip);
    m_tileRow = tileRow;
    const auto pitch = std::size_t(width());
    return std::span(m_strip).subspan(std::size_t(m_y % m_dataset.tileHeight()) * pitch, pitch);
}

void BAIGridRowIterator::copyRow(DataBuffer& row) {
    if (m_y >= height()) {
        std::fill_n(row.as<std::uint8_t>(), row.size(), 0);
        return;
    }
    switch (m_dataset.pixelKind()) {
    case BAIGridPixelKind::UInt8:
        return deliver(currentCells(), BAIGridDataset::noDataUInt8, row);
    case BAIGridPixelKind::Int16:
        return deliver(currentCells(), BAIGridDataset::noDataInt16, row);
    case BAIGridPixelKind::Int32:
    // The one pattern that deliver replaces is replaced by itself.
    case BAIGridPixelKind::Float: // all bits stay as they are
        return deliver(currentCells(), BAIGridDataset::noDataInt32, row);
    }
}

} // namespace Pictor
