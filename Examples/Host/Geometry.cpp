// Points in a frame: a window opening is given in the coordinates of its wall, placed in the model and
// bounded.
#include "Host.h"

#include "Bedrock/Geometry/Bounds/Outline.h"
#include "Bedrock/Geometry/Transforms/Frame.h"
#include "Bedrock/Geometry/Transforms/Trf.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"
#include "Bedrock/Numerics/Fitting/AffineSpan.h"
#include "Bedrock/Numerics/Fitting/PointView.h"
#include "Bedrock/Numerics/Matrices/LinearSolvers.h"

#include <cstdio>

namespace {

void fitPlane(const Arr<XYZ>& points, const XYZ& expectedNormal) {
    AffineSpan span;
    const Err err =
        findAffineSpanOfPoints(PointView(points), Tolerance::Length, &span, /*maxDistance=*/nullptr);
    // Two dimensions mean that the corners lie in a plane within the length tolerance. The third
    // basis vector is then the plane's normal.
    if (!check(!failed(err) && span.dimension() == 2, "the corners lie in a plane")) return;
    const XYZ normal(span.basis()[2]);
    std::printf("  the plane through its corners has the normal (%.3f, %.3f, %.3f)\n", normal.x(), normal.y(),
                normal.z());
    // A plane has two opposite normals and the fit may give either, so any nonzero answer will do.
    check(vecsAreParallel(normal, expectedNormal) != 0, "that is the plane of the wall");
}

// Each row holds one wall's equation, with the right-hand sides 10 and 2. Adding the rows gives 3x
// = 12, so x = 4 and y = 6. Parallel walls would make the matrix singular.
void intersectWalls() {
    Matrix walls(2, 2);
    walls(0, 0) = 1;
    walls(0, 1) = 1;
    walls(1, 0) = 2;
    walls(1, 1) = -1;
    Arr<double> corner;
    if (!check(!failed(solveLU(walls, {10, 2}, &corner)), "the walls are not parallel")) return;
    std::printf("Walls along x + y = 10 and 2x - y = 2 meet at (%g, %g)\n", corner[0], corner[1]);
    check(almostEqual(corner[0], 4) && almostEqual(corner[1], 6), "the corner lies on both walls");
}

} // namespace

void showGeometry() {
    Frame wall;
    wall.setOrigin(XYZ(10, 0, 0));
    Trf turn;
    // The axis passes through the wall's origin, so the origin stays at (10, 0, 0) and only the
    // axes turn. The corner (2, 0, 3) comes to (10 + 2 cos 30°, 2 sin 30°, 3), about (11.732, 1,
    // 3).
    turn.setToRotationAtPoint(wall.origin(), XYZ::basisZ(), Pi / 6);
    wall.transform(turn);

    Trf toModel;
    Trf toWall;
    wall.getTransformFromCanonical(toModel);
    if (!check(!failed(wall.getTransformToCanonical(toWall)), "the wall's axes are independent")) return;

    std::puts("A window in a wall that starts at (10, 0, 0) and runs at 30 degrees");
    Outline bounds;
    Arr<XYZ> corners;
    for (const XYZ& corner : {XYZ(2, 0, 3), XYZ(6, 0, 3), XYZ(6, 0, 7), XYZ(2, 0, 7)}) {
        XYZ placed;
        toModel.transformPoint(corner, placed);
        bounds.addPoint(placed);
        corners.push_back(placed);
        std::printf("  (%g, %g, %g) in the wall is (%.3f, %.3f, %.3f) in the model\n", corner.x(), corner.y(),
                    corner.z(), placed.x(), placed.y(), placed.z());
        // This overwrites placed, so the bounds and the list must have taken the model point
        // before.
        toWall.transformPoint(placed, placed);
        check(almostEqual(placed, corner), "the corner maps back into the wall");
    }
    const XYZ size = bounds.getMaximumPoint() - bounds.getMinimumPoint();
    std::printf("  its bounding box measures %.3f x %.3f x %.3f\n", size.x(), size.y(), size.z());
    // The window is 4 wide and 4 high. Turned by 30 degrees, its width spans 4 cos 30° = 3.464 in
    // x and 4 sin 30° = 2 in y.
    check(almostEqual(size, XYZ(4 * std::cos(Pi / 6), 2, 4)), "the box fits the window");

    fitPlane(corners, XYZ(wall.basis()[1]));
    intersectWalls();
}
