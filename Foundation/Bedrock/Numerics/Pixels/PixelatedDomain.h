// The regions that PixelatedDomainAnalyzer finds, and their boundaries in the vertex coordinates of a
// PlanarPixelGrid.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Values/Err.h"
#include "Bedrock/Numerics/Pixels/IntVec2d.h"

// A closed walk along the grid lines, with one vertex for each unit edge. Its region lies on its left.
class PixelatedLoop {
public:
    void clear();

    int getNumVertices() const { return m_vertices.size(); }
    const Arr<int[2]>& getPixelCoordsOfVertices() const { return m_vertices; }
    bool isCCW() const { return m_bIsCCW; }
    // The area inside the loop, whatever those pixels hold.
    int getNumContainedPixels() const { return m_numContainedPixels; }

    // Tells whether the walk between two different vertices is straight. `isMaximal`, if given, receives
    // whether it is straight and has a corner at each end.
    bool isEdgeChainCollinear(int startVertIdx, int endVertIdx, bool reverse,
                              bool* isMaximal = nullptr) const;

private:
    friend class PixelatedDomainAnalyzer;

    Arr<int[2]> m_vertices;
    bool m_bIsCCW = false;
    int m_numContainedPixels = 0;
};

// A connected region. Loop 0 is its counter-clockwise outline; the others are its holes and run clockwise.
class PixelatedDomain {
public:
    void clear() { m_boundaryLoops.clear(); }

    const Arr<PixelatedLoop>& getBoundaryLoops() const { return m_boundaryLoops; }
    // These warn and return 0 for a domain without loops.
    int getNumContainedPixels() const;
    int getNumEdgesInBoundary() const;

    // Refuses the outline with InvalidInput.
    Err removeInnerLoop(int loopIdx);

private:
    friend class PixelatedDomainAnalyzer;

    Arr<PixelatedLoop> m_boundaryLoops;
};

// Walks a loop, which must outlive it. "Next" and "previous" follow the walking direction, and indices wrap.
// On an empty loop all indices and coordinates are zero.
class PixelatedLoopTraverser {
public:
    PixelatedLoopTraverser(const PixelatedLoop& loop, bool reverse);

    bool getReverseFlag() const { return m_bReverse; }
    int getVertIdx() const { return m_vertIdx; }
    int getNextVertIdx() const { return wrapped(m_bReverse ? m_vertIdx - 1 : m_vertIdx + 1); }
    int getPrevVertIdx() const { return wrapped(m_bReverse ? m_vertIdx + 1 : m_vertIdx - 1); }
    IntVec2d getVertCoords() const { return coordsAt(m_vertIdx); }
    IntVec2d getNextVertCoords() const { return coordsAt(getNextVertIdx()); }
    IntVec2d getPrevVertCoords() const { return coordsAt(getPrevVertIdx()); }
    IntVec2d getNextEdgeDir() const { return getNextVertCoords() - getVertCoords(); }
    IntVec2d getPrevEdgeDir() const { return getVertCoords() - getPrevVertCoords(); }
    int getNumEdgesToVertex(int vertIdx) const;
    bool isAtStartOfCollinearChain() const { return getNextEdgeDir() != getPrevEdgeDir(); }

    PixelatedLoopTraverser& setVertIdx(int vertIdx);
    PixelatedLoopTraverser& moveToNext() { return setVertIdx(getNextVertIdx()); }
    PixelatedLoopTraverser& moveToPrev() { return setVertIdx(getPrevVertIdx()); }
    PixelatedLoopTraverser& resetToStartOfLoop() { return setVertIdx(0); }
    // Moves on to the next corner.
    void moveToEndOfCollinearChain();

private:
    int wrapped(int vertIdx) const;
    IntVec2d coordsAt(int vertIdx) const;

    const PixelatedLoop* m_pLoop;
    bool m_bReverse;
    int m_numVerts = 0;
    int m_vertIdx = 0;
    int m_maxChainSteps = 0;
};
