/*
 * Checks how much memory an object graph is said to use, as one total, as a profile broken down by
 * path and by class, and as printed lines. A fixture builds a small graph and works out its
 * payload by hand with sizeof, and the totals are compared with that figure. The profile must
 * agree with the plain total once its overheads for allocation and structure are added.
 */
#include "WalkModel.h"

#include "Bedrock/Archive/Walks/ObjectMemoryUsage.h"
#include "Bedrock/Archive/Walks/ObjectMemoryUsageProfile.h"
#include "Bedrock/Core/Containers/ContainerMemoryStats.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Testing/CommentRecorder.h"

#include <map>

#include <gtest/gtest.h>

namespace {

using AllStats = ObjectMemoryUsageProfile::AllStats;

// The direct count and inclusive bytes of each node that has any, by path.
void list(const ObjectMemoryUsageProfile& profile, void* node, const AString& path,
          std::map<AString, std::pair<UInt64, UInt64>>& figures) {
    for (unsigned i = 0; i < profile.numChildren(node); ++i) {
        void* child = nullptr;
        AllStats direct;
        AString name;
        profile.getChild(node, i, &child, &direct, nullptr, &name);
        // Leaves out nodes without payload but still descends into them, so the map shows only
        // paths that hold something.
        if (direct.payload.inclusive)
            figures[path + "/" + name] = {direct.payload.count, direct.payload.inclusive};
        list(profile, child, path + "/" + name, figures);
    }
}

struct MemoryUsage : testing::Test {
    MemoryUsage() {
        root.m_name = "seven";
        addChild(root).m_leaf = new Leaf;
        addChild(root).m_boxes = {Box(), Box(), Box()};
    }
    // Payload only: the root and its two children, one Leaf, three boxes, the two owner pointers
    // in m_children and the five characters of "seven", without a terminator.
    static constexpr UInt64 s_bytes =
        3 * sizeof(Node) + sizeof(Leaf) + 3 * sizeof(Box) + 2 * sizeof(void*) + 5 * sizeof(TCHAR);
    Node root;
};

TEST_F(MemoryUsage, CountsObjectsAndElements) {
    // Starts at 1 to show that the call adds to the figure and does not overwrite it.
    ObjectMemoryUsage usage = {.bytes = 1};
    accumulateObjectMemoryUsage(&root, classOf<Node>(), &usage);
    EXPECT_EQ(usage.bytes, 1 + s_bytes);
    EXPECT_EQ(getObjectMemoryUsage(nullptr, classOf<Node>()), 0u);

    Twig twig;
    twig.m_rows = {Arr<int>{1, 2, 3}};
    // How many spare slots the inner array keeps is its own affair, so the test asks the array and
    // does not assume a number.
    ContainerMemoryStats row;
    ArrImpl::getMemoryStats(twig.m_rows[0].data(), &row);
    constexpr UInt64 allocation = 16;
    EXPECT_EQ(getObjectMemoryUsage(&twig, classOf<Twig>()),
              sizeof(Twig) + 2 * allocation + (3 + row.spareSlots) * sizeof(int) + row.furtherHeapBytes);
}

TEST_F(MemoryUsage, BreaksTheFiguresDownByPathAndByClass) {
    ObjectMemoryUsageProfile profile(&root, classOf<Node>());
    void* node = nullptr;
    AllStats direct, container;
    AString name;
    profile.getRoot(&node, &direct, &container, &name);
    EXPECT_EQ(direct.payload.inclusive, s_bytes);
    EXPECT_EQ(container.payload.inclusive, s_bytes);
    // The plain total includes the overheads, which the profile lists apart from the payload.
    EXPECT_EQ(getObjectMemoryUsage(&root, classOf<Node>()),
              s_bytes + container.allocationOverhead.inclusive + container.structureOverhead.inclusive);

    std::map<AString, std::pair<UInt64, UInt64>> figures;
    list(profile, node, name, figures);
    // What hangs below m_children: the two child nodes with the Leaf and the boxes that they own,
    // but not the pointers to them.
    constexpr UInt64 children = 2 * sizeof(Node) + sizeof(Leaf) + 3 * sizeof(Box);
    // A field node and the class node below it split the figures. On a 64-bit build m_children has
    // 16 bytes for two pointers on top of its objects, and its class node has the objects alone.
    // m_leaf counts 0 because the object is counted under class Leaf.
    EXPECT_EQ(figures, (decltype(figures){
                           {"Node/m_name", {5, 10}},
                           {"Node/m_children", {2, 16 + children}},
                           {"Node/m_children/class Node", {2, children}},
                           {"Node/m_children/class Node/m_leaf", {0, sizeof(Leaf)}},
                           {"Node/m_children/class Node/m_leaf/class Leaf", {1, sizeof(Leaf)}},
                           {"Node/m_children/class Node/m_boxes", {0, 3 * sizeof(Box)}},
                           {"Node/m_children/class Node/m_boxes/class Box", {3, 3 * sizeof(Box)}},
                       }));

    std::map<const ARuntimeClass*, UInt64> counts;
    const ARuntimeClass* cls = nullptr;
    // The class serves as the cursor: null asks for the first one and comes back at the end, so
    // the call has to come before the test.
    do {
        profile.getClassReport(&cls, &direct, &container);
        if (direct.payload.count) counts[cls] = direct.payload.count;
    } while (cls);
    EXPECT_EQ(counts, (decltype(counts){{classOf<Node>(), 3}, {classOf<Leaf>(), 1}, {classOf<Box>(), 3}}));
}

TEST_F(MemoryUsage, PrintsALineForEachObjectAndCollection) {
    BigLeaf leaf;
    leaf.m_ids = {ElementId(1), ElementId(2)};
    const CommentRecorder journal;
    ADumpContext dc(nullptr, ADumpContext::Journal);
    dc.print("\n");
    // Passed as a Leaf but printed as the BigLeaf that it is, with its ids on a line of their own.
    printDetailedObjectMemoryUsage(dc, &leaf, classOf<Leaf>());
    AString text;
    // The output may arrive in several comments, so they are joined before the comparison.
    for (const AString& comment : journal.comments) text += comment;
    EXPECT_EQ(text, "\n   ->_ (BigLeaf) is 24\n      ->m_ids is 8\n");
}

} // namespace
