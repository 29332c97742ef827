#include "Pictor/Codecs/Png/PngImageData.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <new>
#include <thread>
#include <zlib.h>

namespace Pictor {

namespace {

constexpr std::size_t blockBytes = 512 * 1024;
constexpr std::size_t flushBytes = 16;         // more than what ends a block on a whole byte
constexpr std::size_t windowBytes = 32 * 1024; // how far deflated data refers back

enum class Filter : std::uint8_t { None, Sub, Up, Average, Paeth, Count };

std::uint8_t predictPaeth(int left, int above, int aboveLeft) {
    const int estimate = left + above - aboveLeft;
    const int toLeft = std::abs(estimate - left);
    const int toAbove = std::abs(estimate - above);
    const int toAboveLeft = std::abs(estimate - aboveLeft);
    if (toLeft <= toAbove && toLeft <= toAboveLeft) return std::uint8_t(left);
    return std::uint8_t(toAbove <= toAboveLeft ? above : aboveLeft);
}

// Writes the differences of a row from what `predict` expects by the pixels to the left, above, and above
// that to the left. Returns the sum of their magnitudes.
template <class Predict>
std::size_t filterRow(const std::uint8_t* row, const std::uint8_t* above, const PngImageData::Format& format,
                      std::uint8_t* out, Predict predict) {
    std::size_t sum = 0;
    const auto put = [&](std::size_t i, int left, int aboveLeft) {
        out[i] = std::uint8_t(row[i] - predict(left, above[i], aboveLeft));
        sum += std::size_t(std::abs(std::int8_t(out[i])));
    };
    for (std::size_t i = 0; i < format.pixelBytes; ++i) put(i, 0, 0);
    for (std::size_t i = format.pixelBytes; i < format.rowBytes; ++i)
        put(i, row[i - format.pixelBytes], above[i - format.pixelBytes]);
    return sum;
}

std::size_t filterRow(Filter filter, const std::uint8_t* row, const std::uint8_t* above,
                      const PngImageData::Format& format, std::uint8_t* out) {
    switch (filter) {
    case Filter::Sub:
        return filterRow(row, above, format, out, [](int left, int, int) { return left; });
    case Filter::Up:
        return filterRow(row, above, format, out, [](int, int up, int) { return up; });
    case Filter::Average:
        return filterRow(row, above, format, out, [](int left, int up, int) { return (left + up) / 2; });
    case Filter::Paeth:
        return filterRow(row, above, format, out, predictPaeth);
    default:
        return filterRow(row, above, format, out, [](int, int, int) { return 0; });
    }
}

// Writes the row's filter and its filtered bytes. As libpng does, takes the filter that leaves the least.
void storeRow(const std::uint8_t* row, const std::uint8_t* above, const PngImageData::Format& format,
              std::vector<std::uint8_t>& scratch, std::uint8_t* out) {
    std::size_t least = filterRow(Filter::None, row, above, format, out + 1);
    out[0] = std::uint8_t(Filter::None);
    for (int filter = 1; format.isFiltered && filter < int(Filter::Count); ++filter) {
        const std::size_t sum = filterRow(Filter(filter), row, above, format, scratch.data());
        if (sum >= least) continue;
        least = sum;
        out[0] = std::uint8_t(filter);
        std::copy_n(scratch.data(), format.rowBytes, out + 1);
    }
}

struct Deflater : z_stream {
    Deflater(const PngImageData::Format& format) : z_stream() {
        // The blocks are joined, so each goes without a header and trailer of its own.
        if (deflateInit2(this, format.level, Z_DEFLATED, -MAX_WBITS, /*memLevel=*/8,
                         format.isFiltered ? Z_FILTERED : Z_DEFAULT_STRATEGY) != Z_OK)
            throw std::bad_alloc();
    }
    Deflater(const Deflater&) = delete;
    ~Deflater() { deflateEnd(this); }
};

// The two bytes in front of a zlib stream: its method and window, and its level.
std::vector<std::uint8_t> zlibHeader(int level) {
    const unsigned levelClass = level < 2 ? 0 : level < 6 ? 1 : level == 6 ? 2 : 3;
    const unsigned header = 0x7800 | levelClass << 6;
    const unsigned checked = header + 31 - header % 31;
    return {std::uint8_t(checked >> 8), std::uint8_t(checked)};
}

std::vector<std::uint8_t> filterRows(const std::vector<std::uint8_t>& rows,
                                     const PngImageData::Format& format) {
    const std::size_t stored = format.rowBytes + 1;
    std::vector<std::uint8_t> filtered((rows.size() / format.rowBytes - 1) * stored);
    std::vector<std::uint8_t> scratch(format.rowBytes);
    const std::uint8_t* row = rows.data() + format.rowBytes;
    for (std::size_t at = 0; at < filtered.size(); at += stored, row += format.rowBytes)
        storeRow(row, row - format.rowBytes, format, scratch, &filtered[at]);
    return filtered;
}

} // namespace

PngImageData::PngImageData(const Format& format, int height, Sink sink)
    : m_format(format), m_sink(std::move(sink)),
      m_rowsPerBlock(std::max<std::size_t>(1, blockBytes / (format.rowBytes + 1))),
      m_rowsToRemember(windowBytes / (format.rowBytes + 1) + 1), m_rowsLeft(std::size_t(height)),
      m_next{.rows = std::vector<std::uint8_t>(format.rowBytes), .knownRows = 0, .isLast = false} {}

void PngImageData::add(const std::uint8_t* row) {
    m_next.rows.insert(m_next.rows.end(), row, row + m_format.rowBytes);
    --m_rowsLeft;
    const std::size_t newRows = m_next.rows.size() / m_format.rowBytes - 1 - m_next.knownRows;
    if (m_rowsLeft > 0 && newRows < m_rowsPerBlock) return;

    launch(/*isLast=*/m_rowsLeft == 0);
    while (m_rowsLeft == 0 && !m_parts.empty()) writeOldest();
}

void PngImageData::launch(bool isLast) {
    const std::size_t rowCount = m_next.rows.size() / m_format.rowBytes;
    const std::size_t known = std::min(m_rowsToRemember, rowCount - 1);
    Block following{
        .rows = {m_next.rows.end() - std::ptrdiff_t((known + 1) * m_format.rowBytes), m_next.rows.end()},
        .knownRows = known,
        .isLast = false};
    m_next.isLast = isLast;
    // A single block is not worth a thread. Nor is there one if the system gives none: `async` then calls its
    // argument later, which it must not have moved from.
    const bool isOnly = isLast && m_parts.empty() && m_next.knownRows == 0;
    const auto compressNext = [format = m_format, block = std::make_shared<Block>(std::move(m_next))] {
        return compress(format, *block);
    };
    m_parts.push_back(std::async(isOnly ? std::launch::deferred : std::launch::async | std::launch::deferred,
                                 compressNext));
    m_next = std::move(following);
    if (m_parts.size() > std::thread::hardware_concurrency()) writeOldest();
}

PngImageData::Part PngImageData::compress(const Format& format, const Block& block) {
    std::vector<std::uint8_t> filtered = filterRows(block.rows, format);
    const std::size_t known = block.knownRows * (format.rowBytes + 1);
    Part part{.compressed = {}, .length = filtered.size() - known, .checksum = 1};
    part.checksum = std::uint32_t(adler32(1, &filtered[known], uInt(part.length)));
    if (known == 0) part.compressed = zlibHeader(format.level);

    Deflater deflater(format);
    // The usual level searches longer than it is worth in photos, where few bytes equal the one before them.
    std::size_t repeated = 0;
    for (std::size_t i = known + 1; i < filtered.size(); ++i) repeated += filtered[i] == filtered[i - 1];
    if (format.isFiltered && format.level == 6 && 2 * repeated < part.length)
        deflateTune(&deflater, /*good_length=*/4, /*max_lazy=*/16, /*nice_length=*/258, /*max_chain=*/48);
    const std::size_t dictionary = std::min(known, windowBytes);
    if (dictionary) deflateSetDictionary(&deflater, &filtered[known - dictionary], uInt(dictionary));
    deflater.next_in = &filtered[known];
    deflater.avail_in = uInt(part.length);
    std::size_t written = part.compressed.size();
    do {
        part.compressed.resize(written + deflateBound(&deflater, deflater.avail_in) + flushBytes);
        deflater.next_out = &part.compressed[written];
        deflater.avail_out = uInt(part.compressed.size() - written);
        deflate(&deflater, block.isLast ? Z_FINISH : Z_SYNC_FLUSH);
        written = part.compressed.size() - deflater.avail_out;
    } while (deflater.avail_out == 0);
    part.compressed.resize(written);
    return part;
}

void PngImageData::writeOldest() {
    Part part = m_parts.front().get();
    m_parts.pop_front();
    m_checksum = std::uint32_t(adler32_combine(m_checksum, part.checksum, z_off_t(part.length)));
    if (m_rowsLeft == 0 && m_parts.empty())
        for (int shift = 24; shift >= 0; shift -= 8)
            part.compressed.push_back(std::uint8_t(m_checksum >> shift));
    m_sink(part.compressed);
}

} // namespace Pictor
