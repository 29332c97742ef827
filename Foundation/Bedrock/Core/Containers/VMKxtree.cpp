/*
 * Keeps red-black trees balanced through links and colours alone, without comparing keys. The
 * template in the header finds the place and makes or frees nodes; link and unlink attach or
 * detach one and restore the balance. Bulk work goes through fill, or through takeOut followed by
 * a link for each node that is kept. The head is black, stands for missing children and is the
 * root's parent, so code that updates a child's parent link must first rule out the head.
 */
#include "Bedrock/Core/Containers/VMKxtree.h"

#include "Bedrock/Core/Containers/ContainerMemoryStats.h"

#include <algorithm>
#include <stdexcept>

using vmk::TreeNode;
using vmk::TreeRecord;

// The fields of TreeNode end at byte 26. An Int64 starts at 32 and ends at 40, while an int at 28
// or a short at 26 fits into the padding.
static_assert(sizeof(TreeRecord) == 16 && sizeof(vmk::TreeElement<Int64>) == 40 &&
              sizeof(vmk::TreeElement<int>) == 32 && sizeof(vmk::TreeElement<short>) == 32);

namespace {

TreeNode* first(TreeNode* node) {
    while (!node->left->isNil) node = node->left;
    return node;
}

TreeNode* last(TreeNode* node) {
    while (!node->right->isNil) node = node->right;
    return node;
}

// The link that leads to a node: that of its parent, or the head's to the root.
TreeNode*& linkTo(TreeNode* node) {
    TreeNode* const parent = node->parent;
    // The root is told by its nil parent, not by comparing links: the head's left link leads to
    // the first node, which can be the root itself.
    if (parent->isNil) return parent->parent;
    return parent->left == node ? parent->left : parent->right;
}

// Lifts the child on the other side of `side` into the place of the node.
void rotate(TreeNode* node, TreeNode* TreeNode::* side) {
    TreeNode* TreeNode::* const other = side == &TreeNode::left ? &TreeNode::right : &TreeNode::left;
    TreeNode* const child = node->*other;
    node->*other = child->*side;
    // The head's parent link is the root, so setting it here for a missing child would lose the
    // tree.
    if (!(child->*side)->isNil) (child->*side)->parent = node;
    linkTo(node) = child;
    child->parent = node->parent;
    child->*side = node;
    node->parent = child;
}

// A black node has left above `node`, which may be a missing one: its parent is given.
void restoreBlackHeight(TreeNode* head, TreeNode* node, TreeNode* parent) {
    // A missing node is the head, which equals head->parent only once the tree is empty; then the
    // loop ends at once.
    while (node != head->parent && !node->isRed) {
        TreeNode* TreeNode::* const side = node == parent->left ? &TreeNode::left : &TreeNode::right;
        TreeNode* TreeNode::* const other = side == &TreeNode::left ? &TreeNode::right : &TreeNode::left;
        TreeNode* sibling = parent->*other;
        // Turning a red sibling up gives this side a black one, which the cases below rely on.
        if (sibling->isRed) {
            sibling->isRed = false;
            parent->isRed = true;
            rotate(parent, side);
            sibling = parent->*other;
        }
        // Without a red child to lend, the sibling turns red. Both sides are then one black node
        // short, and the lack moves up to the parent.
        if (!sibling->left->isRed && !sibling->right->isRed) {
            sibling->isRed = true;
            node = parent;
            parent = node->parent;
            continue;
        }
        if (!(sibling->*other)->isRed) {
            (sibling->*side)->isRed = false;
            sibling->isRed = true;
            rotate(sibling, other);
            sibling = parent->*other;
        }
        // The sibling takes the parent's place and colour, so nothing changes above; the parent,
        // now black, makes up for the lost node.
        sibling->isRed = parent->isRed;
        parent->isRed = false;
        (sibling->*other)->isRed = false;
        rotate(parent, side);
        return;
    }
    node->isRed = false;
}

struct Builder {
    TreeNode* head;
    TreeNode* (*makeNode)(TreeNode* head);

    void build(TreeNode*& link, TreeNode* parent, std::uint32_t n, int depth) const {
        if (n == 0) return;
        TreeNode* const node = makeNode(head);
        node->parent = parent;
        node->isRed = depth == 0;
        // Linked before the next node is made, so that nodes stay reachable from the head if
        // makeNode throws.
        link = node;
        const std::uint32_t full = (std::uint32_t(1) << depth) - 1; // nodes of a subtree with all its levels
        // The right side gets at least its complete levels, full / 2 nodes. With 6 nodes at depth
        // 2, full is 3: min(6 - 1 - 1, 3) = 3 go left and 2 right.
        const std::uint32_t onLeft = std::min(n - 1 - full / 2, full);
        build(node->left, node, onLeft, depth - 1);
        build(node->right, node, n - 1 - onLeft, depth - 1);
    }
};

} // namespace

TreeNode* TreeNode::next(TreeNode* node) {
    if (!node->right->isNil) return first(node->right);
    TreeNode* parent = node->parent;
    while (!parent->isNil && node == parent->right) node = std::exchange(parent, parent->parent);
    return parent;
}

