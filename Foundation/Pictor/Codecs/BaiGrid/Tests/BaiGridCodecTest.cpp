/*
 * Tests the grid codec on small grids that are built in memory and written to a folder. Grid
 * describes one grid by a few fields, and files() turns them into the bytes of its six files; a
 * test changes the fields it is about and leaves the rest. The fixture writes the files, opens
 * HDR.ADF or the folder and compares the cells. Writing a grid again replaces its own files but
 * leaves others in the folder, which the color test uses.
 */
#include "Pictor/Codecs/BaiGrid/BaiGridDataset.h"
#include "Pictor/Codecs/Tests/GeoImages.h"

#include <filesystem>

namespace Pictor {
namespace {

using testing::ElementsAre;

// 3 x 3 cells in tiles of 2 x 2. The upper-right tile has no block and the lower-right one no entry.
struct Grid {
    // With three tiles a row, the fourth block is the first tile of the second row. The third tile
    // of a row lies beyond the grid.
    std::int32_t cellType = 1, uncompressed = 0, tileWidth = 2, tilesPerRow = 3;
    // The left edge is 100, so the width is (134 - 100) / 10 = 3.4 cells, which must give 3
    // columns. The height is (230 - 200) / 10 = 3 rows.
    double cellSize = 10, right = 134, minimum = 0, maximum = 254;
    // Blocks have an even length, because their sizes are stored in units of two bytes; the last 0
    // is there for that reason.
    std::vector<Bytes> blocks = {{0x08, 0, 1, 2, 3, 4}, {}, {}, {0x00, 1, 7, 0}};

    std::vector<SampleFile> files() const {
        Bytes header = bytesOfText("GRID1.2");
        header.resize(308);
        for (const auto& [at, value] : {std::pair(16, cellType),
                                        {20, uncompressed},
                                        {288, tilesPerRow},
                                        {292, 2},
                                        {296, tileWidth},
                                        {304, 2}})
            putBigEndian<std::int32_t>(header.data() + at, value);
        std::ranges::copy(bytesOfNumbers<double>({cellSize, cellSize}), header.begin() + 256);
        Bytes tiles = {0, 0, 0x27, 0x0A, 0xFF, 0xFF};
        tiles.resize(100);
        // The index starts with the same 100 bytes as the tile file, so it is copied before any
        // block is added.
        Bytes index = tiles;
        for (const Bytes& block : blocks) {
            const auto append = [](Bytes& to, const Bytes& bytes) {
                to.insert(to.end(), bytes.begin(), bytes.end());
            };
            // An entry is the position and the size of a block, both in units of two bytes. It
            // must be made before the block is appended: the first one is 100 / 2 = 50 and 6 / 2 =
            // 3.
            append(index, bytesOfNumbers<int>({int(tiles.size() / 2), int(block.size() / 2)}));
            // The size word in front of the block. Its high byte is fixed at 0, so a block here
            // must stay below 512 bytes.
            append(tiles, {0, std::uint8_t(block.size() / 2)});
            append(tiles, block);
        }
        // The length of the index in the same units, known once the entries are there: 100 + 4 * 8
        // = 132 bytes give 66.
        putBigEndian<std::int32_t>(&index[24], int(index.size() / 2));
        return {{"HDR.ADF", header},
                {"dblbnd.adf", bytesOfNumbers<double>({100, 200, right, 230})},
                {"sta.adf", bytesOfNumbers<double>({minimum, maximum, 3, 1})},
                {"w001001.adf", tiles},
                {"w001001x.adf", index},
                {"prj.adf", bytesOfText("Projection UTM Zone 10 Datum NAD83 Units METERS")}};
    }

