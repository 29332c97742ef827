/*
 * Copies arrays of points between XYZ, double[3] and double[2] through one template, with the
 * output type deciding how many coordinates are kept.
 */
#include "Bedrock/Geometry/Vectors/XYZConversion.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"

namespace {

template <class From, class To>
void copyCoordinates(const Arr<From>& points, Arr<To>& out, const char* warning,
                     SourcePlace place = SourcePlace::current()) {
    if (isAnyNull(points, out)) return dbgWarn(warning, DbgWarnSeverity::Warn, place);
    // For double[2] this is 16 / 8 = 2, so z is never read; for XYZ and double[3] it is 24 / 8 =
    // 3.
    constexpr int dimensions = sizeof(To) / sizeof(double);
    // Sizing the output first makes each index below valid and drops surplus points of an earlier
    // result.
    out.resize(points.size());
    for (int i = 0; i < out.size(); ++i)
        for (int axis = 0; axis < dimensions; ++axis) out[i][axis] = points[i][axis];
}

} // namespace

void XYZConversion::converVec3dstoXYZArr(const Arr<double[3]>& points, Arr<XYZ>& out) {
    copyCoordinates(points, out, "Invalid input for XYZConversion::converVec3dstoXYZArr");
}

void XYZConversion::convertXYZArrToVec3ds(const Arr<XYZ>& points, Arr<double[3]>& out) {
    copyCoordinates(points, out, "Invalid input for XYZConversion::convertXYZArrToVec3ds");
}

void XYZConversion::projectVec3dsToVec2ds(const Arr<double[3]>& points, Arr<double[2]>& out) {
    copyCoordinates(points, out, "Invalid input for SiteSurface::projectVec3dsToVec2ds");
}

void XYZConversion::projectXYZArrToVec2ds(const Arr<XYZ>& points, Arr<double[2]>& out) {
    copyCoordinates(points, out, "Invalid input for XYZConversion::projectXYZArrToVec2ds");
}
