/*
 * Checks Trf from composition and inversion through the builders and Euler angles to the reports
 * of distortion and the validation helpers. A typical test builds a transform from rotation,
 * scaling and randomMotion, runs one operation, and then looks where points land or multiplies by
 * the opposite transform to get the identity. Tests of bad input check the error and often also
 * what the target holds afterwards.
 */
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Geometry/Transforms/Tests/Transforms.h"
#include "Bedrock/Geometry/Transforms/TrfValidation.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"
#include "Testing/PrintText.h"
#include "Testing/Refusal.h"
#include "Testing/ReportRecorder.h"

// The one caller that the report of non-conformal transforms exempts.
struct GViewportAlgoBase {
    // The y axis leans towards x, so this transform is not conformal. Kept out of line, the
    // function has a stack frame of its own by which it can be recognized as the caller.
    [[gnu::noinline]] static double initViewportInfo() {
        return Trf(XYZ(1, 0, 0), XYZ(1, 1, 0), XYZ(0, 0, 1), nullptr).det();
    }
};

namespace {

constexpr XYZ X = XYZ::basisX(), Y = XYZ::basisY(), Z = XYZ::basisZ();

TEST(Trf, CompositionAppliesItsSecondArgumentFirst) {
    const Trf shift(X, Y, Z, X), turn = rotation(Z, Pi / 2);
    // The turn takes X to Y and the shift adds X, giving (1, 1, 0). In the other order X is first
    // shifted to (2, 0, 0) and then turned to (0, 2, 0).
    EXPECT_THAT(imageOf(X, shift * turn), IsNear(XYZ(1, 1, 0)));
    EXPECT_THAT(imageOf(X, turn * shift), IsNear(XYZ(0, 2, 0)));
    // scaleLeft acts after the shift, 2 * (1, 1, 0) = (2, 2, 0); scaleRight acts before it, (0, 2,
    // 0) + (1, 0, 0) = (1, 2, 0).
    EXPECT_THAT(imageOf(Y, *Trf(shift).scaleLeft(2)), IsNear(XYZ(2, 2, 0)));
    EXPECT_THAT(imageOf(Y, *Trf(shift).scaleRight(2)), IsNear(XYZ(1, 2, 0)));
    float vector[] = {1, 2, 3};
    // A vector ignores the origin, so only the quarter turn shows. Input and output are the same
    // array.
    EXPECT_THAT((shift * turn).transformVector(vector, vector), IsNear(XYZ(-2, 1, 3)));
}

TEST(Trf, TheInverseUndoesConformalAndGeneralTransforms) {
    RandomValues random;
    for (int run = 0; run < 200; ++run) {
        const double scale = random.number(0.1, 5);
        // Odd runs scale evenly with a mirror and so stay conformal. Even runs put 7 on z, which a
        // scale drawn up to 5 cannot match, and so take the general inversion.
        const Trf trf =
            randomMotion(random) * scaling(-scale, scale, run % 2 ? scale : 7) * randomMotion(random);
        EXPECT_EQ(trf.isConformal(), run % 2 == 1);
        Trf inverse = trf;
        Err err = Err::Failure;
        EXPECT_TRUE((inverse.invert(&err) * trf).isIdentity(1e-10));
        EXPECT_EQ(err, Err::Success);
    }
}

TEST(Trf, AFailedInversionChangesNothing) {
    const ReportRecorder reports;
    const XYZ a(-0.1, -0.7, -0.3), b(-0.9, -0.2, -0.6);
    // In the last case the third axis lies in the plane of the other two. Rounding may make the
    // determinant tiny instead of zero, and it must still count as degenerate.
    for (const Trf& singular : {Trf(), scaling(1, 0, 1), Trf(a, b, a + b, X)}) {
        Err err = Err::Success;
        EXPECT_EQ(Trf(singular).invert(&err), singular);
        EXPECT_EQ(err, Err::Degenerate);
    }
    // With the NaN origin the linear part inverts normally; only the final test for finite numbers
    // refuses the result.
    for (Trf invalid : {scaling(1, NAN, 1), scaling(INFINITY, 1, 1), Trf(X, Y, Z, XYZ(NAN, 0, 0))}) {
        Err err = Err::Success;
        invalid.invert(&err);
        EXPECT_EQ(err, Err::Failure);
    }
}

TEST(Trf, AxisAndAngleRebuildTheRotation) {
    RandomValues random;
    // Turns close to none, to a half or to a full one are where an axis is hardest to read from a
    // matrix.
    for (const double angle : {0.0, 4e-9, 1e-4, 1.0, Pi, 5.0, TwoPi - 1e-8}) {
        for (int run = 0; run < 30; ++run) {
            const Trf original = rotation(run == 0 ? -Z : random.direction(), angle);
            XYZ axis;
            double found = -1;
            ASSERT_EQ(original.extractRotationAxisAndAngle(&axis.asVec3d(), &found), Err::Success) << angle;
            // Compares rotations, not axes and angles, because the opposite axis with the opposite
            // angle is the same turn.
            EXPECT_TRUE((rotation(axis, -found) * original).isIdentity(1e-13)) << angle;
        }
    }
    const ReportRecorder reports;
    for (const Trf& other : {scaling(2, 2, 2), scaling(-1, 1, 1), scaling(2, 2, 1), scaling(1, 2, 3)}) {
        double axis[3], angle = 0;
        EXPECT_EQ(other.extractRotationAxisAndAngle(&axis, &angle), Err::InvalidInput);
    }
}

TEST(Trf, BuildersTakeTheirDataAlong) {
    RandomValues random;
    for (int run = 0; run < 50; ++run) {
        const XYZ p = random.point(), q = random.point(), v = random.point(), w = random.point();
        Trf trf;
        ASSERT_EQ(trf.setToMinimalTransform(v, w, p, q), Err::Success);
        // The transform takes p to q and v to w, including the change of length.
        EXPECT_THAT(imageOf(p + v, trf), IsNear(q + w));
        XYZ normal;
        vecCross(v, w, normal);
        // The turn from v to w is about their normal, which keeps its direction but may change its
        // length.
        EXPECT_EQ(vecsAreParallelApprox(imageOf(p + normal, trf) - q, normal), 1);

        ASSERT_EQ(trf.setToRotationAtPoint(p, v, 2), Err::Success);
        // p + v is on the axis and must not move.
        EXPECT_THAT(imageOf(p + v, trf), IsNear(p + v));
        trf.setMirrorTrf(p, v.normalized());
        // v stands across the mirror plane and flips; the normal lies in that plane and stays.
        EXPECT_THAT(imageOf(p + v + normal, trf), IsNear(p - v + normal));

        const Trf motion = randomMotion(random);
        const XYZ moved = imageOf(p, motion);
        ASSERT_TRUE(trf.findRigidBodyTrf(p, v, w, moved, imageOf(p + v, motion) - moved,
                                         imageOf(p + w, motion) - moved));
        // q took no part in the fit, so it shows that the whole motion was recovered.
        EXPECT_THAT(imageOf(q, trf), IsNear(imageOf(q, motion)));
    }
}

TEST(Trf, BuildersThatFailChangeNothing) {
    const ReportRecorder reports;
    Trf trf(IdentityTrf);
    // The second row is twice the first, so the determinant is zero.
    const double flat[3][3] = {{1, 0, 0}, {2, 0, 0}, {0, 0, 1}};
    trf.findTrf(flat, X, scaling(2, 2, 2).linearPart(), Y);
    EXPECT_EQ(trf.setToRotation(XYZ(), 1), Err::InvalidInput);
    EXPECT_EQ(trf.setToRotation(X, NAN), Err::Failure);
    // A turn from X to -X could go about any axis perpendicular to X, so there is no minimal one.
    EXPECT_EQ(trf.setToMinimalTransform(X, -X, nullptr, nullptr), Err::Degenerate);
    // No rigid motion takes Z to 2 * Z, as the length changes; in the next case Z given twice
    // spans no plane.
    EXPECT_EQ(trf.findRigidBodyTrf(X, Z, nullptr, Y, 2 * Z, nullptr), nullptr);
    EXPECT_EQ(trf.findPlaneMappingTrf(X, Z, Z, Y, Z, X), nullptr);
    EXPECT_TRUE(trf.isIdentity(0));
}

TEST(Trf, DistortionMirrorAndScaleCanBeRemoved) {
    // The axes span a volume of 1 * 8 * 1 = 8, and the even scale with that volume is its cube
    // root, 2.
    Trf trf(X, XYZ(3, 8, 0), XYZ(1, 1, 1), Z);
    double scale = 0;
    ASSERT_EQ(trf.conformalize(&trf, &scale), Err::Success);
    EXPECT_EQ(trf, Trf(2 * X, 2 * Y, 2 * Z, Z));
    EXPECT_NEAR(scale, 2, 1e-12);
    ASSERT_EQ(Trf::convertConformalToRigidBodyTrf(scaling(-2, 2, 2), &trf, 2), Err::Success);
    // Without the scale (-1, 1, 1) is left, still a mirror; turning y round as well makes it a
    // half turn about Z.
    EXPECT_EQ(trf, scaling(-1, -1, 1));
    EXPECT_EQ(Trf::convertConformalToRigidBodyTrf(scaling(1, 2, 1), &trf, 1), Err::NotConformal);
    const ReportRecorder reports;
    EXPECT_EQ(Trf(X, X, Z, nullptr).conformalize(&trf), Err::Degenerate);
    EXPECT_TRUE(trf.isIdentity(0));
}

TEST(Trf, EulerAnglesComposeTheTransposeAndSurviveGimbalLock) {
    for (const double tilt : {0.3, Pi / 2, -Pi / 2}) {
        Trf trf, again;
        composeTrfFromEulerAngles(XYZ(1, tilt, -2), trf);
        // Transposing a product of rotations reverses their order and negates each angle.
        EXPECT_EQ(trf, rotation(X, 2) * rotation(Y, -tilt) * rotation(Z, -1));
        XYZ angles;
        decomposeTrfToEulerAngles(trf, angles);
        composeTrfFromEulerAngles(angles, again);
        // At a tilt of plus or minus Pi / 2 the outer two angles turn about the same line and are
        // not unique, so the rebuilt transform is compared, not the angles.
        EXPECT_EQ(again, trf);
    }
}

TEST(Trf, TheDebugModeReportsDistortionExceptInViewports) {
    // Static, so that the sink below can use it without a capture.
    static std::vector<AString> comments;
    const ReportRecorder reports;
    dbgAssent(true);
    // Built before the mode is switched on, so its distortion goes unreported.
    Trf distorted = scaling(1, 2, 1);
    DebugModes::DebugModeManager::getInstance().setMode("CheckForNonConformalTransforms", true);
    FYI::setCommentSink(
        [](const AString& text, bool, bool, JournalCommentOutput) { comments.push_back(text); });
    // None of these three may warn: an even scale is conformal, a product of distorted inputs is
    // not held to be conformal, and the viewport function is exempt.
    scaling(3, 3, 3);
    Trf::concatTrf(&distorted, &distorted, &distorted);
    GViewportAlgoBase::initViewportInfo();
    EXPECT_TRUE(reports.warnings.empty());
    // Unlike concatTrf, this checks its result whatever the input was, so the old distortion is
    // reported here.
    distorted.scaleLeft(2);
    EXPECT_EQ(reports.warnings.size(), 1u);
    ASSERT_GE(comments.size(), 3u);
    EXPECT_EQ(comments[1], u"Trf::scaleLeft\n");
}

TEST(TrfValidation, TellsZeroDistortedAndMirroredTransformsApart) {
    const struct {
        Trf trf;
        bool isConformal, isNotNull, isRigid, isScalePositive;
    } cases[] = {
        {.trf = Trf(), .isConformal = true, .isNotNull = false, .isRigid = false, .isScalePositive = false},
        {.trf = scaling(1, 2, 1),
         .isConformal = false,
         .isNotNull = true,
         .isRigid = false,
         .isScalePositive = true},
        {.trf = scaling(-1, 1, 1),
         .isConformal = true,
         .isNotNull = true,
         .isRigid = false,
         .isScalePositive = true},
        {.trf = rotation(X, 1),
         .isConformal = true,
         .isNotNull = true,
         .isRigid = true,
         .isScalePositive = true},
    };
    for (const auto& c : cases) {
        // Zero counts as conformal, with scale 0.
        EXPECT_EQ(TrfValidation::isConformal(&c.trf), c.isConformal);
        EXPECT_EQ(TrfValidation::isNotNull(c.trf), c.isNotNull);
        EXPECT_EQ(TrfValidation::isRigidBodyTransformation(c.trf), c.isRigid);
        // True for the mirrored transform too; among these cases only zero fails.
        EXPECT_EQ(TrfValidation::isScalePositive(&c.trf), c.isScalePositive);
    }
    EXPECT_EQ(refusalOf([] { TrfValidation::isConformal(nullptr); }).summary,
              u"ArgumentNullException(trf): Null argument");
}

} // namespace
