// Finds the connected regions of equally labelled pixels, and traces their outlines and holes.
//
//     PixelatedDomainAnalyzer analyzer(numPixels, roomOfPixel, PixelatedDomainAnalyzer::bDefaultMergeTouchingLoops);
//     PixelLabelToDomainsMap rooms;
//     if (failed(analyzer.analyze(rooms))) return;
//
// The results are grid coordinates; a PlanarPixelGrid of the same size turns them into positions.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Numerics/Pixels/PixelatedDomain.h"

// Domains and holes are in the order of their first boundary pixels, row by row.
using PixelLabelToDomainsMap = vmk::Map<int, Arr<PixelatedDomain>>;

class PixelLabeler {
public:
    virtual ~PixelLabeler() = default;
    // Called once for each pixel, row by row. `label` arrives as UNSET_PIXEL_LABEL, which puts the pixel in
    // no domain; any other label must not be negative. A failure ends the analysis.
    virtual Err computePixelLabel(const int pixelCoords[2], int& label) const = 0;
};

// Watches the tracing.
class PixelDebugDrawer {
public:
    virtual bool debugDrawingIsEnabled() const { return false; }
    virtual void
    drawPixel(const int pixelCoords[2]) const = 0; // for the labeller's use; the analyzer never calls it
    virtual void drawLoopVertex(const int vertexCoords[2]) const = 0;

protected:
    ~PixelDebugDrawer() = default;
};

class PixelatedDomainAnalyzer {
public:
    static constexpr int UNSET_PIXEL_LABEL = -1;
    static constexpr int INVALID_PIXEL_LABEL = -2; // of all positions outside the grid
    static constexpr bool bDefaultMergeTouchingLoops = false;
    // Set this in a debugger to have each result checked against the counted pixels.
    static bool s_bValidatePixelLabelToDomainsMap;

    // The edges of a pixel, each walked counter-clockwise.
    enum PixelEdgeType { PET_Bottom, PET_Right, PET_Top, PET_Left };
    // How a boundary goes on behind an edge; None for an edge inside a region.
    enum PixelTurnDir { PTD_None, PTD_Right, PTD_Straight, PTD_Left };

    PixelatedDomainAnalyzer() = default;
    PixelatedDomainAnalyzer(const int numPixels[2], const PixelLabeler& labeler, bool mergeTouchingLoops) {
        initialize(numPixels, labeler, mergeTouchingLoops);
    }
    PixelatedDomainAnalyzer(const PixelatedDomainAnalyzer&) = default;
    PixelatedDomainAnalyzer& operator=(const PixelatedDomainAnalyzer&) = default;
    virtual ~PixelatedDomainAnalyzer() = default;

    // Prepares one analysis; `labeler` must outlive it. With `mergeTouchingLoops`, pixels that meet only at a
    // corner are connected. Refuses a grid without pixels, or with more edges than an int can count.
    Err initialize(const int numPixels[2], const PixelLabeler& labeler, bool mergeTouchingLoops);
    // Call it after initialize(), which drops the drawer.
    void assignDebugPixelDrawer(const PixelDebugDrawer* drawer) { m_pDebugDrawer = drawer; }
    // A failure or an exception leaves `result` empty and the analyzer invalid. Initialize again before a
    // second call.
    Err analyze(PixelLabelToDomainsMap& result);

    bool isValid() const { return m_bValid; }
    static bool isPixelLabelValid(int label) { return label >= UNSET_PIXEL_LABEL; }
    static PixelEdgeType getNextPixelEdgeType(PixelEdgeType edge) { return PixelEdgeType((edge + 1) % 4); }
    static PixelEdgeType getPrevPixelEdgeType(PixelEdgeType edge) { return PixelEdgeType((edge + 3) % 4); }

private:
    struct PixelEdgeInfo {
        static constexpr int Untraced = -1;

        int m_loopIdx = Untraced; // among the loops of the pixel's label
        PixelTurnDir m_turnDir = PTD_None;
    };
    struct PixelInfo {
        int m_label = UNSET_PIXEL_LABEL;
        PixelEdgeInfo m_edgeInfos[4];
    };
    struct PixelEdge {
        IntVec2d pixel;
        PixelEdgeType type;

        bool operator==(const PixelEdge&) const = default;
    };

    void clear();
    PixelInfo& infoAt(IntVec2d pixel) { return m_pixelInfos[pixel[1] * m_numPixels[0] + pixel[0]]; }
    PixelEdgeInfo& infoAt(PixelEdge edge) { return infoAt(edge.pixel).m_edgeInfos[edge.type]; }
    int getPixelLabel(IntVec2d pixel);

    Err findDomains(PixelLabelToDomainsMap& result);
    Err labelPixels();
    void preparePixelInfosForLoopTracing();
    PixelTurnDir getTurnDir(PixelEdge edge);
    PixelEdge findNextPixelEdgeInLoop(PixelEdge edge);
    PixelatedLoop traceBoundaryLoop(PixelEdge start, int loopIdx);
    Arr<PixelatedDomain> traceDomains(const Arr<IntVec2d>& boundaryPixels);
    int findLoopToTheLeft(IntVec2d pixel);
    bool validatePixelLabelToDomainsMap(const PixelLabelToDomainsMap& result) const;

    bool m_bMergeTouchingLoops = bDefaultMergeTouchingLoops;
    IntVec2d m_numPixels;
    vmk::Map<int, int> m_pixelLabelCounts;
    vmk::Map<int, Arr<IntVec2d>>
        m_boundaryPixelsPerLabel; // row by row; a map, because labels may be element ids
    const PixelLabeler* m_pPixelLabeler = nullptr;
    Arr<PixelInfo> m_pixelInfos;
    const PixelDebugDrawer* m_pDebugDrawer = nullptr;
    bool m_bValid = false;
};
