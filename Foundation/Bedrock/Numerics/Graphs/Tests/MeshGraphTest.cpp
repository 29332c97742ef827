/*
 * Builds two triangles on the edge between 1 and 2 and removes them in turn, to check that the
 * edge lasts as long as one of them uses it.
 */
#include "Bedrock/Numerics/Graphs/MeshGraph.h"

#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

namespace {

TEST(MeshGraph, ANeighbourKeepsTheEdgeThatARemovedTriangleShared) {
    using Accessor = MeshGraphFaceAccessor;
    const ReportRecorder reports;
    MeshGraph graph;
    MeshGraphUtil::addFace(graph, 1, 2, 3, 7);
    MeshGraphUtil::addFace(graph, 2, 1, 4, 8);
    EXPECT_FALSE(Accessor::isBoundary(graph[2].find(1)));

    MeshGraphUtil::removeEdgeFace(graph, 1, 2, 3);
    ASSERT_TRUE(graph[1].contains(2));
    bool slot = false;
    EXPECT_FALSE(Accessor::isFaceIdOnEdge(graph[1].find(2), 7, &slot));
    // This call must come right before getThirdVertex, which reads the `slot` that it sets for
    // face 8.
    EXPECT_TRUE(Accessor::isFaceIdOnEdge(graph[1].find(2), 8, &slot));
    EXPECT_EQ(Accessor::getThirdVertex(graph[1].find(2), slot), 4);

    MeshGraphUtil::removeEdgeFace(graph, 2, 1, 4);
    EXPECT_FALSE(graph[1].contains(2) || graph[2].contains(1));
    EXPECT_TRUE(reports.warnings.empty());
    // None of the three edges of this triangle is in the graph, and three warnings are expected.
    MeshGraphUtil::removeEdgeFace(graph, 1, 2, 5);
    EXPECT_EQ(reports.warnings.size(), 3u);
}

} // namespace
