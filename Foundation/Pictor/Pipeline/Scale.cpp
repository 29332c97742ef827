#include "Pictor/Pipeline/Scale.h"

#include "Pictor/Pipeline/Rounding.h"
#include "Pictor/Rows/BitRuns.h"
#include "Pictor/Rows/RowComposers.h"

#include <algorithm>
#include <functional>

namespace Pictor {

namespace {

int mergeStrideFor(int reduction) {
    if (reduction <= 2) return 1;
    if (reduction <= 10) return 2;
    return reduction <= 50 ? 5 : 10;
}

} // namespace

Scale::Scale(RowProviderPtr source, const Size2i& outputSize) {
    const Size2i sourceSize = source->size();
    const DataModel& model = *source->dataModel();
    auto mapper = createRowPixel(model.pixelSizeCode());
    if (isEmpty(outputSize) || isEmpty(sourceSize) || !mapper) return;
    connectInput(std::move(source));
    init(checkedOutputSize(outputSize.width, outputSize.height, model));
    m_line.resize(int(input().rowBytes()));
    if (sourceSize.width != outputSize.width) {
        m_mapper = std::move(mapper);
        m_mapper->init(sourceSize.width, outputSize.width);
    }
    if (model.kind() == ModelKind::Bitonal && sourceSize.height > outputSize.height) {
        m_mergeStride = mergeStrideFor(sourceSize.height / outputSize.height);
        m_mergedLine.resize(m_line.size());
    }
    m_rowsLeft = outputSize.height;
}

void Scale::nextRow(DataBuffer& row) {
    if (m_rowsLeft < 1) return;
    const Size2i source = input().size();
    const int height = size().height;
    const int target = nearestSourceIndex(height - m_rowsLeft, double(source.height) / height, source.height);
    if (m_mergeStride > 0) {
        mergeRowsUpTo(target);
    } else if (m_rowsRead <= target) {
        while (m_rowsRead < target) skipRow();
        readRow(m_line);
    }
    if (dataModel()->hasPixelSizeCode(PixelSize::Bits1))
        clearTrailingBits(m_line.data(), std::size_t(source.width));

    if (m_mapper) {
        m_mapper->setRows(m_line.constData(), row.data());
        m_mapper->mapRow();
    } else {
        std::memcpy(row.data(), m_line.constData(), rowBytes());
    }
    --m_rowsLeft;
}

void Scale::readRow(DataBuffer& line) {
    input().nextRow(line);
    ++m_rowsRead;
}

void Scale::skipRow() {
    skipRowOf(input(), m_mergeStride > 0 ? m_mergedLine : m_line);
    ++m_rowsRead;
}

void Scale::mergeRowsUpTo(int target) {
    std::byte* const bits = m_line.data();
    const int bytes = (input().size().width + 7) / 8;
    std::fill_n(bits, bytes, std::byte{});
    while (m_rowsRead <= target) {
        if (m_rowsRead < target && m_rowsRead % m_mergeStride != 0) {
            skipRow();
            continue;
        }
        readRow(m_mergedLine);
        std::transform(bits, bits + bytes, m_mergedLine.constData(), bits, std::bit_or<>());
    }
}

} // namespace Pictor
