/*
 * Tests the grid codec through the interfaces for reading images. Each case changes some part of a
 * small default grid, writes it out as text and opens it, then compares samples, properties or the
 * refusal with what is expected. The fixture holds the file and frame opened last, so a test can
 * go on asking the frame after open() returns.
 */
#include "Pictor/Codecs/Tests/GeoImages.h"

#include <cmath>

namespace Pictor {
namespace {

using testing::ElementsAre;
using Integers = std::vector<std::vector<std::int32_t>>;

// Unless a case changes the cells, they read as 1 2 3 and 4 -99 6, where -99 is the no-data value
// and the plus sign of +6 is accepted.
struct Grid {
    std::string size = "ncols 3\nnrows 2\n";
    std::string position = "xllcorner 100\nyllcorner 200\n";
    std::string rest = "cellsize 10\nNODATA_value -99\n";
    std::string cells = "1 2 3\n4 -99 +6\n";
    // These blanks lift even the smallest grid over the 1,024 bytes a header needs. They also keep
    // the last cell away from the end of the file, so cases about a cut file set them to 0.
    std::size_t padding = 1024;

    Bytes bytes() const { return bytesOfText(size + position + rest + cells + std::string(padding, ' ')); }
};

class AaiGridCodec : public CodecTest {
protected:
    ReadImageFileFrameInterface* open(const Grid& grid) {
        // The frame is released before the file it came from. The members are declared in the
        // order that gives the same at destruction.
        m_frame.reset();
        m_file = codecByKind(CodecKind::AAIGrid)->openRead(fileOf("grid.asc", grid.bytes()));
        // A refused grid shows as a null frame; the file object itself has to exist even then.
        m_frame = m_file->frame(0);
        return m_frame.get();
    }

