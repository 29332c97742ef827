/*
 * Passes comparisons and the triple product of XYZ on to the array functions of VecUtil.h.
 */
#include "Bedrock/Geometry/Vectors/XYZ.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"

BEDROCK_DEFINE_PERSISTENT(XYZ) { DD_ENTRY_AS(m_coordinates, "m_xyz"); }

bool almostEqual(const XYZ& a, const XYZ& b) { return vecAlmostEqual(a, b); }

double tripleProduct(const XYZ& a, const XYZ& b, const XYZ& c) { return vecVolume(c, a, b); }

int vecsAreParallelApprox(const XYZ& a, const XYZ& b) { return vecsAreParallel(a, b); }

int vecsAreParallelExact(const XYZ& a, const XYZ& b) {
    // The pointers pick the array overload; passing a and b would call this function again.
    return vecsAreParallelExact(a.asVec3dPtr(), b.asVec3dPtr());
}
