/*
 * Checks FormulaDependencyGraph against a slow, plain model and on a small graph made by hand. The
 * first test draws random parents and compares the calculation order with one found by scanning
 * the ids again and again. The second keeps changing a single graph, so its later expectations
 * rest on the nodes added before.
 */
#include "Bedrock/Numerics/Graphs/FormulaDependencyGraph.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>

namespace {

using Ids = vmk::Set<ElementId>;

TEST(FormulaDependencyGraph, TheCalculationOrderIsThatOfRepeatedPasses) {
    constexpr int count = 12;
    std::mt19937 random(1);
    for (int trial = 0; trial < 1000; ++trial) {
        FormulaDependencyGraph graph;
        Ids parents[count];
        // A parent may be the node itself or an id that is added later, so loops and forward
        // references both occur.
        for (int id = 0; id < count; ++id) {
            while (random() % 5 < 2) parents[id].insert(ElementId(int(random() % count)));
            graph.addNode(ElementId(id), parents[id], /*canBackSolve=*/true);
        }
        Arr<ElementId> expected, order;
        const auto isListed = [&](ElementId id) { return std::ranges::count(expected, id) != 0; };
        // A pass that lists nothing ends all progress, so 12 passes suffice for 12 ids. If 0
        // depends only on 1, and 1 on nothing, the first pass lists 1 and the second 0.
        for (int pass = 0; pass < count; ++pass)
            for (int id = 0; id < count; ++id)
                if (!isListed(ElementId(id)) && std::all_of(parents[id].begin(), parents[id].end(), isListed))
                    expected.push_back(ElementId(id));
        ASSERT_EQ(graph.getCalculationOrder(&order), expected.size() == count);
        // Compared after a loop too: the order then holds just the nodes that neither stand in a
        // loop nor depend on one.
        ASSERT_EQ(order, expected) << trial;
    }
}

TEST(FormulaDependencyGraph, FollowsChainsAndEndsInLoops) {
    const ElementId a(1), b(2), c(3), apart(9);
    FormulaDependencyGraph graph;
    graph.addNode(c, {b}, /*canBackSolve=*/true);
    graph.addNode(b, {a}, /*canBackSolve=*/true);
    graph.addNode(apart, {}, /*canBackSolve=*/true);
    Arr<ElementId> order;
    EXPECT_FALSE(graph.getBackSolveOrder(a, &order));
    EXPECT_TRUE(graph.getBackSolveOrder(c, &order));
    EXPECT_EQ(order, Arr<ElementId>({b, a}));

    Ids related = {b};
    graph.getAllRelatedNodes(related, &related);
    EXPECT_EQ(related, Ids({a, b, c}));

    graph.addNode(b, {}, /*canBackSolve=*/false);
    EXPECT_FALSE(graph.getBackSolveOrder(c, &order));
    graph.addNode(b, {}, /*canBackSolve=*/true);
    // The loop of a and b exists only if b still has the parent a from its first addNode, which
    // the calls with an empty set do not name.
    graph.addNode(a, {b}, /*canBackSolve=*/true);
    EXPECT_FALSE(graph.getBackSolveOrder(c, &order)) << "a loop that does not hold the start";
}

} // namespace
