// The edge adjacency of a triangle mesh. Each undirected edge has two slots, one for the triangle on each
// side: slot 0 (false) for the one that runs along it from the smaller to the larger vertex, slot 1 (true)
// for the other.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Ownership/RefPtr.h"

struct MeshGraphEdgeData {
    static constexpr int None = -1;

    ThreadSafeReferenceCount& getRefCt() { return referenceCount; }

    ThreadSafeReferenceCount referenceCount;
    int thirdVertex[2] = {None, None};
    int faceId[2] = {None, None};
};

// By the neighbouring vertex. Both ends of an edge share its data.
using MeshGraphAdjacency = vmk::Map<int, RefPtr<MeshGraphEdgeData>>;
// By vertex. A vertex keeps its entry when it loses its last edge.
using MeshGraph = vmk::Map<int, MeshGraphAdjacency>;

namespace GraphUtil {
// Adds an edge with empty slots, unless it exists. `result`, if given, receives the entry of `v` in the
// adjacency of `u` and whether it is new.
void addEdge(MeshGraph& graph, int u, int v, std::pair<MeshGraphAdjacency::iterator, bool>* result = nullptr);
} // namespace GraphUtil

namespace MeshGraphUtil {
// Records the triangle on its three edges, overwriting what their slots held.
void addFace(MeshGraph& graph, int u, int v, int w, int faceId);
// Takes the triangle off its three edges. If (v, w) was a boundary edge, the edge (u, v) is removed unless
// another triangle uses it. Warns of a missing edge or triangle, and goes on.
void removeEdgeFace(MeshGraph& graph, int u, int v, int w);
} // namespace MeshGraphUtil

// Reads and writes the slots of the edge at an iterator of an adjacency.
class MeshGraphFaceAccessor {
public:
    using Edge = MeshGraphAdjacency::const_iterator;

    static int getFaceId(Edge edge, bool slot) { return edge->second->faceId[slot]; }
    static int getThirdVertex(Edge edge, bool slot) { return edge->second->thirdVertex[slot]; }
    static void setFaceId(MeshGraphAdjacency::iterator edge, bool slot, int faceId) {
        edge->second->faceId[slot] = faceId;
    }
    static void setThirdVertex(MeshGraphAdjacency::iterator edge, bool slot, int vertex) {
        edge->second->thirdVertex[slot] = vertex;
    }

    static bool isBoundary(Edge edge) { return isThirdVertexOnEdge(edge, MeshGraphEdgeData::None, nullptr); }
    // On a hit `slot`, if given, receives the first slot that holds the value.
    static bool isFaceIdOnEdge(Edge edge, int faceId, bool* slot) {
        return holds(edge->second->faceId, faceId, slot);
    }
    static bool isThirdVertexOnEdge(Edge edge, int vertex, bool* slot) {
        return holds(edge->second->thirdVertex, vertex, slot);
    }
    // Whether a triangle that runs from `a` to `b` uses slot 0.
    static bool isPrimaryOrientation(int a, int b) { return a < b; }

private:
    static bool holds(const int (&values)[2], int value, bool* slot);
};
