// ESRI ASCII grids: files with the extension asc, which are only read. Cells arrive as signed integers or as
// floats, of 32 bits both.
#pragma once

#include "Pictor/Codecs/AaiGrid/AaiGridDataSet.h"
#include "Pictor/Codecs/AaiGrid/AaiGridValues.h"
#include "Pictor/Codecs/Framework/SimpleCodec.h"

namespace Pictor {

class AAIGridRowIterator : public SequentialRowIterator {
public:
    AAIGridRowIterator(const AAIGridDataSet& grid, BoundedReader file)
        : SequentialRowIterator(grid), m_grid(grid), m_values(std::move(file)) {}

private:
    bool restart() override;
    bool decodeRow(int y, std::uint8_t* pixels) override;
    template <class Cell> bool decodeCells(int y, std::uint8_t* pixels);

    const AAIGridDataSet& m_grid;
    AAIGridValues m_values;
};

class AAIGridReadFile : public OneFrameReadFile<AAIGridDataSet, AAIGridRowIterator> {
public:
    // Throws PICTORException* if the file cannot be opened.
    explicit AAIGridReadFile(const ReadSource& source);
};

class AAIGridFormatCodec : public FileCodec<AAIGridReadFile> {
public:
    AAIGridFormatCodec();

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
