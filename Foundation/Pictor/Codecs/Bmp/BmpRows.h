// The two ways in which a bitmap's rows lie in its file.
#pragma once

#include "Pictor/Codecs/BoundedReader.h"
#include "Pictor/Codecs/CodecInterfaces.h"

#include <vector>

namespace Pictor {

struct BmpHeader;

// Rows of equal length, the last one first.
class BmpRowIterator : public SubRegionRowIteratorInterface {
public:
    BmpRowIterator(const BmpHeader& header, SeekableDataStreamInterface& stream);

    int rowBytes() const override;
    void copyRow(DataBuffer& row) override;
    bool nextRow() override { return ++m_row, true; }
    int height() const override { return m_endRow - m_startRow + 1; }
    int width() const override { return m_endColumn - m_startColumn + 1; }
    void begin() override { m_row = m_startRow; }
    void end() override {}
    void resetRegion() override;
    void setRegionStart(int row, int column) override;
    void getRegionStart(int& row, int& column) const override { row = m_startRow, column = m_startColumn; }
    void setRegionEnd(int row, int column) override;
    void getRegionEnd(int& row, int& column) const override { row = m_endRow, column = m_endColumn; }

private:
    const BmpHeader& m_header;
    BoundedReader m_file;
    int m_startRow, m_startColumn, m_endRow, m_endColumn;
    int m_row = 0;
    std::vector<std::uint8_t> m_stored;
};

// Run-length encoded rows, which come in the order of the file: the bottom one first.
class BmpRLERowIterator : public RowIteratorInterface {
public:
    BmpRLERowIterator(const BmpHeader& header, SeekableDataStreamInterface& stream);

    int rowBytes() const override;
    void copyRow(DataBuffer& row) override;
    bool nextRow() override;
    int height() const override;
    int width() const override;
    void begin() override;
    void end() override {}

private:
    int nextByte();
    void startCode();
    void writeRun();
    void decodeRow();

    const BmpHeader& m_header;
    SeekableDataStreamInterface& m_stream;
    std::vector<std::uint8_t> m_input;
    std::size_t m_inputCursor = 0;
    std::vector<std::uint8_t> m_row;
    int m_rowIndex = 0; // the row that m_row holds

    // Where the next pixel goes, and the run that is being written.
    int m_x = 0;
    int m_y = 0;
    bool m_isRowJustFilled = false;
    bool m_isAtEnd = false;
    int m_runLeft = 0;
    int m_runDone = 0;
    int m_runByte = 0;
    bool m_isLiteral = false;
};

} // namespace Pictor