    std::unique_ptr<ReadImageFileInterface> m_file;
    std::unique_ptr<ReadImageFileFrameInterface> m_frame;
};

TEST_F(AaiGridCodec, FindsTheCellsAndTheCornerBehindEveryFormOfHeader) {
    // All cases describe the same grid. In the last one 7 characters and 65,527 blanks make 65,534
    // bytes, so the 64 KB buffer ends after "-9" and the last 9 comes with the next refill.
    const std::pair<const char*, Grid> cases[] = {
        {"plain", {}},
        {"centre", {.position = "XLLCENTER 105\r\nYLLCENTER 205\r\n"}},
        {"indented", {.rest = " cellsize 10\n  nodata -99\n"}},
        {"unknown keyword", {.rest = "cellsize 10\nNODATA_value -99\nbyteorder LSBFIRST\n\n"}},
        {"rows are not lines", {.cells = " 1\t2\r\n3 4\n-99\n6"}},
        {"across the buffer's end", {.cells = "1 2 3 4" + std::string(64 * 1024 - 9, ' ') + "-99 6"}},
    };
    for (const auto& [name, grid] : cases) {
        SCOPED_TRACE(name);
        ASSERT_NE(open(grid), nullptr);
        EXPECT_EQ(m_frame->modelKind(), ModelKind::Gray32i);
        EXPECT_EQ(samplesOf<std::int32_t>(*m_frame->createRowIterator()), (Integers{{1, 2, 3}, {4, -99, 6}}));
        const FileReadDescriptor file(specifierOf(testPath("grid.asc")));
        // The corner is 100, 200 in the centre case too, since 105 and 205 lie half a cell of 10
        // further in.
        EXPECT_THAT(numbersOf(*placementOf(file)), ElementsAre(100, 200, 10, 10, 0));
    }
}

TEST_F(AaiGridCodec, OneRealCellMakesAllCellsReal) {
    for (const auto& [text, value] : {std::pair("3.5", 3.5f), {"1e3", 1000.f}, {"-inf", -INFINITY}}) {
        // The blanks put the real cell behind the first 64 KB that are searched, so the search has
        // to go on to a further block. The first row has no data, so the test for data must go on
        // to the second.
        ASSERT_NE(open({.cells = "-99 -99 -99\n12 5" + std::string(100000, ' ') + text}), nullptr);
        EXPECT_EQ(m_frame->modelKind(), ModelKind::Gray32f);
        EXPECT_THAT(samplesOf<float>(*m_frame->createRowIterator())[1], ElementsAre(12, 5, value));
    }
}

TEST_F(AaiGridCodec, StatesTheNoDataValueInTheTypeOfTheCells) {
    const auto noDataOf = [this](const Grid& grid) {
        // The cast throws if the property has another type. The deduced return type drops the
        // reference, so the caller gets a copy that does not depend on the frame.
        return dynamic_cast<FormatCodecVoidDataProperty&>(*open(grid)->property(PropertyId::VoidData));
    };
    std::int32_t integer = 0;
    float real = 0;
    EXPECT_TRUE(noDataOf({.rest = "cellsize 1\n"}).getInt32(integer));
    EXPECT_EQ(integer, -9999);
    EXPECT_TRUE(noDataOf({.rest = "cellsize 1\nnodata -3.4e38\n"}).getInt32(integer));
    EXPECT_EQ(integer, INT32_MIN);
    // Here "nan" is both the no-data text and the first cell. It begins with a letter and must
    // still be taken for the start of the cells, and its n makes the grid real.
    EXPECT_TRUE(noDataOf({.rest = "cellsize 1\nnodata nan\n", .cells = "nan 2 3\n4 5 6"}).getFloat(real));
    EXPECT_TRUE(std::isnan(real));
    EXPECT_THAT(samplesOf<float>(*m_frame->createRowIterator())[0], ElementsAre(testing::IsNan(), 2, 3));
}

TEST_F(AaiGridCodec, CellsThatCannotBeReadHaveNoData) {
    const std::string blanks(1024, ' ');
    // Each case fails at the fifth cell. The cut file has blanks inside instead of behind, so it
    // is long enough and still ends right after the 5. The overlong word has 498 characters, one
    // more than is allowed.
    const std::pair<const char*, Grid> cases[] = {
        {"too few", {.cells = "1 2 3 4"}},
        {"cut within a number", {.cells = "1 2 3 4" + blanks + "5", .padding = 0}},
        {"no number", {.cells = "1 2 3 4 ? 6"}},
        {"decimal comma", {.cells = "1 2 3 4 5,5 6"}},
        {"overlong", {.cells = "1 2 3 4 " + std::string(498, '0') + " 6"}},
    };
    for (const auto& [name, grid] : cases) {
        const auto rows = open(grid)->createRowIterator();
        // The 4 decoded before the failure is kept, and the cells from there on show the no-data
        // value.
        EXPECT_EQ(samplesOf<std::int32_t>(*rows), (Integers{{1, 2, 3}, {4, -99, -99}})) << name;
        EXPECT_TRUE(rows->isDamaged()) << name;
    }
}

TEST_F(AaiGridCodec, HasOneFrameAndReportsWhyAFileDoesNotOpen) {
    ASSERT_NE(open({}), nullptr);
    EXPECT_EQ(m_file->frame(1), nullptr);
    try {
        codecByKind(CodecKind::AAIGrid)->openRead(specifierOf(testPath("missing.asc")));
        // Reached only if the missing file is opened without an exception.
        ADD_FAILURE();
    } catch (PICTORException* exception) {
        const OwnedPictorException owned(exception);
        EXPECT_EQ(exception->message().utf8(), "File or path not found.");
    }
}

TEST_F(AaiGridCodec, RefusesWhatIsNoGrid) {
    // A row of 1,073,741,825 cells of 4 bytes takes 4,294,967,300 bytes, which would wrap to 4 in
    // 32 bits. The 7 in the last case lies behind the six cells of the grid and must not count as
    // data.
    const std::pair<const char*, Grid> cases[] = {
        {"shorter than a header", {.padding = 0}},
        {"row of 4 GB", {.size = "ncols 1073741825\nnrows 2\n"}},
        {"more cells than bytes", {.size = "ncols 400\nnrows 400\n"}},
        {"two positions", {.position = "xllcorner 1\nyllcorner 1\nxllcenter 1\nyllcenter 1\n"}},
        {"no position", {.position = "xllcorner 1\nyllcenter 1\n"}},
        {"no cells", {.cells = ""}},
        {"no data only", {.cells = "-99 -99 -99 -99 -99 -99 7"}},
    };
    for (const auto& [name, grid] : cases) EXPECT_EQ(open(grid), nullptr) << name;
}

TEST_F(AaiGridCodec, ACellSizeThatIsNoNumberPlacesNothing) {
    // The decimal comma makes "2,5" no number, so the cell size is NaN. The file itself still
    // opens, but it has no placement.
    EXPECT_FALSE(placementOf(FileReadDescriptor(fileOf("grid.asc", Grid{.rest = "cellsize 2,5\n"}.bytes()))));
}

TEST_F(AaiGridCodec, SurvivesDamage) {
    expectNoHarmFromDamage(Grid().bytes(), CodecKind::AAIGrid);
    // The point and the exponent make this grid real, so damage is tried on both ways of decoding
    // cells.
    expectNoHarmFromDamage(Grid{.cells = "1.5 2e1 3\n4 -99 6\n"}.bytes(), CodecKind::AAIGrid);
}

} // namespace
} // namespace Pictor
