// vmk::Map and vmk::Set: ordered containers with unique keys, used as their standard namesakes are. They
// differ in three ways. An empty one is a single pointer and owns nothing, so it can be a member of every
// object; counts have 32 bits; and a container can be sized first and filled in place, then put in order,
// which is how it is loaded from a file.
#pragma once

#include "Bedrock/Core/Containers/TreeNodeAllocator.h"

#include <new>
#include <set> // for std::less and std::reverse_iterator: the leanest standard header that has both
#include <tuple>
#include <utility>

struct ContainerMemoryStats;

namespace vmk {

struct TreeRecord;
void getMemoryStatsOf(const TreeRecord* tree, std::size_t elementSize, std::size_t nodeSize, bool isMap,
                      ContainerMemoryStats* stats);

// The links of a node. The constructor lets a small element of the derived node use the padding behind the
// last field.
struct TreeNode {
    explicit TreeNode(TreeNode* head) : left(head), parent(head), right(head) {}

    TreeNode* left;
    TreeNode* parent;
    TreeNode* right;
    bool isRed = false;
    bool isNil = false; // only in the head

    static TreeNode* next(TreeNode* node);
    static TreeNode* previous(TreeNode* node);
};

template <class Value> struct TreeElement : TreeNode {
    template <class... Args>
    explicit TreeElement(TreeNode* head, Args&&... args)
        : TreeNode(head), value(std::forward<Args>(args)...) {}

    Value value;
};

// A red-black tree without its elements. The head stands for every missing link; its own links lead to the
// root (parent), the first node (left) and the last node (right).
struct TreeRecord {
    static constexpr std::uint32_t s_maxSize = 0xFFFFFFFF;

    TreeNode* head;
    std::uint32_t size;

    void reset();
    void link(TreeNode* node, TreeNode* parent,
              bool asLeft); // throws when the tree is full, and changes nothing
    void unlink(TreeNode* node);
    // Fills an empty tree with n nodes, balanced regardless of their elements. If `makeNode` throws, the
    // nodes made so far stay linked below the head.
    void fill(std::uint32_t n, TreeNode* (*makeNode)(TreeNode* head));
    // Completes a tree of n nodes whose root and inner links are already set.
    void finish(std::uint32_t n);
    // Takes all nodes out, chained in order through their left links; the last one has null.
    TreeNode* takeOut();
    [[noreturn]] static void throwTooLong();
};

// The part of a container that its iterators refer to while it has no tree yet.
struct _LazyTreeHolder {
    TreeRecord* m_tree = nullptr;
};

// The end iterator of a container without a tree refers to the container, so that it remains the end once the
// tree is allocated.
template <class Element, class Value> class _LazyTreeIteratorBase {
public:
    using iterator_category = std::bidirectional_iterator_tag;
    using value_type = Value;
    using difference_type = std::ptrdiff_t;
    using pointer = Element*;
    using reference = Element&;

    _LazyTreeIteratorBase() = default;
    explicit _LazyTreeIteratorBase(TreeNode* node) : m_node(node) {}
    explicit _LazyTreeIteratorBase(const _LazyTreeHolder* owner) : m_owner(owner) {}
    // A constant iterator from one that may change elements.
    operator _LazyTreeIteratorBase<const Value, Value>() const requires(!std::is_const_v<Element>) {
        return m_owner ? _LazyTreeIteratorBase<const Value, Value>(m_owner)
                       : _LazyTreeIteratorBase<const Value, Value>(m_node);
    }

    Element& operator*() const { return static_cast<TreeElement<Value>*>(m_node)->value; }
    Element* operator->() const { return &**this; }
    _LazyTreeIteratorBase& operator++() {
        m_node = TreeNode::next(m_node);
        return *this;
    }
    _LazyTreeIteratorBase& operator--() {
        m_node = TreeNode::previous(m_node);
        return *this;
    }
    _LazyTreeIteratorBase operator++(int) {
        return std::exchange(*this, _LazyTreeIteratorBase(TreeNode::next(m_node)));
    }
    _LazyTreeIteratorBase operator--(int) {
        return std::exchange(*this, _LazyTreeIteratorBase(TreeNode::previous(m_node)));
    }

    friend bool operator==(const _LazyTreeIteratorBase& a, const _LazyTreeIteratorBase& b) {
        if (!a.m_owner && !b.m_owner) return a.m_node == b.m_node;
        if (a.m_owner && b.m_owner) return a.m_owner == b.m_owner;
        const TreeRecord* const tree = (a.m_owner ? a.m_owner : b.m_owner)->m_tree;
        return tree && tree->head == (a.m_owner ? b.m_node : a.m_node);
    }

private:
    template <class, class, class, class, class> friend class _LazyTree;

    const _LazyTreeHolder* m_owner = nullptr;
    TreeNode* m_node = nullptr;
};
template <class Value> using _LazyTreeIterator = _LazyTreeIteratorBase<Value, Value>;
template <class Value> using _LazyTreeConstIterator = _LazyTreeIteratorBase<const Value, Value>;

// The common part of vmk::Map and vmk::Set. KeyOf::get returns the key of an element.
template <class Key, class Value, class KeyOf, class Compare, class Allocator>
class _LazyTree : private _LazyTreeHolder {
    using Node = TreeElement<Value>;

public:
    using key_type = Key;
    using value_type = Value;
    using size_type = std::uint32_t;
    using key_compare = Compare;
    using allocator_type = Allocator;
    using const_iterator = _LazyTreeConstIterator<Value>;
    using iterator = std::conditional_t<std::is_same_v<Key, Value>, const_iterator, _LazyTreeIterator<Value>>;
    using reverse_iterator = std::reverse_iterator<iterator>;
    using const_reverse_iterator = std::reverse_iterator<const_iterator>;

