/*
 * Turns a labelled pixel grid into domains, each with an outline and its holes. After initialize()
 * has stored the grid and the labeller, analyze() labels the pixels, works out how the boundary
 * turns behind each pixel edge, and follows untraced edges round into closed loops. The edge infos
 * connect these steps: they hold the turn that the tracing follows and the index of the loop that
 * has used the edge. A counter-clockwise loop starts a new domain, and a clockwise one becomes a
 * hole of the domain to its left.
 */
#include "Bedrock/Numerics/Pixels/PixelatedDomainAnalyzer.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"

#include <climits>

namespace {

using Analyzer = PixelatedDomainAnalyzer;

// This table follows the order of PixelEdgeType, and the three below are indexed by it, so all
// must change together with the enum.
constexpr Analyzer::PixelEdgeType edgeTypes[] = {Analyzer::PET_Bottom, Analyzer::PET_Right, Analyzer::PET_Top,
                                                 Analyzer::PET_Left};
// The walking direction along each edge, which keeps the pixel on the left.
constexpr IntVec2d along[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
// The step to the neighbour on the other side of the edge.
constexpr IntVec2d across[] = {{0, -1}, {1, 0}, {0, 1}, {-1, 0}};
// From the pixel's coordinates to the vertex where the edge begins: the right edge of pixel (2, 3)
// runs from (3, 3) to (3, 4).
constexpr IntVec2d startVertexOffset[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};

bool isUsableGrid(const int numPixels[2]) {
    if (!numPixels || numPixels[0] < 1 || numPixels[1] < 1) return false;
    const Int64 nu = numPixels[0], nv = numPixels[1];
    // Counts the edges across both axes: a grid of 2 by 1 has 3 * 1 + 2 * 2 = 7. Int64 holds the
    // sum even for two sides of INT_MAX. There are at least twice as many edges as pixels, so the
    // pixel count and indices fit an int too.
    return (nu + 1) * nv + (nv + 1) * nu <= INT_MAX;
}

} // namespace

bool PixelatedDomainAnalyzer::s_bValidatePixelLabelToDomainsMap = false;

void PixelatedDomainAnalyzer::clear() { *this = PixelatedDomainAnalyzer(); }

Err PixelatedDomainAnalyzer::initialize(const int numPixels[2], const PixelLabeler& labeler,
                                        bool mergeTouchingLoops) {
    // Clearing first means that a refused call leaves the analyzer invalid instead of keeping its
    // former grid.
    clear();
    if (!isUsableGrid(numPixels) || isAnyNull(labeler))
        return informAndReturn(Err::InvalidInput, "Invalid input for PixelatedDomainAnalyzer::initialize.");
    m_bMergeTouchingLoops = mergeTouchingLoops;
    m_numPixels = IntVec2d(numPixels);
    m_pPixelLabeler = &labeler;
    m_bValid = true;
    return Err::Success;
}

Err PixelatedDomainAnalyzer::analyze(PixelLabelToDomainsMap& result) {
    // This comes before the checks, so a refused call also empties the map.
    if (!isAnyNull(result)) result.clear();
    if (!m_bValid || isAnyNull(result))
        return informAndReturn(Err::InvalidInput, "Invalid input for PixelatedDomainAnalyzer::analyze.");

    // Domains are collected here and swapped in at the end, so the caller never receives a partial
    // result.
    PixelLabelToDomainsMap found;
    try {
        if (failed(findDomains(found))) {
            clear();
            return Err::Failure;
        }
    } catch (...) {
        // Labels and counts may be half filled at this point. Clearing them makes analyze() refuse
        // until the next initialize().
        clear();
        throw;
    }
    result.swap(found);
    // A failed check only warns; the caller still gets the result and Success.
    if (s_bValidatePixelLabelToDomainsMap && !validatePixelLabelToDomainsMap(result))
        dbgWarn("Invalid PixelLabelToDomainsMap.");
    return Err::Success;
}

Err PixelatedDomainAnalyzer::findDomains(PixelLabelToDomainsMap& result) {
    if (const Err err = labelPixels(); failed(err)) return err;
    // All labels must be set by now, because a turn also depends on neighbours in the next row.
    preparePixelInfosForLoopTracing();
    for (const auto& [label, boundaryPixels] : m_boundaryPixelsPerLabel)
        result[label] = traceDomains(boundaryPixels);
    return Err::Success;
}

Err PixelatedDomainAnalyzer::labelPixels() {
    // Only clear() empties the pixel infos, so existing ones come from an earlier analysis.
    const bool isSecondAnalysis = !m_pixelInfos.empty();
    m_pixelInfos.resize(m_numPixels[0] * m_numPixels[1]);
    for (IntVec2d pixel; pixel[1] < m_numPixels[1]; ++pixel[1])
        for (pixel[0] = 0; pixel[0] < m_numPixels[0]; ++pixel[0]) {
            int label = UNSET_PIXEL_LABEL;
            if (failed(m_pPixelLabeler->computePixelLabel(pixel, label)))
                return informAndReturn(Err::Failure,
                                       "PixelLabeler returned an error; aborting pixelated domain analysis.");
            if (!isPixelLabelValid(label))
                return informAndReturn(Err::Failure,
                                       "Invalid input for PixelatedDomainAnalyzer::setPixelLabel.");
            // The edges are still marked as traced. New labels must not lead to loops that are traced in
            // part.
            if (isSecondAnalysis && label != UNSET_PIXEL_LABEL)
                return informAndReturn(Err::Failure, "No boundary loops for PixelatedDomain.");
            infoAt(pixel).m_label = label;
            ++m_pixelLabelCounts[label];
        }
    return Err::Success;
}

int PixelatedDomainAnalyzer::getPixelLabel(IntVec2d pixel) {
    const bool isInside =
        pixel[0] >= 0 && pixel[0] < m_numPixels[0] && pixel[1] >= 0 && pixel[1] < m_numPixels[1];
    // No pixel can carry the label for outside positions, so the rim of the grid is a boundary for
    // each labelled region.
    return isInside ? infoAt(pixel).m_label : INVALID_PIXEL_LABEL;
}

void PixelatedDomainAnalyzer::preparePixelInfosForLoopTracing() {
    m_boundaryPixelsPerLabel.clear();
    for (IntVec2d pixel; pixel[1] < m_numPixels[1]; ++pixel[1])
        for (pixel[0] = 0; pixel[0] < m_numPixels[0]; ++pixel[0]) {
            PixelInfo& info = infoAt(pixel);
            if (info.m_label == UNSET_PIXEL_LABEL) continue;
            bool isBoundaryPixel = false;
            for (const PixelEdgeType type : edgeTypes) {
                info.m_edgeInfos[type].m_turnDir = getTurnDir({pixel, type});
                isBoundaryPixel |= info.m_edgeInfos[type].m_turnDir != PTD_None;
            }
            // The scan order matters later: findLoopToTheLeft relies on pixels being visited row
            // by row and from left to right.
            if (isBoundaryPixel) m_boundaryPixelsPerLabel[info.m_label].push_back(pixel);
        }
}

// Looks at three neighbours. For the right edge of pixel (0, 0) they are (1, 0) across, (0, 1)
// ahead and (1, 1) diagonally. The same label across means no boundary. Otherwise, ahead and
// diagonal together turn right, ahead alone goes straight, and neither turns left. If only the
// diagonal matches, the pixels touch at a corner, and the merge option decides whether the walk
// crosses to it.
auto PixelatedDomainAnalyzer::getTurnDir(PixelEdge edge) -> PixelTurnDir {
    const int label = infoAt(edge.pixel).m_label;
    const auto continuesAt = [&](IntVec2d offset) { return getPixelLabel(edge.pixel + offset) == label; };
    if (continuesAt(across[edge.type])) return PTD_None;
    const bool continuesDiagonally = continuesAt(along[edge.type] + across[edge.type]);
    if (continuesAt(along[edge.type])) return continuesDiagonally ? PTD_Right : PTD_Straight;
    return continuesDiagonally && m_bMergeTouchingLoops ? PTD_Right : PTD_Left;
}

// The next edge begins at the vertex where this one ends. A right turn from the right edge of (0,
// 0) leads to the bottom edge of (1, 1), which starts at vertex (1, 1); a left turn stays on the
// same pixel. The edge must have a turn other than PTD_None.
auto PixelatedDomainAnalyzer::findNextPixelEdgeInLoop(PixelEdge edge) -> PixelEdge {
    const PixelTurnDir turn = infoAt(edge).m_turnDir;
    if (turn == PTD_Right)
        return {edge.pixel + along[edge.type] + across[edge.type], getPrevPixelEdgeType(edge.type)};
    if (turn == PTD_Straight) return {edge.pixel + along[edge.type], edge.type};
    return {edge.pixel, getNextPixelEdgeType(edge.type)};
}

// Each boundary edge has one successor and one predecessor, so the walk comes back to its start.
PixelatedLoop PixelatedDomainAnalyzer::traceBoundaryLoop(PixelEdge start, int loopIdx) {
    PixelatedLoop loop;
    Int64 signedArea = 0;
    PixelEdge edge = start;
    do {
        const IntVec2d vertex = edge.pixel + startVertexOffset[edge.type];
        loop.m_vertices.append(&vertex.asIntCoords(), 1);
        if (m_pDebugDrawer && m_pDebugDrawer->debugDrawingIsEnabled()) m_pDebugDrawer->drawLoopVertex(vertex);
        // This also marks the edge as traced, so traceDomains does not start a second loop from
        // it.
        infoAt(edge).m_loopIdx = loopIdx;
        // Sums x times the change in y, so only right and left edges count. Pixel (2, 3) alone
        // gives 3 - 2 = 1. Clockwise loops come out negative, which gives the orientation as well
        // as the area.
        signedArea += along[edge.type][1] * vertex[0];
        edge = findNextPixelEdgeInLoop(edge);
    } while (edge != start);
    loop.m_bIsCCW = signedArea > 0;
    loop.m_numContainedPixels = int(loop.m_bIsCCW ? signedArea : -signedArea);
    return loop;
}

Arr<PixelatedDomain> PixelatedDomainAnalyzer::traceDomains(const Arr<IntVec2d>& boundaryPixels) {
    Arr<PixelatedDomain> domains;
    // Indexed by the loop index stored in the edge infos. The size before the push below is
    // therefore the index of the new loop.
    Arr<int> domainOfLoop;
    for (const IntVec2d& pixel : boundaryPixels)
        for (const PixelEdgeType type : edgeTypes) {
            const PixelEdgeInfo& edge = infoAt(PixelEdge{pixel, type});
            if (edge.m_turnDir == PTD_None || edge.m_loopIdx != PixelEdgeInfo::Untraced) continue;
            PixelatedLoop loop = traceBoundaryLoop({pixel, type}, domainOfLoop.size());
            // For an outline this is the index of the domain that the next line adds.
            const int domain = loop.isCCW() ? domains.size() : domainOfLoop[findLoopToTheLeft(pixel)];
            if (loop.isCCW()) domains.extend(1);
            domains[domain].m_boundaryLoops.push_back(std::move(loop));
            domainOfLoop.push_back(domain);
        }
    return domains;
}

// A hole is first met at a pixel below it. The boundary to the left of that pixel belongs to the same domain,
// and its loop has been traced: an outline begins at a bottom edge in this row or below, another hole below
// this row.
int PixelatedDomainAnalyzer::findLoopToTheLeft(IntVec2d pixel) {
    // In a ring around pixel (1, 1), the hole is first met at the top edge of (1, 0). Its left
    // edge is not a boundary, so the search moves to (0, 0) and finds the outline there. It stops
    // at the rim of the grid at the latest.
    PixelEdge edge = {pixel, PET_Left};
    while (infoAt(edge).m_turnDir == PTD_None) edge.pixel += across[PET_Left];
    return infoAt(edge).m_loopIdx;
}

bool PixelatedDomainAnalyzer::validatePixelLabelToDomainsMap(const PixelLabelToDomainsMap& result) const {
    // The counts were taken while labelling and do not depend on the tracing. A hole that was lost
    // would show here: a ring of 8 pixels would be measured as 9.
    for (const auto& [label, expected] : m_pixelLabelCounts) {
        if (label == UNSET_PIXEL_LABEL) continue;
        const auto domains = result.find(label);
        if (domains == result.end()) return false;
        int count = 0;
        for (const PixelatedDomain& domain : domains->second) {
            const Arr<PixelatedLoop>& loops = domain.getBoundaryLoops();
            for (int i = 0; i < loops.size(); ++i)
                if (loops[i].isCCW() != (i == 0)) return false;
            if (domain.getNumContainedPixels() <= 0) return false;
            count += domain.getNumContainedPixels();
        }
        if (count != expected) return false;
    }
    return true;
}
