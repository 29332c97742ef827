// Binary grids (BaiGridDataset.h), which are only read. A grid is one frame: palette or gray of 8 bits,
// signed gray of 16 or 32 bits, or floating-point gray.
#pragma once

#include "Pictor/Codecs/BaiGrid/BaiGridDataset.h"
#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Framework/ReadFileBase.h"

namespace Pictor {

// Holds one row of tiles at a time. A damaged tile does not affect the others.
class BAIGridRowIterator : public RowIteratorInterface {
public:
    // Both must outlive the iterator.
    BAIGridRowIterator(const FrameDescription& frame, const BAIGridDataset& dataset)
        : m_frame(frame), m_dataset(dataset) {}

    int rowBytes() const override { return m_frame.rowBytes(width()); }
    // Behind the last row it fills the buffer with zeros.
    void copyRow(DataBuffer& row) override;
    bool nextRow() override;
    int height() const override { return m_frame.height; }
    int width() const override { return m_frame.width; }
    void begin() override;
    void end() override {}
    bool isDamaged() const override { return m_isDamaged; }

private:
    std::span<const std::uint32_t> currentCells();

    const FrameDescription& m_frame;
    const BAIGridDataset& m_dataset;
    std::vector<std::uint32_t> m_strip;
    int m_tileRow = -1; // the one in the strip
    int m_y = 0;
    bool m_isDamaged = false;
};

class BAIGridReadFileFrame : public SearchingAllProperties<ReadFrameBase> {
public:
    // The dataset must be valid, and outlive the frame.
    BAIGridReadFileFrame(const ReadSource& source, const BAIGridDataset& dataset);

    std::unique_ptr<RowIteratorInterface> createRowIterator() override {
        return std::make_unique<BAIGridRowIterator>(m_description, m_dataset);
    }

private:
    void addProperties(FormatCodecPropertySetIterator& list) const override;

    const BAIGridDataset& m_dataset;
};

// A grid that is not valid has no files and gives no frame.
class BAIGridReadFile : public ReadFileBase {
public:
    // Throws PICTORException* if a required file cannot be opened.
    explicit BAIGridReadFile(const ReadSource& source);

    using ReadFileBase::fileSpecifier;
    // An index outside the list gives an unset specifier.
    FileSpecifier& fileSpecifier(FileSpecifier& file, int index) const override;
    // Ignores the index.
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;

private:
    const BAIGridDataset m_dataset;
};

class BAIGridFormatCodec : public FileCodec<BAIGridReadFile> {
public:
    BAIGridFormatCodec();

    // The path need not be that of a file: it may name the folder.
    FileTest testFile(const FileSpecifier& file, ReadArgument* argument) const override {
        return testContent({}, ReadSource(*this, file, argument));
    }

private:
    FileTest testContent(const BoundedReader&, const ReadSource& source) const override {
        return BAIGridDataset::isCoverage(source.file()) ? FileReadable : FileOfOtherFormat;
    }
};

} // namespace Pictor