TreeNode* TreeNode::previous(TreeNode* node) {
    if (node->isNil) return node->right;
    if (!node->left->isNil) return last(node->left);
    TreeNode* parent = node->parent;
    while (!parent->isNil && node == parent->left) node = std::exchange(parent, parent->parent);
    return parent;
}

void TreeRecord::reset() {
    head->left = head->parent = head->right = head;
    size = 0;
}

void TreeRecord::throwTooLong() { throw std::length_error("map/set<T> too long"); }

void TreeRecord::link(TreeNode* node, TreeNode* parent, bool asLeft) {
    if (size >= s_maxSize - 1) throwTooLong();
    ++size;
    node->left = node->right = head;
    node->parent = parent;
    node->isRed = true;
    if (parent == head)
        head->parent = head->left = head->right = node;
    else {
        TreeNode* TreeNode::* const side = asLeft ? &TreeNode::left : &TreeNode::right;
        parent->*side = node;
        if (parent == head->*side) head->*side = node;
    }

    // The root is black between calls, so a red parent is not the root and the grandparent is a
    // real node.
    while (node->parent->isRed) {
        parent = node->parent;
        TreeNode* const grandparent = parent->parent;
        TreeNode* TreeNode::* const side = parent == grandparent->left ? &TreeNode::left : &TreeNode::right;
        TreeNode* TreeNode::* const other = side == &TreeNode::left ? &TreeNode::right : &TreeNode::left;
        TreeNode* const uncle = grandparent->*other;
        grandparent->isRed = true;
        if (uncle->isRed) {
            parent->isRed = uncle->isRed = false;
            node = grandparent;
            continue;
        }
        // An inner node is first turned outward. It then stands above its old parent, so the two
        // variables change roles.
        if (node == parent->*other) rotate(std::exchange(parent, node), side);
        parent->isRed = false;
        rotate(grandparent, other);
        break;
    }
    head->parent->isRed = false;
}

void TreeRecord::unlink(TreeNode* node) {
    TreeNode* child; // takes the place that becomes free
    TreeNode* parent;
    bool isRed = node->isRed;
    if (!node->left->isNil && !node->right->isNil) {
        // The next node has no left child: it moves into the place of this one.
        TreeNode* const heir = first(node->right);
        // The gap opens where the heir was, so its old colour decides whether a black node is
        // lost.
        isRed = heir->isRed;
        child = heir->right;
        parent = heir->parent;
        if (parent == node)
            parent = heir;
        else {
            parent->left = child;
            if (!child->isNil) child->parent = parent;
            heir->right = node->right;
            heir->right->parent = heir;
        }
        heir->left = node->left;
        heir->left->parent = heir;
        linkTo(node) = heir;
        heir->parent = node->parent;
        heir->isRed = node->isRed;
    } else {
        child = node->left->isNil ? node->right : node->left;
        parent = node->parent;
        linkTo(node) = child;
        if (!child->isNil) child->parent = parent;
        // Only a node with a missing child can be first or last, so the other branch needs no such
        // update.
        if (head->left == node) head->left = child->isNil ? parent : first(child);
        if (head->right == node) head->right = child->isNil ? parent : last(child);
    }
    if (!isRed) restoreBlackHeight(head, child, parent);
    --size;
}

void TreeRecord::fill(std::uint32_t n, TreeNode* (*makeNode)(TreeNode*)) {
    // Counts the complete levels: 1 for 1 or 2 nodes, 2 for 3 to 6, 3 from 7 on. At depth 31 the
    // limit needs more than 32 bits.
    int depth = 1;
    while (n >= (UInt64(2) << depth) - 1) ++depth;
    Builder{head, makeNode}.build(head->parent, head, n, depth);
    finish(n);
}

void TreeRecord::finish(std::uint32_t n) {
    head->left = first(head->parent);
    head->right = last(head->parent);
    size = n;
}

TreeNode* TreeRecord::takeOut() {
    TreeNode* const start = head->left->isNil ? nullptr : head->left;
    for (TreeNode* node = start; node;) {
        // Overwriting left links on the way does no harm: finding the next node reads those of
        // nodes still to come, and only right and parent links on the climb.
        TreeNode* const following = TreeNode::next(node);
        node->left = following->isNil ? nullptr : following;
        node = node->left;
    }
    reset();
    return start;
}

// The overhead of a node is its size without the element, 32 - 4 = 28 bytes for an int. A null
// tree is allowed and skips that part.
void vmk::getMemoryStatsOf(const TreeRecord* tree, std::size_t elementSize, std::size_t nodeSize, bool isMap,
                           ContainerMemoryStats* stats) {
    if (tree)
        getTreeMemoryStats(stats, sizeof(TreeRecord), elementSize, nodeSize - elementSize, tree->size, 1);
    getLazyTreeMemoryStats(stats, sizeof(void*), tree ? 1 : 0);
    if (isMap)
        getMapMemoryStats(stats);
    else
        getSetMemoryStats(stats);
}
