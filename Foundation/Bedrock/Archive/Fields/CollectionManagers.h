// The managers of `T[N]`, `Arr`, `vmk::Set` and `vmk::Map` fields, one for each type of container.
#pragma once

#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Text/AString.h"
#include "Platform/Base/NeverDestroyed.h"

namespace DDImpl {

// A function-local static gives one instance for each `Manager` type, made on the first call even
// if several threads arrive at once.
template <class Manager> const Manager* theManager() {
    static const NeverDestroyed<Manager> instance;
    return &*instance;
}

} // namespace DDImpl

// Size and count are template arguments so that the class has the default constructor `theManager`
// needs. `double[2]` uses the instance for 8 and 2, shared with other arrays of two 8-byte
// elements.
template <std::size_t ElemSize, std::size_t Count>
class FixedSizedArrayContainerManager final : public FixedArrayManager {
public:
    FixedSizedArrayContainerManager() : FixedArrayManager(ElemSize, Count) {}
    static const FixedSizedArrayContainerManager* Instance() {
        return DDImpl::theManager<FixedSizedArrayContainerManager>();
    }
};

// Any `Arr`, by the description of its elements.
class ArrManager : public CollectionManager {
public:
    explicit ArrManager(const ArrElementType& elementType) : m_elementType(elementType) {}

    AString getName() const override;
    void clearAndResize(void* field, std::size_t count) const override;
    std::size_t size(void* field) const override;
    void overhead(void* field, std::size_t* fixed, std::size_t* perElement) const override;
    void getMemoryStats(void* field, ContainerMemoryStats* stats) const override;
    bool contiguousStorage(void*) const override { return true; }
    FieldLocation* begin_(const ConstLazyFieldLocationCopier& owner, unsigned offset, bool lazy,
                          Polymorphic<FieldLocation>* storage) const override;
    // An `Arr` is a single pointer to its first element, null while it has no storage. The field
    // is read here, so unlike in `begin_` its address must not be null.
    void* firstElement(void* field) const override { return *static_cast<void**>(field); }

private:
    void grow(void* field, std::size_t count) const override;

    // Kept by reference: the description must live as long as the manager.
    const ArrElementType& m_elementType;
};

template <class Array> class ArrCollectionManager : public ArrManager {
    static_assert(std::is_default_constructible_v<typename Array::value_type>,
                  "the elements of a stored Arr need a default constructor");

public:
    ArrCollectionManager() : ArrManager(Array::elementType()) {}
    static const ArrCollectionManager* Instance() { return DDImpl::theManager<ArrCollectionManager>(); }
};

template <class Container> class OrderedContainerFieldLocation final : public FieldLocation {
public:
    explicit OrderedContainerFieldLocation(typename Container::const_iterator position)
        : m_position(position) {}

    // Loaders write through this pointer, keys included, which the iterator gives only as const.
    // The order of the tree can't be relied on until `fixOrdering` or `fixOrderingHard` has run.
    void* address() const override { return const_cast<typename Container::value_type*>(&*m_position); }
    std::size_t elemSize() const override { return sizeof(typename Container::value_type); }
    FieldLocation* copy(Polymorphic<FieldLocation>* storage) const override {
        return make<OrderedContainerFieldLocation>(storage, m_position);
    }
    void operator++() override { ++m_position; }
    std::size_t memSize() const override { return sizeof(*this); }

private:
    typename Container::const_iterator m_position;
};

// A `vmk::Set` or `vmk::Map`; the elements of a map are pairs.
template <class Container> class OrderedContainerCollectionManager : public CollectionManager {
public:
    static const OrderedContainerCollectionManager* Instance() {
        return DDImpl::theManager<OrderedContainerCollectionManager>();
    }

    AString getName() const override { return "vmk::Set"; }
    void clearAndResize(void* field, std::size_t count) const override { at(field).clearAndResize(count); }
    std::size_t size(void* field) const override { return at(field).size(); }
    bool fixOrdering(void* field) const override { return at(field).fixOrdering(/*removeDuplicates=*/false); }
    bool fixOrderingHard(void* field) const override {
        return at(field).fixOrdering(/*removeDuplicates=*/true);
    }
    // Comparing neighbours is enough, as the order is transitive. Equal neighbours fail too: in 1,
    // 2, 2 the last step asks whether 2 < 2.
    bool checkOrdering(void* field) const override {
        if (!field) return true;
        const typename Container::key_type* previous = nullptr;
        for (const auto& element : at(field)) {
            if (previous && !at(field).key_comp()(*previous, keyOf(element))) return false;
            previous = &keyOf(element);
        }
        return true;
    }
    // Relinks nodes instead of copying elements, so pointers to them stay valid. An empty test
    // compares each key with the last one kept: of 1, 2, 2, 2, 3 the second and third 2 are taken,
    // and 1, 2, 3 remain. That finds duplicates only if equal keys are already neighbours. The
    // result destroys itself as a `Container`, although its type is `std::shared_ptr<void>`.
    std::shared_ptr<void> takeOut(void* field, const KeyTest& test) const override {
        using Node = vmk::TreeElement<typename Container::value_type>;
        vmk::TreeRecord* const tree = at(field)._treePointer();
        if (!tree) return nullptr;
        std::shared_ptr<Container> taken;
        const typename Container::key_type* previous = nullptr;
        for (vmk::TreeNode *node = tree->head->left, *next; !node->isNil; node = next) {
            // Fetched first, since `unlink` takes the node out of the tree being walked.
            next = vmk::TreeNode::next(node);
            const auto& key = keyOf(static_cast<Node*>(node)->value);
            const bool isTaken =
                test ? test(&key, sizeof key) : previous && !at(field).key_comp()(*previous, key);
            if (!isTaken) {
                previous = &key;
                continue;
            }
            if (!taken) taken = std::make_shared<Container>(typename Container::key_compare());
            vmk::TreeRecord& target = *taken->_treePointer();
            tree->unlink(node);
            // Appends behind the rightmost node without comparing keys, so the taken elements keep
            // their sequence even if the order is not right yet.
            target.link(node, target.head->right, /*asLeft=*/false);
        }
        return taken;
    }
    void overhead(void* field, std::size_t* fixed, std::size_t* perElement) const override {
        at(field).overhead(fixed, perElement);
    }
    void getMemoryStats(void* field, ContainerMemoryStats* stats) const override {
        at(field).getMemoryStats(stats);
    }
    FieldLocation* begin_(const ConstLazyFieldLocationCopier& owner, unsigned offset, bool lazy,
                          Polymorphic<FieldLocation>* storage) const override {
        void* const field = fieldIn(owner, offset);
        if (!field || (!lazy && at(field).empty())) return FieldLocation::make<NullFieldLocation>(storage);
        return FieldLocation::make<OrderedContainerFieldLocation<Container>>(storage, at(field).cbegin());
    }
    // `std::less` on pointers looks at the addresses alone; another comparator may follow them. A
    // set of `T*` with its own comparator yields true, one with `std::less<T*>` or with `int` keys
    // false.
    bool hasOwnOrder() const override {
        using Key = typename Container::key_type;
        return std::is_pointer_v<Key> && !std::is_same_v<typename Container::key_compare, std::less<Key>>;
    }

private:
    static Container& at(void* field) { return *static_cast<Container*>(field); }
    // Returns a reference into the element, because callers keep the key's address while they move
    // on. Only maps have a `mapped_type`.
    static const typename Container::key_type& keyOf(const typename Container::value_type& element) {
        if constexpr (requires { typename Container::mapped_type; })
            return element.first;
        else
            return element;
    }
};
