// The source rows that a vertical pass needs for its current output row. Each source row is read once, into a
// ring that holds as many as one output row can reach.
#pragma once

#include "Pictor/Pipeline/Resampler.h"

#include <algorithm>

namespace Pictor {

template <class Sample> class RowWindow {
public:
    // `rowLength` counts samples.
    RowWindow(std::unique_ptr<Resampler> kernel, int sourceHeight, int outputHeight, std::size_t rowLength)
        : m_kernel(std::move(kernel)), m_sourceHeight(sourceHeight), m_outputHeight(outputHeight),
          m_taps(std::size_t(m_kernel->windowLength(sourceHeight, outputHeight))),
          m_ringSize(std::min(m_taps.size(), std::size_t(sourceHeight))), m_rowLength(rowLength),
          m_ring(m_ringSize * rowLength) {}

    // Returns the taps of output row `y`, which must not lie above the last one asked for. Calls
    // `read(Sample*)` for each source row that has to be fetched for it.
    template <class Read> ResampleContribution advanceTo(int y, Read read) {
        const ResampleContribution taps =
            m_kernel->buildWeightsAt(m_sourceHeight, m_outputHeight, y, m_taps.data());
        for (const ResampleWeight& tap : taps)
            for (; m_rowsRead <= tap.index; ++m_rowsRead) read(row(m_rowsRead));
        return taps;
    }

    // The source row that a tap of the current output row names.
    Sample* row(int index) { return &m_ring[std::size_t(index) % m_ringSize * m_rowLength]; }

private:
    const std::unique_ptr<Resampler> m_kernel;
    const int m_sourceHeight;
    const int m_outputHeight;
    std::vector<ResampleWeight> m_taps;
    const std::size_t m_ringSize;
    const std::size_t m_rowLength;
    std::vector<Sample> m_ring;
    int m_rowsRead = 0;
};

} // namespace Pictor
