// Model files depend on these names and bytes.
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Graph/Tests/ArchiveTesting.h"
#include "Bedrock/Geometry/Bounds/BoundedSpace.h"
#include "Bedrock/Geometry/Bounds/Envelope.h"
#include "Bedrock/Geometry/Bounds/Outline.h"
#include "Bedrock/Geometry/Bounds/Outline2d.h"
#include "Bedrock/Geometry/Bounds/SimplePlane.h"
#include "Bedrock/Geometry/Intervals/Interval.h"
#include "Bedrock/Geometry/Transforms/Quaternion.h"
#include "Bedrock/Geometry/Transforms/Trf4.h"
#include "Bedrock/Geometry/Transforms/TrfIsometric.h"
#include "Bedrock/Geometry/Views/ViewLayout.h"
#include "Bedrock/Numerics/Matrices/Tests/Matrices.h"
#include "Testing/ReportRecorder.h"

using namespace spelled;

namespace {

// Holds one member of each geometry class under test, so that a single stored object covers all
// their forms.
struct Drawing : AObject {
    BEDROCK_PERSISTENT(Drawing, AObject)
    ViewLayout layout;
    UV uv;
    XYZ xyz;
    Trf trf;
    Trf4 trf4;
    TrfIsometric isometric;
    Quaternion quaternion;
    Envelope envelope;
    Outline outline;
    Outline2d outline2d;
    SimplePlane plane;
    Interval interval;
    BoundedSpace space{/*on=*/true};
};

// The values are expected in the stream in the order of these entries. Moving one changes the
// bytes that the first test spells out.
BEDROCK_DEFINE_PERSISTENT(Drawing) {
    DD_ENTRY(layout);
    DD_ENTRY(uv);
    DD_ENTRY(xyz);
    DD_ENTRY(trf);
    DD_ENTRY(trf4);
    DD_ENTRY(isometric);
    DD_ENTRY(quaternion);
    DD_ENTRY(envelope);
    DD_ENTRY(outline);
    DD_ENTRY(outline2d);
    DD_ENTRY(plane);
    DD_ENTRY(interval);
    DD_ENTRY(space);
    dd.allowMultipleBlobs();
}

struct Analysis : AObject {
    BEDROCK_PERSISTENT(Analysis, AObject)
    Matrix matrix;
};

BEDROCK_DEFINE_PERSISTENT(Analysis) { DD_ENTRY(matrix); }

// Writes the numbers back to back with no count in front. Where the form has a count, the caller
// puts a u32 before it.
std::string doubles(std::initializer_list<double> values) {
    std::string bytes;
    for (const double value : values) bytes += f64(value);
    return bytes;
}

// Uses different numbers within nearly every member, so that swapped fields or a transposed matrix
// show up in the bytes.
TEST(StoredForms, EveryClassStoresItsNumbersInOrderAndLoadsThemAgain) {
    Drawing drawing;
    // Stored as the region count, then the minimum, maximum and offset of the region, then the
    // axis.
    drawing.layout.getRegions() = {{0.25, 0.5, 3}};
    drawing.layout.setDim(1);
    drawing.uv = {1, 2};
    drawing.xyz = {3, 4, 5};
    // The first three vectors are the images of the axes and are stored as columns: (1, 4, 7)
    // becomes the first number of each row, giving 1 to 9 in order. The origin follows. Trf4
    // instead puts one origin coordinate at the end of each row and adds 0, 0, 0, 1.
    drawing.trf = {XYZ(1, 4, 7), XYZ(2, 5, 8), XYZ(3, 6, 9), XYZ(10, 11, 12)};
    drawing.trf4.assign(drawing.trf);
    // Reverses X alone, so this is a mirroring and not a rotation. Its form is the origin, two
    // zero axis angles and a rotation angle of about minus two pi.
    drawing.isometric.assignFromTrf({-XYZ::basisX(), XYZ::basisY(), XYZ::basisZ(), drawing.xyz});
    drawing.quaternion = {1, 2, 3, 4};
    drawing.envelope.set(UV(1, 2), UV(3, 4));
    drawing.outline = {{1, 2, 3}, {5, 8, 11}};
    // Drops the z coordinates: (1, 2, 3) and (5, 8, 11) leave 1, 2, 5, 8.
    drawing.outline2d = Outline2d(drawing.outline);
    drawing.plane = {{1, 2, 3}, {4, 5, 6}};
    drawing.interval = {7, 8};
    // The box is stored as its center and half sizes: (1 + 5) / 2 = 3 and (5 - 1) / 2 = 2 for x,
    // with the upper offset before the lower, 2 and -2. The three unit axes stand between the
    // center and the offsets.
    drawing.space = BoundedSpace(drawing.outline);
    // Clears the second of the six bound flags, since upper comes before lower within an axis. The
    // seventh byte says that the space is on.
    drawing.space.setBoundActive(0, BoundedSpace::Lower, /*on=*/false);

    const std::string values = u32(1) + doubles({0.25, 0.5, 3}) + u32(1) +                    // layout
                               doubles({1, 2}) + doubles({3, 4, 5}) +                         // uv, xyz
                               doubles({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}) +             // trf
                               doubles({1, 2, 3, 10, 4, 5, 6, 11, 7, 8, 9, 12, 0, 0, 0, 1}) + // trf4
                               doubles({3, 4, 5, 0, 0, -6.28318530717958}) +                  // isometric
                               doubles({1, 2, 3, 4}) + doubles({1, 2, 3, 4}) +        // quaternion, envelope
                               doubles({1, 2, 3, 5, 8, 11}) + doubles({1, 2, 5, 8}) + // outlines
                               doubles({1, 2, 3, 4, 5, 6}) + doubles({7, 8}) +        // plane, interval
                               doubles({3, 5, 7, 1, 0, 0, 0, 1, 0, 0, 0, 1, 2, -2, 3, -3, 4, -4}) + // space
                               std::string{1, 0, 1, 1, 1, 1, 1};
    const std::string bytes = stored(drawing);
    // Only the end is compared, because the class definitions come before the values.
    EXPECT_THAT(bytes, testing::EndsWith(values));
    // Storing the loaded copy must give the same bytes, which also covers the definitions in front
    // of the values.
    EXPECT_EQ(stored(*storedAndLoaded(drawing)), bytes);

    // Looks for the field names in the order of their definitions. Each search starts after the
    // last hit, so a name listed twice, such as m_minmax, must occur twice. The assertion has to
    // stop at a missing name: npos + 1 wraps to 0 and would restart the search at the beginning.
    std::size_t position = 0;
    for (const char* name : {"m_arrViewRegions",
                             "m_dMin",
                             "m_dMax",
                             "m_dOffset",
                             "m_iDim",
                             "m_uv",
                             "m_xyz",
                             "m_3x3",
                             "m_or",
                             "m_4x4",
                             "m_origin",
                             "m_axisTheta",
                             "m_axisPhi",
                             "m_rotAngle",
                             "m_q",
                             "m_corners",
                             "m_minmax",
                             "m_minmax",
                             "m_origin",
                             "m_norm",
                             "m_values",
                             "m_orig",
                             "m_basis",
                             "m_boundOffset",
                             "m_boundActive",
                             "m_isOn"}) {
        position = bytes.find(narrow(name), position + 1);
        ASSERT_NE(position, std::string::npos) << name;
    }
}

// The handwritten definition declares only the axis field, so the single u32 is all the data. An
// axis of 2 loads, while 7 is refused as corrupt.
TEST(StoredForms, ALayoutWithAnImpossibleAxisIsRefused) {
    const ReportRecorder reports;
    const std::string layout = define({.name = "ViewLayout", .tag = 13, .fields = {field("m_iDim", Int)}});
    const std::string drawing = define({.name = "Drawing", .fields = {field("layout", Object) + layout}});
    EXPECT_EQ(TestReader(drawing + u32(2)).load<Drawing>()->layout.getDim(), 2);
    EXPECT_EQ(TestReader(drawing + u32(7)).loadFailure(), Archive::CorruptData);
}

// The class definitions of an Analysis whose matrix has this schema.
std::string analysisClass(int schema) {
    // This field definition serves twice: for the flat array of the matrix and for the values of
    // one row.
    const std::string values = field("m_arr", Double | Collection);
    const std::string row = define({.name = "MatrixRow", .tag = 14, .schema = 1, .fields = {values}});
    std::vector<std::string> fields = {field("m_ncols", Int), values,
                                       field("m_rows", Object | Collection) + row};
    if (schema == 3) {
        // The flag goes in first, while the column count is still at the front. The result is
        // m_nRows, m_ncols, m_bUseSingleArray, m_arr, m_rows, the order in which current() and its
        // callers write the values.
        fields.insert(fields.begin() + 1, field("m_bUseSingleArray", Bool));
        fields.insert(fields.begin(), field("m_nRows", Int));
    }
    return define({.name = "Analysis",
                   .fields = {field("matrix", Object) +
                              define({.name = "Matrix", .tag = 13, .schema = schema, .fields = fields})}});
}

// An empty collection is just its count. Every matrix below ends with two collections, the flat
// values and then the rows, so the unused one still has to be written.
const std::string none = u32(0);
// The matrix {{1, 2}, {3, 4}} row by row, behind one count.
const std::string fourValues = u32(4) + doubles({1, 2, 3, 4});
// The same matrix as a collection of two rows, each with its own count of 2.
const std::string twoRows = u32(2) + u32(2) + doubles({1, 2}) + u32(2) + doubles({3, 4});

std::string current(int rows, int columns, bool isSingleArray) {
    return analysisClass(3) + u32(rows) + u32(columns) + u8(isSingleArray);
}
// Schema 2 stores no row count, so it has to come from the data: four values in two columns make
// two rows.
std::string old(int columns) { return analysisClass(2) + u32(columns); }

// All four streams describe the same 2 by 2 matrix. Each is also stored again after loading, so
// data in an old form must survive being saved in the present one.
TEST(StoredForms, MatricesLoadFromBothFormsAndSchemas) {
    for (const std::string& bytes : {current(2, 2, /*isSingleArray=*/true) + fourValues + none,
                                     current(2, 2, /*isSingleArray=*/false) + none + twoRows,
                                     old(2) + fourValues + none, old(2) + none + twoRows}) {
        const Owner<Analysis> loaded = TestReader(bytes).load<Analysis>();
        EXPECT_TRUE(loaded->matrix.almostEqual(matrixOf({{1, 2}, {3, 4}})));
        EXPECT_TRUE(storedAndLoaded(*loaded)->matrix.almostEqual(loaded->matrix));
    }
}

// These streams hold values that their sizes don't account for, such as both forms at once or rows
// with zero columns. They load with the sizes given here, and the sizes are checked only after a
// second round trip, so the leftover values must not make the saved matrix unreadable.
TEST(StoredForms, OldMatricesWithUnreachableValuesCanBeSavedAndLoadedAgain) {
    // The sizes default to 0, so a case names only those that differ.
    const struct {
        std::string bytes;
        int rows = 0;
        int columns = 0;
    } cases[] = {
        {.bytes = old(2) + fourValues + twoRows, .columns = 2},
        {.bytes = old(0) + fourValues + none},
        {.bytes = old(0) + none + twoRows, .rows = 2},
        {.bytes = current(0, 2, /*isSingleArray=*/true) + fourValues + twoRows, .columns = 2},
    };
    const ReportRecorder reports;
    for (const auto& c : cases) {
        const Owner<Analysis> loaded = storedAndLoaded(*TestReader(c.bytes).load<Analysis>());
        EXPECT_EQ(loaded->matrix.numRows(), c.rows);
        EXPECT_EQ(loaded->matrix.numCols(), c.columns);
    }
}

// Each size check has a case that a simpler one would miss. 65536 * 65536 is 2^32, which is 0 in
// 32 bits and would match the empty array; -2 * -2 is 4 and would match the four values. Without a
// row count, four values can't fill rows of three or five columns, and rows of two values
// contradict a column count of 3.
TEST(StoredForms, MatricesWithContradictorySizesAreRefused) {
    const struct {
        const char* name;
        std::string bytes;
    } cases[] = {
        {"rows without values", current(1000, 2, /*isSingleArray=*/true) + none + none},
        {"a product that wraps", current(65536, 65536, /*isSingleArray=*/true) + none + none},
        {"negative sizes", current(-2, -2, /*isSingleArray=*/true) + fourValues + none},
        {"the other form", current(2, 2, /*isSingleArray=*/true) + none + twoRows},
        {"short rows", current(2, 3, /*isSingleArray=*/false) + none + twoRows},
        {"old, with a remainder", old(3) + fourValues + none},
        {"old, less than a row", old(5) + fourValues + none},
        {"old, negative", old(-2) + fourValues + none},
        {"old, short rows", old(3) + none + twoRows},
    };
    const ReportRecorder reports;
    for (const auto& c : cases) EXPECT_EQ(TestReader(c.bytes).loadFailure(), Archive::CorruptData) << c.name;
}

} // namespace
