// Conversions between arrays of points. Each replaces the contents of `out`. A null reference warns and
// changes nothing.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

class XYZConversion {
public:
    static void converVec3dstoXYZArr(const Arr<double[3]>& points, Arr<XYZ>& out);
    static void convertXYZArrToVec3ds(const Arr<XYZ>& points, Arr<double[3]>& out);
    // These two drop z.
    static void projectVec3dsToVec2ds(const Arr<double[3]>& points, Arr<double[2]>& out);
    static void projectXYZArrToVec2ds(const Arr<XYZ>& points, Arr<double[2]>& out);
};
