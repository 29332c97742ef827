// Points in a frame: a window opening is given in the coordinates of its wall, placed in the model and bounded.
#include "Host.h"

#include "Bedrock/Geometry/Bounds/Outline.h"
#include "Bedrock/Geometry/Transforms/Frame.h"
#include "Bedrock/Geometry/Transforms/Trf.h"

#include <cstdio>

void showGeometry() {
    Frame wall;
    wall.setOrigin(XYZ(10, 0, 0));
    Trf turn;
    turn.setToRotationAtPoint(wall.origin(), XYZ::basisZ(), Pi / 6);
    wall.transform(turn);

    Trf toModel;
    Trf toWall;
    wall.getTransformFromCanonical(toModel);
    if (!check(!failed(wall.getTransformToCanonical(toWall)), "the wall's axes are independent")) return;

    std::puts("A window in a wall that starts at (10, 0, 0) and runs at 30 degrees");
    Outline bounds;
    for (const XYZ& corner : {XYZ(2, 0, 3), XYZ(6, 0, 3), XYZ(6, 0, 7), XYZ(2, 0, 7)}) {
        XYZ placed;
        toModel.transformPoint(corner, placed);
        bounds.addPoint(placed);
        std::printf("  (%g, %g, %g) in the wall is (%.3f, %.3f, %.3f) in the model\n", corner.x(), corner.y(),
                    corner.z(), placed.x(), placed.y(), placed.z());
        toWall.transformPoint(placed, placed);
        check(almostEqual(placed, corner), "the corner maps back into the wall");
    }
    const XYZ size = bounds.getMaximumPoint() - bounds.getMinimumPoint();
    std::printf("  its bounding box measures %.3f x %.3f x %.3f\n", size.x(), size.y(), size.z());
    check(almostEqual(size, XYZ(4 * std::cos(Pi / 6), 2, 4)), "the box fits the window");
}
