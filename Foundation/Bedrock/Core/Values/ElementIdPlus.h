// Element ids with a number each, and the two sets that map ids to indices and back: `ElementIdIndexPairSet`
// holds one index for each id, `IndexElementIdPairSet` one id for each index. The search by the other field
// walks the whole set.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Values/ElementId.h"
#include "Bedrock/Core/Values/Err.h"

class ADumpContext;

// Ordered by the id alone.
class ElementIdPlusIndex {
public:
    BEDROCK_PERSISTENT_VALUE(ElementIdPlusIndex)

    using Key = ElementId;
    using Other = int;

    constexpr ElementIdPlusIndex() = default;
    constexpr ElementIdPlusIndex(ElementId id, int index) : m_elementId(id), m_index(index) {}

    constexpr const ElementId& getElementId() const { return m_elementId; }
    constexpr int getIndex() const { return m_index; }
    constexpr void setElementId(const ElementId& id) { m_elementId = id; }
    constexpr void setIndex(int index) { m_index = index; }
    friend constexpr bool operator<(const ElementIdPlusIndex& a, const ElementIdPlusIndex& b) {
        return a.m_elementId < b.m_elementId;
    }

private:
    ElementId m_elementId;
    int m_index = -1;
};

// Ordered by the index alone.
class IndexPlusElementId {
public:
    BEDROCK_PERSISTENT_VALUE(IndexPlusElementId)

    using Key = int;
    using Other = ElementId;

    constexpr IndexPlusElementId() = default;
    constexpr IndexPlusElementId(int index, ElementId id) : m_index(index), m_elementId(id) {}

    constexpr const ElementId& getElementId() const { return m_elementId; }
    constexpr int getIndex() const { return m_index; }
    constexpr void setElementId(const ElementId& id) { m_elementId = id; }
    constexpr void setIndex(int index) { m_index = index; }
    friend constexpr bool operator<(const IndexPlusElementId& a, const IndexPlusElementId& b) {
        return a.m_index < b.m_index;
    }

private:
    int m_index = -1;
    ElementId m_elementId;
};

class ElementIdIntPair {
public:
    BEDROCK_PERSISTENT_VALUE(ElementIdIntPair)

    constexpr ElementIdIntPair() = default;
    constexpr ElementIdIntPair(ElementId id, int value) : m_elementId(id), m_int(value) {}

    constexpr const ElementId& getElementId() const { return m_elementId; }
    constexpr int getInt() const { return m_int; }
    constexpr void setElementId(const ElementId& id) { m_elementId = id; }
    constexpr void setInt(int value) { m_int = value; }
    friend constexpr auto operator<=>(const ElementIdIntPair&, const ElementIdIntPair&) = default;

private:
    ElementId m_elementId;
    int m_int = -1;
};

// What both sets have in common.
template <class Pair> class PairSet {
public:
    using Key = typename Pair::Key;
    using Other = typename Pair::Other;

    // Returns false, and does nothing, if the key is already present.
    bool insert(const Pair& pair) { return m_data.insert(pair).second; }
    bool insert(Key key, Other other) { return insert(Pair(key, other)); }
    void setOrInsert(Key key, Other other);
    void erase(Key key) { m_data.erase(Pair(key, Other(-1))); }
    void clear() { m_data.clear(); }

    bool contains(Key key) const { return m_data.contains(Pair(key, Other(-1))); }
    unsigned size() const { return m_data.size(); }
    bool empty() const { return m_data.empty(); }

    // These replace the array's content, in the order of the set. `skipInvalid` omits the id -1.
    void getIds(Arr<ElementId>* ids, bool skipInvalid = false) const;
    void getIndices(Arr<int>* indices) const;
    void appendIds(vmk::Set<ElementId>* ids, bool skipInvalid = false) const;
    void appendIndices(vmk::Set<int>* indices) const;

    // Walks the set: for (Iter i(set); !i.isDone(); i.increment()) …
    class Iter {
    public:
        explicit Iter(const PairSet& set) : m_set(&set) { initIter(); }
        void initIter() { m_position = m_set->m_data.begin(); }
        bool isDone() const { return m_position == m_set->m_data.end(); }
        void increment() { ++m_position; }
        const ElementId& getElementId() const { return m_position->getElementId(); }
        int getIndex() const { return m_position->getIndex(); }
        // Takes the position of another walk over the same set.
        void assign(const Iter& other);

    private:
        const PairSet* m_set;
        typename vmk::Set<Pair>::const_iterator m_position;
    };

protected:
    const Pair* find(Key key) const;

    vmk::Set<Pair> m_data;
};
extern template class PairSet<ElementIdPlusIndex>;
extern template class PairSet<IndexPlusElementId>;

class ElementIdIndexPairSet : public PairSet<ElementIdPlusIndex> {
public:
    BEDROCK_PERSISTENT_VALUE(ElementIdIndexPairSet)

    // Leaves `index` alone when the id is not there.
    Err lookupIndex(ElementId id, int* index) const;
    // Finds the lowest id with that index, or -1. For repeated lookups pass an `inverse`: the first call
    // fills it and later ones search it, even after this set has changed.
    Err lookupId(int index, ElementId* id, Owner<vmk::Set<IndexPlusElementId>>* inverse = nullptr) const;

    // Either array may be null.
    void appendAll(Arr<ElementId>* ids, Arr<int>* indices) const;
    void dump(ADumpContext& dc) const;
};
using ElementIdIndexPairSetIter = ElementIdIndexPairSet::Iter;

class IndexElementIdPairSet : public PairSet<IndexPlusElementId> {
public:
    BEDROCK_PERSISTENT_VALUE(IndexElementIdPairSet)

    // Leaves `id` alone when the index is not there.
    Err lookupId(int index, ElementId* id) const;
    // The lowest index with that id, 0 when there is none.
    Err lookupIndex(ElementId id, int* index) const;

    void dump(ADumpContext& dc) const;
};
using IndexElementIdPairSetIter = IndexElementIdPairSet::Iter;
