/*
 * Tests both union-find structures: the forms in which the classes are listed, and positions
 * recovered from random differences. The second test also compares the two structures with each
 * other.
 */
#include "Bedrock/Numerics/Graphs/DisjointSets.h"

#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>
#include <random>

namespace {

using Sets = Arr<vmk::Set<int>>;

TEST(DisjointIntSets, ReportsItsClassesInThreeForms) {
    const ReportRecorder reports;
    DisjointIntSets sets(6);
    sets.makeUnion(0, 7);
    EXPECT_EQ(reports.warnings.size(), 1u);
    // The refused union does not count as the first one, so there are still no classes to report.
    EXPECT_EQ(sets.getAllSets(DisjointIntSets::AllClasses), Sets());
    sets.makeUnion(3, 4);
    // The union of 3 and 4 made 4 the king with rank 1, so it beats 0 although 0 is the second
    // argument. Its class therefore appears at index 4 below.
    sets.makeUnion(4, 0); // the higher rank keeps its king
    sets.makeUnion(2, 2);
    EXPECT_EQ(sets.getAllSets(DisjointIntSets::AllClasses), Sets({{1}, {2}, {0, 3, 4}, {5}}));
    EXPECT_EQ(sets.getAllSets(DisjointIntSets::UnitedClasses), Sets({{2}, {0, 3, 4}}));
    EXPECT_EQ(sets.getAllSets(DisjointIntSets::IndexedByKing), Sets({{}, {1}, {2}, {}, {0, 3, 4}, {5}}));
}

TEST(EquivalenceRelationTracker, RecoversPositionsFromRandomDifferences) {
    constexpr int count = 200;
    const auto position = [](int node) { return double(node * node); };
    EquivalenceRelationTracker tracker(count);
    DisjointIntSets classes(count);
    std::mt19937 random(1);
    for (int fact = 0; fact < count; ++fact) {
        const int a = int(random() % count), b = int(random() % count);
        tracker.unionNodes(a, b, position(a) - position(b));
        classes.makeUnion(a, b);
    }
    for (int node = 0; node < count; ++node) {
        // Positions are whole numbers up to 199 * 199 = 39601, so sums of differences are exact
        // and can be compared without a tolerance.
        EXPECT_EQ(tracker.getOffset(node), position(node) - position(tracker.findRoot(node)));
        // The roots agree because both structures apply the same rule of ranks and ties to the
        // same sequence of unions.
        EXPECT_EQ(tracker.findRoot(node), classes.findKing(node));
    }
}

} // namespace
