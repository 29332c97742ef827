/*
 * Checks the planar intersection functions and the box overlap functions against results that are
 * worked out separately. Random segments are compared with a brute-force distance or a clipping
 * calculation, and fixed cases cover collinear, nearly parallel, tiny and far-away input, where
 * rounding decides. One test switches the root order of circXLine2d through a journal directive;
 * that setting outlives a call, so the test also has to bring back the current order.
 */
#include "Bedrock/Geometry/Planar/BoxOverlap2d.h"
#include "Bedrock/Geometry/Planar/UseOldCircXLine2dOrderingConventionDirective.h"
#include "Bedrock/Journal/Records/JournalDataClass.h"
#include "Testing/Geometry.h"
#include "Testing/ReportRecorder.h"

namespace {

// Projects the point onto the line and clamps the parameter to the segment. For (3,1) and the
// segment (0,0)-(2,0), 6 / 4 = 1.5 becomes 1, so the distance is measured to the end (2,0). `a`
// and `b` must differ, since their squared distance is the divisor.
double distanceToSegment(const UV& point, const UV& a, const UV& b) {
    const double t = std::clamp(vecDot2d(point - a, b - a) / vecDist2dSqr(a, b), 0.0, 1.0);
    return vecDist2d(point, a + t * (b - a));
}

TEST(Intersections2d, SegmentsMeetExactlyIfTheirDistanceIsWithinTheTolerance) {
    RandomValues random;
    for (int run = 0; run < 20000; ++run) {
        const UV p0 = random.planePoint(), p1 = random.planePoint(), q0 = random.planePoint(),
                 q1 = random.planePoint();
        // The segments cross if the ends of each lie strictly on opposite sides of the other,
        // which shows as cross products of opposite sign.
        const bool cross = vecCross2d(p1 - p0, q0 - p0) * vecCross2d(p1 - p0, q1 - p0) < 0 &&
                           vecCross2d(q1 - q0, p0 - q0) * vecCross2d(q1 - q0, p1 - q0) < 0;
        // Segments in a plane that do not cross are closest at an end of one of them, so four end
        // distances are enough.
        const double distance =
            cross ? 0
                  : std::min({distanceToSegment(p0, q0, q1), distanceToSegment(p1, q0, q1),
                              distanceToSegment(q0, p0, p1), distanceToSegment(q1, p0, p1)});
        double s = -1, t = -1;
        const CurveIntersectionType type = boundLinesIntersect2d(p0, p1, q0, q1, 3, nullptr, &s, &t, nullptr);
        ASSERT_EQ(type, distance <= 3 ? CIT_INTERSECTION : CIT_NO_INTERSECTION) << run;
        // The parameters must locate a closest pair of points, not just any pair within the
        // tolerance. Without an intersection they mean nothing, and the next line then compares
        // `distance` with itself.
        const double found = vecDist2d(p0 + s * (p1 - p0), q0 + t * (q1 - q0));
        ASSERT_NEAR(type == CIT_INTERSECTION ? found : distance, distance, 1e-9) << run;
        const double lines[2][2][2] = {{{p0[0], p0[1]}, {p1[0], p1[1]}}, {{q0[0], q0[1]}, {q1[0], q1[1]}}};
        // With no tolerance, the older function must agree with the strict crossing test, not with
        // the contact distance of 3.
        ASSERT_EQ(boundLinesIntersect2dOLD(lines[0], lines[1], 0, &s, &t), cross);
    }
}

TEST(Intersections2d, CollinearSegmentsReportTheirSharedStretch) {
    const struct {
        double from, to; // of the second segment; the first runs from 0 to 2
        // In the order start1, end1, start2, end2; empty means no contact. For 1 to 3 the shared
        // stretch is 1 to 2, which is 0.5 to 1 on the first segment and 0 to 0.5 on the second.
        // Reversing the second segment turns its pair into 1 and 0.5.
        std::vector<double> overlap;
    } cases[] = {{1, 3, {0.5, 1, 0, 0.5}},
                 {3, 1, {0.5, 1, 1, 0.5}},
                 {2 + 1e-10, 3, {1, 1, 0, 0}},
                 {3, 2, {1, 1, 1, 1}},
                 {-1, 0, {0, 0, 1, 1}},
                 {-1e-10, -1, {0, 0, 0, 0}},
                 {2.1, 3, {}}};
    for (const auto& c : cases) {
        CurveOverlap o;
        const auto type = boundLinesIntersect2d(UV(0, 1), UV(2, 1), UV(c.from, 1), UV(c.to, 1), 1e-9, nullptr,
                                                nullptr, nullptr, &o);
        EXPECT_EQ(type, c.overlap.empty() ? CIT_NO_INTERSECTION : CIT_OVERLAP) << c.from;
        if (type != CIT_OVERLAP) continue;
        // The comparison is exact, so a gap of 1e-10 must yield the end parameters 0 and 1
        // themselves, not values close to them.
        EXPECT_EQ(std::vector({o.start1, o.end1, o.start2, o.end2}), c.overlap) << c.from;
    }
}

TEST(Intersections2d, CollinearSegmentsWithLargeCoordinatesDoNotCross) {
    // The second segment covers 1.5 to 2.5 times the first, on the same line. The products in the
    // cross product are about 6.1 million, where neighboring doubles are almost 1e-9 apart, so
    // rounding alone can exceed a fixed limit of 1e-9.
    const double lines[][2][2] = {{{0, 0}, {1535.2, 3999.6}}, {{2302.8, 5999.4}, {3838, 9999}}};
    EXPECT_EQ(boundLinesIntersect2d(lines[0], lines[1], 1e-9, nullptr, nullptr, nullptr, nullptr),
              CIT_NO_INTERSECTION);
    EXPECT_FALSE(boundLinesIntersect2dOLD(lines[0], lines[1], /*paramTolerance=*/10, nullptr, nullptr));
    UV point;
    EXPECT_FALSE(linesIntersect2d(lines[0][0], lines[0][1], lines[1][0], UV(1535.2, 3999.6), point));
}

TEST(Intersections2d, AShortEdgeOnALongLineTouchesItInEitherOrder) {
    // Both ends of the edge satisfy y = 1.25 x, so it lies on the long line, apart from rounding.
    const Arr<double[2]> line = {{-4000, -5000}, {8000, 10000}}, edge = {{3500.4, 4375.5}, {3501.2, 4376.5}};
    EXPECT_TRUE(doPolylinesIntersectOrOverlap(edge, line));
    EXPECT_TRUE(doPolylinesIntersectOrOverlap(line, edge));
    // These are perpendicular and about 100 apart, but their cross product is just 2e-5 * 3e-5 =
    // 6e-10, so they pass for parallel. They still must not be taken for an overlap.
    const Arr<double[2]> tiny = {{100, 0}, {100, 2e-5}}, tinyAcross = {{0, 1e-5}, {3e-5, 1e-5}};
    EXPECT_FALSE(doPolylinesIntersectOrOverlap(tiny, tinyAcross));
}

TEST(Intersections2d, ARepeatedPointDoesNotHideACrossing) {
    const ReportRecorder reports;
    EXPECT_TRUE(doPolylinesIntersectOrOverlap({{0, 0}, {0, 0}, {2, 2}}, {{0, 2}, {2, 0}}));
    EXPECT_EQ(reports.warnings.size(), 1u);
    EXPECT_FALSE(doPolylinesIntersectOrOverlap({{0, 0}, {2, 2}}, {{0, 1}, {2, 3}}));
    EXPECT_FALSE(doPolylinesIntersectOrOverlap({{0, 0}, {0, 0}}, {{900, 0}, {901, 0}}));
    // The count includes the warning from the first call.
    EXPECT_EQ(reports.warnings.size(), 2u) << "also for one far away";
}

TEST(Intersections2d, ALongLineMeetsAnOutlineWithinTheTolerance) {
    const auto corner = [](int i) { return UV(std::cos(i * TwoPi / 400), std::sin(i * TwoPi / 400)); };
    Arr<double[2]> outline(401);
    for (int i = 0; i < outline.size(); ++i) corner(i).copyTo(outline[i]);
    // The line leaves the outline radially from just outside a corner, so `gap` is its distance
    // from the outline. 1e-9 has to count as contact and 1e-8 must not, at each of the 400 angles.
    for (int i = 0; i < 400; ++i)
        for (const double gap : {1e-9, 1e-8}) {
            Arr<double[2]> line(2);
            ((1 + gap) * corner(i)).copyTo(line[0]);
            (3 * corner(i)).copyTo(line[1]);
            ASSERT_EQ(doPolylinesIntersectOrOverlap(outline, line), gap < 1e-8) << i;
        }
}

TEST(Intersections2d, LinesMeetConicsAndPlanes) {
    int count = 0;
    UV params;
    EXPECT_TRUE(circXLine2d(1, UV(-5, 0), UV(2, 0), &count, params, 0));
    EXPECT_THAT(params, IsNear(UV(3, 2)));
    // The line passes 0.05 outside the circle: a tangent with a tolerance of 0.1, a miss with 0.
    EXPECT_TRUE(circXLine2d(1, UV(-5, 1.05), UV(1, 0), &count, params, 0.1));
    EXPECT_EQ(count, 1);
    EXPECT_FALSE(circXLine2d(1, UV(-5, 1.05), UV(1, 0), &count, params, 0));
    EXPECT_TRUE(ellipseXLine2d(2, 1, UV(0, 0.6), UV(1, 0), &count, params));
    EXPECT_THAT(params, IsNear(UV(-1.6, 1.6)));
    // The start is far away compared with the radius, so the roots 9000.25 and 8999.75 are easily
    // lost in the rounding of their squares.
    EXPECT_TRUE(ellipseXLine2d(0.25, 0.25, UV(-9000, 0), UV(1, 0), &count, params));
    EXPECT_THAT(params, IsNear(UV(9000.25, 8999.75)));
    EXPECT_FALSE(ellipseXLine2d(0.25, 0.25, UV(-9000, 0.4), UV(1, 0), &count, params));
    EXPECT_TRUE(ellipseXLine2d(50, 50, UV(-40000, 0), UV(1, 0), &count, params));
    EXPECT_THAT(params, IsNear(UV(40050, 39950)));
    const double axes[3][3] = {{0, 1, 0}, {0, 0, 1}, {1, 0, 0}};
    // The point reaches the plane x = 1 after two steps, at (1,2,4). Relative to the origin
    // (1,1,1) that is 1 along u and 3 along v.
    EXPECT_TRUE(crossLineWithPlane(XYZ(1, 1, 1), axes, XYZ(3, 0, 0), XYZ(-1, 1, 2), params));
    EXPECT_THAT(params, IsNear(UV(1, 3)));
    EXPECT_FALSE(crossLineWithPlane(XYZ(), axes, XYZ(3, 0, 0), XYZ::basisY(), params));
}

TEST(Intersections2d, TheJournalDirectiveRestoresTheOldOrderUntilItIsReplaced) {
    const auto params = [] {
        UV result;
        // The center lies behind the starting point, so both parameters are negative, -4 and -6.
        // This is the case in which the two orders differ.
        circXLine2d(1, UV(5, 0), UV(1, 0), nullptr, result, 0);
        return result;
    };
    JournalDataClass* const recordClass = JournalDataClass::getClass("UseOldCircXLine2dOrderingConvention");
    ASSERT_NE(recordClass, nullptr);
    auto& directive =
        dynamic_cast<UseOldCircXLine2dOrderingConventionDirective&>(*recordClass->instantiate());
    directive.boolValue(true);
    directive.executeDirective();
    EXPECT_THAT(params(), IsNear(UV(-6, -4)));
    // A fresh instance brings back the current order, which later callers in the same process rely
    // on.
    recordClass->instantiate();
    EXPECT_THAT(params(), IsNear(UV(-4, -6)));
}

TEST(BoxOverlap2d, ClipsSegmentsAsTheirParametersDo) {
    const double box[2][2] = {{-3, -1}, {4, 5}};
    RandomValues random;
    for (int run = 0; run < 3000; ++run) {
        const UV p = random.planePoint();
        UV q = random.planePoint();
        // Two runs in ten get a segment parallel to an axis. The divisions below then give
        // infinities: of opposite sign between the box sides, which limits nothing, and of equal
        // sign outside them, which leaves no stretch.
        if (run % 10 < 2) q[run % 10] = p[run % 10];
        double entry = 0, exit = 1;
        for (int i = 0; i < 2; ++i) {
            const double a = (box[0][i] - p[i]) / (q[i] - p[i]), b = (box[1][i] - p[i]) / (q[i] - p[i]);
            entry = std::max(entry, std::min(a, b));
            exit = std::min(exit, std::max(a, b));
        }
        UV start, end;
        ASSERT_EQ(lineSegmentOverlapsBoxIn2D(box, p, q, start, end) == CIT_OVERLAP, entry < exit);
        if (entry >= exit) continue;
        // The clipped ends may come in either direction, so they are aligned with p to q before
        // the comparison.
        if (vecDot2d(end - start, q - p) < 0) std::swap(start, end);
        EXPECT_THAT(start, IsNear(p + entry * (q - p)));
        EXPECT_THAT(end, IsNear(p + exit * (q - p)));
    }
}

TEST(BoxOverlap2d, CornersContainmentAndEmptyPolygons) {
    const double box[2][2] = {{0, 0}, {1, 1}};
    int axis = 0;
    double low = 0, high = 0;
    // The line x + y = 2 touches the box in its corner (1,1) alone. The next one has no direction
    // at all, hence the error.
    EXPECT_EQ(lineOverlapsBoxIn2D(1, 1, -2, box, axis, low, high), CIT_INTERSECTION);
    EXPECT_EQ(lineOverlapsBoxIn2D(0, 0, 1, box, axis, low, high), CIT_ERROR);
    const double triangle[][2] = {{-5, -5}, {9, -5}, {0, 9}};
    // The triangle contains the whole box and no edges cross, so only a containment test can find
    // this.
    EXPECT_EQ(polygonOverlapsBoxIn2D(box[0], box[1], 3, triangle), CIT_OVERLAP);
    // This box lies within the bounding box of the triangle but outside its slanted side.
    EXPECT_EQ(polygonOverlapsBoxIn2D(UV(8, 8), UV(9, 9), 3, triangle), CIT_NO_INTERSECTION);
    EXPECT_EQ(polygonOverlapsBoxIn2D(box[0], box[1], 0, nullptr), CIT_NO_INTERSECTION);
}

} // namespace