    // Those that make something build on the first: its object is destroyed when they fail.
    constexpr _LazyTree() = default;
    _LazyTree(const _LazyTree& other) : _LazyTree() { copyFrom(other); }
    _LazyTree(_LazyTree&& other) noexcept : _LazyTreeHolder{std::exchange(other.m_tree, nullptr)} {}
    // These have a tree from the start.
    _LazyTree(std::initializer_list<Value> list, const Compare& = {}, const Allocator& = {}) : _LazyTree() {
        insert(list);
    }
    _LazyTree(std::initializer_list<Value> list, const Allocator&) : _LazyTree(list) {}
    explicit _LazyTree(const Compare&, const Allocator& = {}) : _LazyTree() { createEmpty(); }
    explicit _LazyTree(const Allocator&) : _LazyTree() { createEmpty(); }
    _LazyTree(const _LazyTree& other, const Allocator& allocator) : _LazyTree(allocator) { copyFrom(other); }
    _LazyTree(_LazyTree&& other, const Allocator& allocator) : _LazyTree(allocator) {
        if (other.m_tree) swap(other);
    }
    ~_LazyTree() { _destroy(); }
    _LazyTree& operator=(const _LazyTree& other) {
        if (this == &other) return *this;
        clear();
        copyFrom(other);
        return *this;
    }
    _LazyTree& operator=(_LazyTree&& other) noexcept {
        if (this == &other) return *this;
        _destroy();
        m_tree = std::exchange(other.m_tree, nullptr);
        return *this;
    }
    _LazyTree& operator=(std::initializer_list<Value> list) {
        clear();
        insert(list);
        return *this;
    }

    iterator begin() { return m_tree ? iterator(m_tree->head->left) : iterator(this); }
    iterator end() { return m_tree ? iterator(m_tree->head) : iterator(this); }
    const_iterator begin() const { return const_cast<_LazyTree*>(this)->begin(); }
    const_iterator end() const { return const_cast<_LazyTree*>(this)->end(); }
    const_iterator cbegin() const { return begin(); }
    const_iterator cend() const { return end(); }
    reverse_iterator rbegin() { return reverse_iterator(end()); }
    reverse_iterator rend() { return reverse_iterator(begin()); }
    const_reverse_iterator rbegin() const { return const_reverse_iterator(end()); }
    const_reverse_iterator rend() const { return const_reverse_iterator(begin()); }
    const_reverse_iterator crbegin() const { return rbegin(); }
    const_reverse_iterator crend() const { return rend(); }

