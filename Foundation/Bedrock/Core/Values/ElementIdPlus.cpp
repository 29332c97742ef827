/*
 * Keeps pairs of an element id and an index in sets that are ordered by one of the two, the key.
 * PairSet holds what both directions share; the two derived sets add lookups that report success
 * or failure. Searching by key uses the order of the set, while searching by the other field walks
 * through the pairs or, in one case, uses an inverse set that the caller keeps.
 */
#include "Bedrock/Core/Values/ElementIdPlus.h"

#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

template <class Pair> void PairSet<Pair>::setOrInsert(Key key, Other other) {
    const auto [position, isNew] = m_data.insert(Pair(key, other));
    // The elements of a set are constant for their order, in which the other field has no part.
    if (!isNew) const_cast<Pair&>(*position) = Pair(key, other);
}

template <class Pair> const Pair* PairSet<Pair>::find(Key key) const {
    // Only the key takes part in the order, so the -1 in the other field has no effect on the
    // search.
    const auto found = m_data.find(Pair(key, Other(-1)));
    return found == m_data.end() ? nullptr : &*found;
}

// Replaces what the array held, unlike appendIds, which adds to its set. Two pairs with the same
// id give two entries here but one there.
template <class Pair> void PairSet<Pair>::getIds(Arr<ElementId>* ids, bool skipInvalid) const {
    ids->clear();
    for (const Pair& pair : m_data)
        if (!skipInvalid || pair.getElementId() != ElementId()) ids->appendOne(pair.getElementId());
}

template <class Pair> void PairSet<Pair>::getIndices(Arr<int>* indices) const {
    indices->clear();
    for (const Pair& pair : m_data) indices->appendOne(pair.getIndex());
}

template <class Pair> void PairSet<Pair>::appendIds(vmk::Set<ElementId>* ids, bool skipInvalid) const {
    for (const Pair& pair : m_data)
        if (!skipInvalid || pair.getElementId() != ElementId()) ids->insert(pair.getElementId());
}

template <class Pair> void PairSet<Pair>::appendIndices(vmk::Set<int>* indices) const {
    for (const Pair& pair : m_data) indices->insert(pair.getIndex());
}

template <class Pair> void PairSet<Pair>::Iter::assign(const Iter& other) {
    // An iterator stays bound to its set: only the position is taken over, and one from another
    // set is refused with no change.
    if (m_set != other.m_set) return dbgAssertionFailed();
    m_position = other.m_position;
}

// The member templates are defined in this source file, so other sources can link only against
// these two instances. Both lines must follow the definitions, as an instantiation covers only
// members defined before it.
template class PairSet<ElementIdPlusIndex>;
template class PairSet<IndexPlusElementId>;

Err ElementIdIndexPairSet::lookupIndex(ElementId id, int* index) const {
    const ElementIdPlusIndex* const pair = find(id);
    // On failure the caller's index keeps its value, in contrast to
    // IndexElementIdPairSet::lookupIndex, which sets it to 0.
    if (!pair) return Err::Failure;
    if (index) *index = pair->getIndex();
    return Err::Success;
}

// Finds an id by its index, which is not the key here. A caller with many lookups passes an empty
// owner as inverse: the first call fills it and later calls search it. It is not updated when this
// set changes, so the caller must empty it then.
Err ElementIdIndexPairSet::lookupId(int index, ElementId* id,
                                    Owner<vmk::Set<IndexPlusElementId>>* inverse) const {
    ElementId result;
    if (inverse) {
        if (!*inverse) {
            *inverse = makeOwner<vmk::Set<IndexPlusElementId>>();
            // Where several pairs have the same index, the first in the order of ids gets into the
            // inverse set and the others are ignored.
            for (const ElementIdPlusIndex& pair : m_data)
                (*inverse)->insert(IndexPlusElementId(pair.getIndex(), pair.getElementId()));
        }
        const auto found = (*inverse)->find(IndexPlusElementId(index, ElementId()));
        if (found != (*inverse)->end()) result = found->getElementId();
    } else {
        for (const ElementIdPlusIndex& pair : m_data) {
            // A match with a negative id does not end the walk, so a later pair with the same
            // index can still supply a valid one.
            if (pair.getIndex() == index) result = pair.getElementId();
            if (result.asInteger() >= 0) break;
        }
    }
    // Written on failure too: when nothing matches, the caller gets the invalid id.
    if (id) *id = result;
    return result.asInteger() < 0 ? Err::Failure : Err::Success;
}

// Adds to both arrays in the same order, so entries added by one call correspond by position.
// Either array may be null.
void ElementIdIndexPairSet::appendAll(Arr<ElementId>* ids, Arr<int>* indices) const {
    for (const ElementIdPlusIndex& pair : m_data) {
        if (ids) ids->appendOne(pair.getElementId());
        if (indices) indices->appendOne(pair.getIndex());
    }
}

void ElementIdIndexPairSet::dump(ADumpContext& dc) const {
    dc.printf("ElementIdIndexPairSet::dump() size=%d\n", int(size()));
    int number = 0;
    for (const ElementIdPlusIndex& pair : m_data)
        dc.printf("   %d) id=%d index=%d\n", number++, pair.getElementId().asInteger(), pair.getIndex());
}

Err IndexElementIdPairSet::lookupId(int index, ElementId* id) const {
    const IndexPlusElementId* const pair = find(index);
    if (!pair) return Err::Failure;
    if (id) *id = pair->getElementId();
    return Err::Success;
}

// Walks all pairs, since the id is not the key; if several have the id, the first in the order of
// indices wins.
Err IndexElementIdPairSet::lookupIndex(ElementId id, int* index) const {
    for (const IndexPlusElementId& pair : m_data) {
        if (pair.getElementId() != id) continue;
        if (index) *index = pair.getIndex();
        return Err::Success;
    }
    // This 0 could also be a real index, so callers must look at the returned value.
    if (index) *index = 0;
    return Err::Failure;
}

void IndexElementIdPairSet::dump(ADumpContext& dc) const {
    dc.printf("IndexElementIdPairSet::dump() size=%d\n", int(size()));
    int number = 0;
    for (const IndexPlusElementId& pair : m_data)
        dc.printf("   %d) index=%d id=%d\n", number++, pair.getIndex(), pair.getElementId().asInteger());
}
