/*
 * Tests the pixel grid and the analyzer that splits labelled pixels into domains with boundary
 * loops. Small text pictures serve as the labeler, and the loops, pixel counts and error codes
 * that come back are compared with values worked out by hand. Random pictures are checked against
 * an independent flood fill instead. Several tests also record warnings, to demand either silence
 * or an exact count.
 */
#include "Bedrock/Numerics/Pixels/PixelatedDomainAnalyzer.h"
#include "Bedrock/Numerics/Pixels/PlanarPixelGrid.h"

#include "Testing/ReportRecorder.h"

#include <climits>
#include <gtest/gtest.h>
#include <map>
#include <random>

namespace {

// Rows from the bottom up. A dot is unset, '!' fails, and any other character is its own label.
struct Picture : PixelLabeler {
    explicit Picture(std::vector<std::string> rows) : rows(std::move(rows)) {}
    // The row comes first in the lookup: pixel (2, 0) is the third character of the first string.
    // A dot leaves `label` as the caller set it.
    Err computePixelLabel(const int pixel[2], int& label) const override {
        const char mark = rows[pixel[1]][pixel[0]];
        if (mark != '.') label = mark == 'M' ? INT_MAX : mark;
        return mark == '!' ? Err::Degenerate : Err::Success;
    }
    IntVec2d size() const { return {int(rows[0].size()), int(rows.size())}; }
    PixelLabelToDomainsMap domains(bool merge = false) const {
        PixelLabelToDomainsMap result;
        EXPECT_EQ(PixelatedDomainAnalyzer(size(), *this, merge).analyze(result), Err::Success);
        return result;
    }
    // Erases the region that holds (i, j), and returns its size.
    int flood(int i, int j, char mark, bool merge) {
        if (!pixelCoordsAreValid(size(), IntVec2d(i, j)) || rows[j][i] != mark) return 0;
        // Erasing before the recursion is what ends it: the call with a = b = 0, and any that
        // returns here later, finds a dot and counts 0.
        rows[j][i] = '.';
        int count = 1;
        // With `merge`, pixels that touch at a corner are connected too; otherwise only those that
        // share a side.
        for (int b = -1; b <= 1; ++b)
            for (int a = -1; a <= 1; ++a)
                if (merge || a == 0 || b == 0) count += flood(i + a, j + b, mark, merge);
        return count;
    }