    size_type size() const { return m_tree ? m_tree->size : 0; }
    bool empty() const { return size() == 0; }
    size_type max_size() const { return TreeRecord::s_maxSize; }

    iterator lower_bound(const Key& key) { return at(lowerBound(key)); }
    const_iterator lower_bound(const Key& key) const { return at(lowerBound(key)); }
    iterator upper_bound(const Key& key) { return at(upperBound(key)); }
    const_iterator upper_bound(const Key& key) const { return at(upperBound(key)); }
    iterator find(const Key& key) { return at(findNode(key)); }
    const_iterator find(const Key& key) const { return at(findNode(key)); }
    std::pair<iterator, iterator> equal_range(const Key& key) { return {lower_bound(key), upper_bound(key)}; }
    std::pair<const_iterator, const_iterator> equal_range(const Key& key) const {
        return {lower_bound(key), upper_bound(key)};
    }
    size_type count(const Key& key) const { return findNode(key) ? 1 : 0; }
    bool contains(const Key& key) const { return findNode(key) != nullptr; }

    // Does nothing if the key is already present.
    std::pair<iterator, bool> insert(const Value& value) {
        return insertAt(placeFor(KeyOf::get(value)), value);
    }
    std::pair<iterator, bool> insert(Value&& value) {
        return insertAt(placeFor(KeyOf::get(value)), std::move(value));
    }
    // Takes constant time when the element belongs directly before the hint.
    iterator insert(const_iterator hint, const Value& value) {
        return insertAt(placeFor(KeyOf::get(value), hint), value).first;
    }
    iterator insert(const_iterator hint, Value&& value) {
        return insertAt(placeFor(KeyOf::get(value), hint), std::move(value)).first;
    }
    void insert(std::initializer_list<Value> list) {
        createEmpty();
        for (const Value& value : list) insert(end(), value);
    }
    template <class Iterator> void insert(Iterator first, Iterator last) {
        for (; first != last; ++first) insert(end(), *first);
    }

    iterator erase(const_iterator position) {
        TreeNode* const node = position.m_node;
        const iterator after(TreeNode::next(node));
        m_tree->unlink(node);
        freeNode(node);
        return after;
    }
    iterator erase(const_iterator first, const_iterator last) {
        createEmpty();
        if (first == cbegin() && last == cend()) {
            clear();
            return end();
        }
        while (first != last) first = erase(first);
        return first.m_owner ? end() : iterator(first.m_node);
    }
    size_type erase(const Key& key) {
        const size_type before = size();
        if (before) erase(const_iterator(lowerBound(key)), const_iterator(upperBound(key)));
        return before - size();
    }
    void clear() {
        if (!m_tree) return;
        freeSubtree(m_tree->head->parent);
        m_tree->reset();
    }
    void swap(_LazyTree& other) noexcept { std::swap(m_tree, other.m_tree); }

    // Replaces the content by n default elements, to be overwritten in their order. Call fixOrdering when
    // they may not have come in the order of this container.
    void clearAndResize(std::size_t n) {
        clear();
        if (n == 0) return;
        if (n >= TreeRecord::s_maxSize) TreeRecord::throwTooLong();
        createEmpty();
        try {
            m_tree->fill(size_type(n), [](TreeNode* head) -> TreeNode* { return makeNode(head); });
        } catch (...) {
            clear();
            throw;
        }
    }
    // Sorts the elements without moving them in memory. With `removeDuplicates` only the first of equal keys
    // is kept. Returns false if equal keys remain.
    bool fixOrdering(bool removeDuplicates) {
        if (!m_tree) return true;
        bool isStrict = true;
        for (TreeNode *node = m_tree->takeOut(), *following; node; node = following) {
            following = node->left;
            const Place place = placeFor(keyOf(node));
            if (place.equal && removeDuplicates)
                freeNode(node);
            else {
                if (place.equal) isStrict = false;
                m_tree->link(node, place.parent, place.asLeft);
            }
        }
        return isStrict;
    }

