/*
 * Checks the containers against the standard set and the rules of a red-black tree. The helpers
 * read the raw tree through _treePointer: isSound looks at the root, hands the links to
 * blackHeight and compares the walked length with the stored size. Neither looks at the order of
 * keys, so tests compare the elements as well. Further tests pin down when a tree exists, filling
 * in place before fixOrdering, the size limit and the reported memory.
 */
#include "Bedrock/Core/Containers/VMKxtree.h"

#include "Bedrock/Core/Containers/ContainerMemoryStats.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Text/AString.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

#include <random>
#include <stdexcept>

using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

// The number of black nodes on every way down, or -1 when a rule of the tree is broken.
int blackHeight(const vmk::TreeNode* node) {
    if (node->isNil) return 0;
    if (node->isRed && (node->left->isRed || node->right->isRed)) return -1;
    for (const vmk::TreeNode* child : {node->left, node->right})
        if (!child->isNil && child->parent != node) return -1;
    const int left = blackHeight(node->left);
    // A broken right side gives -1, which differs from a sound left height, so one comparison
    // covers it. A black node over two red leaves has height 1.
    return left < 0 || left != blackHeight(node->right) ? -1 : left + !node->isRed;
}

template <class Container> bool isSound(Container& container) {
    vmk::TreeRecord* const tree = container._treePointer();
    return !tree || (!tree->head->parent->isRed && blackHeight(tree->head->parent) >= 0 &&
                     std::distance(container.begin(), container.end()) == container.size());
}

TEST(Set, BehavesAsTheStandardOneAndStaysBalanced) {
    std::mt19937 random(1);
    vmk::Set<int> set;
    std::set<int> expected;
    for (int round = 0; round < 20000; ++round) {
        const int key = int(random() % 500);
        // On average half of the rounds insert, three eighths erase and one eighth inserts with a
        // hint.
        if (random() % 2)
            EXPECT_EQ(set.insert(key).second, expected.insert(key).second);
        else if (random() % 4)
            EXPECT_EQ(set.erase(key), expected.erase(key));
        else {
            // For a key already present, the hint is that element itself, and the insertion falls
            // back to a search that returns it.
            const auto hint = expected.lower_bound(key);
            const auto inserted = set.insert(hint == expected.end() ? set.end() : set.find(*hint), key);
            EXPECT_EQ(*inserted, key);
            expected.insert(key);
        }
        if (round % 100) continue;
        ASSERT_TRUE(isSound(set));
        ASSERT_THAT(set, ElementsAreArray(expected));
        ASSERT_TRUE(std::equal(set.rbegin(), set.rend(), expected.rbegin(), expected.rend()));
        const auto after = expected.upper_bound(key);
        EXPECT_EQ(std::distance(set.begin(), set.upper_bound(key)), std::distance(expected.begin(), after));
    }
    const vmk::Set<int> copy = set;
    // The range is the whole set, so erase goes through clear; the copy has nodes of its own.
    set.erase(set.find(*expected.begin()), set.end());
    EXPECT_TRUE(set.empty());
    EXPECT_THAT(copy, ElementsAreArray(expected));
}

TEST(Set, AnEmptyOneOwnsNothing) {
    vmk::Set<int> set;
    const auto end = set.end();
    EXPECT_EQ(set.begin(), end);
    // Erasing by key stops at size 0, before the range form that would allocate a tree.
    EXPECT_EQ(set.erase(3), 0u);
    EXPECT_EQ(set.find(3), end);
    set.clear();
    EXPECT_EQ(vmk::Set<int>(set), set);
    EXPECT_FALSE(set._initialized());

    set.insert(3);
    EXPECT_EQ(end, set.end()) << "an end taken before the first insertion stays the end";
    EXPECT_NE(end, set.begin());
    const vmk::Set<int> taken = std::move(set);
    EXPECT_FALSE(set._initialized());
    EXPECT_THAT(taken, ElementsAre(3));
}

TEST(Set, WithAnAllocatorHasItsTreeFromTheStart) {
    const tnallc<int> allocator;
    vmk::Set<int> set(vmk::Set<int>(), allocator);
    EXPECT_TRUE(set._initialized());
    set = vmk::Set<int>({2, 1}, allocator);
    // The new set first makes an empty tree, then swaps, so the source gets that one rather than
    // null.
    const vmk::Set<int> taken(std::move(set), allocator);
    EXPECT_THAT(taken, ElementsAre(1, 2));
    EXPECT_TRUE(set._initialized());
    EXPECT_TRUE(set.empty());
}

