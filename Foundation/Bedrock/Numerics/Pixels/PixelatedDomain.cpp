/*
 * Measures pixel regions from their boundary loops and walks those loops edge by edge. A region's
 * area is that of its outline less that of its holes, and its boundary length is the number of
 * vertices, as each vertex starts one unit edge. A traverser holds a wrapping position on a loop
 * and its direction of travel; the collinearity test sends one from the start vertex to the end
 * vertex and looks for corners on the way.
 */
#include "Bedrock/Numerics/Pixels/PixelatedDomain.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"

namespace {
constexpr const char* noLoops = "Invalid PixelatedDomain: no boundary loops.";
}

void PixelatedLoop::clear() {
    m_vertices.clear();
    m_numContainedPixels = 0;
}

bool PixelatedLoop::isEdgeChainCollinear(int startVertIdx, int endVertIdx, bool reverse,
                                         bool* isMaximal) const {
    if (isMaximal) *isMaximal = false;
    // The traverser would wrap a bad index silently, so the range is checked here. On an empty
    // loop no index passes.
    const auto isVertex = [&](int index) { return index >= 0 && index < getNumVertices(); };
    if (!isVertex(startVertIdx) || !isVertex(endVertIdx) || startVertIdx == endVertIdx)
        return warnAndReturn(false, "Invalid input for PixelatedLoop::isEdgeChainCollinear.");

    PixelatedLoopTraverser walk(*this, reverse);
    // This must be read before the walk leaves the start vertex.
    const bool startsAtCorner = walk.setVertIdx(startVertIdx).isAtStartOfCollinearChain();
    // Only vertices strictly between the ends can spoil the chain. On a square of 2 by 2 pixels
    // with vertices 0 to 7 and corners at even indices, 0 to 2 is straight and maximal, 0 to 1 is
    // straight only, and 0 to 3 fails at the corner 2.
    while (walk.moveToNext().getVertIdx() != endVertIdx)
        if (walk.isAtStartOfCollinearChain()) return false;
    if (isMaximal) *isMaximal = startsAtCorner && walk.isAtStartOfCollinearChain();
    return true;
}

int PixelatedDomain::getNumContainedPixels() const {
    if (m_boundaryLoops.empty()) return warnAndReturn(0, noLoops);
    // Only the analyzer makes loops, so none is empty and the holes leave something over.
    int count = m_boundaryLoops[0].getNumContainedPixels();
    for (int hole = 1; hole < m_boundaryLoops.size(); ++hole)
        count -= m_boundaryLoops[hole].getNumContainedPixels();
    return count;
}

int PixelatedDomain::getNumEdgesInBoundary() const {
    if (m_boundaryLoops.empty()) return warnAndReturn(0, noLoops);
    int count = 0;
    for (const PixelatedLoop& loop : m_boundaryLoops) count += loop.getNumVertices();
    return count;
}

// The hole's pixels then count as part of the domain: a ring of 8 pixels around one empty pixel
// becomes 9.
Err PixelatedDomain::removeInnerLoop(int loopIdx) {
    if (loopIdx <= 0 || loopIdx >= m_boundaryLoops.size())
        return warnAndReturn(Err::InvalidInput, "Invalid input for PixelatedDomain::removeInnerLoop.");
    m_boundaryLoops.remove(loopIdx);
    return Err::Success;
}

PixelatedLoopTraverser::PixelatedLoopTraverser(const PixelatedLoop& loop, bool reverse)
    : m_pLoop(&loop), m_bReverse(reverse) {
    if (!m_pLoop) {
        dbgWarn("PixelatedLoopTraverser constructor: null pointer. Please file a SPR.");
        return;
    }
    m_numVerts = loop.getNumVertices();
    // The longest straight run occurs on a single row of pixels: 5 pixels have 12 vertices, and
    // (12 - 2) / 2 = 5. This bounds moveToEndOfCollinearChain, which on an empty loop would
    // otherwise never see the direction change.
    m_maxChainSteps = (m_numVerts - 2) / 2;
    if (m_numVerts < 4)
        dbgWarn("PixelatedLoopTraverser constructor: the input PixelatedLoop has fewer than four vertices. "
                "Please file a SPR.");
}

// With 8 vertices, going from 6 to 1 gives 1 - 6 = -5, which wraps to 3 edges forwards, or 5 in
// reverse.
int PixelatedLoopTraverser::getNumEdgesToVertex(int vertIdx) const {
    const int forwards = wrapped(vertIdx) - m_vertIdx;
    return wrapped(m_bReverse ? -forwards : forwards);
}

PixelatedLoopTraverser& PixelatedLoopTraverser::setVertIdx(int vertIdx) {
    m_vertIdx = wrapped(vertIdx);
    return *this;
}

void PixelatedLoopTraverser::moveToEndOfCollinearChain() {
    const IntVec2d direction = getNextEdgeDir();
    for (int steps = 0; steps < m_maxChainSteps && getNextEdgeDir() == direction; ++steps) moveToNext();
}

int PixelatedLoopTraverser::wrapped(int vertIdx) const {
    if (m_numVerts == 0) return 0;
    // The remainder takes the sign of the dividend, so -1 with 8 vertices gives -1 and needs the
    // correction to 7.
    const int rest = vertIdx % m_numVerts;
    return rest < 0 ? rest + m_numVerts : rest;
}

// Does not wrap, so the index must already be in range.
IntVec2d PixelatedLoopTraverser::coordsAt(int vertIdx) const {
    return m_numVerts == 0 ? IntVec2d() : IntVec2d(m_pLoop->getPixelCoordsOfVertices()[vertIdx]);
}