    void overhead(std::size_t* a, std::size_t* b) const {
        *a = m_tree ? *a + sizeof(TreeRecord) : 0;
        *b = m_tree ? *b + sizeof(TreeRecord) : 0;
    }
    void getMemoryStats(ContainerMemoryStats* stats) const {
        getMemoryStatsOf(m_tree, sizeof(Value), sizeof(Node), !std::is_same_v<Key, Value>, stats);
    }
    Compare key_comp() const { return {}; }
    Allocator get_allocator() const { return {}; }
    bool _initialized() const { return m_tree != nullptr; }
    TreeRecord*& _treePointer() { return m_tree; }
    void _destroy() noexcept {
        if (!m_tree) return;
        freeSubtree(m_tree->head->parent);
        Allocator().deallocate(m_tree->head, 1);
        Allor::Native::deallo(std::exchange(m_tree, nullptr));
    }

    friend bool operator==(const _LazyTree& a, const _LazyTree& b) {
        if (a.size() != b.size()) return false;
        for (const_iterator i = a.begin(), j = b.begin(); i != a.end(); ++i, ++j)
            if (!(*i == *j)) return false;
        return true;
    }

protected:
    struct Place {
        TreeNode* parent;
        bool asLeft;
        TreeNode* equal; // the node that holds the key already
    };

    // The place behind all keys that are not greater.
    Place placeFor(const Key& key) {
        createEmpty();
        const auto [last, asLeft] = descend([&](const TreeNode* node) { return less(key, keyOf(node)); });
        TreeNode* const before = asLeft ? TreeNode::previous(last) : last;
        return {last, asLeft, !before->isNil && !less(keyOf(before), key) ? before : nullptr};
    }
    template <class... Args> std::pair<iterator, bool> insertAt(const Place& place, Args&&... args) {
        if (place.equal) return {iterator(place.equal), false};
        Node* const node = makeNode(m_tree->head, std::forward<Args>(args)...);
        try {
            m_tree->link(node, place.parent, place.asLeft);
        } catch (...) {
            freeNode(node);
            throw;
        }
        return {iterator(node), true};
    }

private:
    static bool less(const Key& a, const Key& b) {
        static_assert(std::is_empty_v<Compare>,
                      "the container keeps no comparator, so it must have no state");
        return Compare()(a, b);
    }
    static const Key& keyOf(const TreeNode* node) {
        return KeyOf::get(static_cast<const Node*>(node)->value);
    }
    iterator at(TreeNode* node) const { return node ? iterator(node) : const_cast<_LazyTree*>(this)->end(); }

    // The first node that is not before the key, or the head.
    TreeNode* lowerBound(const Key& key) const {
        return firstThat([&](const TreeNode* node) { return !less(keyOf(node), key); });
    }
    TreeNode* upperBound(const Key& key) const {
        return firstThat([&](const TreeNode* node) { return less(key, keyOf(node)); });
    }
    template <class Accepts> TreeNode* firstThat(Accepts accepts) const {
        if (!m_tree) return nullptr;
        const auto [last, isAccepted] = descend(accepts);
        return isAccepted ? last : TreeNode::next(last);
    }
    // Descends the tree, turning left at the nodes that `goesLeft` accepts. Returns the last node visited and
    // whether it was accepted.
    template <class GoesLeft> std::pair<TreeNode*, bool> descend(GoesLeft goesLeft) const {
        TreeNode* const head = m_tree->head;
        TreeNode* last = head;
        bool isLeft = true;
        for (TreeNode* node = head->parent; node != head;) {
            last = node;
            TreeNode *left = node->left, *right = node->right;
            // Both are read before the choice, so that it takes no branch: the processor would guess wrong
            // every other time, which is half of the time of a search.
            asm("" : "+r"(left), "+r"(right));
            isLeft = goesLeft(last);
            node = isLeft ? left : right;
        }
        return {last, isLeft};
    }
    TreeNode* findNode(const Key& key) const {
        TreeNode* const node = lowerBound(key);
        return node && !node->isNil && !less(key, keyOf(node)) ? node : nullptr;
    }
    Place placeFor(const Key& key, const_iterator hint) {
        createEmpty();
        TreeNode* const behind = hint.m_owner ? m_tree->head : hint.m_node;
        TreeNode* const before = TreeNode::previous(behind);
        if (before->isNil || !less(keyOf(before), key) || (!behind->isNil && !less(key, keyOf(behind))))
            return placeFor(key);
        if (before->right->isNil) return {before, false, nullptr};
        return {behind, true, nullptr};
    }

