// How a view is broken: along one axis of its bounded space some regions are kept, and each is drawn shifted
// by its own offset, so that the stretches between them close up.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Core/Containers/Arr.h"

class BoundedSpace;
class Trf4;

// Minimum and maximum are fractions of the way from the lower to the upper bounding plane. The default is the
// whole extent, unshifted.
class ViewRegion {
public:
    BEDROCK_PERSISTENT_VALUE(ViewRegion)

    constexpr ViewRegion() = default;
    constexpr ViewRegion(double min, double max, double offset)
        : m_dMin(min), m_dMax(max), m_dOffset(offset) {}
    void assign(const ViewRegion& other) { *this = other; }

    double getMin() const { return m_dMin; }
    double getMax() const { return m_dMax; }
    double getOffset() const { return m_dOffset; }
    void setMin(double min) { m_dMin = min; }
    void setMax(double max) { m_dMax = max; }
    void setOffset(double offset) { m_dOffset = offset; }

    void dbgDump() const;

private:
    double m_dMin = 0;
    double m_dMax = 1;
    double m_dOffset = 0;
};

class ViewLayout {
public:
    BEDROCK_PERSISTENT_VALUE(ViewLayout)

    // The default has one default region, on axis 0.
    void clear() { *this = {}; }
    void assign(const ViewLayout& other) { *this = other; }

    // An axis outside 0 to 2 warns and is ignored; in a stored layout it raises Archive::CorruptData.
    void setDim(int axis);
    int getDim() const { return m_iDim; }
    bool isHorizontal() const { return m_iDim == 0; }
    bool isVertical() const { return m_iDim == 1; }

    // Regions must ascend; neither that nor the index is checked.
    int getNumRegions() const { return m_arrViewRegions.size(); }
    ViewRegion& getRegion(int index) { return m_arrViewRegions[index]; }
    const ViewRegion& getRegion(int index) const { return m_arrViewRegions[index]; }
    Arr<ViewRegion>& getRegions() { return m_arrViewRegions; }
    const Arr<ViewRegion>& getRegions() const { return m_arrViewRegions; }
    bool isViewBroken() const { return getNumRegions() >= 2; }
    // Clears the layout if only one region would remain. An index out of range is a fatal diagnostic.
    void removeRegion(int index);

    // These map points in the coordinates that `projection` produces; `scale` multiplies every offset. `out`
    // may be `in`. It is a copy of `in` if the view is not broken, and, after a warning, if NaN hides the
    // point's region.

    // A point of a stretch that is left out moves to the middle of the gap between the shifted regions.
    void wholeToBroken(double scale, const Trf4& projection, const BoundedSpace& space, const double in[3],
                       double out[3]) const;
    // Shifts the point as the given region is shifted, wherever it lies; AnyRegion is wholeToBroken. Another
    // index out of range is a fatal diagnostic.
    static constexpr int AnyRegion = -1;
    void wholeToBrokenForExport(double scale, const Trf4& projection, const BoundedSpace& space,
                                const double in[3], double out[3], int region) const;
    void brokenToWhole(double scale, const Trf4& projection, const BoundedSpace& space, const double in[3],
                       double out[3]) const;

    void dbgDump() const;

private:
    bool canMap() const;

    Arr<ViewRegion> m_arrViewRegions = {ViewRegion()};
    int m_iDim = 0;
};
