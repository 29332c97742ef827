// The cheap scaler for any data model: it picks the nearest source row and pixel. When a bitonal image is
// reduced, the set bits of dropped rows are merged into the kept ones, so that thin lines survive.
#pragma once

#include "Pictor/Pipeline/RowPixel.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Pixels/ImageFilter.h"

namespace Pictor {

class Scale final : public ImageFilter {
public:
    // With a side below 1, or pixels of an unknown size, the filter is not valid and has no rows.
    Scale(RowProviderPtr input, const Size2i& outputSize);

    void nextRow(DataBuffer& row) override;
    int rowsLeft() const override { return m_rowsLeft; }

private:
    void readRow(DataBuffer& line);
    void skipRow();
    void mergeRowsUpTo(int target);

    DataBuffer m_line;
    DataBuffer m_mergedLine;
    std::unique_ptr<RowPixel> m_mapper; // null if the width stays
    int m_rowsRead = 0;
    int m_rowsLeft = 0;
    int m_mergeStride = 0; // of the dropped rows, those whose index is a multiple are merged; 0: none
};

} // namespace Pictor
