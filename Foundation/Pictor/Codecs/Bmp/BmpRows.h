// The two ways in which a bitmap's rows lie in its file.
#pragma once

#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Codecs/Streams/ByteCursor.h"

namespace Pictor {

struct BmpHeader;

// Rows of equal length, the last one first.
class BmpRowIterator : public RegionRowIterator {
public:
    BmpRowIterator(const BmpHeader& header, BoundedReader file);

    void begin() override;

private:
    bool readRow(int y, std::uint8_t* pixels) override;
    bool readStored(int y, std::uint64_t offset, std::size_t bytes, std::uint8_t* target);

    const BmpHeader& m_header;
    const BoundedReader m_file;
    std::vector<std::uint8_t> m_stored;

    // A part of the file that was read ahead.
    std::vector<std::uint8_t> m_block;
    std::uint64_t m_blockStart = 0;
    bool m_readsAhead = true;
};

// Run-length encoded rows, which come in the order of the file: the bottom one first. Pixels that no run
// writes have index 0.
class BmpRLERowIterator : public SequentialRowIterator {
public:
    BmpRLERowIterator(const BmpHeader& header, BoundedReader file);

private:
    bool restart() override;
    bool decodeRow(int y, std::uint8_t* pixels) override;
    int nextByte();
    void startCode();
    void writeRun(std::uint8_t* pixels);
    int nextPixelOfRun();
    void dropRowPadding();

    const BmpHeader& m_header;
    ByteCursor m_input;

    // Where the next pixel goes.
    int m_x = 0;
    int m_y = 0;
    bool m_isRowJustFilled = false;
    bool m_isAtEnd = false;

    struct Run {
        int left = 0;
        int done = 0;
        int byte = 0;
        bool isLiteral = false;
    } m_run;
};

} // namespace Pictor
