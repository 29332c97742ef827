// Digital Terrain Elevation Data of levels 0 to 2: files with the extensions dt0, dt1 and dt2, which are only
// read. Elevations arrive as signed metres of 16 bits, one profile a row.
#pragma once

#include "Pictor/Codecs/Dted/DtedDataSet.h"
#include "Pictor/Codecs/Framework/SimpleCodec.h"

namespace Pictor {

class DtedRowIteratorData16 : public SequentialRowIterator {
public:
    DtedRowIteratorData16(const DtedDataSet& dataSet, BoundedReader file)
        : SequentialRowIterator(dataSet), m_dataSet(dataSet), m_file(std::move(file)) {}

private:
    bool restart() override { return true; }
    bool decodeRow(int y, std::uint8_t* pixels) override { return m_dataSet.readProfile(m_file, y, pixels); }

    const DtedDataSet& m_dataSet;
    const BoundedReader m_file;
};

using DtedReadFileFrame = SearchingAllProperties<SimpleFrame<DtedDataSet, DtedRowIteratorData16>>;

// Of level 0 it also lists the files of average, lowest and highest elevations; it never reads them.
class DtedReadFile : public ReadFileBase {
public:
    explicit DtedReadFile(const ReadSource& source);

    using ReadFileBase::fileSpecifier;
    // An index outside the list gives an unset specifier.
    FileSpecifier& fileSpecifier(FileSpecifier& file, int index) const override;
    int frameCount() const override { return m_isValid ? 1 : 0; }
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;

private:
    void listCompanions();

    const BoundedReader m_file;
    DtedDataSet m_dataSet;
    const bool m_isValid;
};

class DtedFormatCodec : public FileCodec<DtedReadFile> {
public:
    DtedFormatCodec();

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
