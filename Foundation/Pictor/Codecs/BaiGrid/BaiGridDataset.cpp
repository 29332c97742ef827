/*
 * Reads a coverage: the constructor opens its files and checks the numbers that describe the grid,
 * and loadTileRow later decodes one row of tiles on demand. The header has to be read before the
 * bounds, which need the cell and tile sizes, and the tiling can be judged only after both. From
 * then on the object does not change, and decoded cells go into the caller's strip. For each tile,
 * the index gives the place and size of a block in the tile file, and decodeTile checks the block
 * before passing it to the decoder for plain or compressed tiles.
 */
#include "Pictor/Codecs/BaiGrid/BaiGridDataset.h"

#include "Pictor/Codecs/Framework/FrameDescription.h"
#include "Pictor/Codecs/Streams/CodecPaths.h"
#include "Pictor/Codecs/Streams/FieldText.h"
#include "Pictor/Codecs/Streams/FormatStreamIo.h"

#include <filesystem>

namespace Pictor {

namespace {

namespace HeaderField {
enum : std::size_t {
    CellType = 16,
    Uncompressed = 20,
    CellWidth = 256,
    CellHeight = 264,
    TilesPerRow = 288,
    TilesPerColumn = 292,
    TileWidth = 296,
    TileHeight = 304,
    End = 308,
};
}

constexpr std::string_view headerSignature("GRID1.2\0", 8);
// The length is given because a view made from a plain literal ends at the first NUL, which would
// leave this one empty.
constexpr std::string_view tileSignature("\0\0\x27\x0A\xFF\xFF", 6);
constexpr std::size_t fourDoubles = 32;
constexpr std::uint64_t indexLengthOffset = 24;
constexpr std::uint64_t indexStart = 100;
constexpr std::size_t indexEntryBytes = 8;
// 268435456 cells of 4 bytes.
constexpr std::uint64_t maxStripCells = (1 << 30) / sizeof(std::uint32_t);
constexpr std::uint64_t maxTextBytes = 16 << 20;

// Gives a folder that ends with a separator, so that a file name can be appended: "dem/hdr.adf"
// gives "dem/", "hdr.adf" gives "./", and "dem" is taken as a folder and gives "dem/".
std::u16string folderOf(const FileSpecifier& file) {
    const std::u16string path = file.path().wide();
    const std::string text = file.path().utf8();
    if (text.size() < 4 || !equalsNoCase(text.substr(text.size() - 4), ".adf")) return path + u'/';
    const std::size_t separator = path.find_last_of(u"/\\");
    return separator == path.npos ? u"./" : path.substr(0, separator + 1);
}

// The regular files that are not empty, in alphabetical order.
std::vector<std::u16string> listCoverageDirectory(const FileSpecifier& folder) {
    std::vector<std::string> names;
    std::error_code error;
    // An error ends the listing without a failure; the names found so far are kept.
    for (std::filesystem::directory_iterator entry(nativePathOf(folder), error), end; !error && entry != end;
         entry.increment(error)) {
        std::error_code ignored;
        if (entry->is_regular_file(ignored) && entry->file_size(ignored) > 0)
            names.push_back(entry->path().filename());
    }
    const auto upper = [](unsigned char c) { return c >= 'a' && c <= 'z' ? c - ('a' - 'A') : c; };
    std::ranges::sort(names, [&](const std::string& a, const std::string& b) {
        // Names that differ only in case are ordered by their bytes, so that the order, and with
        // it the choice of the color file, does not depend on how the folder is listed.
        return equalsNoCase(a, b) ? a < b : std::ranges::lexicographical_compare(a, b, {}, upper, upper);
    });
    std::vector<std::u16string> wideNames;
    for (const std::string& name : names)
        wideNames.push_back(StringBuffer(int(name.size()) + 1, name.c_str(), utf8Text).wide());
    return wideNames;
}

bool isColorFileName(std::u16string_view name) {
    return name.size() > 4 && (name.ends_with(u".clr") || name.ends_with(u".CLR"));
}

// 0 where the numbers give no count.
int cellsBetween(double low, double high, double cellSize) {
    // Half a cell is added so that truncation rounds to the nearest count: an extent of 99.9 with
    // cells of 10 gives 10.49 and thus 10. A cell size that is zero, negative or not a number
    // fails the comparison.
    return cellSize > 0 ? truncatedToInt32((high - low + 0.5 * cellSize) / cellSize).value_or(0) : 0;
}

// Rounds up: 257 cells in tiles of 256 need 2. Both arguments must be at least 1.
std::size_t tilesFor(int cells, int tileSide) { return std::size_t((cells - 1) / tileSide + 1); }

} // namespace

// Looks only at signatures and lengths, so a folder that passes can still give a dataset that is
// not valid.
bool BAIGridDataset::isCoverage(const FileSpecifier& path) {
    if (path.kind() != FileSpecifier::file || path.path().isEmpty()) return false;
    const std::u16string folder = folderOf(path);
    const auto open = [&](const char16_t* name) {
        return BoundedReader(FileSpecifier(StringBuffer(folder + name)));
    };
    const auto startsWith = [&](const char16_t* name, std::string_view signature) {
        // Eight bytes must be there even where the signature has only six.
        const std::string start = open(name).readText(0, 8);
        return start.size() == 8 && start.starts_with(signature);
    };
    return startsWith(u"hdr.adf", headerSignature) && open(u"dblbnd.adf").size() == fourDoubles &&
           open(u"sta.adf").size() == fourDoubles && startsWith(u"w001001.adf", tileSignature) &&
           startsWith(u"w001001x.adf", tileSignature);
}

BAIGridDataset::BAIGridDataset(const FileSpecifier& path) : m_folder(folderOf(path)) {
    m_tiles = openRequired(u"w001001.adf");
    const BoundedReader header = openRequired(u"hdr.adf");
    const BoundedReader bounds = openRequired(u"dblbnd.adf");
    const BoundedReader statistics = openRequired(u"sta.adf");
    m_index = openRequired(u"w001001x.adf");
    if (!readHeader(header) || !readBounds(bounds) || !readStatistics(statistics) || !hasUsableTiling())
        return;

    std::uint8_t indexWords[4];
    if (!m_index.read(indexLengthOffset, sizeof indexWords, indexWords)) return;
    // Widened before doubling, so that a large count of words does not overflow. A count of 54
    // words means 108 bytes: the 100 before the entries and one entry.
    m_indexLength = 2 * std::int64_t(bigEndian<std::int32_t>(indexWords));

    const BoundedReader projection = openOptional(u"prj.adf");
    const std::string text = projection.readText(0, maxTextBytes);
    // A projection that is longer than the limit, or that cannot be read to its end, makes the
    // whole grid not valid.
    if (text.size() != projection.size()) return;
    if (!text.empty()) m_projection = readProjection(text);
    openOptional(u"vat.adf");
    findColorSources();
    m_isValid = true;
}

BoundedReader BAIGridDataset::openRequired(std::u16string_view name) {
    m_files.push_back(pathOf(name));
    return BoundedReader(std::make_shared<FormatStreamIo>(m_files.back()));
}

BoundedReader BAIGridDataset::openOptional(std::u16string_view name) {
    const BoundedReader file(pathOf(name));
    // Only files that exist get into the list, whereas openRequired lists the name first and lets
    // the stream throw.
    if (file.isOpen()) m_files.push_back(pathOf(name));
    return file;
}

bool BAIGridDataset::readHeader(const BoundedReader& file) {
    using namespace HeaderField;
    std::uint8_t bytes[End];
    if (!file.read(0, sizeof bytes, bytes)) return false;
    const auto integerAt = [&](std::size_t offset) { return bigEndian<std::int32_t>(bytes + offset); };
    m_isFloat = integerAt(CellType) != 1;
    // Floating-point tiles count as plain whatever the field says.
    m_isCompressed = !m_isFloat && integerAt(Uncompressed) != 1;
    m_cellSize = {bigEndian<double>(bytes + CellWidth), bigEndian<double>(bytes + CellHeight)};
    m_indexSize = {integerAt(TilesPerRow), integerAt(TilesPerColumn)};
    m_tileSize = {integerAt(TileWidth), integerAt(TileHeight)};
    return true;
}

bool BAIGridDataset::readBounds(const BoundedReader& file) {
    std::uint8_t bytes[fourDoubles];
    if (!file.read(0, sizeof bytes, bytes)) return false;
    m_lowerLeft = {bigEndian<double>(bytes), bigEndian<double>(bytes + 8)};
    m_size = {cellsBetween(m_lowerLeft.x, bigEndian<double>(bytes + 16), m_cellSize.x),
              cellsBetween(m_lowerLeft.y, bigEndian<double>(bytes + 24), m_cellSize.y)};
    const auto frame = FrameDescription::of(ModelKind::Gray32f, m_size.width, m_size.height);
    // An index entry of 8 bytes stands for one tile, so with tiles of 256 by 4 cells each byte of
    // the index accounts for 128 cells. The claimed grid size is measured against the index by
    // this ratio.
    const double cellsPerByte = double(m_tileSize.width) * m_tileSize.height / double(indexEntryBytes);
    return frame.hasValidSize() && frame.isPlausibleFor(m_index.size(), cellsPerByte);
}

bool BAIGridDataset::readStatistics(const BoundedReader& file) {
    std::uint8_t bytes[fourDoubles];
    if (!file.read(0, sizeof bytes, bytes)) return false;
    m_statistics = {bigEndian<double>(bytes), bigEndian<double>(bytes + 8), bigEndian<double>(bytes + 16),
                    bigEndian<double>(bytes + 24)};
    return true;
}

bool BAIGridDataset::hasUsableTiling() const {
    // Must come first, as tilesFor divides by the width.
    if (m_tileSize.width < 1 || m_tileSize.height < 1) return false;
    const std::size_t tilesAcross = tilesFor(m_size.width, m_tileSize.width);
    // A grid that is wider than its index continues in further files, which are not read.
    if (std::int64_t(tilesAcross) > m_indexSize.width) return false;
    // Counts whole tiles, including what sticks out on the right: 1000 columns in tiles of 256 by
    // 4 take 4 * 256 * 4 = 4096 cells. The product fits in 64 bits, since tilesAcross times the
    // tile width stays below the sum of grid width and tile width.
    return tilesAcross * std::uint64_t(m_tileSize.width) * std::uint64_t(m_tileSize.height) <= maxStripCells;
}

// The first color file counts, wherever it lies; without one the last Metadata.xml.
void BAIGridDataset::findColorSources() {
    std::u16string metadata;
    // The grid's own folder is searched before its parent, but a color file in the parent still
    // wins over a Metadata.xml beside the grid.
    for (const std::u16string folder : {u"", u"../"}) {
        for (const std::u16string& name : listCoverageDirectory(pathOf(folder))) {
            if (name == u"Metadata.xml") metadata = folder + name;
            // Some platforms allow a backslash in a name, while folderOf takes it for a separator.
            if (!isColorFileName(name) || name.find(u'\\') != name.npos) continue;
            m_colors = readColorFile(openOptional(folder + name).readText(0, maxTextBytes));
            return;
        }
    }
    if (!metadata.empty()) m_colors = readMetadata(openOptional(metadata).readText(0, maxTextBytes));
}

// Relies on the stored statistics, not on the cells. Each integer range leaves one value free for
// no-data: a maximum of 254 still gives UInt8 with 255 free, while 255 needs Int16.
BAIGridPixelKind BAIGridDataset::pixelKind() const {
    if (m_isFloat) return BAIGridPixelKind::Float;
    if (m_statistics.minimum >= 0 && m_statistics.maximum <= 254) return BAIGridPixelKind::UInt8;
    if (m_statistics.minimum >= -32767 && m_statistics.maximum <= 32767) return BAIGridPixelKind::Int16;
    return BAIGridPixelKind::Int32;
}

bool BAIGridDataset::loadTileRow(int tileRow, std::vector<std::uint32_t>& strip) const {
    // The last row of tiles may be cut by the lower edge: 10 rows in tiles 4 high leave 2 rows for
    // tile row 2.
    const int rows = std::min(m_tileSize.height, m_size.height - tileRow * m_tileSize.height);
    const auto pitch = std::size_t(m_size.width);
    // Filled beforehand, so that tiles without data, without an entry or with damage need no
    // further handling.
    strip.assign(pitch * std::size_t(rows),
                 m_isFloat ? std::bit_cast<std::uint32_t>(noDataFloat) : std::uint32_t(noDataInt32));

    // Steps by the width of the index, which may exceed that of the grid. With 8 tiles in an index
    // row, tile row 2 starts at 100 + 8 * 2 * 8 = 228.
    const std::uint64_t start =
        indexStart + std::uint64_t(m_indexSize.width) * std::uint64_t(tileRow) * indexEntryBytes;
    std::vector<std::uint8_t> entries(tilesFor(m_size.width, m_tileSize.width) * indexEntryBytes);
    // The division drops an entry that was read only in part.
    const std::size_t entryCount = m_index.readSome(start, entries.size(), entries.data()) / indexEntryBytes;

    // Entries may be left out at the end, but not by a cut, and not because the grid continues in further
    // files.
    const bool isIndexCut = std::int64_t(m_index.size()) < m_indexLength;
    const bool isBelowIndex = m_indexSize.height > 0 && tileRow >= m_indexSize.height;
    bool isWhole = entryCount * indexEntryBytes == entries.size() || (!isIndexCut && !isBelowIndex);
    for (std::size_t tile = 0; tile < entryCount; ++tile) {
        const int left = int(tile) * m_tileSize.width;
        // The last tile may stick out on the right: with 1000 columns, tile 3 of width 256 starts
        // at 768 and shows 232 cells.
        const Size2i visibleSize = {std::min(m_tileSize.width, m_size.width - left), rows};
        // Unlike a short-circuiting "and", this still decodes the remaining tiles after one has
        // failed.
        isWhole &= decodeTile(&entries[tile * indexEntryBytes],
                              {m_tileSize, visibleSize, strip.data() + left, pitch});
    }
    return isWhole;
}

bool BAIGridDataset::decodeTile(const std::uint8_t* indexEntry, const BAIGridTileTarget& target) const {
    const std::uint64_t offset = 2 * std::uint64_t(bigEndian<std::uint32_t>(indexEntry));
    const std::uint32_t words = bigEndian<std::uint32_t>(indexEntry + 4);
    // An empty tile is regular, not damage; its cells keep the fill value.
    if (words == 0) return true;
    // The tile file repeats the size in 16 bits, so a larger one could never match.
    if (words > 0xFFFF) return false;
    std::vector<std::uint8_t> tile(2 + 2 * std::size_t(words));
    // A block cut off by the end of the file is shortened and still goes to the decoder, provided
    // that the repeated size can be read and matches.
    tile.resize(m_tiles.readSome(offset, tile.size(), tile.data()));
    if (tile.size() < 2 || bigEndian<std::uint16_t>(tile.data()) != words) return false;
    const auto block = std::span(tile).subspan(2);
    return m_isCompressed ? decodeCodedTile(block, target) : decodePlainTile(block, target);
}

} // namespace Pictor
