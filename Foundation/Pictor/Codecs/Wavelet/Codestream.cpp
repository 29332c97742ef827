/*
 * Reads the structure of a JPEG 2000 codestream without decoding it. `open` walks the main header,
 * gathers the tile grid, components and coding styles, and weighs the memory they imply against
 * the number of bytes. `findTiles` then walks the tile-parts, whose headers go through the same
 * reader and can raise those figures, so it weighs them again. `endOfData` uses the resulting
 * table to tell how much of the codestream a window needs.
 */
#include "Pictor/Codecs/Wavelet/Codestream.h"

#include <cmath>
#include <numeric>

namespace Pictor {

namespace {

enum class Marker : std::uint16_t {
    None = 0,
    FirstWithoutLength = 0xFF30,
    LastWithoutLength = 0xFF3F,
    Soc = 0xFF4F,
    Siz = 0xFF51,
    Cod = 0xFF52,
    Coc = 0xFF53,
    Ppm = 0xFF60,
    Sot = 0xFF90,
    Sod = 0xFF93,
    Eoc = 0xFFD9,
};

constexpr int markerBytes = 2;
constexpr int sotBytes = 12;
// A tile-part has at least its Sot segment and a Sod marker, 14 bytes; `isAffordable` limits the
// number of tiles by this.
constexpr int leastTilePartBytes = sotBytes + markerBytes;
constexpr int mostTiles = 65535;
constexpr int mostSampleBits = 31;

// Such a marker stands alone.
bool hasNoLength(Marker marker) {
    return marker >= Marker::FirstWithoutLength && marker <= Marker::LastWithoutLength;
}

// Gives None when the two bytes cannot be read, so callers can compare without a check of their
// own.
Marker markerAt(const BoundedReader& bytes, std::uint64_t offset) {
    std::uint8_t marker[markerBytes];
    return bytes.read(offset, sizeof marker, marker) ? bigEndian<Marker>(marker) : Marker::None;
}

// `fields` starts at this direction's far edge; those of the other direction lie between.
GridAxis axisAt(const std::uint8_t* fields) {
    return {.image = {bigEndian<std::uint32_t>(fields + 8), bigEndian<std::uint32_t>(fields)},
            .tileOrigin = bigEndian<std::uint32_t>(fields + 24),
            .tileLength = bigEndian<std::uint32_t>(fields + 16)};
}

bool isValid(const GridAxis& axis) {
    // The first tile must contain the image's first column or row. As the tile origin is not
    // behind that point, the last condition also rules out a tile length of 0.
    return axis.image.length() >= 1 && axis.image.length() <= maxImageSide && axis.image.end <= INT32_MAX &&
           axis.tileOrigin <= axis.image.begin && axis.tileOrigin + axis.tileLength > axis.image.begin;
}

// The step is tested first because it divides. A coarse step can leave a small image without any
// sample of a component.
bool hasSamples(const GridAxis& axis, int step) { return step >= 1 && axis.samples(step).length() > 0; }

// How many cells of 2^exponent cover a tile in that direction.
double cellsOfTile(const GridAxis& axis, int exponent) {
    // A length of 1000 with exponent 6 gives 15.6, so 16 cells. Floating point also copes with
    // exponents beyond the width of an integer, which a level count of up to 255 can produce.
    return std::ceil(std::ldexp(double(axis.usedTileLength()), -exponent));
}

} // namespace

// Siz has to come first because the coding styles are measured against the tile grid that it sets.
bool Codestream::startsAt(const BoundedReader& file) {
    return markerAt(file, 0) == Marker::Soc && markerAt(file, markerBytes) == Marker::Siz;
}

bool Codestream::open(const BoundedReader& bytes) {
    m_bytes = bytes;
    m_firstTilePart = markerBytes;
    // `readHeader` moves `m_firstTilePart` to the marker where it stops. That may be Sod, hence
    // the test for Sot. A count of code-blocks above 0 shows that a coding style was read.
    return startsAt(bytes) && readHeader(m_firstTilePart, bytes.size()) &&
           markerAt(bytes, m_firstTilePart) == Marker::Sot && m_codeBlocks > 0 && isAffordable();
}

// Starting from 0 works because gcd(0, n) is n. Steps of 2 and 4 give 2; a single component with
// step 1 makes it 1.
Size2i Codestream::commonStep() const {
    Size2i step{0, 0};
    for (const Component& component : m_components)
        step = {std::gcd(step.width, component.stepX), std::gcd(step.height, component.stepY)};
    return step;
}

bool Codestream::hasCheapWindows() const {
    // As many as 2048 x 2048 pixels. What is compared is the least area that must be decoded for
    // any window: the whole image, a whole tile, or less than a tile.
    constexpr std::int64_t fewPixels = 1 << 22;
    if (needsAllTiles()) return m_columns.image.length() * m_rows.image.length() <= fewPixels;
    return !needsWholeTiles() || m_columns.usedTileLength() * m_rows.usedTileLength() <= fewPixels;
}

// Walks marker segments from `offset` and returns true with `offset` at the Sot or Sod that ends
// them. Reaching `end` first, or a segment that is malformed or refused, returns false. Serves
// both the main header and the headers of tile-parts.
bool Codestream::readHeader(std::uint64_t& offset, std::uint64_t end) {
    while (offset + markerBytes <= end) {
        std::uint8_t head[markerBytes + 2];
        // The loop guarantees only the two bytes of the marker, so the length field may lie past
        // the last byte.
        m_bytes.readPadded(offset, sizeof head, head);
        const auto marker = bigEndian<Marker>(head);
        if (marker == Marker::Sot || marker == Marker::Sod) return true;
        if (hasNoLength(marker)) {
            offset += markerBytes;
            continue;
        }
        const unsigned length = bigEndian<std::uint16_t>(head + markerBytes);
        // The length counts its own two bytes. A smaller value would make `length - 2` below wrap
        // around.
        if (head[0] != 0xFF || length < 2) break;
        m_hasPackedHeaders |= marker == Marker::Ppm;
        if (marker == Marker::Siz || marker == Marker::Cod || marker == Marker::Coc) {
            const auto fields = m_bytes.readBlock(offset + sizeof head, length - 2);
            if (!fields || (marker == Marker::Siz && !readImageSize(*fields)) ||
                (marker == Marker::Cod && !readCodingDefault(*fields)) ||
                (marker == Marker::Coc && !readComponentCoding(*fields)))
                break;
        }
        offset += markerBytes + length;
    }
    return false;
}

bool Codestream::readImageSize(std::span<const std::uint8_t> fields) {
    constexpr std::size_t firstComponent = 36, componentBytes = 3;
    // 36 fixed bytes and 3 for each component: three components make exactly 45. Components that
    // are already there mean a second Siz, which is refused.
    if (!m_components.empty() || fields.size() <= firstComponent ||
        fields.size() != firstComponent + componentBytes * bigEndian<std::uint16_t>(&fields[34]))
        return false;
    // Each field of the rows lies 4 bytes behind that of the columns, so one function reads both.
    m_columns = axisAt(&fields[2]);
    m_rows = axisAt(&fields[6]);
    if (!isValid(m_columns) || !isValid(m_rows)) return false;
    for (std::size_t at = firstComponent; at < fields.size(); at += componentBytes)
        m_components.push_back({SampleDepth::of(fields[at]), fields[at + 1], fields[at + 2]});
    return std::ranges::all_of(m_components, [this](const Component& component) {
        return component.depth.bits <= mostSampleBits && hasSamples(m_columns, component.stepX) &&
               hasSamples(m_rows, component.stepY);
    });
}

bool Codestream::readCodingDefault(std::span<const std::uint8_t> fields) {
    constexpr std::size_t style = 5;
    if (fields.size() < style) return false;
    // Tile headers may bring their own defaults; the largest layer count is kept, as the worst
    // case for `isAffordable`.
    m_layers = std::max<double>(m_layers, bigEndian<std::uint16_t>(&fields[2]));
    m_mixesComponents |= fields[4] != 0;
    return readCodingStyle(fields.subspan(style), /*hasPrecincts=*/fields[0] & 1);
}

bool Codestream::readComponentCoding(std::span<const std::uint8_t> fields) {
    // The component's index takes one byte for up to 256 components and two beyond that; the flags
    // come right after it.
    const std::size_t flags = m_components.size() > 256 ? 2 : 1;
    return fields.size() > flags &&
           readCodingStyle(fields.subspan(flags + 1), /*hasPrecincts=*/fields[flags] & 1);
}

bool Codestream::readCodingStyle(std::span<const std::uint8_t> style, bool hasPrecincts) {
    constexpr std::size_t codeBlockStyle = 3, firstPrecinctSize = 5;
    constexpr int highThroughput = 0x40;
    // With precincts, one size byte for each of the levels + 1 resolutions must follow the five
    // fixed bytes.
    if (style.size() < firstPrecinctSize || (hasPrecincts && style.size() <= firstPrecinctSize + style[0]))
        return false;
    m_hasFastCodeBlocks |= (style[codeBlockStyle] & highThroughput) != 0;
    const int levels = style[0];
    double codeBlocks = 0, precincts = 0;
    for (int resolution = 0; resolution <= levels; ++resolution) {
        // The low four bits are the exponent of the width, the high four that of the height.
        // Without a list both are 15.
        const int sizes = hasPrecincts ? style[firstPrecinctSize + std::size_t(resolution)] : 0xFF;
        // A resolution has been halved levels - resolution times, so its precincts cover that many
        // more powers of two of the full-size tile.
        const int precinctX = levels - resolution + (sizes & 15),
                  precinctY = levels - resolution + (sizes >> 4);
        precincts += cellsOfTile(m_columns, precinctX) * cellsOfTile(m_rows, precinctY);
        // The lowest resolution is one sub-band; each other adds three of half its size.
        const int halvings = resolution == 0 ? levels : levels - resolution + 1;
        // The stored exponent is 2 less than the real one, and a code-block is never larger than
        // its precinct. For a 1024 x 1024 tile with one level and 64 x 64 blocks, both resolutions
        // use exponent 1 + 4 + 2 = 7, so 8 x 8 cells: 64 blocks plus 3 * 64 make 256.
        codeBlocks += (resolution == 0 ? 1 : 3) *
                      cellsOfTile(m_columns, std::min(halvings + style[1] + 2, precinctX)) *
                      cellsOfTile(m_rows, std::min(halvings + style[2] + 2, precinctY));
    }
    // Fewest levels, but most code-blocks and precincts, over all the styles read.
    m_levels = std::min(m_levels, levels);
    m_codeBlocks = std::max(m_codeBlocks, codeBlocks);
    m_precincts = std::max(m_precincts, precincts);
    return true;
}

// OpenJPEG takes about a kilobyte for each component of each tile, and as much for each code-block of the
// tile that it decodes, however small the window. Each allowance is what a blank image may have; beyond it
// the file must have the bytes to go with its claim.
bool Codestream::isAffordable() const {
    constexpr double mostTilePixels = 1LL << 32, mostTileComponents = 1 << 20, mostSamplesAtOnce = 1 << 28;
    constexpr double codeBlockAllowance = 1 << 19, packetAllowance = 1 << 18, tileWidthAllowance = 1 << 17;
    constexpr double sampleAllowance = 1 << 29, mostSamplesPerByte = 1 << 16;
    // All products are taken in double, since the claimed counts could overflow an integer.
    const double bytes = double(m_bytes.size()), components = double(m_components.size());
    const double samples = components * size().width * size().height;
    const double tiles = double(m_columns.tileCount() * m_rows.tileCount());
    const double tileWidth = double(m_columns.usedTileLength());
    const double tilePixels = tileWidth * double(m_rows.usedTileLength());
    if (needsAllTiles() && samples > mostSamplesAtOnce) return false;
    if (needsWholeTiles() && components * tilePixels > mostSamplesAtOnce) return false;
    // A file of 1400 bytes may have 100 tiles, and one of 10000 bytes 536870912 + 655360000
    // samples.
    return tilePixels <= mostTilePixels && tiles <= std::min<double>(mostTiles, bytes / leastTilePartBytes) &&
           tiles * components <= std::min(mostTileComponents, bytes) &&
           components * (m_codeBlocks + m_precincts) <= codeBlockAllowance + bytes / 8 &&
           components * m_precincts * m_layers <= packetAllowance + bytes &&
           tileWidth <= tileWidthAllowance + bytes && samples <= sampleAllowance + mostSamplesPerByte * bytes;
}

bool Codestream::findTiles() {
    // Later calls reuse the table, so views that share the file scan it once.
    if (!m_tiles.empty()) return isAffordable();
    m_tiles.resize(std::size_t(m_columns.tileCount() * m_rows.tileCount()));
    std::uint64_t offset = m_firstTilePart;
    for (std::uint8_t sot[sotBytes];
         m_bytes.read(offset, sizeof sot, sot) && bigEndian<Marker>(sot) == Marker::Sot;) {
        const std::uint8_t* const fields = sot + markerBytes + 2;
        const std::size_t index = bigEndian<std::uint16_t>(fields);
        std::uint64_t length = bigEndian<std::uint32_t>(fields + 2);
        // A length of 0 means that the tile-part runs up to the end marker. At offset 900 of 1000
        // bytes that is 98. The 12 bytes just read keep this from going below 0.
        if (length == 0) length = m_bytes.size() - markerBytes - offset;
        if (index >= m_tiles.size() || length < sotBytes || !m_bytes.holds(offset, length)) break;
        std::uint64_t header = offset + sotBytes;
        // Coding styles in this header can raise the counts that are weighed on return.
        if (length > sotBytes && !readHeader(header, offset + length)) break;
        // Moved only after all checks, so `offset` stays at the first tile-part that was not
        // accepted.
        offset += length;
        Tile& tile = m_tiles[index];
        tile.end = offset;
        ++tile.partsFound;
        // A tile-part may leave the count at 0 when it does not state it; the largest one found is
        // kept.
        tile.partsPromised = std::max<int>(tile.partsPromised, fields[7]);
    }
    m_endsWithTilePart = offset == m_bytes.size() || markerAt(m_bytes, offset) == Marker::Eoc;
    return isAffordable();
}

// Needs `findTiles` first. Ranges exclude their end, hence the - 1. Returns nothing as soon as one
// tile of the window is incomplete.
std::optional<std::uint64_t> Codestream::endOfData(const GridRange& columns, const GridRange& rows) const {
    std::uint64_t end = 0;
    for (std::int64_t y = m_rows.tileAt(rows.begin); y <= m_rows.tileAt(rows.end - 1); ++y) {
        for (std::int64_t x = m_columns.tileAt(columns.begin); x <= m_columns.tileAt(columns.end - 1); ++x) {
            const Tile& tile = m_tiles[std::size_t(y * m_columns.tileCount() + x)];
            // With 3 parts promised and 2 found the tile is incomplete. Without a promise, parts
            // could still be lacking unless the scan ended cleanly.
            const bool isWhole = tile.partsPromised > 0 ? tile.partsFound >= tile.partsPromised
                                                        : tile.partsFound > 0 && m_endsWithTilePart;
            if (!isWhole) return {};
            // Parts of different tiles may be interleaved, so the farthest end counts, not that of
            // the last tile.
            end = std::max(end, tile.end);
        }
    }
    return end;
}

} // namespace Pictor
