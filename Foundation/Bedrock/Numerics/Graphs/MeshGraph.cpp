/*
 * Maintains the edges of a triangle mesh as triangles come and go. Adding a triangle creates the
 * edges it lacks and fills one slot on each, chosen by the direction in which it runs along the
 * edge. Removal finds the slot by the opposite vertex instead, so it does not depend on the
 * triangle's orientation.
 */
#include "Bedrock/Numerics/Graphs/MeshGraph.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <optional>

namespace {

using Accessor = MeshGraphFaceAccessor;
using Edge = MeshGraphAdjacency::iterator;

std::optional<Edge> findEdge(MeshGraph& graph, int u, int v) {
    // Uses find rather than operator[], so that looking for an edge does not create a vertex.
    const auto vertex = graph.find(u);
    if (vertex == graph.end()) return std::nullopt;
    const Edge edge = vertex->second.find(v);
    return edge == vertex->second.end() ? std::nullopt : std::optional(edge);
}

void setSlot(Edge edge, bool slot, int thirdVertex, int faceId) {
    Accessor::setThirdVertex(edge, slot, thirdVertex);
    Accessor::setFaceId(edge, slot, faceId);
}

void clearFace(const std::optional<Edge>& edge, int thirdVertex, const char* missingEdgeWarning) {
    if (!edge) return dbgWarn(missingEdgeWarning);
    bool slot = false;
    if (!Accessor::isThirdVertexOnEdge(*edge, thirdVertex, &slot))
        return dbgWarn("The expected face was not found!");
    setSlot(*edge, slot, MeshGraphEdgeData::None, MeshGraphEdgeData::None);
}

bool hasNoFace(Edge edge) {
    const int(&third)[2] = edge->second->thirdVertex;
    return third[0] == MeshGraphEdgeData::None && third[1] == MeshGraphEdgeData::None;
}

} // namespace

bool MeshGraphFaceAccessor::holds(const int (&slots)[2], int value, bool* slot) {
    if (slots[0] != value && slots[1] != value) return false;
    // If both slots hold the value, this gives slot 0.
    if (slot) *slot = slots[0] != value;
    return true;
}

void GraphUtil::addEdge(MeshGraph& graph, int u, int v, std::pair<Edge, bool>* result) {
    // Inserts a null pointer first, so data is allocated only for a new edge. The second entry
    // shares that data, and a slot written from one end is seen from the other.
    const std::pair<Edge, bool> entry = graph[u].insert({v, nullptr});
    if (entry.second) {
        entry.first->second = new MeshGraphEdgeData;
        graph[v][u] = entry.first->second;
    }
    if (result) *result = entry;
}

void MeshGraphUtil::addFace(MeshGraph& graph, int u, int v, int w, int faceId) {
    for (const auto& [from, to, third] : {std::tuple(u, v, w), std::tuple(v, w, u), std::tuple(w, u, v)}) {
        std::pair<Edge, bool> entry;
        GraphUtil::addEdge(graph, from, to, &entry);
        // The triangle (2, 5, 3) fills slot 0 of the edge 2-5, but slot 1 of 5-3 and 3-2, which it
        // runs along from the larger vertex. Neighbours of consistent orientation thus use
        // different slots.
        setSlot(entry.first, !Accessor::isPrimaryOrientation(from, to), third, faceId);
    }
}

void MeshGraphUtil::removeEdgeFace(MeshGraph& graph, int u, int v, int w) {
    constexpr char missingEdge[] = "An expected edge was not found in the graph";
    const std::optional<Edge> vw = findEdge(graph, v, w);
    // Must be read before the face is cleared, since afterwards the edge has an empty slot in any
    // case.
    const bool wasAtBoundary = vw && Accessor::isBoundary(*vw);
    clearFace(vw, u, missingEdge);
    clearFace(findEdge(graph, u, w), v, missingEdge);
    const std::optional<Edge> uv = findEdge(graph, u, v);
    clearFace(uv, w, "The expected edge was not found!");
    if (!wasAtBoundary || !uv || !hasNoFace(*uv)) return;
    // Both entries have to go, as each holds a reference to the edge data. The edges (v, w) and
    // (u, w) stay even if they have no triangle left.
    graph[u].erase(v);
    graph[v].erase(u);
}
