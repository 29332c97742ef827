#pragma once

#include "Pictor/Codecs/Png/PngReader.h"

#include <cstdlib>

namespace Pictor {

// Decodes one row after the other, and an interlaced image whole. Each pass over the rows reads the file
// anew. Rows that the file lacks are zero.
class PngRowIterator : public RowIteratorInterface {
public:
    PngRowIterator(const ReadSource& source, int height, int width, int rowBytes, bool isInverted)
        : m_source(source), m_height(height), m_width(width), m_rowBytes(rowBytes), m_isInverted(isInverted) {
    }

    int rowBytes() const override { return m_rowBytes; }
    void copyRow(DataBuffer& row) override;
    bool nextRow() override;
    int height() const override { return m_height; }
    int width() const override { return m_width; }
    void begin() override;
    void end() override;

private:
    struct Free {
        void operator()(std::uint8_t* block) const { std::free(block); }
    };

    void chooseTransformations();
    void readRows(int count);

    const ReadSource m_source;
    const int m_height, m_width, m_rowBytes;
    const bool m_isInverted;
    std::unique_ptr<PngReader> m_reader; // gone after a failure
    bool m_isInterlaced = false;
    int m_row = 0;
    std::unique_ptr<std::uint8_t, Free> m_pixels; // one row, or all of them
};

} // namespace Pictor