TEST(Set, CanBeSizedFirstAndFilledInPlace) {
    for (unsigned n = 0; n <= 200; ++n) {
        vmk::Set<int> set = {5};
        set.clearAndResize(n);
        ASSERT_EQ(set.size(), n);
        ASSERT_TRUE(isSound(set)) << n;
        int next = 0;
        // This breaks the order, so no search may run before fixOrdering. 7919 % 101 is 41 and 101
        // is prime: the values go 0, 41, 82, 22 and first repeat at the 102nd element.
        for (const int& element : set) const_cast<int&>(element) = int(next++ * 7919 % 101);
        const bool hasDuplicates = n > 101;
        EXPECT_EQ(vmk::Set<int>(set).fixOrdering(false), !hasDuplicates);
        EXPECT_TRUE(set.fixOrdering(true));
        ASSERT_TRUE(isSound(set)) << n;
        ASSERT_EQ(set.size(), std::min(n, 101u));
        ASSERT_TRUE(std::is_sorted(set.begin(), set.end()));
    }
}

TEST(Set, KeepsDuplicatesInOrderWhenAsked) {
    vmk::Set<int> set;
    set.clearAndResize(6);
    int next = 0;
    for (const int& element : set) const_cast<int&>(element) = next++ / 2;
    EXPECT_FALSE(set.fixOrdering(false));
    EXPECT_THAT(set, ElementsAre(0, 0, 1, 1, 2, 2));
    EXPECT_TRUE(isSound(set));
    // The key refers to an element about to be freed; erase finds both ends of the range before it
    // frees a node.
    EXPECT_EQ(set.erase(*std::next(set.begin(), 2)), 2u);
    EXPECT_THAT(set, ElementsAre(0, 0, 2, 2));
}

TEST(Set, RefusesToGrowBeyondItsLimit) {
    vmk::Set<int> set = {1};
    // Fakes a full tree: link accepts a node only while the size is below this number.
    set._treePointer()->size = 4'294'967'294;
    EXPECT_THROW(set.insert(2), std::length_error);
    EXPECT_EQ(set.size(), 4'294'967'294);
    set._treePointer()->size = 1;
    // The limit is tested before n is narrowed to 32 bits, where this one would become 0. The old
    // content is cleared even earlier.
    EXPECT_THROW(set.clearAndResize(std::size_t(1) << 32), std::length_error);
    EXPECT_TRUE(set.empty());
}

TEST(Map, KeepsTheFirstValueOfAKey) {
    vmk::Map<AString, Owner<int>> map;
    EXPECT_TRUE(map.insert({u"Wall", makeOwner<int>(1)}).second);
    EXPECT_FALSE(map.insert({u"WALL", makeOwner<int>(2)}).second) << "the order of texts ignores case";
    map[u"door"] = makeOwner<int>(3);
    EXPECT_EQ(*map[u"wall"], 1);
    // Ignoring case puts d before w; by code units W, 87, would come before d, 100.
    EXPECT_EQ(map.begin()->first, u"door");
    EXPECT_EQ(map.size(), 2u);
}

TEST(Map, ReportsItsMemory) {
    struct Case {
        vmk::Map<int, int> map;
        // The 16 bytes in one block are the TreeRecord, which an empty map lacks; nodes are not in
        // these numbers.
        UInt64 elements, heapBytes, heapBlocks;
    } const cases[] = {{{}, 0, 0, 0}, {{{1, 1}, {2, 2}, {3, 3}}, 3, 16, 1}};
    for (const Case& one : cases) {
        ContainerMemoryStats stats;
        one.map.getMemoryStats(&stats);
        EXPECT_EQ(stats.kind, ContainerMemoryStats::Map);
        EXPECT_EQ(stats.elements, one.elements);
        EXPECT_EQ(stats.furtherHeapBytes, one.heapBytes);
        EXPECT_EQ(stats.furtherHeapBlocks, one.heapBlocks);
        EXPECT_EQ(stats.bytesInOwner, 8u);
    }
}

TEST(TreeNodeAllocator, GivesOneNodeAtATime) {
    ReportRecorder reports;
    EXPECT_THROW(tnallc<int>().allocate(2), DbgCrashException);
    EXPECT_THAT(reports.crashes, ElementsAre("Assertion failed: line 82 of TreeNodeAllocator\n"));
}

} // namespace