    template <class Number> static Bytes bytesOfNumbers(const std::vector<Number>& numbers) {
        Bytes bytes(numbers.size() * sizeof(Number));
        for (std::size_t i = 0; i < numbers.size(); ++i)
            putBigEndian<Number>(&bytes[i * sizeof(Number)], numbers[i]);
        return bytes;
    }
};

class BaiGridCodec : public CodecTest {
protected:
    static FileSpecifier write(const Grid& grid) {
        // An existing folder is no error, so a test may write more than once.
        std::filesystem::create_directory(testPath("grid"));
        for (const SampleFile& file : grid.files()) fileOf("grid/" + file.name, file.bytes);
        return specifierOf(testPath("grid/HDR.ADF"));
    }
    static const ImageFormatCodec& codec() { return *codecByKind(CodecKind::BAIGrid); }

    template <class Cell> static std::vector<Cell> cellsOf(const FileReadDescriptor& file) {
        std::vector<Cell> cells;
        for (const Bytes& row : rowsOf(file.createRowProvider()))
            for (std::size_t at = 0; at < row.size(); at += sizeof(Cell))
                cells.push_back(littleEndian<Cell>(&row[at]));
        return cells;
    }
    // Expects the same nine cells whatever way the grid stores them; `none` stands in the third
    // column, whose tiles have no data.
    template <class Cell> static void expectCells(const Grid& grid, ModelKind kind, Cell none) {
        const FileReadDescriptor file(write(grid));
        EXPECT_EQ(file.dataModel()->kind(), kind);
        EXPECT_EQ(cellsOf<Cell>(file), (std::vector<Cell>{1, 2, none, 3, 4, none, 7, 7, none}));
        EXPECT_FALSE(file.hasMetDamage());
    }
};

TEST_F(BaiGridCodec, TheCellTypeAndTheStatisticsChooseTheModel) {
    // The argument serves to choose the cell type; its value is not used. Plain tiles need all
    // four cells, so the constant 7 is written out.
    const auto plainBlocks = []<class Cell>(Cell) {
        return std::vector<Bytes>{
            Grid::bytesOfNumbers<Cell>({1, 2, 3, 4}), {}, {}, Grid::bytesOfNumbers<Cell>({7, 7, 7, 7})};
    };
    // A range of 0 to 254 leaves 255 free for cells without data. A maximum of 255 takes it, so 16
    // bits are expected, and a minimum of -32768 takes the value used there, so 32 bits are.
    expectCells<std::uint8_t>({}, ModelKind::Gray, 255);
    expectCells<std::int16_t>({.maximum = 255}, ModelKind::Gray16i, -32768);
    expectCells<std::int32_t>({.minimum = -32768}, ModelKind::Gray32i, -2147483647);
    expectCells<std::uint8_t>({.uncompressed = 1, .blocks = plainBlocks(0)}, ModelKind::Gray, 255);
    expectCells<float>({.cellType = 2, .blocks = plainBlocks(0.0f)}, ModelKind::Gray32f, -3.4028235e38f);
}

TEST_F(BaiGridCodec, StatesItsPlaceAndItsNoDataValue) {
    const TextsById texts;
    const FileReadDescriptor file(write({.maximum = 70000}));
    EXPECT_THAT(numbersOf(*placementOf(file)), ElementsAre(100, 200, 10, 10, 0));
    EXPECT_EQ(geoCodesOf(file), (GeoCodes{.units = GroundUnits::Metre, .name = "15112 15303:10"}));
    std::int32_t noData = 0;
    dynamic_cast<FormatCodecVoidDataProperty&>(*file.property(PropertyId::VoidData)).getInt32(noData);
    EXPECT_EQ(noData, -2147483647);
    // Here the width is 35 / 10 = 3.5 cells, which rounds up to 4 columns.
    EXPECT_EQ(BAIGridDataset(write({.right = 135})).columnCount(), 4);
}

TEST_F(BaiGridCodec, TakesTheFirstColorFileOfItsFolderOrOfTheParent) {
    write({});
    const FileSpecifier folder = specifierOf(testPath("grid"));
    EXPECT_EQ(codec().testFile(folder, nullptr), FileReadable);
    // Metadata without <eainfo> gives no colors, so the color file next to the folder is expected
    // to count, with a red of 1.
    fileOf("grid/Metadata.xml", bytesOfText("<metadata/>"));
    fileOf("parent.clr", bytesOfText("0 1 0 0"));
    EXPECT_EQ(BAIGridDataset(folder).colors().colorMap.at(0), 1);
    fileOf("grid/B.clr", bytesOfText("0 2 0 0"));
    // a.CLR must come before B.clr, though a comparison by character codes would put the capital
    // first. Both must win over the parent's file.
    fileOf("grid/a.CLR", bytesOfText("0 3 0 0"));
    EXPECT_EQ(BAIGridDataset(folder).colors().colorMap.at(0), 3);
    // This test has put nine files into the folder: the grid's six, the metadata and two color
    // files.
    EXPECT_EQ(codec().openRead(folder)->fileCount(), 7);
    // Writes the grid once more; the color files stay and turn the gray model into a palette.
    expectCells<std::uint8_t>({}, ModelKind::Palette, 255);
}

TEST_F(BaiGridCodec, CutFilesAreDamageAndGiveNoStaleCells) {
    for (const char* name : {"grid/w001001.adf", "grid/w001001x.adf"}) {
        const FileSpecifier path = write({});
        // At 110 bytes the tile file still holds the first block, which ends at 108, and the index
        // still holds the first entry. The lower-left tile is lost either way, so its 7s must
        // become 255.
        std::filesystem::resize_file(testPath(name), 110);
        const FileReadDescriptor file(path);
        EXPECT_THAT(cellsOf<std::uint8_t>(file), ElementsAre(1, 2, 255, 3, 4, 255, 255, 255, 255)) << name;
        EXPECT_TRUE(file.hasMetDamage()) << name;
    }
}

TEST_F(BaiGridCodec, ReadsATileBeyondFourGigabytes) {
    const FileSpecifier path = write({});
    Bytes index = bytesOf("grid/w001001x.adf");
    // The position counts units of two bytes, so this is byte 5,000,000,000. The stored number
    // exceeds a signed 32-bit integer, and the byte position exceeds an unsigned one.
    putBigEndian<std::uint32_t>(&index[100], 2'500'000'000);
    putBigEndian<std::uint32_t>(&index[104], 2);
    fileOf("grid/w001001x.adf", index);
    std::filesystem::resize_file(testPath("grid/w001001.adf"), 5'000'000'000);
    // Appends a size word of 2 and a constant block with the minimum 9. The length is given
    // because the text contains zero bytes, and the temporary stream closes, and so flushes,
    // before the file is read.
    std::ofstream(testPath("grid/w001001.adf"), std::ios::app).write("\0\2\0\1\x09\0", 6);
    EXPECT_EQ(cellsOf<std::uint8_t>(FileReadDescriptor(path)).at(0), 9);
}

TEST_F(BaiGridCodec, RefusesImpossibleSizes) {
    // In order: no tile width, a huge one, fewer tiles a row than three columns need, no cell
    // size, an edge that is no number, and a right edge left of the left one at 100.
    const Grid grids[] = {{.tileWidth = 0},
                          {.tileWidth = 1 << 30},
                          {.tilesPerRow = 1},
                          {.cellSize = 0},
                          {.right = std::numeric_limits<double>::quiet_NaN()},
                          {.right = 90}};
    // Opening must still succeed, as the result is used at once; it is the frame that is refused.
    // The message is the position in the array.
    for (const Grid& grid : grids) EXPECT_FALSE(codec().openRead(write(grid))->frame(0)) << &grid - grids;
}

TEST_F(BaiGridCodec, DamageDoesNoHarm) {
    std::vector<SampleFile> files = Grid().files();
    // The color file is added so that damage reaches its reader as well.
    files.push_back({"x.clr", bytesOfText("1 255 0 0\n2 0 255 0\n")});
    expectNoHarmFromDamage(files, CodecKind::BAIGrid, {.rounds = 300});
}

} // namespace
} // namespace Pictor