    template <class... Args> static Node* makeNode(TreeNode* head, Args&&... args) {
        void* const block = Allocator()._Charalloc(sizeof(Node));
        try {
            return new (block) Node(head, std::forward<Args>(args)...);
        } catch (...) {
            Allocator().deallocate(block, 1);
            throw;
        }
    }
    static void freeNode(TreeNode* node) {
        static_cast<Node*>(node)->~Node();
        Allocator().deallocate(node, 1);
    }
    static void freeSubtree(TreeNode* node) {
        while (!node->isNil) {
            freeSubtree(node->right);
            freeNode(std::exchange(node, node->left));
        }
    }

    void createEmpty() {
        if (m_tree) return;
        void* const block = Allocator()._Charalloc(sizeof(Node));
        try {
            m_tree = static_cast<TreeRecord*>(Allor::Native::newObject(sizeof(TreeRecord)));
        } catch (...) {
            Allocator().deallocate(block, 1);
            throw;
        }
        m_tree->head = new (block) TreeNode(static_cast<TreeNode*>(block));
        m_tree->head->isNil = true;
        m_tree->size = 0;
    }
    void copyFrom(const _LazyTree& other) {
        if (!other.m_tree) return;
        createEmpty();
        try {
            copySubtree(m_tree->head->parent, m_tree->head, other.m_tree->head->parent);
        } catch (...) {
            clear();
            throw;
        }
        m_tree->finish(other.m_tree->size);
    }
    void copySubtree(TreeNode*& link, TreeNode* parent, const TreeNode* from) {
        if (from->isNil) return;
        TreeNode* const node = makeNode(m_tree->head, static_cast<const Node*>(from)->value);
        node->parent = parent;
        node->isRed = from->isRed;
        link = node;
        copySubtree(node->left, node, from->left);
        copySubtree(node->right, node, from->right);
    }
};

template <class T> struct SetKey {
    static const T& get(const T& value) { return value; }
};
template <class K, class V> struct MapKey {
    static const K& get(const std::pair<const K, V>& value) { return value.first; }
};

template <class T, class Compare = std::less<T>, class Allocator = tnallc<T>>
class Set : public _LazyTree<T, T, SetKey<T>, Compare, Allocator> {
    using Base = _LazyTree<T, T, SetKey<T>, Compare, Allocator>;

public:
    using Base::Base;
    using Base::operator=;

    Compare value_comp() const { return {}; }
};

template <class K, class V, class Compare = std::less<K>, class Allocator = tnallc<std::pair<const K, V>>>
class Map : public _LazyTree<K, std::pair<const K, V>, MapKey<K, V>, Compare, Allocator> {
    using Base = _LazyTree<K, std::pair<const K, V>, MapKey<K, V>, Compare, Allocator>;

public:
    using mapped_type = V;
    using Base::Base;
    using Base::operator=;

    // Returns the key's value, inserting a default one if the key is absent.
    V& operator[](const K& key) {
        return this
            ->insertAt(this->placeFor(key), std::piecewise_construct, std::forward_as_tuple(key),
                       std::tuple<>())
            .first->second;
    }
};

} // namespace vmk
