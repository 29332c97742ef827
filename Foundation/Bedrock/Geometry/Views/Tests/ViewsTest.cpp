/*
 * Checks that ViewLayout maps points into a broken view and back, and that the view-open register
 * calls its callbacks at the right times. The layout tests compute expected points by hand from an
 * extent that runs from -100 to 100 on each axis used. The register tests drive the callbacks
 * through the lifetime of a BlockReporter.
 */
#include "Bedrock/Geometry/Bounds/BoundedSpace.h"
#include "Bedrock/Geometry/Transforms/Tests/Transforms.h"
#include "Bedrock/Geometry/Transforms/Trf4.h"
#include "Bedrock/Geometry/Views/ViewLayout.h"
#include "Bedrock/Geometry/Views/ViewOpenAccumulatorReportingRegister.h"
#include "Testing/ReportRecorder.h"

#include <thread>

namespace {

constexpr BoundedSpace g_space(/*on=*/true);
constexpr Trf4 g_identity(IdentityTrf);

TEST(ViewLayout, PointsOfKeptRegionsMapThereAndBack) {
    RandomValues random;
    for (int run = 0; run < 200; ++run) {
        const Trf camera = randomMotion(random);
        ViewLayout layout;
        layout.setDim(1);
        // At scale 1.5 the shifted regions cannot overlap: the first ends at 40 + 7.5 = 47.5 at
        // most, and the second starts at 80 - 15 = 65 at least.
        layout.getRegions() = {{0, 0.2, random.number(0, 5)},
                               {0.4, 0.6, random.number(-10, 0)},
                               {0.8, 1, random.number(-20, -10)}};
        const ViewRegion& region = layout.getRegion(run % 3);
        const XYZ model(random.number(), 200 * random.number(region.getMin(), region.getMax()) - 100, 3);
        XYZ point = imageOf(model, camera);
        // Input and output are the same point here, so this also covers mapping in place.
        layout.wholeToBroken(1.5, Trf4(camera), g_space, point, point);
        EXPECT_THAT(point, IsNear(imageOf(model + XYZ(0, 1.5 * region.getOffset(), 0), camera)));
        layout.brokenToWhole(1.5, Trf4(camera), g_space, point, point);
        EXPECT_THAT(point, IsNear(imageOf(model, camera)));
    }
}

TEST(ViewLayout, WhatIsLeftOutCollapsesAndNanChangesNothing) {
    ViewLayout layout;
    // The kept parts are x from -100 to -20 and from 20 to 100. The shift of -40 brings 20 to -20,
    // so the gap closes completely and left-out points land on -20.
    layout.getRegions() = {{0, 0.4, 0}, {0.6, 1, -40}};
    XYZ out;
    for (const double x : {-10, 0, 15}) {
        layout.wholeToBroken(1, g_identity, g_space, XYZ(x, 5, 0), out);
        EXPECT_THAT(out, IsNear(XYZ(-20, 5, 0)));
    }
    // The point lies in region 0 but is given the shift of region 1: -50 - 40 = -90.
    layout.wholeToBrokenForExport(1, g_identity, g_space, XYZ(-50, 0, 0), out, 1);
    EXPECT_THAT(out, IsNear(XYZ(-90, 0, 0)));

    const ReportRecorder reports;
    EXPECT_THROW(layout.wholeToBrokenForExport(1, g_identity, g_space, out, out, 2), DbgCrashException);
    // The NaN offset spoils the only break, so each of the two mappings warns once and leaves 90
    // as it is.
    layout.getRegion(1).setOffset(NAN);
    layout.wholeToBroken(1, g_identity, g_space, XYZ(90, 5, 0), out);
    layout.brokenToWhole(1, g_identity, g_space, out, out);
    EXPECT_THAT(out, IsNear(XYZ(90, 5, 0)));
    EXPECT_EQ(reports.warnings.size(), 2u);
    // One region would remain, so the layout resets itself and the NaN offset goes with it.
    layout.removeRegion(0);
    EXPECT_EQ(layout.getRegion(0).getOffset(), 0);
}

using Register = ViewOpenAccumulatorReportingRegister;
std::string g_calls;

TEST(ViewOpenRegister, CallsCallbacksThatAreRegisteredMeanwhileButNoneOnAWorker) {
    // These temporaries end with their statements; the callbacks have to outlast them.
    Register{nullptr};
    Register{[](bool doReport) {
        g_calls += doReport ? 'A' : 'a';
        if (!doReport) Register{[](bool report) { g_calls += report ? 'B' : 'b'; }};
    }};
    {
        const Register::BlockReporter reporter;
        EXPECT_TRUE(Register::getViewOpenStatus());
    }
    const ReportRecorder reports;
    std::thread(Register::clear).join();
    // Lower case stands for a call with false. B is registered during A's first call and still
    // gets its own call with false before either gets true.
    EXPECT_EQ(g_calls, "abAB");
}

TEST(ViewOpenRegister, ACallbackThatThrowsAtTheEndOnlyWarns) {
    const ReportRecorder reports;
    Register{[](bool doReport) {
        if (doReport) throw std::runtime_error("no figures");
    }};
    // The temporary begins and ends in this statement, so the exception must not escape from it.
    Register::BlockReporter{};
    EXPECT_FALSE(Register::getViewOpenStatus());
    EXPECT_EQ(reports.warnings.size(), 1u);
}

} // namespace
