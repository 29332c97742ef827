// Two union-find structures. Even their queries write, so one thread uses an object at a time.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Containers/VMKxtree.h"

// Classes of the values 0 to numValues - 1, each represented by its king. A value out of range warns and
// changes nothing.
class DisjointIntSets {
public:
    enum SetsMode : int {
        AllClasses = 0,
        UnitedClasses = 1, // without the values that took part in no union
        IndexedByKing = 2, // numValues sets, of which those of other values than kings are empty
    };

    explicit DisjointIntSets(int numValues);

    int findKing(int value); // -1 for a value out of range
    void makeUnion(int x, int y);
    // Returns the classes in the order of their kings. Before the first union no class is reported.
    Arr<vmk::Set<int>> getAllSets(int mode);

private:
    bool contains(int value) const { return value >= 0 && value < m_king.size(); }

    bool m_madeUnion = false;
    Arr<bool> m_joined;
    Arr<int> m_king;
    Arr<int> m_rank;
};

// Classes of the nodes 0 to numNodes - 1, which have positions on a line of which only differences are known.
// Nodes are not checked.
class EquivalenceRelationTracker {
public:
    explicit EquivalenceRelationTracker(int numNodes);

    int findRoot(int node);
    // Returns position(node) - position(root).
    double getOffset(int node);
    // Records position(a) - position(b) = difference. Does nothing, even for a contradiction, if both are in
    // one class.
    void unionNodes(int a, int b, double difference);

private:
    void unionRoots(int rootA, int rootB, double difference);

    Arr<int> m_parents;    // for a root: -(rank + 1)
    Arr<double> m_offsets; // from the parent
};
