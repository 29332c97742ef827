/*
 * Keeps classes as trees of parent links, which each lookup flattens by pointing the nodes it
 * passes directly at the root. A union links the root of lower rank below the other; on a tie the
 * second argument's root wins and its rank grows. DisjointIntSets checks its values and can list
 * the classes, while EquivalenceRelationTracker also carries an offset along each link.
 */
#include "Bedrock/Numerics/Graphs/DisjointSets.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"

#include <algorithm>
#include <numeric>

DisjointIntSets::DisjointIntSets(int numValues) {
    if (numValues < 0)
        numValues = warnAndReturn(0, "Invalid input for DisjointIntSets constructor: numValues == 0.");
    m_joined.resize(numValues);
    m_rank.resize(numValues);
    m_king.resize(numValues);
    std::iota(m_king.begin(), m_king.end(), 0);
}

// Union by rank keeps the recursion below 32 levels, here and in findRoot.
int DisjointIntSets::findKing(int value) {
    if (!contains(value)) return warnAndReturn(-1, "Invalid input for DisjointIntSets::findKing().");
    if (m_king[value] != value) m_king[value] = findKing(m_king[value]);
    return m_king[value];
}

void DisjointIntSets::makeUnion(int x, int y) {
    if (!contains(x) || !contains(y)) return dbgWarn("Invalid input for DisjointIntSets::makeUnion().");
    // Set even if both values are equal or already in one class, as is the joined mark below. Thus
    // makeUnion(2, 2) makes {2} count as a united class.
    m_madeUnion = true;
    int loser = findKing(x), winner = findKing(y);
    if (m_rank[loser] > m_rank[winner]) std::swap(loser, winner);
    if (loser != winner && m_rank[loser] == m_rank[winner]) ++m_rank[winner];
    m_king[loser] = winner;
    m_joined[winner] = true;
}

Arr<vmk::Set<int>> DisjointIntSets::getAllSets(int mode) {
    Arr<vmk::Set<int>> byKing(m_king.size());
    for (int value = 0; m_madeUnion && value < m_king.size(); ++value) {
        const int king = findKing(value);
        // Only the mark of the current king matters; those of former kings are out of date but
        // never read.
        if (mode != UnitedClasses || m_joined[king]) byKing[king].insert(value);
    }
    if (mode == IndexedByKing) return byKing;
    Arr<vmk::Set<int>> classes;
    for (vmk::Set<int>& members : byKing)
        if (!members.empty()) classes.appendOne(std::move(members));
    return classes;
}

EquivalenceRelationTracker::EquivalenceRelationTracker(int numNodes)
    : m_parents(numNodes), m_offsets(numNodes) {
    std::ranges::fill(m_parents, -1);
}

int EquivalenceRelationTracker::findRoot(int node) {
    const int parent = m_parents[node];
    if (parent < 0) return node;
    // The recursion must come first: it makes the parent's offset relative to the root. A node 3
    // from its parent, which is 5 from the root, then gets 8. A root's own offset is 0.
    m_parents[node] = findRoot(parent);
    m_offsets[node] += m_offsets[parent];
    return m_parents[node];
}

double EquivalenceRelationTracker::getOffset(int node) {
    findRoot(node);
    return m_offsets[node];
}

void EquivalenceRelationTracker::unionNodes(int a, int b, double difference) {
    const int rootA = findRoot(a), rootB = findRoot(b);
    // Converts the difference of the nodes into that of their roots. With a difference of 10 and
    // offsets of 2 for a and 5 for b, it is 13.
    if (rootA != rootB) unionRoots(rootA, rootB, difference + m_offsets[b] - m_offsets[a]);
}

void EquivalenceRelationTracker::unionRoots(int rootA, int rootB, double difference) {
    // The more negative entry has the higher rank. Swapping the roots reverses the sign of the
    // difference, and the second call cannot swap again.
    if (m_parents[rootA] < m_parents[rootB]) return unionRoots(rootB, rootA, -difference);
    if (m_parents[rootA] == m_parents[rootB]) --m_parents[rootB];
    m_parents[rootA] = rootB;
    m_offsets[rootA] = difference;
}
