#include "Platform/Graphics/Transfer.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace platform {

namespace {

// Pixels of a line, without the end.
struct Run {
    int begin;
    int end;

    int size() const { return end - begin; }
    bool operator==(const Run&) const = default;
};

// The target pixels along one axis, from `first` on, and the source pixels of each.
struct AxisPlan {
    int first = 0;
    std::vector<Run> sources;
};

std::int64_t lowestOf(const Extent& extent) {
    return extent.length > 0 ? extent.start : std::int64_t(extent.start) + extent.length + 1;
}

AxisPlan planAxis(const Extent& to, int targetLength, const Extent& from, int sourceLength, bool averages) {
    const std::int64_t toCount = std::abs(std::int64_t(to.length));
    const std::int64_t fromCount = std::abs(std::int64_t(from.length));
    const std::int64_t end = std::min<std::int64_t>(lowestOf(to) + toCount, targetLength);
    AxisPlan plan;
    for (std::int64_t at = std::max<std::int64_t>(lowestOf(to), 0); at < end && fromCount > 0; ++at) {
        const std::int64_t step = std::abs(at - to.start);
        std::int64_t begin = (2 * step + 1) * fromCount / (2 * toCount);
        std::int64_t count = 1;
        if (averages && fromCount > toCount) {
            begin = step * fromCount / toCount;
            count = (step + 1) * fromCount / toCount - begin;
        }
        const std::int64_t low = from.length > 0 ? from.start + begin : from.start - begin - count + 1;
        if (low + count <= 0 || low >= sourceLength) continue;
        if (plan.sources.empty()) plan.first = int(at);
        plan.sources.push_back(
            {int(std::max<std::int64_t>(low, 0)), int(std::min<std::int64_t>(low + count, sourceLength))});
    }
    return plan;
}

// Makes the source pixels of target rows.
class RowSampler {
public:
    RowSampler(const Surface& source, const std::vector<Run>& columns)
        : m_source(source), m_columns(columns), m_left(std::min(columns.front().begin, columns.back().begin)),
          m_line(std::size_t(std::max(columns.front().end, columns.back().end) - m_left)),
          m_pixels(columns.size()) {}

    const std::vector<std::uint32_t>& sample(const Run& rows, bool averages) {
        if (rows == m_sampled) return m_pixels;
        m_sampled = rows;
        if (averages) {
            average(rows);
            return m_pixels;
        }
        m_source.read(m_left, rows.begin, m_line);
        std::ranges::transform(m_columns, m_pixels.begin(), [this](const Run& run) { return at(run.begin); });
        return m_pixels;
    }

private:
    std::uint32_t at(int x) const { return m_line[std::size_t(x - m_left)]; }

    void average(const Run& rows) {
        m_sums.assign(4 * m_columns.size(), 0);
        for (int y = rows.begin; y < rows.end; ++y) {
            m_source.read(m_left, y, m_line);
            for (std::size_t i = 0; i < m_columns.size(); ++i)
                for (int x = m_columns[i].begin; x < m_columns[i].end; ++x)
                    for (std::size_t byte = 0; byte < 4; ++byte)
                        m_sums[4 * i + byte] += at(x) >> 8 * byte & 255;
        }
        for (std::size_t i = 0; i < m_columns.size(); ++i) {
            const auto count = std::uint64_t(m_columns[i].size()) * std::uint64_t(rows.size());
            m_pixels[i] = 0;
            for (std::size_t byte = 0; byte < 4; ++byte)
                m_pixels[i] |= std::uint32_t((m_sums[4 * i + byte] + count / 2) / count) << 8 * byte;
        }
    }

    const Surface& m_source;
    const std::vector<Run>& m_columns;
    const int m_left;
    std::vector<std::uint32_t> m_line;
    std::vector<std::uint32_t> m_pixels;
    std::vector<std::uint64_t> m_sums;
    Run m_sampled{0, 0};
};

} // namespace

void transferPixels(const Surface& target, const Area& to, const Transfer& transfer) {
    Surface source = transfer.source;
    const AxisPlan rows = planAxis(to.y, target.height, transfer.from.y, source.height, transfer.averages);
    if (rows.sources.empty()) return;
    const AxisPlan columns = planAxis(to.x, target.width, transfer.from.x, source.width, transfer.averages);
    if (columns.sources.empty()) return;

    std::vector<std::byte> snapshot;
    if (source.top == target.top) {
        const std::byte* const lowest = std::min(source.top, source.row(source.height - 1));
        snapshot.assign(lowest, lowest + std::abs(source.pitch) * source.height);
        source.top = snapshot.data() + (source.top - lowest);
    }

    RowSampler sampler(source, columns.sources);
    std::vector<std::uint32_t> combined(transfer.combine ? columns.sources.size() : 0);
    int y = rows.first;
    for (const Run& sourceRows : rows.sources) {
        const std::vector<std::uint32_t>& pixels = sampler.sample(sourceRows, transfer.averages);
        if (transfer.combine) {
            target.read(columns.first, y, combined);
            std::ranges::transform(pixels, combined, combined.begin(), std::ref(transfer.combine));
        }
        target.write(columns.first, y++, transfer.combine ? combined : pixels);
    }
}

} // namespace platform