    std::vector<std::string> rows;
};

// Writes (2, 1) as "21", which is unambiguous only while coordinates have one digit.
std::string verticesOf(const PixelatedLoop& loop) {
    std::string text;
    for (const auto& vertex : loop.getPixelCoordsOfVertices())
        text += std::to_string(vertex[0]) + std::to_string(vertex[1]) + " ";
    return text;
}

using Pair = std::pair<double, double>;
Pair pairOf(const UV& point) { return {point.u(), point.v()}; }

TEST(PlanarPixelGrid, MapsPixelsToPositionsAndIndices) {
    const ReportRecorder reports;
    const double domain[2][2] = {{1, 1}, {7, 3}};
    const IntVec2d size(3, 2);
    const PlanarPixelGrid grid(size, domain);
    // Pixels measure 2 x 1 here, so this centre is (1 + 2.5 * 2, 1 + 1.5 * 1).
    EXPECT_EQ(pairOf(grid.getCenterOfPixelUV(IntVec2d(2, 1))), Pair(6, 2.5));
    EXPECT_EQ(pairOf(grid.getGridVertexUV(size)), Pair(7, 3));
    Arr<UV> corners;
    ASSERT_EQ(grid.getCornerOfPixelUVs(IntVec2d(0, 0), corners), Err::Success);
    EXPECT_EQ(pairOf(corners[2]), Pair(1, 2));
    Err err = Err::Success;
    // (3, 2) is a grid vertex but not a pixel. Passing `err` keeps this failure out of the
    // warnings, which must still be empty below.
    grid.getCenterOfPixelUV(size, &err);
    EXPECT_EQ(err, Err::InvalidInput);

    IntVec2d pixel;
    getPixelCoordsFromFlattenedPixelArrayIndex(size, 5, pixel);
    EXPECT_EQ(pixel, IntVec2d(2, 1));
    EXPECT_EQ(getFlattenedPixelArrayIndex(size, pixel), 5);
    EXPECT_TRUE(reports.warnings.empty());
    // The index would be 69999 * 70000 = 4899930000, beyond INT_MAX.
    EXPECT_EQ(getFlattenedPixelArrayIndex(IntVec2d(70000, 70000), IntVec2d(0, 69999)), 0);
    EXPECT_EQ(reports.warnings.size(), 1u);
    EXPECT_FALSE(PlanarPixelGrid(size, nullptr).isValid());
}

TEST(PixelatedDomainAnalyzer, TracesOutlinesAndHoles) {
    PixelatedDomain ring = Picture({"MMM", "M.M", "MMM"}).domains()[INT_MAX][0];
    // The loop of the hole, pixel (1, 1), runs clockwise. It adds 4 edges to the outline's 12.
    EXPECT_EQ(verticesOf(ring.getBoundaryLoops()[1]), "21 11 12 22 ");
    EXPECT_EQ(ring.getNumEdgesInBoundary(), 16);
    ASSERT_EQ(ring.removeInnerLoop(1), Err::Success);
    EXPECT_EQ(ring.getNumContainedPixels(), 9);

    // The two pixels touch only at vertex (1, 1), so the merged loop passes it twice.
    EXPECT_EQ(verticesOf(Picture({"a.", ".a"}).domains(/*merge=*/true)['a'][0].getBoundaryLoops()[0]),
              "00 10 11 21 22 12 11 01 ");

    const Arr<PixelatedDomain> nested =
        Picture({"aaaaaaa", "a.....a", "a.aaa.a", "a.a.a.a", "a.aaa.a", "a.....a", "aaaaaaa"}).domains()['a'];
    ASSERT_EQ(nested.size(), 2);
    EXPECT_EQ(nested[0].getNumContainedPixels(), 24);
    EXPECT_EQ(nested[1].getNumContainedPixels(), 8);
}

TEST(PixelatedDomainAnalyzer, AgreesWithAFloodFill) {
    const ReportRecorder reports;
    PixelatedDomainAnalyzer::s_bValidatePixelLabelToDomainsMap = true;
    std::mt19937 random(1);
    for (int trial = 0; trial < 600; ++trial) {
        // Ten trials in a row combine both merge modes with each of the five mixes of marks.
        const bool merge = trial % 2 != 0;
        Picture picture(std::vector<std::string>(1 + random() % 20, std::string(1 + random() % 20, '.')));
        for (std::string& row : picture.rows)
            for (char& mark : row) mark = ".abaaaaa"[random() % (3 + trial % 5)];

        // `found` must be complete before the flood fill erases the picture. Sizes are compared as
        // lists, so they also have to come in the order in which a scan by rows from the bottom
        // meets the regions.
        std::map<int, std::vector<int>> found, expected;
        for (const auto& [label, domains] : picture.domains(merge))
            for (const PixelatedDomain& domain : domains)
                found[label].push_back(domain.getNumContainedPixels());
        for (int j = 0; j < picture.size()[1]; ++j)
            for (int i = 0; i < picture.size()[0]; ++i)
                if (const char mark = picture.rows[j][i]; mark != '.')
                    expected[mark].push_back(picture.flood(i, j, mark, merge));
        ASSERT_EQ(found, expected) << trial;
    }
    EXPECT_TRUE(reports.warnings.empty());
}

TEST(PixelatedDomainAnalyzer, AFailureLeavesNothing) {
    const ReportRecorder reports;
    const Picture sound({"a."}), failing({"a!"});
    PixelLabelToDomainsMap result;
    PixelatedDomainAnalyzer analyzer(sound.size(), sound, /*mergeTouchingLoops=*/false);
    ASSERT_EQ(analyzer.analyze(result), Err::Success);
    EXPECT_EQ(analyzer.analyze(result), Err::Failure) << "one initialization serves one analysis";

    analyzer.initialize(failing.size(), failing, /*mergeTouchingLoops=*/false);
    EXPECT_EQ(analyzer.analyze(result), Err::Failure);
    EXPECT_TRUE(result.empty());
    EXPECT_FALSE(analyzer.isValid());
    // 65536 * 65536 is 2^32, more pixels than an int can count.
    EXPECT_EQ(analyzer.initialize(IntVec2d(65536, 65536), sound, /*mergeTouchingLoops=*/false),
              Err::InvalidInput);
}

TEST(PixelatedLoopTraverser, FindsStraightRunsInBothDirections) {
    const PixelatedLoop loop = Picture({"aa"}).domains()['a'][0].getBoundaryLoops()[0];
    // Vertices 0 to 2 run along the bottom and 3 to 5 back along the top. So 1 to 2 is straight
    // but starts inside a run, 5 to 0 wraps around the list, and 0 to 2 in reverse goes the long
    // way over 5, 4 and 3.
    const struct {
        int start, end;
        bool reverse, collinear, maximal;
    } chains[] = {{0, 2, false, true, true}, {1, 2, false, true, false}, {0, 3, false, false, false},
                  {5, 0, false, true, true}, {2, 0, true, true, true},   {0, 2, true, false, false}};
    for (const auto& chain : chains) {
        bool maximal = false;
        EXPECT_EQ(loop.isEdgeChainCollinear(chain.start, chain.end, chain.reverse, &maximal),
                  chain.collinear);
        EXPECT_EQ(maximal, chain.maximal) << chain.start << " to " << chain.end;
    }

    PixelatedLoopTraverser backwards(loop, /*reverse=*/true);
    EXPECT_EQ(backwards.getNumEdgesToVertex(1), 5);
    // Index -1 wraps to vertex 5 at (0, 1). In reverse, its straight run ends at vertex 3.
    backwards.setVertIdx(-1).moveToEndOfCollinearChain();
    EXPECT_EQ(backwards.getVertCoords(), IntVec2d(2, 1));
}

} // namespace
